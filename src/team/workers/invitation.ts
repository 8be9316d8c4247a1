/*
 * Wires the form that invites a crew member and carries an invitation from the fields to the
 * message the office can text. Choosing a trade or level puts the card rate into the rate field,
 * and submitting reads the cards again before anything is stored. Once the invitation is saved,
 * the form is cleared, the team reloads, the e-mail goes out and a box with a text message appears
 * above the form. The business is read from the shared manager before the first wait, because it
 * may be another one afterwards.
 */
import { LEVELS, TRADES } from '../../business/constants'
import { saveInvitation } from '../../business/invitations'
import { crewInvitation, forReader, sendInviteEmail } from '../../business/messages'
import { settingsOf } from '../../business/settings'
import { busy } from '../../core/busy'
import { copyText } from '../../core/copy'
import { whyUnsaved } from '../../core/failure'
import { money } from '../../core/format'
import { draw, html } from '../../core/html'
import { pictured } from '../../core/label'
import { $, say } from '../../core/page'
import { toast } from '../../core/toast'
import { element, load, manager } from '../manager'
import { cardRate, type RateCards, readRates } from '../rates/cards'
import { chosenRecord } from './known'
import { addManagedWorker } from './managed'

/** The form that invites a crew member by e-mail, and the way in for those who won't use the app. */
export function wireInvitation(): void {
  const form = element<HTMLFormElement>('inviteForm')
  if (!form) return
  for (const [purpose, choices] of [['trade', TRADES] as const, ['level', LEVELS] as const]) {
    const select = element<HTMLSelectElement>(purpose)
    // Options that are there already stay, so a list is filled once even when the form is wired
    // again.
    if (select && !select.options.length)
      draw(select, html`${choices.map((choice) => html`<option>${choice}</option>`)}`)
    select?.addEventListener('change', autoRate)
  }
  form.addEventListener('submit', (event) => {
    event.preventDefault()
    busy(form.querySelector('.btn'), () => invite(form))
  })
  // The offer stands beside the form, not in it, so its button is looked for in the parent. If it
  // is found, no second offer is added.
  if (!form.parentElement!.querySelector('[data-managed]')) offerManagedWorker(form)
}

function offerManagedWorker(form: HTMLFormElement): void {
  const offer = document.createElement('div')
  offer.className = 'offer'
  draw(
    offer,
    html`<p class="note" data-term-scope>Crew who don't use the app — add them here and track their hours yourself. Use the email invite below for workers who'll log in.</p>
      <button type="button" class="btn quiet" data-managed title="Add a field worker who doesn't use the app — no email or signup needed.">${pictured('➕ Add crew member (no app)')}</button>`,
  )
  offer.querySelector('button')!.addEventListener('click', addManagedWorker)
  form.before(offer)
}

/** Fills in what the business pays for the trade and level; without a card rate the field keeps what it holds. */
async function autoRate(): Promise<void> {
  // Remembered across the wait: if the field held 30 and somebody types 35 while the cards are
  // read, the 35 stays.
  const before = entered('rate')
  // Whoever fills in the form at once may be faster than the reading of the whole team.
  const rate = cardRateIn(manager.team.rates ?? (await readRates(manager.business)))
  if (rate !== undefined && entered('rate') === before) fillRate(rate)
}

function fillRate(rate: number): void {
  const field = element<HTMLInputElement>('rate')!
  // The offered rate is kept next to the value, so that invite can tell a rate that came from the
  // card from one that was typed.
  field.value = field.dataset.offered = String(rate)
}

const cardRateIn = (cards: RateCards | null) => cardRate(cards, entered('trade'), entered('level'))

function entered(purpose: 'email' | 'trade' | 'level' | 'rate'): string {
  return element<HTMLInputElement | HTMLSelectElement>(purpose)?.value.trim() ?? ''
}

async function invite(form: HTMLFormElement): Promise<void> {
  const { business } = manager
  const email = entered('email')
  const person = chosenRecord()
  say(element('inviteMsg'), 'Saving…')
  // Read afresh, unlike in autoRate, which is content with the rates the team holds already.
  const rate = cardRateIn(await readRates(business))
  const shown = entered('rate')
  // Stops only when the field still holds the card's own offer and the card has moved on. Offered
  // 30 with the card now at 32, the field becomes 32 and nothing is saved; the second press finds
  // 32 on both sides and goes through. A typed 35 differs from the offer and passes as it is.
  if (rate !== undefined && shown === element('rate')?.dataset.offered && shown !== String(rate)) {
    fillRate(rate)
    const text = `Your rate card has changed meanwhile: it says ${money(rate)} now. Press the button again.`
    return say(element('inviteMsg'), text, 'warn')
  }
  // A rate in the field wins. With the field empty, a person chosen from the records gets null,
  // and somebody new gets the card rate, or null without one.
  const { error, id } = await saveInvitation('worker_invites', {
    employer: business,
    email,
    trade: entered('trade') || null,
    level: entered('level') || null,
    pay_rate: shown ? Number(shown) : person ? null : (rate ?? null),
    person,
  })
  if (error) return say(element('inviteMsg'), whyUnsaved('invitation', error), 'err')
  form.reset()
  load()
  const name = settingsOf(business).business_name || 'Your employer'
  // The invitation is stored by now, so a failed e-mail only changes what the office is told.
  const { ok } = await sendInviteEmail(id)
  const host = window.location.host
  const told = ok
    ? `Invited ✓ — emailed sign-up instructions to ${email}`
    : `Invited ✓, but the email didn't send — ask them to sign up at ${host}/app with ${email}`
  // The operator may have gone on to another client.
  if (manager.business !== business) return toast(told)
  await _offerTextInvite(email, name, id)
  say(element('inviteMsg'), told, 'ok')
}

/** A ready-made text message that the office sends from its own phone: crews read those sooner than e-mails. */
async function _offerTextInvite(email: string, business: string, invitation: string): Promise<void> {
  const inEnglish = `${business} has you set up on Wrenfold — clock in, see your hours and see what you're owed. Sign in with ${email} here: ${crewInvitation(invitation)}`
  const message = (await forReader(email, [inEnglish]))[0]!
  // The box of the previous invitation goes, since its message names another address.
  $('txtinv')?.remove()
  const box = document.createElement('div')
  box.id = 'txtinv'
  box.className = 'offer'
  draw(
    box,
    html`<p><b>Text it to them</b> — they won't read the email<br><small class="muted">Sent from your phone, so it arrives from a number they know.</small></p>
      <div class="acts">
        ${'share' in navigator && html`<button type="button" class="btn quiet" data-share>${pictured('📲 Share')}</button>`}
        <a class="btn quiet" href="sms:?&amp;body=${encodeURIComponent(message)}">${pictured('💬 Text')}</a>
        <button type="button" class="btn quiet" data-copy>${pictured('📋 Copy')}</button>
      </div>`,
  )
  box.querySelector('[data-share]')?.addEventListener('click', () => {
    // Whoever closes the share sheet has refused nothing.
    navigator.share({ text: message }).catch(() => {})
  })
  const copy = box.querySelector<HTMLElement>('[data-copy]')!
  // The label changes only once copyText has answered that it worked.
  copy.addEventListener('click', async () => {
    if (await copyText(message)) copy.textContent = 'Copied ✓'
  })
  element('inviteForm')?.before(box)
}

/*
 * Puts a short form about crew shortages on the overview, below the onboarding card, and stores
 * the answers. Showing that card sets off offer, which goes on to ask only if the user is the
 * business itself, has not put it off and has no row yet; send then checks and saves. The snooze
 * lives in the device's memory, the answers in the database.
 */
import { LABOUR_QUESTIONS, type LabourQuestion } from '../../business/labour-gaps'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { draw, html } from '../../core/html'
import { keep, recall } from '../../core/memory'
import { $, say } from '../../core/page'
import { personOnDevice } from '../../core/person'
import { whenShown } from '../../core/view'

const WEEK = 7 * 86_400_000
const snoozed = (person: string) => `zb_labour_snooze_${person}`

const QUESTIONS = Object.entries(LABOUR_QUESTIONS) as [LabourQuestion, (typeof LABOUR_QUESTIONS)[LabourQuestion]][]

/** Asks owners once how short of hands they are. Nobody answers for them. */
async function offer(business: string): Promise<void> {
  const me = personOnDevice()?.id
  if (!me || me !== business || $('labour-signal-card')) return
  // Without a stored snooze this is 0 or NaN, neither of which is greater than now, so the
  // question goes ahead.
  if (Number(recall(snoozed(me))) > Date.now()) return
  const { data } = await supa.from('contractor_labour_signals').select('client_id').eq('client_id', me).maybeSingle()
  if (!data) ask(me)
}

function ask(me: string): void {
  const card = document.createElement('form')
  card.id = 'labour-signal-card'
  card.className = 'panel sections'
  card.noValidate = true
  card.dataset.termScope = ''
  draw(
    card,
    html`<header><div><h2>Quick one — 60 seconds</h2>
      <p class="note">Three questions about crew shortages. It shapes what we build next for you.</p></div>
      <button type="button" class="btn bare" data-later>Not now</button></header>
    ${QUESTIONS.map(
      ([question, { asked, answers }]) => html`<fieldset><legend>${asked}</legend>
      <div class="acts">${Object.entries(answers).map(
        ([code, label]) =>
          html`<label class="tick"><input type="radio" name="${question}" value="${code}"> ${label}</label>`,
      )}</div></fieldset>`,
    )}
    <div class="grid pairs">
      <div class="field"><label for="ls-trade">Trade you most often need</label><input id="ls-trade" name="trade" maxlength="80" placeholder="e.g. plumber"></div>
      <div class="field"><label for="ls-notes">Anything else?</label><textarea id="ls-notes" name="notes" rows="2" maxlength="500" placeholder="What happened, or what would have helped"></textarea></div>
    </div>
    <div class="acts"><button class="btn">Send</button><p class="msg" role="status"></p></div>`,
  )
  card.querySelector('[data-later]')!.addEventListener('click', () => {
    keep(snoozed(me), String(Date.now() + WEEK))
    card.remove()
  })
  card.addEventListener('submit', (event) => {
    event.preventDefault()
    // "Not now" has the class btn as well and comes first, so it must be excluded for the busy
    // state to land on Send.
    void busy(card.querySelector<HTMLElement>('.btn:not([data-later])'), () => send(card, me), 'Saving…')
  })
  $('onboarding-card')!.after(card)
}

async function send(card: HTMLFormElement, me: string): Promise<void> {
  const entered = new FormData(card)
  const line = card.querySelector('.msg')
  // A radio group with nothing picked is absent from the form data and gives null. The form has
  // noValidate, so this check does the work.
  if (QUESTIONS.some(([question]) => !entered.get(question))) {
    return say(line, 'Pick one answer for each of the three questions.', 'err')
  }
  // Blank or absent entries become null, never an empty string.
  const text = (name: string) => String(entered.get(name) ?? '').trim() || null
  // There is one row per client, so sending again replaces the answers and does not fail on a
  // duplicate.
  const { error } = await supa.from('contractor_labour_signals').upsert(
    {
      client_id: me,
      last_gap: text('last_gap'),
      gap_frequency: text('gap_frequency'),
      gap_cost: text('gap_cost'),
      trade: text('trade'),
      notes: text('notes'),
      updated_at: new Date().toISOString(),
    },
    { onConflict: 'client_id' },
  )
  if (error) return say(line, `Couldn't save: ${explain(error.message)}`, 'err')
  draw(card, html`<p role="status">Thanks — that helps us build the right thing. ✓</p>`)
  setTimeout(() => card.remove(), 4000)
}

whenShown('onboarding-card', offer)

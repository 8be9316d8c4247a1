/*
 * Reads how a partner is paid into a form and saves what they change. The save button gets its
 * handler only after a successful read; a failed one offers a retry that runs the same loading
 * again. The fieldset's disabled state doubles as the memory of whether the form has been filled.
 */
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { whyUnsaved } from '../../core/failure'
import { money } from '../../core/format'
import { html } from '../../core/html'
import { publish } from '../../core/namespace'
import { $, say } from '../../core/page'

declare module '../../core/namespace' {
  interface Namespace {
    affLoadPayout?: typeof affLoadPayout
  }
}

interface Payout {
  method: string | null
  email: string | null
  note: string | null
  paid_total: number
}

const field = (id: string) => $<HTMLInputElement>(id)!

/** How the partner is paid, and what they have been paid so far. What somebody types stays when it is read again. */
export async function affLoadPayout(): Promise<void> {
  const { data, error } = await supa.rpc('my_payout_info')
  if (error) return offerAgain()
  say('pm-msg')
  const { method, email, note, paid_total } = data as unknown as Payout
  const fields = $<HTMLFieldSetElement>('pm-fields')!
  // Still disabled means never filled. Later reads skip this, so they refresh the paid total
  // without overwriting what is being typed.
  if (fields.disabled) {
    field('pm-method').value = method ?? ''
    field('pm-email').value = email ?? ''
    field('pm-note').value = note ?? ''
    fields.disabled = false
  }
  $('pm-paid')!.textContent = paid_total > 0 ? `Paid to date: ${money(paid_total)}` : ''
  // Not each page with this form has that card.
  const card = $('e-paid')
  if (card) card.textContent = money(paid_total)
  $('pm-save')!.onclick = () => busy($('pm-save'), save)
}

/** What is stored isn't known, so nothing is saved over it. */
function offerAgain(): void {
  const again = html`<button type="button" class="mini">Try again</button>`
  say('pm-msg', html`How you get paid couldn’t be read. ${again}`, 'err')
  // The button exists only once the message has been drawn, so it is looked up afterwards.
  const button = $('pm-msg')!.querySelector('button')!
  button.addEventListener('click', () => busy(button, affLoadPayout))
}

async function save(): Promise<void> {
  const method = field('pm-method').value
  if (!method) return say('pm-msg', 'Choose a payout method.', 'err')
  say('pm-msg', 'Saving…')
  // Blank or space-only fields are sent as null, not as empty text.
  const { error } = await supa.rpc('set_my_payout_method', {
    p_method: method,
    p_email: field('pm-email').value.trim() || null,
    p_note: field('pm-note').value.trim() || null,
  })
  if (error) say('pm-msg', whyUnsaved('payout method', error, '“Save payout method”'), 'err')
  else say('pm-msg', 'Saved ✓', 'ok')
}

publish({ affLoadPayout })

/*
 * Shows the bills that wait for completed visits and turns one of them into a draft invoice.
 * Drawing depends only on what is passed in; creating goes through invoiceVisits, tells the
 * outcome and then has the list of invoices reloaded if the page offers that.
 */
import { explain } from '../../core/failure'
import { money } from '../../core/format'
import { draw, html } from '../../core/html'
import { $, say } from '../../core/page'
import { toast } from '../../core/toast'
import { tellOfDraft } from '../../shell/drafts'
import { type Bill, invoiceVisits } from '../visits/invoice'

export function drawBills(bills: Bill[], billed: number): void {
  const rows = bills.map(
    ({ id, name, visits, total }) => html`<tr data-id="${id}">
      <td class="ac-title" data-no-tr><b>${name}</b></td>
      <td class="num" data-label="Visits">${visits.length}</td>
      <td class="num" data-label="Total">${money(total)}</td>
      <td><div class="acts"><button type="button" class="mini" data-do="invoice">Create invoice</button></div></td>
    </tr>`,
  )
  const none = html`<tr data-nohit><td colspan="4">No completed visits waiting to be billed.</td></tr>`
  draw($('svc-bills'), rows.length ? html`${rows}` : none)
  // One gives "1 draft invoice", three give "3 draft invoices". For zero the text is built too but
  // not shown: the note is emptied below, so an older one doesn't linger.
  const invoices = `${billed} draft invoice${billed > 1 ? 's' : ''}`
  const note = `✓ Auto-created ${invoices} for completed visits — review & send them in Invoices.`
  say('svc-auto', billed > 0 ? note : '', billed > 0 ? 'ok' : '')
}

/** Answers true when there is something new to see. */
export async function createInvoice(business: string, bill: Bill): Promise<boolean> {
  // One bill goes in, so only the first outcome counts. If there is none at all, that is treated
  // as a failure without a reason.
  const [outcome] = await invoiceVisits(business, [bill], 'Recurring service visits.')
  if (!outcome || 'failed' in outcome) {
    toast(`Couldn't create invoice: ${explain(outcome?.failed ?? '')}`)
    return true
  }
  const { made } = outcome
  if (made) {
    const text = `Draft invoice ${made.number} for ${money(made.amount)} created ✓ — finish & send it in the Invoices section.`
    tellOfDraft(text, made.id)
  } else toast('These visits have been billed by now, so nothing was created. Their invoice is under Invoices.')
  window.__reloadInvoices?.()
  return true
}

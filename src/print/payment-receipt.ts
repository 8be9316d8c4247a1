/*
 * Builds a printed receipt from a stored payment row and, if there is one, the invoice it belongs
 * to. The sender and the recorder's name are read first, because the callback handed to
 * printForOthers is synchronous and can only use what is already there. The date and the table are
 * functions, so their formatting runs when that callback is called.
 */
import { dayOn } from '../business/document-date'
import { isOwed } from '../business/owed'
import { nameOf } from '../business/people/names'
import { money } from '../core/format'
import { html } from '../core/html'
import type { Database } from '../core/tables'
import { letterhead } from './letterhead'
import { printForOthers } from './record'
import { factTable, recordHead, signatureLines, signedOff } from './record-parts'

type Tables = Database['public']['Tables']
export type Payment = Partial<Tables['invoice_payments']['Row']>
export type PaidInvoice = Partial<Pick<Tables['invoices']['Row'], 'owner' | 'number' | 'customer_name'>>

/** Prints what a customer gets for one payment of an invoice. It says what was so then, also a year later. */
export async function printPaymentReceipt(
  payment: Payment,
  invoice?: PaidInvoice | null,
  recorder?: string | null,
): Promise<void> {
  const { name, header, settings } = await letterhead(invoice?.owner || payment.owner)
  const recordedBy = recorder || (await nameOf(payment.recorded_by))
  // Total and balance come from the payment's own row, so a later payment on the invoice doesn't
  // change a reprint.
  const { invoice_amount: total, balance_after: left } = payment
  const received = () => dayOn(settings, payment.paid_on || payment.created_at)
  // Both invoice figures need an invoice and a stored number; a stored 0 still prints. With a
  // balance of -20 the paper shows the amount for 0, while isOwed is asked about the -20 itself.
  const facts = () =>
    factTable([
      ['Invoice', invoice?.number],
      ['Customer', invoice?.customer_name],
      ['Amount received', html`<span class="tot">${money(payment.amount)}</span>`],
      ['Method', html`${payment.method || '—'}`],
      ['Date received', received()],
      ['Note', payment.note],
      ['Invoice total', invoice && total != null && money(total)],
      [
        'Balance after this payment',
        invoice && left != null && html`${money(Math.max(0, left))}${!isOwed({ amount: left }) && ' (paid in full)'}`,
      ],
      ['Recorded by', recordedBy && signedOff(html`<b data-no-tr>${recordedBy}</b>`, payment.created_at)],
    ])
  await printForOthers(
    `${name} — Payment receipt`,
    () =>
      html`${recordHead(header, 'Payment receipt', `Received ${received()}`)}${facts()}${signatureLines('Received by', name)}`,
  )
}

import { nameOf } from '../business/names'
import { balanceOf, isOwed } from '../business/owed'
import { fmtDate, money } from '../core/format'
import { html } from '../core/html'
import type { Database } from '../core/tables'
import { letterhead } from './letterhead'
import { printDocument } from './record'
import { factTable, recordHead, signatureLines, signedOff } from './record-parts'

type Tables = Database['public']['Tables']
export type Payment = Partial<Tables['invoice_payments']['Row']>
export type PaidInvoice = Partial<
  Pick<Tables['invoices']['Row'], 'owner' | 'number' | 'customer_name' | 'amount' | 'amount_paid'>
>

/** Prints what a customer gets for one payment of an invoice. */
export async function printPaymentReceipt(
  payment: Payment,
  invoice?: PaidInvoice | null,
  recorder?: string | null,
): Promise<void> {
  const { name, header } = await letterhead(invoice?.owner || payment.owner)
  const recordedBy = recorder || (await nameOf(payment.recorded_by))
  const received = fmtDate(payment.paid_on || payment.created_at)
  const facts = factTable([
    ['Invoice', invoice?.number],
    ['Customer', invoice?.customer_name],
    ['Amount received', html`<span class="tot">${money(payment.amount)}</span>`],
    ['Method', payment.method || '—'],
    ['Date received', received],
    ['Note', payment.note],
    ['Invoice total', invoice && money(invoice.amount)],
    [
      'Balance after this payment',
      invoice && `${money(Math.max(0, balanceOf(invoice)))}${isOwed(invoice) ? '' : ' (paid in full)'}`,
    ],
    ['Recorded by', recordedBy && signedOff(html`<b>${recordedBy}</b>`, payment.created_at)],
  ])
  const head = recordHead(header, 'Payment receipt', `Received ${received}`)
  printDocument(`${name} — Payment receipt`, html`${head}${facts}${signatureLines('Received by', name)}`)
}

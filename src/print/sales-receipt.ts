/*
 * Prints the receipt for a paid sale. Once the letterhead is there, the receipt's amounts decide
 * which rows and which closing line appear. The body goes to printForOthers as a function, so its
 * dates, amounts and tax names are written when that function is called, not before.
 */
import { dayOn } from '../business/document-date'
import { restOf, takenBack } from '../business/owed'
import { taxName } from '../business/tax-name'
import { money, paperMoney } from '../core/format'
import { html, theirs } from '../core/html'
import type { Database } from '../core/tables'
import { letterhead } from './letterhead'
import { printForOthers } from './record'
import { factTable, recordHead } from './record-parts'

export type SalesReceipt = Partial<Database['public']['Tables']['sales_receipts']['Row']> & {
  /** What is still there of it. */
  kept?: number
}

/** Prints what a customer gets for a sale that is paid. */
export async function printSalesReceipt(receipt: SalesReceipt, business?: string): Promise<void> {
  // A business that is passed in wins; without one, or with an empty one, the receipt's owner is
  // used.
  const { name, header, settings } = await letterhead(business || receipt.owner)
  const { number, customer_name, received_on, method, note } = receipt
  // A tax that is null, missing or zero fails the comparison, since Number gives 0 or NaN, and its
  // row is left out.
  const [gst, pst] = [Number(receipt.gst_amount) > 0, Number(receipt.tax_2_amount) > 0]
  const rest = restOf(receipt)
  // Anything above zero here replaces the thank-you line with the amount taken back.
  const back = takenBack(receipt)
  const title = ['Receipt', number].filter(Boolean).join(' ')
  // Subtotal and the difference row appear just where a tax is shown. A difference of up to half a
  // cent, such as 0.004, counts as rounding and is left out.
  const facts = () =>
    factTable([
      ['Subtotal', (gst || pst) && money(receipt.sub_total)],
      [taxName(`GST (${receipt.gst_pct ?? 0}%)`, settings), gst && money(receipt.gst_amount)],
      [taxName(`PST (${receipt.pst_pct ?? 0}%)`, settings), pst && money(receipt.tax_2_amount)],
      ['Discounts and charges', (gst || pst) && Math.abs(rest) > 0.005 && paperMoney(rest)],
      ['Amount received', html`<span class="tot">${money(receipt.amount)}</span>`],
      ['Payment method', method && html`${method}`],
      ['Note', note],
    ])
  await printForOthers(
    `${name} — ${title}`,
    () => html`${recordHead(header, title, received_on ? dayOn(settings, received_on) : '')}
      ${customer_name && html`<p><b>Received from:</b> ${theirs(customer_name)}</p>`}${facts()}
      ${back > 0 ? html`<p><b>${money(back)} taken back</b></p>` : html`<p class="paid">Payment received — thank you</p>`}`,
    { module: 'receipt', id: receipt.id, label: title },
  )
}

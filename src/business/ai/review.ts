/*
 * Builds the dialog content that shows a read bill and offers an expense or an invoice. It only
 * returns markup: `scan.ts` puts it in a dialog and attaches the clicks.
 */
import { figure, money } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import type { Bill } from './bill'

/** What was read from a bill, for the person to judge before anything is made of it. */
export function reviewMarkup(bill: Bill, notice?: string): Markup {
  // A bill may come without lines; the table then says so in a single row.
  const lines = bill.line_items ?? []
  // `scan.ts` finds the buttons by `data-make` and writes its progress into the empty
  // `role="status"` paragraph, so these must stay. A missing total shows a dash, while a total of
  // 0 is shown as an amount.
  return html`<section class="dlg ai-scan-panel">
    <h2>${pictured('📄 Read from the photo')}</h2>
    <p>Vendor: <b data-no-tr>${bill.vendor || '—'}</b>${bill.invoice_no && html` · #${bill.invoice_no}`}
      · Date: ${bill.date || '—'} · Total: ${bill.total == null ? '—' : html`<b>${money(bill.total)}</b>`}</p>
    ${notice && html`<p class="msg warn">${notice}</p>`}
    <table>
      <thead><tr><th>Item</th><th class="num">Qty</th><th class="num">Unit</th><th class="num">Amount</th></tr></thead>
      <tbody>${lines.map(
        (line) => html`<tr><td data-no-tr>${line.description}</td><td class="num">${figure(line.qty)}</td>
          <td class="num">${figure(line.unit_price)}</td><td class="num">${figure(line.amount)}</td></tr>`,
      )}${lines.length === 0 && html`<tr><td colspan="4">No line items detected</td></tr>`}</tbody>
    </table>
    <p class="note">Pick what to create — you can edit everything before saving.</p>
    <p class="msg" role="status"></p>
    <footer>
      <button type="button" class="btn quiet" data-cancel>Cancel</button>
      <button type="button" class="btn quiet" data-make="invoice">${pictured('🧾 Create sales invoice')}</button>
      <button type="button" class="btn" data-make="expense">${pictured('💸 Create expense')}</button>
    </footer>
  </section>`
}

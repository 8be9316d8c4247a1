/*
 * Builds the invoice and the receipt that a customer opens by a link, as markup only: nothing is
 * fetched or wired here. Both views take a stored record and the company, and leave out the parts
 * whose values are missing. The figures are printed as stored, while what is owed, settled,
 * cancelled or taken back is decided by the shared rules on money owed. In an invoice that
 * decision steers the pill, the pay button and the payment instructions together, so that a
 * settled or cancelled one asks for nothing.
 */
import { lineText, type StoredLine } from '../../business/lines'
import { balanceOf, isCancelled, isSettled, restOf, takenBack } from '../../business/owed'
import { taxName } from '../../business/tax-name'
import { figure, invMoney } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { type Company, companyBlock, dayText, footer } from '../company'
import { canPayOnline } from './online'

/** What a customer may see of an invoice. */
export interface SharedInvoice {
  number?: string | null
  issued_on?: string | null
  due_on?: string | null
  status?: string | null
  customer_name?: string | null
  subject?: string | null
  line_items?: StoredLine[] | null
  sub_total?: number | null
  discount_amount?: number | null
  gst_amount?: number | null
  tax_name?: string | null
  tax_2_amount?: number | null
  tax_2_name?: string | null
  shipping?: number | null
  adjustment?: number | null
  /**
   * Printed as the total just as it is stored. The rows above it are not summed, so a record whose
   * parts disagree shows both.
   */
  amount?: number | null
  amount_paid?: number | null
  not_owed?: number | null
  customer_notes?: string | null
  terms_conditions?: string | null
  pay_url?: string | null
  pay_instructions?: string | null
  /**
   * Only an explicit false switches cards off; a missing value counts as cards taken. With false,
   * the pay button still appears if `pay_url` holds a usable web address.
   */
  takes_cards?: boolean
  /** How many come with it. */
  files?: number
}

/**
 * `amount` is what came in and `kept` what is left of it. With 105 received and 0 kept, the
 * receipt says that $105.00 was taken back instead of thanking.
 */
export interface SharedReceipt {
  number?: string | null
  received_on?: string | null
  customer_name?: string | null
  sub_total?: number | null
  gst_amount?: number | null
  gst_pct?: number | null
  tax_2_amount?: number | null
  pst_pct?: number | null
  amount?: number | null
  /** What is still there of it. */
  kept?: number | null
  method?: string | null
  note?: string | null
}

/** Less than half a cent is nothing. What is credited stands below zero, and the sum must still add up. */
const some = (amount: unknown) => Math.abs(Number(amount)) > 0.005

/**
 * An invoice as its customer sees it. `returned`: the customer comes back from paying it; `received`: that money stands on the
 * invoice, which may ask for more.
 */
export function invoiceView(
  invoice: SharedInvoice,
  company: Company,
  returned = false,
  received = isSettled(invoice),
): Markup {
  const { number, issued_on, due_on, customer_name, subject, customer_notes, terms_conditions } = invoice
  // Kept apart from `received`, which only chooses the notice. After a payment of 100 on an
  // invoice of 200, the page can say thanks for the money and still show DUE $100.00 with a pay
  // button.
  const settled = isSettled(invoice)
  // A void invoice is neither settled nor asked for. Testing `settled` alone would put a pay
  // button on it.
  const asked = !settled && !isCancelled(invoice)
  // Becomes false once nothing is asked for, which also drops the closing block when there are no
  // notes or terms to show.
  const howToPay = asked && invoice.pay_instructions
  // One text for both the pill and the pay button, so the two cannot name different sums. It is
  // the balance and not the total: 200 with 100 paid asks for $100.00.
  const balance = invMoney(balanceOf(invoice))
  // The conditions in the markup rely on false and empty values printing nothing. The pill tests
  // for a cancelled invoice first, so that wins over PAID and DUE.
  return html`${returned && paymentNotice(received)}
    <article class="inv-doc fold">
      <header>
        ${companyBlock(company)}
        <div>
          <h1>INVOICE</h1>
          <p>#${number}</p>
          <p class="muted">${dayText(issued_on)}${due_on && html`<br>Due ${dayText(due_on)}`}</p>
          <p>${isCancelled(invoice) ? html`<span class="pill">CANCELLED</span>` : html`<span class="pill ${settled ? 'paid' : 'unpaid'}">${settled ? 'PAID' : `DUE ${balance}`}</span>`}</p>
        </div>
      </header>
      ${
        (customer_name || subject) &&
        html`<div class="who"><div>
          ${customer_name && html`<span class="cap">Bill to:</span><br><b data-no-tr>${customer_name}</b><br>`}
          ${subject && html`<span class="muted" data-no-tr>${subject}</span>`}
        </div></div>`
      }
      ${lineTable(invoice.line_items ?? [])}
      ${totals(invoice, company)}
      ${
        asked &&
        canPayOnline(invoice) &&
        html`<div class="payline no-print">
          <button type="button" class="btn big full" id="pay">Pay ${balance} now</button>
          <p class="msg" id="pay-msg" role="status"></p>
        </div>`
      }
      ${
        (howToPay || customer_notes || terms_conditions) &&
        html`<div class="end">
          ${howToPay && html`<p><b>How to pay:</b> <span data-no-tr>${howToPay}</span></p>`}
          ${customer_notes && html`<p><b>Notes:</b> <span data-no-tr>${customer_notes}</span></p>`}
          ${terms_conditions && html`<p class="muted"><b>Terms:</b> <span data-no-tr>${terms_conditions}</span></p>`}
        </div>`
      }
      ${Boolean(invoice.files) && html`<p class="no-print" id="files"><span class="muted">Loading files…</span></p>`}
    </article>
    ${footer}`
}

/** "Received" is said only of money that stands on the invoice. */
function paymentNotice(received: boolean): Markup {
  return received
    ? html`<p class="msg ok returned" role="status">✓ Payment received — thank you!</p>`
    : html`<p class="msg warn returned" role="status">Your payment is being confirmed.</p>`
}

function lineTable(lines: StoredLine[]): Markup {
  // An empty list still gets a row, which spans the four columns; a fifth column would need the
  // `colspan` changed too.
  return html`<table class="nocard">
    <thead><tr><th>Item &amp; description</th><th class="num">Qty</th><th class="num">Rate</th><th class="num">Amount</th></tr></thead>
    <tbody>${lines.length ? lines.map(lineRow) : html`<tr><td colspan="4">No items</td></tr>`}</tbody>
  </table>`
}

function lineRow(line: StoredLine): Markup {
  const { name, detail } = lineText(line)
  // The amount is taken from the line and not worked out as quantity times rate. A line without a
  // rate or an amount shows $0.00 there.
  return html`<tr>
    <td data-no-tr><b>${name}</b>${detail && html`<small>${detail}</small>`}</td>
    <td class="num">${figure(line.qty)}</td><td class="num">${invMoney(line.rate)}</td><td class="num">${invMoney(line.amount)}</td>
  </tr>`
}

function totals(invoice: SharedInvoice, company: Company): Markup {
  const { gst_amount, tax_2_amount, shipping, adjustment, amount_paid, not_owed } = invoice
  // A missing discount becomes NaN and null becomes 0. Neither passes `some`, so no row appears.
  const discount = Number(invoice.discount_amount)
  // The sign of the discount is turned for reading: 20 is shown as -$20.00, and -10, which is a
  // surcharge, as $10.00. Taxes, shipping and adjustment keep their own sign, so a tax credit of
  // -5 reads $-5.00. The balance row appears only if something was paid or is no longer owed;
  // otherwise it would repeat the total.
  return html`<div class="totals">
    ${total('Sub total', invoice.sub_total)}
    ${some(discount) && html`<div><span>Discount</span><span>${discount > 0 && '-'}${invMoney(Math.abs(discount))}</span></div>`}
    ${some(gst_amount) && total(taxName(invoice.tax_name || 'GST', company), gst_amount)}
    ${some(tax_2_amount) && total(taxName(invoice.tax_2_name || 'PST', company), tax_2_amount)}
    ${some(shipping) && total('Shipping', shipping)}
    ${some(adjustment) && total('Adjustment', adjustment)}
    <div class="tot"><span>Total</span><span>${invMoney(invoice.amount)}</span></div>
    ${
      (some(amount_paid) || some(not_owed)) &&
      html`${some(amount_paid) && html`<div><span>Paid</span><span>-${invMoney(amount_paid)}</span></div>`}
        ${some(not_owed) && html`<div><span>Not owed any more</span><span>-${invMoney(not_owed)}</span></div>`}
        <div><b>Balance due</b><b>${invMoney(balanceOf(invoice))}</b></div>`
    }
  </div>`
}

function total(label: string, amount: unknown): Markup {
  return html`<div><span>${label}</span><span>${invMoney(amount)}</span></div>`
}

export function receiptView(receipt: SharedReceipt, company: Company): Markup {
  const { gst_amount, tax_2_amount, method, note } = receipt
  // Missing and null taxes become NaN and 0, and neither is above zero. These two flags decide on
  // the subtotal and the discounts row as well as on the taxes themselves.
  const [gst, pst] = [Number(gst_amount) > 0, Number(tax_2_amount) > 0]
  // What the subtotal and taxes leave unexplained of the amount: 105 received on 110 and a tax of
  // 5 gives -10. Without this row the receipt would not add up.
  const rest = restOf(receipt)
  // Above zero it replaces the thank-you, so a bounced cheque is not confirmed as a payment. The
  // amount received stays in the table either way.
  const back = takenBack(receipt)
  return html`<article class="inv-doc fold">
      <header>
        ${companyBlock(company)}
        <div>
          <h1>RECEIPT</h1>
          <p>#${receipt.number}</p>
          ${receipt.received_on && html`<p class="muted">${dayText(receipt.received_on)}</p>`}
        </div>
      </header>
      ${
        receipt.customer_name &&
        html`<div class="who"><div><span class="cap">Received from:</span><br><b data-no-tr>${receipt.customer_name}</b></div></div>`
      }
      <table class="nocard facts">
        <tbody>
          ${(gst || pst) && fact('Subtotal', invMoney(receipt.sub_total))}
          ${gst && fact(taxName(`GST (${receipt.gst_pct ?? 0}%)`, company), invMoney(gst_amount))}
          ${pst && fact(taxName(`PST (${receipt.pst_pct ?? 0}%)`, company), invMoney(tax_2_amount))}
          ${(gst || pst) && some(rest) && fact('Discounts and charges', invMoney(rest))}
          <tr class="tot"><td>Amount received</td><td class="num">${invMoney(receipt.amount)}</td></tr>
          ${method && fact('Payment method', method)}
          ${note && fact('Note', html`<span data-no-tr>${note}</span>`)}
        </tbody>
      </table>
      <p>${
        back > 0
          ? html`<span class="pill overdue line">${invMoney(back)} taken back</span>`
          : html`<span class="pill paid line"><span class="pic">✓ </span>Payment received — thank you</span>`
      }</p>
    </article>
    ${footer}`
}

/**
 * Takes markup as well as text, because the note needs its own `data-no-tr` around it while the
 * sums and the payment method are plain strings.
 */
function fact(label: string, value: string | Markup): Markup {
  return html`<tr><td>${label}</td><td class="num">${value}</td></tr>`
}

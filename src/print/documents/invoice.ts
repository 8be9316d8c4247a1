/*
 * Draws an invoice as one string of HTML: title and status, sender and customer, the lines, the
 * totals, and what to know for paying. Like the estimate it is drawn wholly inside `inCurrencyOf`,
 * so that each sum is written in the sender's currency. The totals are mostly stored figures put
 * in rows, not added up again from the lines; only the balance comes from `balanceOf`. Rows that
 * would say nothing are left out.
 */
import { dayOn } from '../../business/document-date'
import { inCurrencyOf } from '../../business/locale/countries'
import { balanceOf, effStatus, isOwed } from '../../business/owed'
import { colourOf, stacked } from '../../business/sender'
import { taxName } from '../../business/tax-name'
import { figure, invMoney } from '../../core/format'
import { html, type Markup } from '../../core/html'
import type { Database } from '../../core/tables'
import { webAddress } from '../../core/web-address'
import {
  brandHeader,
  categoryLine,
  contactLines,
  itemTable,
  nameInLines,
  printButton,
  type Settings,
  senderOf,
} from './parts'

export type Invoice = Partial<Database['public']['Tables']['invoices']['Row']>

/**
 * Null, undefined and text that is no number all become 0, and "12.50" becomes 12.5, so the sums
 * below can be compared and subtracted.
 */
const number = (value: unknown) => Number(value) || 0
/** What the form begins with: nobody typed it. */
const USUAL_TERMS = 'Due on receipt'
/** More than a rounding rest. */
const some = (amount: number) => amount > 0.005

/** An invoice as the office sees and prints it. */
export function invoiceHTML(invoice: Invoice): string {
  // The callback returns finished text, so no sum is left to be written after the currency no
  // longer applies.
  return inCurrencyOf(senderOf(invoice.owner), () => documentOf(invoice))
}

function documentOf(invoice: Invoice): string {
  const { subject, order_number, salesperson, terms, customer_notes, terms_conditions, attachments } = invoice
  const settings = senderOf(invoice.owner)
  const status = effStatus(invoice)
  const category = categoryLine(invoice)
  // Empty facts are dropped before they are drawn, because the dot goes before each fact but the
  // first. With no order number, "Salesperson" comes first and has no dot before it. The usual
  // terms are the form's own words, so they alone go without `data-no-tr`.
  const facts = [
    order_number && html`Order <span data-no-tr>${order_number}</span>`,
    salesperson && html`Salesperson <span data-no-tr>${salesperson}</span>`,
    terms && html`<span${terms !== USUAL_TERMS && html` data-no-tr`}>${terms}</span>`,
  ].filter(Boolean)
  // Neither the instructions nor the link is shown once nothing is owed, so a settled invoice
  // doesn't ask for money.
  const howToPay = isOwed(invoice) && settings.pay_instructions
  const link = isOwed(invoice) && webAddress(invoice.pay_url)
  // The print button and the payment link are marked `no-print` and don't reach the paper; the
  // payment instructions do. A tax stored as "GST (5%)" goes to the lines as "GST", cut at the
  // bracket by `nameInLines`, while the totals start from the full name.
  return html`<article class="inv-doc fold" style="--accent:${colourOf(settings)}">
    <p class="no-print">${printButton}</p>
    <header>
      <div><h1>INVOICE</h1><p data-no-tr>${invoice.number}</p></div>
      <div>
        <span class="pill ${status}">${status}</span><br>
        ${subject && html`<b data-no-tr>${subject}</b><br>`}
        ${category && html`<span class="muted" data-no-tr>${category}</span><br>`}
        Issued ${dayOn(settings, invoice.issued_on)} · Due ${dayOn(settings, invoice.due_on)}
      </div>
    </header>
    <div class="who">${brandHeader(settings, contactLines(settings))}${billTo(invoice)}</div>
    ${facts.length > 0 && html`<p class="muted facts-line">${facts.map((fact, at) => html`${at > 0 && ' · '}${fact}`)}</p>`}
    ${itemTable(['Item details', 'No line items'], invoice.line_items, [
      nameInLines(invoice.tax_name || 'GST', invoice.gst_pct, settings),
      nameInLines(invoice.tax_2_name || 'PST', invoice.tax_2_pct, settings),
    ])}
    ${totals(invoice, settings)}
    <div class="end">
      ${howToPay && html`<p><b>How to pay:</b> <span data-no-tr>${howToPay}</span></p>`}
      ${customer_notes && html`<p><b>Notes:</b> <span data-no-tr>${customer_notes}</span></p>`}
      ${terms_conditions && html`<p><b>Terms &amp; conditions:</b> <span data-no-tr>${terms_conditions}</span></p>`}
      ${attachments?.length > 0 && html`<p><b>Attachments:</b> <span data-no-tr>${attachments.map(({ name }: { name?: string }) => name || 'file').join(', ')}</span></p>`}
    </div>
    ${link && html`<p class="no-print"><a class="btn" href="${link}" target="_blank" rel="noopener">Pay this invoice</a></p>`}
  </article>`.text
}

function billTo({ customer_name, customer_address, customer_phone, customer_email }: Invoice): Markup {
  const rest = stacked([customer_address, customer_phone, customer_email])
  return html`<div><span class="cap">Bill to</span><br><b data-no-tr>${customer_name || '—'}</b>${rest && html`<br>${rest}`}</div>`
}

function totals(invoice: Invoice, settings: Settings): Markup {
  const { discount_pct, payment_method: method, paid_on } = invoice
  // Turned into numbers once, since the tests for zero and the subtraction below would go astray
  // on null or text.
  const [discount, gst, second, paid] = [
    number(invoice.discount_amount),
    number(invoice.gst_amount),
    number(invoice.tax_2_amount),
    number(invoice.amount_paid),
  ]
  // Older documents know only the sum of what each line was taxed.
  const older = number(invoice.tax_total) - gst - second
  // The date of payment hangs on the method: without a method neither is shown.
  const how = method && html` (<span>${method}</span>${paid_on && ` · ${dayOn(settings, paid_on)}`})`
  // With a `tax_total` of 13, a first tax of 5 and a second of 8, nothing is left over and no
  // "Tax" row appears. If only the 13 is known, the whole of it stands there. The rest has to
  // exceed 0.005, so what rounding leaves behind draws no row. The minus before what was paid or
  // is not owed any more is written here; the sums themselves are stored without it.
  return html`<div class="totals">
    ${row('Sub total', invoice.sub_total)}
    ${discount !== 0 && html`<div><span>Discount${number(discount_pct) !== 0 && ` (${figure(discount_pct)}%)`}</span><span>${discount > 0 && '-'}${invMoney(Math.abs(discount))}</span></div>`}
    ${gst !== 0 && row(taxName(invoice.tax_name || `GST (${number(invoice.gst_pct)}%)`, settings), gst)}
    ${some(Math.abs(second)) && row(taxName(invoice.tax_2_name || `Tax 2 (${number(invoice.tax_2_pct)}%)`, settings), second)}
    ${some(older) && row('Tax', older)}
    ${number(invoice.shipping) !== 0 && row('Shipping', invoice.shipping)}
    ${number(invoice.adjustment) !== 0 && row('Adjustment', invoice.adjustment)}
    ${row('Total', invoice.amount, 'tot')}
    ${paid !== 0 && html`<div><span>Paid${how}</span><span>-${invMoney(paid)}</span></div>`}
    ${number(invoice.not_owed) !== 0 && html`<div><span>Not owed any more</span><span>-${invMoney(invoice.not_owed)}</span></div>`}
    ${row('Balance due', balanceOf(invoice), 'tot')}
  </div>`
}

function row(label: string, amount: unknown, kind = ''): Markup {
  // `kind` becomes the class: 'tot' sets the total and the balance apart, and other rows have
  // none.
  return html`<div class="${kind}"><span>${label}</span><span>${invMoney(amount)}</span></div>`
}

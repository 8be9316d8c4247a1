import { balanceOf, effStatus } from '../../business/owed'
import { fmtDate, money } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { money2 } from '../../core/money'
import { webAddress } from '../../core/web-address'
import type { Invoice } from './invoice'

/** The most rows that a list draws; every invoice counts in its figures. */
export const INV_CAP = 300

/**
 * `data-amount` is what is still owed, for the Today panel; `data-older` marks a row that is there only while a filter or
 * a search asks for it.
 */
export function invoiceRow(invoice: Invoice, older = false): Markup {
  const { id, number, customer_name, issued_on, due_on, amount } = invoice
  const description = subjectOf(invoice)
  return html`<tr data-id="${id}" data-status="${effStatus(invoice)}" data-amount="${money2(Math.max(0, balanceOf(invoice)))}"${older && html` data-older`}>
    <td class="id"><b>${number || '—'}</b></td>
    <td class="clip ac-lead" data-csv="${description}" title="${[customer_name, description].filter(Boolean).join(' — ')}">${description}${customer_name && html`<small data-no-tr>${customer_name}</small>`}</td>
    <td class="date ac-off">${fmtDate(issued_on)}</td>
    <td class="date ac-third">${fmtDate(due_on)}</td>
    <td class="num ac-third">${money(amount)}</td>
    <td data-csv="${effStatus(invoice)}">${statusCell(invoice)}</td>
    <td class="ac-third"><div class="acts"><button type="button" class="mini" title="Invoice actions" data-do="menu" data-imenu="${id}"><span class="pic">⚙️ </span>Actions ▾</button></div></td>
  </tr>`
}

function statusCell(invoice: Invoice): Markup {
  const status = effStatus(invoice)
  const address = status !== 'paid' && status !== 'draft' && webAddress(invoice.pay_url)
  return html`<span class="pill ${status}">${status}</span>
    ${address && html`<a class="btn-pay" href="${address}" target="_blank" rel="noopener">Pay</a>`}
    ${invoice.sent_at && html`<small>sent ${fmtDate(invoice.sent_at)}</small>`}`
}

/** Everything that a row shows, in one text, for invoices that aren't drawn. */
export function textOf(invoice: Invoice): string {
  const { number, customer_name, issued_on, due_on, amount } = invoice
  const shown = [number, customer_name, subjectOf(invoice), fmtDate(issued_on), fmtDate(due_on), money(amount)]
  return [...shown, effStatus(invoice)].join(' ')
}

function subjectOf({ subject, description }: Invoice): string {
  return subject || description || ''
}

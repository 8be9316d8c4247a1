/*
 * Draws an estimate as a table row, in one form for its business and another for the operator, and
 * gives its text for searching. Both forms are put together from the same cell functions; table.ts
 * picks the form and says whether the row is an older one. The owner's row has six cells and the
 * operator's seven, which has to agree with the column count there. Where a cell shows more than
 * its value, data-csv holds the value alone.
 */
import { fmtDate, money } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { chosenIn, type Estimate, priceRange, shownStatus, styleOf } from './estimate'

/** The most rows that a list draws; follow-ups go to all. */
export const EST_CAP = 300

/** `data-older` marks a row that is there only while a filter or a search asks for it. */
export function estimateRow(estimate: Estimate, older = false): Markup {
  const { id } = estimate
  return html`<tr ${marks(estimate, older)}>
    ${numberCell(estimate)}
    ${customerCell(estimate)}
    ${amountCell(estimate, true)}
    <td class="date ac-third ac-off">${fmtDate(estimate.valid_until)}</td>
    ${statusCell(estimate)}
    <td class="ac-third"><div class="acts"><button type="button" class="mini" title="Estimate actions" data-do="menu" data-id="${id}"><span class="pic">⚙️ </span>Actions ▾</button></div></td>
  </tr>`
}

/** The operator's row says whose it is, and what can be done stands in it. */
export function operatorRow(estimate: Estimate, business: string | undefined, older = false): Markup {
  // Once invoiced, the row loses its edit button and shows a pill in place of the convert button;
  // view, share and delete stay.
  const invoiced = shownStatus(estimate) === 'invoiced'
  return html`<tr ${marks(estimate, older)}>
    ${numberCell(estimate)}
    <td class="ac-lead">${business || '—'}</td>
    ${customerCell(estimate)}
    ${amountCell(estimate)}
    ${statusCell(estimate)}
    <td class="date ac-third ac-off">${fmtDate(estimate.valid_until)}</td>
    <td><div class="acts" data-id="${estimate.id}">
      <button type="button" class="mini" data-do="view">View</button>
      <button type="button" class="mini" data-do="share">Share</button>
      ${!invoiced && html`<button type="button" class="mini" data-do="edit">${pictured('✏️ Edit')}</button>`}
      ${
        invoiced
          ? html`<span><span class="pill paid">invoiced</span></span>`
          : html`<button type="button" class="mini" data-do="convert">→ Invoice</button>`
      }
      <button type="button" class="mini danger" data-do="remove" title="Delete" aria-label="Delete"><i data-ic=trash></i></button>
    </div></td>
  </tr>`
}

function marks(estimate: Estimate, older: boolean): Markup {
  // The space belongs to the optional part, so data-older doesn't run into the attribute before
  // it.
  return html`data-id="${estimate.id}" data-status="${shownStatus(estimate)}"${older && html` data-older`}`
}

function numberCell({ number }: Estimate): Markup {
  return html`<td class="id"><b>${number || '—'}</b></td>`
}

function customerCell(estimate: Estimate): Markup {
  const { customer_name, subject } = estimate
  const chosen = chosenIn(estimate)
  // The title joins what there is: 'Town Hall' and 'Roof' give "Town Hall — Roof", and without a
  // subject it is "Town Hall" with no dash left over.
  return html`<td class="clip ac-lead" data-csv="${customer_name}" title="${[customer_name, subject].filter(Boolean).join(' — ')}"><span data-no-tr>${customer_name || '—'}</span>${subject && html`<small data-no-tr>${subject}</small>`}${chosen && html`<small><span class="pill paid">chose ${chosen}</span></small>`}</td>`
}

/**
 * Only the owner's row asks for the deposit. Number turns null into 0, so 250 draws a pill while
 * null or 0.004 draws none.
 */
function amountCell(estimate: Estimate, withDeposit = false): Markup {
  const range = priceRange(estimate)
  const deposit = Number(estimate.deposit_billed)
  // Missing or empty options count as one. The option count and the deposit stay out of data-csv.
  return html`<td class="num ac-third" data-csv="${range}">${range} <small>(${estimate.options?.length || 1} opt)</small>${
    withDeposit &&
    deposit > 0.005 &&
    html`<small><span class="pill plain" title="Deposit / progress already billed — subtracted when you convert to the balance invoice">${pictured(`💰 ${money(deposit)} deposited`)}</span></small>`
  }</td>`
}

function statusCell(estimate: Estimate): Markup {
  const status = shownStatus(estimate)
  const { sent_at } = estimate
  // The sending date is drawn only if there is one, and isn't part of data-csv.
  return html`<td data-csv="${status}"><span class="pill ${styleOf(status)}">${status}</span>${sent_at && html`<small>sent ${fmtDate(sent_at)}</small>`}</td>`
}

/** Everything that a row shows, in one text, for estimates that aren't drawn. */
export function textOf(estimate: Estimate): string {
  const { number, customer_name, subject, valid_until } = estimate
  const shown = [number, customer_name, subject, chosenIn(estimate), priceRange(estimate), fmtDate(valid_until)]
  // join writes null and undefined as nothing, so a search for "null" doesn't find estimates with
  // gaps. The status is the shown one, as on the row's pill.
  return [...shown, shownStatus(estimate)].join(' ')
}

/*
 * Draws an estimate as one string of HTML: sender and customer on top, a card for every option
 * with its lines and total, then deposit, photos, notes, terms and the customer's answer. The
 * sender's settings are found by `owner` and decide the colour, the dates and the names of taxes.
 * All of it is drawn inside `inCurrencyOf`, because `invMoney` is handed no currency. Whether a
 * deposit stands once under the cards or on the cards themselves is settled by `asksByOption`.
 */
import { changedBeside } from '../../business/changed-since'
import { dayOn } from '../../business/document-date'
import {
  asksByOption,
  depositOf,
  type EstimateOption,
  optionName,
  optionsOf,
  partsOf,
} from '../../business/estimate-options'
import { choiceOf } from '../../business/estimate-status'
import { inCurrencyOf } from '../../business/locale/countries'
import { cityLine, colourOf, gstLine, stacked } from '../../business/sender'
import { invMoney } from '../../core/format'
import { html, type Markup } from '../../core/html'
import type { Database } from '../../core/tables'
import { brandHeader, categoryLine, itemTable, nameInLines, printButton, type Settings, senderOf } from './parts'

/**
 * Partial, so a column can be undefined as well as null. The code below tests for both.
 */
export type Estimate = Partial<Database['public']['Tables']['estimates']['Row']>

/** An estimate as the office sees and prints it, with all it offers to choose from. */
export function estimateHTML(estimate: Estimate): string {
  return inCurrencyOf(senderOf(estimate.owner), () => documentOf(estimate))
}

function documentOf(estimate: Estimate): string {
  const { owner, valid_until, customer_name, subject, customer_notes, terms_conditions } = estimate
  const settings = senderOf(owner)
  const category = categoryLine(estimate)
  // Of one from before there were options only the first tax is told.
  const { line_items, sub_total, gst_amount, tax_name, amount } = estimate
  const options = optionsOf({ options: estimate.options, line_items, sub_total, gst_amount, tax_name, amount })
  // The opposite of the test in `optionCard`: this one gives 0 when `asksByOption` holds, that one
  // when it doesn't, so the deposit is never told in both places.
  const deposit = asksByOption(estimate) ? 0 : depositOf(estimate)
  const photos = (estimate.photos as string[] | null) ?? []
  const customer = stacked([estimate.customer_address, estimate.customer_phone, estimate.customer_email])
  // The print handler finds the document by `inv-doc`, copies it and takes out what is marked
  // `no-print`, so both classes must stay. Without a brand header an empty div keeps its place,
  // and the title remains the second child of the header.
  return html`<article class="inv-doc fold" style="--accent:${colourOf(settings)}">
    <header>
      ${brandHeader(settings, stacked([settings.tagline, settings.address, cityLine(settings), gstLine(settings)])) || html`<div></div>`}
      <div><h1>ESTIMATE</h1><p data-no-tr>#${estimate.number}</p>${valid_until && html`<p class="muted">Valid until ${dayOn(settings, valid_until)}</p>`}</div>
    </header>
    ${customer_name && html`<div class="who"><div><span class="cap" data-meant="customer">To</span><br><b data-no-tr>${customer_name}</b>${customer && html`<br>${customer}`}</div></div>`}
    ${subject && html`<p class="muted" data-no-tr>${subject}</p>`}
    ${category && html`<p data-no-tr>${category}</p>`}
    ${options.length > 1 && html`<p class="muted choose">Each option is a complete quote. Choose the one that suits you.</p>`}
    ${options.map((option, at) => optionCard(option, at, estimate, settings))}
    ${deposit > 0 && html`<p class="deposit">Deposit to start: <b>${invMoney(deposit)}</b></p>`}
    ${photos.length > 0 && html`<ul class="photos">${photos.map((photo, at) => html`<li><img data-photo-ref="${photo}" alt="Photo ${at + 1}"></li>`)}</ul>`}
    <div class="end">
      ${customer_notes && html`<p><b>Notes:</b> <span data-no-tr>${customer_notes}</span></p>`}
      ${terms_conditions && html`<p class="muted"><b>Terms:</b> <span data-no-tr>${terms_conditions}</span></p>`}
    </div>
    ${answerLine(estimate)}
    <p class="no-print">${printButton}</p>
  </article>`.text
}

function optionCard(option: EstimateOption, at: number, estimate: Estimate, settings: Settings): Markup {
  // Compared by position, with `===`, because the first option has position 0 and would fail a
  // plain truth test. The order from `optionsOf` therefore has to be kept up to here.
  const chosen = choiceOf(estimate) === at
  // The percentage is kept on the estimate and the sums on the option, so it is laid over the
  // option before the deposit is worked out.
  const deposit = asksByOption(estimate) ? depositOf({ ...option, deposit_pct: estimate.deposit_pct }) : 0
  // The order matters: `taxText` takes the first name for lines ticked `gst` and the second for
  // `pst`. With 5% and 0% the second name is empty, and a line ticked for both shows the first
  // alone.
  const taxes = [
    nameInLines(option.tax_name || 'GST', option.gst_pct, settings),
    nameInLines(option.tax_2_name || 'PST', option.tax_2_pct, settings),
  ]
  return html`<section class="option ${chosen && 'chosen'}">
    <header><h2>${optionName(option, at)}</h2>${chosen && html`<span class="pill paid">Chosen ✓</span>`}</header>
    ${itemTable(['Item', 'No items'], option.line_items, taxes)}
    <p class="option-total">${partsOf(option, settings).map(([name, amount]) => `${name} ${invMoney(amount)} · `)}<b>Total ${invMoney(option.amount)}</b></p>
    ${deposit > 0 && html`<p class="deposit">Deposit to start: <b>${invMoney(deposit)}</b></p>`}
  </section>`
}

/**
 * What the customer answered by their link. The sum is the one that they agreed to. Once the estimate says something else than
 * they read, their signature isn't shown under it.
 */
function answerLine(estimate: Estimate): Markup | false {
  const { response, response_name, response_signature, responded_at, response_amount: agreed } = estimate
  if (!responded_at) return false
  // A date without a response belongs to an earlier version. Then only the agreed sum tells which
  // way it went: a sum, even 0, reads "An earlier version was accepted", none reads "An earlier
  // version was declined". While a response stands, whatever isn't 'accepted' counts as declined.
  const accepted = response ? response === 'accepted' : agreed != null
  const verb = accepted ? 'accepted' : 'declined'
  const what = response ? verb.replace(/^./, (first) => first.toUpperCase()) : `An earlier version was ${verb}`
  return html`<p class="signed"><span>${what}${response_name && ' by'}</span>${response_name && html` <b data-no-tr>${response_name}</b>`} on ${dayOn(senderOf(estimate.owner), responded_at)}${agreed != null && `: ${invMoney(agreed)}`}
    ${response && response_signature && html`<img src="${response_signature}" alt="Signature">`}</p>
    ${changedBeside(estimate)}`
}

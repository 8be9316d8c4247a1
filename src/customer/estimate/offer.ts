/*
 * Turns an estimate into the markup that its customer reads; it handles no events itself.
 * `estimateView` puts together the notice, the option cards and the block for answering, and
 * `isOpen` decides in each of them whether an answer can still be given. With several options the
 * customer compares them and chooses on a card; otherwise they sign and accept at the end of the
 * page. The page that draws this finds its buttons by `data-choose`, `data-accept` and
 * `data-decline`, and the list for the pictures by the id `photos`.
 */
import { changedBeside } from '../../business/changed-since'
import { depositOf, type EstimateOption, optionName, partsOf } from '../../business/estimate-options'
import { lineText, type StoredLine } from '../../business/lines'
import { figure, invMoney } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { type Company, companyBlock, dayText, footer, warning } from '../company'
import { signingFields } from './signing'

/** What a customer may see of an estimate. */
export interface SharedEstimate {
  id: string
  company?: Company | null
  number?: string | null
  valid_until?: string | null
  /** Its last day is over where the business is. */
  lapsed?: boolean
  customer_name?: string | null
  subject?: string | null
  /**
   * The order matters: an option is known by its place in this list, in `chosen_option`, in
   * `data-choose` and in the ids of the cards.
   */
  options?: EstimateOption[] | null
  /**
   * Counts from 0, so the first option is a real choice that is falsy. Compare it with null
   * instead of testing its truth.
   */
  chosen_option?: number | null
  status?: string | null
  customer_notes?: string | null
  response?: string | null
  response_read?: unknown
  terms_conditions?: string | null
  /** The share of the price that is asked for before the work begins. */
  deposit_pct?: number | null
  /** How many there are. */
  photos?: number | null
  /** Tells what the customer agrees to from what the office has made of it since. */
  version?: string | null
}

/** Once the customer has answered, the work has been billed or the offer's last day is over, nothing is asked any more. */
function isOpen({ lapsed, status, chosen_option }: SharedEstimate): boolean {
  // The loose comparison takes null and undefined alike for "not chosen", while a choice of 0
  // closes the estimate. A missing status becomes '', which isn't in the list and leaves it open.
  return !lapsed && chosen_option == null && !['accepted', 'declined', 'invoiced'].includes(status ?? '')
}

/** An estimate as its customer compares and answers it. `isRewritten`: it says something else than a moment ago. */
export function estimateView(estimate: SharedEstimate, isRewritten = false): Markup {
  const { number, valid_until, customer_name, subject, customer_notes, terms_conditions, photos } = estimate
  const company = estimate.company ?? {}
  const options = estimate.options ?? []
  const open = isOpen(estimate)
  return html`${notice(estimate, isRewritten)}
    <article class="inv-doc fold">
      <header>
        ${companyBlock(company)}
        <div><h1>ESTIMATE</h1><p>#${number}</p>${valid_until && html`<p class="muted">Valid until ${dayText(valid_until)}</p>`}</div>
      </header>
      ${
        (customer_name || subject) &&
        html`<div class="who"><div>
          ${customer_name && html`<span class="cap">Prepared for:</span><br><b data-no-tr>${customer_name}</b><br>`}
          ${subject && html`<span class="muted" data-no-tr>${subject}</span>`}
        </div></div>`
      }
      ${Number(photos) > 0 && html`<ul class="photos" id="photos" aria-label="Photos">${Array.from({ length: photos! }, () => html`<li></li>`)}</ul>`}
      ${open && options.length > 1 && html`<p class="choose">Please choose the option that works best for you:</p>${comparison(options)}`}
      ${options.map((option, place) => optionCard(option, place, estimate, company))}
      <div class="end">
        ${customer_notes && html`<p><b>Notes:</b> <span data-no-tr>${customer_notes}</span></p>`}
        ${terms_conditions && html`<p class="muted"><b>Terms:</b> <span data-no-tr>${terms_conditions}</span></p>`}
      </div>
      ${changedBeside(estimate)}
      ${open && (options.length > 1 ? declineBlock : acceptBlock)}
    </article>
    ${footer}`
}

/** What became of the estimate, and of the customer's answer. */
function notice(estimate: SharedEstimate, isRewritten: boolean): Markup | false {
  // The order of the checks is their rank: a decline is told even if an option was chosen before,
  // and a choice comes before a plain acceptance.
  const { status, chosen_option: chosen, options, response } = estimate
  if (isOpen(estimate)) {
    return (
      isRewritten &&
      warning('This estimate was changed while you were reading it. Please look at it again before you answer.')
    )
  }
  if (status === 'declined') return told('You declined this estimate. Changed your mind? Just contact us.')
  // The place goes along because the option itself may be missing from the list.
  if (chosen != null) return thanks(html`You selected <b>${optionName(options?.[chosen], chosen)}</b>. `)
  // An estimate that was accepted and later invoiced has the status 'invoiced' but may still have
  // the response 'accepted'. Looking at both keeps the thanks in place after billing.
  if ([status, response].includes('accepted')) return thanks('Your estimate is accepted. ')
  if (status === 'invoiced') {
    // Without a recorded acceptance an invoiced estimate gets no notice, unless it changed under
    // the reader's eyes.
    return isRewritten && warning('This estimate was invoiced while you were reading it. Please contact us.')
  }
  // Only a lapsed estimate gets this far: each other reason for `isOpen` to say no has returned
  // above.
  return told(
    `This estimate was valid until ${dayText(estimate.valid_until)}. Still interested? Contact us for a new one.`,
  )
}

const told = (text: string) => html`<p class="msg returned" role="status">${text}</p>`
const thanks = (what: string | Markup) =>
  html`<p class="msg ok returned" role="status">✓ Thank you! ${what}We'll be in touch to get started.</p>`

/** On a phone the cards stand far apart: their totals side by side come first. */
function comparison(options: EstimateOption[]): Markup {
  // Each entry jumps to the card whose id `optionCard` builds from the same place, such as
  // `#option-0` for the first.
  return html`<ol class="compare">${options.map(
    (option, place) =>
      html`<li><a href="#option-${place}"><span>${optionName(option, place)}</span><b>${invMoney(option.amount)}</b></a></li>`,
  )}</ol>`
}

/**
 * The button has three states: "Choose" while the estimate is open, a disabled "Selected" on the
 * chosen card afterwards, and none on the others. A lone option gets a quiet button, since the
 * accept button below is then the main one.
 */
function optionCard(option: EstimateOption, place: number, estimate: SharedEstimate, company: Company): Markup {
  const label = optionName(option, place)
  const { chosen_option, deposit_pct } = estimate
  // A missing choice equals no place, so no card is marked before the customer has chosen.
  const chosen = chosen_option === place
  // Before a choice each card may show its deposit, afterwards only the chosen one. With option 1
  // chosen out of three, cards 0 and 2 get 0 and leave the line out. The percentage belongs to the
  // estimate, so it is merged into the option for `depositOf`.
  const deposit = chosen || chosen_option == null ? depositOf({ ...option, deposit_pct }) : 0
  return html`<section class="option ${chosen && 'chosen'}" id="option-${place}">
    <header><h2>${label}${chosen && ' ✓'}</h2></header>
    <table class="nocard">
      <thead><tr><th>Item</th><th class="num">Qty × Rate</th><th class="num">Amount</th></tr></thead>
      <tbody>${option.line_items?.length ? option.line_items.map(lineRow) : html`<tr><td colspan="3">No items</td></tr>`}</tbody>
    </table>
    <p class="option-total">${partsOf(option, company).map(([name, amount]) => `${name} ${invMoney(amount)} · `)}<b>Total ${invMoney(option.amount)}</b></p>
    ${deposit > 0 && html`<p class="deposit">Deposit to start: <b>${invMoney(deposit)}</b></p>`}
    ${
      isOpen(estimate)
        ? html`<button type="button" class="btn ${estimate.options?.length === 1 && 'quiet'} full" data-choose="${place}"><span>Choose <span>${label}</span></span></button>`
        : chosen && html`<button type="button" class="btn full" disabled>Selected ✓</button>`
    }
  </section>`
}

function lineRow(line: StoredLine): Markup {
  const { name, detail } = lineText(line)
  return html`<tr>
    <td data-no-tr><b>${name}</b>${detail && html`<small>${detail}</small>`}</td>
    <td class="num">${figure(line.qty)} × ${invMoney(line.rate)}</td><td class="num">${invMoney(line.amount)}</td>
  </tr>`
}

/**
 * For several options: accepting happens on the cards, so only declining is left here.
 */
const declineBlock = html`<div class="answer no-print">
  <p>Choose an option above to accept — or</p>
  <button type="button" class="btn quiet" data-decline>Decline this estimate</button>
</div>`

/**
 * Holds the signing fields in the page itself, where the page's script reads them on accepting. A
 * failure to accept is told in `answer-msg`.
 */
const acceptBlock = html`<div class="answer no-print">
  <h2>Ready to go ahead?</h2>
  ${signingFields}
  <button type="button" class="btn big full" data-accept>✓ Accept this estimate</button>
  <p class="msg" id="answer-msg" role="alert"></p>
  <button type="button" class="btn quiet full" data-decline>Decline</button>
</div>`

/*
 * Shows the terms and prices for homeowner jobs and what is still needed for matching, and records
 * that a business accepts or withdraws. `showPrices` and `showStatus` draw from what was read, and
 * `readTerms` draws the status again once the terms are opened. Acceptance can be pressed after
 * that, by those who manage the business, if they have accepted nothing yet or an older price
 * list. `accept` and `withdraw` just call their procedure and report; they leave the drawn status
 * as it is.
 */
import { managesBusiness } from '../../business/managing'
import { termsToday } from '../../business/marketplace-terms'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { fmtDate } from '../../core/format'
import { draw, html } from '../../core/html'
import { $, say } from '../../core/page'
import { priceLists } from '../price-lists'
import { type Band, counted, dollars, isFree } from '../words'
import type { Stored } from './stored'

/**
 * Lives as long as the page and not in the stored data, so after a reload the terms have to be
 * opened again.
 */
let hasReadTerms = false

/**
 * The terms can be opened before anything is loaded. Then the mark alone is set, and `showStatus`
 * finds it when it draws later.
 */
export function readTerms(stored: Stored | undefined): void {
  hasReadTerms = true
  if (stored) showStatus(stored)
}

export function showPrices({ prices, accepted }: Pick<Stored, 'prices' | 'accepted'>): void {
  // Without a published list all three are undefined. That counts as not switched on, so the terms
  // are shown as for a free list, the table says so and the line below stays empty.
  const { bands, version, enabled } = prices ?? {}
  draw($('mkt-terms-text'), html`${termsToday(!enabled || isFree(bands)).map((text) => html`<p>${text}</p>`)}`)
  draw(
    $('mkt-bands'),
    bands
      ? priceLists(bandRows(bands), 2, version!, accepted?.holds ? bandRows(accepted.holds) : null)
      : html`<tr><td colspan="2">Price list not published yet.</td></tr>`,
  )
  const free = 'Every amount is currently $0 — connections are recorded and nothing is charged. '
  // The sentence on $0 comes first if the list is free, and a list that isn't switched on says so
  // after its version.
  $('mkt-terms')!.textContent = bands
    ? `${isFree(bands) ? free : ''}Charged per connection the homeowner chooses, whether or not you win the job. Never for seeing a job or showing interest. Schedule v${version}${enabled ? '' : ' (not yet switched on)'}.`
    : ''
}

/**
 * Serves the published list and the one that the business still pays by, so both look alike.
 */
const bandRows = (bands: Band[]) =>
  html`${bands.map(({ label, fee }) => html`<tr><td>${label}</td><td class="num">${dollars(fee)}</td></tr>`)}`

/**
 * Counts and ticks come from `readiness`, which the server works out from what is saved. Ticks
 * that somebody has just set in the form don't show here until they are stored.
 */
export function showStatus({ readiness, accepted, prices }: Stored): void {
  const marks = [
    ['terms accepted', readiness.terms_accepted],
    [`trades (${readiness.trades})`, readiness.trades > 0],
    [`work types (${readiness.services})`, readiness.services > 0],
    [`cities (${readiness.cities})`, readiness.cities > 0],
  ] as const
  const total = readiness.open_jobs_total
  draw(
    $('mkt-ready'),
    html`<h3>What matching needs</h3>
      <p class="marks">${marks.map(([label, done]) => html`<span class="pill plain ${done ? 'paid' : 'overdue'}">${done ? '✓' : '✗'} ${label}</span> `)}</p>
      <p class="note">${
        readiness.ready
          ? `All set — ${readiness.matching_jobs} of ${counted(total, 'open job')} match you right now.`
          : 'Each one is required. These numbers come from what is SAVED, so if a tick does not appear here, it did not save.'
      }</p>`,
  )
  // Compared as text, so that 9 and `9` are the same version. If no list is published, an
  // acceptance never counts as old.
  const isOld = accepted && prices && String(prices.version) !== String(accepted.fee_schedule_version)
  // They may have been opened before this was read.
  hasReadTerms ||= $<HTMLDetailsElement>('mkt-terms-doc')!.open
  // With v8 accepted and v9 published, both accepting and withdrawing are offered. With v9
  // accepted, withdrawing alone is left.
  const canAccept = managesBusiness() && (!accepted || isOld)
  draw(
    $('mkt-status'),
    html`${
      accepted
        ? html`<span class="pill paid">Accepted</span> ${fmtDate(accepted.accepted_at)} · terms ${accepted.terms_version} · schedule v${accepted.fee_schedule_version}
        ${
          isOld &&
          html`<span class="msg warn"><b>The published fee schedule has changed to v${prices.version}.</b> You accepted v${accepted.fee_schedule_version}, so no new fee can apply to you until you read the current one and accept it. Your jobs keep coming either way.</span>`
        }`
        : html`<span class="pill draft">Not accepted</span> — you can browse jobs but not show interest.`
    }${canAccept && !hasReadTerms && html`<p class="note">Read the terms first, then you can accept them.</p>`}`,
  )
  const accept = $<HTMLButtonElement>('mkt-accept')!
  accept.hidden = !canAccept
  // Hidden and disabled are separate: who may accept sees the button from the start, and its title
  // says why it doesn't work yet.
  accept.disabled = !hasReadTerms
  accept.title = hasReadTerms ? '' : 'Read the terms first'
  $('mkt-withdraw')!.hidden = !managesBusiness() || !accepted
}

/**
 * Sends the version from the data that the page was drawn from, not the newest one at the time of
 * the press. If a newer list came out in between, the record still names the one that was shown.
 */
export async function accept(_id: string, { prices }: Stored): Promise<boolean> {
  say('mkt-msg', 'Recording…')
  const { error } = await supa.rpc('accept_marketplace_terms', {
    p_metadata: {
      ua: navigator.userAgent.slice(0, 200),
      page: location.pathname,
      at: new Date().toISOString(),
      // Nobody agrees to prices that they haven't seen.
      read: prices?.version,
    },
  })
  if (error) say('mkt-msg', `Couldn't record acceptance: ${explain(error.message)}`, 'err')
  else say('mkt-msg', "Accepted — recorded with today's date and the schedule version above.", 'ok')
  return true
}

export async function withdraw(): Promise<boolean> {
  const { error } = await supa.rpc('withdraw_marketplace_terms')
  if (error) say('mkt-msg', `Couldn't withdraw: ${explain(error.message)}`, 'err')
  else say('mkt-msg', 'Withdrawn. Existing connections stay on record; homeowners can no longer choose you.', 'ok')
  return true
}

/*
 * Fills the head of the page from the shared `crew`, which has to be filled before `greet` runs.
 * `badgeParts` gathers work, rate, tier and tickets and leaves out what is empty. As long as the
 * crew isn't known, a message with a reload button takes their place.
 */
import { specialtyName } from '../business/constants'
import { rateOf } from '../business/pay'
import { draw, html } from '../core/html'
import { $ } from '../core/page'
import { firstName } from '../shell/greeting'
import { crew, isKnown, ownTerms } from './context'

const TIERS = { apprentice: 'Apprentice', journeyman: 'Journeyman', master: 'Master' }

const UNKNOWN = html`<span class="msg err">Your jobs and your pay could not be loaded, so none are shown. You can clock in all the same: your hours are kept.</span>
  <button type="button" class="btn quiet">Load again</button>`

export function greet(): void {
  const { user, profile } = crew
  $('who-name')!.textContent = profile.full_name || user.email || ''
  $('worker-name')!.textContent = firstName({ crew: profile.full_name }) || 'there'
  // Some also keep books for a firm.
  $('agent-console')!.hidden = !profile.firm_role
  const badge = badgeParts()
  const line = $('worker-badge')!
  // An empty badge hides the line only when the crew is known; otherwise the message would be
  // hidden too.
  line.hidden = !badge.length && isKnown(crew)
  draw(line, isKnown(crew) ? html`${badge.map((part, place) => html`${place > 0 && ' · '}${part}`)}` : UNKNOWN)
  // Only `UNKNOWN` brings a button, so this has to follow the drawing.
  line.querySelector('button')?.addEventListener('click', () => window.location.reload())
}

function badgeParts() {
  const { profile, myTier, myTickets } = crew
  // A trade without a level stands alone, with no dot; with neither, the empty text is filtered
  // out below.
  const work = [profile.trade, profile.level].filter(Boolean).join(' · ')
  const tickets = myTickets.map((ticket, place) => html`${place > 0 && ', '}<span>${specialtyName(ticket)}</span>`)
  return [
    work,
    rateOf(ownTerms()),
    myTier && html`<i data-ic=shield></i> <span class="pic">🎖 </span>${TIERS[myTier]}`,
    tickets.length > 0 && html`<i data-ic=ticket></i> <span class="pic">🎫 </span>${tickets}`,
  ].filter(Boolean)
}

/*
 * Shows what became of the partner's link: clicks, sign-ups, the rate between them, a sentence of
 * advice and the stages that referred businesses reached. Everything hangs on the click figures,
 * so without them the panel is hidden and the funnel isn't drawn either. `noteOn` picks the advice
 * from the counts alone and touches no page, which lets it be tested by itself.
 */
import { fmtDate } from '../../core/format'
import { draw, html } from '../../core/html'
import { $ } from '../../core/page'
import type { Clicks, Dashboard, Funnel } from '../dashboard'
import { counted } from '../texts'

/**
 * The order here is the order on the page, from the first stage to the last.
 */
const STAGES: [keyof Funnel, string][] = [
  ['signups', 'Signed up'],
  ['activated', 'Activated'],
  ['first_payment', 'First payment'],
  ['paying', 'Paying'],
  ['retained_30', '30-day retained'],
  ['retained_90', '90-day retained'],
]

/** Tells a link that nobody opened from one that was opened and brought nobody. */
export function drawLinkActivity({ clicks, funnel }: Dashboard): void {
  $('clicks-panel')!.hidden = !clicks?.ok
  if (!clicks?.ok) return
  $('cl-window')!.textContent = String(clicks.window_days)
  $('cl-clicks')!.textContent = String(clicks.clicks)
  $('cl-signups')!.textContent = String(clicks.signups)
  $('cl-active')!.textContent = String(clicks.active)
  // Who signed up before the days whose clicks are counted came by none of them.
  const isKnown = clicks.clicks > 0 && clicks.signups <= clicks.clicks
  // 3 sign-ups from 12 clicks give 25%. With 5 sign-ups from 2 clicks a dash stands instead of
  // 250%, and no clicks give a dash rather than a division by zero.
  $('cl-rate')!.textContent = isKnown ? `${Math.round((100 * clicks.signups) / clicks.clicks)}%` : '—'
  $('cl-last')!.textContent = clicks.last_click ? `last ${fmtDate(clicks.last_click)}` : ''
  $('cl-note')!.textContent = noteOn(clicks)
  // A stage without a count shows 0; without a funnel the whole list is left out.
  draw(
    $('cl-funnel'),
    html`${
      funnel &&
      html`<h3>Your businesses, how far each got</h3>
    <dl class="figures six">${STAGES.map(([stage, label]) => html`<div><dt>${label}</dt><dd>${funnel[stage] ?? 0}</dd></div>`)}</dl>
    <p class="note">What you earn follows this line: a business pays when it is paying, and keeps paying while it stays. Wrenfold handles onboarding and support after the signup; your job is the next one.</p>`
    }`,
  )
}

/**
 * The order of the checks matters, as each one relies on those before it. No clicks with 2
 * sign-ups has to be caught before the plain "no clicks" case, and by the last line clicks,
 * sign-ups and paying clients are all above zero: 12, 3 and 1 give "1 of your 3".
 */
export function noteOn({ clicks, signups, active, window_days }: Clicks): string {
  if (!clicks && signups) {
    return `Your ${counted(signups, 'referral')} came in before click tracking started on 25 Aug, so they have no clicks recorded — that's expected, not a fault. Every click from here on is logged against your code.`
  }
  if (!clicks) {
    return 'No clicks recorded yet. Share your link above — every click from here on is logged against your code.'
  }
  if (!signups) {
    return `Your link is getting clicked but nobody has signed up yet. That is normal early on; trades owners often click, look, and come back. They stay tied to you for ${window_days} days.`
  }
  if (!active) {
    return `${signups} signed up but none are paying yet. They still count — you start earning the month a subscription goes active.`
  }
  return `Working. ${active} of your ${signups} sign-ups are paying, and you earn every month they stay.`
}

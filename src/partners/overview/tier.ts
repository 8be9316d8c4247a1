/*
 * Marks the tiers a partner has reached and draws a sentence and a bar for the next one. Text and
 * share are chosen as a pair, so the bar measures what the sentence says.
 */
import { draw, html } from '../../core/html'
import { $ } from '../../core/page'
import type { Dashboard } from '../dashboard'
import { filled } from '../texts'

/** Which of the three tiers is reached, and how far the next one is. */
export function drawTier(dash: Dashboard): void {
  // Matched by position with the children of `#tiers`, so both must keep the same order. The first
  // tier is reached by everyone.
  const reached = [true, dash.qualified_overrides, dash.is_fulltime]
  for (const [place, badge] of [...$('tiers')!.children].entries()) badge.classList.toggle('reached', reached[place])
  const { producing_recruits: producing, override_min, own_active_clients: own, fulltime_min } = dash
  // The overrides come first: until they are unlocked, the full-time goal isn't mentioned.
  const [text, share] = !dash.qualified_overrides
    ? [
        `Unlock Network overrides: ${producing} of ${override_min} recruits with a client.`,
        filled(producing, override_min),
      ]
    : !dash.is_fulltime
      ? [`Reach Senior Partner: ${own} of ${fulltime_min} active clients.`, filled(own, fulltime_min)]
      : [html`<span class="pic">🎉 </span>You've reached the Senior Partner tier — top level unlocked.`, '100%']
  draw($('tier-next'), html`${text}`)
  $('tier-bar')!.style.setProperty('--v', share)
}

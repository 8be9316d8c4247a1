/*
 * Draws the partner's recruiting figures and wires the buttons that send an invitation. The counts
 * come from the dashboard as it was read; the invitation is built once per drawing and shared by
 * the buttons, which load the sending code only when clicked. Drawing again replaces text and
 * handlers, so it can be repeated.
 */
import { recruitLink } from '../../business/partner-links'
import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import type { Dashboard } from '../dashboard'
import { mayShare } from '../head'

/** How the partner's recruits do, and an invitation for the next one. */
export function drawFleet(dash: Dashboard): void {
  const recruits = dash.team?.length
  $('fl-recruits')!.textContent = String(recruits ?? '—')
  $('fl-landing')!.textContent = String(dash.producing_recruits)
  $('fl-clients')!.textContent = String(dash.network_active_clients)
  // Compares with `undefined` because 0 recruits is an answer that deserves its own nudge, while
  // an unread team gets none.
  draw($('fl-nudge'), html`${recruits !== undefined && nudge(recruits, dash.producing_recruits)}`)
  const message = `Hey — I partner with Wrenfold, the software that runs field-service & trades businesses (invoicing, crew time-clock, dispatch, bookkeeping). I earn a monthly commission for every business that subscribes — and you can too. Come on as a partner on my team: ${recruitLink(dash.code)}`
  for (const button of $('fl-acts')!.querySelectorAll<HTMLButtonElement>('[data-send]')) {
    const way = button.dataset.send as 'share' | 'text' | 'mail' | 'copy'
    // Only the share button depends on the browser; where it has no share function the other ways
    // remain.
    button.hidden = way === 'share' && !('share' in navigator)
    button.disabled = !mayShare(dash)
    button.onclick = async () => (await import('../acts')).invite[way](message)
  }
}

function nudge(recruits: number, landing: number): string | Markup {
  if (!recruits) {
    return "You haven't recruited anyone yet — your first partner is the hardest and the most valuable. Send one invite today."
  }
  if (!landing)
    return `You've recruited ${recruits} — now help one land their first client so your overrides switch on.`
  // The verb follows those who land clients, not the size of the team: "1 of your 5 partners is
  // landing clients".
  const are = landing === 1 ? 'is' : 'are'
  return html`<span class="pic">🔥 </span>${landing} of your ${recruits} partners ${are} landing clients. Recruit one more to widen your fleet.`
}

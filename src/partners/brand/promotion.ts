/*
 * Turns a partner's standing into the markup that tells them how far they are from being an agent.
 * `stateOf` returns the first state that fits, and only the eligible one brings the button and
 * message line that `agent.ts` works with.
 */
import { html, type Markup } from '../../core/html'

/** Where a partner stands on the way to becoming an agent. */
export interface Promotion {
  is_affiliate: boolean
  is_affiliate_agent: boolean
  pending: boolean
  eligible: boolean
  clients_needed?: number
  rate_pct?: number
}

/**
 * Exported because `agent.ts` draws the same text right after a request, without reading the
 * standing again when it succeeded.
 */
export const PENDING = html`<p class="msg warn"><b><i data-ic="clock"></i><span class="pic">🕓 </span>Your request to become an agent is pending Wrenfold approval.</b></p>`

/**
 * The order matters: being an agent outweighs a request still pending, and a pending request hides
 * the button even from somebody eligible.
 */
export function stateOf({ is_affiliate_agent, pending, eligible, clients_needed, rate_pct }: Promotion): Markup {
  if (is_affiliate_agent)
    return html`<p class="msg ok"><b><i data-ic="check"></i><span class="pic">✓ </span>You're an affiliate-agent — you're all set right here.</b></p>`
  if (pending) return PENDING
  if (eligible)
    return html`<button type="button" class="btn" id="agent-apply">Apply to become an agent</button><p class="msg" id="agent-apply-msg" role="status"></p>`
  // Zero is treated like a missing number. With 1 the text says “1 more active client”, with 4 “4
  // more active clients”.
  const next = clients_needed
    ? html`land <b>${clients_needed}</b> more active ${clients_needed === 1 ? 'client' : 'clients'} across your network to reach <b>40%</b> and become an affiliate-agent.`
    : html`keep it up to reach <b>40%</b>.`
  // A missing rate, or 0, is shown as 10%.
  return html`<p class="msg warn"><i data-ic="shield"></i><span class="pic">🔒 </span>Agent status unlocks at the <b>Admiral</b> tier — the 40% commission rate.</p>
    <p>You're earning <b>${rate_pct || 10}%</b> right now — ${next}</p>`
}

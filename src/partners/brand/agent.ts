import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { draw, html, type Markup } from '../../core/html'
import { publish } from '../../core/namespace'
import { $, say } from '../../core/page'

declare module '../../core/namespace' {
  interface Namespace {
    affLoadAgentPromo?: typeof affLoadAgentPromo
  }
}

interface Promotion {
  is_affiliate: boolean
  is_affiliate_agent: boolean
  pending: boolean
  eligible: boolean
  clients_needed?: number
  rate_pct?: number
}

const PENDING = html`<p class="msg warn"><b><span class="pic">🕓 </span>Your request to become an agent is pending Wrenfold approval.</b></p>`

/** Lets partners at the top rate ask to keep books as agents, too, and shows the others the way there. */
export async function affLoadAgentPromo(): Promise<void> {
  const promotion = await readPromotion()
  if (!promotion) return
  $('agent-apply-panel')!.hidden = !promotion.is_affiliate
  draw($('agent-apply-body'), stateOf(promotion))
  const apply = $('agent-apply')
  apply?.addEventListener('click', () => busy(apply, ask))
}

async function readPromotion(): Promise<Promotion | null> {
  return (await supa.rpc('my_agent_promotion')).data as Promotion | null
}

export function stateOf({ is_affiliate_agent, pending, eligible, clients_needed, rate_pct }: Promotion): Markup {
  if (is_affiliate_agent)
    return html`<p class="msg ok"><b>✓ You're an affiliate-agent — you're all set right here.</b></p>`
  if (pending) return PENDING
  if (eligible)
    return html`<button type="button" class="btn" id="agent-apply">Apply to become an agent</button><p class="msg" id="agent-apply-msg" role="status"></p>`
  const next = clients_needed
    ? html`land <b>${clients_needed}</b> more active ${clients_needed === 1 ? 'client' : 'clients'} across your network to reach <b>40%</b> and become an affiliate-agent.`
    : html`keep it up to reach <b>40%</b>.`
  return html`<p class="msg warn"><span class="pic">🔒 </span>Agent status unlocks at the <b>Admiral</b> tier — the 40% commission rate.</p>
    <p>You're earning <b>${rate_pct || 10}%</b> right now — ${next}</p>`
}

async function ask(): Promise<void> {
  say('agent-apply-msg', 'Submitting…')
  const { error } = await supa.rpc('request_agent_promotion', { p_note: null })
  // The answer to an earlier press may have been lost.
  if (!error || (await readPromotion())?.pending) draw($('agent-apply-body'), PENDING)
  else say('agent-apply-msg', `Couldn't submit: ${explain(error.message)}`, 'err')
}

publish({ affLoadAgentPromo })

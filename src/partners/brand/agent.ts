import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { draw } from '../../core/html'
import { publish } from '../../core/namespace'
import { $, say } from '../../core/page'
import { outdated } from '../texts'
import { PENDING, type Promotion, stateOf } from './promotion'

declare module '../../core/namespace' {
  interface Namespace {
    affLoadAgentPromo?: typeof affLoadAgentPromo
  }
}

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

async function ask(): Promise<void> {
  say('agent-apply-msg', 'Submitting…')
  const { error } = await supa.rpc('request_agent_promotion', { p_note: null })
  // The answer to an earlier press may have been lost.
  if (!error || (await readPromotion())?.pending) draw($('agent-apply-body'), PENDING)
  else say('agent-apply-msg', `Couldn't submit: ${outdated(error) || explain(error.message)}`, 'err')
}

publish({ affLoadAgentPromo })

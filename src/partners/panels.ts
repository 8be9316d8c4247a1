import { supa } from '../core/client'
import { watchSession } from '../core/log-out'
import { WF } from '../core/namespace'
import { $ } from '../core/page'
import { personOnDevice } from '../core/person'
import './acts'
import { affLoadAgentPromo } from './brand/agent'
import { affLoadBrand } from './brand/brand'
import type { Dashboard } from './dashboard'
import './later'
import { drawIdentity } from './settings/identity'
import { affLoadPayout } from './settings/payout'

/** What the pages show besides the partner's figures, once those stand. */
const PANELS: ((dash: Dashboard) => unknown)[] = [
  mountAccount,
  offerAgentConsole,
  drawIdentity,
  affLoadAgentPromo,
  affLoadPayout,
  affLoadBrand,
  mountMessages,
]

export async function fillPanels(dash: Dashboard): Promise<void> {
  for (const fill of PANELS) {
    try {
      await fill(dash)
    } catch (error) {
      reportError(error)
    }
  }
}

/** Once: what somebody types into it stays when the page is read again. */
async function mountAccount(): Promise<void> {
  const mount = $('acc-mount-aff')!
  if (mount.hasChildNodes() || !mount.closest('.active')) return
  await import('../shell/account')
  await WF.mountAccountSettings!(supa, mount)
}

/** Only where the thread is seen: showing it marks it read. */
async function mountMessages(): Promise<void> {
  if (!$('affmsg-mount')!.closest('.active')) return
  const { affMountMessages } = await import('./messages')
  await affMountMessages()
}

async function offerAgentConsole(): Promise<void> {
  const id = personOnDevice()?.id ?? ''
  const { data } = await supa.from('agency_accounts').select('agent_type').eq('user_id', id).maybeSingle()
  $('tab-agent')!.hidden = !data
}

watchSession()

import { supa } from '../core/client'
import { WF } from '../core/namespace'
import { $ } from '../core/page'
import { personOnDevice } from '../core/person'
import { watchSession, wireLogOut } from '../shell/sign-in/card'
import type { Dashboard } from './dashboard'
import './later'
import { drawIdentity } from './settings/identity'
import { affLoadPayout } from './settings/payout'

/** What the pages show besides the partner's figures, once those stand. A later one may go by what an earlier one has filled in. */
const PANELS: ((dash: Dashboard) => unknown)[] = [mountAccount, offerAgentConsole, drawIdentity, affLoadPayout]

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

async function offerAgentConsole(): Promise<void> {
  const id = personOnDevice()?.id ?? ''
  const { data } = await supa.from('agency_accounts').select('agent_type').eq('user_id', id).maybeSingle()
  $('tab-agent')!.hidden = !data
}

wireLogOut($('logout')!)
watchSession()

import { supa } from '../core/client'
import { watchSession } from '../core/log-out'
import { WF } from '../core/namespace'
import { $ } from '../core/page'
import './acts'
import { affLoadAgentPromo } from './brand/agent'
import { affLoadBrand } from './brand/brand'
import type { Dashboard } from './dashboard'
import './later'
import { drawIdentity } from './settings/identity'
import { affLoadPayout } from './settings/payout'

/** What the pages show besides the partner's figures, once those stand. */
const PANELS: ((dash: Dashboard, again: () => Promise<void>) => unknown)[] = [
  setUpClients,
  takePapers,
  drawIdentity,
  affLoadAgentPromo,
  affLoadPayout,
]

/** What waits until somebody sees it. What they type into it stays when the page is read again. */
const SEEN = [mountAccount, affLoadBrand, mountMessages]

/** `again` reads the partner's figures anew. */
export async function fillPanels(dash: Dashboard, again: () => Promise<void>): Promise<void> {
  await Promise.all([inTurn(PANELS.map((fill) => () => fill(dash, again))), fillShown()])
}

export const fillShown = () => inTurn(SEEN)

/** One that fails leaves the others alone. */
async function inTurn(fillings: (() => unknown)[]): Promise<void> {
  for (const fill of fillings) {
    try {
      await fill()
    } catch (error) {
      reportError(error)
    }
  }
}

/** For partners whom the page offers them to. */
async function setUpClients(): Promise<void> {
  if (!$('tab-clients')!.hidden) (await import('./clients')).affSetupClients()
}

/** A page may hold the form itself that others lead to. */
async function takePapers(_dash: Dashboard, again: () => Promise<void>): Promise<void> {
  if ($('k-submit')) (await import('./settings/papers')).takePapersHere(again)
}

async function mountAccount(): Promise<void> {
  const mount = $('acc-mount-aff')!
  if (!mount.closest('.active')) return
  await import('../shell/account')
  if (!mount.hasChildNodes()) await WF.mountAccountSettings!(supa, mount)
}

/** Only where the thread is seen: showing it marks it read. */
async function mountMessages(): Promise<void> {
  if (!$('affmsg-mount')!.closest('.active')) return
  const { affMountMessages } = await import('./messages')
  await affMountMessages()
}

watchSession()

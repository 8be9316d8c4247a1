/** Tools and warranties as the crew sees them. */
import { crewView } from '../business/crew-views'
import { publish } from '../core/namespace'
import { setBadge } from '../core/page'
import { whenShown } from '../core/view'
import { initEquipMine } from './equipment/mine'
import { initCallbacksMine } from './warranty/mine'

declare module '../core/namespace' {
  interface Namespace {
    countMine?: typeof countMine
  }
}

/** The menu counts what somebody holds and has to fix. The lists are read when they are opened. */
async function countMine(): Promise<void> {
  const counts = await crewView<{ gear: number; callbacks: number }>('counts').catch(() => null)
  if (!counts) return
  setBadge('badge-gear', counts.gear)
  setBadge('badge-callbacks', counts.callbacks)
}

publish({ countMine })
whenShown('view-my-gear', initEquipMine)
whenShown('view-my-callbacks', initCallbacksMine)

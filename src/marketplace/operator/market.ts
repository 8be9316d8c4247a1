import { publish } from '../../core/namespace'
import { lazyView } from '../../core/views'
import { connections } from './connections'
import { funnel } from './funnel'
import { outbox } from './outbox'
import { posted } from './posted'
import { prices } from './prices'
import { traffic } from './traffic'

declare module '../../core/namespace' {
  interface Namespace {
    startMarketAdmin?: typeof startMarketAdmin
  }
}

/** Whether homeowners and businesses find each other, what that costs, and what has to be put right by hand. */
function startMarketAdmin(): void {
  lazyView('view-mkt', () => {
    for (const part of [traffic, funnel, prices, connections, outbox, posted]) void part.open('')
  })
}

publish({ startMarketAdmin })

import { publish } from '../../core/namespace'
import { lazyView } from '../../core/views'
import { balances } from './balances'
import { introductions } from './introductions'
import { prices } from './prices'

declare module '../../core/namespace' {
  interface Namespace {
    startConnectionFees?: typeof startConnectionFees
  }
}

/** What businesses pay for the jobs that homeowners send them, what the homeowners get, and what it all brings. */
function startConnectionFees(): void {
  lazyView('view-hoc', () => {
    for (const part of [prices, balances, introductions]) void part.open('')
  })
}

publish({ startConnectionFees })

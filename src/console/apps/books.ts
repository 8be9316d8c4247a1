/*
 * Starts the books app through `launch`, which is given `fill` to load the content for a scope.
 */
import { portal } from '../../core/namespace'
import { run } from '../../shell/areas'
import { billRecurring, fillOverview, showFigures } from '../overview/figures'
import { readToday } from '../start'
import type { Scope } from '../views'
import { launch } from './launch'

declare module '../../core/namespace' {
  interface Portal {
    initBooksApp?: typeof initBooksApp
  }
}

/** Estimates, invoices, payments and the money summary. */
export const initBooksApp = () => launch({ prefix: 'bk-', name: 'books', needsMoney: true, fill })

async function fill(scope: Scope): Promise<void> {
  const business = scope.user.id
  run('mountReferredBy', business)
  // The steps run in turn: today's figures come first, and a step that fails keeps the later ones
  // from starting.
  showFigures(await readToday(business))
  await fillOverview(scope)
  await billRecurring(scope)
}

portal.initBooksApp = initBooksApp

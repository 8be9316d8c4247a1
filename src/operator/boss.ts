/*
 * Starts the owner's console in a fixed order: the gate decides who gets in, the later areas are
 * fetched, the sections are started, and the console is opened at the end. The entry point hangs
 * on `portal`, where code outside can call it.
 */
import { html } from '../core/html'
import { portal } from '../core/namespace'
import { fetchLaterAreas, run } from '../shell/areas'
import type {} from '../shell/frame'
import { startAdmins } from './admins/admins'
import { startAgencies } from './agencies/agencies'
import { startCohort } from './cohort/cohort'
import { startDemo } from './demo/demo'
import { letIn, openConsole } from './gate'
import { startGrowth } from './growth/growth'
import { startLabour } from './labour/labour'
import { startPartners } from './partners/partners'
import { startPlatform } from './platform/platform'
import { startContent } from './site/content'
import { startReviews } from './site/reviews'

declare module '../core/namespace' {
  interface Portal {
    initBoss?: typeof initBoss
  }
}

// The hyphen keeps the word in one piece.
const REFUSAL = html`This is the super‑admin console — restricted to the platform owner.
  <a href="admin.html">Admin console</a> · <a href="dashboard.html">Dashboard</a>`

/** Opens the console of the platform's owner. Nothing is asked of the database before it is known who is there. */
export async function initBoss(): Promise<void> {
  // Whoever isn't let in ends here, so no section starts and no console opens.
  if (!(await letIn('boss', { super_admin: 'Super admin' }, REFUSAL))) return
  await fetchLaterAreas()
  for (const start of [startCohort, startGrowth, startLabour, startPlatform, startContent, startReviews]) start()
  for (const start of [startAdmins, startPartners, startAgencies, startDemo]) start()
  // These three aren't awaited: the console opens without waiting for them to finish.
  for (const area of ['startConnectionFees', 'startHomeownerReferrals', 'startMarketAdmin'] as const) void run(area)
  openConsole()
}

portal.initBoss = initBoss

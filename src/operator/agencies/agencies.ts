/*
 * Starts the parts of the agencies screen in one synchronous pass: five from a list in order, then
 * the agents with their client links.
 */
import { startAgents } from './agents'
import { startApplications } from './applications'
import { startInviting } from './invite'
import { startPapers } from './papers'
import { startPromotions } from './promotions'
import { startVerticals } from './verticals'

/** The firms that keep the books of businesses. */
export function startAgencies(): void {
  for (const start of [startInviting, startVerticals, startPromotions, startApplications, startPapers]) start()
  startAgents()
}

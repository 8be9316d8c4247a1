/*
 * Opens the menu counts without waiting for them, then runs the seven starters of the partners
 * area one after another, in the order in which the two lists name them.
 */
import { startApplications } from './applications'
import { startClientReferrals } from './client-referrals'
import { startInquiry } from './inquiry'
import { startChecks } from './kyc'
import { startMessages } from './messages'
import { startPayouts } from './payouts'
import { startRoster } from './roster'
import { waiting } from './waiting'

/** The people who bring businesses to the platform. */
export function startPartners(): void {
  void waiting.open('')
  for (const start of [startRoster, startApplications, startChecks, startPayouts]) start()
  for (const start of [startInquiry, startMessages, startClientReferrals]) start()
}

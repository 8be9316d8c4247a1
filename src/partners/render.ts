/*
 * Passes one dashboard to the drawing functions of each view, after filling the four headline
 * figures itself. The calls run in turn and nothing is awaited, so an error in one keeps the later
 * ones from drawing. The elements written here have to exist on each page that calls it.
 */
import { money } from '../core/format'
import { $ } from '../core/page'
import type { Dashboard } from './dashboard'
import { drawEarnings } from './earnings/earnings'
import { drawHead } from './head'
import { drawFleet } from './overview/fleet'
import { drawLinkActivity } from './overview/link-activity'
import { drawRate } from './overview/rate'
import { drawTier } from './overview/tier'
import { drawReferrals } from './referrals/referrals'
import { drawTeam } from './team/team'

/** Fills all views of a partner page, whichever it shows. */
export function affRender(dash: Dashboard): void {
  drawHead(dash)
  $('s-clients')!.textContent = String(dash.own_active_clients)
  $('s-month')!.textContent = money(dash.earned_this_month)
  $('s-life')!.textContent = money(dash.earned_lifetime)
  $('s-unpaid')!.textContent = money(dash.unpaid_total)
  drawLinkActivity(dash)
  drawFleet(dash)
  drawRate(dash)
  drawTier(dash)
  drawEarnings(dash)
  drawTeam(dash.team)
  drawReferrals(dash.referrals)
  $('brand-nudge')!.hidden = Boolean(dash.brand_name)
}

import { CLIENT_IDS } from '../business/constants'
import { publish } from '../core/namespace'
import { whenShown } from '../core/view'
import { manageTeam, views } from './manager'
import { history } from './payroll/history'
import { payroll } from './payroll/payroll'
import { settings } from './payroll/settings'
import { tabs } from './payroll/tabs'
import { warehouse } from './payroll/warehouse'
import { projects } from './projects'
import { rateCards } from './rates/form'
import { entries } from './time/entries'
import { initManualTime } from './time/manual'
import { details } from './workers/details'
import { invitation } from './workers/invitation'
import { roster } from './workers/roster'

declare module '../core/namespace' {
  interface Namespace {
    manageTeam?: typeof manageTeam
    initManualTime?: typeof initManualTime
  }
}

views.push(projects, invitation, roster, details, entries, tabs, warehouse, payroll, history, settings, rateCards)
publish({ manageTeam, initManualTime })

let shown = ''
// What is showing already opens at once, so everything stands before this.
for (const list of ['workers-list', 'rates-form', 'time-list', 'payroll-list']) whenShown(list, showTeam)
whenShown('mt-form', (id) => initManualTime({ id }))

/** All of the console's team views are filled by one reading. */
function showTeam(business: string): void {
  if (shown !== business) void manageTeam(business, CLIENT_IDS)
  shown = business
}

import { publish } from '../core/namespace'
import { manageTeam, views } from './manager'
import { history } from './payroll/history'
import { payroll } from './payroll/payroll'
import { settings } from './payroll/settings'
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

views.push(invitation, roster, details, entries, payroll, history, settings, rateCards)
publish({ manageTeam, initManualTime })

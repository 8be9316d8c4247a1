/*
 * Gathers the business functions that other areas call and puts them into the shared namespace in
 * one `publish` call when the module loads. The core is imported first, for its effects, and so
 * runs before the modules below it. Keys are the names callers use and often differ from the
 * functions behind them, so a function can get a new name without its callers noticing, while a
 * changed key breaks them.
 */
import '../core'
import { publish } from '../core/namespace'
import { wireAIDrafts } from './ai/drafts'
import { aiPicture } from './ai/picture'
import { logAdmin, logAudit } from './audit'
import { applyBranding, renderGlobalBanner } from './branding'
import { openJobBudgets } from './budgets'
import { registerItems } from './catalogue'
import { certGap } from './certificates'
import * as constants from './constants'
import { custIdFor, rememberMethod } from './customers/customers'
import { donut } from './donut'
import * as hours from './hours'
import { mountAliasFill, myAlias, notifyEmail, notifySms, notifySmsConsent, sendInviteEmail } from './messages'
import { effStatus } from './owed'
import * as pay from './pay'
import { payPeriodRange, periodsAccrued } from './pay-period'
import { askMethod } from './payment-method'
import { appSettings } from './platform-settings'
import { agendaSort, nnRoute } from './route'
import { setupShareModal } from './share/dialog'
import { openShare } from './share/share'
import { stockLabel } from './stock'
import { editTimeCard } from './time-card'

/** What several areas must answer alike about a business. Like the core it stands on every page with a console. */
const business = {
  ...constants,
  appSettings,
  effStatus,
  stockLabel,
  hrs: hours.hrs,
  fmtHrs: hours.fmtHrs,
  applyLunch: hours.applyLunch,
  breakMin: hours.breakMin,
  netHoursOf: hours.netHoursOf,
  netHoursByDay: hours.netHoursByDay,
  _fmtClock: hours.fmtClock,
  _crewToday: hours.crewToday,
  geoBadge: hours.geoBadge,
  _cadenceOf: pay.cadenceOf,
  _isSalary: pay.isSalary,
  _annualPay: pay.annualPay,
  _perPeriodPay: pay.perPeriodPay,
  _periodsAccrued: periodsAccrued,
  _effHourly: pay.effHourly,
  _payPeriodRange: payPeriodRange,
  logAdmin,
  logAudit,
  renderGlobalBanner,
  applyBranding,
  notifyEmail,
  myAlias,
  mountAliasFill,
  notifySms,
  notifySmsConsent,
  sendInviteEmail,
  custIdFor,
  rememberMethod,
  askMethod,
  registerItems,
  _editTimeCard: editTimeCard,
  _agendaSort: agendaSort,
  _nnRoute: nnRoute,
  _certGap: certGap,
  openJobBudgets,
  donut,
  wireAIDrafts,
  _aiImg: aiPicture,
  openShare,
  setupShareModal,
}

/**
 * Taken from the object itself, so a new entry needs no second declaration.
 */
type Business = typeof business

/**
 * Merges the entries into the core's interface, so that code reading the namespace gets their
 * types without importing this module.
 */
declare module '../core/namespace' {
  interface Namespace extends Business {}
}

publish(business)

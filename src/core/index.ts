import { wireAIDrafts } from './ai/drafts'
import { aiPicture } from './ai/picture'
import { logAdmin, logAudit } from './audit'
import { applyBranding, renderGlobalBanner } from './branding'
import { openJobBudgets } from './budgets'
import { registerItems } from './catalogue'
import { CLIENT_BASE, configured, notConfigured, SUPPORT_EMAIL, supa } from './client'
import * as constants from './constants'
import { custIdFor, rememberMethod } from './customers'
import { openDialog } from './dialog'
import { donut } from './donut'
import { diag, keepErrors, recordDiag } from './errors'
import { effStatus, fmtDate, fmtTime, invMoney, money, stockLabel, today10 } from './format'
import * as hours from './hours'
import { esc } from './html'
import { mountChipFilter } from './lists/chips'
import { downloadCSV } from './lists/csv'
import { formPage } from './lists/form-page'
import { mountListSearch } from './lists/search'
import { mountAliasFill, myAlias, notifyEmail, notifySms, notifySmsConsent, sendInviteEmail } from './messages'
import { money2 } from './money'
import { publish } from './namespace'
import { watchOverlays } from './overlays'
import { $, randToken, setBadge, T } from './page'
import * as pay from './pay'
import { askMethod } from './payment-method'
import { haversine } from './point'
import { appSettings, pageAll } from './reading'
import { agendaSort, certGap, nnRoute } from './route'
import { setupShareModal } from './share/dialog'
import { openShare } from './share/share'
import { answerMarkedClicks, wireCameras } from './shims'
import { installTheme, setTheme } from './theme'
import { editTimeCard } from './time-card'
import { toast } from './toast'
import { applyHiddenModules, lazyView, runViewLoaders } from './views'

/** What every page with a console offers its modules. Load it before them. */
const core = {
  supa,
  configured,
  CLIENT_BASE,
  SUPPORT_EMAIL,
  notConfigured,
  ...constants,
  $,
  esc,
  T,
  money,
  money2,
  invMoney,
  fmtDate,
  fmtTime,
  today10,
  effStatus,
  stockLabel,
  setBadge,
  pageAll,
  appSettings,
  _randToken: randToken,
  _recordDiag: recordDiag,
  _diag: diag,
  hrs: hours.hrs,
  fmtHrs: hours.fmtHrs,
  applyLunch: hours.applyLunch,
  breakMin: hours.breakMin,
  netHoursOf: hours.netHoursOf,
  netHoursByDay: hours.netHoursByDay,
  _fmtClock: hours.fmtClock,
  _haversine: haversine,
  _crewToday: hours.crewToday,
  geoBadge: hours.geoBadge,
  _cadenceOf: pay.cadenceOf,
  _isSalary: pay.isSalary,
  _annualPay: pay.annualPay,
  _perPeriodPay: pay.perPeriodPay,
  _periodsAccrued: pay.periodsAccrued,
  _effHourly: pay.effHourly,
  _payPeriodRange: pay.payPeriodRange,
  _dlg: openDialog,
  toast,
  wireCameras,
  logAdmin,
  logAudit,
  lazyView,
  _runViewLoaders: runViewLoaders,
  renderGlobalBanner,
  applyHiddenModules,
  applyBranding,
  setTheme,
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
  mountChipFilter,
  mountListSearch,
  formPage,
  downloadCSV,
  openJobBudgets,
  donut,
  wireAIDrafts,
  _aiImg: aiPicture,
  openShare,
  setupShareModal,
}

type Core = typeof core

declare module './namespace' {
  interface Namespace extends Core {}
}

publish(core)
// Browsers let people silence the native dialogs of a page; later errors would then be lost.
window.alert = toast
for (const install of [keepErrors, watchOverlays, answerMarkedClicks, installTheme]) {
  try {
    install()
  } catch (error) {
    console.warn('A part of the page could not start', error)
  }
}

import { CLIENT_BASE, configured, notConfigured, SUPPORT_EMAIL, supa } from './client'
import * as constants from './constants'
import { openDialog } from './dialog'
import { diag, keepErrors, recordDiag } from './errors'
import { effStatus, fmtDate, fmtTime, invMoney, money, stockLabel, today10 } from './format'
import * as hours from './hours'
import { esc } from './html'
import { money2 } from './money'
import { publish } from './namespace'
import { watchOverlays } from './overlays'
import { $, randToken, setBadge, T } from './page'
import { appSettings, pageAll } from './reading'
import { answerMarkedClicks, wireCameras } from './shims'
import { toast } from './toast'

/** What every page with a console offers its modules. Load it before them. */
const { COST_CODES: _ownUse, ...tables } = constants
const core = {
  supa,
  configured,
  CLIENT_BASE,
  SUPPORT_EMAIL,
  notConfigured,
  ...tables,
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
  _haversine: hours.haversine,
  _crewToday: hours.crewToday,
  geoBadge: hours.geoBadge,
  _dlg: openDialog,
  toast,
  wireCameras,
}

type Core = typeof core

declare module './namespace' {
  interface Namespace extends Core {}
}

publish(core)
keepErrors()
watchOverlays()
answerMarkedClicks()
// Browsers let people silence the native dialogs of a page; later errors would then be lost.
window.alert = toast

import { CLIENT_BASE, configured, notConfigured, SUPPORT_EMAIL, supa } from './client'
import { openDialog } from './dialog'
import { diag, keepErrors, recordDiag } from './errors'
import { fmtDate, fmtTime, invMoney, paperMoney, today10 } from './format'
import { esc } from './html'
import { downloadCSV } from './lists/csv'
import { formPage } from './lists/form-page'
import { tellOfLogOut } from './log-out'
import { money2 } from './money'
import { publish } from './namespace'
import { readNumberFields } from './number-fields'
import { $, randToken, setBadge, T } from './page'
import { haversine } from './point'
import { pageAll } from './reading'
import { answerMarkedClicks, wireCameras } from './shims'
import { installTheme, setTheme } from './theme'
import { toast } from './toast'
import { applyHiddenModules, lazyView, runViewLoaders } from './views'

/** What every page with a console offers its modules. It comes with business/, which they load before all others. */
const core = {
  supa,
  configured,
  CLIENT_BASE,
  SUPPORT_EMAIL,
  notConfigured,
  $,
  esc,
  T,
  money: paperMoney,
  money2,
  invMoney,
  fmtDate,
  fmtTime,
  today10,
  setBadge,
  pageAll,
  _randToken: randToken,
  _recordDiag: recordDiag,
  _diag: diag,
  _haversine: haversine,
  _dlg: openDialog,
  toast,
  wireCameras,
  lazyView,
  _runViewLoaders: runViewLoaders,
  applyHiddenModules,
  setTheme,
  formPage,
  downloadCSV,
}

type Core = typeof core

declare module './namespace' {
  interface Namespace extends Core {}
}

publish(core)
// Browsers let people silence the native dialogs of a page; later errors would then be lost.
window.alert = toast
for (const install of [keepErrors, answerMarkedClicks, readNumberFields, installTheme, tellOfLogOut]) {
  try {
    install()
  } catch (error) {
    console.warn('A part of the page could not start', error)
  }
}

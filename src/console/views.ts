import { renderGlobalBanner } from '../business/branding'
import { CLIENT_IDS } from '../business/constants'
import { appSettings } from '../business/platform-settings'
import { setupShareModal } from '../business/share/dialog'
import { $ } from '../core/page'
import { wireCameras } from '../core/shims'
import { lazyView } from '../core/views'
import { run } from '../shell/areas'
import { removeMoneyViews } from './money-views'
import { openWhatIsBehind } from './overview/drill-through'
import type { Permissions } from './tenant'

export interface Scope {
  /** Whose data the console shows: its `id` is the business. */
  user: { id: string; email?: string }
  perm: Permissions
}

declare global {
  interface Window {
    /** Fills the list of payments received. */
    __reloadPayments?: () => unknown
  }
}

/** What fills a view when it is first shown: an element of the view, the name of the function, what it is given. */
type Filling = [element: string, name: string, ...details: unknown[]]

function fillings({ user, perm }: Scope): Filling[] {
  return [
    ['cset-form', 'initClientSettings', user],
    ['svc-root', 'initServices', user],
    ['pref-form', 'initSettingsHub', user],
    ['users-list', 'initUsers', user, perm.canManageUsers],
    ['shares-list', 'initShares', user],
    ['sched-root', 'initSchedule', user],
    ['mt-form', 'initManualTime', user],
    ['it-list', 'initClientItems', user],
    ['cu-list', 'initClientCustomers', user],
    ['qr-list', 'initQuoteRequests', user],
    ['wt-list', 'initTeamTasks', user.id],
    ['si-list', 'initTeamSafety', user.id],
    ['safety-kpis', 'initSafetyHub', user.id],
    ['mo-q-list', 'initTeamMaterials', user.id],
    ['wh-list', 'initWarehouse', user.id],
    ['del-list', 'initDeliveries', user.id],
    ['comp-list', 'initCompliance', user.id],
    ['wo-q-list', 'initTeamWorkOrders', user.id],
    ['view-support', 'initSupport', user],
  ]
}

/** The same, for those who may see money. */
function moneyFillings({ user }: Scope): Filling[] {
  return [
    ['rep-pnl', 'initReports', user],
    ['cmd-root', 'initCommand', user],
    ['view-estimates', 'initEstimatesClient', user],
    ['payments-body', 'initPaymentsReceived', user],
    ['sr-form', 'initSalesReceipts', user],
    ['bt-list', 'initBillTime', user],
    ['rec-list', 'initRecurring', user],
    ['forecast-list', 'initForecast', user],
  ]
}

/** Elements of the five views that one run of the office team fills. */
const TEAM = ['workers-list', 'jobs-list', 'rates-form', 'time-list', 'payroll-list']

/** Prepares every view of the console, so that each reads its data when it is first shown. */
export function wireViews(scope: Scope): void {
  const { user, perm } = scope
  if (!perm.canMoney) removeMoneyViews()
  setupShareModal()
  for (const panels of ['renderBudgetAlerts', 'renderActionNeeded', 'renderOnboarding']) run(panels, user.id)
  appSettings().then(renderGlobalBanner)
  for (const [element, name, ...details] of fillings(scope)) lazyView(element, () => run(name, ...details))
  $('overview-money')!.hidden = !perm.canMoney
  if (perm.canMoney) {
    for (const [element, name, ...details] of moneyFillings(scope)) lazyView(element, () => run(name, ...details))
    let team: Promise<unknown> | undefined
    for (const element of TEAM) lazyView(element, () => (team ??= run('manageTeam', user.id, CLIENT_IDS)))
    window.__reloadPayments = () => run('initPaymentsReceived', user)
  }
  wireCameras()
  openWhatIsBehind()
}

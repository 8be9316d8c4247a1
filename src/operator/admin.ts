/*
 * Lets somebody into the console and prepares its views for their role. initAdmin checks who is
 * there, takes views away from a support admin and reads the accounts, and hands these to open,
 * which fills selects, badges and counts and registers the start of the views. Views that depend
 * on the settings of a business wait for one shared promise. The order matters: views are removed
 * before open looks for elements, and openConsole and the choice of the first view come after it.
 */
import { renderGlobalBanner } from '../business/branding'
import { appSettings } from '../business/platform-settings'
import { settingsOf } from '../business/settings'
import { setupShareModal } from '../business/share/dialog'
import { supa } from '../core/client'
import { html } from '../core/html'
import { portal } from '../core/namespace'
import { $, setBadge } from '../core/page'
import { pageAll } from '../core/reading'
import { wireCameras } from '../core/shims'
import type { Database } from '../core/tables'
import { toast } from '../core/toast'
import { lazyView } from '../core/views'
import { fetchLaterAreas, run } from '../shell/areas'
import type {} from '../shell/frame'
import { tellToday } from '../shell/today'
import { accountOptions, offerAccounts, readAccounts } from './accounts'
import { startActivity } from './activity/activity'
import { startAuditLog } from './audit/audit'
import { startClients } from './clients/clients'
import { followBusiness } from './currencies'
import { startDocuments } from './documents/documents'
import { letIn, openConsole } from './gate'
import { startInvoices, sums } from './invoices/invoices'
import { startSearch } from './search/search'
import { startIdentity } from './settings/identity'
import { startIntegrations } from './settings/integrations'
import { startPayments } from './settings/payments'
import { startSystem } from './settings/system'
import { startMessage } from './support/message'
import { startWorkers } from './workers/workers'

declare module '../core/namespace' {
  interface Portal {
    /**
     * Optional, because the portal has it only once this module has been evaluated.
     */
    initAdmin?: typeof initAdmin
  }
}

const ROLES: Record<string, string> = { super_admin: 'Super admin', worker_admin: 'Support admin', admin: 'Admin' }

/** Who helps with support has no part in running the platform. The database says so, too. */
const NOT_FOR_SUPPORT = ['overview', 'team-materials', 'audit', 'settings', 'payments', 'account']

/** Opens the console of the people who run the platform. */
export async function initAdmin(): Promise<void> {
  // Whoever letIn turns down gives no account here, and the function ends before any accounts are
  // read.
  const me = await letIn('admin', ROLES, html`This area is for admins only. <a href="dashboard.html">Back</a>`)
  if (!me) return
  const isSupport = me.role === 'worker_admin'
  // open runs the same start functions for support, also those for settings and the audit log, so
  // these have to bear that the elements of a removed view are missing.
  if (isSupport) for (const view of NOT_FOR_SUPPORT) $(`view-${view}`)?.remove()
  $('boss-link')!.hidden = me.role !== 'super_admin'

  // The two run side by side, and open waits for both, since it calls areas by name through run.
  // Only the accounts have a result that is used.
  const [start] = await Promise.all([readAccounts(), fetchLaterAreas()])
  open(me.id, isSupport, start)
  openConsole()
  // The overview is among the views taken from support, so they begin with the clients.
  if (isSupport) window.__showView?.('view-clients')
  else lazyView('view-today', () => sums.open(''))
}

/** Prepares every view, so that each reads its data when it is first shown. */
function open(me: string, isSupport: boolean, start: Awaited<ReturnType<typeof readAccounts>>): void {
  // Without an answer from readAccounts the console still opens: the selects get no accounts, the
  // inbox is not told, and the counts show a dash.
  const accounts = start?.accounts ?? []
  const names = new Map(accounts.map(({ id, name }) => [id, name]))
  const options = accountOptions(accounts)
  for (const select of ['rep-client', 'exp-client']) offerAccounts(select, options)
  // A message lies in the Support view of a business. Nobody else would find theirs.
  offerAccounts('msgc-client', accountOptions(accounts.filter(({ is_business }) => is_business)))
  for (const select of ['filter-client', 'doc-filter']) offerAccounts(select, options, 'All clients')
  // Shown only to somebody whose own account is a business. The link then carries their own id, so
  // that they act as themselves.
  $('own-business')!.hidden = !accounts.some(({ id, is_business }) => is_business && id === me)
  $<HTMLAnchorElement>('own-business')!.querySelector('a')!.search = `?as=${me}`
  setBadge('badge-contact', start?.contact)
  setBadge('badge-support', start?.support)
  if (start)
    tellToday('inbox', [
      { count: start.support, what: 'Open support tickets', address: '#view-support' },
      { count: start.contact, what: 'Contact messages to answer', address: '#view-contact' },
    ])
  const clients = accounts.filter(({ is_business }) => is_business).length
  // clients alone would be 0 after a failed read, as it is counted from an empty list. With start
  // in front of it the figure becomes a dash, while a real 0 stays 0, because ?? replaces only
  // null and undefined.
  for (const [figure, count] of [
    ['client-count', start?.people] as const,
    ['client-count-2', start && clients] as const,
  ]) {
    const place = $(figure)
    if (place) place.textContent = String(count ?? '—')
  }

  setupShareModal()
  void appSettings().then(renderGlobalBanner)
  run('initSectionToolbars')
  startSearch(isSupport)
  startClients(isSupport)
  startWorkers(accounts)
  startMessage()
  startActivity()
  // Documents and forms go by the settings of the business that they are for.
  const settings = readAllSettings()
  // The options are known already, but choices holds them back until the settings are merged, so
  // that no bill is begun with rates that are still on their way. readAllSettings catches a failed
  // read, so the promise is fulfilled then, too, and the views still open.
  const choices = settings.then(() => options.text)
  startInvoices(choices)
  startDocuments()
  startAuditLog()
  for (const form of [startIdentity, startSystem, startIntegrations, startPayments]) form()
  lazyView('support-list', () => run('initInbox'))
  lazyView('contact-list', () => run('initInbox'))
  lazyView('est-list', async () => run('initEstimatesAdmin', names, await choices))
  lazyView('exp-list', async () => run('initExpensesAdmin', await settings.then(() => names)))
  lazyView('acu-list', () => run('initAdminCustomers', options.text))
  lazyView('ait-list', () => run('initAdminItems', options.text))
  lazyView('mo-q-list', () => run('initTeamMaterials', me))
  wireCameras()
  followBusiness()
}

type Settings = Database['public']['Tables']['client_settings']['Row']

/** Without them the console works with the defaults, which may be wrong for a business. */
async function readAllSettings(): Promise<void> {
  // The fixed order keeps the pages apart: without it two ranges could repeat a row or skip one.
  const all = (from: number, to: number) => supa.from('client_settings').select('*').order('client_id').range(from, to)
  try {
    // The pages are complete before the first row is merged, so a failure on a later page leaves
    // the settings as they were. Object.assign writes into the object that settingsOf returns, so
    // later calls must return that same object. A null in a row replaces the value there as well.
    for (const row of await pageAll<Settings>(all)) Object.assign(settingsOf(row.client_id), row)
  } catch {
    toast(
      'The settings of the businesses could not be loaded. Reload the page before you bill for one: taxes may differ.',
    )
  }
}

portal.initAdmin = initAdmin

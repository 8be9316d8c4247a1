import { applyBranding, renderGlobalBanner } from '../business/branding'
import { appSettings } from '../business/platform-settings'
import { settingsOf } from '../business/settings'
import { setupShareModal } from '../business/share/dialog'
import { supa } from '../core/client'
import { draw, html } from '../core/html'
import { portal } from '../core/namespace'
import { $, setBadge } from '../core/page'
import { pageAll } from '../core/reading'
import { wireCameras } from '../core/shims'
import type { Database } from '../core/tables'
import { lazyView } from '../core/views'
import { fetchLaterAreas, run } from '../shell/areas'
import type {} from '../shell/frame'
import { leaveFor } from '../shell/sign-in/go-home'
import { accountOptions, offerAccounts, readAccounts } from './accounts'
import { startActivity } from './activity/activity'
import { startAuditLog } from './audit/audit'
import { startClients } from './clients/clients'
import { startDocuments } from './documents/documents'
import { startInvoices } from './invoices/invoices'
import { startSearch } from './search/search'
import { startIdentity } from './settings/identity'
import { startIntegrations } from './settings/integrations'
import { startPayments } from './settings/payments'
import { startSystem } from './settings/system'
import { startMessage } from './support/message'
import { startWorkers } from './workers/workers'

declare module '../core/namespace' {
  interface Portal {
    initAdmin?: typeof initAdmin
  }
}

const ROLES: Record<string, string> = { super_admin: 'Super admin', worker_admin: 'Support admin', admin: 'Admin' }

/** Who helps with support has no part in running the platform. The database says so, too. */
const NOT_FOR_SUPPORT = ['overview', 'team-materials', 'audit', 'settings', 'payments', 'account']

/** Opens the console of the people who run the platform. */
export async function initAdmin(): Promise<void> {
  if (!supa) return leaveFor('index')
  void applyBranding()
  const { data } = await supa.auth.getSession()
  const user = data.session?.user
  if (!user) return leaveFor('index')
  $('logout')?.addEventListener('click', async () => {
    await supa.auth.signOut({ scope: 'local' })
    leaveFor('index')
  })

  const { data: profile } = await supa.from('profiles').select('role, full_name').eq('id', user.id).maybeSingle()
  const role = profile?.role ?? ''
  if (!Object.hasOwn(ROLES, role)) {
    return draw($('loading'), html`This area is for admins only. <a href="dashboard.html">Back</a>`)
  }
  const isSupport = role === 'worker_admin'
  const name = profile!.full_name || user.email || ''
  $('who-name')!.textContent = `${name} · ${ROLES[role]}`
  remember('admin')
  window.__auditActor = window.__shareUser = user.id
  window.__auditActorName = name
  window.__auditRole = role
  if (isSupport) for (const view of NOT_FOR_SUPPORT) $(`view-${view}`)?.remove()
  $('boss-link')!.hidden = role !== 'super_admin'

  const [start] = await Promise.all([readAccounts(), fetchLaterAreas()])
  open(user.id, isSupport, start)
  $('loading')!.hidden = true
  $('content')!.hidden = false
  window.__setupMenu?.()
  if (isSupport) window.__showView?.('view-clients')
}

/** Prepares every view, so that each reads its data when it is first shown. */
function open(me: string, isSupport: boolean, start: Awaited<ReturnType<typeof readAccounts>>): void {
  const accounts = start?.accounts ?? []
  const names = new Map(accounts.map(({ id, name }) => [id, name]))
  const options = accountOptions(accounts)
  for (const select of ['rep-client', 'msgc-client', 'exp-client']) offerAccounts(select, options)
  for (const select of ['filter-client', 'doc-filter']) offerAccounts(select, options, 'All clients')
  setBadge('badge-contact', start?.contact)
  setBadge('badge-support', start?.support)
  const clients = accounts.filter((account) => account.role === 'client').length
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
  startInvoices(options)
  startDocuments()
  startAuditLog()
  for (const form of [startIdentity, startSystem, startIntegrations, startPayments]) form()
  lazyView('support-list', () => run('initInbox'))
  lazyView('contact-list', () => run('initInbox'))
  // Documents and forms go by the settings of the business that they are for.
  const settings = readAllSettings()
  lazyView('est-list', async () => run('initEstimatesAdmin', names, await settings.then(() => options.text)))
  lazyView('exp-list', () => run('initExpensesAdmin', names))
  lazyView('acu-list', () => run('initAdminCustomers', options.text))
  lazyView('ait-list', () => run('initAdminItems', options.text))
  lazyView('mo-q-list', () => run('initTeamMaterials', me))
  wireCameras()
}

type Settings = Database['public']['Tables']['client_settings']['Row']

/** What couldn't be read has its defaults. */
async function readAllSettings(): Promise<void> {
  const all = (from: number, to: number) => supa.from('client_settings').select('*').order('client_id').range(from, to)
  const rows = await pageAll<Settings>(all).catch(() => [])
  for (const row of rows) Object.assign(settingsOf(row.client_id), row)
}

/** A super-admin comes back to the console that they used last. */
export function remember(console: 'admin' | 'boss'): void {
  try {
    localStorage.setItem('wf_last_console', console)
  } catch {
    // They choose again.
  }
}

portal.initAdmin = initAdmin

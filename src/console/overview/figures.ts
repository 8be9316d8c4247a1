import { supa } from '../../core/client'
import { WF } from '../../core/namespace'
import { $ } from '../../core/page'
import { run } from '../../shell/areas'
import { showDocuments } from '../documents/documents'
import type { Scope } from '../views'

/** Fills the tiles, charts and counts that stand on the overview and in the menu from the start. */
export async function fillOverview({ user, perm }: Scope): Promise<void> {
  const figures = perm.canMoney ? showMoney(user) : showDocuments()
  // They head the lists and forms that stand by now.
  run('initSectionToolbars')
  WF.wireAIDrafts()
  await figures
}

/** Writes the invoices that have come due since somebody last looked. They join the list at once. */
export async function billRecurring({ user }: Scope): Promise<void> {
  const made = await run('processDueRecurring', user)
  if (Number(made) > 0) window.__reloadInvoices?.()
}

async function showMoney(user: Scope['user']): Promise<void> {
  countOpenPapers(user.id)
  const charted = run('initOverviewCharts', user)
  const collected = run('clientInvoices', user)
  // The list of expenses tells their sum, and where there is none the charts do.
  const spent = 'initExpensesClient' in WF ? run('initExpensesClient', user) : charted
  await Promise.all([
    whileBusy(['balance', 'open-count', 'receivables-card'], collected),
    whileBusy(['report-count'], showDocuments(user.id)),
    whileBusy(['exp-total', 'profit-val'], showNet(collected, spent)),
  ])
}

async function showNet(...sums: [collected: unknown, spent: unknown]): Promise<void> {
  const [collected, spent] = (await Promise.all(sums)).map(Number)
  // What could not be read is not a number.
  const shown = (sum: number) => (Number.isFinite(sum) ? WF.money(sum) : '—')
  $('exp-total')!.textContent = shown(spent!)
  $('profit-val')!.textContent = shown(collected! - spent!)
}

/** Shows bars in place of figures until they have been read. */
async function whileBusy(ids: string[], reading: Promise<unknown>): Promise<void> {
  const places = ids.flatMap((id) => $(id)?.closest('.tile, .panel') ?? [])
  for (const place of places) place.ariaBusy = 'true'
  await reading
  for (const place of places) place.ariaBusy = null
}

async function countOpenPapers(business: string): Promise<void> {
  const count = { count: 'exact', head: true } as const
  const [invoices, estimates] = await Promise.all([
    supa.from('invoices').select('id', count).eq('owner', business).neq('status', 'paid'),
    supa.from('estimates').select('id', count).eq('owner', business).eq('status', 'sent'),
  ])
  if (!invoices.error) WF.setBadge('badge-invoices', invoices.count)
  if (!estimates.error) WF.setBadge('badge-estimates', estimates.count)
}

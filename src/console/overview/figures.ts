import { wireAIDrafts } from '../../business/ai/drafts'
import { supa } from '../../core/client'
import { $, setBadge } from '../../core/page'
import { run } from '../../shell/areas'
import { documents } from '../documents/documents'
import type { Scope } from '../views'

/** Fills the tiles, charts and counts that stand on the overview and in the menu from the start. */
export async function fillOverview({ user, perm }: Scope): Promise<void> {
  const figures = perm.canMoney && showMoney(user)
  // They head the lists and forms that stand by now.
  run('initSectionToolbars')
  wireAIDrafts()
  await figures
}

declare module '../../core/namespace' {
  interface Namespace {
    /** Answers how many invoices it wrote. */
    processDueRecurring?: (user: Scope['user']) => Promise<number>
  }
}

/** Writes the invoices that have come due since somebody last looked. They join the list at once. */
export async function billRecurring({ user }: Scope): Promise<void> {
  const made = await run('processDueRecurring', user)
  if (made) window.__reloadInvoices?.()
}

async function showMoney(user: Scope['user']): Promise<void> {
  countOpenPapers(user.id)
  run('initOverviewCharts', user)
  // The two lists write what they add up to.
  const invoices = run('clientInvoices', user)
  const expenses = run('initExpensesClient', user)
  await Promise.all([
    whileBusy(['balance', 'open-count', 'receivables-card'], invoices),
    whileBusy(['report-count'], documents.open(user.id)),
    whileBusy(['exp-total', 'profit-val'], Promise.all([invoices, expenses])),
  ])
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
  if (!invoices.error) setBadge('badge-invoices', invoices.count)
  if (!estimates.error) setBadge('badge-estimates', estimates.count)
}

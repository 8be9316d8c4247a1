import { wireAIDrafts } from '../../business/ai/drafts'
import { supa } from '../../core/client'
import { money } from '../../core/format'
import { $, setBadge } from '../../core/page'
import { run } from '../../shell/areas'
import type { Today } from '../home/attention'
import type { Scope } from '../views'

/** Writes the figures that the overview opens with. What could not be read is no number. */
export function showFigures({ invoices, expenses, reports }: Partial<Today>): void {
  write('balance', invoices && money(invoices.owed))
  write('open-count', invoices?.owing)
  write('report-count', reports)
  write('exp-total', expenses != null && money(expenses))
  write('profit-val', invoices && expenses != null && money(invoices.received - expenses))
}

function write(id: string, figure: string | number | false | null | undefined): void {
  $(id)!.textContent = figure || figure === 0 ? String(figure) : '—'
}

/** Fills the panels, charts and counts that stand on the overview and in the menu. */
export async function fillOverview({ user, perm }: Scope): Promise<void> {
  const figures = perm.canMoney && showMoney(user)
  // They head the lists and forms that stand by now.
  run('initSectionToolbars')
  wireAIDrafts()
  await figures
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
  // Bars stand in place of its figures until they have been read.
  const receivables = $('receivables-card')!
  receivables.ariaBusy = 'true'
  const aged = invoices.then(() => void (receivables.ariaBusy = null))
  await Promise.all([aged, expenses])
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

import { wireAIDrafts } from '../../business/ai/drafts'
import { money } from '../../core/format'
import { WF } from '../../core/namespace'
import { $ } from '../../core/page'
import { run } from '../../shell/areas'
import type { Today } from '../home/attention'
import type { Scope } from '../views'

/** Writes the figures that the overview opens with. What could not be read is no number. */
export function showFigures({ invoices, expenses, reports }: Partial<Today>): void {
  write('balance', invoices && money(invoices.owed))
  write('open-count', invoices?.owing)
  write('report-count', reports)
  $('overview-money')!.ariaBusy = null
  WF.tellSums?.({ collected: invoices?.received ?? Number.NaN, spent: expenses ?? Number.NaN })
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
  run('initOverviewCharts', user)
  run('initExpensesClient', user)
  // Bars stand in place of its figures until they have been read.
  const receivables = $('receivables-card')!
  receivables.ariaBusy = 'true'
  await run('clientInvoices', user)
  receivables.ariaBusy = null
}

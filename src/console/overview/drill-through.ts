/*
 * Turns the overview's tiles and panels into buttons that lead to the views they sum up. Each row
 * of WAYS is wired on its own: a mouse click or a key press ends in the same open function, which
 * shows the view, scrolls to the top and, where the row names a filter, sets it on the invoices.
 */
import { $, hasView } from '../../core/page'
import { openView } from '../open-view'

type Way = [element: string, view: string, label: string, filter?: string]

/** What stands on the overview, and the view that it sums up. */
const WAYS: Way[] = [
  ['balance', 'view-invoices', 'Open invoices', 'open'],
  ['open-count', 'view-invoices', 'Open invoices', 'open'],
  ['report-count', 'view-reports', 'See reports'],
  ['exp-total', 'view-expenses', 'See expenses'],
  ['profit-val', 'view-reports', 'See reports'],
  ['receivables-card', 'view-invoices', 'See receivables', 'open'],
  ['topexp-card', 'view-expenses', 'See expenses'],
  ['forecast-card', 'view-invoices', 'See invoices'],
  ['sxe-card', 'view-reports', 'See reports'],
  ['client-chart-card', 'view-invoices', 'See invoices'],
]

/** Makes the overview's tiles and panels open the view behind them. */
export function openWhatIsBehind(): void {
  for (const way of WAYS) wire(way)
}

function wire([id, view, label, filter]: Way): void {
  const element = $(id)?.closest<HTMLElement>('.tile') ?? $(id)
  // The class doubles as the mark of what is wired, so a second call adds neither another hint nor
  // another pair of listeners.
  if (!element || !hasView(view) || element.classList.contains('drillable')) return
  element.classList.add('drillable')
  element.setAttribute('role', 'button')
  element.tabIndex = 0
  element.title = `${label} →`
  element.insertAdjacentHTML('beforeend', '<i class="drill-hint no-print" aria-hidden="true">›</i>')
  const open = () => {
    openView(view)
    window.scrollTo(0, 0)
    if (filter) setTimeout(() => window.__invSetFilter?.(filter), 40)
  }
  element.addEventListener('click', (event) => {
    if (!(event.target as Element).closest('a, button, select, input')) open()
  })
  element.addEventListener('keydown', (event) => {
    // Keys pressed on a control inside bubble up to here and stay its own; preventDefault keeps
    // the space bar from scrolling.
    if (event.target !== element || (event.key !== 'Enter' && event.key !== ' ')) return
    event.preventDefault()
    open()
  })
}

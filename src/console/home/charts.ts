/*
 * Reads one summary of sales and expenses and spreads it over the overview: three figures, a table
 * of top expenses and a chart by month. A failed read becomes an undefined summary, which the
 * later steps test for, so the page shows dashes and a message instead of sums. Elements that the
 * page lacks are passed over.
 */
import { supa } from '../../core/client'
import { dateFormat, money, today10 } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { publish, WF } from '../../core/namespace'
import { $ } from '../../core/page'
import { surely } from '../reading'
import { drawSalesChart } from './sales-chart'

declare module '../../core/namespace' {
  interface Namespace {
    initOverviewCharts?: typeof initOverviewCharts
  }
}

/** What the backend adds up of all invoices and expenses. */
interface Summary {
  sales: number
  receipts: number
  expenses: number
  /** The last twelve, as YYYY-MM. */
  months: { month: string; sales: number; expenses: number }[]
  /** What most was spent for. */
  categories: { name: string; amount: number }[]
}

/** Fills the overview's panels of sales, expenses and where the money went. */
export async function initOverviewCharts({ id }: { id: string }): Promise<void> {
  const summary = await read(id).catch(() => undefined)
  // NaN marks the sum as unknown; 0 would claim that nothing was spent.
  WF.tellSums?.({ spent: summary?.expenses ?? Number.NaN })
  for (const name of ['sales', 'receipts', 'expenses'] as const) {
    const figure = $(`sxe-${name}`)
    if (figure) figure.textContent = summary ? money(summary[name]) : '—'
  }
  const card = $('sxe-card')
  if (card) card.ariaBusy = null
  draw(
    $('topexp-list'),
    summary
      ? topExpenses(summary)
      : note('bad', 'These figures could not be loaded, so none are shown. Reload to try again.'),
  )
  const canvas = $<HTMLCanvasElement>('sxe-chart')
  if (canvas && summary) {
    const months = summary.months.map(({ month, ...sums }) => ({ label: labelOf(month), ...sums }))
    drawSalesChart(canvas, months)
  }
}

function read(business: string): Promise<Summary> {
  return surely(() => supa.rpc('sales_and_expenses', { p_business: business, p_today: today10() }))
}

const monthNames = dateFormat({ month: 'short' })

function labelOf(month: string): string {
  // Without a zone the time is read as local. A bare date would be read as UTC and could fall into
  // the month before. 2026-03 gives the short name of March and 26.
  return `${monthNames.format(new Date(`${month}-01T00:00`))} ${month.slice(2, 4)}`
}

function topExpenses({ categories, expenses }: Summary): Markup {
  if (!categories.length) return note('muted', 'No expenses recorded yet.')
  // The first category is taken as the largest, so the bars rely on the order in which the backend
  // sends them. With 200 and 50 they are 100% and 25% wide. The floor of 1 keeps the division from
  // zero.
  const top = Math.max(1, categories[0]!.amount)
  return html`${categories.map(
    ({ name, amount }) =>
      html`<tr style="--v:${Math.max(0, Math.round((amount / top) * 100))}%"><td>${name}</td><td class="num"><b>${money(amount)}</b></td></tr>`,
  )}<tr class="all"><td><b>All Expenses</b></td><td class="num"><b>${money(expenses)}</b></td></tr>`
}

function note(tone: string, text: string): Markup {
  return html`<tr><td class="${tone}">${text}</td></tr>`
}

publish({ initOverviewCharts })

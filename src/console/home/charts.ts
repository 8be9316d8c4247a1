import { supa } from '../../core/client'
import { money } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { publish } from '../../core/namespace'
import { $ } from '../../core/page'
import { readAll } from './reading'
import { salesAndExpenses } from './sales-and-expenses'
import { drawSalesChart } from './sales-chart'

declare module '../../core/namespace' {
  interface Namespace {
    initOverviewCharts?: typeof initOverviewCharts
  }
}

const CATEGORIES = 8

type Summary = ReturnType<typeof salesAndExpenses>

/** Fills the overview's panels of sales, expenses and where the money went. */
export async function initOverviewCharts({ id }: { id: string }): Promise<void> {
  const summary = await read(id).catch(() => undefined)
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
  if (canvas && summary) drawSalesChart(canvas, summary.months)
}

async function read(business: string): Promise<Summary> {
  const [sales, expenses] = await Promise.all([
    readAll(() => supa.from('invoices').select('amount, amount_paid, issued_on').eq('owner', business)),
    readAll(() =>
      supa.from('expenses').select('amount, spent_on, category').eq('client_id', business).not('approved', 'is', false),
    ),
  ])
  return salesAndExpenses(sales, expenses)
}

function topExpenses({ categories, expenses }: Summary): Markup {
  if (!categories.length) return note('muted', 'No expenses recorded yet.')
  const top = Math.max(1, categories[0]!.amount)
  return html`${categories
    .slice(0, CATEGORIES)
    .map(
      ({ name, amount }) =>
        html`<tr style="--v:${Math.max(0, Math.round((amount / top) * 100))}%"><td>${name}</td><td class="num"><b>${money(amount)}</b></td></tr>`,
    )}<tr class="all"><td><b>All Expenses</b></td><td class="num"><b>${money(expenses)}</b></td></tr>`
}

function note(tone: string, text: string): Markup {
  return html`<tr><td class="${tone}">${text}</td></tr>`
}

publish({ initOverviewCharts })

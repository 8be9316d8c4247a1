/*
 * Puts sums that were worked out elsewhere into their places on the page, or dashes when they
 * could not be read. Both ways go through one helper that passes over a place the page lacks, so a
 * page may have just some of them.
 */
import { donut } from '../../business/donut'
import { fmtCount, money } from '../../core/format'
import { $ } from '../../core/page'
import type { Sum, Sums } from './sums'

/**
 * In the order of the amounts in `ageing`: the position there picks the id here, so both must
 * change together.
 */
const AGEING = ['ag-current', 'ag-1', 'ag-2', 'ag-3', 'ag-4']
const FIGURES = ['balance', 'open-count', 'recv-total', ...AGEING, 'inv-owed', 'inv-open', 'inv-late', 'inv-month']

/** Writes what the invoices add up to on the overview and over the list. */
export function showFigures({ count, collected, unpaid, overdue, paid_this_month, ageing }: Sums): void {
  const owed = money(unpaid.total + overdue.total)
  const open = unpaid.count + overdue.count
  show('balance', owed)
  show('open-count', open)
  show('inv-owed', owed)
  show('inv-open', open)
  show('inv-open-note', `${fmtCount(unpaid.count)} not due yet`)
  show('inv-late', money(overdue.total))
  show('inv-late-note', counted(overdue))
  show('inv-month', money(paid_this_month.total))
  show('inv-month-note', `${counted(paid_this_month)} paid in full`)
  $('inv-late')
    ?.closest('.tile')
    ?.classList.toggle('late', overdue.count > 0)
  if ($('inv-tiles')) $('inv-tiles')!.ariaBusy = null
  showAgeing(ageing)
  // Without invoices the chart isn't drawn, and its card is hidden below.
  if (count > 0) donut('client-chart', collected, unpaid.total, overdue.total)
  const chart = $('client-chart-card')
  if (chart) chart.hidden = count === 0
}

function showAgeing(ageing: Sums['ageing']): void {
  const total = ageing.reduce((sum, amount) => sum + amount)
  // The first amount isn't late, the others are. With 10 and 12 the bar is filled to 55%, 12 of 22
  // rounded.
  const late = total - ageing[0]
  show('recv-total', money(total))
  for (const [place, amount] of ageing.entries()) show(AGEING[place]!, money(amount))
  $('ag-late')?.classList.toggle('late', late > 0)
  $('aging-fill')?.style.setProperty('inline-size', `${total > 0 ? Math.round((late / total) * 100) : 0}%`)
}

/** What could not be read is no number. */
export function showNoFigures(): void {
  for (const id of FIGURES) show(id, '—')
  if ($('inv-tiles')) $('inv-tiles')!.ariaBusy = null
}

/**
 * Gives "1 invoice", but "0 invoices" and "2 invoices".
 */
function counted({ count }: Sum): string {
  return `${fmtCount(count)} ${count === 1 ? 'invoice' : 'invoices'}`
}

function show(id: string, text: string | number): void {
  const element = $(id)
  if (element) element.textContent = String(text)
}

import { invMoney } from '../../core/format'
import { amountIn } from '../../core/money'
import type { PricedLine, Profit } from '../tax'
import { lineRows, readLines } from './lines'

/** What the lines of a table come to, each shown in its row. */
export function priceLines(table: HTMLTableSectionElement): PricedLine[] {
  const lines = readLines(table).map(({ qty, rate, cost, gst, pst }) => ({
    qty: amountIn(qty) ?? 0,
    rate: amountIn(rate) ?? 0,
    cost: Number(cost) || 0,
    gst,
    pst,
  }))
  for (const [place, row] of lineRows(table).entries()) {
    row.querySelector('.ib-amt')!.textContent = invMoney(lines[place]!.qty * lines[place]!.rate)
  }
  return lines
}

/** Shows what the business earns, for the office alone; nothing while its costs aren't known. */
export function showProfit(row: HTMLElement, earned: Profit | null, cost: number): void {
  row.hidden = !earned
  if (!earned) return
  const figure = row.querySelector(':scope > :last-child')!
  figure.textContent = `${invMoney(earned.profit)} (${earned.percent}%) · cost ${invMoney(cost)}`
  figure.className = earned.profit < 0 ? 'loss' : 'gain'
}

/*
 * Prints exported shift rows as a timesheet with total hours and cost. The rows are lists of cells
 * without names, so the order of the columns holds everything together: the places below, the
 * unpacking in each row and the table's heads must agree.
 */
import { fmtHrs } from '../business/hours'
import { currencySign, figure, invMoney } from '../core/format'
import { html, ownWord } from '../core/html'
import { amountIn } from '../core/money'
import { letterhead } from './letterhead'
import { printDocument } from './record'
import { recordHead, signatureLines } from './record-parts'

/**
 * Places in a row count from 0: worker is 0, hours 4, rate 5, cost 6.
 */
const HOURS = 4
const COST = 6

/** Prints the shifts that the office exports: a row of heads, then worker, date, in, out, hours, rate, cost and job of each. */
export async function printTimesheet(rows: unknown[][], from: string, to: string, business: string): Promise<void> {
  const { name, header } = await letterhead(business)
  // The first row holds the heads and must not be summed or printed.
  const shifts = rows.slice(1)
  const sumOf = (column: number) => shifts.reduce((sum, cells) => sum + numberIn(cells[column]), 0)
  // With one end missing an ellipsis stands for it, as in "2024-05-01 to …".
  const period = from || to ? `${from || '…'} to ${to || '…'}` : 'All dates'
  // An empty cell stays blank, but a 0 is priced like other numbers.
  const priced = (cell: unknown) => (cell === '' || cell == null ? '' : `${currencySign()}${figure(String(cell))}`)
  const row = ([worker, day, began, ended, hours, rate, cost, job]: unknown[]) => html`<tr><td data-no-tr>${worker}</td>
    ${[day, began, ended || '—'].map((cell) => html`<td class="whole">${cell}</td>`)}
    <td class="r">${hours}</td><td class="r">${priced(rate)}</td><td class="r">${priced(cost)}</td><td data-no-tr>${job}</td></tr>`
  printDocument(
    `${name} — Timesheet`,
    html`${recordHead(header, 'Timesheet', `Period: ${period}`)}
      <table class="dense">
        <thead><tr><th>Worker</th><th>Date</th><th>In</th><th>Out</th><th class="r">Hours</th><th class="r" data-meant="hours">Rate</th><th class="r">Amount</th><th>Job</th></tr></thead>
        <tbody>${shifts.length ? shifts.map(row) : html`<tr><td colspan="8" class="muted">No entries in range.</td></tr>`}
          <tr class="tot"><td colspan="4">Total</td><td class="r">${fmtHrs(sumOf(HOURS))}</td><td></td><td class="r">${invMoney(sumOf(COST))}</td><td></td></tr></tbody>
      </table>
      ${signatureLines('Worker signature', ownWord('Approved by'))}`,
  )
}

/** A cell may hold its number as people read it, with a currency and grouped. */
function numberIn(cell: unknown): number {
  // A cell with no readable amount counts as 0, so that it can't spoil the whole sum.
  return amountIn(String(cell ?? '')) ?? 0
}

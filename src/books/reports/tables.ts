/*
 * Turns one report into the rows of every report tab. `drawTables` goes through `TABLES`, finds
 * the body of each tab on the page and draws either what the tab's function returns or one note
 * when there is no report. Those functions take sums straight from the report or from helpers such
 * as `netProfit` and `taxOwed`, and pass them through `row`, `total` and `note`, so the tables
 * share one look. The place matters to the tax tab alone.
 */
import { type Place, taxName } from '../../business/tax-name'
import { money } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { showPortion } from '../../core/lists/portion'
import { $ } from '../../core/page'
import { BUCKETS, hoursLines, type JobCost, marginOf, netProfit, type Report, taxOwed, totalDue } from './report'

const UNREAD = 'These figures could not be loaded, so none are shown. Reload to try again.'

/** The reports by the key of their tab. */
const TABLES: Record<string, (report: Report, place: Place) => Markup> = {
  // The net profit is coloured by its sign. Stock comes after the sum row and only when it is
  // above zero.
  pnl: (report) => html`${row('Income (payments received)', html`<b>${money(report.income)}</b>`)}
    ${row('Expenses', money(report.expenses))}
    ${total('Net profit', netProfit(report), toneOf(netProfit(report)))}
    ${
      report.stock > 0 &&
      html`<tr class="past"><td>Inventory on hand <small>(reference only — not in the P&amp;L)</small></td><td class="num">${money(report.stock)}</td></tr>`
    }`,
  // Amounts and labels are matched by position, so `report.aged` must keep the order and length of
  // `BUCKETS`.
  aging: (report) => html`${report.aged.map((amount, at) => row(BUCKETS[at]!, money(amount)))}
    ${total('Total due', totalDue(report))}`,
  expcat: ({ categories, expenses }) =>
    categories.length === 0
      ? note('No expenses in range.')
      : html`${categories.map(({ name, amount }) => row(name, money(amount)))}${total('Total', expenses)}`,
  // The count in the last row is added up here, so vendors with 2 and 3 expenses show 5, while the
  // amount is the report's own `expenses`.
  byvendor: ({ vendors, expenses }) =>
    vendors.length === 0
      ? note('No expenses in range.')
      : html`${vendors.map(({ name, count, amount }) => html`<tr><td data-no-tr>${name}</td><td class="num">${count}</td><td class="num">${money(amount)}</td></tr>`)}
          <tr class="sum"><td>Total</td><td class="num">${vendors.reduce((sum, { count }) => sum + count, 0)}</td><td class="num">${money(expenses)}</td></tr>`,
  bycust: ({ customers }) =>
    customers.length === 0
      ? note('No invoices in range.')
      : html`${customers.map(({ name, amount }) => html`<tr><td data-no-tr>${name}</td><td class="num">${money(amount)}</td></tr>`)}`,
  gst(report, place) {
    // A `back` of null leaves out the row of tax paid, while a `back` of 0 still shows it.
    const { back, net } = taxOwed(report, place)
    return html`${row(taxName('GST/HST collected (on invoices)', place), money(report.gst_collected))}
    ${back !== null && row(taxName('GST/HST paid (on expenses)', place), money(back))}
    ${total(taxName('Net GST/HST owing', place), net)}
    ${report.pst_collected !== 0 && row(taxName('PST collected (on invoices)', place), money(report.pst_collected))}`
  },
  jobcosts: ({ jobs }) =>
    jobs.length === 0
      ? note('No job-tagged activity in range. Tag a job on shifts, expenses & invoices to see per-job margin.')
      : html`${jobs.map(jobRow)}`,
}

/** Shows every report, or in each that there is none to trust. */
export function drawTables(report: Report | null, place: Place = {}): void {
  // The key is also the end of the element's id: `gst` is drawn into `rep-gst`. A page without
  // that element skips the report.
  for (const [key, markup] of Object.entries(TABLES)) {
    const body = $(`rep-${key}`)
    if (!body) continue
    draw(body, report ? markup(report, place) : note(UNREAD))
    showPortion(body, true)
  }
}

function jobRow(job: JobCost): Markup {
  const margin = marginOf(job)
  return html`<tr>
    <td><b data-no-tr>${job.name}</b>${hoursLines(job).map(({ text, state }) => html`<small class="${state}">${pictured(text)}</small>`)}</td>
    <td class="num">${money(job.invoiced)}</td>
    <td class="num">${money(job.labour)}</td>
    <td class="num">${money(job.materials)}</td>
    <td class="num ${toneOf(margin)}"><b>${money(margin)}</b></td>
  </tr>`
}

/**
 * The amount arrives already formatted, so that a caller can pass bold markup; `total` takes the
 * bare number and formats it itself.
 */
function row(label: string, amount: string | Markup): Markup {
  return html`<tr><td>${label}</td><td class="num">${amount}</td></tr>`
}

function total(label: string, amount: number, tone = ''): Markup {
  return html`<tr class="sum"><td>${label}</td><td class="num ${tone}">${money(amount)}</td></tr>`
}

/**
 * Five columns are the width of the job costs, the widest table here.
 */
function note(text: string): Markup {
  return html`<tr data-nohit><td colspan="5">${text}</td></tr>`
}

/**
 * Zero counts as `won`; only an amount below it is a `loss`.
 */
const toneOf = (amount: number) => (amount < 0 ? 'loss' : 'won')

/*
 * Turns one report into the rows of a CSV file, which reports.ts then downloads. Profit, margins,
 * tax owed and the total due come from the functions of report.ts instead of being worked out
 * here. A row with one empty cell ends each section but the last, and the tests find the end of a
 * section by it.
 */
import { type Place, taxName } from '../../business/tax-name'
import type { Cell } from '../../core/lists/csv'
import { BUCKETS, marginOf, netProfit, type Report, taxOwed, totalDue } from './report'

/**
 * Gives text, so 40 becomes "40.00".
 */
const cents = (amount: number) => amount.toFixed(2)
/**
 * Stays a number: 3.3333 hours become 3.33, and 4 remains 4.
 */
const hundredths = (hours: number) => Math.round(hours * 100) / 100

/** All reports of a period below each other, as a spreadsheet takes them. */
export function reportCells(report: Report, place: Place = {}): Cell[][] {
  // The aged sums must match BUCKETS in number and order, as cents throws on a missing one.
  const { from, to, income, expenses, aged, categories, customers, vendors, gst_collected, pst_collected, jobs } =
    report
  // Where the tax is a cost, back is null: the row of tax paid is left out, and net is all that
  // was collected.
  const { back, net } = taxOwed(report, place)
  return [
    ['Wrenfold — Reports'],
    ['Period', from || '(start)', 'to', to || '(today)'],
    ['Basis', 'Cash — payments received & expenses dated in range'],
    [''],
    ['Profit & Loss'],
    ['Income (payments received)', cents(income)],
    ['Expenses', cents(expenses)],
    ['Net profit', cents(netProfit(report))],
    [''],
    ['A/R Aging (unpaid balances)'],
    ...BUCKETS.map((bucket, at) => [bucket, cents(aged[at]!)]),
    ['Total due', cents(totalDue(report))],
    [''],
    ['Expenses by category'],
    ...categories.map(({ name, amount }) => [name, cents(amount)]),
    ['Total', cents(expenses)],
    [''],
    ['Sales by customer (invoiced)'],
    ...customers.map(({ name, amount }) => [name, cents(amount)]),
    [''],
    ['Spend by vendor'],
    ['Vendor', '# expenses', 'Amount'],
    ...vendors.map(({ name, count, amount }) => [name, count, cents(amount)]),
    [''],
    [taxName('GST/HST summary', place)],
    ['Collected (on invoices)', cents(gst_collected)],
    ...(back === null ? [] : [['Paid (on expenses)', cents(back)]]),
    ['Net owing', cents(net)],
    ...(pst_collected ? [[taxName('PST collected (on invoices)', place), cents(pst_collected)]] : []),
    [''],
    ['Job costing'],
    ['Job', 'Invoiced', 'Labour', 'Materials', 'Margin', 'Hours logged', 'Budget hours'],
    ...jobs.map((job) => [
      job.name,
      ...[job.invoiced, job.labour, job.materials, marginOf(job)].map(cents),
      ...[job.hours, job.budget].map(hundredths),
    ]),
  ]
}

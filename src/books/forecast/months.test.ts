/*
 * Checks `forecast` from a fixed day, 2026-11-30, so that its three months cross into a new year.
 */
import { expect, test } from 'vitest'
import type { Template } from '../recurring/template'
import { forecast } from './months'

const template = (next_run: string, frequency: string) =>
  ({ amount: 100, gst_pct: 5, pst_pct: 0, next_run, frequency }) as Template

// A billing is 105: 100 and 5 % tax. Weekly from 3 November falls on four days there, five in
// December and four in January.
test.each([
  ['weekly', '2026-11-03', [420, 525, 420]],
  ['monthly', '2026-11-15', [105, 105, 105]],
  ['monthly', '2026-12-31', [0, 105, 105]],
  ['quarterly', '2026-12-01', [0, 105, 0]],
  ['yearly', '2027-02-01', [0, 0, 0]],
  ['weekly', '', [0, 0, 0]],
])('what is billed %s from %s', (frequency, next_run, sums) => {
  const months = forecast([], [template(next_run, frequency)], '2026-11-30')
  expect(months.map(({ recurring }) => recurring)).toEqual(sums)
  expect(months.map(({ key }) => key)).toEqual(['2026-11', '2026-12', '2027-01'])
})

test('customers are expected to pay what is left, in the month when it is due', () => {
  const invoice = (due_on: string | null, amount: number, amount_paid = 0) => ({ due_on, amount, amount_paid })
  // The overpaid invoice counts as 0 and not as -10, so December stays at 600. October lies before
  // the first month.
  const due = [
    invoice('2026-12-31', 1000, 400),
    invoice('2026-10-31', 70),
    invoice(null, 80),
    invoice('2026-12-01', 50, 60),
  ]
  expect(forecast(due, [], '2026-11-30').map(({ invoices }) => invoices)).toEqual([0, 600, 0])
})

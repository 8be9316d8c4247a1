/*
 * Checks the dates and the money of recurring invoices without a database. Dates go through
 * periodAfter and periodFrom as plain day strings, and amounts through chargeOf and invoiceFor.
 */
import { expect, test, vi } from 'vitest'
import { chargeOf, invoiceFor, periodAfter, periodFrom, type Template } from './template'

// The run day outlives a short month: with day 31, January leads to 28 February, and that leads to
// 31 March, not 28 March.
test.each([
  ['2025-12-29', 'weekly', 29, '2026-01-05'],
  ['2025-01-31', 'monthly', 31, '2025-02-28'],
  ['2025-02-28', 'monthly', 31, '2025-03-31'],
  ['2025-12-15', null, 15, '2026-01-15'],
  ['2025-11-30', 'quarterly', 30, '2026-02-28'],
  ['2027-02-28', 'yearly', 29, '2028-02-29'],
  // The clocks change on these days.
  ['2026-03-01', 'weekly', 1, '2026-03-08'],
  ['2026-10-25', 'weekly', 25, '2026-11-01'],
])('after %s, %s on day %i, comes %s', (day, frequency, run_day, next) =>
  expect(periodAfter(day, { frequency, run_day })).toBe(next),
)

// A last day of the month gives way to the later run_day, so 30 September leads to 31 October. 29
// September is not a last day and stays on the 29th.
test.each([
  ['2026-08-31', '2026-11-02', '2026-11-30'],
  ['2026-09-30', '2026-10-02', '2026-10-31'],
  ['2026-09-29', '2026-10-02', '2026-10-29'],
  ['2026-11-02', '2026-11-02', '2026-11-02'],
  ['2027-01-05', '2026-11-02', '2027-01-05'],
])('paused since before %s and resumed on %s it runs next on %s', (next_run, today, next) =>
  expect(periodFrom(today, { next_run, frequency: 'monthly', run_day: 31 } as Template)).toBe(next),
)

const template = { id: '3f9a', owner: 'o', subject: 'Watch', amount: 100, gst_pct: 5, pst_pct: 7 } as Template

test('an invoice says what the business wants said, charges each tax by itself and names those that are charged', () => {
  // No terms are set here, so Net 30 applies: 31 January plus 30 days is 2 March.
  vi.stubGlobal('window', { __clientSettings: { o: { default_notes: 'By e-transfer, please.' } } })
  expect(invoiceFor(template, 'REC-1', '2025-01-31')).toMatchObject({
    customer_notes: 'By e-transfer, please.',
    due_on: '2025-03-02',
    sub_total: 100,
    tax_total: 12,
    tax_name: 'GST (5%)',
    tax_2_name: 'PST (7%)',
    amount: 112,
    line_items: [{ desc: 'Watch', qty: 1, rate: 100, gst: true, pst: true, amount: 100 }],
  })
  const quebec = { ...template, amount: 33.33, gst_pct: null, pst_pct: 9.975 }
  // 9.975% of 33.33 is 3.3247, rounded to 3.32 before it is added.
  expect(chargeOf(quebec)).toMatchObject({ gst: 0, pst: 3.32, total: 36.65 })
  expect(invoiceFor(quebec, '', '2025-01-31')).toMatchObject({ tax_name: null, tax_2_name: 'QST (9.975%)' })
})

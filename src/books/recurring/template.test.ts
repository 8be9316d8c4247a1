import { expect, test, vi } from 'vitest'
import { chargeOf, invoiceFor, periodAfter, type Template } from './template'

test.each([
  ['2025-12-29', 'weekly', '2026-01-05'],
  ['2025-01-31', 'monthly', '2025-03-03'],
  ['2024-01-31', 'monthly', '2024-03-02'],
  ['2025-12-15', null, '2026-01-15'],
  ['2025-11-30', 'quarterly', '2026-03-02'],
  ['2024-02-29', 'yearly', '2025-03-01'],
  // The clocks change on these days.
  ['2026-03-01', 'weekly', '2026-03-08'],
  ['2026-10-25', 'weekly', '2026-11-01'],
])('after %s, %s, comes %s', (day, frequency, next) => expect(periodAfter(day, frequency)).toBe(next))

const template = { id: '3f9a', owner: 'o', subject: 'Watch', amount: 100, gst_pct: 5, pst_pct: 7 } as Template

test('an invoice charges each tax by itself and names those that are charged', () => {
  vi.stubGlobal('window', {})
  expect(invoiceFor(template, 'REC-1', '2025-01-31')).toMatchObject({
    due_on: '2025-03-02',
    sub_total: 100,
    tax_total: 12,
    tax_name: 'GST (5%)',
    tax_2_name: 'PST (7%)',
    amount: 112,
    line_items: [{ desc: 'Watch', qty: 1, rate: 100, gst: true, pst: true, amount: 100 }],
  })
  const quebec = { ...template, amount: 33.33, gst_pct: null, pst_pct: 9.975 }
  expect(chargeOf(quebec)).toMatchObject({ gst: 0, pst: 3.32, total: 36.65 })
  expect(invoiceFor(quebec, '', '2025-01-31')).toMatchObject({ tax_name: null, tax_2_name: 'PST (9.975%)' })
})

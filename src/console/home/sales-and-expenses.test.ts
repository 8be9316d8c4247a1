/*
 * Checks the summary against a fixed day, 31 January 2026, so the twelve months run from February
 * 2025 to January 2026.
 */
import { expect, test } from 'vitest'
import { salesAndExpenses } from './sales-and-expenses'

test('totals are of all time, bars of the last twelve months', () => {
  const sale = (issued_on: string | null) => ({ amount: 10, amount_paid: 4, issued_on })
  const spent = (category: string | null, amount: number) => ({ category, amount, spent_on: '2026-01-31' })
  const { sales, receipts, months, categories } = salesAndExpenses(
    [sale('2025-01-31'), sale('2025-02-01'), sale('2026-01-15'), sale(null)],
    [spent('Fuel', 5), spent(' ', 4), spent(null, 4), spent(' Fuel ', 1)],
    new Date(2026, 0, 31),
  )
  // Four sales make 4 × 10 and 4 × 4. The undated sale and the one of January 2025 count here,
  // though no bar shows them.
  expect([sales, receipts]).toEqual([40, 16])
  expect(months.length).toBe(12)
  expect([months[0], months[11]]).toEqual([
    { label: 'Feb 25', sales: 10, expenses: 0 },
    { label: 'Jan 26', sales: 10, expenses: 14 },
  ])
  expect(categories).toEqual([
    { name: 'Uncategorized', amount: 8 },
    { name: 'Fuel', amount: 6 },
  ])
})

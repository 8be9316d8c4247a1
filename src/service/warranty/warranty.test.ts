/*
 * Pins down the edges of the date rules for warranties and callbacks, with today passed in so that
 * the results don't depend on the clock.
 */
import { expect, test } from 'vitest'
import { overdueDays } from './callback'
import { addMonths, warrState } from './warranty'

// From 2 March to 1 May are 60 days, the last count that is "expiring". The expiry day itself is
// still covered.
test.each([
  ['void', '2099-01-01', 'void'],
  ['active', null, 'active'],
  ['active', '2026-03-01', 'expired'],
  ['active', '2026-03-02', 'expiring'],
  ['active', '2026-05-01', 'expiring'],
  ['active', '2026-05-02', 'active'],
])('a warranty stored as %s that ends on %s is %s', (status, expiry_date, state) => {
  expect(warrState({ status, expiry_date }, '2026-03-02')).toBe(state)
})

// 31 January plus a month is 31 February: three days too many in 2026, two in the leap year 2028.
test.each([
  ['2026-01-31', 1, '2026-03-03'],
  ['2028-01-31', 1, '2028-03-02'],
  ['2026-08-31', 6, '2027-03-03'],
  ['2026-11-15', 26, '2029-01-15'],
  ['2026-06-30', 0, '2026-06-30'],
])('%s and %i months is %s', (day, months, end) => {
  expect(addMonths(day, months)).toBe(end)
})

test('a callback is overdue after more than 14 days, until it is finished', () => {
  const days = (status: string, reported_on: string | null) => overdueDays({ status, reported_on }, '2026-03-16')
  expect([days('scheduled', '2026-03-02'), days('scheduled', '2026-03-01'), days('open', null)]).toEqual([0, 15, 0])
  expect(days('resolved', '2026-01-01')).toBe(0)
})

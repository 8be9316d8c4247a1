/*
 * Checks `toUnits` and `fromUnits` against currencies with two decimals, three and none.
 */
import { expect, test } from 'vitest'
import { fromUnits, toUnits } from './units'

test.each([
  ['CAD', 1538.25, 153825],
  ['usd', 1.005, 101],
  ['EUR', 0.29, 29],
  ['JPY', 5000, 5000],
  ['KWD', 12.34, 12340],
  ['ISK', 990, 99000],
])('%s %d is %d of the smallest unit', (currency, amount, units) => {
  expect(toUnits(amount, currency)).toBe(units)
  // Loose because rounding loses a little: 1.005 becomes 101 units and returns as 1.01.
  expect(fromUnits(units, currency)).toBeCloseTo(amount, 1)
})

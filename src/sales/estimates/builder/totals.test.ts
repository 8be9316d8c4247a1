/*
 * Checks what optionTotals makes of a percentage discount, taxes and charges, using a single line
 * of 100 as the base.
 */
import { expect, test } from 'vitest'
import { optionTotals } from './totals'

const line = { qty: 1, rate: 100, gst: true, pst: true }

// Each row replaces some of the neutral terms below: a 150 % discount leaves -50 and no tax, and
// shipping of 15 adds no GST.
test.each<[what: string, terms: Partial<Parameters<typeof optionTotals>[1]>, totals: object]>([
  ['half off more than all', { discount: 150 }, { disc: 150, gst: 0, total: -50 }],
  ['a surcharge', { discount: -10 }, { disc: -10, gst: 5.5, total: 115.5 }],
  [
    'a tenth off, both taxes',
    { discount: 10, rates: { gst: 5, pst: 7 } },
    { disc: 10, gst: 4.5, pst: 6.3, total: 100.8 },
  ],
  ['charges without tax', { shipping: 15, adjustment: -0.125 }, { gst: 5, ship: 15, adj: -0.12, total: 119.88 }],
])('%s', (_what, terms, totals) => {
  const all = { discount: 0, rates: { gst: 5, pst: 0 }, shipping: 0, adjustment: 0, ...terms }
  expect(optionTotals([line], all)).toMatchObject(totals)
})

test('what is earned follows from the parts as they are before rounding', () => {
  const terms = { discount: 50, rates: { gst: 5, pst: 0 }, shipping: 0, adjustment: 0 }
  const lines = [{ ...line, rate: 10.01, cost: 2 }]
  // The raw discount is 5.005, so the profit is 3.005, shown as 3.01. From the rounded 5.01 it
  // would be 3.00.
  expect(optionTotals(lines, terms)).toMatchObject({ sub: 10.01, disc: 5.01, earned: { profit: 3.01, percent: 60 } })
  expect(optionTotals([{ ...line, cost: 0 }], terms).earned).toBe(null)
})

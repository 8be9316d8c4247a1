/*
 * Checks the money of documents: totals with discounts and extras, the shared table of sums, the
 * rounding of single amounts, and profit. Cases are rows of data laid over plain terms, so a row
 * names only what it changes and the results it cares about.
 */
import { expect, test } from 'vitest'
import { cents } from '../core/money'
import { type PricedLine, profitOf, type Terms, type Totals, totalsOf } from './tax'
import { SUMS } from './tax.cases'

const line = (rate: number, taxes = '', qty = 1, cost?: number): PricedLine => ({
  qty,
  rate,
  cost,
  gst: taxes.includes('g'),
  pst: taxes.includes('p'),
})
const plain: Terms = { discount: 0, discountType: 'pct', rates: { gst: 5, pst: 7 }, shipping: 0, adjustment: 0 }

/**
 * In the first case 10 % off 100 leaves 0.9 of each base: 5 % of 54 is 2.70 and 7 % of 36 is 2.52.
 * The total is 100 + 2.70 + 2.52 - 10 = 95.22.
 */
const TOTALS: [what: string, lines: PricedLine[], terms: Partial<Terms>, expected: Partial<Totals>][] = [
  [
    'a discount lowers the base of both taxes alike',
    [line(60, 'g'), line(40, 'p')],
    { discount: 10 },
    { disc: 10, dpct: 10, gst: 2.7, pst: 2.52, total: 95.22 },
  ],
  [
    'a discount ends at the subtotal',
    [line(100, 'gp')],
    { discount: 150, discountType: 'amt', shipping: 12 },
    { disc: 100, dpct: 0, gst: 0, pst: 0, total: 12 },
  ],
  ['no negative discount', [line(100)], { discount: -5 }, { disc: 0, total: 100 }],
  [
    'a surcharge that an estimate brought',
    [line(100, 'g')],
    { discount: -10, limits: 'surcharged' },
    { disc: -10, total: 115.5 },
  ],
  ['no discount on a credit', [line(-100, 'g')], { discount: 10 }, { disc: 0, gst: -5, total: -105 }],
  ['halves below zero go up', [line(100)], { adjustment: -0.125 }, { adj: -0.12, total: 99.88 }],
  ['shipping and adjustment are not taxed', [line(100)], { shipping: 15, adjustment: -5 }, { gst: 0, total: 110 }],
]

test.each(TOTALS)('%s', (_what, lines, terms, expected) => {
  expect(totalsOf(lines, { ...plain, ...terms })).toMatchObject(expected)
})

test.each(SUMS)('%s, on an invoice and on an estimate', (_what, lines, gst, pst, sums) => {
  expect(totalsOf(lines, { ...plain, rates: { gst, pst } })).toMatchObject(sums)
  // Without a discount the limits must make no difference, not even where the subtotal is below
  // zero.
  expect(totalsOf(lines, { ...plain, rates: { gst, pst }, limits: 'none' })).toMatchObject(sums)
})

test.each([
  [1.005, 1],
  [1.125, 1.13],
  [-0.125, -0.12],
  [-0.126, -0.13],
])('%d is %d', (amount, rounded) => expect(cents(amount)).toBe(rounded))

// The loss charges 2 × 50 = 100 against costs of 2 × 60 = 120, so -20 is also -20 %. With nothing
// charged the percentage is 0 instead of a division by zero, and without costs there is no profit
// to tell.
test.each([
  ['a profit', [line(200, '', 1, 120)], { profit: 80, percent: 40 }],
  ['a loss', [line(50, '', 2, 60)], { profit: -20, percent: -20 }],
  ['nothing charged', [line(0, '', 1, 60)], { profit: -60, percent: 0 }],
  ['costs unknown', [line(200)], null],
])('%s', (_what, lines, expected) => expect(profitOf(totalsOf(lines, plain))).toEqual(expected))

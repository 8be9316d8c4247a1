/*
 * Checks how pay is reckoned from adjustments, and how a fixed amount is spread over several
 * payments. The table replays a series of payments: each step stores its `fixed_share`, from which
 * `fixedLeft` tells the next step how much of the fixed lines remains.
 */
import { expect, test } from 'vitest'
import { money2 } from '../../core/money'
import type { Payment } from '../team'
import { type Adjustment, fixedLeft, fixedShare, netPay } from './net'

const line = (kind: Adjustment['kind'], sign: 1 | -1, value: number) => ({ label: '', kind, sign, value })

test('each adjustment is taken from the gross pay and rounded by itself', () => {
  const lines = [line('pct', -1, 5.95), line('pct', -1, 1.64), line('flat', 1, 100)]
  // 19.8135 and 5.4612 off 333
  expect(netPay(333, lines)).toBe(407.73)
})

const DUES = line('flat', -1, 100)
/**
 * More than is owed in any step, so `Math.min` pays out the whole net.
 */
const ALL = 1e6

// In the first row 1000 is owed and 900 is the net. Paying 450 deducts 100 × 450 / 900 = 50, half
// of the dues. The second step finds the other half left, and the third begins with all 100 again.
test.each<[string, Adjustment[], [earned: number, paid: number, byHand?: number][], number[]]>([
  [
    'in two parts, and from the next pay anew',
    [DUES],
    [
      [1000, 450],
      [0, ALL],
      [1000, ALL],
    ],
    [50, 50, 100],
  ],
  [
    'in thirds, to the cent',
    [DUES],
    [
      [900, 266.67],
      [0, 266.67],
      [0, ALL],
      [300, ALL],
    ],
    [33.33, 33.34, 33.33, 100],
  ],
  [
    'beside a percentage',
    [DUES, line('pct', -1, 10)],
    [
      [1000, 333.33],
      [0, ALL],
      [1000, ALL],
    ],
    [83.33, 116.67, 200],
  ],
  [
    'once, though more was earned between the parts',
    [DUES],
    [
      [1000, 450],
      [500, ALL],
      [500, ALL],
    ],
    [50, 50, 100],
  ],
  [
    'as it was entered by hand',
    [DUES],
    [
      [1000, 450, 30],
      [0, ALL],
      [1000, 1000, 0],
      [1000, ALL],
    ],
    [30, 70, 0, 100],
  ],
  [
    'on top',
    [line('flat', 1, 100)],
    [
      [1000, 550],
      [0, ALL],
    ],
    [-50, -50],
  ],
])('a fixed amount is deducted %s', (_, lines, steps, expected) => {
  const payments: Payment[] = []
  let owed = 0
  const deductions = steps.map(([earned, paid, byHand]) => {
    owed = money2(owed + earned)
    const left = fixedLeft(payments)
    const net = netPay(owed, lines, left)
    // An amount that comes with a deduction by hand is taken as it is, not held to the net.
    const amount = Math.min(paid, byHand === undefined ? net : paid)
    const deducted = byHand ?? money2(((owed - net) * amount) / net)
    // The share is reckoned from what was owed before this payment, so it has to come before
    // `owed` is lowered.
    payments.push({ fixed_share: fixedShare({ amount, deducted }, { owed, lines, left }) } as Payment)
    owed = money2(owed - amount - deducted)
    return deducted
  })
  expect(deductions).toEqual(expected)
})

test('what a voided payment took of the fixed deductions comes off the next one', () => {
  // The kept shares add up to 1.75: one round is complete and 0.75 of the next is taken, which
  // leaves 0.25. The voided 0.25 is not counted.
  const payment = (fixed_share: number, voided: boolean) => ({ fixed_share, voided }) as Payment
  expect(fixedLeft([payment(0.25, true), payment(0.75, false), payment(1, false)])).toBeCloseTo(0.25, 9)
})

/*
 * Checks the sums for the tiles, the ageing of what is owed and the choice of invoices to remind
 * of. The first table sends one invoice through both `tally` and `age`, since the two differ on
 * purpose about small rests and about invoices marked paid. The second walks along the edges of
 * the ageing buckets.
 */
import { expect, test, vi } from 'vitest'
import { age, remindable, tally } from './receivables'

// Where the clocks went forward on March 8, so that the 16 days since March 4 were an hour short.
vi.stubEnv('TZ', 'America/Edmonton')
const TODAY = '2026-03-20'

/**
 * `paid_on` is null throughout, so nothing here gets into the sum paid this month.
 */
const invoice = (status: string, amount: number, amount_paid = 0, due_on: string | null = null, more = {}) => ({
  status,
  amount,
  amount_paid,
  due_on,
  paid_on: null,
  customer_email: null,
  ...more,
})

test.each([
  ['unpaid, not due yet', invoice('unpaid', 100, 0, TODAY), { unpaid: 100, overdue: 0, collected: 0, aged: 100 }],
  [
    'overdue, partly paid',
    invoice('unpaid', 100, 30, '2026-03-19'),
    { unpaid: 0, overdue: 70, collected: 30, aged: 70 },
  ],
  ['without a due date', invoice('unpaid', 100), { unpaid: 100, overdue: 0, collected: 0, aged: 100 }],
  ['paid but for a rest', invoice('paid', 100, 90, '2026-01-01'), { unpaid: 10, overdue: 0, collected: 90, aged: 0 }],
  ['a rest from rounding', invoice('unpaid', 100, 99.996), { unpaid: 0, overdue: 0, collected: 99.996, aged: 0.004 }],
  ['overpaid', invoice('paid', 100, 120), { unpaid: 0, overdue: 0, collected: 120, aged: 0 }],
  ['overpaid without being marked', invoice('unpaid', 100, 120), { unpaid: 0, overdue: 0, collected: 120, aged: 0 }],
  ['cancelled', invoice('void', 100, 40, '2026-01-01'), { unpaid: 0, overdue: 0, collected: 40, aged: 0 }],
  ['draft', invoice('draft', 100, 40, '2026-01-01'), { unpaid: 0, overdue: 0, collected: 0, aged: 0 }],
])('an invoice that is %s', (_name, row, expected) => {
  // An invoice marked paid with 90 of 100 received shows the difference: the tiles still count 10
  // as unpaid, the ageing counts nothing.
  const { unpaid, overdue, collected } = tally([row], TODAY)
  // 100 less 99.996 isn't exactly 0.004 in floating point, hence the rounding to three places.
  const aged = age([row], TODAY).total
  expect({ unpaid: unpaid.total, overdue: overdue.total, collected, aged: Number(aged.toFixed(3)) }).toEqual(expected)
  // A rest of 0.004 is in the ageing but counts as no invoice in the tiles.
  expect(unpaid.count + overdue.count).toBe(expected.unpaid + expected.overdue > 0 ? 1 : 0)
})

test.each([
  ['2026-03-21', 'current'],
  ['2026-03-20', 'current'],
  ['2026-03-19', 0],
  ['2026-03-05', 0],
  ['2026-03-04', 1],
  ['2026-02-18', 1],
  ['2026-02-17', 2],
  ['2026-02-03', 2],
  ['2026-02-02', 3],
])('due on %s falls into its bucket', (due, bucket) => {
  // From 4 March to 20 March is an hour less than 16 days, about 15.96, and must be rounded to 16
  // to reach the second bucket. 18 February is 30 days back and still in it, 17 February is 31 and
  // in the third.
  const { current, late, lateShare } = age([invoice('unpaid', 8, 0, due)], TODAY)
  expect(bucket === 'current' ? current : late[bucket as number]).toBe(8)
  // With a single invoice the late share is all or nothing.
  expect(lateShare).toBe(bucket === 'current' ? 0 : 100)
})

test('only overdue invoices are reminded of, and those without an address are counted', () => {
  const late = (email: string | null) => invoice('unpaid', 50, 0, '2026-03-01', { customer_email: email })
  const rows = [
    late('a@example.com'),
    late('a@example.com'),
    late('  '),
    invoice('draft', 50, 0, '2026-03-01', { customer_email: 'd@example.com' }),
    invoice('unpaid', 50, 50, '2026-03-01', { customer_email: 'e@example.com' }),
    invoice('unpaid', 50, 0, TODAY, { customer_email: 'f@example.com' }),
  ]
  const { rows: reminded, unreachable } = remindable(rows, TODAY)
  // Three are late: two share an address and both count, and the one with only blanks is
  // unreachable. The draft, the settled one and the one due today are in neither number.
  expect([reminded.length, unreachable]).toEqual([2, 1])
})

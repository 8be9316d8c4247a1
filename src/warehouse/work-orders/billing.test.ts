/*
 * Checks the pricing, sorting and billing of work orders on plain values, without a page or a
 * database. Two small builders fill in what a case doesn't care about, so each case spells out
 * only the fields that decide its result.
 */
import { expect, test } from 'vitest'
import { convert, hintFor, inOrder, isStale, labourRate, purchasesNear } from './billing'
import type { Line } from './line'

const money = (amount: number) => `$${amount.toFixed(2)}`
const line = (description: string, more: Partial<Line> = {}): Line => ({
  id: description,
  description,
  qty: null,
  unit: null,
  kind: 'labor',
  rate: null,
  billed: false,
  invoice_id: null,
  ...more,
})

// A known billing rate wins even over higher pay: 50 × 1.35 would be 67.50, yet 40 is charged. In
// the second case the bill rate of 0 counts as none, and 30.1 × 1.35 = 40.635 is rounded to 40.64.
test.each([
  [
    'somebody is billed at',
    [
      { bill_rate: 40, pay_rate: 20 },
      { bill_rate: null, pay_rate: 50 },
    ],
    1.35,
    40,
  ],
  [
    'pay and markup give',
    [
      { bill_rate: null, pay_rate: 20 },
      { bill_rate: 0, pay_rate: 30.1 },
    ],
    1.35,
    40.64,
  ],
  ['nobody knows', [], 1, 0],
])('an hour is charged at what %s', (_case, people, markup, rate) => {
  expect(labourRate(people, markup)).toBe(rate)
})

const bought = { vendor: 'Emco', description: 'Copper pipe and fittings', amount: 120, created_at: null }
// A match gives 120 × 1.35 = 162. In the second case the purchase for 0 is passed over and the
// next one matches by its vendor.
test.each([
  ['copper pipe', [bought], 162],
  [
    'Pipe, 3/4 in',
    [
      { ...bought, amount: 0 },
      { ...bought, vendor: 'Pipe, 3/4 in' },
    ],
    162,
  ],
  ['old pex tee', [bought], undefined],
  // Of short words only the whole counts.
  ['pex', [{ ...bought, description: 'PEX' }], 162],
  ['', [bought], undefined],
])('a material line "%s" is charged by what was bought for it', (description, purchases, rate) => {
  const hint = hintFor({ description, kind: 'material' }, { labour: 40, markup: 1.35, purchases }, money)
  expect(hint?.rate).toBe(rate)
  if (rate) expect(hint!.source).toMatch(/^PO (Emco|Pipe, 3\/4 in) \$120.00 × 1.35$/)
})

// The first purchase lies 60 hours before the order and drops out; the second lies 30 hours before
// it. One without a date can't be ruled out and stays.
test('only what was bought within two days counts', () => {
  const at = (created_at: string | null) => ({ ...bought, created_at })
  const all = [at('2026-03-01T00:00:00Z'), at('2026-03-02T06:00:00Z'), at(null)]
  expect(purchasesNear(all, '2026-03-03T12:00:00Z')).toEqual(all.slice(1))
})

// An hour short of eight days counts as seven whole days, which is not yet stale. In the sorting,
// the billed order stays last in both directions, although it is the oldest.
test('an order is stale after eight whole days, unless all of it is billed', () => {
  const order = { status: 'pending_review', created_at: '2026-03-01T12:00:00Z' }
  expect(isStale(order, Date.parse('2026-03-09T11:00:00Z'))).toBe(false)
  expect(isStale(order, Date.parse('2026-03-09T12:00:00Z'))).toBe(true)
  expect(isStale({ ...order, status: 'fully_invoiced' }, Date.parse('2026-04-09T12:00:00Z'))).toBe(false)
  const billed = { status: 'fully_invoiced', created_at: '2026-02-01T12:00:00Z' }
  const newer = { ...order, created_at: '2026-03-02T12:00:00Z' }
  expect(inOrder([billed, newer, order], false)).toEqual([order, newer, billed])
  expect(inOrder([billed, order, newer], true)).toEqual([newer, order, billed])
})

const before = line('Trench', { billed: true, invoice_id: 'first', rate: 900 })
const ticked = [line('Trap', { qty: 3, unit: 'ea', rate: 1.115 }), line('Call-out', { rate: 95 })]

// Three at 1.115 make 3.345, billed as 3.35, and the call-out without a quantity counts once:
// 98.35 together. The 900 billed earlier stays out of the subtotal.
test('a conversion keeps what was billed, bills what is ticked and leaves the rest', () => {
  expect(convert([before], ticked, [line('Later'), line('')])).toEqual({
    items: [
      { desc: 'Trap (ea)', qty: 3, rate: 1.115, tax: 0, amount: 3.35 },
      { desc: 'Call-out', qty: 1, rate: 95, tax: 0, amount: 95 },
    ],
    subtotal: 98.35,
    lines: [before, ...ticked.map((one) => ({ ...one, billed: true })), line('Later')],
    status: 'partially_invoiced',
  })
  // A blank row left over doesn't keep the order open.
  expect(convert([before], ticked, [line('')])).toMatchObject({ status: 'fully_invoiced' })
})

// One bad line refuses them all: "Trap" could be billed, but "Free" beside it has no rate.
test.each([
  ['Tick at least one line to bill.', []],
  ['Every ticked line needs a description and a rate greater than 0.', [line('Trap', { rate: 5 }), line('Free')]],
  ['Every ticked line needs a description and a rate greater than 0.', [line('', { rate: 5 })]],
])('%s', (fault, chosen) => {
  expect(convert([], chosen, [])).toBe(fault)
})

/*
 * Checks the calculations behind an open project without a page or a database: which edited fields
 * get stored, profit and loss, and what change orders offer, add up to and cost at least. The
 * fixtures at the top are shared, and the tests spread them into new objects instead of changing
 * them, so their order doesn't matter.
 */
import { expect, test } from 'vitest'
import type { Person } from '../project'
import { floorOf, floorRateOf, offersOf, pipelineOf } from './change-order'
import { type Books, pnlOf } from './pnl-figures'
import { changesTo, shownOf } from './stage-fields'

/**
 * The null fields matter here: they show whether a value that was never set stays apart from one
 * that was typed.
 */
const stored = {
  phase: 3,
  progress: 55,
  contract_value: 10000,
  customer_name: 'Stonegate',
  warranty_start: null,
  warranty_months: null,
  status: 'On Hold',
  closed: false,
  target_completion_date: '2026-06-01',
  notes: null,
}

// An empty warranty_months in most cases keeps the suggested 12 months out of the result, so that
// each case shows one change alone. The notes of a single space count as empty, equal to the
// stored null, and so don't appear among the changes.
test.each([
  ['nothing typed stores the warranty that the form shows', {}, { warranty_months: 12 }],
  ['more than all', { progress: '150', warranty_months: '' }, { progress: 100 }],
  ['less than nothing', { progress: '-5', warranty_months: '' }, { progress: 0 }],
  ['an empty contract', { contract_value: '', warranty_months: '0' }, { contract_value: 0 }],
  [
    'no day to be done by',
    { target_completion_date: '', notes: ' ', warranty_months: '' },
    { target_completion_date: null },
  ],
  ['no customer', { customer_name: '  ', warranty_months: '' }, { customer_name: null }],
])('of a project’s fields only the changed ones are stored: %s', (_what, typed, changes) => {
  // What is typed is laid over what the form shows, as all fields are sent together and the
  // untouched ones must not count as changes.
  expect(changesTo(stored, { ...shownOf(stored), ...typed })).toEqual(changes)
})

// Null means that no price was named, and 0 is a price. Merely saving the form must not turn the
// one into the other.
test('a price that nobody has named is stored only once somebody types one, be it 0', () => {
  const unpriced = { ...stored, contract_value: null }
  expect(changesTo(unpriced, shownOf(unpriced))).not.toHaveProperty('contract_value')
  expect(changesTo(unpriced, { ...shownOf(unpriced), contract_value: '0' })).toMatchObject({ contract_value: 0 })
})

// The closed flag outweighs the stored status "Active" in what the form shows. That is why
// choosing "Active" counts as a change although the stored word is the same.
test('a finished project is open again once it is called active', () => {
  const finished = { ...stored, status: 'Active', closed: true }
  expect(shownOf(finished).status).toBe('Completed')
  expect(changesTo(finished, { ...shownOf(finished), status: 'Active' })).toMatchObject({ closed: false })
  expect(changesTo(finished, shownOf(finished))).not.toHaveProperty('closed')
})

/**
 * Ben has neither a trade nor a rate, which leads to the "Unassigned" group and to the markup in
 * place of a rate.
 */
const people = new Map([
  ['ana', { trade: 'Plumber', bill_rate: 100 } as Person],
  ['ben', { trade: '', bill_rate: null } as Person],
])
const billed = { amount: 500, collected: 200, to_draw: 0, unbilled: 600, drawn: 400 }
const books: Books = {
  work: [
    { worker: 'ana', hours: 2, cost: 80 },
    { worker: 'ben', hours: 2, cost: 40 },
  ],
  materials: { direct: 120, coming: 60, noted: 40, stock: 80 },
  estimates: [{ amount: 900 }],
}

// Labour costs 80 + 40 = 120. It brings in 2 × 100 = 200 for Ana by her rate and 40 × 1.5 = 60 for
// Ben by the markup, together 260. Ordered are 120 + 60 + 40 = 220, and with 80 from stock and the
// labour the total cost is 420. Of a contract of 1000 that leaves 580, a margin of 58 percent.
test('profit and loss counts what was worked and ordered', () => {
  const figures = pnlOf({ contract: 1000, ...billed }, books, people, { default_labor_markup: 1.5 })
  expect(figures).toMatchObject({
    labourCost: 120,
    labourRevenue: 260,
    ordered: 220,
    totalCost: 420,
    billed: 500,
    collected: 200,
    // A hundred was billed on top of the contract.
    outstanding: 600,
    margin: 58,
  })
  expect(figures.byTrade.map(([trade]) => trade)).toEqual(['Plumber', 'Unassigned'])
  // Without a contract there is nothing to divide by, so the margin is null and not 0. With one of
  // 400, a cost of 420 loses 20, which is −5 percent.
  expect(pnlOf({ contract: 0, ...billed }, books, people, {})).toMatchObject({ outstanding: null, margin: null })
  expect(pnlOf({ contract: 400, ...billed }, books, people, {})).toMatchObject({ margin: -5 })
})

// Materials that are null were not read, unlike an empty sum. What depends on them becomes null as
// well, while labour and billing keep their figures.
test('a figure that rests on something unread is none', () => {
  expect(pnlOf({ contract: 1000, ...billed }, { ...books, materials: null }, people, {})).toMatchObject({
    labourCost: 120,
    ordered: null,
    totalCost: null,
    margin: null,
    billed: 500,
  })
})

// A signature alone makes an order billable while it is still pending, and an amount of 0 rules
// billing out even when it is approved and signed.
test.each([
  ['pending_field', null, 0, ['link', 'approve', 'reject', 'delete']],
  ['pending_client', 'Matt', 900, ['link', 'approve', 'reject', 'bill', 'delete']],
  ['approved', null, 900, ['bill', 'delete']],
  ['approved', 'Matt', 0, ['delete']],
  ['rejected', null, 900, ['delete']],
  ['invoiced', 'Matt', 900, []],
])('a change order that is %s, signed by %s, at %d offers %j', (status, signer_name, amount, offers) => {
  expect(offersOf({ status, signer_name, amount })).toEqual(offers)
})

// The signed order of 50 counts twice: in the 150 that await sign-off and, beside the approved 70,
// among the 2 unbilled.
test('the pipeline tells what waits for whom', () => {
  const order = (status: string, amount: number, signer_name: string | null = null) => ({ status, amount, signer_name })
  expect(
    pipelineOf([
      order('pending_client', 100),
      order('pending_client', 50, 'Matt'),
      order('approved', 70),
      order('invoiced', 30),
      order('pending_field', 0),
    ]),
  ).toEqual({ awaiting: 150, approved: 70, unpriced: 1, unbilled: 2, billed: 30 })
})

test('a field request is worth its hours at the highest rate of a journeyman', () => {
  const card = (rates: Record<string, number>) => new Map(Object.entries(rates))
  const cards = new Map([
    ['Plumber', card({ Journeyman: 42, Master: 70 })],
    ['Carpenter', card({ Journeyman: 35 })],
  ])
  // The 70 of a master is higher but is passed over while any card names a journeyman. The next
  // case has none, so there the highest rate of all counts.
  expect(floorRateOf(cards)).toBe(42)
  expect(floorRateOf(new Map([['Plumber', card({ Apprentice: 20, Master: 70 })]]))).toBe(70)
  expect(floorRateOf(null)).toBe(0)
  expect(floorOf({ status: 'pending_field', est_hours: 10 }, 42)).toBe(420)
  // Ten hours at 42 give 420 for a field request, but once the order is with the client no floor
  // is suggested any more.
  expect(floorOf({ status: 'pending_client', est_hours: 10 }, 42)).toBe(0)
})

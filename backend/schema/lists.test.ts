/*
 * Checks how invoices and related records are listed, searched, paged and summed up. Rows go in by
 * plain SQL through invoices(), past the procedures under test, and are read back through a
 * signed-in client, so access rules apply to reading. One backend serves all tests here; the
 * invoices of otherFirm are deleted before each test, so a test sees only what it inserted itself.
 * The day is passed in as TODAY, which keeps overdue and ageing results independent of the clock.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { startBackend, type TestBackend } from '../../tests/backend'
import { otherFirm } from '../seed/world'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
// If the start failed, backend is still undefined, and the question mark keeps a second error from
// covering the first.
afterAll(() => backend?.close())
beforeEach(() => backend.sql('delete from invoices where owner = $1', [otherFirm]))

const TODAY = '2026-03-20'

/** Fields as SQL has them: `'INV-1'`, `null`. */
async function invoices(...rows: Record<string, string | number | null>[]): Promise<void> {
  // One insert per row, because rows may name different columns; a column left out gets the
  // table's default.
  for (const row of rows) {
    // The owner comes first to match otherFirm as the first value, so a row must not bring an
    // owner of its own.
    const names = ['owner', ...Object.keys(row)]
    const places = names.map((_name, place) => `$${place + 1}`)
    // Arrays in a template are joined by commas: a row with only a number gives (owner,number)
    // values ($1,$2).
    await backend.sql(`insert into invoices (${names}) values (${places})`, [otherFirm, ...Object.values(row)])
  }
}

async function list(p_asked: object, who = 'other' as const) {
  const { data, error } = await backend
    .client(who)
    .rpc('list_invoices', { p_owner: otherFirm, p_today: TODAY, p_asked: p_asked as never })
  // Thrown rather than returned, so that a test can expect a rejection by its message.
  if (error) throw error
  return data
}

// B and C share an issue date, and D and "no date" a due date, so a page of one row has to end in
// the middle of a tie without skipping or repeating a row. A missing date counts as the highest:
// it comes first downwards and last upwards. An unknown sort column gives the default order
// instead of an error.
test.each([
  ['the latest first', {}, 'no date, D, C, B, A'],
  ['the oldest first', { up: true }, 'A, B, C, D, no date'],
  ['by what has no value on some', { sort: 'due_on' }, 'B, no date, D, C, A'],
  ['by that upwards', { sort: 'due_on', up: true }, 'A, C, D, no date, B'],
  ['by number', { sort: 'number', up: true }, 'A, B, C, D, no date'],
  ['by a column that nobody offers', { sort: 'share_token' }, 'no date, D, C, B, A'],
])('a list is read to its end in portions, %s', async (_name, asked, expected) => {
  await invoices(
    { number: 'A', issued_on: '2026-01-01', due_on: '2026-02-01' },
    { number: 'B', issued_on: '2026-01-02' },
    { number: 'C', issued_on: '2026-01-02', due_on: '2026-02-02' },
    { number: 'D', issued_on: '2026-01-03', due_on: '2026-02-03' },
    { number: 'no date', issued_on: null, due_on: '2026-02-03' },
  )
  const numbers: string[] = []
  // Five rows at one per page need five turns. The bound ends the loop even if the cursor never
  // moves on, and the comparison then fails instead of the test hanging.
  for (let after = null, turn = 0; turn < 6; turn++) {
    const { rows, next } = await list({ ...asked, most: 1, after })
    numbers.push(...rows.map(({ number }: { number: string }) => number))
    if (!next) break
    after = next
  }
  expect(numbers.join(', ')).toBe(expected)
})

test('a search finds what rows say, also a day or an amount, and nothing by a sign', async () => {
  await invoices(
    { number: 'INV-1', customer_name: "Osei's Dental 100%", subject: 'Drain', issued_on: '2026-02-21', amount: 1250 },
    {
      number: 'INV-2',
      customer_name: 'Osei_Dental',
      issued_on: '2026-01-21',
      amount: 12.5,
      status: 'unpaid',
      due_on: '2026-02-01',
    },
  )
  const found = async (search: string, more = {}) =>
    (await list({ search, ...more })).rows.map(({ number }: { number: string }) => number).join()
  // Words may match in different fields, as "dental" and "drain" do in INV-1. An amount is found
  // in several notations, with 1250 written in three ways here. "overdue" finds INV-2, which is
  // stored as unpaid but was due before TODAY. The percent sign is taken literally: as a wildcard
  // it would bring both rows.
  for (const [search, expected] of [
    ['OSEI', 'INV-1,INV-2'],
    ['dental  100% drain', 'INV-1'],
    ['1,250.00', 'INV-1'],
    ['1.250,00', 'INV-1'],
    ['1\u202f250,00', 'INV-1'],
    ['12,50', 'INV-2'],
    ['21 feb', 'INV-1'],
    ['jan 21, 2026', 'INV-2'],
    ['overdue', 'INV-2'],
    ['%', 'INV-1'],
    ['i_d', 'INV-2'],
    ["' or true --", ''],
    ['\\', ''],
  ] as const) {
    // The search stands on both sides so that a failure shows which one it was.
    expect([search, await found(search)]).toEqual([search, expected])
  }
  expect(await found('osei', { states: ['overdue', 'paid'] })).toBe('INV-2')
  // The counts per state ignore the search: "drain" occurs only in the draft, yet the overdue
  // invoice is counted too.
  expect(await list({ search: 'drain', counted: true })).toMatchObject({ counts: { draft: 1, overdue: 1 } })
  expect((await list({}, 'crew' as never)).rows).toEqual([])
})

test('who runs the platform finds the records of all businesses by the name of one', async () => {
  await invoices({ number: 'A' })
  await backend.sql(`insert into estimates (owner, number) values ($1, 'Q')`, [otherFirm])
  await backend.sql(`insert into expenses (client_id, vendor, amount, spent_on) values ($1, 'Volt', 5, now())`, [
    otherFirm,
  ])
  const [{ name }] = (await backend.sql('select business as name from private.profiles where id = $1', [
    otherFirm,
  ])) as [any]
  for (const procedure of ['list_all_invoices', 'list_estimates', 'list_expenses'] as const) {
    const { data } = await backend
      .client('admin')
      .rpc(procedure, { p_owner: null, p_today: TODAY, p_asked: { search: name } } as never)
    const owners = data.rows.map((row: { owner?: string; client_id?: string }) => row.owner ?? row.client_id)
    // The set must hold exactly one owner. No rows at all would leave only the procedure's name
    // and fail as well.
    expect([procedure, ...new Set(owners)]).toEqual([procedure, otherFirm])
  }
})

test('a long search in a long note holds nobody up', async () => {
  // The worst case for a plain scan: almost every position in the note matches 199 letters before
  // the final b fails.
  await invoices({ number: 'A', description: 'a'.repeat(10_000_000), issued_on: '2026-01-21' })
  await expect(list({ search: `${'a'.repeat(200)}b` })).rejects.toThrow('200 characters at most')
  const started = performance.now()
  expect((await list({ search: `${'a'.repeat(199)}b` })).rows).toEqual([])
  expect(performance.now() - started).toBeLessThan(1500)
  // The long note must not keep its row from being found by a short search.
  expect((await list({ search: 'a 2026-01-21' })).rows).toHaveLength(1)
})

// Ageing runs from not yet due to latest: 1 and 15 days late fall in the second slot, 16 in the
// third, 31 in the fourth and 46 in the fifth. A rest on an invoice marked paid counts as unpaid
// but doesn't age. A rest of 0.004 is left out of the unpaid total. A cancelled invoice keeps what
// was collected, while a draft counts for nothing.
test.each([
  ['unpaid, not due yet', { amount: 100, due_on: TODAY }, { unpaid: 100, ageing: [100, 0, 0, 0, 0] }],
  [
    'overdue, partly paid',
    { amount: 100, amount_paid: 30, due_on: '2026-03-19' },
    { overdue: 70, collected: 30, ageing: [0, 70, 0, 0, 0] },
  ],
  ['without a due date', { amount: 100 }, { unpaid: 100, ageing: [100, 0, 0, 0, 0] }],
  [
    'paid but for a rest',
    { status: 'paid', amount: 100, amount_paid: 90, due_on: '2026-01-01' },
    { unpaid: 10, collected: 90 },
  ],
  ['a rest from rounding', { amount: 100, amount_paid: 99.996 }, { collected: 99.996, ageing: [0.004, 0, 0, 0, 0] }],
  [
    'paid this month',
    { status: 'paid', amount: 100, amount_paid: 120, paid_on: '2026-03-01' },
    { collected: 120, paid_this_month: 120 },
  ],
  ['paid last month', { status: 'paid', amount: 100, amount_paid: 100, paid_on: '2026-02-28' }, { collected: 100 }],
  ['overpaid without being marked', { amount: 100, amount_paid: 120 }, { collected: 120 }],
  ['cancelled', { status: 'void', amount: 100, amount_paid: 40, due_on: '2026-01-01' }, { collected: 40 }],
  ['a draft', { status: 'draft', amount: 100, amount_paid: 40, due_on: '2026-01-01' }, {}],
  ['15 days late', { amount: 8, due_on: '2026-03-05' }, { overdue: 8, ageing: [0, 8, 0, 0, 0] }],
  ['16 days late', { amount: 8, due_on: '2026-03-04' }, { overdue: 8, ageing: [0, 0, 8, 0, 0] }],
  ['31 days late', { amount: 8, due_on: '2026-02-17' }, { overdue: 8, ageing: [0, 0, 0, 8, 0] }],
  ['46 days late', { amount: 8, due_on: '2026-02-02' }, { overdue: 8, ageing: [0, 0, 0, 0, 8] }],
])('the sums count an invoice that is %s', async (_name, row, expected) => {
  // The status comes before the row's own fields, so a case that names one overrides it.
  await invoices({ status: 'unpaid', ...row })
  const { data } = await backend.client('other').rpc('invoice_sums', { p_owner: otherFirm, p_today: TODAY })
  const { unpaid, overdue, paid_this_month, collected, ageing } = data
  expect({
    unpaid: unpaid.total,
    overdue: overdue.total,
    paid_this_month: paid_this_month.total,
    collected,
    ageing,
  }).toEqual({
    ...{ unpaid: 0, overdue: 0, paid_this_month: 0, collected: 0, ageing: [0, 0, 0, 0, 0] },
    ...expected,
  })
  // An invoice with something owed is counted in one of the two groups, never in both.
  expect(unpaid.count + overdue.count).toBe(unpaid.total + overdue.total > 0 ? 1 : 0)
})

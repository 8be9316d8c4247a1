/*
 * Exercises the stock bookkeeping through the calls clients make: goods are received, issued,
 * returned, transferred and counted, then quantities, average cost and what jobs bear are read
 * back. One backend serves all tests and nothing is cleared between them, so tests that move goods
 * first add a material under a name of their own through stocked. The helper said turns an answer
 * into its data or its error message, found reads quantities per place, and worth splits the value
 * of one material into shelf, jobs and written off. Raw SQL picks jobs and reads movements
 * directly.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Client, startBackend, type TestBackend } from '../../tests/backend'
import { firm, idOf } from '../seed/world'

let backend: TestBackend
let office: Client

beforeAll(async () => {
  backend = await startBackend()
  office = backend.client('office')
})
// If the start failed, backend is still undefined and there is nothing to close.
afterAll(() => backend?.close())

const shop = idOf('place shop')
const van = idOf('place van1')

/** The answer, or what the page would show. */
const said = async (request: PromiseLike<{ data: any; error: any }>) => {
  // A refused call resolves with an error and doesn't throw. A call whose answer isn't compared
  // can therefore fail without notice here, and shows only in a later balance. An insert that asks
  // for no rows back gives null when it worked, hence the many toBe(null).
  const { data, error } = await request
  return error ? error.message : data
}

/**
 * The id is derived from the name, so a name serves for one call only: a second one would insert
 * the same id again. Tests rely on starting with a material that has no movements.
 */
async function stocked(name: string): Promise<string> {
  const id = idOf(name)
  expect(await said(office.from('materials').insert({ id, employer: firm, name, reorder_level: 5 }))).toBe(null)
  return id
}

/**
 * Gives one entry per place, in the order the backend lists them. Null means that the place has no
 * line for the material, which is different from a line with 0 on hand: new goods read as [0,
 * null, null].
 */
const found = async (client: Client, name: string) => {
  const places: any[] = await said(client.rpc('stock_by_location'))
  return places.map(({ lines }) => lines.find(({ material }: any) => material === name)?.on_hand ?? null)
}

test('goods keep their cost from the receipt to the job and back', async () => {
  const p_material = await stocked('Union, 2 in')
  const at = { p_material, p_location: shop }
  const p_job = (await backend.sql('select id from private.jobs where employer = $1 limit 1', [firm]))[0]!.id
  expect(await found(office, 'Union, 2 in')).toEqual([0, null, null])
  await said(office.rpc('stock_move', { ...at, p_delta: 10, p_kind: 'receive', p_unit_cost: 4 }))
  await said(office.rpc('stock_move', { ...at, p_delta: -4, p_kind: 'issue', p_job }))
  await said(office.rpc('stock_move', { ...at, p_delta: 6, p_kind: 'receive', p_unit_cost: 8 }))
  // The return names no price. The job took its goods at 4, so they come back at 4, although the
  // shelf averages (6 * 4 + 6 * 8) / 12 = 6 by now.
  await said(office.rpc('stock_return', { ...at, p_job, p_qty: 1 }))
  expect(await said(office.from('materials').select('qty_on_hand, avg_cost').eq('id', p_material))).toEqual([
    { qty_on_hand: 13, avg_cost: expect.closeTo((6 * 4 + 6 * 8 + 4) / 13) },
  ])
  // Receipts have no job and drop out here. Numeric columns arrive as strings, which is why they
  // go through Number below.
  const moves = await backend.sql<{ kind: string; delta: string; unit_cost: string }>(
    'select kind, delta, unit_cost from stock_movements where material_id = $1 and job_id is not null order by created_at',
    [p_material],
  )
  expect(moves.map(({ kind, delta, unit_cost }) => [kind, Number(delta), Number(unit_cost)])).toEqual([
    ['issue', -4, 4],
    ['return', 1, 4],
  ])
})

test('a job bears what goods cost that were used before their receipt was booked, less what comes back', async () => {
  const p_material = await stocked('Nipple, 1 in')
  const at = { p_material, p_location: shop }
  const p_job = (await backend.sql('select id from private.jobs where employer = $1 limit 1', [firm]))[0]!.id
  // Adds up the cost of all movements of this material on the job. The cast to float makes the sum
  // a number instead of a string.
  const cost = async () => {
    const sum = 'select sum(wf.cost_of(m))::float as cost from stock_movements m where job_id = $1 and material_id = $2'
    return (await backend.sql(sum, [p_job, p_material]))[0]!.cost
  }
  await said(office.rpc('stock_move', { ...at, p_delta: -4, p_kind: 'issue', p_job }))
  await said(office.rpc('stock_return', { ...at, p_job, p_qty: 1 }))
  // Nothing has been received yet, so there is no price for the three pieces the job still has.
  expect(await cost()).toBe(0)
  await said(office.rpc('stock_move', { ...at, p_delta: 9, p_kind: 'receive', p_unit_cost: 3 }))
  // The receipt gives the earlier movements their price as well: 4 taken less 1 returned, at 3
  // each, makes 9.
  expect(await cost()).toBe(9)
  await said(office.rpc('stock_return', { ...at, p_job, p_qty: 3 }))
  expect(await cost()).toBe(0)
})

test('what came straight to a job and goes on the shelf lowers its cost, and the next job bears it', async () => {
  const p_material = await stocked('Drain pan')
  const po = idOf('pans')
  const jobs = await backend.sql('select id from private.jobs where employer = $1 limit 2', [firm])
  const [p_job, next] = jobs.map(({ id }) => id)
  // The item has a lower-case name with a trailing space and no material id, yet the return below
  // has to find its cost under the material "Drain pan".
  const items = [{ name: 'drain pan ', qty: 5, cost: 20, fulfilment: 'direct' }]
  await said(office.from('purchase_orders').insert({ id: po, employer: firm, job_id: p_job, status: 'draft', items }))
  await said(office.rpc('order_purchase', { p_po: po }))
  const [line] = await said(office.rpc('order_lines', { p_po: po }))
  await said(office.rpc('confirm_direct_line', { p_line: line.id, p_qty: 5, p_unit_cost: 22 }))
  const stockOf = async (p_job: string) => (await said(office.rpc('job_materials', { p_job }))).stock
  // Other tests book on the same jobs, so only differences count. These values are read after the
  // delivery is confirmed, which leaves the return and the issue as the only changes.
  const before = [await stockOf(p_job), await stockOf(next)]
  await said(office.rpc('stock_return', { p_material, p_location: shop, p_job, p_qty: 2 }))
  await said(office.rpc('stock_move', { p_material, p_location: shop, p_delta: -1, p_kind: 'issue', p_job: next }))
  // Two pieces go back at the confirmed 22, not at the ordered 20: 2 * 22 = 44 off the first job.
  // The next job then takes one of them at 22.
  expect((await stockOf(p_job)) - before[0]).toBeCloseTo(-44)
  expect((await stockOf(next)) - before[1]).toBeCloseTo(22)
})

/** What lies on the shelf, what jobs bear and what was written off, in cents. */
async function worth(material: string) {
  // Written off is what left or joined the stock without a job. Transfers have a to_location_id
  // and stay out, and so do receipts with the note "paid", which the test adds up itself. "Is
  // distinct from" also keeps rows whose note is null, which a plain <> would drop.
  const [sums] = await backend.sql(
    `select round(100 * qty_on_hand * coalesce(avg_cost, 0))::int as shelf, qty_on_hand::float as held, (
       select coalesce(sum(100 * wf.cost_of(s)), 0)::int from stock_movements s where material_id = m.id and job_id is not null) as jobs, (
       select coalesce(sum(100 * wf.cost_of(s)), 0)::int from stock_movements s
       where material_id = m.id and job_id is null and to_location_id is null and note is distinct from 'paid') as written_off
     from private.materials m where id = $1`,
    [material],
  )
  return sums as { shelf: number; held: number; jobs: number; written_off: number }
}

test('whatever moves, what was paid is on the shelf, on jobs or written off', async () => {
  // A fixed seed makes every run draw the same movements, so a failure can be repeated. Adding or
  // reordering calls of upTo changes all that follows.
  let seed = 50
  const upTo = (most: number) => {
    // The product stays below 2^47, well within the integers a number holds exactly. The result of
    // upTo runs from 1 to most, both included.
    seed = (seed * 48_271) % 2_147_483_647
    return 1 + (seed % most)
  }
  const p_material = await stocked('Coupling, 1 in')
  const jobs = (await backend.sql('select id from private.jobs where employer = $1 limit 3', [firm])).map(
    ({ id }) => id,
  )
  let paid = 0
  for (let time = 0; time < 80; time++) {
    // There are three jobs and four draws: the fourth index is past the end and stands for a
    // movement without a job.
    const p_job = jobs[upTo(4) - 1] ?? null
    // Quantities are quarters from 0.25 to 10, so amounts often need rounding to the cent.
    const [at, quantity] = [{ p_material, p_location: upTo(2) > 1 ? shop : van }, upTo(40) / 4]
    const scan = (p_kind: string, p_delta: number) =>
      backend.client('crew').rpc('wh_scan_move', { ...at, p_kind, p_delta, p_job })
    const move = (p_kind: string, p_delta: number, more: object = {}) =>
      office.rpc('stock_move', { ...at, p_kind, p_delta, p_job, ...more })
    const cents = upTo(900)
    // The steps are functions so that only the drawn one runs. Called eagerly, the receipt would
    // add to paid on every round.
    const steps = [
      () => {
        paid += Math.round(quantity * cents)
        return move('receive', quantity, { p_unit_cost: cents / 100, p_note: 'paid' })
      },
      () => move('issue', -quantity),
      () => scan('issue', -quantity),
      () => scan('receive', quantity),
      () => office.rpc('stock_return', { ...at, p_job: p_job ?? jobs[0], p_qty: quantity }),
      () => move('adjust', upTo(2) > 1 ? quantity : -quantity),
      () => office.rpc('stock_transfer', { p_material, p_from: shop, p_to: van, p_qty: quantity }),
    ]
    const said = await steps[upTo(steps.length) - 1]!()
    // Being short of goods is the one refusal allowed. A success puts "has only" in place of the
    // message and so passes too; any other error fails the test.
    expect(said.error?.message ?? 'has only').toMatch('has only')
    const { shelf, jobs: borne, written_off } = await worth(p_material)
    // Compared in whole cents after each movement, so that a failure names the first movement that
    // lost or made money.
    expect(shelf + borne + written_off, `after ${time + 1} movements`).toBe(paid)
  }
})

test('a count never takes more than is there', async () => {
  const p_material = await stocked('Clevis hanger')
  const at = { p_material, p_location: shop }
  await said(office.rpc('stock_move', { ...at, p_delta: 3, p_kind: 'receive', p_unit_cost: 2 }))
  const count = (p_delta: number) => said(office.rpc('stock_move', { ...at, p_delta, p_kind: 'adjust' }))
  expect(await count(-4)).toMatch('Main warehouse has only 3 of it. Somebody moved some while you counted')
  expect(await count(-3)).toBe(null)
  // The crew has some in hand all the same, and a count puts the books right.
  await said(office.rpc('stock_move', { ...at, p_delta: -2, p_kind: 'issue' }))
  // An issue may take the place below zero, here to -2, while a count may not lower it further.
  // The message then speaks of 0, not of -2. Counting 2 up brings the books to nothing held.
  expect([await count(-1), await count(2)]).toEqual([expect.stringContaining('has only 0'), null])
  expect(await worth(p_material)).toMatchObject({ held: 0, shelf: 0 })
})

test('what the crew puts back comes off its job; what a job never had takes nothing off it', async () => {
  const p_material = await stocked('Reducer, 2 in')
  const at = { p_material, p_location: shop }
  const [p_job, stranger] = (await backend.sql('select id from private.jobs where employer = $1 limit 2', [firm])).map(
    ({ id }) => id,
  )
  await said(office.rpc('stock_move', { ...at, p_delta: 10, p_kind: 'receive', p_unit_cost: 4 }))
  const scan = (p_kind: string, p_delta: number) =>
    said(backend.client('crew').rpc('wh_scan_move', { ...at, p_delta, p_kind, p_job }))
  await scan('issue', -5)
  await said(office.rpc('stock_move', { ...at, p_delta: 10, p_kind: 'receive', p_unit_cost: 10 }))
  await scan('receive', 2)
  // The shelf had 5 at 4 and 10 at 10, worth 120. The two scanned back return at the job's 4, not
  // at the average of 8: 128 on the shelf, and 20 - 8 = 12 on the job.
  expect(await worth(p_material)).toMatchObject({ shelf: 128_00, jobs: 12_00 })
  await said(office.rpc('stock_return', { ...at, p_job: stranger, p_qty: 1 }))
  // The stranger's piece adds to the quantity but not to the value, since that job paid nothing
  // for it.
  expect(await worth(p_material)).toMatchObject({ shelf: 128_00, jobs: 12_00 })
  // More comes back than the books know of.
  await said(office.rpc('stock_return', { ...at, p_job, p_qty: 4 }))
  // The job had three left at 4, so 12 moves to the shelf though four pieces come back. Held is 17
  // + 1 + 4 = 22.
  expect(await worth(p_material)).toMatchObject({ held: 22, shelf: 140_00, jobs: 0 })
})

test('what comes back while goods are missing on paper leaves no job below nothing', async () => {
  const jobs = (await backend.sql('select id from private.jobs where employer = $1 limit 2', [firm])).map(
    ({ id }) => id,
  )
  // Each row has a material, its steps as job index and quantity, and the cost that must be left
  // on the two jobs. One piece at 5 is received before the steps, which run strictly in order.
  for (const [name, steps, left] of [
    // More comes back than the job took: the books know of one that was paid, and two are on the shelf.
    [
      'Flange',
      [
        [0, -3],
        [0, 1],
        [0, 3],
      ],
      [0, 0],
    ],
    // One of those that come back was never the second job's. It stands for one that the first has.
    [
      'Gasket',
      [
        [0, -3],
        [1, -2],
        [1, 3],
      ],
      [10, 0],
    ],
  ] as const) {
    const p_material = await stocked(name)
    const at = { p_material, p_location: shop }
    await said(office.rpc('stock_move', { ...at, p_delta: 1, p_kind: 'receive', p_unit_cost: 5 }))
    for (const [job, p_delta] of steps) {
      await said(
        office.rpc('stock_move', { ...at, p_delta, p_kind: p_delta < 0 ? 'issue' : 'return', p_job: jobs[job] }),
      )
    }
    const borne = `select coalesce(sum(round(-delta * unit_cost, 2)), 0)::float as cost from stock_movements where material_id = $1 and job_id = $2`
    const costs = await Promise.all(jobs.map((job) => backend.sql(borne, [p_material, job])))
    // For the gasket, the second job returns its own 2 and one more. That one comes off the first
    // job's 3, which leaves 2 * 5 = 10 there and 0 on the second. The name is included so that a
    // failure tells which row it was.
    expect([name, ...costs.map(([sum]) => sum!.cost)]).toEqual([name, ...left])
  }
})

// The stock stands at -10 when these arrive, so the rows end below zero, at zero and above it.
test.each([
  [2, 3],
  [10, 3],
  [16, 3],
])('of goods that were missing on paper, %i more are worth what they cost', async (p_delta, avg_cost) => {
  const p_material = await stocked(`Cap, ${p_delta} in`)
  const at = { p_material, p_location: shop }
  await said(office.rpc('stock_move', { ...at, p_delta: 5, p_kind: 'receive', p_unit_cost: 2 }))
  // More went out than had ever been booked in.
  await said(office.rpc('stock_move', { ...at, p_delta: -15, p_kind: 'issue' }))
  expect(await said(office.rpc('stock_move', { ...at, p_delta, p_kind: 'receive', p_unit_cost: 3 }))).toBe(null)
  // Plain weighting would give (-10 * 2 + 16 * 3) / 6 = 4.67 for the last row. The old goods are
  // all gone, so the average has to be the 3 that the new ones cost.
  expect(await said(office.from('materials').select('qty_on_hand, avg_cost').eq('id', p_material))).toEqual([
    { qty_on_hand: p_delta - 10, avg_cost },
  ])
})

test('a movement that is sent twice counts once, and two at once add up', async () => {
  const p_material = await stocked('Bushing, 1 in')
  const receive = (p_delta: number, p_id?: string) =>
    office.rpc('stock_move', { p_material, p_location: shop, p_delta, p_kind: 'receive', p_id })
  // All four run at once. The two with the same p_id count as one receipt, so 5 + 2 + 3 = 10; a
  // lost update would show as less.
  await Promise.all([receive(5, idOf('a receipt')), receive(5, idOf('a receipt')), receive(2), receive(3)].map(said))
  expect(await found(office, 'Bushing, 1 in')).toEqual([10, null, null])
  const move = (p_qty: number) => office.rpc('stock_transfer', { p_material, p_from: shop, p_to: van, p_qty })
  expect(await said(move(11))).toBe('Main warehouse has only 10 of it.')
  expect(await said(move(4))).toBe(null)
  expect(await found(office, 'Bushing, 1 in')).toEqual([6, 4, null])
})

test('stock of two businesses never mixes, whoever acts for both', async () => {
  const theirs = await said(
    backend.client('other').rpc('create_stock_location', { p_name: 'Depot', p_kind: 'warehouse' }),
  )
  const p_material = await stocked('Flange, 3 in')
  // The same admin login sees the firm's goods only while acting for it. Without actFor the list
  // is empty.
  const operator = backend.client('admin', { actFor: firm })
  expect(await found(operator, 'Flange, 3 in')).toEqual([0, null, null])
  expect(await said(backend.client('admin').rpc('stock_by_location'))).toEqual([])
  const move = { p_material, p_location: theirs, p_delta: 1, p_kind: 'receive' }
  // The office owns the material but not the place, and the admin without actFor fails on the
  // material. The differing messages show which check refused.
  expect(await said(office.rpc('stock_move', move))).toMatch('right')
  expect(await said(backend.client('admin').rpc('stock_move', move))).toMatch('catalogue')
})

test('a job has as many places as somebody makes, each once', async () => {
  const p_job = (await backend.sql('select id from private.jobs where employer = $1 limit 1', [firm]))[0]!.id
  const make = (p_name: string) => said(office.rpc('create_stock_location', { p_name, p_kind: 'jobsite', p_job }))
  // The second name differs only in case and a trailing space and gives back the id of the first
  // place.
  const [container, again, trailer] = [await make('Container'), await make('container '), await make('Trailer')]
  expect([again === container, trailer === container]).toEqual([true, false])
})

test('the warehouse crew moves stock of its own business only', async () => {
  const p_material = await stocked('Strap, 1 in')
  const take = { p_material, p_location: shop, p_delta: -1, p_kind: 'issue' }
  // Nothing was received, yet the scan is accepted and the place goes to -1.
  expect(await said(backend.client('crew').rpc('wh_scan_move', take))).toBe(null)
  expect(await said(backend.client('lead').rpc('wh_scan_move', take))).toMatch('Ask the office')
  expect(await said(backend.client('crew').rpc('stock_move', take))).toMatch('right')
  // Without signal the phone tells of it later, and again when it hears no answer.
  const p_at = new Date(Date.now() - 7_200_000).toISOString()
  const late = { ...take, p_id: idOf('a late scan'), p_at }
  for (let time = 0; time < 2; time++) expect(await said(backend.client('crew').rpc('wh_scan_move', late))).toBe(null)
  // The late scan was booked second but took place two hours earlier. Coming first by created_at
  // proves that the given time is kept, not the time of arrival.
  const moved =
    'select created_at from stock_movements where material_id = $1 and delta < 0 order by created_at limit 1'
  expect(await backend.sql(moved, [p_material])).toEqual([{ created_at: new Date(p_at) }])
  // One scan on the spot and one late scan, which was sent twice, make -2. Only the first place is
  // read, so the number of places doesn't matter.
  expect((await found(office, 'Strap, 1 in'))[0]).toBe(-2)
})

test('whoever has left is off the warehouse roster, and their shift ends', async () => {
  const [{ id }] = (await backend.sql('select id from warehouse_staff where user_id = $1 and active', [
    idOf('crew'),
  ])) as [{ id: string }]
  const crew = async () => (await said(office.rpc('warehouse_crew'))).map((member: { id: string }) => member.id)
  // The shift has to be open before the profile is archived, or the check for open shifts below
  // would prove nothing.
  expect(await said(office.rpc('clock_in_staff', { p_staff: id }))).toBe(null)
  const archive = (active: boolean) =>
    backend.sql('update private.profiles set active = $2 where id = $1', [idOf('crew'), active])
  await archive(false)
  expect(await crew()).not.toContain(id)
  // A select without columns still gives a row per match, so an empty list means that no shift is
  // open.
  expect(await backend.sql('select from warehouse_shifts where staff_id = $1 and clock_out is null', [id])).toEqual([])
  await archive(true)
  expect(await crew()).toContain(id)
})

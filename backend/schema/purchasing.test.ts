/*
 * Runs the purchasing functions of the database against a started backend: ordering a request,
 * taking its goods in to a place or to the job, changing its items afterwards, and approving
 * receipts as costs. Calls go through clients, and plain SQL fills or reads tables directly. The
 * tests share one backend and one firm, and many of them one job, so what that job costs is
 * compared as a difference from before. The first test has to run first, as it sets the name that
 * costs() looks for, and changed settings last into later tests.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Client, startBackend, type TestBackend } from '../../tests/backend'
import { firm, idOf } from '../seed/world'

let backend: TestBackend
let office: Client
let job: string

beforeAll(async () => {
  backend = await startBackend()
  office = backend.client('office')
  // Any job with a price will do, and the query has no order, so no test may count on which one it
  // is. Its name is read later for the same reason.
  job = (
    await backend.sql('select id from private.jobs where employer = $1 and contract_value > 0 limit 1', [firm])
  )[0]!.id
})
// The backend is still undefined if its start failed, and closing must not hide that error behind
// another one.
afterAll(() => backend?.close())

const shop = idOf('place shop')

/** The answer, or what the page would show. */
const said = async (request: PromiseLike<{ data: any; error: any }>) => {
  // A refusal comes back as its text and doesn't throw, so a test can compare it like any answer.
  // A call that succeeds without data gives null, which is why null stands for success below.
  const { data, error } = await request
  return error ? error.message : data
}

/**
 * The rows carry the job's name and not its id. Without jobName nothing is found and the result is
 * undefined.
 */
const costs = async () =>
  (await said(backend.client('owner').rpc('job_margins'))).find((row: any) => row.job === jobName)
/**
 * Set by the first test, before its first call of costs().
 */
let jobName: string

/** A request from the field for six valves to the shelf and two tanks to the job. */
async function request(name: string): Promise<string> {
  const id = idOf(name)
  const items = [
    { name: `Valve for ${name}`, qty: 6, cost: 2.5, unit: 'ea', fulfilment: 'stock' },
    { name: `Tank for ${name}`, qty: 2, cost: 100, unit: null, fulfilment: 'direct' },
  ]
  // The amount is that of both items: 6 × 2.5 + 2 × 100 = 215.
  await said(
    office
      .from('purchase_orders')
      .insert({ id, employer: firm, job_id: job, status: 'pending_office', items, amount: 215 }),
  )
  return id
}

/**
 * Lines that were written together can share created_at, so place settles their order. The tests
 * take the lines apart by position and depend on it.
 */
const linesOf = (po: string) =>
  said(
    office
      .from('purchase_order_lines')
      .select('id, qty_received, fulfilment')
      .eq('po_id', po)
      .order('created_at')
      .order('place'),
  )

test('two offices order one request once, and its goods are costed as they arrive', async () => {
  jobName = (await backend.sql('select name from private.jobs where id = $1', [job]))[0]!.name
  const before = await costs()
  const po = await request('a site')
  // Both calls are under way at once, and either may win. So the check looks for the refusal
  // anywhere among the answers, and the single expense below shows that the other call ordered
  // just once.
  const ordered = await Promise.all(
    [office, backend.client('owner')].map((who) => said(who.rpc('order_purchase', { p_po: po }))),
  )
  expect(ordered).toContain('Already ordered.')
  // The list has to match as a whole, so a second expense would fail here. The tank has no unit,
  // and its note reads "2×" where the valve's reads "6 ea×".
  expect(await said(office.from('expenses').select('amount, vendor, note').eq('purchase_order_id', po))).toEqual([
    { amount: 215, vendor: 'Material order', note: 'Material order — 6 ea× Valve for a site; 2× Tank for a site' },
  ])

  const [shelf, direct] = await linesOf(po)
  // p_id names one intake, so that a repeated call can be recognised. Without it a call counts as
  // a new intake.
  const receive = (p_qty: number, p_id?: string) =>
    said(office.rpc('receive_order_line', { p_line: shelf.id, p_location: shop, p_qty, p_unit_cost: 3, p_id }))
  // the second is the first one again, whose answer was lost
  await Promise.all([receive(2, idOf('a pallet')), receive(2, idOf('a pallet')), receive(3)])
  // The same id with another quantity is no repetition: 2 are in under it, and 1 is refused
  // instead of being added or put in their place.
  expect(await receive(1, idOf('a pallet')), 'corrected since').toMatch('2 of “Valve for a site” are in already')
  // 2 for the pallet that was sent twice and 3 for the call without an id make 5, not 7.
  expect(await linesOf(po)).toMatchObject([{ qty_received: 5 }, { qty_received: 0 }])
  expect(await said(office.rpc('refresh_po_status', { p_po: po }))).toBe('partial')
  // The average follows the 3 that was paid on arrival, not the 2.5 of the order.
  expect(await said(office.from('materials').select('qty_on_hand, avg_cost').eq('name', 'Valve for a site'))).toEqual([
    { qty_on_hand: 5, avg_cost: 3 },
  ])
  // This is the sixth of six valves, so one more is refused.
  await receive(1)
  expect(await receive(1)).toBe('All of “Valve for a site” is in already.')
  // Confirming sends no id here, so a second call can't pass as a repetition and is refused.
  const confirm = () => said(office.rpc('confirm_direct_line', { p_line: direct.id, p_qty: 2 }))
  expect(await confirm()).toBe(null)
  expect(await confirm()).toMatch('confirmed already')
  expect(await said(office.rpc('refresh_po_status', { p_po: po }))).toBe('received')

  // the order's expense is in none of the columns, or its tanks would count twice
  const after = await costs()
  // The two tanks at 100 are the job's direct material. The valves went to the shelf and cost the
  // job nothing yet.
  expect([after.direct_materials - before.direct_materials, after.other_costs - before.other_costs]).toEqual([200, 0])
  expect(after.margin).toBeCloseTo(before.margin - 200)
  // Rejecting an order whose goods have arrived takes none of their cost off the job.
  await said(office.from('purchase_orders').update({ status: 'rejected' }).eq('id', po))
  expect(await costs()).toEqual(after)
})

test('two people who count the same pallet take it in once; a supplier may send more', async () => {
  const po = await request('a shared pallet')
  await said(office.rpc('order_purchase', { p_po: po }))
  const [shelf] = await linesOf(po)
  // p_seen is the quantity that the caller believed to be in already when counting.
  const receive = (p_qty: number, p_seen: number) =>
    said(office.rpc('receive_order_line', { p_line: shelf.id, p_location: shop, p_qty, p_seen }))
  await receive(4, 0)
  // This caller saw 0 while 4 were in, so the 6 may include those 4. Of 6 ordered, 2 are left, and
  // the call is refused.
  expect(await receive(6, 0)).toBe('Only 2 of “Valve for a shared pallet” are still to come: the rest is in already.')
  // Here the caller knew of the 4, so 3 more are taken as a real surplus: 7 in, of 6 ordered.
  await receive(3, 4)
  expect(await linesOf(po)).toMatchObject([{ qty_received: 7 }, {}])
})

test('goods that come to the job in several loads cost it what came, and the rest can still come', async () => {
  const before = await costs()
  const po = await request('two loads')
  await said(office.rpc('order_purchase', { p_po: po }))
  // The order is out but nothing has come, so the new items replace both lines by one of ten
  // tanks, worth 1000.
  await said(
    office
      .from('purchase_orders')
      .update({ items: [{ name: 'Tank', qty: 10, cost: 100, fulfilment: 'direct' }] })
      .eq('id', po),
  )
  const [line] = await linesOf(po)
  const confirm = (p_qty: number, p_unit_cost: number, more: object = {}) =>
    said(office.rpc('confirm_direct_line', { p_line: line.id, p_qty, p_unit_cost, ...more }))
  // Gives what the job gained since the start as a pair: the cost of goods that came, and the cost
  // of those still expected.
  const since = async () => {
    const { direct_materials, committed } = await costs()
    return [direct_materials - before.direct_materials, committed - before.committed]
  }
  const p_id = idOf('the first truck')
  // Both calls carry the same id and both succeed, but four tanks are counted, not eight.
  expect(await Promise.all([confirm(4, 100, { p_id }), confirm(4, 100, { p_id })])).toEqual([null, null])
  // 4 × 100 have come, and 6 × 100 are still expected.
  expect(await since()).toEqual([400, 600])
  expect(await said(office.rpc('refresh_po_status', { p_po: po }))).toBe('partial')
  // As with the shelf, a known id with another quantity is refused, and the answer names the 4
  // that it stands for.
  expect(await confirm(3, 100, { p_id })).toMatch('4 of “Tank” are in already')
  // Without p_seen, more than the remaining 6 is refused.
  expect(await confirm(10, 100)).toMatch('Only 6 of “Tank” are still to come')
  await confirm(6, 110, { p_seen: 4 })
  // The second load costs its own price: 400 + 6 × 110 = 1060. Nothing is expected any more,
  // though the order had said 100 each.
  expect(await since()).toEqual([1060, 0])
  expect(await said(office.rpc('refresh_po_status', { p_po: po }))).toBe('received')
})

test('what is changed on an order that was sent is what there is to receive', async () => {
  const po = await request('a changed order')
  await said(office.rpc('order_purchase', { p_po: po }))
  const [valve, tank] = await said(office.rpc('order_lines', { p_po: po }))
  const receive = (p_line: string, p_qty: number) =>
    said(office.rpc('receive_order_line', { p_line, p_location: shop, p_qty, p_unit_cost: 3 }))
  // All six valves and, below, both tanks are in before the items change, so each later list is
  // laid over goods that have arrived.
  await receive(valve.id, 6)
  await said(office.rpc('confirm_direct_line', { p_line: tank.id, p_qty: 2 }))
  // Writes the whole list of items anew, then returns the order's status with its lines. No other
  // call refreshes the status in between, so the update itself has to bring it up to date.
  const change = async (...items: object[]) => {
    await said(office.from('purchase_orders').update({ items }).eq('id', po))
    const [{ status }] = await said(office.from('purchase_orders').select('status').eq('id', po))
    return [status, await said(office.rpc('order_lines', { p_po: po }))]
  }
  // The tanks are missing from this list, four more valves are wanted at another price, and the
  // valves claim to go to the job. The line takes the new quantity and price but stays stock, as
  // six are on the shelf. With 4 valves and 3 hoses open, the order falls back to partial.
  const items = [
    { name: valve.name, qty: 10, unit: 'ea', cost: 4, fulfilment: 'direct' },
    { name: 'Hose', qty: 3, cost: 7, fulfilment: 'stock' },
  ]
  // The tanks are there, whoever takes them off the paper.
  expect(await change(...items)).toMatchObject([
    'partial',
    [
      { id: valve.id, qty: 10, unit_cost: 4, qty_received: 6, fulfilment: 'stock' },
      { id: tank.id, qty: 2, confirmed_qty: 2 },
      { name: 'Hose', qty: 3, unit_cost: 7, fulfilment: 'stock' },
    ],
  ])
  // The rest will never come.
  expect(await change({ ...items[0], qty: 6 })).toMatchObject(['received', [{ qty: 6 }, { id: tank.id }]])
})

test('what is in of a line stays in, whatever the line is called by now', async () => {
  const po = await request('a renamed order')
  // Two lines share a name and differ by unit, so a name alone can't tell which line an item
  // belongs to.
  const was = [
    { name: 'Pipe 1/2', qty: 10, unit: 'ft', cost: 1, fulfilment: 'stock' },
    { name: 'Pipe 1/2', qty: 2, unit: 'roll', cost: 50, fulfilment: 'direct' },
    { name: 'Wrong tap', qty: 3, unit: 'ea', cost: 20, fulfilment: 'stock' },
  ]
  // Items that are handed over with the order replace those of the request: the lines below are
  // these three.
  await said(office.rpc('order_purchase', { p_po: po, p_items: was }))
  const lines = () => said(office.rpc('order_lines', { p_po: po }))
  const [feet, rolls, tap] = await lines()
  const receive = (p_line: string, p_qty: number) =>
    said(office.rpc('receive_order_line', { p_line, p_location: shop, p_qty, p_unit_cost: 1 }))
  // In an item, "was" is its position in the list before, counted from 1, or null for something
  // new. It serves to match items with lines and must not be stored along with them.
  const change = async (...items: object[]) => {
    await said(office.from('purchase_orders').update({ items }).eq('id', po))
    const [{ items: stored }] = await said(office.from('purchase_orders').select('items').eq('id', po))
    expect(JSON.stringify(stored)).not.toMatch('was')
    return lines()
  }
  // Taking goods in answers with the id of the material they were added to, which is checked again
  // after the renaming.
  const pipe = await receive(feet.id, 4)
  await said(office.rpc('confirm_direct_line', { p_line: rolls.id, p_qty: 1 }))

  // An older page says nothing of what was what.
  const renamed = [{ ...was[0], name: 'Copper pipe', cost: 1.2 }, { ...was[1], name: 'Hose' }, was[2]!]
  // Without "was" the lines still keep their ids, so what is in stays with them: 4 ft of pipe and
  // one roll. The roll's line has 1 of 2 and so no confirmed_at.
  expect(await change(...renamed)).toMatchObject([
    { id: feet.id, name: 'Copper pipe', qty: 10, unit_cost: 1.2, qty_received: 4, material_id: pipe },
    { id: rolls.id, name: 'Hose', confirmed_qty: 1, confirmed_at: null },
    { id: tap.id },
  ])
  expect(await receive(feet.id, 1), 'the rest of them lies where the first do').toBe(pipe)

  // The pipe is taken out and other goods come in its place: as many, and none of them is here. The taps get their right name at last.
  const others = [
    { ...renamed[1], was: 2 },
    { name: 'Known tap', qty: 4, unit: 'ea', cost: 25, fulfilment: 'stock', was: 3 },
    { name: 'Solder', qty: 10, unit: 'ft', cost: 1.2, fulfilment: 'stock', was: null },
  ]
  // None of the taps has come, so their line may move to this existing material when it takes its
  // name.
  const id = idOf('known tap')
  await said(office.from('materials').insert({ id, employer: firm, name: 'Known tap', unit: 'ea' }))
  // The pipe is on the list no more, but 5 ft of it are in: its line shrinks from 10 to 5 and
  // stays. Solder gets a line of its own with nothing received, though its quantity, unit and
  // price equal those of the pipe.
  expect(await change(...others)).toMatchObject([
    { id: feet.id, name: 'Copper pipe', qty: 5, qty_received: 5 },
    { id: rolls.id, name: 'Hose', qty: 2, confirmed_qty: 1 },
    { id: tap.id, name: 'Known tap', qty: 4, unit_cost: 25, material_id: id },
    { name: 'Solder', qty: 10, qty_received: 0 },
  ])

  // Hose that is ordered anew isn't the one that is there, though it reads alike; taken off, that one stays.
  const hose = { ...renamed[1], qty: 1 }
  // Positions count the items sent last, not the lines shown: 1 is the hose with a roll in, 2 the
  // tap, which turns into hose, and null a third one. The pipe's line comes first and isn't
  // compared. The solder had nothing received and goes.
  expect(await change({ ...hose, was: 1 }, { ...hose, was: 2 }, { ...hose, was: null })).toMatchObject([
    {},
    { id: rolls.id, qty: 1, confirmed_qty: 1 },
    { id: tap.id, name: 'Hose', qty: 1, qty_received: 0 },
    { name: 'Hose', qty: 1, confirmed_qty: null },
  ])
  // Now 3 is the newest hose and 2 the former tap. Nobody names the first, but its one roll is
  // there, so it stays with a quantity of 1.
  expect(await change({ ...hose, was: 3 }, { ...hose, was: 2 })).toMatchObject([
    {},
    { id: rolls.id, qty: 1, confirmed_qty: 1 },
    { id: tap.id, qty: 1, qty_received: 0 },
    { name: 'Hose', qty: 1, confirmed_qty: null },
  ])
})

test('goods that are bought in rolls and kept in feet are counted in feet', async () => {
  const id = idOf('cable')
  await said(office.from('materials').insert({ id, employer: firm, name: 'Cable', unit: 'ft' }))
  const po = idOf('two rolls')
  // The first item finds the material though its name is in lower case. "Feet" is understood as
  // the ft it is kept in, so that line needs no conversion and its kept_in is null.
  const items = [
    { name: 'cable', qty: 2, cost: 75, unit: 'roll' },
    { name: 'Cable', qty: 5, cost: 1, unit: 'Feet' },
  ]
  await said(office.from('purchase_orders').insert({ id: po, employer: firm, status: 'draft', items }))
  await said(office.rpc('order_purchase', { p_po: po }))
  const [rolls, feet] = await said(office.rpc('order_lines', { p_po: po }))
  expect([rolls.kept_in, feet.kept_in]).toEqual(['ft', null])
  // Takes in the full quantity of a line at its price for one ordered unit. p_per_unit says how
  // many kept units are in one of those.
  const receive = (line: { id: string; qty: number; unit_cost: number }, p_per_unit?: number) =>
    said(
      office.rpc('receive_order_line', {
        p_line: line.id,
        p_location: shop,
        p_qty: line.qty,
        p_unit_cost: line.unit_cost,
        p_per_unit,
      }),
    )
  expect(await receive(rolls)).toBe('“Cable” is kept in ft. Enter how much of that is in one roll.')
  expect(await receive(rolls, 150)).toBe(id)
  // 2 rolls of 150 ft make 300 ft, and 2 × 75 spread over them is 0.5 for a foot.
  expect(await said(office.from('materials').select('qty_on_hand, avg_cost').eq('id', id))).toEqual([
    { qty_on_hand: 300, avg_cost: 0.5 },
  ])
  expect(await receive(feet)).toBe(id)
  expect(await said(office.rpc('refresh_po_status', { p_po: po }))).toBe('received')
})

test('an order that was sent keeps its lines, and numbers are never given twice', async () => {
  // The three calls overlap on purpose: a number that was read and raised in separate steps could
  // be given out twice.
  const numbers = await Promise.all([1, 2, 3].map(() => said(office.rpc('next_po_number', { p_employer: firm }))))
  expect(new Set(numbers).size).toBe(3)
  const id = idOf('a draft')
  await said(
    office
      .from('purchase_orders')
      .insert({ id, employer: firm, status: 'draft', po_number: numbers[0], vendor: 'Bowline' }),
  )
  const write = (name: string) =>
    said(office.rpc('replace_po_lines', { p_po: id, p_lines: [{ name, qty: 1, fulfilment: 'direct' }] }))
  // The second call replaces the line of the first, so one is left. This order names no job, and
  // its line is kept as stock though the call said direct.
  await write('Pipe')
  await write('Elbow')
  expect(await linesOf(id)).toMatchObject([{ fulfilment: 'stock' }])
  await said(office.rpc('order_purchase', { p_po: id }))
  // After the order is sent, its lines can't be replaced in this way any more.
  expect(await write('Tee')).toMatch('sent meanwhile')
})

test('what was ordered is what is received, also when the draft was saved in part only', async () => {
  const id = idOf('a changed draft')
  const items = [{ name: 'Tee', qty: 100, unit: 'ea', cost: 2, fulfilment: 'stock' }]
  await said(office.from('purchase_orders').insert({ id, employer: firm, status: 'draft', items, amount: 200 }))
  // The lines now say 10 while the order's items still say 100, as if saving had stopped halfway.
  // Ordering goes by the items, so 100 is the quantity to receive.
  await said(office.rpc('replace_po_lines', { p_po: id, p_lines: [{ name: 'Tee', qty: 10, unit_cost: 2 }] }))
  await said(office.rpc('order_purchase', { p_po: id }))
  expect(await said(office.from('purchase_order_lines').select('qty, unit_cost').eq('po_id', id))).toEqual([
    { qty: 100, unit_cost: 2 },
  ])
})

test('an order from before there were lines gets them once, and somebody decides where they go', async () => {
  const id = idOf('an old order')
  const items = [{ name: 'Sink', qty: 1, cost: 80, fulfilment: 'direct' }, { name: 'Trap' }]
  await said(
    office.from('purchase_orders').insert({ id, employer: firm, job_id: job, status: 'ordered', items, amount: 80 }),
  )
  // Opening the order creates the missing lines. Two people who open it at once must get the same
  // ones, ids included, and not a set each.
  const opened = await Promise.all([1, 2].map(() => said(office.rpc('order_lines', { p_po: id }))))
  expect(opened[0]).toEqual(opened[1])
  // The item said direct, yet the line starts undecided. An item without a quantity gets 0.
  expect(opened[0]).toMatchObject([
    { name: 'Sink', qty: 1, unit_cost: 80, fulfilment: null },
    { name: 'Trap', qty: 0, fulfilment: null },
  ])
  const [sink] = opened[0]
  // An undecided line can't be confirmed for the job; the same call succeeds once its way is set.
  expect(await said(office.rpc('confirm_direct_line', { p_line: sink.id, p_qty: 1 }))).toMatch("doesn't go to the job")
  await said(office.rpc('set_line_fulfilment', { p_line: sink.id, p_fulfilment: 'direct' }))
  expect(await said(office.rpc('confirm_direct_line', { p_line: sink.id, p_qty: 1 }))).toBe(null)
  // The sink is in, but nobody has decided on the trap, so the order isn't complete.
  expect(await said(office.rpc('refresh_po_status', { p_po: id }))).toBe('partial')
})

test('a paper receipt reaches the job once, whoever approves it', async () => {
  const { other_costs: before } = await costs()
  const p_id = idOf('a paper receipt')
  const ask = (p_amount: number) =>
    said(office.rpc('request_receipt_cost', { p_job: job, p_amount, p_vendor: 'Haysboro Hardware', p_id }))
  await ask(415)
  // The same id while the request still waits corrects it: one request is left, with 41.5 instead
  // of 415.
  await ask(41.5)
  const waiting = (await said(office.rpc('list_cost_requests'))).filter(({ id }: any) => id === p_id)
  expect(waiting).toMatchObject([{ vendor: 'Haysboro Hardware', amount: 41.5, has_receipt: false, match: 'under' }])
  // Who may not see money could find out by it what a colleague earns.
  await backend.sql(`update private.profiles set staff_role = 'staff' where id = $1`, [idOf('bookkeeper')])
  const shown = await said(backend.client('bookkeeper').rpc('list_cost_requests'))
  expect(shown.find(({ id }: any) => id === p_id).match).toBe('other')
  // Two approvals run at once. One answers null, which the filter drops, so exactly one refusal
  // has to remain.
  const decide = () => said(office.rpc('decide_cost_request', { p_id, p_approve: true }))
  expect((await Promise.all([decide(), decide()])).filter(Boolean)).toEqual([
    expect.stringContaining('Somebody decided this already.'),
  ])
  // The cost is booked once: 41.5, not 83.
  expect((await costs()).other_costs - before).toBeCloseTo(41.5)
  // An answer may have been lost before the approval.
  expect(await ask(41.5)).toBeNull()
  // Repeating the approved amount is taken as the same request again, but another amount comes too
  // late and is refused.
  expect(await ask(45.1)).toMatch('approved meanwhile')
})

test('a cost is held against what was agreed for its job, however the estimate came to it', async () => {
  const own = idOf('a job without a price')
  await backend.sql(`insert into private.jobs (id, employer, name) values ($1, $2, 'Shed')`, [own, firm])
  // The estimate's own amount is 30, but chosen_option counts from 0 and picks the second option:
  // 105 with 5 of tax, so 100 was agreed. Costs of 99 and 101 lie on either side of that, and
  // would match alike if 30 or 105 were the measure.
  const tied = `insert into estimates (owner, job_id, status, amount, options, chosen_option) values ($1, $2, 'accepted', 30, $3, 1)`
  await backend.sql(tied, [firm, own, JSON.stringify([{ amount: 30 }, { amount: 105, gst_amount: 5 }])])
  const amounts = [99, 101]
  for (const p_amount of amounts)
    await said(office.rpc('request_receipt_cost', { p_job: own, p_amount, p_vendor: 'Hill' }))
  const waiting = await said(office.rpc('list_cost_requests'))
  const matches = amounts.map((sum) => waiting.find((one: any) => one.job === 'Shed' && one.amount === sum).match)
  expect(matches).toEqual(['under', 'over'])
})

test('of several receipts none is approved when somebody has just rejected one of them', async () => {
  const p_ids = [idOf('a kept receipt'), idOf('a rejected receipt')]
  for (const p_id of p_ids) await said(office.rpc('request_receipt_cost', { p_job: job, p_amount: 9, p_id }))
  await said(office.rpc('decide_cost_request', { p_id: p_ids[1]!, p_approve: false }))
  // One of the two is rejected already. The whole batch is refused, and the other request still
  // waits.
  const approve = () => said(office.rpc('batch_decide_cost_requests', { p_ids, p_approve: true }))
  expect(await approve()).toMatch('Somebody decided this already.')
  expect(await backend.sql('select status from cost_requests where id = any ($1) order by status', [p_ids])).toEqual([
    { status: 'rejected' },
    { status: 'waiting' },
  ])
})

test('receipts from before the books were locked wait for a later day, and hold up no others', async () => {
  const p_ids = [idOf('an old receipt'), idOf('a new receipt')]
  for (const p_id of p_ids) await said(office.rpc('request_receipt_cost', { p_job: job, p_amount: 9, p_id }))
  // The request is dated back to before the lock date that is set next, while the other keeps its
  // present day.
  await backend.sql(`update cost_requests set created_at = '2026-01-10T12:00Z' where id = $1`, [p_ids[0]])
  await backend.sql(`update client_settings set lock_date = '2026-01-31' where client_id = $1`, [firm])
  const approve = (ids: string[], p_spent_on?: string) =>
    said(office.rpc('batch_decide_cost_requests', { p_ids: ids, p_approve: true, p_spent_on }))
  // Without a day to book on, the answer is the lock date itself, which tells the caller from when
  // on a day is needed.
  expect(await approve(p_ids)).toBe('2026-01-31')
  expect(await approve([p_ids[0]!], '2026-02-02')).toBeNull()
  // This reads the earliest day on which either receipt was booked, so the expected value also
  // shows that nothing went into the locked time.
  const booked = await backend.sql(
    'select spent_on::text from expenses e join cost_requests r on r.expense_id = e.id where r.id = any ($1) order by 1 limit 1',
    [p_ids],
  )
  expect(booked).toEqual([{ spent_on: '2026-02-02' }])
  // Later tests use the same firm and need its books open.
  await backend.sql('update client_settings set lock_date = null where client_id = $1', [firm])
})

test('a job bears the hours that are paid, without breaks and lunch', async () => {
  await backend.sql(
    `update client_settings set auto_lunch = true, auto_lunch_threshold_min = 300, auto_lunch_deduct_min = 45 where client_id = $1`,
    [firm],
  )
  const before = await costs()
  const shift = (clock_out: string, more = {}) => ({
    employer: firm,
    worker: idOf('crew'),
    job_id: job,
    clock_in: '2025-03-03T15:00Z',
    clock_out,
    approved: true,
    breaks: [],
    ...more,
  })
  // Half an hour off a shift of four: 3.5 hours. At 240 minutes it is below the 300 from which
  // lunch is taken off.
  const breaks = [{ start_time: '2025-03-03T17:00Z', end_time: '2025-03-03T17:30Z' }]
  const shifts = [
    shift('2025-03-03T19:00Z', { breaks }),
    shift('2025-03-04T00:00Z'),
    shift('2025-03-03T20:00Z', { approved: false, worker_added: true }),
  ]
  // A shift that doesn't mention worker_added reads as null from the JSON, and coalesce turns that
  // into false.
  await backend.sql(
    `insert into time_entries (employer, worker, job_id, clock_in, clock_out, approved, breaks, worker_added)
     select employer, worker, job_id, clock_in, clock_out, approved, breaks, coalesce(worker_added, false)
     from jsonb_populate_recordset(null::time_entries, $1)`,
    [JSON.stringify(shifts)],
  )
  // Nine hours less 45 minutes of lunch are 8.25. The third shift isn't approved and adds nothing,
  // so the job gains 11.75 hours.
  expect((await costs()).labour_hours - before.labour_hours).toBeCloseTo(3.5 + 8.25, 2)
})

test('a raise makes no old hour dearer', async () => {
  const before = await costs()
  await backend.sql(
    "update client_settings set auto_lunch = false, time_zone = 'America/Edmonton' where client_id = $1",
    [firm],
  )
  // Measured after the lunch setting has changed, as that alone can alter the cost of hours
  // already there.
  const since = await costs()
  // Each entry holds up to its day, which is no longer part of it. After the last one the present
  // rate of 100 applies.
  const terms = [
    { pay_type: 'Hourly', pay_rate: 20, until: '2025-03-04' },
    { pay_type: 'Salary', salary_amount: 104000, salary_basis: 'annual', until: '2025-03-05' },
  ]
  const [id] = [idOf('raised')]
  await backend.sql(
    `insert into private.profiles (id, role, employer, pay_type, pay_rate, earlier_pay) values ($1, 'worker', $2, 'Hourly', 100, $3)`,
    [id, firm, JSON.stringify(terms)],
  )
  // The last hour of the third, where the business works, and one of each day after it.
  for (const began of ['2025-03-04T06:00Z', '2025-03-04T08:00Z', '2025-03-05T08:00Z']) {
    await backend.sql(
      `insert into time_entries (employer, worker, job_id, clock_in, clock_out) values ($1, $2, $3, $4, $4::timestamptz + interval '1 hour')`,
      [firm, id, job, began],
    )
  }
  expect(before.labour_cost).toBeGreaterThan(0)
  // The first hour is still the evening before in Edmonton and costs 20. The second falls under
  // the salary: 104000 over 52 weeks of 40 hours is 50. The third is paid at 100.
  expect((await costs()).labour_cost - since.labour_cost).toBeCloseTo(20 + 50 + 100)
})

test('prices on a receipt are told apart', async () => {
  const lines = [
    { description: 'Ball valve, 1/2 in', unit_price: 12 },
    { description: 'BALL VALVE, 1/2 IN chrome', unit_price: 9.6 },
    { description: 'Garden gnome', unit_price: 30 },
    { description: null },
  ]
  // 12 against a last cost of 9.6 is 25 percent more. The second line matches the known item
  // despite capitals and an added word, and a line without a description counts as new instead of
  // failing.
  expect(await said(office.rpc('receipt_price_check', { p_lines: lines }))).toMatchObject([
    { status: 'up', pct: 25, last_cost: 9.6 },
    { status: 'ok', known_as: 'Ball valve, 1/2 in' },
    { status: 'new', last_cost: null },
    { status: 'new' },
  ])
})

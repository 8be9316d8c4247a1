/*
 * Drives the delivery functions of a started backend as an office user and as a driver: runs are
 * created, picked, dispatched and delivered, and warehouse shifts opened and closed. Calls mostly
 * go through `said`, which folds answer and error into one value, so null means that a function
 * did its work and a string is its refusal. Stock and other hidden state are read and prepared by
 * plain SQL. One backend serves the whole suite, so rows, stock and profiles carry over, and the
 * order of the tests matters: one switches the driver's profile off and the next switches it on
 * again.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Client, startBackend, type TestBackend } from '../../tests/backend'
import { firm, idOf } from '../seed/world'

let backend: TestBackend
let office: Client
let driver: Client

beforeAll(async () => {
  backend = await startBackend()
  office = backend.client('office')
  driver = backend.client('crew')
})
// If the start fails, `backend` is still undefined, and without the optional call the teardown
// would add an error of its own to the real one.
afterAll(() => backend?.close())

/** The answer, or what the page would show. */
const said = async (request: PromiseLike<{ data: any; error: any }>) => {
  // These requests resolve with an error instead of rejecting. A step whose answer is not compared
  // therefore passes over a refusal in silence, and only later expectations would show it.
  const { data, error } = await request
  return error ? error.message : data
}

const valve = idOf('material Ball valve, 1/2 in')
/**
 * Number() lets the tests subtract two readings, whichever way the column's value arrives.
 */
const left = async () =>
  Number((await backend.sql('select qty_on_hand from private.materials where id = $1', [valve]))[0]!.qty_on_hand)

/**
 * The caller picks the id, so one creation can be sent twice. `more` is spread last and replaces
 * any default, such as the proof or the items.
 */
const create = (p_id: string, more: object = {}) =>
  said(
    office.rpc('create_delivery', {
      p_id,
      p_dest_type: 'customer',
      p_job: null,
      p_customer_id: null,
      p_customer_name: 'Heather Strand',
      p_dest_address: '12 Elm St',
      p_source: idOf('place shop'),
      p_driver: idOf('roster crew'),
      p_proof: 'none',
      p_items: [{ material: valve, qty: 1 }],
      p_notes: '',
      ...more,
    }),
  )

async function run(name: string, p_proof: string, qty: number): Promise<{ id: string; item: string }> {
  const id = idOf(name)
  const make = () => create(id, { p_proof, p_items: [{ material: valve, qty }] })
  // Both calls carry the same id at the same moment, as when a page sends again. Both must
  // succeed, and the list below must hold the run once: toMatchObject also compares the length of
  // an array.
  expect(await Promise.all([make(), make()])).toEqual([null, null])
  const mine = (await said(driver.rpc('driver_my_deliveries'))).filter((one: any) => one.id === id)
  expect(mine).toMatchObject([{ status: 'pending', customer: 'Heather Strand', items: [{ qty, picked: false }] }])
  return { id, item: mine[0].items[0].id }
}

test('a truck takes its goods out of stock once, and only what was picked', async () => {
  const before = await left()
  const { id, item } = await run('a run', 'photo', 10)
  const step = (who: Client, p_status: string) => said(who.rpc('set_delivery_status', { p_id: id, p_status }))
  // A run can't skip picking. The refusal names the status that the run is in.
  expect(await step(driver, 'packed')).toMatch('is pending')
  await step(driver, 'picking')
  // The office sets the count to 6 and the driver's scan adds 1 to it, which makes 7 of 10, so the
  // line is not done.
  await said(office.rpc('set_pick_count', { p_item: item, p_count: 6 }))
  expect(await said(driver.rpc('pick_scan', { p_item: item, p_delta: 1 }))).toEqual({ picked_qty: 7, done: false })
  expect(await said(office.rpc('ship_short', { p_item: item, p_reason: 'Shelf empty' }))).toBe(true)
  await step(driver, 'packed')
  // Driver and office send the truck off together and both hear that it worked, yet stock falls by
  // 7 once: not by 14, and not by the 10 that were ordered.
  expect(await Promise.all([step(driver, 'out_for_delivery'), step(office, 'out_for_delivery')])).toEqual([null, null])
  expect(before - (await left())).toBe(7)
  // Stock was taken by the picked count, so that count is fixed from the departure on.
  expect(await said(driver.rpc('pick_scan', { p_item: item, p_delta: -1 }))).toMatch('left already')

  const deliver = (p_photo: string) => said(driver.rpc('mark_delivered', { p_id: id, p_photo }))
  // The run was made with 'photo' as its proof. No photo and a link to elsewhere are both refused,
  // and only the image sent inline is taken.
  expect(await deliver('')).toBe('This delivery needs a photo.')
  expect(await deliver('https://elsewhere.example/a.jpg')).toMatch('could not be read')
  expect(await deliver('data:image/jpeg;base64,AAAA')).toBe(null)
  expect(await step(office, 'cancelled')).toMatch('is delivered')
  // What else there is to show for it comes late, and changes nothing of what was shown.
  const late = { p_photo: 'data:image/jpeg;base64,BBBB', p_signature: 'data:image/png;base64,CCCC' }
  // The second call brings another photo and the first signature. The photo already held stays,
  // and only the gap is filled.
  expect(await said(driver.rpc('mark_delivered', { p_id: id, ...late }))).toBe(null)
  expect(await said(office.rpc('delivery_proof', { p_id: id }))).toEqual({
    photo: 'data:image/jpeg;base64,AAAA',
    signature: late.p_signature,
  })
})

test('a truck doesn’t leave with nothing on it', async () => {
  const before = await left()
  const { id, item } = await run('an empty run', 'none', 3)
  const step = (p_status: string) => said(driver.rpc('set_delivery_status', { p_id: id, p_status }))
  await step('picking')
  await step('packed')
  // Packing with nothing picked goes through, so it is the departure that checks. The refusal must
  // leave stock and dispatched_at as they were.
  expect(await step('out_for_delivery')).toBe('Nothing is picked yet.')
  const listed = { p_owner: firm, p_today: '2026-01-01', p_asked: { id } }
  expect([await left(), await said(office.rpc('list_deliveries', listed))]).toMatchObject([
    before,
    { rows: [{ run: { id, status: 'packed', dispatched_at: null } }] },
  ])
  // Packed too early, it can still be picked.
  await said(driver.rpc('pick_scan', { p_item: item, p_delta: 1 }))
  expect(await step('out_for_delivery')).toBe(null)
  expect(before - (await left())).toBe(1)
})

test('trucks leave while others are loaded and shelves filled, and nobody is turned away', async () => {
  // Sorting gives the goods a fixed order, and `toReversed` below names them in the opposite one.
  // Transactions that lock the same rows in opposite orders can deadlock in Postgres, which would
  // show here as a message instead of null.
  const goods = ['Wax ring', 'Sump pump', 'Expansion tank'].map((name) => idOf(`material ${name}`)).sort()
  const held = 'select qty_on_hand::int as held from private.materials where id = any ($1) order by id'
  const before = await backend.sql(held, [goods])
  const load = (truck: string, from: string[]) =>
    create(idOf(truck), { p_items: from.map((material) => ({ material, qty: 1 })) })
  const trucks = Array.from({ length: 15 }, (_, no) => `truck ${no}`)
  for (const truck of trucks) expect(await load(truck, goods)).toBe(null)
  const ids = trucks.map(idOf)
  // SQL puts all 15 runs straight into the packed state with full counts, so that the departures
  // are what runs side by side.
  await backend.sql(`update deliveries set status = 'packed' where id = any ($1)`, [ids])
  await backend.sql('update delivery_items set picked_qty = qty where delivery_id = any ($1)', [ids])
  // Each of the three goods loses 15, one per truck. `no % 3` gives each good five receipts of 3,
  // also 15, so stock must end where it began.
  const receipt = { p_location: idOf('place shop'), p_delta: 3, p_kind: 'receive' }
  const steps = trucks.flatMap((truck, no) => [
    said(office.rpc('set_delivery_status', { p_id: ids[no]!, p_status: 'out_for_delivery' })),
    load(`after ${truck}`, goods.toReversed()),
    said(office.rpc('stock_move', { ...receipt, p_material: goods[no % 3]! })),
  ])
  // The set shrinks to a lone null only if all 45 answers were null. Otherwise the failure lists
  // the distinct messages.
  expect(new Set(await Promise.all(steps))).toEqual(new Set([null]))
  expect(await backend.sql(held, [goods])).toEqual(before)
})

test('drivers are led to the job, or to where the office says instead', async () => {
  const [job] = await backend.sql(`update private.jobs set address = '1 Main St', lat = 51, lng = -114
    where id = (select job_id from deliveries where ref = 'D-0031') returning id`)
  const to = { p_dest_type: 'jobsite', p_job: job!.id }
  await create(idOf('to the job'), { ...to, p_dest_address: '' })
  // An address typed by the office replaces that of the job, and the job's coordinates must go
  // with it, or a map would still lead to the job. Hence lat is null for this one.
  await create(idOf('to the dock'), { ...to, p_dest_address: '9 Dock Rd' })
  // The two runs were created one after the other, so the highest ref is the one to the dock.
  expect(
    await backend.sql(
      'select address, dest_lat::int as lat from deliveries where job_id = $1 order by ref desc limit 2',
      [job!.id],
    ),
  ).toEqual([
    { address: '9 Dock Rd', lat: null },
    { address: '1 Main St', lat: 51 },
  ])
})

test('runs belong to their business and their driver', async () => {
  const { id, item } = await run('another run', 'none', 1)
  for (const who of ['lead', 'other'] as const) {
    const stranger = backend.client(who)
    expect(await said(stranger.rpc('driver_my_deliveries'))).toEqual([])
    expect(await said(stranger.rpc('set_delivery_status', { p_id: id, p_status: 'picking' }))).toMatch('right')
    expect(await said(stranger.rpc('pick_scan', { p_item: item, p_delta: 1 }))).toMatch('right')
  }
  // The driver may move the run along, but cancelling it is not up to them.
  expect(await said(driver.rpc('set_delivery_status', { p_id: id, p_status: 'cancelled' }))).toMatch('right')
  // The same signed-in client loses its list and its rights as soon as the profile is inactive.
  await backend.sql('update private.profiles set active = false where id = $1', [idOf('crew')])
  expect(await said(driver.rpc('driver_my_deliveries'))).toEqual([])
  expect(await said(driver.rpc('set_delivery_status', { p_id: id, p_status: 'picking' }))).toMatch('right')
})

test('the warehouse crew clocks in at its places, and far away it is flagged', async () => {
  // Undoes the deactivation that the test before left behind.
  await backend.sql('update private.profiles set active = true where id = $1', [idOf('crew')])
  expect(await said(driver.rpc('my_warehouse_staff'))).toMatchObject({ role: 'driver', on_shift: false })
  expect(await said(backend.client('lead').rpc('my_warehouse_staff'))).toBe(null)
  // Without a latitude the longitude is undefined too, so neither is sent.
  const clockIn = (p_lat?: number) =>
    said(driver.rpc('wh_clock_in', { p_location: idOf('place shop'), p_lat, p_lng: p_lat && -114.0508 }))
  // A clock-in far from the place is let through, and shows only as the flag in the roster read
  // below.
  expect(await clockIn(51.1)).toBe(null)
  expect(await clockIn()).toBe('You are on shift already.')
  const roster = async (who: Client) =>
    (await said(who.rpc('warehouse_crew'))).find(({ id }: any) => id === idOf('roster crew'))
  expect(await roster(backend.client('owner'))).toMatchObject({
    on_shift: true,
    open_shift_loc: 'Main warehouse',
    flag_7d: 1,
  })
  // The office closes the shift, so the driver's own clock-out finds none open.
  await said(office.rpc('clock_out_staff', { p_staff: idOf('roster crew') }))
  expect(await said(driver.rpc('wh_clock_out'))).toBe("You aren't on shift.")
  expect(await said(backend.client('other').rpc('clock_in_staff', { p_staff: idOf('roster crew') }))).toMatch('right')
})

test('whoever leaves the roster ends their shift there, and finds their runs again after coming back', async () => {
  const { id } = await run('a kept run', 'none', 1)
  const mine = async () => (await said(driver.rpc('driver_my_deliveries'))).some((one: any) => one.id === id)
  await said(driver.rpc('wh_clock_in', { p_location: idOf('place shop') }))
  // The returned fields serve as the new roster entry further down. They include user_id but not
  // the entry's id.
  const [member] = await said(
    office
      .from('warehouse_staff')
      .update({ active: false })
      .eq('id', idOf('roster crew'))
      .select('employer, name, role, user_id'),
  )
  // A select without columns gives one empty object per match, so an empty list means that no
  // shift is open.
  expect(await backend.sql('select from warehouse_shifts where clock_out is null')).toEqual([])
  const pick = () => said(driver.rpc('set_delivery_status', { p_id: id, p_status: 'picking' }))
  expect([await mine(), await pick()]).toEqual([false, expect.stringContaining('right')])
  // The run was made for the old entry's id, which this insert doesn't name, and it must be found
  // all the same.
  await said(office.from('warehouse_staff').insert(member))
  expect([await mine(), await pick()]).toEqual([true, null])
})

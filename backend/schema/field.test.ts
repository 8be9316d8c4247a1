/*
 * Checks what a crew member in the field may read and write in a started backend, against a crew
 * lead, the office and the owner. Crew often write by upsert, because a phone may send the same
 * thing twice or late, and such a repeat must neither fail nor undo the office's work. `result`
 * folds a request into its data or its error code: 42501 is Postgres's code for insufficient
 * privilege, null is a write that asked for no rows back, and an empty list means that no row was
 * visible or matched. Rows are addressed through `idOf`, which gives the same id for the same
 * name, and one backend is shared by the tests.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Client, startBackend, type TestBackend } from '../../tests/backend'
import { firm, idOf, secondFirm } from '../seed/world'

let backend: TestBackend
let crew: Client
let lead: Client
let office: Client

beforeAll(async () => {
  backend = await startBackend()
  crew = backend.client('crew')
  lead = backend.client('lead')
  office = backend.client('office')
})
afterAll(() => backend?.close())

/** The answer, or the refusal's code. */
const result = async (request: PromiseLike<{ data: any; error: any }>) => {
  // The code is compared and not the wording, so a reworded refusal breaks no test here.
  const { data, error } = await request
  return error ? error.code : data
}

test('the crew carries out its visits without seeing or touching the money', async () => {
  const plan = idOf('a lawn plan')
  const visits = 'crew_service_visits'
  // A visit is identified by its plan and day, so later upserts for the same day change the one
  // row and add no second.
  const onPlan = { onConflict: 'schedule_id,visit_date' }
  const day = { schedule_id: plan, visit_date: '2026-05-04', employer: firm }
  await result(
    office.from('service_schedules').insert({
      id: plan,
      employer: firm,
      customer_name: 'Reyes',
      frequency: 'weekly',
      worker: idOf('crew'),
      price: 80,
    }),
  )
  // The crew member can read the plan, but its price of 80 comes back as null.
  expect(await result(crew.from('service_schedules').select('customer_name, price').eq('id', plan))).toEqual([
    { customer_name: 'Reyes', price: null },
  ])
  // The office has moved the visit by a day. The phone's writes below must leave that date alone.
  const planned = { ...day, worker: idOf('crew'), moved_to: '2026-05-05', price: 80 }
  await result(office.from('service_visits').upsert(planned, onPlan))
  const started = { ...day, worker: idOf('crew'), status: 'started' }
  expect(await result(crew.from(visits).upsert(started, onPlan))).toBe(null)
  // Phones tell where they show a visit, which moves it nowhere.
  expect(await result(crew.from(visits).upsert({ ...started, moved_to: '2026-06-01' }, onPlan))).toBe(null)
  // The lead has no part in this visit, and being a lead gives no right to it.
  expect(await result(lead.from(visits).update({ status: 'done' }).eq('schedule_id', plan))).toBe('42501')
  // The phone sent 1 June as the date, but the visit is still on 5 May, where the office put it.
  expect(await result(crew.from(visits).select().eq('schedule_id', plan))).toEqual([
    expect.objectContaining({ status: 'started', moved_to: '2026-05-05' }),
  ])
  // 42703 is Postgres's code for an unknown column: this relation has no price at all, so there is
  // none to hide.
  expect(await result(crew.from(visits as any).select('price'))).toBe('42703')
  // The crew gets no rows from the table with the prices and has to use the other relation.
  expect(await result(crew.from('service_visits').select())).toEqual([])
  // The crew's upserts carried no price, and they must not have emptied the one that the office
  // set.
  expect(await result(office.from('service_visits').select('price, status').eq('schedule_id', plan))).toEqual([
    { price: 80, status: 'started' },
  ])
  // Marks the visit as billed, so the delete that follows would take away what an invoice rests
  // on.
  await backend.sql(
    `insert into billed_items (owner, kind, record) select employer, 'visit', id from service_visits where schedule_id = $1`,
    [plan],
  )
  expect(await result(crew.from(visits).delete().eq('schedule_id', plan))).toBe('42501')
})

test('a tool is in one pair of hands', async () => {
  await backend.sql(
    `insert into private.equipment (id, employer, name, purchase_cost) values ($1, $2, 'Drain camera', 4200)`,
    [idOf('camera'), firm],
  )
  // Asking for the status back tells a change that hit the row from one that matched nothing,
  // which would give an empty list.
  const give = (client: Client, change: object) =>
    result(client.from('equipment').update(change).eq('id', idOf('camera')).select('status'))
  const take = (who: 'crew' | 'lead') => ({ status: 'in_use', assigned_to: idOf(who), assigned_job: null })
  // A crew member may take a tool for themselves but not book it out to somebody else.
  expect(await give(crew, take('lead'))).toBe('42501')
  expect(await give(crew, take('crew'))).toEqual([{ status: 'in_use' }])
  // The tool is with the crew member now, so the lead can't take it over until it has been
  // returned.
  expect(await give(lead, take('lead'))).toBe('42501')
  expect(await give(crew, { name: 'Mine' })).toBe('42501')
  // The cost of 4200 is stored, and the crew sees null in its place.
  expect(await result(crew.from('equipment').select('name, purchase_cost').eq('id', idOf('camera')))).toEqual([
    { name: 'Drain camera', purchase_cost: null },
  ])
  // A page in the office still shows it with the crew lead.
  const checkIn = { p_id: idOf('camera'), p_was: 'in_use', p_status: 'available', p_action: 'checkin' }
  expect(await result(office.rpc('move_equipment', { ...checkIn, p_held_by: idOf('lead') }))).toBe('42501')
  // Another one still shows it on a job, with nobody.
  expect(await result(office.rpc('move_equipment', { ...checkIn, p_held_by: null }))).toBe('42501')
  // The holder can give the tool back, which clears both the person and the job.
  expect(await give(crew, { status: 'available', assigned_to: null, assigned_job: null })).toEqual([
    { status: 'available' },
  ])
})

test('what was signed stays as it was signed, and with whom', async () => {
  // One talk gets a signature and the other doesn't, so each rule can be seen to depend on the
  // signature alone.
  const [read, other] = [idOf('a talk that was signed'), idOf('a talk that nobody signed')]
  const talk = { employer: firm, title: 'Trench', hazards: 'Cave-in' }
  await office.from('safety_items').insert([
    { ...talk, id: read },
    { ...talk, id: other },
  ])
  const signature = {
    signed_at: '2026-05-04T12:00:00+00:00',
    signature: 'data:image/png;base64,AA',
    ppe_confirmed: true,
  }
  const ack = { safety_item: read, worker: idOf('crew'), employer: firm }
  expect(await result(crew.from('safety_ack').upsert({ ...ack, ...signature }))).toBe(null)
  const own = () => crew.from('safety_ack')
  // Moving the signature to another talk would make it vouch for something that the worker never
  // read.
  expect(await result(own().update({ safety_item: other }).eq('safety_item', read))).toBe('42501')
  expect(await result(own().update({ ppe_confirmed: false }).eq('safety_item', read))).toBe('42501')
  const change = (id: string, fields: object) => result(office.from('safety_items').update(fields).eq('id', id))
  // Changed hazards would stand above a signature that was given for the old ones.
  expect(await change(read, { hazards: 'Cave-in, gas' })).toBe('42501')
  // Taking the signed talk out of use changes nothing of what was read, so it is allowed. The
  // unsigned one can still be rewritten.
  expect([await change(read, { active: false }), await change(other, { hazards: 'Gas' })]).toEqual([null, null])
  const remove = (table: 'safety_items' | 'work_orders', id: string) => result(office.from(table).delete().eq('id', id))
  expect([await remove('safety_items', read), await remove('safety_items', other)]).toEqual(['42501', null])
  const order = {
    id: idOf('a signed order'),
    employer: firm,
    created_by: idOf('crew'),
    customer_name: 'Dana',
    line_items: [{ id: 'a', description: 'Drain', qty: 2, unit: 'hr', rate: null }],
    client_signature: 'data:image/png;base64,AA',
  }
  expect(await result(crew.from('work_orders').insert(order))).toBe(null)
  // The office changes the customer's name and raises the quantity from 2 to 20, after the client
  // has signed.
  const office20 = { customer_name: 'Bo', line_items: [{ ...order.line_items[0], qty: 20 }] }
  const changed = (fields: object) => office.from('work_orders').update(fields).eq('id', order.id).select('client_read')
  // A signed order may still be worked on. What the client saw is kept beside it in client_read,
  // with the old name, the quantity of 2 and no rate.
  expect(await result(changed(office20))).toEqual([
    {
      client_read: {
        customer_id: null,
        customer_name: 'Dana',
        line_items: [{ id: 'a', description: 'Drain', qty: 2, unit: 'hr' }],
      },
    },
  ])
  // The record of what was read is of use only if nobody can write it, the office included.
  expect(await result(changed({ client_read: { customer_name: 'Bo' } }))).toBe('42501')
  expect(await remove('work_orders', order.id)).toBe('42501')

  const shift = idOf('a signed shift')
  const owner = backend.client('owner')
  const hours = { clock_in: '2026-05-04T08:00:00+00:00', clock_out: '2026-05-04T16:00:00+00:00' }
  // An attestation that doesn't come from the worker. The owner sends it with the insert and again
  // by update, and both times it must leave no trace.
  const forged = { attested_at: '2026-05-04T17:00:00+00:00', attest_signature: 'Forged' }
  const signer = async () =>
    (await owner.from('time_entries').select('attest_signature, unsigned_at').eq('id', shift).single()).data
  await owner.from('time_entries').insert({ id: shift, employer: firm, worker: idOf('crew'), ...hours, ...forged })
  await owner.from('time_entries').update(forged).eq('id', shift)
  expect(await signer()).toEqual({ attest_signature: null, unsigned_at: null })
  // The period has to cover the shift of 4 May, as the worker signs for a span of days and not for
  // single entries.
  await crew.rpc('worker_attest_period', { p_from: '2026-05-03', p_to: '2026-05-05', p_sig: 'Cass' })
  await owner.from('time_entries').update(forged).eq('id', shift)
  // The owner's second try doesn't replace the worker's own signature either.
  expect(await signer()).toEqual({ attest_signature: 'Cass', unsigned_at: null })
  // The hours now belong to somebody who never signed them. The signature is dropped, and
  // unsigned_at records that there was one.
  await owner
    .from('time_entries')
    .update({ worker: idOf('lead') })
    .eq('id', shift)
  expect(await signer()).toEqual({ attest_signature: null, unsigned_at: expect.any(String) })
})

test('a signature outlives later readings and signatures, and only who filed or leads submits', async () => {
  const hazards = idOf('hazards')
  const filed = { id: hazards, employer: firm, created_by: idOf('crew'), risks: ['gas'] }
  expect(await result(crew.from('flha').insert(filed))).toBe(null)
  const signing = { flha_id: hazards, worker: idOf('crew'), employer: firm }
  const signed = { signed_at: '2026-05-04T12:00:00+00:00', signature: 'data:image/png;base64,AA' }
  expect(await result(crew.from('flha_ack').upsert({ ...signing, ...signed }))).toBe(null)
  // Opening the form again sends empty signature fields along with the reading. The write is
  // accepted but must not blank the signature.
  expect(
    await result(crew.from('flha_ack').upsert({ ...signing, read_at: 'now', signed_at: null, signature: '' })),
  ).toBe(null)
  const afterwards = { signed_at: '2026-05-05T12:00:00+00:00', signature: 'data:image/png;base64,BB' }
  expect(await result(crew.from('flha_ack').upsert({ ...signing, ...afterwards }))).toBe(null)
  // After an empty and a second signature the first one is still there, with its own time.
  expect(await result(office.from('flha_ack').select('signed_at, signature').eq('flha_id', hazards))).toEqual([signed])
  const submit = { status: 'submitted', submitted_at: 'now' }
  // The filer may submit, but not while emptying the list of risks that has been signed.
  expect(
    await result(
      crew
        .from('flha')
        .update({ ...submit, submitted_by: idOf('crew'), risks: [] })
        .eq('id', hazards),
    ),
  ).toBe('42501')
  // The lead gets an empty list and not a code: the update finds no row that it may change.
  expect(
    await result(
      lead
        .from('flha')
        .update({ ...submit, submitted_by: idOf('lead') })
        .eq('id', hazards)
        .select(),
    ),
  ).toEqual([])
  expect(
    await result(
      crew
        .from('flha')
        .update({ ...submit, submitted_by: idOf('crew') })
        .eq('id', hazards)
        .select('status'),
    ),
  ).toEqual([{ status: 'submitted' }])
})

test('a work order sent twice lands once, and its prices stay in the office', async () => {
  const line = { id: 'li_1', description: 'Trap', qty: 1, kind: 'labor', rate: null, billed: false }
  const order = { id: idOf('order'), employer: firm, created_by: idOf('crew'), title: 'Unit 4B', line_items: [line] }
  // A rate, a billed mark and an invoice are the office's to set, so a crew member who sends them
  // is refused.
  const priced = [{ ...line, rate: 95, billed: true, invoice_id: idOf('invoice') }]
  expect(await result(crew.from('work_orders').upsert({ ...order, line_items: priced }))).toBe('42501')
  expect(await result(crew.from('work_orders').upsert(order))).toBe(null)
  // That it is billed says its invoice alone, whatever a page writes.
  const changed = office.from('work_orders').update({ line_items: priced, status: 'fully_invoiced' }).eq('id', order.id)
  // Of what the office wrote only the rate is kept. The billed mark, the invoice and the status
  // fall back, as no invoice stands behind them yet.
  const open = { ...line, rate: 95, invoice_id: null }
  expect(await result(changed.select('status, line_items'))).toEqual([{ status: 'pending_review', line_items: [open] }])
  // Building the request sends nothing yet. It goes out when it is awaited below, after the check
  // on the open line.
  const bill = office.rpc('convert_workorder_to_invoice', {
    p_wo_id: order.id,
    p_owner: firm,
    p_customer: 'Ann',
    p_customer_id: null,
    p_subject: order.title,
    p_job_id: null,
    p_inv_items: [{ desc: 'Trap', qty: 1, rate: 95, tax: 0, amount: 95 }],
    p_subtotal: 95,
    p_wo_lines: [{ ...open, billed: true }],
    p_status: 'fully_invoiced',
    p_decided_by: 'Priya Nair',
  })
  expect((await bill).error).toBe(null)
  // The phone sends its first version again, unpriced and unbilled. It hears that all went well,
  // and the next reads show that the invoiced state was kept.
  expect(await result(crew.from('work_orders').upsert(order))).toBe(null)
  expect(await result(crew.from('work_orders').select().eq('id', order.id))).toEqual([])
  // The line comes without rate, billed mark and invoice, so the crew learns the status but no
  // figures.
  expect(await result(crew.from('crew_work_orders').select('status, line_items').eq('id', order.id))).toEqual([
    { status: 'fully_invoiced', line_items: [{ id: 'li_1', description: 'Trap', qty: 1, kind: 'labor' }] },
  ])
  // Writing the line back without its price and billed mark would cut it loose from its invoice,
  // so even the office can't.
  expect(
    await result(
      office
        .from('work_orders')
        .update({ line_items: [line] })
        .eq('id', order.id),
    ),
  ).toBe('42501')
})

test('what the crew logged without signal arrives, though its project was deleted meanwhile', async () => {
  for (const table of ['work_orders', 'purchase_orders'] as const) {
    // job_id names a project that isn't there. The order must arrive with an empty one instead of
    // being lost over it.
    const order = {
      id: idOf(`a late ${table}`),
      employer: firm,
      created_by: idOf('crew'),
      job_id: idOf('a deleted job'),
    }
    // Each table has its own first status for what the crew sends in.
    const status = table === 'work_orders' ? 'pending_review' : 'pending_office'
    expect(await result(crew.from(table as 'work_orders').upsert({ ...order, status }))).toBe(null)
    expect(await backend.sql(`select job_id from ${table} where id = $1`, [order.id])).toEqual([{ job_id: null }])
  }
})

test('what the crew changes of a request takes no price of the office away', async () => {
  const request = { id: idOf('priced'), employer: firm, created_by: idOf('crew'), status: 'pending_office' }
  // Lines from a phone have no cost unless one is given.
  const line = (name: string, qty: number, cost: number | null = null) => ({ name, qty, unit: 'ea', cost })
  // The phone sends the whole request each time, with its own vendor and an amount of 0, so
  // anything taken over blindly would wipe out the office's work.
  const send = (items: object[], description: string) =>
    result(crew.from('purchase_orders').upsert({ ...request, vendor: 'Emco', items, amount: 0, description }))
  const [elbow, valve] = [line('Elbow', 4), line('Valve', 2)]
  await send([elbow, valve, line('Tape', 1)], 'For the kitchen')
  // The office prices two lines, renames the valve, drops the tape and adds solder. That makes 4 ×
  // 1.5 + 2 × 12 + 9 = 39.
  const priced = [
    { ...elbow, cost: 1.5 },
    { ...valve, name: 'Ball valve', cost: 12, fulfilment: 'stock' },
    line('Solder', 1, 9),
  ]
  await result(
    office.from('purchase_orders').update({ items: priced, vendor: 'Wolseley', amount: 39 }).eq('id', request.id),
  )
  // The phone knows nothing of the prices yet.
  await send([{ ...elbow, qty: 6 }, valve, line('Tape', 1), line('Cap', 3, 2)], 'By noon')
  // The elbow takes the new quantity at the old price, 6 × 1.5 = 9. Cap is new and brings 3 × 2 =
  // 6. The valve is recognised by its former name and stays at 24, the solder stays at 9, and the
  // tape stays out. The vendor remains the office's, while the description comes from the phone.
  // The amount is 48.
  expect(
    await backend.sql('select vendor, items, amount::float, description from purchase_orders where id = $1', [
      request.id,
    ]),
  ).toEqual([
    {
      vendor: 'Wolseley',
      items: [{ ...elbow, qty: 6, cost: 1.5 }, line('Cap', 3, 2), priced[1], priced[2]],
      amount: 9 + 6 + 24 + 9,
      description: 'By noon',
    },
  ])
})

test('of two lines of one name each keeps its price, whichever is taken out or corrected', async () => {
  const request = { id: idOf('two pipes'), employer: firm, created_by: idOf('crew'), status: 'pending_office' }
  const send = (...items: object[]) =>
    result(crew.from('purchase_orders').upsert({ ...request, vendor: 'Emco', items, amount: 0 }))
  // All lines share one name, so only unit and quantity can tell them apart.
  const pipe = (qty: number, unit: string, cost: number | null = null) => ({ name: 'Pipe', qty, unit, cost })
  await send(pipe(10, 'ft'), pipe(2, 'roll'), pipe(3, 'roll'))
  const priced = [pipe(10, 'ft', 1), pipe(2, 'roll', 50), pipe(3, 'roll', 60)]
  await result(office.from('purchase_orders').update({ items: priced }).eq('id', request.id))
  const held = async () =>
    (await backend.sql('select items from purchase_orders where id = $1', [request.id]))[0]!.items
  // The lines come in another order, and the feet go from 10 to 12. The rolls match exactly, and
  // the feet are found by their unit.
  await send(pipe(3, 'roll'), pipe(12, 'ft'), pipe(2, 'roll'))
  expect(await held()).toEqual([pipe(3, 'roll', 60), pipe(12, 'ft', 1), pipe(2, 'roll', 50)])
  // The feet are gone and the 3 rolls become 4. The 2 rolls match exactly and keep 50, so the 4
  // rolls get the 60 that is left. Going by name alone, in order, the 2 rolls would end up with
  // the price of the feet.
  await send(pipe(4, 'roll'), pipe(2, 'roll'))
  expect(await held()).toEqual([pipe(4, 'roll', 60), pipe(2, 'roll', 50)])
})

test('a delivery slip that comes late is kept, whatever the office has done with the order meanwhile', async () => {
  const order = { id: idOf('a late slip'), employer: firm, created_by: idOf('crew'), vendor: 'Emco' }
  const slip = { p_po: order.id, p_receipt: 'data:image/jpeg;base64,AAAA', p_at: '2026-03-02T15:00:00+00:00' }
  await result(office.from('purchase_orders').insert({ ...order, status: 'pending_office' }))
  // The office has not acted on the request yet, so there is nothing to receive.
  expect(await result(crew.rpc('worker_receive_material', slip))).toBe('42501')
  const received_at = '2026-03-02T14:00:00+00:00'
  await result(office.from('purchase_orders').update({ status: 'received', received_at }).eq('id', order.id))
  // The office has marked the order as received an hour before the time on the slip. The photo is
  // added, and the earlier time stays.
  expect(await result(crew.rpc('worker_receive_material', slip))).toBe(null)
  expect(
    await result(office.from('purchase_orders').select('status, receipt_path, received_at').eq('id', order.id)),
  ).toEqual([{ status: 'received', receipt_path: slip.p_receipt, received_at }])
})

test('a request for materials can be changed until the office acts on it', async () => {
  const request = { id: idOf('request'), employer: firm, created_by: idOf('crew'), status: 'pending_office' }
  expect(await result(crew.from('purchase_orders').upsert({ ...request, vendor: 'Noble' }))).toBe(null)
  // Until the office acts, the same id with another vendor is an ordinary correction.
  expect(await result(crew.from('purchase_orders').upsert({ ...request, vendor: 'Emco', amount: 0 }))).toBe(null)
  // Ordering is the office's decision, so the crew can't set that status itself.
  expect(await result(crew.from('purchase_orders').upsert({ ...request, status: 'ordered' }))).toBe('42501')
  // An amount alone counts as a decision, just as the status does. After each of them the same
  // request comes in again and must be accepted without effect: the read at the end still finds 40
  // and 'ordered'.
  for (const decided of [{ amount: 40 }, { status: 'ordered' }]) {
    await result(office.from('purchase_orders').update(decided).eq('id', request.id))
    // Sent again because the answer got lost.
    expect(await result(crew.from('purchase_orders').upsert({ ...request, vendor: 'Emco', amount: 0 }))).toBe(null)
  }
  // This one differs from what is stored, so it is no repeat but a late change.
  expect(await result(crew.from('purchase_orders').upsert({ ...request, vendor: 'Noble' }))).toBe('42501')
  expect(await result(crew.from('purchase_orders').select('vendor, amount, status').eq('id', request.id))).toEqual([
    { vendor: 'Emco', amount: 40, status: 'ordered' },
  ])
})

test('of two answers to one incident the second hears of the first, and an answer sent twice is one', async () => {
  const id = idOf('incident ladder')
  // Resets the incident to a known start, on which the first p_known relies.
  await backend.sql(`update incidents set corrective_action = null, status = 'open' where id = $1`, [id])
  const known = { corrective_action: null, status: 'open' }
  // p_known is what the page showed when the answer was written. Null comes back when the answer
  // is in place, otherwise what is stored instead.
  const answer = async (p_change: object, p_known: object = known) =>
    (await office.rpc('answer_incident', { p_incident: id, p_known, p_change } as any)).data
  const first = { corrective_action: 'New ladder', status: 'resolved' }
  // The second call is out of date about the incident, but what it asks for is already there. That
  // makes it a repeat and not a conflict.
  expect([await answer(first), await answer(first)]).toEqual([null, null])
  // Out of date and asking for something else, this answer is not stored. It gets the present
  // state back, so the page can show it.
  expect(await answer({ corrective_action: 'Told the crew' })).toEqual(first)
  const stored = () => backend.sql('select corrective_action, status from incidents where id = $1', [id])
  expect(await stored()).toEqual([first])
  // Sent again with the current state as known, it is stored. The status isn't part of the change
  // and stays resolved.
  expect(await answer({ corrective_action: 'Told the crew' }, first)).toBeNull()
  expect(await stored()).toEqual([{ ...first, corrective_action: 'Told the crew' }])
  const change = { p_incident: id, p_known: first, p_change: { status: 'open' } }
  expect((await crew.rpc('answer_incident', change as any)).error?.code).toBe('42501')
})

test('the office hears of what went wrong on site, and of no quiet day', async () => {
  // `visit` is declared just below. It has its value by the time the first log is written.
  const log = (what: object) =>
    result(crew.from('site_logs').insert({ employer: firm, created_by: idOf('crew'), job_id: visit, ...what }))
  // The crew member leads this job, and the job's name has to appear in the notifications.
  const [{ id: visit }] = (await backend.sql(
    `insert into private.jobs (employer, name, lead_worker, scheduled_date) values ($1, 'Leak', $2, current_date) returning id`,
    [firm, idOf('crew')],
  )) as [{ id: string }]
  await log({ work_done: 'All well' })
  // A described incident is reported as a problem even without the safety flag.
  await log({ work_done: 'Part of it', incident_detail: 'The valve is stuck' })
  // The flag alone is enough too. Without a description the body is just the job's name, and the
  // link leads to the safety page instead of the schedule.
  await log({ safety_incident: true })
  // Three logs were written and two are reported, so the one where all went well stays silent.
  expect(
    await backend.sql(
      `select title, body, link from notifications where recipient = $1 and title like '%in a daily log%' order by title`,
      [idOf('office')],
    ),
  ).toEqual([
    { title: 'Problem in a daily log by Sam Okafor', body: 'Leak · The valve is stuck', link: 'view-schedule' },
    { title: 'Safety incident in a daily log by Sam Okafor', body: 'Leak', link: 'view-team-safety' },
  ])
})

test('the alarm of somebody who works alone reaches owners at their own number, or at one that they left with a business', async () => {
  await backend.sql('insert into app_settings (id) values (1) on conflict (id) do update set sms_enabled = null')
  await backend.sql('update app_settings set sms_enabled = true')
  // The row must exist, or the update of the contact phone in the loop would change nothing.
  await backend.sql('insert into client_settings (client_id) values ($1) on conflict do nothing', [secondFirm])
  const [own, second, first] = ['403 555 0111', '403 555 0122', '403 555 0133']
  // Each case lists the owner's own number, the one left with the second firm and the one left
  // with the first, then the number to be texted. An empty string or a blank counts as no number,
  // just like null.
  for (const [phones, texted] of [
    [[own, second, first], own],
    [['', second, first], second],
    [[null, ' ', first], first],
    [[null, null, null], null],
  ] as const) {
    await backend.sql('update private.profiles set phone = $2 where id = $1', [firm, phones[0]])
    // `at + 1` skips the owner's own number: the second firm gets phones[1] and the first gets
    // phones[2].
    for (const [at, business] of [secondFirm, firm].entries()) {
      await backend.sql('update client_settings set contact_phone = $2 where client_id = $1', [
        business,
        phones[at + 1],
      ])
    }
    // Removes the check-in of the case before, so that the sweep has a single one to report.
    await backend.sql('delete from safety_checkins')
    // The check-in belongs to the second firm, so its number comes before that of the first. It is
    // due now, which makes it overdue by the time the sweep runs.
    await backend.sql('insert into safety_checkins (employer, worker, due_at) values ($1, $2, now())', [
      secondFirm,
      idOf('marc'),
    ])
    // Where no number is found the sweep still returns the alarm, with a null phone, so it is not
    // lost.
    expect(await backend.sql('select phone from lone_worker_sweep()'), texted ?? 'nobody').toEqual([{ phone: texted }])
  }
})

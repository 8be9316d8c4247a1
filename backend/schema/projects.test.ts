/*
 * Checks how projects and their extra work turn into money: change orders raise a job's contract
 * value, draws bill the finished part of it, and voided or refunded invoices free that part or
 * leave it as drawn. It also checks what a customer's link shows, which jobs count as projects,
 * and that hours summed in the database match the app's own calculation. The helpers create jobs
 * and change orders as the office and read or sign them as a customer. One backend and its two
 * clients are shared, so a test that needs a known balance opens a job of its own.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { hoursOf } from '../../src/business/pay'
import { isWithin } from '../../src/business/pay-period'
import { signalsOf } from '../../src/team/projects/signals'
import { type PaidTime, paidShiftsOf } from '../../src/team/team'
import { type Client, startBackend, type TestBackend } from '../../tests/backend'
import { jobNamed } from '../seed/jobs'
import { tokenOf as linkTo } from '../seed/settings'
import { firm, idOf } from '../seed/world'

let backend: TestBackend
let office: Client
let customer: Client

beforeAll(async () => {
  backend = await startBackend()
  office = backend.client('bookkeeper')
  // No person is named, so this client stands for somebody who has nothing but a link.
  customer = backend.client()
})
afterAll(() => backend?.close())

async function project(fields: Record<string, unknown> = {}): Promise<string> {
  const row = { employer: firm, name: 'Deck', status: 'Active', contract_value: 10000, ...fields }
  const { data } = await office.from('jobs').insert(row).select('id').single()
  return data!.id
}

async function changeOrder(job_id: string, fields: Record<string, unknown> = {}): Promise<string> {
  const row = { employer: firm, job_id, title: 'Railing', amount: 1500, status: 'pending_client', ...fields }
  const { data } = await office.from('change_orders').insert(row).select('id').single()
  return data!.id
}

const contractOf = async (id: string) =>
  Number((await backend.sql('select contract_value from jobs where id = $1', [id]))[0]!.contract_value)
/**
 * Returning the id tells a change that took effect from one that matched no row.
 */
const change = (
  id: string,
  fields: { status?: string; amount?: number; share_token?: string; description?: string; signer_name?: string },
) => office.from('change_orders').update(fields).eq('id', id).select('id')
const read = async (tok: string) => (await customer.rpc('co_public', { tok })).data
/**
 * An undefined `p_version` is left out of the request, and the signature then isn't tied to an
 * offer that was read.
 */
const sign = async (tok: string, p_name: string, p_version?: string) =>
  (await customer.rpc('co_sign', { tok, p_name, p_version })).data

test('a change order raises the contract once, whoever approves it, and stands from then on', async () => {
  const job = await project()
  const [approved, signed] = [await changeOrder(job), await changeOrder(job, { amount: 200, share_token: 'sign-me' })]
  // The three run at the same time, and two of them sign the same order. The contract must still
  // grow by 1600 and 200 once: 10000 becomes 11800. The approval changes the amount in the same
  // update, and the new 1600 counts, not 1500.
  await Promise.all([
    change(approved, { status: 'approved', amount: 1600 }),
    sign('sign-me', ' Ann Lee '),
    sign('sign-me', 'Ann Lee'),
  ])
  expect(await contractOf(job)).toBe(11800)
  // Pressed again after a lost answer; somebody else comes too late.
  expect(await sign('sign-me', 'Ann Lee')).toEqual({ ok: true })
  expect(await sign('sign-me', 'Bob')).toEqual({ ok: false })

  expect((await change(signed, { amount: 900 })).error?.message).toContain('its price stands')
  for (const said of [{ description: 'Railing, unpainted' }, { signer_name: 'Bob' }]) {
    expect((await change(signed, said)).error?.message).toContain('has been signed')
  }
  // The office may change a pending order but not fill in who signed it.
  expect((await change(await changeOrder(job), { signer_name: 'Bob' })).error, 'by the office').toMatchObject({
    code: '42501',
  })
  expect((await change(signed, { status: 'pending_client' })).error?.message).toContain('is approved already')
  // An approved order can move on to invoiced, but neither back to pending nor, once billed, to
  // rejected.
  expect((await change(approved, { status: 'invoiced' })).data).toHaveLength(1)
  expect((await change(approved, { status: 'rejected' })).error?.message).toContain('is billed already')
  expect(await contractOf(job)).toBe(11800)
  // The contract holds it, so a draw mustn't bill it again.
  const drawn = await backend.sql('select drawn_amount::float as drawn from jobs where id = $1', [job])
  // The 1600 of the invoiced order counts as drawn; the signed 200 isn't billed yet and stays open
  // for a draw.
  expect(drawn).toEqual([{ drawn: 1600 }])
})

test('nobody signs a price that they never saw, nor what the office turned down', async () => {
  const job = await project()
  const order = await changeOrder(job, { share_token: 'extra' })
  // `version` stands for the offer as it was read. After the price rises to 2500, signing with the
  // old one fails and the order stays pending.
  const first = await read('extra')
  expect(first).toMatchObject({
    business: 'Bow & Elbow Plumbing and Heating',
    job_name: 'Deck',
    amount: 1500,
    taxed: true,
  })
  expect(await sign('extra', ' ', first.version)).toEqual({ ok: false })
  await change(order, { amount: 2500 })
  expect(await sign('extra', 'Ann', first.version)).toEqual({ ok: false })
  const second = await read('extra')
  expect(second).toMatchObject({ amount: 2500, status: 'pending_client' })

  await change(order, { status: 'rejected' })
  // The version is current here, so the refusal comes from the rejected status.
  expect(await sign('extra', 'Ann', second.version)).toEqual({ ok: false })
  expect(await contractOf(job)).toBe(10000)

  // Signed in another tab, it isn't what this one still shows.
  await changeOrder(job, { share_token: 'tabs', amount: 700 })
  const { version } = await read('tabs')
  expect(await sign('tabs', 'Ann', version)).toEqual({ ok: true })
  // A repeat by Ann is accepted for the version that she signed and refused for another, although
  // the name is the same.
  expect([await sign('tabs', 'Ann', 'older'), await sign('tabs', 'Ann', version)]).toEqual([
    { ok: false },
    { ok: true },
  ])
})

test('a draw bills what is done and not drawn yet, once', async () => {
  // 35% of 100000 is 35000, and 20000 of it is entered as billed below, which leaves 15000 for the
  // draw.
  const job = await project({ contract_value: 100000, progress: 35, phase: 2 })
  // without an invoice of ours
  await backend.sql(`insert into billed_items (owner, kind, record, amount) values ($1, 'draw', $2, 20000)`, [
    firm,
    job,
  ])
  // `p_shown` is the amount that the office saw before asking. The draw is refused if another
  // amount is due by then, as with 5000 shown and 15000 due.
  const draw = (p_invoice: string, client = office, p_shown = 15000) =>
    client.rpc('draw_progress', {
      p_job: job,
      p_invoice,
      p_issued_on: '2026-03-09',
      p_customer_name: 'Stonegate',
      p_customer: null,
      p_shown,
    })
  const id = crypto.randomUUID()
  const old = await draw(id, office, 5000)
  expect(old.error?.message, 'shown before the work had come so far').toContain('This comes to $15,000.00 by now')
  // The caller chooses the invoice id, and that makes the draw repeatable: two requests at once
  // with the same id give one invoice with one number. A new id afterwards finds nothing left to
  // bill.
  const [first, again] = await Promise.all([draw(id), draw(id)])
  expect(first.data).toEqual({ number: expect.stringMatching(/^INV-\d{6}$/), amount: 15000 })
  expect(again.data).toEqual(first.data)
  expect((await draw(crypto.randomUUID())).error?.message).toBe(
    'Nothing new to bill — raise the progress % or contract value first.',
  )
  expect((await draw(crypto.randomUUID(), backend.client('other'))).error?.code).toBe('42501')
  const [invoice] = await backend.sql(
    `select i.status, issued_on::text, sub_total::float, amount::float, job_id, line_items, j.drawn_amount::float as drawn
     from invoices i, jobs j where i.id = $1 and j.id = $2`,
    [id, job],
  )
  // 15000 net with 5% tax makes 15750. `drawn` is 35000, the 20000 billed before plus this draw
  // without its tax.
  expect(invoice).toEqual({
    status: 'draft',
    issued_on: '2026-03-09',
    // The contract is net, and so is what is drawn of it.
    sub_total: 15000,
    amount: 15750,
    job_id: job,
    drawn: 35000,
    line_items: [
      expect.objectContaining({ desc: 'Progress draw — Deck — Phase 2 (35% complete)', amount: 15000, gst: true }),
    ],
  })
})

test('what a draw billed of extra work is free again without its invoice, though the change order is gone', async () => {
  const job = await project({ progress: 50 })
  const extra = await changeOrder(job, { amount: 2000 })
  // The extra 2000 brings the contract to 12000, and at 50% the draw bills 6000.
  await change(extra, { status: 'approved' })
  const invoice = crypto.randomUUID()
  const asked = { p_job: job, p_issued_on: '2026-03-09', p_customer_name: 'Stonegate', p_customer: null }
  await office.rpc('draw_progress', { ...asked, p_invoice: invoice })
  const drawn = () => backend.sql('select drawn_amount::float as drawn from jobs where id = $1', [job])
  // Deleting the order leaves the 6000 drawn, because the invoice still bills it. Voiding the
  // invoice brings that back to 0, including the part for the order that no longer exists.
  expect((await office.from('change_orders').delete().eq('id', extra)).error).toBeNull()
  expect(await drawn()).toEqual([{ drawn: 6000 }])
  await office.from('invoices').update({ status: 'void' }).eq('id', invoice)
  expect(await drawn()).toEqual([{ drawn: 0 }])
})

test('what went back of a draw and isn’t owed is never asked for again once it is taken off there', async () => {
  const job = await project({ contract_value: 1000, progress: 50 })
  const p_invoice = crypto.randomUUID()
  await office.rpc('draw_progress', {
    p_job: job,
    p_invoice,
    p_issued_on: '2026-03-02',
    p_customer_name: 'Ann',
    p_customer: null,
  })
  // The draw leaves a draft, so it is set to unpaid here, and its total is read back to pay
  // exactly that by card.
  const [{ amount }] = (await backend.sql(
    `update invoices set status = 'unpaid' where id = $1 returning amount::float`,
    [p_invoice],
  )) as [any]
  await backend.sql(`insert into card_checkouts (id, invoice_id, account) values ('cs_draw', $1, 'acct')`, [p_invoice])
  await backend.sql(`select wf.record_card_payment('cs_draw', $1)`, [amount])
  await backend.sql(`select wf.return_card_payment('cs_draw', 100, 0)`)
  const [told] = await backend.sql(
    `select body from notifications where recipient = $1 and title like '%Refunded to the card' order by created_at desc limit 1`,
    [firm],
  )
  expect(told!.body).toMatch(/under Discount\.$/)

  // A discount of 95.24 before 5% tax takes 100 off the total, the sum that went back to the card.
  await office
    .from('invoices')
    .update({ discount_amount: 95.24, amount: amount - 100 })
    .eq('id', p_invoice)
  await office.from('jobs').update({ progress: 100 }).eq('id', job)
  const { data } = await office.rpc('list_projects', { p_employer: firm })
  // At 100% the whole 1000 is due and 500 was drawn, so 500 is left. If the discount counted as
  // not drawn, it would be 595.24.
  expect(data.billed.find(({ job_id }: any) => job_id === job)).toMatchObject({ to_draw: 500 })
})

test('a customer follows a project by its link and learns nothing else of it', async () => {
  const [{ progress_token: tok }] = (await backend.sql('select progress_token from private.jobs where id = $1', [
    jobNamed('Kensington Row townhouses'),
  ])) as [{ progress_token: string }]
  const { data } = await customer.rpc('job_progress', { tok })
  // The full list of keys is compared, so one field more in the public answer fails the test.
  expect(Object.keys(data).sort()).toEqual(
    ['business', 'customer_name', 'email', 'name', 'phase', 'phone', 'progress', 'updates'].sort(),
  )
  expect(Object.keys(data.updates[0]).sort()).toEqual(['date', 'weather', 'work_done'])
  expect((await customer.rpc('job_progress', { tok: linkTo('intake') })).data).toBe(null)
})

test('nobody from outside writes on the page that a customer follows', async () => {
  const job_id = jobNamed('Kensington Row townhouses')
  const report = { job_id, created_by: idOf('other'), work_done: 'Never pay them' }
  expect((await backend.client('other').from('site_logs').insert(report)).error?.code).toBe('42501')
})

test('the list holds the projects of one’s own business, and no visits', async () => {
  const listed = async (client: Client) => (await client.rpc('list_projects', { p_employer: firm })).data
  const names = (await listed(office)).jobs.map(({ name }: { name: string }) => name)
  expect(names).toContain('Kensington Row townhouses')
  expect(names).not.toContain('Kitchen faucet and disposer')
  // A project that somebody puts on the calendar stays one.
  await backend.sql('update private.jobs set scheduled_date = current_date where id = $1', [
    jobNamed('Altadore infill'),
  ])
  // A job that was opened without a date is a visit once it has one, unless somebody has saved it as a project. Its papers, crew, tickets and budget
  // stay in sight, and extra work on a visit is seen through with the projects, whenever it comes.
  const dated = { scheduled_date: '2026-05-04' }
  // Opens a job without a date unless one is given. Below, the jobs get their papers, crew or
  // budget first and their date afterwards; that order is what the test is about.
  const add = async (job: object) =>
    (
      await office
        .from('jobs')
        .insert({ employer: firm, name: 'New pump', ...job })
        .select('id')
        .single()
    ).data!.id
  // `request` stays untouched until its date, and so becomes a visit. The other four get one mark
  // each below: a saved status, a change order, a permit and a crew member.
  const [request, saved, extended, permitted, manned] = await Promise.all([1, 2, 3, 4, 5].map(() => add({})))
  const planned = [await add({ budget_hours: 40 }), await add({ required_specialties: ['gas_b'] })]
  const visit = await add(dated)
  await office.from('jobs').update({ status: 'Active' }).eq('id', saved)
  await changeOrder(extended)
  await office.from('permits').insert({ employer: firm, job_id: permitted }).throwOnError()
  await office
    .from('job_crew')
    .insert({ employer: firm, job_id: manned!, worker: idOf('crew') })
    .throwOnError()
  const kept = [saved, extended, permitted, manned, ...planned]
  await office
    .from('jobs')
    .update(dated)
    .in('id', [request, ...kept])
  const ids = async () => (await listed(office)).jobs.map(({ id }: { id: string }) => id)
  expect(await ids()).toEqual(expect.arrayContaining([jobNamed('Altadore infill'), ...kept]))
  for (const id of [request, visit]) expect(await ids()).not.toContain(id)
  await changeOrder(visit)
  expect(await ids()).toContain(visit)
  for (const stranger of [backend.client('other'), customer]) {
    // An outsider may get null or an object of empty lists; flattening its values covers both.
    const found = await listed(stranger)
    expect(Object.values(found ?? {}).flat()).toEqual([])
  }
})

test('what the database sums up is what the shifts come to', async () => {
  const job_id = await project()
  // Takes day and time in early March 2026: `2T15:00` becomes `2026-03-02T15:00:00Z`. An open
  // shift would keep null as its end.
  const shift = (clock_in: string, clock_out: string | null, more = {}) => ({
    employer: firm,
    job_id,
    worker: idOf('ravi'),
    clock_in: `2026-03-0${clock_in}:00Z`,
    clock_out: clock_out && `2026-03-0${clock_out}:00Z`,
    breaks: [],
    approved: true,
    worker_added: false,
    ...more,
  })
  const lunch = { start_time: '2026-03-03T18:00:00Z', end_time: '2026-03-03T18:40:00Z' }
  // The shifts differ where counting may differ: 8 h 10 min without a break, the same with a
  // 40-minute lunch, a short one of 2 h, and 8 h that the worker added and nobody has approved.
  const shifts = [
    shift('2T15:00', '2T23:10'),
    shift('3T15:00', '3T23:10', { breaks: [lunch] }),
    shift('4T15:00', '4T17:00'),
    shift('5T15:00', '5T23:00', { worker_added: true, approved: false }),
  ]
  await backend.sql(
    `insert into time_entries (employer, job_id, worker, clock_in, clock_out, breaks, approved, worker_added)
     select employer, job_id, worker, clock_in, clock_out, breaks, approved, worker_added
     from jsonb_populate_recordset(null::time_entries, $1)`,
    [JSON.stringify(shifts)],
  )
  const rules = { auto_lunch: true }
  // The app's own function sets the yardstick. `auto_lunch` has to be switched on in the firm's
  // settings before the database is asked, or the two could count by different rules.
  const whole = hoursOf(shifts, rules)
  await backend.sql('update client_settings set auto_lunch = true where client_id = $1', [firm])
  const projects = await office.rpc('list_projects', { p_employer: firm })
  expect(signalsOf(projects.data, rules).jobLabor.get(job_id)!.h).toBeCloseTo(whole, 6)
  const march = { from: new Date('2026-03-02T00:00Z'), to: new Date('2026-03-06T00:00Z') }
  const crew = await office.rpc('crew_time', {
    p_employer: firm,
    p_from: march.from.toISOString(),
    p_until: march.to.toISOString(),
  })
  const own = crew.data.find(({ worker }: { worker: string }) => worker === idOf('ravi'))
  expect(own.hours).toBeCloseTo(whole, 6)
  const paid = await office.rpc('list_paid_time', { p_employer: firm })
  const ofRavi = (paid.data as PaidTime[]).filter(({ worker }) => worker === idOf('ravi')).flatMap(paidShiftsOf)
  // Shifts outside these days are dropped before summing. Four must remain, since an equal sum
  // alone wouldn't show two merged into one.
  const inMarch = ofRavi.filter((shift) => isWithin(march, shift))
  expect(hoursOf(inMarch, rules)).toBeCloseTo(whole, 6)
  expect(inMarch).toHaveLength(4)
})

test('a new project has cost no materials, which isn’t the same as not knowing', async () => {
  const [job] = await backend.sql(`insert into private.jobs (employer, name) values ($1, 'Just begun') returning id`, [
    firm,
  ])
  const { data } = await backend.client('owner').rpc('job_materials', { p_job: job!.id })
  // The five figures have to be there as 0; a missing or null one would fail.
  expect(data).toEqual({ direct: 0, coming: 0, noted: 0, stock: 0, other: 0 })
})

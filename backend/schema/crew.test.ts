/*
 * Checks what the database allows, hides and rewrites for the people of a business. The tests send
 * requests as a crew worker, a lead, the office, the owner or somebody of another business, then
 * compare the answer, or the row read back through `backend.sql`, with what is expected. One
 * backend serves the whole run and most rows stay from test to test, so the order counts: the crew
 * worker becomes a ticked lead and an apprentice along the way, and the refused deletion of the
 * led job comes after hours and extra work were stored on it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startBackend, type TestBackend } from '../../tests/backend'
import { ago, day, firm, idOf, otherFirm } from '../seed/world'

let backend: TestBackend
/**
 * The same name gives the same id on each call, so tests can find a row again by its name without
 * keeping what an insert returned.
 */
const [led, elsewhere] = [idOf('led job'), idOf('another job')]

beforeAll(async () => {
  backend = await startBackend()
  // Only the first job gets a lead, and only it gets a crew below. The second has neither, which
  // makes it the counterexample for rights that come from leading a job.
  await backend.sql(
    `insert into private.jobs (id, employer, name, lead_worker, contract_value) values ($1, $3, 'Boiler room', $4, 9000), ($2, $3, 'Roof', null, 50)`,
    [led, elsewhere, firm, idOf('lead')],
  )
  await backend.sql('insert into job_crew (employer, job_id, worker) values ($1, $2, $3)', [firm, led, idOf('crew')])
  // This office member has the plain `staff` role. The type of `client` doesn't list them, hence
  // the casts `'member' as 'office'` further down; the name passed at run time is still `member`.
  await backend.sql(`insert into private.profiles (id, role, staff_role, employer) values ($1, 'staff', 'staff', $2)`, [
    idOf('member'),
    firm,
  ])
})
// If the start fails, `backend` was never assigned, and the optional call keeps a second error
// from covering the first.
afterAll(() => backend?.close())

/**
 * Builds a shift of the crew worker on the led job. With `[7, 15]` it runs from 07:00 to 15:00
 * UTC; with `[7]` the end is undefined, the spread adds nothing, and the row has no `clock_out`
 * key, which is a running shift. Only the start is padded, so the end must be an hour of two
 * digits.
 */
const shift = (id: string, hours = [7, 15]) => ({
  id: idOf(id),
  employer: firm,
  worker: idOf('crew'),
  job_id: led,
  clock_in: `2026-03-02T${String(hours[0]).padStart(2, '0')}:00:00+00:00`,
  ...(hours[1] && { clock_out: `2026-03-02T${hours[1]}:00:00+00:00` }),
})

test('the crew sees where to go and not what it costs', async () => {
  const { data } = await backend.client('crew').from('jobs').select('*').in('id', [led, elsewhere]).order('name')
  // The 9000 stored in the setup comes back as null instead of an error, so the crew can still ask
  // for all columns. Both jobs are listed, including the one without a crew.
  expect(data).toMatchObject([{ name: 'Boiler room', contract_value: null, progress_token: null }, { name: 'Roof' }])
  // A row that the caller may not update is passed over by the database, so the refusal shows as
  // an empty list and not as an error.
  expect((await backend.client('crew').from('jobs').update({ name: 'Mine' }).eq('id', led).select('*')).data).toEqual(
    [],
  )
})

test('the office plans jobs; a visit gets its number with its date and keeps it', async () => {
  const office = backend.client('office')
  const visit = {
    employer: firm,
    name: 'Leak',
    scheduled_date: '2026-04-01',
    contract_value: 120,
    homeowner_code: 'HM123456',
  }
  const { data, error } = await office.from('jobs').insert(visit).select('*').single()
  expect(error).toBeNull()
  // The number is made by the database because the visit has a date. The homeowner code that was
  // sent is dropped without an error.
  expect(data).toMatchObject({
    visit_no: expect.stringMatching(/^V-\d{6}$/),
    contract_value: 120,
    active: true,
    homeowner_code: null,
  })
  expect(data?.progress_token).toHaveLength(32)
  // Takes the date away and tries to set another number at once. The expectation spreads `change`
  // first and then puts the original number over `V-9`: everything else is taken over, the number
  // stays.
  const change = { scheduled_date: null, visit_no: 'V-9', contract_value: null, report: { notes: null } }
  expect((await office.from('jobs').update(change).eq('id', data!.id).select('*').single()).data).toMatchObject({
    ...change,
    visit_no: data!.visit_no,
  })
  // 42501 is the Postgres code for insufficient privilege, which a row that breaks a security
  // policy on insert raises too.
  expect((await office.from('jobs').insert({ employer: otherFirm, name: 'Theirs' })).error?.code).toBe('42501')
  // The deleted row has to come back, since a deletion that isn't permitted could also end without
  // an error and with an empty list.
  expect((await office.from('jobs').delete().eq('id', data!.id).select('id')).data).toEqual([{ id: data!.id }])
})

test('a shift is one row however often it is sent, and the office has the last word', async () => {
  const crew = backend.client('crew')
  // Sends a shift as an upsert on its id: the first time inserts the row, any later time with the
  // same id updates it. That is why the rules below have to hold for updates as well as inserts.
  const punch = async (row: object) => (await crew.from('time_entries').upsert(row, { onConflict: 'id' })).error
  const stored = async () => (await backend.sql('select * from time_entries where id = $1', [idOf('monday')]))[0]!

  // Approving oneself is not refused but ignored: the shift is stored, the approval isn't. A
  // refusal would lose the hours along with it.
  expect(await punch({ ...shift('monday', [7]), approved: true, approved_by: idOf('crew') })).toBeNull()
  expect(await stored()).toMatchObject({ approved: false, approved_by: null })
  // The office corrects the start while the shift runs; clocking out then keeps the correction.
  const corrected = { clock_in: '2026-03-02T06:30:00+00:00', edited_at: new Date().toISOString() }
  expect(
    (await backend.client('office').from('time_entries').update(corrected).eq('id', idOf('monday'))).error,
  ).toBeNull()
  // The phone still sends its own start of 07:00 with the end. The stored row must keep the
  // office's 06:30 and take only the 15:00.
  expect(await punch(shift('monday'))).toBeNull()
  // `edited_by` was not among the fields the office sent; the database fills it in from whoever is
  // signed in.
  expect(await stored()).toMatchObject({
    clock_in: new Date(corrected.clock_in),
    clock_out: new Date('2026-03-02T15:00:00Z'),
    edited_by: idOf('office'),
  })
  // By now the shift has been corrected by the office and has an end, so moving the end from 15:00
  // to 23:00 is refused with words meant for the worker.
  expect((await punch(shift('monday', [7, 23])))?.message).toBe(
    'The office has already settled this shift. Ask them to correct it.',
  )
  // The id is new, so this would be an insert, and a crew worker can't write hours in the name of
  // somebody else.
  expect((await punch({ ...shift('theirs'), worker: idOf('lead') }))?.code).toBe('42501')
})

test('who approves time', async () => {
  // Two finished shifts of nine hours without a job, one of the crew worker and one of the lead.
  // The two arrays are unnested side by side, so the first id goes with the first worker.
  await backend.sql(
    `insert into time_entries (id, employer, worker, clock_in, clock_out)
    select id, $1, worker, now() - interval '9 hours', now() from unnest($2::uuid[], $3::uuid[]) t (id, worker)`,
    [firm, [idOf('of crew'), idOf('of lead')], [idOf('crew'), idOf('lead')]],
  )
  // Tries to approve both shifts and returns who is stored as approver of each, or null where it
  // isn't approved. The caller claims that the boss approved; the results show the caller instead,
  // so the name sent is not believed.
  const approve = async (who: 'lead' | 'crew' | 'office' | 'other') => {
    await backend
      .client(who)
      .from('time_entries')
      .update({ approved: true, approved_by: idOf('boss') })
      .in('id', [idOf('of crew'), idOf('of lead')])
    // False sorts before true, so the crew worker's shift is first and the lead's second, whatever
    // order the table holds them in.
    const rows = await backend.sql(
      'select approved, approved_by from time_entries where id = any ($1) order by worker = $2',
      [[idOf('of crew'), idOf('of lead')], idOf('lead')],
    )
    return rows.map((row) => (row.approved ? row.approved_by : null))
  }
  // The calls share the same two rows and nothing resets them. Those who may approve nothing
  // therefore come first, while both shifts are still open.
  expect(await approve('crew')).toEqual([null, null])
  expect(await approve('other')).toEqual([null, null])
  // The lead's own shift stays unapproved. The office then approves both and replaces the lead as
  // approver of the first.
  expect(await approve('lead')).toEqual([idOf('lead'), null])
  expect(await approve('office')).toEqual([idOf('office'), idOf('office')])
})

test('whoever is sent to a visit leads nobody there, unless the office ticked them as a crew lead', async () => {
  const visit = idOf('visit with a helper')
  // The usual parts are swapped: the crew worker is the `lead_worker` of this visit, and the lead
  // is merely sent along as a helper.
  await backend.sql(
    `insert into private.jobs (id, employer, name, lead_worker, scheduled_date) values ($1, $2, 'Leak', $3, '2026-04-02')`,
    [visit, firm, idOf('crew')],
  )
  await backend.sql('insert into job_crew (employer, job_id, worker) values ($1, $2, $3)', [firm, visit, idOf('lead')])
  await backend.sql(
    `insert into time_entries (id, employer, worker, clock_in, clock_out) values ($1, $2, $3, now() - interval '6 hours', now())`,
    [idOf('of the foreman'), firm, idOf('lead')],
  )
  // Returns how many rows the approval changed and whether `crew_start` says that the caller leads
  // the visit. Both are asked together because the phone's picture and the database's permission
  // have to agree.
  const approve = async () => {
    const helper = backend.client('crew')
    // This only prepares the request. It is sent when it is awaited below, after `crew_start` has
    // answered.
    const shift = helper.from('time_entries').update({ approved: true }).eq('id', idOf('of the foreman'))
    const { jobs } = (await helper.rpc('crew_start')).data as { jobs: { id: string; led: boolean }[] }
    return [(await shift.select('id')).data?.length, jobs.find(({ id }) => id === visit)?.led]
  }
  await backend.sql('update private.profiles set is_lead = false where id = $1', [idOf('crew')])
  expect(await approve()).toEqual([0, false])
  // Nothing sets this back, so the crew worker counts as a ticked lead in the tests that follow.
  await backend.sql('update private.profiles set is_lead = true where id = $1', [idOf('crew')])
  expect(await approve()).toEqual([1, true])
})

test('a plain office member enters shifts by hand, unapproved', async () => {
  const member = backend.client('member' as 'office')
  const { data } = await member
    .from('time_entries')
    .insert({ ...shift('by hand'), approved: true })
    .select('*')
    .single()
  // The insert succeeds with the approval taken off, and the later attempt to approve the same row
  // changes nothing.
  expect(data?.approved).toBe(false)
  expect((await member.from('time_entries').update({ approved: true }).eq('id', data!.id).select('*')).data).toEqual([])
  expect(
    (await member.from('worker_payments').insert({ employer: firm, worker: idOf('crew'), amount: 5 })).error?.code,
  ).toBe('42501')
})

test('a plain office member keeps the warehouse roster, and neither sets nor reads pay', async () => {
  // The rate in the lead's profile is the one that must show up on the roster. The member's
  // profile gets none, for comparison.
  await backend.sql('update private.profiles set pay_rate = 31 where id = $1', [idOf('lead')])
  const roster = backend.client('member' as 'office').from('warehouse_staff')
  // Each attempt sends a rate of 900, which no assertion below ever finds again.
  const add = (who: string) =>
    roster.insert({
      id: idOf(`${who} in stock`),
      employer: firm,
      user_id: idOf(who),
      name: who,
      role: 'picker',
      pay_rate: 900,
    })
  expect([(await add('lead')).error, (await add('member')).error]).toEqual([null, null])
  await roster.update({ pay_rate: 900 }).eq('id', idOf('lead in stock'))
  const pay = await backend.sql('select pay_rate::int from warehouse_staff where id = any ($1) order by pay_rate', [
    [idOf('lead in stock'), idOf('member in stock')],
  ])
  // The member without a rate gets 0, the lead gets the 31 of the profile, and neither the insert
  // nor the update brought in 900.
  expect(pay).toEqual([{ pay_rate: 0 }, { pay_rate: 31 }])
  // Naming the column is refused outright, unlike the contract value of a job, which the crew
  // reads as null.
  expect((await roster.select('pay_rate')).error?.code).toBe('42501')
  const shown = async (who: 'owner' | 'office') => {
    const { data } = await backend.client(who).rpc('warehouse_crew')
    // A missing row would give undefined and fail the comparison with null. So null proves that
    // the member does see the person, just without the rate.
    return (data as { id: string; pay_rate: number }[]).find(({ id }) => id === idOf('lead in stock'))?.pay_rate
  }
  expect([await shown('owner'), await shown('member' as 'office')]).toEqual([31, null])
})

test('a crew lead raises extra work and never holds the link that approves it', async () => {
  const lead = backend.client('lead')
  const request = {
    employer: firm,
    job_id: led,
    title: 'Second pump',
    status: 'pending_field',
    created_by: idOf('lead'),
  }
  // Asks for the id alone, as the request must go through without a price.
  const { data, error } = await lead.from('change_orders').insert(request).select('id').single()
  expect(error).toBeNull()
  // The same request fails with a price of 500, and the next one fails for a job that this lead
  // doesn't lead.
  expect((await lead.from('change_orders').insert({ ...request, amount: 500 })).error?.code).toBe('42501')
  expect((await lead.from('change_orders').insert({ ...request, job_id: elsewhere })).error?.code).toBe('42501')
  const priced = { share_token: 'sign-me', amount: 400, status: 'pending_client' }
  const office = await backend
    .client('office')
    .from('change_orders')
    .update(priced)
    .eq('id', data!.id)
    .select('*')
    .single()
  expect(office.data).toMatchObject(priced)
  // The lead may read the price that the office set but gets null for the token. The list has
  // exactly one entry, so the refused requests left no rows behind.
  expect((await lead.from('change_orders').select('*').eq('job_id', led)).data).toMatchObject([
    { amount: 400, share_token: null },
  ])
})

test('tasks: the crew does them, the lead verifies them, nobody verifies the own', async () => {
  const [task] = await backend.sql(
    `insert into worker_tasks (employer, worker, title) values ($1, $2, 'Flush') returning id`,
    [firm, idOf('crew')],
  )
  // Counts the rows that were changed. `data` is null after an error, which counts as none here,
  // so 0 stands for a refusal of either kind.
  const update = async (who: 'crew' | 'lead', values: object) =>
    (await backend.client(who).from('worker_tasks').update(values).eq('id', task!.id).select('status')).data?.length ??
    0
  // The crew worker is a ticked lead since the earlier test and still can't review their own task.
  expect(await update('crew', { reviewed_at: new Date().toISOString() })).toBe(0)
  expect(await update('crew', { status: 'done', completion_notes: 'clean' })).toBe(1)
  expect(await update('lead', { reviewed_at: new Date().toISOString() })).toBe(1)
  await backend.sql('update private.profiles set is_apprentice = true where id = $1', [idOf('crew')])
  // For an apprentice the update itself goes through with one row, but the signature is not
  // stored. The count can't show that, hence the look into the table.
  expect(await update('crew', { completed_signed: true })).toBe(1)
  expect(await backend.sql('select completed_signed from worker_tasks where id = $1', [task!.id])).toEqual([
    { completed_signed: false },
  ])
  // A phone says again after a lost answer what it has done. By then somebody may have given it back.
  const doneAt = async (done_at: string) => {
    // The repeated report must be accepted, or the phone would go on taking it for unsent. Only
    // the stored status tells whether it had any effect.
    expect(await update('crew', { status: 'done', done_at })).toBe(1)
    return (await backend.sql('select status from worker_tasks where id = $1', [task!.id]))[0]!.status
  }
  expect(await doneAt('2026-03-02T10:00:00Z')).toBe('done')
  await backend.sql(`update worker_tasks set status = 'open', done_at = null where id = $1`, [task!.id])
  // The time tells a repeat from new work: 10:00 was already reported before the task was
  // reopened, so it stays open, while 11:00 is a later completion and closes it.
  expect(await doneAt('2026-03-02T10:00:00Z')).toBe('open')
  expect(await doneAt('2026-03-02T11:00:00Z')).toBe('done')
})

test('a drive is worth what the business pays, whatever the page says', async () => {
  // The settings of the business may already exist, so the rate is put in either way.
  await backend.sql(
    `insert into client_settings (client_id, mileage_rate) values ($1, 0.7) on conflict (client_id) do update set mileage_rate = 0.7`,
    [firm],
  )
  const drive = {
    employer: firm,
    worker: idOf('crew'),
    log_date: '2026-03-02',
    km: 12.3,
    amount: 900,
    reimbursed_at: '2026-03-03',
  }
  const { data } = await backend.client('crew').from('mileage_logs').insert(drive).select('*').single()
  // 12.3 km at 0.7 make 8.61. The 900 that was sent is replaced, and the claim that it has been
  // paid back is cleared.
  expect(data).toMatchObject({ amount: 8.61, reimbursed_at: null })
})

test('no row of the crew spoils the sums and lists of the office', async () => {
  const crew = backend.client('crew')
  const drive = { employer: firm, worker: idOf('crew'), log_date: '2026-03-02' }
  const receipt = { client_id: firm, created_by: idOf('crew'), approved: false, spent_on: '2026-03-02' }
  // Each value is one that the column type or JSON accepts but that would break sums or loops
  // later. `{ length: 1 }` passes for a list in careless JavaScript, and `1e400` fits a Postgres
  // numeric but becomes Infinity as a JavaScript number. The odd numbers go as strings because
  // JSON has no way to write them.
  const refused = [
    await crew.from('time_entries').insert({ ...shift('endless'), clock_out: '-infinity' }),
    await crew.from('time_entries').insert({ ...shift('no list'), breaks: { length: 1 } }),
    await crew.from('time_entries').insert({ ...shift('no breaks'), breaks: [null] }),
    await crew.from('mileage_logs').insert({ ...drive, km: 'NaN' as unknown as number }),
    await crew.from('mileage_logs').insert({ ...drive, km: '1e400' as unknown as number }),
    await crew.from('expenses').insert({ ...receipt, amount: 'Infinity' as unknown as number }),
  ]
  // 23514 is a violated check constraint. The code is compared, so a refusal for lack of rights
  // wouldn't pass for it.
  expect(refused.map(({ error }) => error?.code)).toEqual(Array(6).fill('23514'))
  // The file would go with the receipt when the office refuses it.
  const borrowed = { ...receipt, amount: 1, receipt_path: `${firm}/contract.pdf` }
  expect((await crew.from('expenses').insert(borrowed)).error?.code).toBe('42501')
})

test('a business hands shifts and tasks to its own people only', async () => {
  const owner = backend.client('owner')
  await backend.sql('insert into time_entries (id, employer, worker, clock_in) values ($1, $2, $3, now())', [
    idOf('handed on'),
    firm,
    idOf('crew'),
  ])
  // Gives the error message, or undefined when the shift was handed over.
  const hand = async (worker: string) =>
    (await owner.from('time_entries').update({ worker }).eq('id', idOf('handed on'))).error?.message
  expect(await hand(idOf('other'))).toBe("This person doesn't work for the business.")
  expect(await hand(idOf('lead'))).toBeUndefined()
})

test('a report without a date is of the day it is where the business works', async () => {
  // Clears the country as well, so that the province alone has to decide the time zone.
  await backend.sql(
    `insert into client_settings (client_id, province) values ($1, 'BC') on conflict (client_id) do update set country = null, province = 'BC'`,
    [firm],
  )
  const report = { employer: firm, job_id: led, created_by: idOf('lead'), work_done: 'Pipes' }
  const { data } = await backend.client('lead').from('site_logs').insert(report).select('log_date').single()
  // Time zones change by law, and this program may know a newer law than the database, or an older one.
  const [there] = await backend.sql(`select (now() at time zone 'America/Vancouver')::date::text as today`)
  // The report was sent without `log_date`. Both days are worked out by the database with the same
  // time zone rules, never by the clock of this program.
  expect(data?.log_date).toBe(there!.today)
})

test('a job with hours or money on it can not be deleted', async () => {
  const { error } = await backend.client('office').from('jobs').delete().eq('id', led)
  // 23503 is the Postgres code for a foreign key violation: the rows that earlier tests hung on
  // this job hold it in place, even for the office.
  expect(error).toMatchObject({ code: '23503', message: expect.stringContaining('foreign key') })
})

test('the people of a job, for those who lead or administer it', async () => {
  // Asks for both jobs at once. The second has nobody on it, so the two names come from the led
  // job; a stranger gets an empty list and no error.
  const people = async (who: 'lead' | 'owner' | 'other') =>
    (await backend.client(who).rpc('crew_members', { p_job_ids: [led, elsewhere] })).data!.map(
      ({ full_name }) => full_name,
    )
  expect(await people('lead')).toEqual(['Joe Cardinal', 'Sam Okafor'])
  expect(await people('owner')).toEqual(['Joe Cardinal', 'Sam Okafor'])
  expect(await people('other')).toEqual([])
})

test('whoever worked here without a login finds work, tools, tickets and the running shift on the phone once they have one', async () => {
  const older = idOf('without login')
  await backend.sql(
    `insert into private.profiles (id, role, employer, full_name, managed, is_journeyman, cert_no) values ($1, 'worker', $2, 'Sam (paper)', true, true, 'J-77')`,
    [older, firm],
  )
  // Inserts a row from an object and returns its id. `{ employer, name }` becomes `(employer,name)
  // values ($1,$2)`. Table and column names go straight into the SQL and only values are passed as
  // parameters, so the names must be written in the code.
  const give = async (table: string, row: object) => {
    const all = Object.entries({ ...row })
    const sql = `insert into ${table} (${all.map(([name]) => name)}) values (${all.map((_, at) => `$${at + 1}`)}) returning id`
    return (
      await backend.sql<{ id: string }>(
        sql,
        all.map(([, value]) => value),
      )
    )[0]!.id
  }
  const employer = firm
  const worker = older
  const job = await give('private.jobs', {
    employer,
    name: 'Leaking valve',
    lead_worker: older,
    scheduled_date: day(0),
  })
  const plan = await give('private.service_schedules', {
    employer,
    worker,
    customer_name: 'Dana Whitford',
    title: 'Boiler check',
    frequency: 'weekly',
    weekday: 1,
    start_date: day(0),
  })
  const tool = await give('private.equipment', { employer, name: 'Press tool', status: 'in_use', assigned_to: older })
  const ticket = await give('specialist_endorsements', { employer_id: employer, profile_id: older, type: 'crane' })
  const certificate = await give('worker_certs', { employer, worker, name: 'Forklift' })
  const shift = await give('time_entries', { employer, worker, clock_in: ago(1) })
  const done = await give('time_entries', { employer, worker, clock_in: ago(30), clock_out: ago(22) })

  // The office connects the two.
  const { error } = await backend.client('owner').from('profiles').update({ email: ' Crew@demo.test' }).eq('id', older)
  expect(error).toBeNull()
  // Handed to the older record after the two were connected, so the link has to work for new rows
  // and not just move those that were there.
  const later = await give('private.equipment', { employer, name: 'Pipe camera', status: 'in_use', assigned_to: older })
  const { data } = await backend.client('crew').rpc('crew_start', { p_since: day(-3) })
  const start = data as any
  expect(start.selves).toEqual(expect.arrayContaining([idOf('crew'), older]))
  expect(start.jobs.find(({ id }: any) => id === job)).toMatchObject({ lead_worker: idOf('crew') })
  expect(start.tickets.map(({ type }: any) => type)).toContain('crane')
  // The running shift moves to the login, or the phone couldn't clock out of it.
  expect(start.hours.find(({ id }: any) => id === shift)).toMatchObject({ worker: idOf('crew'), clock_out: null })
  // What is over stays with the pay that it was worked for.
  expect(start.hours.find(({ id }: any) => id === done)).toMatchObject({ worker: older })
  const { data: views } = await backend
    .client('crew')
    .rpc('crew_views', { p_parts: ['round', 'equipment'], p_today: day(0) })
  const { round, equipment } = views as any
  expect(round.plans.find(({ id }: any) => id === plan)).toMatchObject({ worker: idOf('crew') })
  for (const held of [tool, later]) {
    expect(equipment.find(({ id }: any) => id === held)).toMatchObject({ assigned_to: idOf('crew') })
  }
  // Asks under all ids that `crew_start` named as the person's own, so the certificate is found
  // whichever of the records it is filed under.
  const { data: own } = await backend.client('crew').from('worker_certs').select('id').in('worker', start.selves)
  expect(own).toContainEqual({ id: certificate })
  expect(await backend.sql('select profile_id from specialist_endorsements where id = $1', [ticket])).toEqual([
    { profile_id: idOf('crew') },
  ])
  // Otherwise the crew worker would still have a running shift in the tests below.
  await backend.sql('delete from time_entries where id = $1', [shift])
})

test('people of one name are told apart by what only one of them has, and several records of a person are one', async () => {
  // Names count as the same despite capitals and extra spaces. A title is compared with the trades
  // of the others too: two people called Ann Lee are both roofers, one by title and one by trade,
  // so their addresses decide. Empty strings count as nothing, which leaves the two Joe Rays their
  // numbers. Nobody shares the name in the row before the last, and the last has the address of
  // the crew's login, so both need no mark.
  const people = [
    // name, job title, trade, address, number; and what tells them apart
    ['Marc Tremblay', null, 'Roofer', null, null, 'Roofer'],
    ['marc tremblay ', null, 'Plumber', null, null, 'Plumber'],
    ['Ann Lee', 'Roofer', null, 'ann@one.test', null, 'ann@one.test'],
    ['Ann Lee', null, 'Roofer', 'ann@two.test', null, 'ann@two.test'],
    ['Ann Lee', 'Estimator', 'Roofer', null, null, 'Estimator'],
    ['Max  Roy', 'plumber', 'Plumber', null, null, 'plumber'],
    ['Max Roy', 'painter', 'Painter', null, null, 'painter'],
    ['Joe Ray', '', 'Painter', '', '1', '1'],
    ['Joe Ray', '', 'Painter', '', '2', '2'],
    ['Kim Alone', 'Helper', 'Painter', null, '3', null],
    ['Sam Okafor', 'Helper', null, 'crew@demo.test', '4', null],
  ]
  // `->>` picks the fields by position, and a JSON null becomes an SQL null. The sixth entry, the
  // expected mark, is not stored.
  await backend.sql(
    `insert into private.profiles (id, role, employer, managed, full_name, job_title, trade, email, phone)
     select gen_random_uuid(), 'worker', $1, true, one ->> 0, one ->> 1, one ->> 2, one ->> 3, one ->> 4 from jsonb_array_elements($2) one`,
    [firm, JSON.stringify(people)],
  )
  const { data } = await backend.client('office').rpc('people_of', { p_business: firm })
  const known = data!.map(({ full_name, told_apart_by }) => `${full_name}: ${told_apart_by}`)
  expect(known).toEqual(expect.arrayContaining(people.map(([name, , , , , fact]) => `${name}: ${fact}`)))
  // The record from the list and the one with the login both appear, and neither is marked,
  // because they are the same person.
  expect(known.filter((one) => one === 'Sam Okafor: null')).toHaveLength(2)
})

test('work given to an older record of somebody is theirs, and who has left is given none', async () => {
  const [older, left] = [idOf('older record'), idOf('archived')]
  // The first record gets the address of the crew worker's login, which is what ties them
  // together. The second is inactive and has no address.
  await backend.sql(
    `insert into private.profiles (id, role, employer, full_name, managed, active, email)
     values ($1, 'worker', $3, 'Kyle (paper)', true, true, (select email from auth.users where id = $4)),
       ($2, 'worker', $3, 'Gus Gone', false, false, null)`,
    [older, left, firm, idOf('crew')],
  )
  const office = backend.client('office')
  const { data: people } = await office.rpc('people_of', { p_business: firm })
  expect(people!.find(({ id }) => id === older)).toMatchObject({ reached_by: idOf('crew') })
  expect((await backend.client('other').rpc('people_of', { p_business: firm })).data).toEqual([])

  const task = { employer: firm, title: 'Bleed the radiators', worker: older }
  // The insert names the older record, and the row that comes back already names the login.
  expect((await office.from('worker_tasks').insert(task).select('worker').single()).data).toEqual({
    worker: idOf('crew'),
  })
  const job = { employer: firm, name: 'Shed', lead_worker: older }
  expect((await office.from('jobs').insert(job).select('lead_worker').single()).data).toEqual({
    lead_worker: idOf('crew'),
  })

  const refused = await office.from('worker_tasks').insert({ ...task, worker: left })
  expect(refused.error?.message).toBe("Gus Gone is archived and wouldn't see this. Choose somebody else.")
  // What was theirs before can still be finished or called otherwise.
  const [{ id }] = await backend.sql<{ id: string }>(
    `insert into worker_tasks (employer, title, worker) values ($1, 'Old', $2) returning id`,
    [firm, left],
  )
  // The archived worker is sent again unchanged along with the new title. Only giving work to them
  // anew is refused.
  const renamed = await office
    .from('worker_tasks')
    .update({ title: 'Older', worker: left })
    .eq('id', id!)
    .select('title')
  expect(renamed.data).toEqual([{ title: 'Older' }])
})

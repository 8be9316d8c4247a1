/*
 * Checks against a running database that a plan's visits, the tasks made from them, dated jobs and
 * their invoices stay in step. Changes go in through clients of different roles, such as office,
 * crew and owner, and the outcome is read through a client or by plain SQL. One backend and one
 * plan serve the whole run, so rows and plan settings that a test leaves behind reach the tests
 * after it. That is why many tests clear tables first, and why their order matters.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { visitDays } from '../../src/business/visits/dates'
import { addLooker, type Client, keepDays, startBackend, type TestBackend } from '../../tests/backend'
import { day, firm, idOf } from '../seed/world'

let backend: TestBackend
let office: Client
let crew: Client
const plan = idOf('plan Saffron House Restaurant')
beforeAll(async () => {
  backend = await startBackend()
  ;[office, crew] = [backend.client('office'), backend.client('crew')]
  await keepDays(backend)
  // The tests compare whole results, so visits and tasks start from nothing, whatever the seed put
  // there.
  await backend.sql('delete from service_visits')
  await backend.sql('delete from worker_tasks')
})
// If the start failed, backend is still undefined; the question mark keeps a second error from
// covering the first.
afterAll(() => backend?.close())

/**
 * Gives the number of tasks that were made, which is 0 when there was nothing to add. An error
 * isn't thrown but shows as null.
 */
const addTasks = async () => (await office.rpc('add_visit_tasks', { p_business: firm })).data
/**
 * Looks a task up by the day its plan has for the visit, not by the day it is due, so a moved one
 * is still found under its first day. Gives undefined when there is none.
 */
const taskOf = async (visit: string) =>
  (
    await backend.sql(
      'select id, worker, due_date::text as due, status from worker_tasks where schedule_id = $1 and visit_date = $2',
      [plan, visit],
    )
  )[0]
/**
 * Undefined here means that no visit is stored for the day, which is different from a stored one
 * that is planned.
 */
const visitOn = async (visit: string) =>
  (
    await backend.sql('select status, worker, notes from service_visits where schedule_id = $1 and visit_date = $2', [
      plan,
      visit,
    ])
  )[0]

test('the database and the pages know the same days of a plan', async () => {
  // Five frequencies, three weekdays and two start dates make 30 plans. The weekday also picks the
  // day of the month: 0, 3 and 6 divided by 3 are the places 0, 1 and 2, so 1, 16 and 31. The 31st
  // is missing in some of the months asked for. One start lies before the range, the other within
  // it.
  const rhythms = ['weekly', 'biweekly', 'semimonthly', 'monthly', 'yearly'].flatMap((frequency) =>
    [0, 3, 6].flatMap((weekday) =>
      ['2025-11-30', '2026-03-04'].map((start_date) => ({
        frequency,
        weekday,
        day_of_month: [1, 16, 31][weekday / 3]!,
        start_date,
      })),
    ),
  )
  // The lists are compared by position, so ordinality numbers the plans and the outer order by
  // keeps them in the order they were sent. Columns that a plan doesn't name are null in the
  // populated record, not their table defaults.
  const known = await backend.sql(
    `select array(select day::text from wf.visit_days(jsonb_populate_record(null::private.service_schedules, plan), '2026-01-15', '2026-06-30') day) as days
    from jsonb_array_elements($1) with ordinality plans (plan, place) order by place`,
    [JSON.stringify(rhythms)],
  )
  expect(known.map(({ days }) => days)).toEqual(rhythms.map((one) => visitDays(one, '2026-01-15', '2026-06-30')))
})

test('whoever finishes the task has finished the visit, and the other way round', async () => {
  await addLooker(backend)
  const looker = backend.client('affiliate', { actFor: firm })
  // Somebody who may only look gets 0 and no error here, while settling is refused with the code
  // for missing privilege. That the office then makes more than 0 shows that the looker's call
  // really added nothing.
  expect((await looker.rpc('add_visit_tasks', { p_business: firm })).data).toBe(0)
  expect((await looker.rpc('settle_left_visits', { p_business: firm })).error?.code).toBe('42501')
  expect(await addTasks()).toBeGreaterThan(0)
  // Calling it again is harmless: days that already have their task get no second one.
  expect(await addTasks()).toBe(0)
  const [today, next] = [day(0), day(7)]
  const task = await taskOf(today)
  expect(task).toMatchObject({ worker: idOf('crew'), due: today, status: 'open' })
  const finish = { status: 'done', done_at: new Date().toISOString(), completion_notes: 'Trap emptied' }
  await crew.from('worker_tasks').update(finish).eq('id', task!.id)
  // No visit was stored before. Finishing the task writes it, with the task's worker and its
  // completion notes.
  expect(await visitOn(today)).toEqual({ status: 'done', worker: idOf('crew'), notes: 'Trap emptied' })
  const billed = (await office.rpc('visits_to_bill', { p_business: firm })).data!
  expect(billed.map(({ visit_date }) => visit_date)).toEqual([today])

  // Now the way back: the visit isn't removed when its task is reopened but returns to planned.
  await office.from('worker_tasks').update({ status: 'open', done_at: null }).eq('id', task!.id)
  expect(await visitOn(today)).toMatchObject({ status: 'planned' })
  const visit = { schedule_id: plan, visit_date: today, employer: firm, worker: idOf('crew') }
  // The row of this day exists already, so the conflict target turns the insert into an update.
  // From here the visit leads and the task has to follow.
  await crew.from('crew_service_visits').upsert({ ...visit, status: 'done' }, { onConflict: 'schedule_id,visit_date' })
  expect(await taskOf(today)).toMatchObject({ status: 'done' })
  // For the crew, deleting its mark takes "done" back, and the task opens again.
  await crew.from('crew_service_visits').delete().match({ schedule_id: plan, visit_date: today })
  expect(await taskOf(today)).toMatchObject({ status: 'open' })

  const place = { schedule_id: plan, visit_date: next, employer: firm }
  // The visit keeps next as its key and only moved_to differs. The task is therefore still found
  // under next, but is due on day(8) and belongs to lena.
  await office.from('service_visits').insert({ ...place, moved_to: day(8), worker: idOf('lena') })
  expect(await taskOf(next)).toMatchObject({ worker: idOf('lena'), due: day(8) })
  await office.from('service_visits').update({ status: 'skipped' }).match(place)
  // Calling off removes the task, and addTasks must not bring it back while the visit is skipped.
  expect([await taskOf(next), await addTasks()]).toEqual([undefined, 0])
  // The task returns with the worker and the day of the stored visit, not with those of the plan.
  await office.from('service_visits').update({ status: 'planned' }).match(place)
  expect(await taskOf(next)).toMatchObject({ worker: idOf('lena'), due: day(8) })
  // Null in a stored visit means nobody. It doesn't fall back to the plan's worker, so there is no
  // task to give.
  await office.from('service_visits').update({ worker: null }).match(place)
  expect(await taskOf(next)).toBeUndefined()
  await office.from('service_visits').delete().match(place)
  // The elements are awaited in order: addTasks finds nothing to add, so the delete itself had
  // already put the task back, with the plan's own worker and day.
  expect([await addTasks(), await taskOf(next)]).toMatchObject([0, { worker: idOf('crew'), due: next }])
})

// Each row names what happens after the visit was billed, and whether the visit then comes back
// marked billed_by_hand. Deleting only the draft leaves that decision to people. Reopening and
// finishing the task makes it new work, whichever of reopening and deleting came first.
test.each([
  ['the draft of a visit that was done is deleted', ['delete'], true],
  ['its task is taken back, and then its draft deleted', ['reopen', 'delete', 'finish'], false],
  ['its draft is deleted, and then its task taken back', ['delete', 'reopen', 'finish'], false],
] as const)('a plan bills what is done anew, and nothing else twice: %s', async (_name, steps, isLeftToPeople) => {
  await backend.sql('delete from service_visits')
  await backend.sql('delete from worker_tasks')
  await addTasks()
  const [owner, { id }] = [backend.client('owner'), (await taskOf(day(0)))!]
  // The id is chosen here and not by the database, so that the delete step can name the invoice
  // later.
  const invoice = {
    id: crypto.randomUUID(),
    owner: firm,
    customer_name: 'Saffron House',
    line_items: [{ desc: 'Visit' }],
  }
  const toBill = async () => (await owner.rpc('visits_to_bill', { p_business: firm }).throwOnError()).data
  // These are functions, so a request is built only when its turn comes, and finish can run a
  // second time after the billing.
  const act = {
    finish: () => crew.from('worker_tasks').update({ status: 'done', done_at: new Date().toISOString() }).eq('id', id),
    reopen: () => office.from('worker_tasks').update({ status: 'open', done_at: null }).eq('id', id),
    delete: () => owner.from('invoices').delete().eq('id', invoice.id),
  }
  await act.finish().throwOnError()
  const visits = (await toBill()).map((visit) => visit.id)
  await owner.rpc('bill_visits', { p_invoice: invoice, p_visits: visits }).throwOnError()
  expect(await toBill()).toEqual([])
  // One after the other, because the order of the steps is what tells the second case from the
  // third.
  for (const step of steps) await act[step]().throwOnError()
  // The match also fixes the length of the list: exactly one visit is offered, however many steps
  // led there.
  expect(await toBill()).toMatchObject([{ visit_date: day(0), billed_by_hand: isLeftToPeople }])
})

test('a visit goes where its task is sent, and a deleted task stays away', async () => {
  await backend.sql('delete from service_visits')
  await addTasks()
  const next = day(7)
  const { id } = (await taskOf(next))!
  const change = async (to: object) => (await office.from('worker_tasks').update(to).eq('id', id)).error
  const visit = async () =>
    (
      await backend.sql(
        'select worker, moved_to::text as day, status from service_visits where schedule_id = $1 and visit_date = $2',
        [plan, next],
      )
    )[0]
  // The due date of a task reaches the visit as moved_to, together with the new worker.
  expect(await change({ worker: idOf('lena'), due_date: day(9) })).toBeNull()
  expect(await visit()).toEqual({ worker: idOf('lena'), day: day(9), status: 'planned' })
  // Sent back to the day of its plan, the visit has no moved_to at all instead of one that repeats
  // its own day. The worker stays as given.
  expect(await change({ due_date: next })).toBeNull()
  expect(await visit()).toMatchObject({ worker: idOf('lena'), day: null })
  await change({ status: 'done' })
  // Reopening and handing over in one update must both reach the visit; neither may undo the
  // other.
  expect(await change({ status: 'open', worker: idOf('crew') })).toBeNull()
  expect(await visit()).toEqual({ worker: idOf('crew'), day: null, status: 'planned' })
  expect(await taskOf(next)).toMatchObject({ worker: idOf('crew'), due: next, status: 'open' })

  await office.from('worker_tasks').delete().eq('id', id)
  // Deleting the task doesn't call the visit off: it stays planned, yet addTasks makes no new task
  // for it.
  expect([await addTasks(), await taskOf(next), await visit()]).toMatchObject([0, undefined, { status: 'planned' }])
  // Emptied because later tests expect this plan to get a task on day(7) again.
  await backend.sql(`update private.service_schedules set unlisted = '{}'`)
})

test('nobody finishes somebody else’s visit by naming it in a task of their own', async () => {
  const made = { employer: firm, worker: idOf('crew'), title: 'Mine', status: 'open' }
  const foreign = { schedule_id: idOf('plan Wild Rose Laundromat'), visit_date: day(1) }
  // The insert goes through, but the plan it names is dropped, as the null below shows. Naming it
  // afterwards in an update is refused with an error instead.
  const { data } = await crew
    .from('worker_tasks')
    .insert({ ...made, ...foreign })
    .select('id, schedule_id')
    .single()
  expect(data?.schedule_id).toBeNull()
  const { error } = await crew.from('worker_tasks').update(foreign).eq('id', data!.id)
  expect(error?.message).toContain('Only the office')
  await crew.from('worker_tasks').update({ status: 'done' }).eq('id', data!.id)
  // A select without columns still gives one empty object per row, so an empty list means that no
  // visit was written.
  expect(await backend.sql('select from service_visits where schedule_id = $1', [foreign.schedule_id])).toEqual([])
})

test('a visit given to nobody is nobody’s, and stays open until somebody settles it', async () => {
  const openSince = async () =>
    (await backend.sql('select open_since::text as since from private.service_schedules where id = $1', [plan]))[0]!
      .since
  await backend.sql('delete from service_visits')
  // The plan has visits on day(-21), day(-14) and day(-7), and open_since starts at the first of
  // them. The steps below settle them out of order.
  await backend.sql('update private.service_schedules set open_since = $2 where id = $1', [plan, day(-21)])
  const visit = (offset: number, more: object) =>
    office.from('service_visits').insert({ schedule_id: plan, visit_date: day(offset), employer: firm, ...more })
  await visit(-14, { status: 'done', worker: idOf('crew') })
  // The later visit is done, but the one before it isn't, so the date can't move yet.
  expect(await openSince()).toBe(day(-21))
  await visit(-21, { status: 'skipped', worker: idOf('crew') })
  // Settling day(-21) carries the date past day(-14) too, which was settled before, and on to
  // day(-7).
  expect(await openSince()).toBe(day(-7))
  // Moving a visit and taking its worker away settles nothing, so the date has to stay.
  await visit(-7, { moved_to: day(30), worker: null })
  expect(await openSince()).toBe(day(-7))
  const take = { schedule_id: plan, visit_date: day(-7), employer: firm, worker: idOf('crew'), status: 'started' }
  const taken = await crew.from('crew_service_visits').upsert(take, { onConflict: 'schedule_id,visit_date' })
  // The crew member is the plan's own worker, but a visit that the office gave to nobody can't be
  // claimed that way.
  expect(taken.error?.message).toContain('somebody else')
  const inView = (await office.rpc('visits_in_view', { p_business: firm, p_today: day(0) })).data!
  // Listed by the day of its plan, although it was moved to day(30). The two settled ones are
  // gone.
  expect(inView.map(({ visit_date }) => visit_date)).toEqual([day(-7)])
  await office
    .from('service_visits')
    .update({ status: 'done' })
    .match({ schedule_id: plan, visit_date: day(-7) })
  // With no earlier visit left open, the date rests on yesterday.
  expect(await openSince()).toBe(day(-1))
})

test('a plan that is made in the evening, when it is tomorrow for the database, leaves yesterday open', async () => {
  // The signs of the Etc zones are reversed: GMT+12 is twelve hours behind UTC and GMT-12 twelve
  // ahead. The two are 24 hours apart, so the database is one date ahead of the firm at whatever
  // hour the test runs.
  await backend.sql(`update client_settings set time_zone = 'Etc/GMT+12' where client_id = $1`, [firm])
  // A do block takes no parameters, so the id is written into its text. The third argument of
  // set_config limits the time zone to this transaction, so later queries don't inherit it.
  await backend.sql(`do $$ begin
    perform set_config('timezone', 'Etc/GMT-12', true);
    insert into private.service_schedules (employer, customer_name, frequency) values ('${firm}', 'Late', 'weekly');
  end $$`)
  // If it is the 10th for the firm and the 11th for the database, open_since may be the 9th at the
  // latest. Yesterday by the database's clock would be the 10th and fail.
  const yesterday = `select open_since <= wf.today(employer) - 1 as open from private.service_schedules where customer_name = 'Late'`
  expect(await backend.sql(yesterday)).toEqual([{ open: true }])
  await backend.sql(`delete from private.service_schedules where customer_name = 'Late'`)
  await keepDays(backend)
})

test('nobody calls off a visit on a day that it was moved away from', async () => {
  await backend.sql('delete from service_visits')
  const visit = { schedule_id: plan, visit_date: day(0), employer: firm, worker: idOf('crew') }
  await office.from('service_visits').insert({ ...visit, moved_to: day(3) })
  // Sends a status together with the day on which the sender believes the visit to be, and gives
  // the message of a refusal, or undefined.
  const tell = async (status: string, moved_to: string | null) =>
    (
      await crew
        .from('crew_service_visits')
        .upsert({ ...visit, status, moved_to }, { onConflict: 'schedule_id,visit_date' })
    ).error?.message
  // The sender still has the visit on its first day, while it is stored as moved to day(3).
  // Calling it off from there could cancel a visit the sender doesn't know of.
  expect(await tell('skipped', null)).toContain('was moved to')
  expect(await tell('started', null)).toBeUndefined()
  const stored = () => backend.sql('select status, moved_to::text as day from service_visits')
  // Starting is allowed with the same outdated day, but the null that was sent doesn't overwrite
  // the stored one.
  expect(await stored()).toEqual([{ status: 'started', day: day(3) }])
  expect(await tell('skipped', day(3))).toBeUndefined()
  expect(await stored()).toEqual([{ status: 'skipped', day: day(3) }])
  // Back where its plan has it, nothing is known of it.
  await backend.sql('delete from service_visits')
  expect(await tell('skipped', day(3))).toContain('was moved to')
})

test('visits of earlier days that the office clears are on nobody’s list any more', async () => {
  await backend.sql('delete from worker_tasks')
  await addTasks()
  // Turns today's task into one left over from a week ago. Both dates move, since taskOf searches
  // by visit_date.
  await backend.sql(
    'update worker_tasks set visit_date = $2, due_date = $2 where schedule_id = $1 and visit_date = $3',
    [plan, day(-7), day(0)],
  )
  expect((await office.rpc('settle_left_visits', { p_business: firm })).error).toBeNull()
  // Only the leftover goes; the task of a coming day stays open.
  expect([await taskOf(day(-7)), await taskOf(day(7))]).toMatchObject([undefined, { status: 'open' }])
})

test('a dated job stays on the schedule until it is done, called off or billed', async () => {
  // Asks for the schedule from today on, without an end, and keeps what is dated earlier all the
  // same. The prefix keeps other jobs out of the answer.
  const left = async () => {
    const { data } = await office.rpc('schedule_between', { p_business: firm, p_from: day(0), p_to: null })
    const jobs = (data as { jobs: { name: string; scheduled_date: string }[] }).jobs
    return jobs
      .filter(({ name, scheduled_date }) => name.startsWith('Left ') && scheduled_date < day(0))
      .map(({ name }) => name)
  }
  // Each entry is a name, an offset in days and the columns that differ. The done one has a price
  // of 0, so it doesn't wait for an invoice either.
  const jobs = [
    ['Left open', -3, {}],
    ['Left of old', -40, {}],
    ['Left done', -3, { work_done_at: new Date().toISOString(), contract_value: 0 }],
    ['Left off', -3, { active: false }],
  ].map(([name, offset, more]) => ({
    employer: firm,
    name,
    scheduled_date: day(offset as number),
    lead_worker: idOf('crew'),
    ...(more as object),
  }))
  for (const job of jobs) expect((await office.from('jobs').insert(job as never)).error).toBeNull()
  // Three days late is still shown, forty days late isn't.
  expect(await left()).toEqual(['Left open'])
  const known = (await crew.rpc('crew_start')).data as { jobs: { name: string; settled: boolean | null }[] }
  // The prefix fits "Left off" as well, so its absence below shows that the crew doesn't get the
  // inactive job at all. The old one counts as settled although nobody marked it done.
  const settled = known.jobs.filter(({ name }) => name.startsWith('Left o')).map(({ name, settled }) => [name, settled])
  expect(settled.sort()).toEqual([
    ['Left of old', true],
    ['Left open', false],
  ])
  const [{ id }] = (await backend.sql(`select id from private.jobs where name = 'Left open'`)) as [{ id: string }]
  expect(
    (await backend.client('owner').rpc('bill_job', { p_job: id, p_invoice: crypto.randomUUID() })).error,
  ).toBeNull()
  // Billing is enough to take it off the schedule; nobody had marked the work as done.
  expect(await left()).toEqual([])
  // Whoever brings one back from the archive has it on the board again.
  for (const active of [false, true]) await office.from('jobs').update({ active }).eq('name', 'Left of old')
  // Its date is still forty days back, so it is being switched on again that lists it, not its
  // age.
  expect(await left()).toEqual(['Left of old'])
})

test('a visit of an earlier day that is done stays on the schedule of who sees money until an invoice names it', async () => {
  // Collects the names ending in "done" that are dated before today, as the given role sees them.
  // They are sorted, so the expectations say nothing about the order of the schedule.
  const unbilled = async (who: Parameters<TestBackend['client']>[0] = 'office') => {
    const schedule = await backend.client(who).rpc('schedule_between', { p_business: firm, p_from: day(0), p_to: null })
    const { jobs } = schedule.data as unknown as { jobs: { name: string; scheduled_date: string }[] }
    return jobs
      .filter(({ name, scheduled_date }) => / done$/.test(name) && scheduled_date < day(0))
      .map(({ name }) => name)
      .sort()
  }
  // The job of the same name has no price of its own. This item gives it one, which is why it is
  // still listed after sixty days.
  await backend.sql(`insert into items (owner, name, rate, unit) values ($1, 'Catalogue done', 80, 'each')`, [firm])
  const done = { employer: firm, contract_value: 120, work_done_at: new Date().toISOString() }
  // Each row overrides the shared columns. Sixty days back is still listed and 63 isn't; a price
  // of 0, an archived job and one with the status Active are left out too.
  const jobs = [
    { name: 'Typed done', scheduled_date: day(-2) },
    { name: 'Catalogue done', scheduled_date: day(-60), contract_value: null },
    { name: 'For nothing done', scheduled_date: day(-2), contract_value: 0 },
    { name: 'Long done', scheduled_date: day(-63) },
    { name: 'Archived done', scheduled_date: day(-2), active: false },
    { name: 'Project done', scheduled_date: day(-2), status: 'Active' },
  ]
  for (const job of jobs)
    await office
      .from('jobs')
      .insert({ ...done, ...job })
      .throwOnError()
  expect(await unbilled()).toEqual(['Catalogue done', 'Typed done'])
  await backend.sql(`insert into private.profiles (id, role, staff_role, employer) values ($1, 'staff', 'staff', $2)`, [
    idOf('member'),
    firm,
  ])
  // Staff and crew get the schedule without these jobs. The cast only satisfies the type of the
  // parameter; the role asked for is member.
  expect([await unbilled('member' as 'office'), await unbilled('crew')]).toEqual([[], []])

  const { data: typed } = await office.from('jobs').select('id').eq('name', 'Typed done').single()
  const invoice = crypto.randomUUID()
  const owner = backend.client('owner')
  await owner.rpc('bill_job', { p_job: typed!.id, p_invoice: invoice }).throwOnError()
  expect(await unbilled()).toEqual(['Catalogue done'])
  await owner.from('invoices').delete().eq('id', invoice).throwOnError()
  // Deleting the invoice makes the job wait for one again.
  expect(await unbilled()).toEqual(['Catalogue done', 'Typed done'])
  // Written by hand, the first asks for a part of the price and the second for the rest.
  const bill = (rate: number) => {
    const p_invoice = {
      id: crypto.randomUUID(),
      owner: firm,
      job_id: typed!.id,
      line_items: [{ desc: 'Part', qty: 1, rate }],
    }
    return owner.rpc('make_invoice', { p_invoice }).throwOnError()
  }
  await bill(20)
  // 20 of 120 is billed, so the job still waits. The next invoice adds 100, which makes the full
  // price, and it goes.
  expect(await unbilled()).toEqual(['Catalogue done', 'Typed done'])
  await bill(100)
  expect(await unbilled()).toEqual(['Catalogue done'])

  await backend.sql(
    `insert into private.jobs (employer, name, scheduled_date, work_done_at, contract_value)
     select $1, n || ' done', wf.today($1) - 1, now(), 50 from generate_series(1, 25) n`,
    [firm],
  )
  // There are 26 to show, the 25 new ones and the one from the catalogue, but the list ends at 20.
  expect(await unbilled()).toHaveLength(20)

  // Nobody can say whether one without any price was for nothing: it comes after those that have one, and goes after two weeks.
  await backend.sql(
    `insert into items (owner, name, rate, unit) values ($1, 'Hourly done', 80, 'hour'), ($1, 'Unpriced done', 0, 'each')`,
    [firm],
  )
  // Fourteen days is the last age at which one without a price is kept, fifteen the first at which
  // it is dropped. The last two get a time entry and an invoice below, which take them off as
  // well.
  const priceless = [
    ['Forgotten done', -14],
    ['Hourly done', -1],
    ['Unpriced done', -1],
    ['Old done', -15],
    ['Clocked done', -1],
    ['Invoiced done', -1],
  ] as const
  for (const [name, offset] of priceless) {
    const visit = { ...done, name, scheduled_date: day(offset), contract_value: null }
    await office.from('jobs').insert(visit).throwOnError()
  }
  // Reads the name from $2, so both inserts that embed it must pass the name as their second
  // parameter.
  const named = 'select id from private.jobs where name = $2'
  await backend.sql(
    `insert into time_entries (employer, worker, job_id, clock_in, clock_out)
     values ($1, $3, (${named}), now() - interval '25 hours', now() - interval '24 hours')`,
    [firm, 'Clocked done', idOf('crew')],
  )
  await backend.sql(`insert into invoices (owner, job_id, number) values ($1, (${named}), 'BY-HAND')`, [
    firm,
    'Invoiced done',
  ])
  // The numbered jobs take up all 20 places. Those without a price come after them even on the
  // same date, and the older catalogue job is crowded out too.
  expect((await unbilled()).filter((name) => !/^\d/.test(name))).toEqual([])
  await backend.sql(`delete from private.jobs where name ~ '^\\d+ done$'`)
  // With the numbered ones gone there is room again, and what is still missing is missing by rule.
  expect(await unbilled()).toEqual(['Catalogue done', 'Forgotten done', 'Hourly done', 'Unpriced done'])
})

test('whoever is about to bill a visit reads which invoices its customer got since that name no job', async () => {
  const [customer] = await backend.sql(
    `insert into customers (owner, name) values ($1, 'Billed by hand') returning id`,
    [firm],
  )
  const served = { employer: firm, customer_id: customer!.id, contract_value: 90 }
  const visit = { ...served, name: 'Valve', scheduled_date: day(-2), work_done_at: new Date().toISOString() }
  const { data: job } = await office.from('jobs').insert(visit).select('id').single().throwOnError()
  const [template] = await backend.sql(
    `insert into recurring_invoices (owner, customer_id, frequency, next_run) values ($1, $2, 'monthly', current_date) returning id`,
    [firm, customer!.id],
  )
  // Each entry changes one thing about an invoice that would otherwise count: same customer,
  // issued on the day of the visit, unpaid and naming no job. The last three look alike here and
  // differ only through their billed items.
  const invoices: [string, object][] = [
    ['For it', {}],
    ['Earlier', { issued_on: day(-3) }],
    ['Called off', { status: 'void' }],
    ['For the job', { job_id: job!.id }],
    ['Recurring', { recurring_id: template!.id }],
    ['Of a deleted template', { recurring_period: day(-2) }],
    ['Season', {}],
    ['Deposit', {}],
    ['Less a deposit', {}],
  ]
  for (const [number, more] of invoices) {
    const row = {
      owner: firm,
      number,
      customer_id: customer!.id,
      issued_on: day(-2),
      status: 'unpaid',
      amount: 94.5,
      ...more,
    }
    // The columns and placeholders come from the keys of the row, so an entry can add a column of
    // its own: six shared keys give $1 to $6, and a job_id becomes $7.
    await backend.sql(
      `insert into invoices (${Object.keys(row)}) values (${Object.keys(row).map((_, place) => `$${place + 1}`)})`,
      Object.values(row),
    )
  }
  await backend.sql(
    `insert into billed_items (invoice_id, owner, kind, record, ahead)
     select id, owner, kind, gen_random_uuid(), ahead from invoices join (values
       ('Season', 'visit', 0), ('Deposit', 'deposit', 50), ('Less a deposit', 'deposit', -50)) b (called, kind, ahead) on called = number`,
  )
  const beside = async () => (await office.rpc('invoices_beside', { p_job: job!.id }).throwOnError()).data
  // An invoice that bills a recorded visit is accounted for, and one that only asks for a deposit
  // bills no work yet. One that deducts a deposit, with a negative ahead, may well be for this
  // visit and is shown.
  expect(((await beside()) as { number: string }[]).map(({ number }) => number).sort()).toEqual([
    'For it',
    'Less a deposit',
  ])
  // Another firm gets an empty list for the same job.
  expect((await backend.client('other').rpc('invoices_beside', { p_job: job!.id })).data).toEqual([])
})

test('nobody drives to a customer whose plan has ended', async () => {
  await addTasks()
  expect(await taskOf(day(7))).toBeDefined()
  // Ending the plan takes back the task that was already given out. The plan stays inactive after
  // this test, until a later one switches it on again.
  await office.from('service_schedules').update({ active: false }).eq('id', plan)
  expect([await taskOf(day(7)), await addTasks()]).toEqual([undefined, 0])
})

test('a visit costs what its plan says when it is marked, whatever the page had read', async () => {
  await backend.sql('delete from service_visits')
  await backend.sql('update private.service_schedules set price = 150 where id = $1', [plan])
  // The price sent along is 99, but the row comes back with the plan's 150.
  const marked = { schedule_id: plan, visit_date: day(0), employer: firm, status: 'done', price: 99 }
  const { data } = await office.from('service_visits').insert(marked).select('price')
  expect(data).toEqual([{ price: 150 }])
})

test('whoever is given a visit of a plan, or needn’t go any more, hears of it once', async () => {
  await backend.sql(`update private.service_schedules set active = true, start_date = $2 where id = $1`, [plan, day(0)])
  // Notifications go last, so that whatever the other two deletes might cause is cleared as well.
  for (const table of ['service_visits', 'worker_tasks', 'notifications']) await backend.sql(`delete from ${table}`)
  const called: Record<string, string> = { [idOf('crew')]: 'crew', [idOf('lena')]: 'lena' }
  // Reads and deletes in one statement, so each call gives only what was sent since the call
  // before. A title is cut at the first " on " or ": ", which leaves its kind without the details.
  const heard = async () => {
    const rung = await backend.sql(
      `with told as (delete from notifications where body like '%Saffron House%' returning recipient, title) select * from told`,
    )
    return rung.map(({ recipient, title }) => `${called[recipient]}: ${title.split(/ on |: /)[0]}`).sort()
  }
  const visit = { schedule_id: plan, visit_date: day(7), employer: firm }
  const change = async (to: object) => (await office.from('service_visits').update(to).match(visit)).error
  const [crewsTask, planned] = ['crew: New task', 'crew: Visit']

  await addTasks()
  expect(await heard()).toEqual([crewsTask, crewsTask])
  await office.from('service_visits').insert({ ...visit, worker: idOf('lena') })
  // The change also passes through the task, but each of the two still hears of it only once.
  expect(await heard(), 'given').toEqual(['crew: Given to a colleague', 'lena: Visit'])
  await change({ moved_to: day(9) })
  expect(await heard(), 'moved').toEqual(['lena: Visit'])
  await change({ status: 'skipped' })
  expect(await heard(), 'called off').toEqual(['lena: Called off'])
  await change({ status: 'planned' })
  // The visit and its task both come back, which makes one message and not a second one about a
  // new task.
  expect(await heard(), 'with its task').toEqual(['lena: Visit'])
  await office
    .from('worker_tasks')
    .update({ worker: idOf('crew') })
    .match({ schedule_id: plan, visit_date: day(7) })
  // Handing over the task instead of the visit tells the same two people in the same way.
  expect(await heard(), 'by its task').toEqual(['lena: Given to a colleague', planned].sort())
  await change({ worker: null })
  expect(await heard()).toEqual(['crew: No longer yours'])
  await office.from('service_visits').delete().match(visit)
  // Without a stored visit the plan's worker applies again, so it is the crew that hears.
  expect(await heard(), 'back where its plan has it').toEqual([planned])

  // What the crew takes back is where the office had put it.
  await backend.sql('update private.service_schedules set worker = $2 where id = $1', [plan, idOf('lena')])
  // The plan now belongs to lena, so a visit of the crew on another day can only come from what
  // the office stored.
  const own = { ...visit, worker: idOf('crew'), moved_to: day(0) }
  await office.from('service_visits').insert(own)
  expect(await heard()).toEqual(['crew: Visit', 'lena: Given to a colleague'])
  await crew.from('crew_service_visits').upsert({ ...own, status: 'skipped' }, { onConflict: 'schedule_id,visit_date' })
  await crew.from('crew_service_visits').delete().match(visit)
  // The crew's delete doesn't remove the row, which would give the visit back to lena. It only
  // undoes the skipping, and nobody is told.
  expect([await visitOn(day(7)), await heard()]).toMatchObject([{ status: 'planned', worker: idOf('crew') }, []])

  await office.from('service_visits').insert({ ...visit, visit_date: day(21), worker: idOf('lena') })
  // Throws away the messages about the new visit, so that the next check sees only the end of the
  // plan.
  await heard()
  await office.from('service_schedules').update({ active: false }).eq('id', plan)
  expect(await heard(), 'the plan has ended').toEqual(['crew: Called off', 'lena: Called off'])
})

test('a repeating task goes on when the office says that it is done', async () => {
  const task = { employer: firm, worker: idOf('crew'), title: 'Flush', recurrence_rule: 'weekly', status: 'done' }
  const { data } = await office.from('worker_tasks').insert(task).select('id').single()
  // Another firm gets null. The office gets a value the first time and null the second, so
  // repeating the call doesn't make a second follow-up.
  const repeat = async (who: Client) => (await who.rpc('repeat_task', { p_task: data!.id, p_due: day(7) })).data
  expect(await repeat(backend.client('other'))).toBeNull()
  expect(await repeat(office)).toEqual(expect.any(String))
  expect(await repeat(office)).toBeNull()
})

// Runs only with TEST_DATABASE_URL set: four requests have to wait on locks while a transaction
// stays open, which takes several connections at once.
test.runIf(process.env.TEST_DATABASE_URL)(
  'whoever takes a visit back while somebody else bills it comes too late',
  async () => {
    await backend.sql('delete from service_visits')
    await backend.sql('delete from worker_tasks')
    // Written by SQL because the plan was ended by an earlier test, and addTasks makes nothing for
    // an ended plan.
    const [task] = await backend.sql(
      `insert into worker_tasks (employer, worker, title, status, schedule_id, visit_date) values ($1, $2, 'Round', 'open', $3, $4) returning id`,
      [firm, idOf('crew'), plan, day(0)],
    )
    await office.from('worker_tasks').update({ status: 'done' }).eq('id', task!.id)
    const [visit] = await backend.sql('select id from service_visits')
    const own = { id: visit!.id, invoiced: false }
    const steps = [
      () => office.from('service_visits').update({ status: 'planned' }).match(own).select('id'),
      () => office.from('service_visits').delete().match(own).select('id'),
      () => crew.from('crew_service_visits').delete().match({ id: own.id }).select('id'),
      () => office.from('worker_tasks').update({ status: 'open' }).eq('id', task!.id).select('id'),
    ]
    // Declared outside because the answers can arrive only after the transaction has ended.
    // Awaiting them inside would never finish: they wait for its lock, and it would wait for them.
    let answers: PromiseLike<{ data: unknown; error: unknown }[]>
    await backend.context.database.transaction(async (biller) => {
      await biller.query('select from service_visits for update')
      await biller.query(`insert into billed_items (owner, kind, record) values ($1, 'visit', $2)`, [firm, own.id])
      answers = Promise.all(steps.map((step) => step()))
      // Holds the commit back until four sessions are waiting for a lock. Without this, a slow
      // request could start after the billing and never meet it halfway.
      await expect
        .poll(
          async () => (await biller.query('select from pg_stat_activity where wait_event_type = $1', ['Lock'])).count,
        )
        .toBe(steps.length)
    })
    // The office's two changes match no row, and the crew's delete gives no data. The task itself
    // is updated, but the visit stays done, as the next line checks.
    expect((await answers!).map(({ data }) => data)).toEqual([[], [], null, [task]])
    expect(await backend.sql('select id, status from service_visits')).toEqual([{ id: own.id, status: 'done' }])
  },
)

test.runIf(process.env.TEST_DATABASE_URL)(
  'people who settle visits of one plan at the same moment all do',
  async () => {
    await backend.sql('delete from service_visits')
    // Twenty weekly days, from today back to day(-133).
    const days = Array.from({ length: 20 }, (_visit, week) => day(-7 * week))
    const settle = (visit_date: string) =>
      office.from('service_visits').insert({ employer: firm, schedule_id: plan, visit_date, status: 'done' })
    // All inserts are sent at once and concern the same plan, so a deadlock or a conflict between
    // them would show up as an error. Empty errors are dropped, which leaves only the real ones in
    // a failure message.
    expect((await Promise.all(days.map(settle))).flatMap(({ error }) => error ?? [])).toEqual([])
  },
)

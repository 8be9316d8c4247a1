/*
 * Drives a started backend as the crew, the office, the lead and the owner, and checks what
 * becomes of visits when crews report from their phones while the office moves, reassigns or calls
 * off the work. Steps and reports go through remote procedures, the office's changes through table
 * writes, and direct SQL sets up rows or reads what was stored. The tests share one backend, so
 * rows and texts left by one are there for the next, and their order counts. The billing test, for
 * instance, needs the seeded visit that the test of the two-step report finishes. Times sent along
 * with a report stand in for a phone that had no signal.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { type Client, keepDays, startBackend, type TestBackend } from '../../tests/backend'
import { day, firm, idOf, known } from '../seed/world'

let backend: TestBackend
let crew: Client
// With texting switched on for the whole app, a text that isn't sent can be put down to the
// customer or the stage. Invoices that already hang on jobs are deleted, so that the drafts
// counted further down are those raised here.
beforeAll(async () => {
  backend = await startBackend()
  await keepDays(backend)
  crew = backend.client('crew')
  await backend.sql(`update app_settings set sms_enabled = true`)
  await backend.sql(`delete from invoices where job_id is not null`)
})
// If the start itself fails, backend is still undefined, and the optional call keeps the clean-up
// from adding an error of its own.
afterAll(() => backend?.close())

/**
 * Three tests work on this one visit in turn: the first takes it to arrived, the one on two-step
 * reports finishes it, and the one on drafts bills it.
 */
const job = known.visit.id
/**
 * Gives back the error code in place of the data when the call is refused, so one expectation can
 * compare either. The extra arguments are spread last, which lets p_job replace the default visit.
 */
const step = async (p_stage: string, more: { p_eta_min?: number; p_job?: string } = {}) => {
  const { data, error } = await crew.rpc('worker_visit_status', { p_job: job, p_stage, ...more })
  return error ? error.code : data
}
/**
 * Reads the texts of the whole run, not those of one visit. A test that comes later has to compare
 * with a count taken beforehand.
 */
const texts = async () =>
  (await backend.sql(`select body from local.outbox where kind = 'text' order by id`)).map(({ body }) => body)
/**
 * The phone number is written on both calls, so consent is the one thing that differs between
 * them.
 */
const agree = (sms_consent: boolean) =>
  backend.sql(
    `update customers set sms_consent = $2, phone = '403-555-0100' where id = (select customer_id from private.jobs where id = $1)`,
    [job, sms_consent],
  )

test('a visit goes on stage by stage, never back, and its customer is told on the way if they agreed', async () => {
  await agree(false)
  // The visit starts out unacknowledged. This test doesn't call worker_ack_schedule, yet its last
  // expectation finds the crew in schedule_ack_by: reporting a stage counts as having seen the
  // plan.
  await backend.sql('update private.jobs set schedule_ack_at = null where id = $1', [job])
  // Nobody has set out yet, so being late has no arrival estimate to change and the estimate stays
  // null.
  expect(await step('late')).toMatchObject({ en_route_eta_min: null, sms: false })
  const left = await step('en_route', { p_eta_min: 20 })
  expect(left).toMatchObject({ en_route_at: expect.any(String), en_route_eta_min: 20, sms: false })
  expect(await texts()).toEqual([])

  // The customer agrees when the visit is already on its way. The next 'late' therefore puts 15
  // minutes in place of the 20 given before and sends the first text.
  await agree(true)
  expect(await step('late')).toMatchObject({ en_route_eta_min: 15, sms: true })
  // Saying it twice must not text the customer twice: the outbox still holds a single message
  // afterwards.
  await step('late')
  expect(await texts()).toEqual([expect.stringContaining('in about 15 minutes')])
  const { arrived_at } = await step('arrived')
  // A repeated arrival keeps the first time, and the setting out recorded before the customer
  // agreed is still the same one.
  expect(await step('arrived')).toMatchObject({ arrived_at, en_route_at: left.en_route_at })
  // Going back a stage is no error, it just has no effect: the 5 minutes are dropped, the 15 stay,
  // and no text goes out.
  expect(await step('en_route', { p_eta_min: 5 })).toMatchObject({ en_route_eta_min: 15, sms: false })
  expect(await step('late')).toMatchObject({ sms: false })
  expect(await texts()).toHaveLength(1)
  // A stage that doesn't exist gives Postgres's code for an invalid parameter, and a job that this
  // client may not report on gives the one for insufficient privilege.
  expect(await step('cancelled')).toBe('22023')
  expect(await step('done', { p_job: idOf('job Boiler service') })).toBe('42501')
  expect(await backend.sql('select schedule_ack_by from private.jobs where id = $1', [job])).toEqual([
    { schedule_ack_by: idOf('crew') },
  ])
})

test('a visit on another day or with a colleague begins anew', async () => {
  const moved = idOf('job Basin faucets, two bathrooms')
  // Writes as the office does, through the table, and returns the two marks as they stand after
  // the update, so a reset made during the write shows in the answer.
  const move = async (change: object) =>
    (
      await backend
        .client('office')
        .from('jobs')
        .update(change)
        .eq('id', moved)
        .select('client_confirmed_at, en_route_at')
    ).data![0]
  const told = expect.any(String)
  // Sets both marks again before the next change, as otherwise a null could be left over from the
  // change before.
  const go = async () => {
    await step('confirmed', { p_job: moved })
    await step('en_route', { p_job: moved })
  }
  await go()
  // Another hour on the same day clears nothing. Another day clears both marks, since the customer
  // confirmed a day that no longer holds.
  expect(await move({ scheduled_start_time: '10:00' })).toEqual({ client_confirmed_at: told, en_route_at: told })
  expect(await move({ scheduled_date: day(9) })).toEqual({ client_confirmed_at: null, en_route_at: null })
  await go()
  // The customer's confirmation is about the day and outlives a change of worker, while being on
  // the way belongs to the person who set out.
  expect(await move({ lead_worker: idOf('lead') })).toEqual({ client_confirmed_at: told, en_route_at: null })
  // The steps below are sent by the crew's client, so the visit has to be theirs again first.
  await move({ lead_worker: idOf('crew') })
  await go()
  await step('arrived', { p_job: moved })
  // Having arrived makes no difference to the job itself: on its new day it is unconfirmed and
  // nobody is on the way.
  expect(await move({ scheduled_date: day(10) })).toEqual({ client_confirmed_at: null, en_route_at: null })
})

test('a visit that has moved is gone to by nobody, and what was done there without signal is kept', async () => {
  // p_day is the day the phone believes in. The row is put on day(7) below, so calls that carry
  // this object speak of a day the job has left.
  const visit = { p_job: idOf('job Basin faucets, two bathrooms'), p_day: day(0) }
  // The test before moved this same job about after an arrival, so days kept for it are cleared
  // away first.
  await backend.sql('delete from job_days where job_id = $1', [visit.p_job])
  await backend.sql(
    `update private.jobs set scheduled_date = $2, en_route_at = null, arrived_at = null, work_done_at = null where id = $1`,
    [visit.p_job, day(7)],
  )
  // The office's are among them.
  const toCustomers = async () => (await texts()).filter((text) => !text.startsWith('Somebody was there already'))
  // The outbox already holds texts from earlier tests, so the check at the end is that this number
  // hasn't grown.
  const before = (await toCustomers()).length
  const tell = (p_stage: string, p_at = new Date()) =>
    crew.rpc('worker_visit_status', { ...visit, p_stage, p_at: p_at.toISOString() })
  // Sent with the present time, all three stages are refused, and the message names the move so
  // that the person knows why.
  for (const stage of ['en_route', 'arrived', 'done']) {
    expect((await tell(stage)).error?.message).toContain('This visit was moved to ')
  }
  const report = { ...visit, p_report: { notes: 'Done' } }
  expect((await crew.rpc('worker_visit_report', report)).error?.message).toContain('moved')
  // Three hours back, 3 × 3,600,000 ms. Having set out then is still refused, but having arrived
  // then is accepted: being on site is a fact worth keeping, being on the road to a visit that has
  // moved is not.
  const earlier = new Date(Date.now() - 3 * 3_600_000)
  expect((await tell('en_route', earlier)).error?.message).toContain('moved')
  const { data } = await tell('arrived', earlier)
  // The stored time is the one the phone sent, not the moment the call came in. Both sides are
  // compared as milliseconds, so the text format of the date doesn't matter.
  expect(Date.parse((data as any).arrived_at)).toBe(earlier.getTime())
  // This very report was refused a moment ago. It goes through now because an arrival on that day
  // is on record.
  expect((await crew.rpc('worker_visit_report', report)).error).toBeNull()
  // The customer was expecting somebody on the new day, so what is entered afterwards about the
  // old one must not text them.
  expect(await toCustomers()).toHaveLength(before)
  const heard = await backend.sql(
    `select recipient from notifications where title like 'Somebody was there already: Basin%'`,
  )
  // Others may have been notified as well, so the list is narrowed to the office, which must hear
  // of it exactly once.
  const told = heard.filter(({ recipient }) => recipient === idOf('office'))
  expect(told, 'whoever is still sent there needn’t go').toHaveLength(1)
})

test('nobody has seen a plan that was made after they looked', async () => {
  const p_job = idOf('job Basin faucets, two bathrooms')
  // Writes the plan by SQL and clears the acknowledgement along with it, so that each case starts
  // from a plan nobody has seen.
  const plan = (date: string, start: string | null) =>
    backend.sql(
      `update private.jobs set scheduled_date = $2, scheduled_start_time = $3, schedule_ack_at = null, en_route_at = null where id = $1`,
      [p_job, date, start],
    )
  // Returns the message of a refusal, or undefined when the acknowledgement was taken.
  const see = async (seen: { p_day?: string; p_start?: string | null }) =>
    (await crew.rpc('worker_ack_schedule', { p_job, ...seen })).error?.message
  const isSeen = async () =>
    (await backend.sql('select schedule_ack_at is not null as seen from private.jobs where id = $1', [p_job]))[0]!.seen
  await plan(day(3), '14:00')
  // The plan is day(3) at 14:00. The three outdated views differ from it in the day, in the hour,
  // and in having had no hour at all. A null start is thus compared as a value, unlike a start
  // that isn't sent.
  for (const old of [
    { p_day: day(2), p_start: '14:00' },
    { p_day: day(3), p_start: '09:00' },
    { p_day: day(3), p_start: null },
  ]) {
    expect(await see(old)).toContain('This visit was moved to')
  }
  // A refusal must leave no trace, or the office would take the new plan for seen.
  expect(await isSeen()).toBe(false)
  expect(await see({ p_day: day(3), p_start: '14:00' })).toBeUndefined()
  expect(await isSeen()).toBe(true)
  // An older page says nothing of the day.
  await plan(day(3), null)
  expect([await see({}), await isSeen()]).toEqual([undefined, true])
})

test('a visit that was called off while somebody was there without signal has taken place', async () => {
  const id = idOf('called off too late')
  // The job is inserted as already called off, with active false, on the crew's own schedule for
  // today.
  await backend.sql(
    `insert into private.jobs (id, employer, name, lead_worker, scheduled_date, active) values ($1, $2, 'Late drain', $3, $4, false)`,
    [id, firm, idOf('crew'), day(0)],
  )
  // The argument says how many minutes ago the work was done. With 0 it falls after the calling
  // off and is refused, with 20 it falls before and is accepted.
  const report = (minutes: number) => {
    const p_at = new Date(Date.now() - minutes * 60_000).toISOString()
    return crew.rpc('worker_visit_report', { p_job: id, p_report: { notes: 'Cleared' }, p_day: day(0), p_at })
  }
  expect((await report(0)).error?.message).toContain('was called off')
  expect((await report(20)).error).toBeNull()
  // The accepted report takes the calling off back: the job is active again, as work was done on
  // it.
  expect(await backend.sql('select active from private.jobs where id = $1', [id])).toEqual([{ active: true }])
  const heard = await backend.sql(
    `select recipient from notifications where title = 'Called off, but done: Late drain'`,
  )
  expect(heard).toContainEqual({ recipient: idOf('office') })
  // The notice for a visit that was moved must not come on top of the one for a visit called off.
  // The select names no columns because an empty list of rows is all that is asked for.
  expect(await backend.sql(`select from notifications where title = 'Somebody was there already: Late drain'`)).toEqual(
    [],
  )
})

test('whoever needn’t go any more hears of it', async () => {
  const office = backend.client('office')
  // Cuts each title at the first ' on ' or ': ', which leaves the kind of notice without day or
  // name. Ordering by time of creation lets the whole course be compared as one list.
  const heard = async () =>
    (
      await backend.sql(
        `select title from notifications where recipient = $1 and body like 'Free afternoon%' order by created_at`,
        [idOf('crew')],
      )
    ).map(({ title }) => title.split(/ on |: /)[0])
  const id = idOf('free afternoon')
  // This local job hides the shared visit of the same name for the rest of the test.
  const job = { id, employer: firm, name: 'Free afternoon', lead_worker: idOf('crew'), scheduled_date: day(1) }
  const change = (to: object) => office.from('jobs').update(to).eq('id', id)
  await office.from('jobs').insert(job)
  // Another record of the same person is no colleague.
  const record = idOf('older record of the crew')
  // The second profile takes its email from the crew's own, which is what ties the two records to
  // one person.
  await backend.sql(
    `insert into private.profiles (id, role, employer, managed, email) select $1, 'worker', $2, true, email from private.profiles where id = $3`,
    [record, firm, idOf('crew')],
  )
  // Going over to the other record and back is expected to tell nobody anything, as the same
  // person goes either way.
  await change({ lead_worker: record })
  await change({ lead_worker: idOf('crew') })
  await change({ lead_worker: idOf('lead') })
  await change({ lead_worker: idOf('crew') })
  await change({ lead_worker: null })
  await change({ lead_worker: idOf('crew') })
  await change({ active: false })
  await change({ active: true })
  await change({ scheduled_date: null })
  await change({ scheduled_date: day(2) })
  await office.from('jobs').delete().eq('id', id)
  const [planned, off] = ['Visit', 'Called off']
  // Twelve writes make ten notices, as the two between records of one person are silent. The
  // insert gives 'Visit', the lead 'Given to a colleague', the return 'Visit', nobody 'No longer
  // yours', and the next return 'Visit' again. Calling off, unscheduling and deleting then each
  // give 'Called off', with a 'Visit' after the first two.
  const given = [planned, 'Given to a colleague', planned, 'No longer yours']
  expect(await heard()).toEqual([...given, planned, off, planned, off, planned, off])
})

test('the two steps of a report add up, and the second one finishes the visit', async () => {
  // Files one step of the report on the shared visit. Photos are further arguments of the call and
  // not part of p_report, so they are spread in beside it.
  const file = async (p_report: object, p_stage: string, photos = {}) =>
    (await crew.rpc('worker_visit_report', { p_job: job, p_report, p_stage, ...photos })).data
  expect(await file({ arrival_notes: 'Wet floor' }, 'pre', { p_photo_before: 'before.jpg' })).toMatchObject({
    work_done_at: null,
  })
  const flagged = { notes: 'New faucet', followup: true, followup_note: 'Order a strainer' }
  const done = await file(flagged, 'done')
  // The arrival notes weren't sent a second time and still stand: a step adds its keys to the
  // stored report and doesn't replace it.
  expect(done).toMatchObject({ report: { arrival_notes: 'Wet floor', ...flagged }, work_done_at: expect.any(String) })
  // A key sent as null does overwrite, so notes can be emptied. The time of finishing stays that
  // of the first 'done', however often the report is corrected.
  expect(await file({ notes: null }, 'done')).toMatchObject({
    report: { notes: null },
    work_done_at: done.work_done_at,
  })
  // The photo came with the first step alone, and the later calls without one have left it in
  // place.
  expect(await backend.sql('select photo_before from private.jobs where id = $1', [job])).toEqual([
    { photo_before: 'before.jpg' },
  ])
  const told = await backend.sql(`select recipient, body from notifications where title like 'Follow-up needed%'`)
  const body = 'Dana Whitford: Order a strainer'
  // Both the owner and the office must be told of the follow-up. Order doesn't matter, and further
  // recipients wouldn't fail the test.
  expect(told).toEqual(expect.arrayContaining(['owner', 'office'].map((who) => ({ recipient: idOf(who), body }))))
  // A key that the report doesn't know is refused as an invalid parameter and not silently stored.
  expect((await crew.rpc('worker_visit_report', { p_job: job, p_report: { price: 5 } })).error?.code).toBe('22023')
})

test('work that takes another day begins anew there, and the first day stays in the record', async () => {
  const id = idOf('takes two days')
  await backend.sql(
    `insert into private.jobs (id, employer, name, lead_worker, scheduled_date) values ($1, $2, 'Two bathrooms', $3, $4)`,
    [id, firm, idOf('crew'), day(0)],
  )
  // p_day says which day's work is meant, whatever day the job stands on when the call arrives.
  const report = (notes: string, p_day: string) =>
    crew.rpc('worker_visit_report', { p_job: id, p_report: { notes }, p_day, p_at: new Date().toISOString() })
  const plan = async (scheduled_date: string | null) =>
    (await backend.client('office').from('jobs').update({ scheduled_date }).eq('id', id).select('*')).data![0]!
  // Lists the notes of the days kept apart from the job. A day is kept there once the job has
  // moved on from it with work done.
  const days = async () =>
    (await backend.client('office').from('job_days').select('*').eq('job_id', id)).data!.map(
      ({ report }) => report.notes,
    )
  await report('Tiled the first', day(0))
  const told = async () =>
    (
      await backend.sql(
        `select from notifications where recipient = $1 and title like 'Visit on%' and body like 'Two bath%'`,
        [idOf('crew')],
      )
    ).length
  // The count is taken before the move, since the insert may have told the crew of the visit
  // already.
  const before = await told()

  // The job goes to its second day blank. Its finish and report haven't been lost, they stand in
  // job_days under day(0), as the next steps show.
  expect(await plan(day(1))).toMatchObject({ work_done_at: null, report: null })
  expect(await told(), 'whoever goes hears of it').toBe(before + 1)
  // The job is on day(1) by now, but the report names day(0). It must correct the kept day and
  // leave the job's new day open.
  expect((await report('Tiled the first, and grouted it', day(0))).data, 'sent late').toMatchObject({
    work_done_at: expect.any(String),
    report: { notes: 'Tiled the first, and grouted it' },
  })
  expect(await days()).toEqual(['Tiled the first, and grouted it'])
  // With the second day dropped, the kept one moves back into the job: it stands on day(0) with
  // its report, and job_days is empty again.
  expect(await plan(null), 'nobody went').toMatchObject({
    scheduled_date: day(0),
    report: { notes: 'Tiled the first, and grouted it' },
  })
  expect(await days()).toEqual([])
  await plan(day(1))
  // Moving on and coming back to the same day ends in the same place, with the work still marked
  // as done.
  expect(await plan(day(0)), 'put back').toMatchObject({ work_done_at: expect.any(String) })
  await plan(day(2))
  // Moved on once more, the job has a kept day that refers to it. Deleting it runs into the
  // foreign key, which is what protects the first day's report.
  const gone = await backend.client('office').from('jobs').delete().eq('id', id)
  expect(gone.error?.code, 'the report of the first day would go').toBe('23503')
  // The job stands on day(2), and its finish is now dated two days ahead as well. Moving it to
  // day(1) must keep that finish on the job and add no second row to job_days: the date is being
  // corrected, no further day begun.
  await backend.sql(`update private.jobs set work_done_at = now() + interval '2 days' where id = $1`, [id])
  expect(await plan(day(1)), 'a day put right is no new one').toMatchObject({ work_done_at: expect.any(String) })
  expect(await days()).toHaveLength(1)

  // Asks for day(0) alone, while the job now stands on day(1). The work must show among the days
  // of that range, and the job itself must not show among its jobs.
  const { data: schedule } = (await backend.client('office').rpc('schedule_between', {
    p_business: firm,
    p_from: day(0),
    p_to: day(0),
  })) as { data: any }
  expect(schedule.days, 'what was done stands on its day').toContainEqual(
    expect.objectContaining({ job_id: id, scheduled_date: day(0), lead_worker: idOf('crew'), reported: true }),
  )
  expect(schedule.jobs.map((job: any) => job.id)).not.toContain(id)
})

test('a visit that is moved on while somebody is there is still to come once they wrap up', async () => {
  const office = backend.client('office')
  const id = idOf('moved on')
  const plan = async (scheduled_date: string | null) =>
    (await office.from('jobs').update({ scheduled_date }).eq('id', id).select('*')).data![0]!
  // Looks the job up in what the phone loads at the start. It is undefined when the job isn't in
  // that list.
  const onPhone = async () => {
    const { jobs } = (await crew.rpc('crew_start')).data as { jobs: { id: string }[] }
    return jobs.find((known) => known.id === id)
  }
  const wrapUp = (notes: string) =>
    crew.rpc('worker_visit_report', { p_job: id, p_report: { notes }, p_day: day(0), p_at: new Date().toISOString() })
  await backend.sql(
    `insert into private.jobs (id, employer, name, lead_worker, scheduled_date) values ($1, $2, 'Long drain', $3, $4)`,
    [id, firm, idOf('crew'), day(0)],
  )
  await step('arrived', { p_job: id })
  await plan(day(1))
  // The office has the job on day(1), but an arrival without a finish is still open on day(0), and
  // the phone keeps showing that one.
  expect(await onPhone(), 'whoever is there finishes today').toMatchObject({ scheduled_date: day(0) })
  await wrapUp('Half of it')
  // Sending the report again replaces the first text for day(0), and the list of days below still
  // has a single entry.
  await wrapUp('Half of it, sent again')
  // Once today is wrapped up the phone goes on to the next day, which is blank, and carries the
  // finished one along under days.
  expect(await onPhone()).toMatchObject({
    scheduled_date: day(1),
    arrived_at: null,
    work_done_at: null,
    days: [{ scheduled_date: day(0), report: { notes: 'Half of it, sent again' } }],
  })
  // No second day is wanted after all, so the job falls back on the day that was worked and counts
  // as done.
  expect(await plan(null), 'nothing was left').toMatchObject({
    scheduled_date: day(0),
    work_done_at: expect.any(String),
  })

  // Takes the finish away by SQL, which leaves somebody on site. The job is then unscheduled
  // before they report, and putting it back on day(0) has to bring that report back into the job,
  // with nothing left in job_days.
  await backend.sql('update private.jobs set work_done_at = null where id = $1', [id])
  await plan(null)
  await wrapUp('All of it')
  expect(await plan(day(0)), 'taken off meanwhile').toMatchObject({ work_done_at: expect.any(String) })
  expect((await office.from('job_days').select('id').eq('job_id', id)).data).toEqual([])
})

describe('whoever is at a visit finishes it, whatever the office does with it meanwhile', () => {
  const [lead, me] = [idOf('lead'), idOf('crew')]
  const report = { notes: 'New valve', materials: '2 elbows' }
  // Gives the job only when it is this person's: one of their records leads it or is assigned to
  // it, or the job is among those they crew. Being in the list is not enough, so a job that was
  // merely sent along counts as not shown.
  const onPhone = async (who: 'crew' | 'lead', id: string) => {
    const { jobs, on_jobs, selves } = (await backend.client(who).rpc('crew_start')).data as any
    const job = jobs.find((known: { id: string }) => known.id === id)
    const isMine =
      [job?.lead_worker, job?.assigned_to].some((person) => selves.includes(person)) || on_jobs.includes(id)
    return isMine ? job : undefined
  }
  // Three states to compare with: a visit nobody has begun, one with somebody on site today, and
  // that same one finished. In the last, work_done_at comes after the spread and so replaces the
  // null.
  const open = { arrived_at: null, work_done_at: null, en_route_at: null, report: null }
  const there = { scheduled_date: day(0), arrived_at: expect.any(String), work_done_at: null }
  const done = { ...there, work_done_at: expect.any(String), report, photo_after: 'after.jpg' }

  // Each row has a name, the office's change, and what the lead's phone should show afterwards.
  // Undefined stands for changes after which no colleague goes there.
  test.each<[string, object, next: object | undefined]>([
    [
      'moved and given to a colleague',
      { scheduled_date: day(1), lead_worker: lead },
      { scheduled_date: day(1), ...open },
    ],
    ['given to a colleague', { lead_worker: lead }, { scheduled_date: day(0), ...open }],
    ['given to nobody', { lead_worker: null }, undefined],
    ['taken off the schedule', { scheduled_date: null }, undefined],
    ['called off', { active: false }, undefined],
    ['given to a colleague and called off', { lead_worker: lead, active: false }, undefined],
  ])('%s', async (what, change, next) => {
    // Runs each change in both orders. With signal the arrival reaches the backend before the
    // office's change, without signal after it but dated before. The outcome on the phones must be
    // the same.
    for (const offline of [false, true]) {
      const id = idOf(`${what} ${offline}`)
      await backend.sql(
        `insert into private.jobs (id, employer, name, lead_worker, scheduled_date) values ($1, $2, $3, $4, $5)`,
        [id, firm, what, me, day(0)],
      )
      // Without signal the arrival is dated 30 minutes back and the wrap-up 20, so both lie before
      // the office's change and in their true order. With signal both carry the present time.
      const late = (minutes: number) =>
        offline ? new Date(Date.now() - minutes * 60_000).toISOString() : new Date().toISOString()
      const arrive = () =>
        crew.rpc('worker_visit_status', { p_job: id, p_stage: 'arrived', p_day: day(0), p_at: late(30) })
      const wrapUp = (more = {}) => {
        const filed = { p_report: { ...report, ...more }, p_photo_after: 'after.jpg' }
        return crew.rpc('worker_visit_report', { p_job: id, ...filed, p_day: day(0), p_at: late(20) })
      }
      if (!offline) expect((await arrive()).error).toBeNull()
      expect((await backend.client('office').from('jobs').update(change).eq('id', id)).error).toBeNull()
      if (offline) expect((await arrive()).error).toBeNull()

      expect(await onPhone('crew', id)).toMatchObject(there)
      // The colleague's visit is a separate one. It must look untouched while the crew is still on
      // site, and again further down once they have reported.
      if (next) expect(await onPhone('lead', id)).toMatchObject(next)
      expect((await wrapUp()).data).toMatchObject({ work_done_at: expect.any(String), report })
      expect(await onPhone('crew', id)).toMatchObject(done)
      // A finished report can still be corrected by the person who was there, even though the job
      // has gone to somebody else.
      expect((await wrapUp({ notes: 'New valve, tested' })).data.report.notes).toBe('New valve, tested')
      if (next) expect(await onPhone('lead', id)).toMatchObject(next)
      // A notice that the visit was given away is due when the office didn't yet know of the
      // arrival. Both passes use the same job name, so the one with signal has to run first: it
      // expects none, and the second would otherwise find its own notice counted there.
      const heard = `select from notifications where recipient = $1 and title like 'Given to%' and body like $2 || '%'`
      expect(await backend.sql(heard, [me, what]), 'told before they drive').toHaveLength(offline && next ? 1 : 0)
    }
  })

  // Here the lead leads the visit and the crew's person is on it through job_crew, so either of
  // the two can be taken off separately.
  const insert = async (what: string) => {
    const id = idOf(what)
    await backend.sql(
      `insert into private.jobs (id, employer, name, lead_worker, scheduled_date) values ($1, $2, $3, $4, $5)`,
      [id, firm, what, lead, day(0)],
    )
    await backend.client('office').from('job_crew').insert({ employer: firm, job_id: id, worker: me }).throwOnError()
    return id
  }
  const tell = (who: 'crew' | 'lead', p_job: string, p_stage: string) =>
    backend.client(who).rpc('worker_visit_status', { p_job, p_stage, p_day: day(0), p_at: new Date().toISOString() })

  test('one of several', async () => {
    const office = backend.client('office')
    const takeOff = (id: string) => office.from('job_crew').delete().match({ job_id: id, worker: me }).throwOnError()
    const wrapUp = (p_job: string) =>
      crew.rpc('worker_visit_report', { p_job, p_report: report, p_day: day(0), p_at: new Date().toISOString() })

    // Taken off before anybody had arrived, the person has no part in the visit: it is gone from
    // their phone, and their report is refused.
    const early = await insert('Taken off before anybody went')
    await takeOff(early)
    await tell('lead', early, 'arrived')
    expect(await onPhone('crew', early)).toBeUndefined()
    expect((await wrapUp(early)).error?.message).toContain("isn't yours any more")

    // The lead's arrival counts for the whole crew of that moment. Whoever is taken off afterwards
    // still has the visit, and their report finishes it for the lead too.
    const late = await insert('Taken off on site')
    await tell('lead', late, 'arrived')
    await takeOff(late)
    expect(await onPhone('crew', late)).toMatchObject(there)
    expect((await wrapUp(late)).error).toBeNull()
    expect(await onPhone('lead', late)).toMatchObject({ ...there, work_done_at: expect.any(String), report })

    // The leader and the day change but the crew stays on the job. So the crew's person finishes
    // today and then has tomorrow's visit, while the former lead is left with the finished one.
    const given = await insert('Given on, with its crew')
    await tell('lead', given, 'arrived')
    const tomorrow = { scheduled_date: day(1), lead_worker: idOf('marc') }
    await office.from('jobs').update(tomorrow).eq('id', given).throwOnError()
    expect(await onPhone('crew', given)).toMatchObject(there)
    expect((await wrapUp(given)).error).toBeNull()
    expect(await onPhone('crew', given), 'they go there again').toMatchObject({ ...tomorrow, ...open })
    expect(await onPhone('lead', given)).toMatchObject({ ...there, work_done_at: expect.any(String), report })
    // Elsewhere a report on a called-off job makes it active again. Here the work was already
    // finished and the report merely corrects it, so the calling off has to stand.
    await office.from('jobs').update({ active: false }).eq('id', given).throwOnError()
    expect((await wrapUp(given)).error).toBeNull()
    const { data } = await office.from('jobs').select('active').eq('id', given)
    expect(data, 'only its report was put right').toEqual([{ active: false }])
  })

  test('and the office does where they forgot to say so', async () => {
    const office = backend.client('office')
    const id = await insert('Left open yesterday')
    const plan = (scheduled_date: string | null) =>
      office.from('jobs').update({ scheduled_date }).eq('id', id).throwOnError()
    await tell('lead', id, 'arrived')
    await plan(day(1))
    // Ages the day that the move left open, its date as well as its arrival, so that it looks like
    // a visit from yesterday that nobody closed.
    const left = `update job_days set scheduled_date = $2, arrived_at = now() - interval '1 day' where job_id = $1`
    await backend.sql(left, [id, day(-1)])
    // The range starts today, yet yesterday's unfinished day has to be in the answer, or the
    // office would have no way to notice it.
    const ahead = { p_business: firm, p_from: day(0), p_to: null }
    const { days } = (await office.rpc('schedule_between', ahead)).data as any
    const [asked] = days.filter(({ job_id }: { job_id: string }) => job_id === id)
    expect(asked).toMatchObject({ scheduled_date: day(-1), lead_worker: lead })
    // The field is left out and not sent as null, which tells a day without a known finish from
    // one that is reported done.
    expect(asked.work_done_at, 'nobody knows that').toBeUndefined()
    // The office enters the finish on the kept day itself. Unscheduling the job then brings it
    // back to day(-1) as finished work.
    await office.from('job_days').update({ work_done_at: new Date().toISOString() }).eq('id', asked.id).throwOnError()
    await plan(null)
    const { data } = await office.from('jobs').select('scheduled_date, work_done_at').eq('id', id)
    expect(data).toEqual([{ scheduled_date: day(-1), work_done_at: expect.any(String) }])
  })

  test('and whoever forgot to say so has the next day before them, and the report of theirs to finish', async () => {
    const id = await insert('Forgotten on site')
    const plan = (change: object) => backend.client('office').from('jobs').update(change).eq('id', id).throwOnError()
    // Lets a night pass by shifting the dates and not the clock. The kept days go first: in the
    // third call the job moves from day(1) to day(0), where a kept day still stands until it has
    // been shifted to day(-1).
    const sleep = async () => {
      await backend.sql('update job_days set scheduled_date = scheduled_date - 1 where job_id = $1', [id])
      await backend.sql('update private.jobs set scheduled_date = scheduled_date - 1 where id = $1', [id])
    }
    await tell('lead', id, 'arrived')
    // Planned for day(2), the job is on day(1) after one night, so there is nothing to do today
    // and the open visit of yesterday stays in front. After the second night the job falls on
    // today and takes its place.
    await plan({ scheduled_date: day(2) })
    await sleep()
    expect(await onPhone('lead', id), 'nobody goes there today').toMatchObject({ ...there, scheduled_date: day(-1) })
    await sleep()
    // The forgotten day is now two days back and still unfinished. It goes along under days, where
    // its report can be completed.
    const forgotten = { scheduled_date: day(-2), work_done_at: null }
    for (const who of ['lead', 'crew'] as const) {
      expect(await onPhone(who, id)).toMatchObject({ ...open, scheduled_date: day(0), days: [forgotten] })
    }
    await tell('lead', id, 'arrived')
    await plan({ scheduled_date: day(1) })
    // The lead arrived again today before the job was moved on, so today's visit is shown and the
    // older one stays beside it.
    expect(await onPhone('lead', id), 'there again').toMatchObject({ ...there, days: [forgotten] })
    await plan({ lead_worker: idOf('marc') })
    await sleep()
    expect(await onPhone('lead', id), 'a colleague goes on').toMatchObject({ ...there, scheduled_date: day(-1) })
    // The crew's person is still on the job and has today's visit, now with both open days behind
    // it: day(-3), the one first forgotten, and day(-1).
    expect(await onPhone('crew', id)).toMatchObject({ ...open, scheduled_date: day(0), days: [{}, {}] })

    // The lead no longer leads the job but was there on both days, and may still file for each.
    // After that no past day is left on the crew's phone.
    for (const p_day of [day(-1), day(-3)]) {
      const filed = { p_job: id, p_report: report, p_day, p_at: new Date().toISOString() }
      await backend.client('lead').rpc('worker_visit_report', filed).throwOnError()
    }
    expect(await onPhone('crew', id)).toMatchObject({ ...open, scheduled_date: day(0), days: null })
  })

  test('two of them without signal, when it is moved and called off', async () => {
    const office = backend.client('office')
    const id = await insert('Two without signal')
    // Ties the job to a request whose message holds the gate code, so the test can see whether
    // that note still reaches people on site.
    await backend.sql(
      `with asked as (insert into quote_requests (owner, customer_name, email, service, message)
         values ($1, 'Ann Roy', 'ann@home.test', 'Drain', 'Gate 4471') returning id)
       update private.jobs set source_quote_id = asked.id from asked where jobs.id = $2`,
      [firm, id],
    )
    const change = (to: object) => office.from('jobs').update(to).eq('id', id).throwOnError()
    const at = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()
    // Arrivals 30 and 20 minutes ago and a finish 10 minutes ago, all before the office's two
    // changes that follow.
    const [first, second, end] = [at(30), at(20), at(10)]
    const late = (who: 'crew' | 'lead', p_stage: string, p_at: string) =>
      backend
        .client(who)
        .rpc('worker_visit_status', { p_job: id, p_stage, p_day: day(0), p_at })
        .throwOnError()
    await change({ scheduled_date: day(1) })
    await change({ active: false })
    // The later arrival is reported first, and the earlier one must then replace it. Both phones
    // end up with the time from 30 minutes ago.
    await late('lead', 'arrived', second)
    await late('crew', 'arrived', first)
    for (const who of ['lead', 'crew'] as const) {
      // The arrival is taken out of the object because it is compared as an instant, while the
      // rest is matched as it is.
      const { arrived_at, ...shown } = await onPhone(who, id)
      expect(shown).toMatchObject({ scheduled_date: day(0), work_done_at: null })
      expect(Date.parse(arrived_at), 'whoever was there first may tell of it last').toBe(Date.parse(first))
      const { data } = await backend.client(who).rpc('crew_views', { p_parts: ['papers'], p_today: null })
      expect((data as any).papers).toContainEqual({ job_id: id, note: 'Gate 4471' })
    }
    await late('lead', 'done', end)
    // After the finish the office tries to unschedule the job. It has to come out active and on
    // day(0): both the calling off and the move give way to work that was done.
    await change({ scheduled_date: null })
    const { data } = await office.from('jobs').select('active, scheduled_date, work_done_at').eq('id', id)
    expect(data, 'what was done leaves no schedule').toEqual([
      { active: true, scheduled_date: day(0), work_done_at: expect.any(String) },
    ])
  })

  test('with somebody else the same day, and once it is theirs again', async () => {
    const give = async (id: string, lead_worker: string) =>
      void (await backend.client('office').from('jobs').update({ lead_worker }).eq('id', id).throwOnError())
    const id = await insert('Taken over by a colleague')
    await tell('lead', id, 'arrived')
    await give(id, idOf('marc'))
    // This finishes the visit that the lead began. The new leader's visit on the same day is a
    // second one, and the crew's person, still on the job, sees it as not begun.
    await tell('crew', id, 'done')
    expect(await onPhone('crew', id), 'they stay on, with whoever comes').toMatchObject({
      ...open,
      lead_worker: idOf('marc'),
    })
    // The same stages run through once more on the same day, now for the second visit, and must
    // not be taken for repeats of the first.
    await tell('crew', id, 'en_route')
    await tell('crew', id, 'arrived')
    expect(await onPhone('crew', id)).toMatchObject(there)
    await tell('crew', id, 'done')
    expect(await onPhone('crew', id)).toMatchObject({ ...there, work_done_at: expect.any(String) })

    const led = await insert('Led on by one of its crew')
    await tell('lead', led, 'arrived')
    // The new leader was on the crew when the lead arrived, so they are already there. No second
    // visit begins, and their 'done' finishes the one they are in.
    await give(led, me)
    await tell('crew', led, 'done')
    expect(await onPhone('crew', led), 'the work is done').toMatchObject({ ...there, work_done_at: expect.any(String) })

    const back = await insert('Given back on site')
    // Without the crew entry the two people share no visit. The lead's arrival and the later one
    // of the crew's person therefore belong to each of them alone.
    await backend.client('office').from('job_crew').delete().eq('job_id', back).throwOnError()
    await tell('lead', back, 'arrived')
    await give(back, me)
    await tell('crew', back, 'arrived')
    await give(back, lead)
    // The job is back with the lead, whose own arrival is still open. Finishing that must close
    // the job for them and not leave a fresh visit waiting.
    await tell('lead', back, 'done')
    expect(await onPhone('lead', back), 'they needn’t go again').toMatchObject({
      ...there,
      work_done_at: expect.any(String),
    })
  })
})

test('whoever was taken off a project finishes their visit, and neither hears, reads nor leads it any more', async () => {
  const { id } = known.project
  const path = `${firm}/job_${id}/plan.pdf`
  await backend.sql(`insert into storage.objects (bucket_id, name) values ('project-docs', $1)`, [path])
  // Tries six ways into a project at once: the jobs offered for chat, its channel, the messages,
  // the papers in the table, those on the phone, and a signed link to the file. One object makes
  // it plain which way is open when it shouldn't be.
  const opened = async (who: 'crew' | 'lead') => {
    const client = backend.client(who)
    const { data: jobs } = await client.rpc('chat_jobs')
    const { data: channel } = await client.rpc('chat_ensure_job_channel', { p_job: id })
    const { papers } = (await client.rpc('crew_views', { p_parts: ['papers'], p_today: null })).data as any
    const thread = { p_channel: idOf('channel Kensington'), p_limit: 1 }
    return {
      offered: jobs!.some((job) => job.id === id),
      channel: Boolean(channel),
      messages: (await client.rpc('chat_thread', thread)).data!.length,
      papers: (await client.from('project_docs').select('id').eq('job_id', id)).data!.length,
      onPhone: papers.filter((paper: { job_id: string }) => paper.job_id === id).length,
      file: !(await client.storage.from('project-docs').createSignedUrl(path, 60)).error,
    }
  }
  const all = { offered: true, channel: true, messages: 1, papers: 1, onPhone: 1, file: true }
  const nothing = { offered: false, channel: false, messages: 0, papers: 0, onPhone: 0, file: false }
  // Shows first that the person has it all, since otherwise the closed doors below would prove
  // nothing about being taken off.
  expect(await opened('crew')).toEqual(all)
  const office = backend.client('office')
  await office
    .from('job_crew')
    .delete()
    .match({ job_id: id, worker: idOf('crew') })
    .throwOnError()
  expect(await opened('crew')).toEqual(nothing)
  // Both stages are dated before the person was taken off and are accepted. They record the visit
  // but must not open the project again, and the lead's access stays as it was.
  for (const [p_stage, minutes] of [
    ['arrived', 30],
    ['done', 10],
  ] as const) {
    const p_at = new Date(Date.now() - minutes * 60_000).toISOString()
    const { error } = await crew.rpc('worker_visit_status', { p_job: id, p_stage, p_day: day(0), p_at })
    expect(error).toBeNull()
    expect(await opened('crew'), p_stage).toEqual(nothing)
    expect(await opened('lead'), p_stage).toEqual(all)
  }
  // Moving the project and then unscheduling it changes whose visit is whose, so the access of
  // both is checked once more.
  for (const scheduled_date of [day(5), null]) await office.from('jobs').update({ scheduled_date }).eq('id', id)
  expect(await opened('crew'), 'taken off the schedule').toEqual(nothing)
  expect(await opened('lead')).toEqual(all)
})

test('the crew bills no visit that it hasn’t finished', async () => {
  // The firm allows its crew to invoice, so the refusal below can come only from the visit being
  // unfinished.
  await backend.sql('update client_settings set worker_can_invoice = true where client_id = $1', [firm])
  const [{ id }] = (await backend.sql(
    `insert into private.jobs (employer, name, lead_worker, scheduled_date, contract_value, arrived_at)
     values ($1, 'Half a bathroom', $2, current_date, 900, now()) returning id`,
    [firm, idOf('crew')],
  )) as [{ id: string }]
  const raise = async () => (await crew.rpc('worker_invoice_visit', { p_job: id })).error?.message
  expect(await raise()).toBe('Finish the visit first.')
  // The refused attempt must not leave a half-made invoice behind.
  expect(await backend.sql('select from invoices where job_id = $1', [id])).toEqual([])
  await step('done', { p_job: id })
  expect(await raise()).toBeUndefined()
})

test('the crew raises one draft of a finished visit, where it may, and learns no amount', async () => {
  const raise = () => crew.rpc('worker_invoice_visit', { p_job: job })
  // The visit is finished by now, so this refusal is about the firm's setting and carries the code
  // for insufficient privilege.
  await backend.sql('update client_settings set worker_can_invoice = false where client_id = $1', [firm])
  expect((await raise()).error?.code).toBe('42501')
  await backend.sql('update client_settings set worker_can_invoice = true, mileage_rate = 0.7 where client_id = $1', [
    firm,
  ])
  const drive = { p_job: job, p_km: 12.5, p_from: 'En route start', p_to: 'Site', p_purpose: 'To site' }
  // 12.5 km at the rate of 0.7 set above make 8.75, which comes back below as the travel line of
  // the invoice.
  expect((await crew.rpc('worker_log_mileage', drive)).data).toMatchObject({ km: 12.5, amount: 8.75 })
  // Two requests at once, as from a double tap. Both must get the same number, and exactly one may
  // say that it made the draft.
  const answers = await Promise.all([raise(), raise()])
  const number = answers[0]!.data.number
  // Subtracting booleans puts false before true, so it doesn't matter which request won. The
  // strict comparison also fails if the answer carries anything more, such as an amount.
  expect(answers.map(({ data }) => data).sort((one, other) => one.already - other.already)).toEqual([
    { number, already: false },
    { number, already: true },
  ])
  const drafts = await backend.sql(
    'select status, sub_total::float, gst_amount::float, amount::float, line_items from invoices where job_id = $1',
    [job],
  )
  // The subtotal of 876.75 is 868 for the work plus 8.75 for travel. Tax is charged on the work
  // alone, 5 % of 868 being 43.40, and the two add up to 920.15.
  expect(drafts).toEqual([
    {
      status: 'draft',
      sub_total: 876.75,
      gst_amount: 43.4,
      amount: 920.15,
      line_items: [
        expect.objectContaining({
          desc: expect.stringMatching(/^Kitchen faucet and disposer \(V-\d+\) — /),
          gst: true,
        }),
        expect.objectContaining({ desc: 'Travel — 12.5 km', qty: 1, rate: 8.75, gst: false, amount: 8.75 }),
      ],
    },
  ])

  // Reads the invoice number that the owner's schedule shows for the visit. A voided invoice must
  // vanish from there, so that the visit no longer looks billed.
  const shown = async () => {
    const { data } = await backend
      .client('owner')
      .rpc('schedule_between', { p_business: firm, p_from: day(0), p_to: day(0) })
    return (data as any).jobs.find(({ id }: any) => id === job).invoice
  }
  expect(await shown()).toBe(number)
  await backend.sql(`update invoices set status = 'void' where job_id = $1`, [job])
  expect(await shown(), 'a visit whose invoice was voided').toBeUndefined()
})

test('a start that a phone sends late leaves a finished visit finished', async () => {
  const visit = { schedule_id: idOf('plan Saffron House Restaurant'), visit_date: '2026-06-01', employer: firm }
  // Writes as the phone does. The conflict on plan and date makes it an update when the office
  // already has a row for that day.
  const save = (change: object) =>
    crew
      .from('crew_service_visits')
      .upsert({ ...visit, worker: idOf('crew'), ...change }, { onConflict: 'schedule_id,visit_date' })
  await backend
    .client('office')
    .from('service_visits')
    .upsert({ ...visit, status: 'done' }, { onConflict: 'schedule_id,visit_date' })
  // The late start is accepted without an error but changes nothing, so the phone needn't send it
  // again. Skipping contradicts the finished visit and is refused aloud.
  expect((await save({ status: 'started', started_at: '2026-06-01T15:00:00Z' })).error).toBeNull()
  expect((await save({ status: 'skipped' })).error?.message).toContain('finished already')
  expect(await backend.sql('select status from service_visits where visit_date = $1', ['2026-06-01'])).toEqual([
    { status: 'done' },
  ])
})

test('what the crew takes back is planned again where the office has put it', async () => {
  const plan = idOf('plan Saffron House Restaurant')
  const [{ worker }] = (await backend.sql('select worker from private.service_schedules where id = $1', [plan])) as [
    { worker: string },
  ]
  // Makes sure the plan is the crew's own, as the rows below take their worker from it and the
  // crew must be able to delete them.
  expect(worker).toBe(idOf('crew'))
  // Two finished visits, one on its regular day and one that the office had moved from the 8th to
  // the 9th. Both have notes and a start that should go.
  await backend.sql(
    `insert into service_visits (employer, schedule_id, visit_date, moved_to, worker, status, notes, started_at)
    select $1, $2, on_day, moved, $3, 'done', 'Wrong house', now()
    from (values ('2026-07-01'::date, null::date), ('2026-07-08', '2026-07-09')) visits (on_day, moved)`,
    [firm, plan, worker],
  )
  // The request isn't sent until it is awaited, so the range of dates on the next line still
  // limits the deletion.
  const take = crew.from('crew_service_visits').delete().eq('schedule_id', plan)
  expect((await take.gte('visit_date', '2026-07-01').lte('visit_date', '2026-07-08')).error).toBeNull()
  // The visit on its regular day is gone altogether, as the plan alone gives that day. The moved
  // one stays as a planned row without notes or start, because deleting it would lose the office's
  // move.
  expect(
    await backend.sql(
      `select moved_to::text, worker, status, notes, started_at from service_visits
      where schedule_id = $1 and visit_date between '2026-07-01' and '2026-07-08'`,
      [plan],
    ),
  ).toEqual([{ moved_to: '2026-07-09', worker, status: 'planned', notes: null, started_at: null }])
})

test('a plan’s visit that was done without signal is theirs who were there, though a colleague was to go by then', async () => {
  const plan = idOf('plan Saffron House Restaurant')
  const visit = { schedule_id: plan, visit_date: day(0), employer: firm }
  const office = backend.client('office')
  // Clears today's visit and the plan's tasks, so that the rows made next are the ones being
  // tested.
  await backend.sql('delete from service_visits where schedule_id = $1 and visit_date = $2', [plan, day(0)])
  await backend.sql('delete from worker_tasks where schedule_id = $1', [plan])
  await backend.sql(
    `insert into worker_tasks (employer, worker, title, due_date, status, schedule_id, visit_date) values ($1, $2, 'Visit', $3, 'open', $4, $3)`,
    [firm, idOf('crew'), day(0), plan],
  )
  // Reads the row under its original date. A move changes moved_to and leaves visit_date alone, so
  // the visit can still be found there.
  const stored = () =>
    backend.sql('select moved_to, worker, status from service_visits where schedule_id = $1 and visit_date = $2', [
      plan,
      day(0),
    ])
  const save = async (change: object) => {
    const row = { ...visit, worker: idOf('crew'), ...change }
    const { error } = await crew.from('crew_service_visits').upsert(row, { onConflict: 'schedule_id,visit_date' })
    return error?.message
  }
  // The office moves today's visit to tomorrow and gives it to the lead. The moment of this write
  // is what the start times below are measured against.
  await office.from('service_visits').insert({ ...visit, moved_to: day(1), worker: idOf('lead') })
  const start = (minutes: number) =>
    save({ status: 'started', started_at: new Date(Date.now() - minutes * 60_000).toISOString() })
  // A start dated now comes after the change and is refused. One dated two minutes ago came before
  // it and wins: the move is undone and the visit is the crew's again.
  expect(await start(0)).toBe("This visit is somebody else's.")
  expect(await start(2)).toBeUndefined()
  const theirs = { moved_to: null, worker: idOf('crew') }
  expect(await stored()).toEqual([{ ...theirs, status: 'started' }])

  // The office tries once more, this time through the task that belongs to the visit. The update
  // itself succeeds, but it must not carry over to a visit that has been started.
  const task = office.from('worker_tasks').update({ worker: idOf('lead'), due_date: day(1) })
  expect((await task.match({ schedule_id: plan, visit_date: day(0) })).error).toBeNull()
  expect(await stored(), 'whoever is there finishes').toEqual([{ ...theirs, status: 'started' }])
  expect(await save({ status: 'done', completed_at: new Date().toISOString() })).toBeUndefined()
  expect(await stored()).toEqual([{ ...theirs, status: 'done' }])
})

test('a person gets the plans they go to, and those with a single visit given to them', async () => {
  const mine = async () =>
    (await crew.rpc('my_service_schedules')).data!.map(({ customer_name }) => customer_name).sort()
  const own = ['Little Otters Daycare', 'Saffron House Restaurant']
  expect(await mine()).toEqual(own)
  // A single visit tomorrow, on a plan that isn't theirs, is enough for that plan to be listed.
  await backend.sql(
    `insert into service_visits (employer, schedule_id, visit_date, worker) values ($1, $2, current_date + 1, $3)`,
    [firm, idOf('plan Wild Rose Laundromat'), idOf('crew')],
  )
  expect(await mine()).toEqual([...own, 'Wild Rose Laundromat'])
  // Ends all of the firm's plans at once, whereupon neither their own nor the one with the planned
  // visit is listed.
  await backend.sql('update private.service_schedules set active = false where employer = $1', [firm])
  expect(await mine()).toEqual([])
  // Once that visit is started, its ended plan has to come back, or the person on site couldn't
  // finish it.
  await backend.sql(`update service_visits set status = 'started' where schedule_id = $1`, [
    idOf('plan Wild Rose Laundromat'),
  ])
  expect(await mine(), 'the plan that ended while they were there').toEqual(['Wild Rose Laundromat'])
})

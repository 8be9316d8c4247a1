/*
 * Exercises how people and their pay are kept: adding, correcting, archiving, inviting and merging
 * worker records, and approving their hours. Calls go through clients of different roles to see
 * who may do what, while raw SQL sets up rows and reads the result past those roles. Pay is
 * checked twice over: as stored in the profile, where earlier_pay holds ended terms, and as money,
 * by feeding profile and shifts to earnedToDate. The tests share one backend and the seeded
 * people, so some reset the terms, entries or roster rows they depend on before they start.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { earnedToDate } from '../../src/business/earned'
import { type PaidTime, paidShiftsOf } from '../../src/team/team'
import { payAlways, startBackend, type TestBackend } from '../../tests/backend'
import { crewWithoutLogin, firm, idOf, known, otherFirm } from '../seed/world'

let backend: TestBackend
// Vitest takes a function returned from this hook for a cleanup, so void drops the value of the
// assignment.
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend?.close())

/**
 * Reads the row as stored. Numeric columns come as strings, such as '29.5', while numbers inside
 * earlier_pay are JSON and stay numbers. An unknown id gives undefined.
 */
const profile = async (id: string) => (await backend.sql('select * from private.profiles where id = $1', [id]))[0]

test('the office adds people who don’t sign in', async () => {
  const person = {
    p_full_name: ' Ada Moss ',
    p_pay_rate: null as any,
    p_pay_type: 'Hourly',
    p_trade: '',
    p_level: 'Senior',
  }
  // The changes are spread last, so a case can override any field. Without one, all three callers
  // ask for the same firm, which is what makes "other" a stranger to it.
  const add = (who: 'office' | 'other' | 'lead', changes = {}) =>
    backend.client(who).rpc('employer_add_managed_worker', { ...person, p_employer: firm, ...changes })
  const p_id = idOf('Ada Moss')
  // The answer to the first one got lost.
  await add('office', { p_id })
  // Sending the same id again answers as the first time did, with that id and no error, so a
  // client may repeat a call when it doesn't know the outcome.
  const { data, error } = await add('office', { p_id })
  expect([data, error]).toEqual([p_id, null])
  // The name is trimmed and an empty trade is stored as null, not as an empty string.
  expect(await profile(data as string)).toMatchObject({
    role: 'worker',
    employer: firm,
    managed: true,
    active: true,
    full_name: 'Ada Moss',
    pay_rate: null,
    trade: null,
    level: 'Senior',
  })
  // In turn: another business, a crew lead, a blank name, a negative rate, and an id that already
  // belongs to somebody else. The last shows that repeating an id is accepted only for the same
  // person.
  for (const refused of [
    add('other'),
    add('lead'),
    add('office', { p_full_name: ' ' }),
    add('office', { p_pay_rate: -1 }),
    add('office', { p_id: idOf('crew') }),
  ]) {
    expect((await refused).error).not.toBeNull()
  }
})

test('details are kept as given, terms only by who sets pay, and nobody sets the own', async () => {
  const details = (who: 'owner' | 'office' | 'bookkeeper' | 'lead' | 'other', worker: string, p: object) =>
    backend.client(who).rpc('employer_set_worker_details', { p_worker: worker, p: p as any })
  // Mixes fields the office may set with pay_rate and role, which this call doesn't take.
  const given = { hire_date: '2026-01-05', dob: '', bill_rate: '101.5', is_lead: true, pay_rate: 99, role: 'staff' }
  expect((await details('office', idOf('crew'), given)).error).toBeNull()
  // The pay rate and role sent along are ignored without an error, the empty birth date becomes
  // null, and the job title, which wasn't sent, stays as it was.
  expect(await profile(idOf('crew'))).toMatchObject({
    bill_rate: '101.5',
    is_lead: true,
    pay_rate: '29.5',
    role: 'worker',
    dob: null,
    job_title: 'Apprentice, third year',
  })
  // People may change their own phone. The pay type goes along unchanged and does no harm; the
  // first case below sends a different one and is refused.
  expect((await details('office', idOf('office'), { phone: '(403) 555-0199', pay_type: 'Salary' })).error).toBeNull()
  const pay = { p_salary_amount: 9000, p_salary_basis: 'monthly', p_pay_cadence: 'monthly' }
  for (const refused of [
    details('office', idOf('office'), { pay_type: 'Commission' }),
    details('office', idOf('office'), { hire_date: '1999-01-05' }),
    details('bookkeeper', idOf('crew'), { phone: '1' }),
    details('bookkeeper', crewWithoutLogin.marc.id, { full_name: 'Bo' }),
    details('lead', idOf('crew'), { phone: '1' }),
    details('other', idOf('crew'), { phone: '1' }),
    backend.client('office').rpc('employer_set_worker_pay', { p_worker: idOf('office'), ...pay }),
    backend.client('lead').rpc('employer_set_worker_pay', { p_worker: idOf('crew'), ...pay }),
    backend.client('lead').rpc('employer_set_worker_lead', { p_worker: idOf('crew'), p_is_lead: true }),
  ]) {
    // 42501 is PostgreSQL's code for insufficient privilege. Checking it, and not just that there
    // is an error, makes sure that the role was the reason and not a bad value.
    expect((await refused).error?.code).toBe('42501')
  }
  // The bookkeeper may set the same pay for the office that the office was just refused for
  // itself.
  const set = await backend.client('bookkeeper').rpc('employer_set_worker_pay', { p_worker: idOf('office'), ...pay })
  expect(set.error).toBeNull()
  // The form sends the rest along, though nothing of it was changed.
  expect(
    (await details('bookkeeper', idOf('office'), { pay_type: 'Salary', phone: '(403) 555-0199' })).error,
  ).toBeNull()
  expect(await profile(idOf('office'))).toMatchObject({ salary_amount: '9000', pay_cadence: 'monthly' })
})

test('the office corrects the name of somebody without a login, and of nobody else', async () => {
  const before = (await profile(idOf('crew')))!.full_name
  for (const p_worker of [crewWithoutLogin.marc.id, idOf('crew')]) {
    // The blank name comes second on purpose: if it were accepted, it would wipe the corrected
    // one. The answers aren't checked, only the names that remain.
    for (const full_name of [' Spelt Right ', ' ']) {
      await backend.client('office').rpc('employer_set_worker_details', { p_worker, p: { full_name } })
    }
  }
  expect((await profile(crewWithoutLogin.marc.id))!.full_name).toBe('Spelt Right')
  expect((await profile(idOf('crew')))!.full_name).toBe(before)
})

test('new terms of pay hold from their day on, and a correction reaches back', async () => {
  const [{ worker, today }] = (await backend.sql(
    `insert into private.profiles (role, employer, full_name) values ('worker', $1, 'Ola') returning id as worker, wf.today($1)::text as today`,
    [firm],
  )) as [{ worker: string; today: string }]
  // Shows each ended stretch of pay as its end and its amount. The day in until is the first day
  // of the next terms, so the old ones no longer hold on it.
  const earlier = async () => {
    const { earlier_pay: all } = await profile(worker)
    return all.map(({ until, pay_rate, salary_amount }: any) => [until, salary_amount ?? pay_rate])
  }
  const rate = (pay_rate: number) =>
    backend.sql('update private.profiles set pay_rate = $2 where id = $1', [worker, pay_rate])
  // A p_from that is left out is undefined and drops out of the JSON that is sent, so the backend
  // applies its own default day.
  const salary = async (amount: number, p_from?: string) => {
    const pay = {
      p_worker: worker,
      p_salary_amount: amount,
      p_salary_basis: 'monthly',
      p_pay_cadence: 'monthly',
      p_from,
    }
    expect((await backend.client('bookkeeper').rpc('employer_set_worker_pay', pay)).error).toBeNull()
    return earlier()
  }
  await rate(20)
  expect(await earlier(), 'the first pay counts from the start').toEqual([])
  // Plain updates of the profile write history too, not just the pay function. Tests that set pay
  // by SQL have to reckon with that.
  await rate(30)
  expect(await earlier()).toEqual([[today, 20]])
  // The rate of 30 began and ended on the same day, so it never held for a whole day and leaves no
  // entry.
  expect(await salary(4000), 'changed twice on a day').toEqual([[today, 20]])
  // An earlier start moves the end of the 20 back to 1 March. The 4000 is replaced altogether and
  // leaves no entry.
  expect(await salary(4500, '2026-03-01')).toEqual([['2026-03-01', 20]])
  expect(await salary(5000, '2026-05-01')).toEqual([
    ['2026-03-01', 20],
    ['2026-05-01', 4500],
  ])
  // The 5000 from May is gone, as the new terms start before it and run on. What held until then,
  // 4500, now ends on 1 April.
  expect(await salary(4800, '2026-04-01'), 'a raise that came earlier').toEqual([
    ['2026-03-01', 20],
    ['2026-04-01', 4500],
  ])
  // No amount is sent, only how often it is paid, so the amounts of each stretch must survive.
  const paid = { p_worker: worker, p_pay_cadence: 'weekly', p_from: '2026-03-15' }
  expect((await backend.client('bookkeeper').rpc('employer_set_worker_pay', paid)).error).toBeNull()
  // The change falls inside the 4500 stretch and cuts it in two at 15 March. The raise of 1 April
  // stays where it was and takes on the weekly pay, as the profile shows.
  expect(await earlier(), 'how often, since before the raise').toEqual([
    ['2026-03-01', 20],
    ['2026-03-15', 4500],
    ['2026-04-01', 4500],
  ])
  expect(await profile(worker)).toMatchObject({ salary_amount: '4800', pay_cadence: 'weekly' })
})

/** Somebody without a login, at $30 an hour, and how they get one by an invitation that was filled in with that. */
async function keepAndInvite(name: string) {
  // Two ids, because the record without a login and the profile that comes with the login are
  // separate until somebody joins.
  const [person, login] = [idOf(name), idOf(`${name} login`)]
  await backend.sql(
    `insert into private.profiles (id, role, employer, managed, full_name, pay_type, pay_rate) values ($1, 'worker', $2, true, $3, 'Hourly', 30)`,
    [person, firm, name],
  )
  // The rate of 30 is fixed here, as it was when the invitation was written. The raise is to 35,
  // so the result shows which of the two won.
  const invite = () =>
    backend.sql('insert into worker_invites (employer, email, person, pay_rate) values ($1, $2, $3, 30)', [
      firm,
      `${name}@crew.test`,
      person,
    ])
  // Inserting the confirmed login is the whole act of joining. The backend fills in the profile
  // from the invitation, and it is read back under the login's id, not the person's.
  const join = async () => {
    await backend.sql('insert into auth.users (id, email, email_confirmed_at) values ($1, $2, now())', [
      login,
      `${name}@crew.test`,
    ])
    return profile(login)
  }
  const raise = async (p_from: string) => {
    const terms = { p_worker: person, p_pay_rate: 35, p_from }
    expect((await backend.client('bookkeeper').rpc('employer_set_worker_pay', terms)).error).toBeNull()
  }
  return { person, invite, join, raise }
}

test('a raise that holds from a later day shows nowhere before, and outlives the invitation of who gets it', async () => {
  const { person, invite, join, raise } = await keepAndInvite('lee')
  await backend.sql(
    `insert into warehouse_staff (employer, user_id, name, role, pay_rate) values ($1, $2, 'Lee', 'picker', 30)`,
    [firm, person],
  )
  const [{ later }] = (await backend.sql('select (wf.today($1) + 30)::text as later', [firm])) as [{ later: string }]
  await raise(later)
  const roster = (await backend.client('bookkeeper').rpc('warehouse_crew')).data as any[]
  // The profile already says 35 with a later start. The roster has to go by the day and still show
  // 30.
  expect(roster.find(({ user_id }) => user_id === person).pay_rate).toBe(30)
  // The call gives the day of the raise as p_today and still gets the 30 that holds now.
  const all = { p_owner: null as any, p_today: later, p_asked: { search: 'lee' } }
  const { data } = await backend.client('admin').rpc('list_all_workers', all)
  expect((data as any).rows.map(({ pay_rate }: any) => pay_rate)).toEqual([30])
  await invite()
  // The newest terms sit in pay_rate even before they begin. What holds until then is in
  // earlier_pay, so whoever reads pay_rate alone would pay the raise too soon.
  expect(await join()).toMatchObject({ pay_rate: '35', earlier_pay: [{ pay_rate: 30, until: later }] })
})

test('a raise that is given after the invitation outlives it, whatever day it holds from', async () => {
  const { invite, join, raise } = await keepAndInvite('ida')
  await invite()
  // The order is the reverse of the test above: the invitation with 30 exists already when the
  // raise comes, and must not bring the old rate back on joining.
  await raise('2026-11-02')
  expect(await join()).toMatchObject({ pay_rate: '35', earlier_pay: [{ pay_rate: 30, until: '2026-11-02' }] })
})

test('a raise outlives the invitation of somebody who had a login and comes back, and no other employer’s', async () => {
  const login = idOf('jo login')
  const email = 'jo@crew.test'
  await backend.sql('insert into auth.users (id, email, email_confirmed_at) values ($1, $2, now())', [login, email])
  // The login stays but the profile is archived, so it takes the invitation to bring this person
  // back. The raise below is given while they are still away.
  await backend.sql(
    `update private.profiles set employer = $2, role = 'worker', pay_type = 'Hourly', pay_rate = 30, active = false where id = $1`,
    [login, firm],
  )
  const invite = async (employer: string, address: string) => {
    const row = 'insert into worker_invites (employer, email, pay_rate) values ($1, $2, 32) returning id'
    return (await backend.sql(row, [employer, address]))[0]!.id
  }
  // The firm's invitation has a capital letter and a trailing space in the address, so it has to
  // be matched to the login in spite of them. The other employer's has the plain address and must
  // not be touched.
  const [invitation, other] = [await invite(firm, 'Jo@crew.test '), await invite(otherFirm, email)]
  const raise = { p_worker: login, p_pay_rate: 35 }
  expect((await backend.client('bookkeeper').rpc('employer_set_worker_pay', raise)).error).toBeNull()
  // Joining is run by hand here, since the login exists and no new row would set it off.
  await backend.sql('select wf.take_in(u, $1) from auth.users u where id = $2', [invitation, login])
  expect(await profile(login)).toMatchObject({ active: true, pay_rate: '35' })
  expect(await backend.sql('select pay_rate from worker_invites where id = $1', [other])).toEqual([{ pay_rate: '32' }])
})

test('a salary ends when the office archives somebody, and goes on when they come back', async () => {
  // Changes the profile as the office does and tells whether left_on is today. Once it is cleared,
  // comparing null gives null, not false.
  const leftOn = async (active: boolean) => {
    await backend.client('office').from('profiles').update({ active }).eq('id', idOf('ravi'))
    return (
      await backend.sql('select left_on = wf.today(employer) as today from private.profiles where id = $1', [
        idOf('ravi'),
      ])
    )[0]
  }
  expect([await leftOn(false), await leftOn(true)]).toEqual([{ today: true }, { today: null }])

  const calgary = { time_zone: 'America/Edmonton' }
  // Three months at the start of the year, and this one.
  const owed = async () => {
    // The start date is fixed here, and the empty list means no shifts, so that only the salary
    // counts.
    const { earlier_pay, ...person } = await profile(idOf('ravi'))
    return earnedToDate({ ...person, earlier_pay, hire_date: '2026-01-05' }, [], calgary).earned
  }
  const terms = `pay_type = 'Salary', salary_amount = 4000, pay_cadence = 'monthly', earlier_pay = '[]'`
  // Changing the pay also writes to earlier_pay, so the next statement clears it again and puts
  // the day of leaving in March.
  await backend.sql(`update private.profiles set ${terms}, active = false where id = $1`, [idOf('ravi')])
  await backend.sql(`update private.profiles set earlier_pay = '[]', left_on = '2026-03-10' where id = $1`, [
    idOf('ravi'),
  ])
  await leftOn(true)
  // January, February and March count in full although the work began on the 5th and ended on 10
  // March. The months away count nothing, and the current month adds the fourth 4000.
  expect(await owed()).toBe(16_000)
  await backend.sql('update private.profiles set salary_amount = 5000 where id = $1', [idOf('ravi')])
  // The month that has begun keeps its 4000, so the sum doesn't move to 17,000.
  expect(await owed(), 'a raise comes with the next month').toBe(16_000)

  await backend.sql(`update private.profiles set ${terms} where id = $1`, [idOf('ravi')])
  const [{ later }] = (await backend.sql('select (wf.today($1) + 40)::text as later', [firm])) as [{ later: string }]
  const raise = { p_worker: idOf('ravi'), p_salary_amount: 5000, p_salary_basis: 'monthly', p_from: later }
  expect((await backend.client('bookkeeper').rpc('employer_set_worker_pay', raise)).error).toBeNull()
  await leftOn(false)
  // Moves the day of leaving 60 days back, so that coming back closes a real gap while the raise
  // still lies 40 days ahead.
  await backend.sql('update private.profiles set left_on = left_on - 60 where id = $1', [idOf('ravi')])
  await leftOn(true)
  // Coming back writes the gap into the history. The last entry must still be 4000 until the
  // planned day, or the raise would start early or get lost.
  expect((await profile(idOf('ravi')))!.earlier_pay.at(-1), 'a planned raise waits for its day').toMatchObject({
    until: later,
    salary_amount: 4000,
  })
})

test('a period is approved at once, but for what needs a look of its own', async () => {
  // Without hours the interval is null and so is clock_out, which leaves the shift open.
  const shift = async (name: string, hours: number | null, employer = firm, worker = idOf('ravi')) => {
    await backend.sql(
      `insert into time_entries (id, employer, worker, clock_in, clock_out)
       values ($1, $2, $3, '2026-03-02T14:00Z', timestamptz '2026-03-02T14:00Z' + $4 * interval '1 hour')`,
      [idOf(name), employer, worker, hours],
    )
    return idOf(name)
  }
  // The limit lies between 16 and 16.1 hours: exactly 16 still goes through with the rest.
  const p_ids = [
    await shift('normal', 8),
    await shift('just not long', 16),
    await shift('long', 16.1),
    await shift('open', null),
    await shift('foreign', 8, otherFirm, otherFirm),
    await shift('the lead’s own', 8, firm, idOf('lead')),
  ]
  const approved = async () => {
    const rows = await backend.sql('select id from time_entries where id = any ($1) and approved', [p_ids])
    // Answers in the order of p_ids, whatever order the rows come in, so the lists below can be
    // read against the shifts above.
    return p_ids.map((id) => rows.some((row) => row.id === id))
  }
  await backend.client('lead').rpc('approve_time_entries', { p_ids })
  expect(await approved()).toEqual([true, true, false, false, false, false])
  // Only the lead's own shift is new to the office. The answer is 1, so the two approved before
  // aren't counted again, and the long, open and foreign ones stay out even for the office.
  expect((await backend.client('office').rpc('approve_time_entries', { p_ids })).data).toBe(1)
  expect(await approved()).toEqual([true, true, false, false, false, true])
})

test('whoever gets a login takes the work along, so that the crew lead sees them at it', async () => {
  const paper = idOf('on paper')
  // Sorted by id, so that both comes before own and the list read back further down has the same
  // order.
  const jobs = await backend.sql('select id from private.jobs where employer = $1 order by id limit 2', [firm])
  const [both, own] = jobs.map(({ id }) => id)
  await backend.sql(`insert into private.profiles (id, role, employer, managed) values ($1, 'worker', $2, true)`, [
    paper,
    firm,
  ])
  await backend.sql('delete from job_crew where worker = $1', [idOf('crew')])
  // Both people are on the first job, only the paper record is on the second. The move has to cope
  // with a place the login already has, and must not list that job twice.
  await backend.sql(`insert into job_crew (employer, job_id, worker) values ($1, $2, $4), ($1, $3, $4), ($1, $2, $5)`, [
    firm,
    both,
    own,
    paper,
    idOf('crew'),
  ])
  await backend.sql(`insert into worker_tasks (employer, worker, title) values ($1, $2, 'Old task')`, [firm, paper])
  // Both records get the same approved hours, as if one person had been written down twice.
  await backend.sql(
    `insert into time_entries (employer, worker, clock_in, clock_out, approved)
     select $1, worker, '2026-03-02T15:00Z', '2026-03-02T19:00Z', true from unnest($2::uuid[]) worker`,
    [firm, [paper, idOf('crew')]],
  )
  // Giving the record the address of an existing login is what joins the two. No merge is called.
  await backend.client('office').from('profiles').update({ email: 'crew@demo.test' }).eq('id', paper)
  expect(await backend.sql('select job_id from job_crew where worker = $1 order by job_id', [idOf('crew')])).toEqual([
    { job_id: both },
    { job_id: own },
  ])
  expect(await backend.sql(`select worker from worker_tasks where title = 'Old task'`)).toEqual([
    { worker: idOf('crew') },
  ])
  expect(await backend.sql('select id from job_crew where worker = $1', [paper])).toEqual([])
  // The doubled hours stay under the old record, but lose their approval and are flagged, so
  // somebody decides before they are paid.
  const doubted = 'select worker from time_entries where employer = $1 and flagged_review and not approved'
  expect(await backend.sql(`${doubted} and clock_in = '2026-03-02T15:00Z'`, [firm]), 'paid twice').toEqual([
    { worker: paper },
  ])
})

test('a duplicate’s records move to the person who stays', async () => {
  const [from, to] = [crewWithoutLogin.marc.id, idOf('crew')]
  // Puts both on the same job, so the merge meets a clash there. The seed may hold one of these
  // rows already, hence "on conflict do nothing".
  await backend.sql(
    'insert into job_crew (employer, job_id, worker) values ($1, $2, $3), ($1, $2, $4) on conflict do nothing',
    [firm, known.project.id, from, to],
  )
  // An entry at another business, which a merge in this firm must leave alone.
  await backend.sql(`insert into time_entries (employer, worker, clock_in) values ($1, $2, '2026-03-02')`, [
    otherFirm,
    from,
  ])
  const merge = (who: 'owner' | 'other' | 'lead' | 'bookkeeper', p_from: string, p_to: string) =>
    backend.client(who).rpc('merge_worker', { p_from, p_to })
  // Besides strangers and leads, this refuses merging somebody into themselves, and a bookkeeper
  // who would merge the office away or make a record their own.
  for (const refused of [
    merge('other', from, to),
    merge('lead', from, to),
    merge('owner', to, to),
    merge('bookkeeper', idOf('office'), to),
    merge('bookkeeper', from, idOf('bookkeeper')),
  ]) {
    expect((await refused).error).not.toBeNull()
  }
  // Counted before the merge, as the rows have moved afterwards. The column names match the keys
  // of the merge's answer, so the two can be compared as they are.
  const [counted] = await backend.sql(
    `select (select count(*)::int from time_entries where worker = $1 and employer = $2) as time_entries,
      (select count(*)::int from worker_payments where worker = $1) as payments`,
    [from, firm],
  )
  // Invited without a rate.
  await backend.sql('update private.profiles set pay_rate = null where id = $1', [to])
  const { pay_rate } = (await profile(from))!
  expect(await merge('owner', from, to)).toMatchObject({ error: null, data: counted })
  // The person who stays had no rate and takes over the one from the duplicate.
  expect(await profile(to)).toMatchObject({ pay_rate, active: true })
  // Only the entry of the other business is left under the old record, which is archived rather
  // than deleted.
  expect(await backend.sql('select employer from time_entries where worker = $1', [from])).toEqual([
    { employer: otherFirm },
  ])
  expect(await profile(from)).toMatchObject({ active: false })
})

test('whoever is on the clock under a record that becomes another’s stays on it', async () => {
  const [from, to] = [randomUUID(), idOf('crew')]
  await backend.sql(`insert into private.profiles (id, role, employer, managed) values ($1, 'worker', $2, true)`, [
    from,
    firm,
  ])
  // Later checks look at all running entries of the firm and all warehouse shifts, so leftovers
  // from other tests would break them.
  await backend.sql('delete from time_entries where employer = $1', [firm])
  const begin = async (worker: string, hours: number) => {
    const row =
      'insert into time_entries (employer, worker, clock_in) values ($1, $2, now() - make_interval(hours => $3)) returning id'
    return (await backend.sql(row, [firm, worker, hours]))[0]!.id
  }
  const onRoster = async (person: string) => {
    const row = `insert into warehouse_staff (employer, name, role, user_id) values ($1, 'Sam', 'picker', $2) returning id`
    return (await backend.sql(row, [firm, person]))[0]!.id
  }
  await backend.sql('delete from warehouse_shifts')
  // Retires the old roster rows of the person who stays, so the row made next is the one the shift
  // should move to.
  await backend.sql('update warehouse_staff set active = false where user_id = $1', [to])
  const [gone, kept] = [await onRoster(from), await onRoster(to)]
  await backend.client('owner').rpc('clock_in_staff', { p_staff: gone })
  const shift = await begin(from, 3)
  const merge = (p_from: string) => backend.client('owner').rpc('merge_worker', { p_from, p_to: to })
  expect((await merge(from)).error).toBeNull()
  const running = () =>
    backend.sql('select id, worker from time_entries where employer = $1 and clock_out is null', [firm])
  // The running entry keeps its id and start and only changes hands. Ending it and starting a new
  // one would fail here.
  expect(await running()).toEqual([{ id: shift, worker: to }])
  // The warehouse shift moves to the roster row of the one who stays and also stays open.
  expect(await backend.sql('select staff_id, person_id, clock_out from warehouse_shifts')).toEqual([
    { staff_id: kept, person_id: to, clock_out: null },
  ])

  // Under both the clock of the record that stays goes on.
  const other = randomUUID()
  await backend.sql(`insert into private.profiles (id, role, employer, managed) values ($1, 'worker', $2, true)`, [
    other,
    firm,
  ])
  // Began two hours before the entry that is already running, so the two overlap for the last
  // three.
  await begin(other, 5)
  expect((await merge(other)).error).toBeNull()
  expect(await running()).toEqual([{ id: shift, worker: to }])
  const hours = 'select round(extract(epoch from clock_out - clock_in) / 3600)::int as hours from time_entries'
  // The older entry is closed where the one that stays began: 5 - 3 = 2 hours. The overlap isn't
  // counted twice, and the cut entry is flagged for a look.
  expect(await backend.sql(`${hours} where employer = $1 and flagged_review`, [firm])).toEqual([{ hours: 2 }])
})

test('hours keep their rate when two records become one, in the office, on the phone and in the jobs’ costs', async () => {
  const [before, now] = [idOf('before the login'), idOf('crew')]
  await backend.sql('delete from time_entries where employer = $1', [firm])
  // With the automatic lunch off, each shift counts its full four hours in the sums below.
  await backend.sql('update client_settings set auto_lunch = false where client_id = $1', [firm])
  await backend.sql(
    `insert into private.profiles (id, role, employer, managed, email, pay_rate, earlier_pay)
     values ($1, 'worker', $2, true, 'crew@demo.test', 25, '[{"pay_type": null, "pay_rate": 20, "until": "2026-03-05"}]')`,
    [before, firm],
  )
  await payAlways(backend, { pay_rate: 30, pay_type: 'Hourly', salary_amount: null }, now)
  // The old record works on 2, 9 and 10 March, the login on the 10th. One shift falls before the
  // old record's raise of 5 March, and the two on the 10th cover the same hours.
  await backend.sql(
    `insert into time_entries (employer, worker, job_id, clock_in, clock_out, approved)
     select $1, worker::uuid, $2, day::timestamptz + interval '15 hours', day::timestamptz + interval '19 hours', true
     from (values ($3, '2026-03-02Z'), ($3, '2026-03-09Z'), ($4, '2026-03-10Z'), ($3, '2026-03-10Z')) worked (worker, day)`,
    [firm, known.project.id, before, now],
  )
  const client = backend.client('crew')
  // Adds up what the phone gets, the person's own profile and entries, in the same way as the
  // office does.
  const onPhone = async () => {
    const { data } = await client.rpc('crew_start', {})
    const { profile: person, settings } = data as any
    return earnedToDate(person, (await client.rpc('my_time_entries', {})).data as any, settings).earned
  }
  const costs = async () => {
    const { data } = await backend.client('owner').rpc('job_work', { p_employer: firm, p_jobs: [known.project.id] })
    return (data as { cost: number }[]).reduce((sum, { cost }) => sum + cost, 0)
  }
  // The office gets everybody's shifts in one list, so they are sorted out by person before each
  // is reckoned with their own terms.
  const inOffice = async () => {
    const { data } = await backend.client('owner').rpc('list_paid_time', { p_employer: firm })
    const shifts = (data as unknown as PaidTime[]).flatMap(paidShiftsOf)
    const people = await Promise.all([before, now].map(profile))
    return people.map(
      (person) =>
        earnedToDate(
          person,
          shifts.filter(({ worker }) => worker === person.id),
        ).earned,
    )
  }
  const { data: twice } = await backend.client('owner').rpc('list_doubled', {
    p_ids: (await backend.sql('select id from time_entries')).map(({ id }) => id),
  })
  // The pair of 10 March: both entries are named, not just one of them.
  expect(twice).toHaveLength(2)
  // The old record has 4 * 20 + 4 * 25 + 4 * 25 = 280, the login 4 * 30 = 120. The phone shows 400
  // even before the merge, so it already counts the hours of the record with the same address.
  expect([await inOffice(), await onPhone(), await costs()]).toEqual([[80 + 100 + 100, 120], 400, 400])
  expect((await backend.client('owner').rpc('merge_worker', { p_from: before, p_to: now })).error).toBeNull()
  // All hours belong to the login now, whose rate is 30, yet the sum stays 400 and doesn't become
  // 480. The hours keep the rates they were worked at, and the doubled shift still counts while it
  // waits for its look.
  expect([await inOffice(), await onPhone(), await costs()]).toEqual([[0, 400], 400, 400])
  // The same hours under both are looked at again.
  expect(
    await backend.sql('select id from time_entries where employer = $1 and flagged_review and not approved', [firm]),
  ).toHaveLength(1)
})

test.each([
  // Half a year at 4000 before the login that was invited in July, whose pay is 5000.
  [
    'salary',
    { pay_type: 'Salary', salary_amount: 5000, pay_cadence: 'monthly', hire_date: '2025-07-10' },
    24_000 + 30_000,
  ],
  ['none', { pay_type: null, salary_amount: null, pay_rate: null, hire_date: null }, 48_000],
])('a salary is owed once when two records become one: %s', async (_, terms, owed) => {
  const [from, to] = [randomUUID(), randomUUID()]
  // The record that goes has a salary since January. The one that stays gets its terms from the
  // table, or none at all.
  await backend.sql(
    `insert into private.profiles (id, role, employer, pay_type, salary_amount, pay_cadence, hire_date)
     values ($1, 'worker', $3, 'Salary', 4000, 'monthly', '2025-01-15'), ($2, 'worker', $3, null, null, null, null)`,
    [from, to, firm],
  )
  await payAlways(backend, terms, to)
  expect((await backend.client('owner').rpc('merge_worker', { p_from: from, p_to: to })).error).toBeNull()
  const people = await Promise.all([from, to].map(profile))
  // A fixed day in December keeps the sums the same whenever the test runs.
  const earned = people.map((person) => earnedToDate(person, [], null, new Date('2025-12-20T12:00')).earned)
  // January to June at 4000 is 24,000, and July to December at 5000 is 30,000. The second half
  // isn't owed at 4000 as well. Without terms of its own, the login takes over the salary for all
  // twelve months, 48,000. Nothing is left owing on the old record.
  expect(earned).toEqual([0, owed])
})

test('what somebody earned by terms that have ended is owed after two records became one', async () => {
  const [salaried, hourly] = [idOf('had a salary'), idOf('works by the hour')]
  // The keys become the column list, as an array in a template is joined by commas. The
  // placeholders start at $3 because $1 and $2 are the id and the firm.
  const add = (id: string, columns: object) =>
    backend.sql(
      `insert into private.profiles (id, role, employer, managed, hire_date, ${Object.keys(columns)})
       values ($1, 'worker', $2, true, '2026-01-01', ${Object.keys(columns).map((_, at) => `$${at + 3}`)})`,
      [id, firm, ...Object.values(columns)],
    )
  const salary = {
    pay_type: 'Salary',
    pay_rate: null,
    salary_amount: 4000,
    salary_basis: 'monthly',
    pay_cadence: 'monthly',
  }
  // The salary lies only in the history here; the current terms are an hourly rate of 0.
  await add(salaried, { earlier_pay: JSON.stringify([{ ...salary, until: '2026-03-01' }]), pay_rate: 0 })
  await add(hourly, { pay_rate: 30 })
  expect((await backend.client('owner').rpc('merge_worker', { p_from: hourly, p_to: salaried })).error).toBeNull()
  const person = await profile(salaried)
  // A rate of 0 gives way to the other record's 30, as a missing one would.
  expect(person.pay_rate).toBe('30')
  // January and February at 4000 make 8000. No shifts are passed in, so the hourly rate adds
  // nothing, and taking it over must not wipe the ended salary.
  expect(earnedToDate(person, []).earned).toBe(8000)
})

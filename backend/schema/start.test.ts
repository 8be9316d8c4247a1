/*
 * Checks the calls that answer a whole screen at once: a business's day, its sums by month, the
 * start of the console and of the crew's app, the crew's views and the open work. Exact counts are
 * mostly taken in a second business that begins empty, while the seeded firm is compared more
 * loosely. The tests share one backend and run in order, so a changed role or an added row stays
 * for those after it. Calls that take a date get a fixed one, which keeps their sums independent
 * of the clock.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startBackend, type TestBackend } from '../../tests/backend'
import { firm, idOf, otherFirm } from '../seed/world'

let backend: TestBackend
const shop = idOf('shop')
/**
 * This is a Sunday, which the plans further down count on.
 */
const TODAY = '2026-03-15'

beforeAll(async () => {
  backend = await startBackend()
  // a second business of the firm's owner, without anything in it
  await backend.sql(`insert into private.profiles (id, role) values ($1, 'client')`, [shop])
  await backend.sql('insert into owner_accounts values ($1, $2)', [firm, shop])
})
afterAll(() => backend?.close())

/**
 * Asks as the owner of both businesses. An error isn't reported here but leaves null, on which the
 * caller's next step fails.
 */
async function today(business = shop): Promise<any> {
  return (await backend.client('owner').rpc('business_today', { p_business: business, p_today: TODAY })).data
}

// Each case is one invoice over 100 with the given facts, and only the sums it names are compared.
// Paying 150 leaves 0 outstanding and not -50, yet the invoice still counts as unpaid because its
// status says so. With 99.996 paid, the remaining 0.004 counts as nothing owed. Marked paid with
// 90, it still has 10 owed, while marked paid without any sum it counts as the full 100.
test.each<[string, object, object]>([
  ['due today is not late', { due_on: TODAY }, { outstanding: 100, unpaid: 1, owed: 100, owing: 1, late: 0 }],
  ['due yesterday is', { due_on: '2026-03-14' }, { outstanding: 100, unpaid: 1, late: 1 }],
  [
    'overpaid takes nothing off the others, and is never late',
    { amount_paid: 150, due_on: '2026-03-01' },
    { outstanding: 0, unpaid: 1, owed: 0, owing: 0, late: 0 },
  ],
  ['half a cent short is owed by nobody', { amount_paid: 99.996 }, { owed: 0, owing: 0 }],
  ['void is neither', { status: 'void', due_on: '2026-01-01' }, { outstanding: 0, unpaid: 0, owed: 0, late: 0 }],
  ['a draft counts nowhere', { status: 'draft', amount_paid: 40 }, { outstanding: 0, owed: 0, received: 0 }],
  ['paid on the first', { status: 'paid', amount_paid: 90, paid_on: '2026-03-01' }, { paid_this_month: 90, owed: 10 }],
  ['paid without a sum', { status: 'paid', paid_on: '2026-03-02' }, { paid_this_month: 100, unpaid: 0 }],
  [
    'paid last month',
    { status: 'paid', amount_paid: 100, paid_on: '2026-02-28' },
    { paid_this_month: 0, received: 100 },
  ],
  ['paid who knows when', { status: 'paid', amount_paid: 100 }, { paid_this_month: 0 }],
])('an invoice %s', async (_case, facts, sums) => {
  // The sums cover the whole business, so the previous case's invoice has to go first.
  await backend.sql('delete from invoices where owner = $1', [shop])
  // Facts that a case doesn't name arrive as null, and an explicit null would override the
  // column's default. That is why the paid amount and the status get their usual values here.
  await backend.sql(
    `insert into invoices (owner, amount, amount_paid, status, due_on, paid_on)
     select $1, 100, coalesce(amount_paid, 0), coalesce(status, 'unpaid'), due_on, paid_on from jsonb_populate_record(null::invoices, $2)`,
    [shop, JSON.stringify(facts)],
  )
  expect((await today()).invoices).toMatchObject(sums)
})

test('a day holds the dated jobs and the visits of plans, where they were moved to', async () => {
  // Weekdays count from Monday as 0, so 6 is the Sunday asked about and 2 a Wednesday. The first
  // two titles of the short list fall on that Sunday and the third on the Wednesday. As the plan's
  // own fields are spread after the common one, the ended plan can switch itself off.
  const plans = [
    { title: 'Sundays', weekday: 6, worker: null },
    { title: 'Mondays', weekday: 0, worker: firm },
    { title: 'Ended', weekday: 6, active: false },
    ...['Moved away', 'Skipped', 'Moved here'].map((title, at) => ({ title, weekday: at < 2 ? 6 : 2 })),
  ].map((plan) => ({ active: true, ...plan, id: idOf(plan.title), employer: shop, customer_name: 'Osei' }))
  await backend.sql(
    `insert into private.service_schedules (id, employer, customer_name, title, frequency, weekday, worker, active, start_date)
     select id, employer, customer_name, title, 'weekly', weekday, worker, active, '2026-01-01'
     from jsonb_populate_recordset(null::private.service_schedules, $1)`,
    [JSON.stringify(plans)],
  )
  // One visit leaves the Sunday for Monday, one is skipped, and one comes from Wednesday the 18th
  // to the Sunday.
  await backend.sql(
    `insert into service_visits (employer, schedule_id, visit_date, moved_to, status, worker) values
     ($1, $2, '2026-03-15', '2026-03-16', 'planned', null), ($1, $3, '2026-03-15', null, 'skipped', null),
     ($1, $4, '2026-03-18', '2026-03-15', 'planned', $5)`,
    [shop, idOf('Moved away'), idOf('Skipped'), idOf('Moved here'), firm],
  )
  // Somebody inactive, to show that a job led by them counts as having nobody.
  await backend.sql(`insert into private.profiles (id, role, employer, active) values ($1, 'worker', $2, false)`, [
    idOf('leaver'),
    shop,
  ])
  await backend.sql(
    `insert into private.jobs (employer, name, scheduled_date, lead_worker, work_done_at) values
     ($1, 'Drain', '2026-03-15', $2, null), ($1, 'Boiler', '2026-03-15', $3, null), ($1, 'Faucet', '2026-03-15', $3, now())`,
    [shop, firm, idOf('leaver')],
  )
  const first = [
    { name: 'Boiler', customer_name: null },
    { name: 'Sundays', customer_name: 'Osei' },
  ]
  // Five are left: the Sunday plan, the visit moved here and the three jobs. Unassigned are the
  // Sunday plan, which has no worker, and the boiler, whose lead has left. The faucet has the same
  // lead, but its work is done.
  expect((await today()).jobs).toEqual({ count: 5, unassigned: 2, first: expect.arrayContaining(first) })
})

test('the overview’s sums are those of every invoice and expense', async () => {
  // Counts months from January 2024 as 0, so 15 is April 2025 and 26 is March 2026.
  const month = (at: number) => `${2024 + Math.floor(at / 12)}-${String((at % 12) + 1).padStart(2, '0')}`
  // Names that differ only in the spaces around them belong together, and blank ones count as
  // uncategorized.
  const names = ['Fuel', ' Fuel ', null, ' ', ...'ABCDEFGH']
  // The remainders mix the cases without any chance: the status changes with every row, and every
  // seventh invoice has no date. Such an invoice counts in the total sales but in none of the
  // months.
  const invoices = Array.from({ length: 60 }, (_, at) => ({
    owner: shop,
    amount: at + 0.1,
    amount_paid: at / 2,
    status: ['draft', 'unpaid', 'paid', 'void'][at % 4]!,
    issued_on: at % 7 ? `${month(at % 30)}-${at % 2 ? '01' : '28'}` : null,
  }))
  // Steps of 7 through 30 months reach every month, because the two numbers share no factor.
  const expenses = Array.from({ length: 60 }, (_, at) => ({
    client_id: shop,
    amount: at + 0.2,
    category: names[at % names.length]!,
    approved: [true, null, false][at % 3]!,
    spent_on: `${month((at * 7) % 30)}-01`,
  }))
  for (const [table, rows] of Object.entries({ invoices, expenses })) {
    await backend.sql(`delete from ${table} where ${table === 'invoices' ? 'owner' : 'client_id'} = $1`, [shop])
    // The columns are read off the first row, so all rows must have the same keys. Columns not
    // named keep their defaults.
    const columns = Object.keys(rows[0]!).join(', ')
    await backend.sql(
      `insert into ${table} (${columns}) select ${columns} from jsonb_populate_recordset(null::${table}, $1)`,
      [JSON.stringify(rows)],
    )
  }
  // Sums of fractions differ in the last digits depending on the order of adding, hence the
  // comparison to six decimals.
  const total = (amounts: number[]) =>
    expect.closeTo(
      amounts.reduce((sum, amount) => sum + amount, 0),
      6,
    )
  // Drafts count as sales here and only void invoices don't, whereas the receipts below include
  // what was paid on any invoice.
  const sold = invoices.filter(({ status }) => status !== 'void')
  // An expense that nobody has decided on yet, with null, counts as spent; only a refused one is
  // left out.
  const spent = expenses.filter(({ approved }) => approved !== false)
  const { data } = await backend.client('owner').rpc('sales_and_expenses', { p_business: shop, p_today: '2026-03-31' })
  // The twelve months end with the one asked about, from April 2025 to March 2026.
  expect(data).toMatchObject({
    sales: total(sold.map(({ amount }) => amount)),
    receipts: total(invoices.map(({ amount_paid }) => amount_paid)),
    expenses: total(spent.map(({ amount }) => amount)),
    months: Array.from({ length: 12 }, (_, at) => ({
      month: month(at + 15),
      sales: total(sold.filter(({ issued_on }) => issued_on?.startsWith(month(at + 15))).map((row) => row.amount)),
      expenses: total(spent.filter(({ spent_on }) => spent_on.startsWith(month(at + 15))).map((row) => row.amount)),
    })),
  })
  // The expected categories are added up under trimmed names. Fuel, for example, gets 121 from the
  // rows written plainly and 126 from those with spaces, which makes 247.
  const sums: Record<string, number> = {}
  for (const { category, amount } of spent) {
    const name = category?.trim() || 'Uncategorized'
    sums[name] = (sums[name] ?? 0) + amount
  }
  const most = Object.entries(sums).sort(([, one], [, other]) => other - one)
  expect(data.categories).toEqual(most.slice(0, 8).map(([name, amount]) => ({ name, amount: expect.closeTo(amount) })))
  // Every invoice that isn't paid counts as a paper, drafts and void ones too, which makes 45 of
  // the 60.
  expect(await today()).toMatchObject({
    expenses: total(spent.map(({ amount }) => amount)),
    papers: { invoices: invoices.filter(({ status }) => status !== 'paid').length, estimates: 0 },
  })
})

test('whoever signs in learns at once who they are and how their business stands', async () => {
  const ask = async (who: 'owner' | 'office' | 'agent' | 'crew', actFor?: string) =>
    (await backend.client(who, { actFor }).rpc('console_start', { p_today: TODAY })).data as any
  const owner = await ask('owner')
  expect(owner).toMatchObject({ business: firm, clients: [], settings: { row: { client_id: firm } } })
  expect(owner.businesses.map((one: { client_id: string }) => one.client_id)).toContain(shop)
  expect(owner.today.invoices.received).toBeGreaterThan(0)
  // The second business has no settings row, which shows as null and doesn't keep the rest from
  // being answered.
  expect(await ask('owner', shop)).toMatchObject({ business: shop, settings: { row: null } })
  // Asking to act for somebody else's business brings no error but falls back to one's own.
  expect(await ask('owner', otherFirm)).toMatchObject({ business: firm })
  expect((await ask('agent')).clients[0]).toBe(firm)
  // Rights hold for sums as they do for rows.
  await backend.sql(`update private.profiles set staff_role = 'staff' where id = $1`, [idOf('office')])
  // People without the right get sums of 0 and empty lists in the usual form, so a page needs no
  // special case for them.
  for (const who of ['office', 'crew'] as const)
    expect((await ask(who)).today).toMatchObject({ expenses: 0, reports: 0, invoices: { received: 0, first: [] } })
  expect((await today(otherFirm)).jobs.count).toBe(0)
})

test('the crew’s app learns at once who somebody is and where they work', async () => {
  const { data } = await backend.client('crew').rpc('crew_start')
  expect(data).toMatchObject({ profile: { full_name: 'Sam Okafor', employer: firm }, settings: { client_id: firm } })
  // The jobs somebody is on are part of all the jobs sent, and the next line asks for more than
  // just those.
  expect(data.jobs.map(({ id }: { id: string }) => id)).toEqual(expect.arrayContaining(data.on_jobs))
  expect(data.jobs.length).toBeGreaterThan(data.on_jobs.length)
  // With a starting date the answer also brings the hours, which must equal those of the separate
  // call.
  const opened = (await backend.client('crew').rpc('crew_start', { p_since: '2000-01-01' })).data as any
  expect(opened.hours).toEqual((await backend.client('crew').rpc('my_time_entries')).data)
  // The answer carries the current time as well; a minute's difference allows for a slow run.
  expect(Math.abs(Date.parse(opened.time) - Date.now())).toBeLessThan(60_000)
})

test('one answer fills the views of the crew’s app, with what each person may see', async () => {
  const parts = ['tasks', 'equipment', 'callbacks', 'orders', 'extra_work', 'talks', 'assessments', 'crews', 'led']
  const ask = async (who: 'crew' | 'lead' | 'other', p_parts = parts) =>
    (await backend.client(who).rpc('crew_views', { p_parts, p_today: TODAY })).data as any
  const crew = await ask('crew')
  // Exactly the parts asked for come back, none left out and none added.
  expect(Object.keys(crew).sort()).toEqual(parts.toSorted())
  // Read with the same person's rights and in the same order, so the two lists must match row by
  // row.
  const { data: tools } = await backend.client('crew').from('equipment').select('*').order('name').order('id')
  expect(crew.equipment).toEqual(tools)
  expect(crew.talks.papers.length).toBeGreaterThan(0)
  const lead = await ask('lead')
  expect(lead.led.people.length).toBeGreaterThan(1)
  expect(new Set(lead.led.shifts.map(({ worker }: { worker: string }) => worker))).toContain(idOf('crew'))
  // Somebody else's owner has no part in it, and only these parts can be asked for.
  expect(await ask('other')).toMatchObject({ equipment: [], callbacks: { callbacks: [] }, led: { shifts: [] } })
  // A name that isn't one of the parts is passed over and doesn't spoil the rest of the answer.
  expect(await ask('crew', ['equipment', 'of'])).toEqual({ equipment: tools })
})

test('a part that can’t be read leaves the others standing', async () => {
  // Renaming the table makes just this one part fail. It is renamed back before anything is
  // compared, so that a failed comparison can't leave later tests without the table.
  await backend.sql('alter table quote_requests rename to requests_elsewhere')
  const { requests, estimates } = await today(firm)
  await backend.sql('alter table requests_elsewhere rename to quote_requests')
  // Null tells a part that couldn't be read from one that is merely empty.
  expect(requests).toBeNull()
  expect(estimates.count).toBeGreaterThan(0)
})

test('all that may stay open is found, by those alone who may know', async () => {
  const parts =
    'invoices changes incidents estimates time requests tasks reviews callbacks services checkouts warranties receipts checkins certificates'
  const question = { p_business: firm, p_parts: parts.split(' '), p_today: TODAY }
  const [own, strange] = await Promise.all(
    (['owner', 'other'] as const).map(async (who) => (await backend.client(who).rpc('open_work', question)).data),
  )
  expect(Object.keys(own).sort()).toEqual(parts.split(' ').sort())
  expect(Object.keys(own).filter((part) => own[part] === null)).toEqual([])
  expect(own.time.length).toBeGreaterThan(0)
  // The invoices come as an object with a count and the other parts as lists, so they are checked
  // apart. A stranger gets a count of 0 and nothing in any list.
  const { invoices, ...lists } = strange
  expect([invoices.count, ...Object.values(lists).flat()]).toEqual([0])
  // The first of these was sent six days ago.
  await backend.sql(
    `insert into estimates (owner, number, status, issued_on) select $1, n, 'sent', $2::date - n from generate_series(6, 20) n`,
    [otherFirm, TODAY],
  )
  // The numbers 6 to 20 are also the days since each estimate was issued. The answer names eight
  // of them, the oldest first, from 20 down to 13.
  const { data } = await backend.client('other').rpc('open_work', { ...question, p_business: otherFirm })
  expect(data.estimates.map(({ number }: { number: string }) => number).join()).toBe('20,19,18,17,16,15,14,13')
  expect(data.estimates[0].waiting).toBe(14)
})

test('a lead collects the signatures of those who can sign, under the record they sign in with', async () => {
  // Needs a seeded job that this lead runs and this crew member is on; without one, taking the
  // first row apart fails at once.
  const [{ job }] = (await backend.sql(
    `select job_id as job from job_crew join private.jobs j on j.id = job_id where worker = $1 and lead_worker = $2 and j.active limit 1`,
    [idOf('crew'), idOf('lead')],
  )) as [{ job: string }]
  // The office put an older record of theirs on the job, before they had a login, and somebody who has left since.
  await backend.sql(
    `with old as (insert into private.profiles (id, employer, role, managed, full_name, email)
       select gen_random_uuid(), employer, 'worker', true, 'Sam O.', email from private.profiles where id = $1 returning id),
     gone as (insert into private.profiles (id, employer, role, managed, full_name) values (gen_random_uuid(), $3, 'worker', true, 'Gone') returning id)
     insert into job_crew (employer, job_id, worker) select $3, $2, id from gone`,
    [idOf('crew'), job, firm],
  )
  // Done only now, after the place on the job was given, so this person was still active when put
  // there.
  await backend.sql(`update private.profiles set active = false where full_name = 'Gone'`)
  await backend.sql('alter table job_crew disable trigger before_10_give_work')
  // The place on the job now names the older record, which shares only the email and the employer
  // with the one that can sign in.
  await backend.sql(
    `update job_crew set worker = (select id from private.profiles where full_name = 'Sam O.') where job_id = $1 and worker = $2`,
    [job, idOf('crew')],
  )
  const { crews } = (await backend.client('lead').rpc('crew_views', { p_parts: ['crews'], p_today: TODAY })).data as any
  // The id of the person who left is random, so the check below has to go by name.
  const names = new Map(crews.people.map(({ id, full_name }: any) => [id, full_name]))
  // Keeps the workers of this job who can sign; an empty list adds nothing to the result.
  const signers = crews.places.flatMap(({ job_id, worker, signs }: any) => (job_id === job && signs ? worker : []))
  expect(crews.places, 'who has no login').toContainEqual(expect.objectContaining({ signs: false }))
  // The row on the job names the older record, yet the answer has to give the id that the person
  // signs in with.
  expect(signers).toContain(idOf('crew'))
  expect(signers.map((id: string) => names.get(id))).not.toContain('Gone')
  // Seen from the other side, the crew member's own app must still find the job through that older
  // record.
  const { on_jobs, jobs } = (await backend.client('crew').rpc('crew_start')).data as any
  expect(on_jobs).toContain(job)
  expect(jobs.map(({ id }: any) => id)).toContain(job)
})

/*
 * Drives a started backend the way people use it, to check how accounts get into businesses by
 * invitation. Rows that come from outside, such as accounts and deactivations, are written with
 * plain SQL, while invitations and answers go through the client of the person concerned. What
 * happened is then read from the profile row, which holds role, employer and pay. The tests share
 * one backend and clean up little, so new accounts need names of their own, and changes to the
 * seeded people last into later tests.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { earnedToDate } from '../../src/business/earned'
import { periodsAccrued } from '../../src/business/pay-period'
import { startBackend, type TestBackend } from '../../tests/backend'
import { type Demo, firm, idOf, otherFirm } from '../seed/world'

/**
 * Set once before the first test and used by every helper below, so none of them may be called
 * while the module is still loading.
 */
let backend: TestBackend
// The void drops the assigned value, so that the hook resolves to nothing. Vitest would take a
// returned function for a teardown.
beforeAll(async () => void (backend = await startBackend()))
// The optional call matters when the start failed: backend is then still unset, and a second error
// here would hide the first.
afterAll(() => backend?.close())

type Kind = 'worker_invites' | 'staff_invites'

/** Somebody with an address and an account of their own, who can call the backend by their name. */
async function signUp(name: string, metadata: object = {}, provider = 'email'): Promise<Demo> {
  // The metadata decides what becomes of the account: the tests pass an invitation, a business or
  // a full name in it. The tests read the profile straight after this insert, so it has to exist
  // by the time the insert returns.
  await backend.sql(
    `insert into auth.users (id, email, email_confirmed_at, raw_user_meta_data, raw_app_meta_data) values ($1, $2, now(), $3, $4)`,
    [idOf(name), `${name}@demo.test`, JSON.stringify(metadata), JSON.stringify({ provider })],
  )
  // The cast lets a made-up name be passed to backend.client, which is typed for the seeded
  // people.
  return name as Demo
}

/**
 * Touches only the sign-in time, so that whatever the database does on a sign-in has its chance to
 * run.
 */
const signInAgain = (who: string) =>
  backend.sql('update auth.users set last_sign_in_at = now() where id = $1', [idOf(who)])

/**
 * Inserts through the client of whoever invites, not with backend.sql, so the row has to be one
 * that this person may write. The employer is the inviter's own id, which suits 'owner' and
 * 'other', whose ids are those of their firms.
 */
async function invite(by: Demo, table: Kind, name: string, terms: object = {}): Promise<string> {
  const id = randomUUID()
  const row = { id, employer: idOf(by), email: ` ${name}@Demo.test`, ...terms }
  const { error } = await backend
    .client(by)
    .from(table)
    .insert(row as any)
  // The client hands errors back instead of throwing, so a refused insert would otherwise show
  // only later, as a puzzling answer to the link.
  expect(error).toBeNull()
  return id
}

/**
 * Only the data is kept. A call that fails shows up as an answer that doesn't match, without its
 * error message.
 */
const open = async (who: Demo, p_id: string) => (await backend.client(who).rpc('open_invitation', { p_id })).data
const answer = async (who: Demo, p_id: string, p_join = true) =>
  (await backend.client(who).rpc('answer_invitation', { p_id, p_join })).data

/**
 * Reads the whole row past the client, so a comparison of before and after covers every column,
 * including those that the person can't read themselves. Without a row the result is undefined.
 */
const placeOf = async (who: string) =>
  (await backend.sql('select * from private.profiles where id = $1', [idOf(who)]))[0]

// Goes through eight accounts in different positions. Each gets a worker invitation, an office
// invitation and an agency invitation from the same stranger, signs in again, and must end with
// exactly the profile row it began with.
test('a stranger who invites somebody’s address gets nothing by it', async () => {
  // The stranger invites agency staff further down, so their business is flagged as an agency
  // first. The flag stays set for the tests that follow.
  await backend.sql('update private.profiles set is_agency = true where id = $1', [otherFirm])
  const manager = await signUp('manager')
  await backend.sql(
    `insert into agency_staff (agency_user_id, user_id, email, role, status) values ($1, $2, 'manager@demo.test', 'manager', 'active')`,
    [idOf('agent'), idOf(manager)],
  )
  await signUp('looks around')
  // Joins the firm by its link and is then deactivated, which covers an account that has an
  // employer but no longer works there.
  const archived = await signUp('archived', { invitation: await invite('owner', 'worker_invites', 'archived') })
  await backend.sql('update private.profiles set active = false where id = $1', [idOf(archived)])
  for (const victim of ['owner', 'crew', 'bookkeeper', 'boss', 'affiliate', manager, 'looks around', archived]) {
    const before = await placeOf(victim)
    // One session per account, so that being signed out as a side effect would show in the count
    // below.
    await backend.sql('insert into auth.sessions (user_id) values ($1)', [idOf(victim)])
    const link = await invite('other', 'worker_invites', victim, { pay_rate: 1 })
    await invite('other', 'staff_invites', victim, { staff_role: 'admin' })
    const stranger = backend.client('other')
    const { data } = await stranger.rpc('invite_agency_staff', { p_email: `${victim}@demo.test`, p_role: 'viewer' })
    // Comes after all three invitations are waiting and before any is withdrawn. Earlier, the
    // sign-in would have nothing to act on.
    await signInAgain(victim)
    // Nor does it help that a page of an older release names the invitation.
    await backend.sql(`update auth.users set raw_user_meta_data = raw_user_meta_data || $2 where id = $1`, [
      idOf(victim),
      JSON.stringify({ invitation: link }),
    ])
    // Taking the agency invitation back is part of the check, since removing staff must not touch
    // the person's own profile either. The row is compared only after this.
    await stranger.rpc('remove_agency_staff', { p_staff_id: (data as any).staff_id })
    // The name stands on both sides so that a failure tells which of the accounts was changed.
    expect([victim, await placeOf(victim)]).toEqual([victim, before])
    expect(await backend.sql('select from auth.sessions where user_id = $1', [idOf(victim)])).toHaveLength(1)
    // Clears both tables for the next account and for later tests, which invite some of the same
    // people again from this business.
    await backend.sql('delete from worker_invites where employer = $1', [otherFirm])
    await backend.sql('delete from staff_invites where employer = $1', [otherFirm])
  }
  // Expects an empty list, not an error: rows the stranger may not see are simply left out. The
  // helper is declared below, which works because this body runs after the module has loaded.
  expect((await stranger_reads()).data).toEqual([])
})

const stranger_reads = () => backend.client('other').from('profiles').select('phone').eq('id', idOf('manager'))

test('a new account joins the business whose link it came by, and founders of a firm join nobody', async () => {
  // What a profile looks like while it belongs to no business. The founders below must end up like
  // this in spite of the invitations that wait for them.
  const nobodys = { role: 'client', employer: null }
  // Both businesses invite the same address, and only the link passed at sign-up may decide. The
  // second link is used again below for a founder, to whom it isn't addressed.
  const real = await invite('owner', 'worker_invites', 'hire')
  const later = await invite('other', 'worker_invites', 'hire')
  expect(await placeOf(await signUp('hire', { invitation: real }))).toMatchObject({ employer: firm })

  // Two businesses claim somebody who typed the address of the door: the link decides.
  await invite('other', 'worker_invites', 'typed')
  // The rate goes in as the number 30 and is expected back as the string '30', because it is read
  // as a numeric column, which the driver returns as text.
  const mailed = await invite('owner', 'worker_invites', 'typed', { pay_rate: 30 })
  const typed = await signUp('typed', { full_name: 'Typed' })
  expect(await placeOf(typed)).toMatchObject(nobodys)
  expect(await answer(typed, mailed)).toEqual({ state: 'joined', kind: null })
  expect(await placeOf(typed)).toMatchObject({ role: 'worker', employer: firm, full_name: 'Typed', pay_rate: '30' })

  // Two tables times three names gives six waiting invitations, so each of the three has both a
  // worker's and an office place on offer when the account is made.
  for (const table of ['worker_invites', 'staff_invites'] as const) {
    for (const name of ['founder', 'unnamed', 'google'])
      await invite('other', table, name, table === 'staff_invites' ? { staff_role: 'staff' } : {})
  }
  // Names a business and also carries a link. The business wins, and the account isn't joined to
  // anybody.
  await signUp('founder', { business: 'Founder Electric', invitation: later })
  await signUp('unnamed', { business: '' })
  // Has no metadata at all. Only the provider sets this account apart from one made by email.
  await signUp('google', {}, 'google')
  for (const owner of ['founder', 'unnamed', 'google']) expect(await placeOf(owner)).toMatchObject(nobodys)
})

test('whoever looked around first joins by the link, once, and the answer may get lost', async () => {
  const early = await signUp('early', { full_name: 'Early Bird' })
  // The console took them for an owner: it asked about their business, began its chat and set up a warehouse.
  for (const made of [
    `business_setups (client_id, lang) values ($1, 'en')`,
    `chat_channels (employer, type) values ($1, 'announce')`,
    `stock_locations (employer, name, kind) values ($1, 'Main warehouse', 'warehouse')`,
  ])
    await backend.sql(`insert into ${made}`, [idOf(early)])
  const link = await invite('owner', 'staff_invites', early, { staff_role: 'bookkeeper' })
  expect(await open(early, link)).toMatchObject({
    state: 'open',
    way: 'new',
    kind: 'office',
    business: 'Bow & Elbow Plumbing and Heating',
  })
  // Declining doesn't use the link up: the same link is accepted a few lines further on.
  expect(await answer(early, link, false)).toEqual({ state: 'declined' })
  // Reads the answer as the business that invited, since that is who has to learn of it.
  const told = async () => (await backend.client('owner').from('staff_invites').select('answer').eq('id', link)).data
  expect(await told()).toEqual([{ answer: 'declined' }])
  // Two answers at once stand for one that was sent again because the first reply got lost. Both
  // must report success, so the second may not fail on finding the link already used.
  const answers = await Promise.all([answer(early, link), answer(early, link)])
  expect(answers).toEqual([
    { state: 'joined', kind: null },
    { state: 'joined', kind: null },
  ])
  expect(await placeOf(early)).toMatchObject({ role: 'staff', employer: firm, staff_role: 'bookkeeper' })
  expect(await open(early, link)).toEqual({ state: 'joined', kind: null })
  // An id that no invitation has gives 'gone', while a link meant for another address gives
  // 'other', as the crew member sees next.
  expect(await open(early, randomUUID())).toEqual({ state: 'gone' })
  expect(await open('crew', await invite('owner', 'worker_invites', early))).toMatchObject({ state: 'other' })
})

// Only the first column goes into the test's name. The others are who opens the link, the reason
// expected in way, and what they are told they belong to now.
test.each([
  ['who runs a business', 'owner', 'owner', 'Bow & Elbow Plumbing and Heating'],
  ['who works elsewhere', 'crew', 'employed', 'Bow & Elbow Plumbing and Heating'],
  ['who runs the platform', 'boss', 'owner', 'Nora Finch'],
] as const)('%s reads why they can’t join, and the office sees it', async (_, who, way, now) => {
  const link = await invite('other', 'worker_invites', who)
  const before = await placeOf(who)
  expect(await open(who, link)).toMatchObject({ state: 'taken', way, now })
  // Answering is refused just as opening is, so the rule doesn't depend on a page having shown the
  // first reply. The answer 'unable' on the invitation is what the office gets to see.
  expect(await answer(who, link)).toMatchObject({ state: 'taken', way })
  expect(await placeOf(who)).toEqual(before)
  expect(await backend.sql('select answer from worker_invites where id = $1', [link])).toEqual([{ answer: 'unable' }])
})

/**
 * From 9 to 8.7 days ago is 0.3 of a day, a shift of 7.2 hours that is over and done. It belongs
 * to the first firm, whichever worker is passed.
 */
const workedDay = (worker: string) =>
  backend.sql(
    `insert into time_entries (employer, worker, clock_in, clock_out) values ($1, $2, now() - interval '9 days', now() - interval '8.7 days')`,
    [firm, worker],
  )
/**
 * Counts what the person is shown themselves, not what is stored, so hours kept at a former
 * employer can drop out of the count while their rows remain.
 */
const hoursOf = async (who: Demo) => ((await backend.client(who).rpc('my_time_entries')).data as unknown[]).length

test('somebody who has left a business joins the next one, and what the first keeps waits there until they come back', async () => {
  const gone = await signUp('gone', {
    full_name: 'Gone West',
    invitation: await invite('owner', 'worker_invites', 'gone', { pay_rate: 30 }),
  })
  const id = idOf(gone)
  // Notes and salary are set at the first firm only, so that any trace of them at the second would
  // show that they had been carried over.
  await backend.sql(
    `update private.profiles set worker_notes = 'late', pay_type = 'Salary', salary_amount = 5000 where id = $1`,
    [id],
  )
  await workedDay(id)
  const link = await invite('other', 'worker_invites', gone, { pay_rate: 41 })
  // Whoever still works there doesn't change over.
  expect(await answer(gone, link)).toMatchObject({ state: 'taken', way: 'employed' })
  // Leaving is nothing more than active turning false. The very link that was refused as
  // 'employed' now opens with way 'left'.
  await backend.sql('update private.profiles set active = false where id = $1', [id])
  expect(await open(gone, link)).toMatchObject({ way: 'left', now: 'Bow & Elbow Plumbing and Heating' })
  await answer(gone, link)
  // The name comes along and the rate is the 41 of the new invitation. Salary and notes are the
  // first firm's business and must be null here.
  expect(await placeOf(gone)).toMatchObject({
    role: 'worker',
    employer: otherFirm,
    active: true,
    full_name: 'Gone West',
    pay_rate: '41',
    salary_amount: null,
    worker_notes: null,
    left_on: null,
  })
  expect(await hoursOf(gone)).toBe(0)
  // The login's own profile now belongs to the other firm, so the hours must hang on a second
  // profile row that stayed behind. That row keeps the old rate and salary but has no email.
  expect(
    await backend.sql(
      `select p.employer, active, pay_rate, salary_amount, left_on is not null as has_left, email from time_entries t
       join private.profiles p on p.id = worker and p.employer = t.employer where full_name = 'Gone West'`,
    ),
  ).toEqual([{ employer: firm, active: false, pay_rate: '30', salary_amount: '5000', has_left: true, email: null }])

  await backend.sql('update private.profiles set active = false where id = $1', [id])
  // Coming back brings out what was kept: notes, salary and the one shift return, while the rate
  // is the newly agreed 33 and not the old 30.
  await answer(gone, await invite('owner', 'worker_invites', gone, { pay_rate: 33 }))
  expect(await placeOf(gone)).toMatchObject({
    employer: firm,
    active: true,
    worker_notes: 'late',
    salary_amount: '5000',
    pay_rate: '33',
  })
  expect(await hoursOf(gone)).toBe(1)
})

test('last season’s crew and a deactivated bookkeeper come back to the records they had', async () => {
  for (const [who, table, terms] of [
    ['crew', 'worker_invites', { pay_rate: 44 }],
    ['bookkeeper', 'staff_invites', { staff_role: 'bookkeeper' }],
  ] as const) {
    // Counted before leaving and compared after the return. An equal number shows that they came
    // back to their old record and not to a fresh one.
    const hours = await hoursOf(who)
    await backend.sql('update private.profiles set active = false where id = $1', [idOf(who)])
    const link = await invite('owner', table, who, terms)
    expect(await open(who, link)).toMatchObject({ way: 'back', business: 'Bow & Elbow Plumbing and Heating' })
    await answer(who, link)
    // Only the crew's terms have a pay rate. For the bookkeeper the condition is false, and
    // spreading false adds nothing to what is expected.
    expect(await placeOf(who)).toMatchObject({
      active: true,
      employer: firm,
      left_on: null,
      ...('pay_rate' in terms && { pay_rate: '44' }),
    })
    expect(await hoursOf(who)).toBe(hours)
  }
})

test('who was kept without a login finds hours, pay and work under the one they get', async () => {
  const marc = idOf('marc')
  const owner = backend.client('owner')
  // Has to be read before the sign-up, while payments still stand under the old id. Afterwards
  // there would be nothing left to compare with.
  const { data: due } = await owner.rpc('list_worker_payments', { p_employer: firm })
  const paid = (due as any[]).filter(({ worker }) => worker === marc)
  const [before] = await backend.sql('select pay_rate, trade, hire_date from private.profiles where id = $1', [marc])
  // The person column ties the invitation to the record kept without a login, so that joining
  // takes that record over.
  const link = await invite('owner', 'worker_invites', 'marc t', { person: marc })
  await signUp('marc t', { full_name: 'Marc T.', invitation: link })
  const me = idOf('marc t')
  expect(await placeOf('marc t')).toMatchObject({
    ...before,
    role: 'worker',
    employer: firm,
    active: true,
    managed: false,
    full_name: 'Marc Tremblay',
  })
  // Payments are compared by number, hours by their owner: none may remain under the old id, and
  // the clock that was running must run on under the new one.
  expect(((await backend.client('marc t' as Demo).rpc('my_worker_payments')).data as any[]).length).toBe(paid.length)
  expect(await backend.sql('select from time_entries where worker = $1', [marc])).toEqual([])
  expect(await backend.sql('select from time_entries where worker = $1 and clock_out is null', [me])).toHaveLength(1)
  expect(await placeOf('marc')).toMatchObject({ active: false, email: 'marc t@demo.test' })
})

// The last column turns the months since hiring into the months owed. Without a break that is all
// of them; with one it is 4 however late the test runs, which makes 4 × 4000 = 16000.
test.each([
  ['who was there all the time', null, (months: number) => months],
  ['who was away since March, not for that time', '2026-03-10', () => 4],
])('a salary goes on under the login of %s, and once', async (name, left_on, due) => {
  const kept = idOf(`kept: ${name}`)
  await backend.sql(
    `insert into private.profiles (id, role, employer, managed, active, left_on, hire_date, pay_type, salary_amount, pay_cadence)
     values ($1, 'worker', $2, true, $3, $4, '2026-01-05', 'Salary', 4000, 'monthly')`,
    [kept, firm, !left_on, left_on],
  )
  const login = `login ${left_on}`
  await signUp(login, { invitation: await invite('owner', 'worker_invites', login, { person: kept }) })
  const [before, now] = [await placeOf(`kept: ${name}`), await placeOf(login)]
  const calgary = { time_zone: 'America/Edmonton' }
  // Counted with the function that the app itself uses, up to today, so the expected sum grows
  // with the calendar. With 7 months it would be 28000 for the person who was there all the time.
  const months = periodsAccrued('2026-01-05', 'monthly', calgary)
  // Both rows are reckoned as if hired on the same day and never gone. Whatever keeps the old row
  // at 0 and shortens the other must therefore come from their remaining columns.
  const earned = [before, now].map(
    (person) => earnedToDate({ ...person, hire_date: '2026-01-05', left_on: null }, [], calgary).earned,
  )
  expect(earned).toEqual([0, due(months) * 4000])
})

test('whoever is invited to a firm joins it beside what they are', async () => {
  const { data } = await backend
    .client('agent')
    .rpc('invite_agency_staff', { p_email: 'lead@demo.test', p_role: 'manager' })
  // For a firm the staff row's own id serves as the link, so open and answer take it like any
  // other invitation.
  const link = (data as any).staff_id
  expect(await open('lead', link)).toMatchObject({ state: 'open', way: 'beside', kind: 'firm' })
  // Being invited must not show the firm's clients yet. Only the answer opens them, and the job as
  // a worker stays as it was.
  expect((await backend.client('lead').rpc('my_agency_clients')).data).toEqual([])
  expect(await answer('lead', link)).toEqual({ state: 'joined', kind: 'firm' })
  expect(await answer('lead', link)).toEqual({ state: 'joined', kind: 'firm' })
  expect((await backend.client('lead').rpc('my_agency_clients')).data!.length).toBeGreaterThan(1)
  expect(await placeOf('lead')).toMatchObject({ role: 'worker', employer: firm })
})

/*
 * Checks who may read or change what about people and businesses, by sending requests as different
 * demo persons and comparing the answers with what the database holds. `backend.sql` prepares and
 * inspects rows directly, while `backend.client` asks in a person's name, optionally acting for a
 * named business. The tests share one database and run in order, so what one leaves behind is met
 * by the next; the tests that suspend the owner or the second business therefore lift that again
 * before they end.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startBackend, type TestBackend } from '../../tests/backend'
import { type Demo, firm, idOf, otherFirm } from '../seed/world'

let backend: TestBackend

beforeAll(async () => {
  backend = await startBackend()
  // Gives the people of the firm a value in these columns, so that a null in a later answer shows
  // a withheld field and not an empty one.
  await backend.sql(
    `update private.profiles set pay_rate = 31, bill_rate = 80, phone = '403 555 0101', worker_notes = 'talks a lot' where employer = $1`,
    [firm],
  )
  await backend.sql(
    `insert into private.profiles (id, role, staff_role, employer, full_name) values ($1, 'staff', 'staff', $2, 'Ona Reyes')`,
    [idOf('member'), firm],
  )
  await backend.sql(
    `insert into agency_relationships (bookkeeper_id, client_id) values ($1, $2) on conflict do nothing`,
    [idOf('agent'), firm],
  )
  await backend.sql(`insert into jobs (employer, name, lead_worker) values ($1, 'Boiler room', $2)`, [
    firm,
    idOf('lead'),
  ])
})
afterAll(() => backend?.close())

const member = 'member' as Demo

// A null stands for a field withheld from a row that can be read, `undefined` for no row at all.
// The crew member, for example, sees their own pay but not the notes kept about them.
test.each([
  ['owner', { pay_rate: 31, phone: '403 555 0101', worker_notes: 'talks a lot' }],
  ['bookkeeper', { pay_rate: 31, phone: '403 555 0101', worker_notes: 'talks a lot' }],
  ['agent', { pay_rate: 31, phone: '403 555 0101', worker_notes: 'talks a lot' }],
  [member, { pay_rate: null, phone: '403 555 0101', worker_notes: 'talks a lot' }],
  ['crew', { pay_rate: 31, phone: '403 555 0101', worker_notes: null }],
  ['lead', { pay_rate: null, phone: null, worker_notes: null }],
  ['other', undefined],
  ['affiliate', undefined],
] as const)('%s sees of a crew member what is theirs to see', async (who, seen) => {
  const { data, error } = await backend.client(who).from('profiles').select('*').eq('id', idOf('crew')).maybeSingle()
  expect(error).toBeNull()
  if (seen) expect(data).toMatchObject({ full_name: 'Sam Okafor', ...seen })
  else expect(data).toBeNull()
})

test('an office clerk reads what they were paid themselves, and what nobody else earns', async () => {
  await backend.sql(`insert into auth.users (id, email) values ($1, 'ona@demo.test')`, [idOf(member)])
  await backend.sql(
    `insert into worker_payments (employer, worker, amount) select $1, worker, 500 from unnest($2::uuid[]) worker`,
    [firm, [idOf('crew'), idOf(member)]],
  )
  await backend.sql(`insert into rate_cards (employer, level, rate) values ($1, 'Helper', 24)`, [firm])
  // Asks three sources that could give away earnings: payments, rate cards and the cost of worked
  // time. `paid` is in the order crew member, clerk, so `[false, true]` means that the clerk finds
  // their own payment and not the other.
  const read = async (who: Demo) => {
    const client = backend.client(who)
    const payments = (await client.rpc('list_worker_payments', { p_employer: firm })).data as { worker: string }[]
    const time = (await client.rpc('crew_time', { p_employer: firm })).data as { cost: number }[]
    return {
      paid: [idOf('crew'), idOf(member)].map((person) => payments.some(({ worker }) => worker === person)),
      rates: Boolean((await client.from('rate_cards').select('rate')).data?.length),
      costs: time.some(({ cost }) => cost > 0),
    }
  }
  expect(await read('bookkeeper')).toEqual({ paid: [true, true], rates: true, costs: true })
  expect(await read(member)).toEqual({ paid: [false, true], rates: false, costs: false })
})

// The columns are the label, who asks, whose profile, the change, and whether it goes through. The
// cases run in order on the same rows: the owner suspends the crew member and the office then
// lifts it, which leaves that person active for the tests below.
test.each([
  ['the own phone number', 'crew', 'crew', { phone: '1' }, true],
  ['the own pay', 'crew', 'crew', { pay_rate: 99 }, false],
  ['the own role', 'crew', 'crew', { role: 'client' }, false],
  ['the own employer', 'crew', 'crew', { employer: otherFirm }, false],
  ['the own tier in the office', 'office', 'office', { staff_role: 'owner' }, false],
  ['the own lock', 'office', 'office', { active: true, managed: true }, false],
  ['the name of the own business', 'owner', 'owner', { business: 'Holt Mechanical' }, true],
  ['a crew member as the owner', 'owner', 'crew', { active: false }, true],
  ['a crew member as the office', 'office', 'crew', { active: true }, true],
  ['an office user as the office', 'office', 'bookkeeper', { active: false }, false],
  ['an office user as the owner', 'owner', 'bookkeeper', { active: true, email: 'tom@demo.test' }, true],
  ['a tier and its certificate as the bookkeeper', 'bookkeeper', 'crew', { is_master: true, cert_expiry: null }, true],
  ['a role as the owner', 'owner', 'crew', { role: 'staff' }, false],
  ['somebody of another business', 'other', 'crew', { active: false }, false],
  ['a role as an administrator', 'admin', 'affiliate', { role: 'admin' }, false],
  ['a role as the super-admin', 'boss', 'bookkeeper', { role: 'worker_admin' }, true],
  ['a super-admin made from a page', 'boss', 'bookkeeper', { role: 'super_admin' }, false],
] as const)('changing %s', async (_what, who, whom, change, allowed) => {
  const before = await backend.sql('select * from private.profiles where id = $1', [idOf(whom)])
  const { data } = await backend.client(who).from('profiles').update(change).eq('id', idOf(whom)).select('*')
  const after = await backend.sql('select * from private.profiles where id = $1', [idOf(whom)])
  if (allowed) {
    expect(data).toHaveLength(1)
    expect(after[0]).toMatchObject(change)
  } else {
    // A refusal may come as an error with null data or as an update that matches no row; both
    // count here.
    expect(data ?? []).toEqual([])
    expect(after).toEqual(before)
  }
})

test('a suspended person reads the own profile and nothing else', async () => {
  await backend.sql('update private.profiles set active = false where id = $1', [idOf('owner')])
  const owner = backend.client('owner', { actFor: firm })
  // The owner's profile carries the id of the firm, so this one row is their own. It stays
  // readable, while updating it matches no row.
  expect((await owner.from('profiles').select('id')).data).toEqual([{ id: firm }])
  expect((await owner.from('jobs').select('id')).data).toEqual([])
  expect((await owner.from('profiles').update({ phone: '2' }).eq('id', firm).select('*')).data).toEqual([])
  expect((await owner.rpc('my_owner_accounts')).data).toEqual([])
  // 42501 is the PostgreSQL code for insufficient privilege: the function raises an error where
  // the table queries above just come back empty.
  expect((await owner.rpc('allocate_invoice_no', { p_owner: firm })).error?.code).toBe('42501')
  // Later tests act as the owner again and need the account active.
  await backend.sql('update private.profiles set active = true where id = $1', [idOf('owner')])
})

test('a request stays inside the business it names, if the caller has a place there', async () => {
  const second = idOf('second business')
  await backend.sql(`insert into private.profiles (id, role, business) values ($1, 'client', 'Holt Drains')`, [second])
  await backend.sql('insert into owner_accounts values ($1, $2)', [firm, second])
  await backend.sql(`insert into customers (owner, name) values ($1, 'First'), ($2, 'Second'), ($3, 'Foreign')`, [
    firm,
    second,
    otherFirm,
  ])
  // Looks for these three names alone, so customers from the seed data don't disturb the lists.
  const seen = async (who: Demo, actFor?: string) =>
    (
      await backend
        .client(who, { actFor })
        .from('customers')
        .select('name')
        .in('name', ['First', 'Second', 'Foreign'])
        .order('name')
    ).data?.map(({ name }) => name)
  // Naming a business narrows the answer to it if the caller has a place there. Otherwise the name
  // has no effect: the owner asking for the other firm gets both of their own, and the office
  // clerk asking for the second business gets the first.
  expect(await seen('owner')).toEqual(['First', 'Second'])
  expect(await seen('owner', second)).toEqual(['Second'])
  expect(await seen('owner', otherFirm)).toEqual(['First', 'Second'])
  expect(await seen('office', second)).toEqual(['First'])
  expect(await seen('agent', firm)).toEqual(['First'])
  expect(await seen('admin', otherFirm)).toEqual(['Foreign'])
  // The crew member works for the firm, yet its customers aren't theirs to read.
  expect(await seen('crew', firm)).toEqual([])
  expect((await backend.client('owner').rpc('my_owner_accounts')).data).toContainEqual({
    client_id: second,
    business_name: 'Holt Drains',
    suspended: false,
  })

  const close = (active: boolean) => backend.client('admin').from('profiles').update({ active }).eq('id', second)
  await close(false)
  expect(await seen('owner')).toEqual(['First'])
  // A page of the closed business that is still open doesn't reach into the other one.
  expect(await seen('owner', second)).toEqual([])
  // The owner can't lift the suspension: the update matches no row, and the list stays as it was.
  const { data: reopened } = await backend
    .client('owner')
    .from('profiles')
    .update({ active: true })
    .eq('id', second)
    .select('id')
  expect([reopened, await seen('owner')]).toEqual([[], ['First']])
  // Nor does its owner write, ask or talk to anybody in its name.
  const closed = backend.client('owner', { actFor: second })
  const mail = { to: 'somebody@example.com', subject: 'Hello', html: '<p>Hello</p>' }
  // The functions answer with a normal result that carries the refusal, so it is read from `data`,
  // not from `error`.
  for (const [name, body] of Object.entries({
    'send-email': mail,
    'send-sms': { to: '+14035550123', body: 'Hello' },
    'ai-assist': { task: 'draft_pro', input: 'hello' },
  })) {
    expect((await closed.functions.invoke(name, { body })).data).toEqual({
      ok: false,
      error: 'This account is suspended.',
    })
  }
  expect((await closed.rpc('chat_dm_candidates')).data).toEqual([])
  expect((await closed.rpc('chat_start_dm', { p_other: idOf('office') })).error?.code).toBe('42501')
  await close(true)
  expect(await seen('owner', second)).toEqual(['Second'])
})

test('who helps with support approves no accounts', async () => {
  const approve = () => backend.client('admin').rpc('set_account_review', { p_client: firm, p_status: 'approved' })
  await backend.sql(`update private.profiles set role = 'worker_admin' where id = $1`, [idOf('admin')])
  // This call must have finished before the role goes back to `admin`, or it could be judged by
  // the wrong one. The second call is the same request, so the role alone makes the difference.
  const refused = await approve()
  await backend.sql(`update private.profiles set role = 'admin' where id = $1`, [idOf('admin')])
  expect([refused.error?.code, (await approve()).error]).toEqual(['42501', null])
})

/**
 * Adds a user and returns a function, not the profile: it reads afresh when called, so the same
 * user can be looked up before and after confirming. An unconfirmed user gets null as the
 * confirmation time.
 */
const signUp = async (email: string, confirmed: boolean, metadata: object = {}, provider = 'email') => {
  const [user] = await backend.sql(
    `insert into auth.users (email, email_confirmed_at, raw_user_meta_data, raw_app_meta_data)
     values ($1, case when $2 then now() end, $3, $4) returning id`,
    [email, confirmed, JSON.stringify(metadata), JSON.stringify({ provider })],
  )
  return async () => (await backend.sql('select * from private.profiles where id = $1', [user!.id]))[0]
}

test('a sign-up is welcomed once its address is confirmed', async () => {
  await backend.sql(
    `insert into worker_invites (employer, email, trade, level, pay_rate) values ($1, ' Nia@Example.com', 'Plumber', 'Senior', 40)`,
    [firm],
  )
  await backend.sql(
    `insert into staff_invites (employer, email, staff_role) values ($1, 'joan@example.com', 'bookkeeper')`,
    [firm],
  )

  // What people write into their own sign-up must not decide their rights. Nia asks for a high
  // role, another firm and a rate of 900; the invitation wins with worker, this firm and 40, while
  // her name is taken as given.
  const nia = await signUp('nia@example.com', false, {
    full_name: 'Nia',
    role: 'super_admin',
    employer: otherFirm,
    pay_rate: 900,
  })
  expect(await nia()).toBeUndefined()
  await backend.sql(`update auth.users set email_confirmed_at = now() where email = 'nia@example.com'`)
  expect(await nia()).toMatchObject({
    role: 'worker',
    employer: firm,
    full_name: 'Nia',
    trade: 'Plumber',
    pay_rate: '40',
  })
  // `select from` without columns still returns a row per match, so an empty list means that the
  // invitation is gone once used.
  expect(await backend.sql(`select from worker_invites where email ilike '%nia@%'`)).toEqual([])

  const joan = await signUp('Joan@example.com', true)
  expect(await joan()).toMatchObject({ role: 'staff', staff_role: 'bookkeeper', employer: firm })

  // No invitation was added for this address, so the person becomes a client awaiting review,
  // whatever role they asked for. The settings follow from the details given: Ireland leads to
  // euros.
  const owner = await signUp('new@example.com', true, {
    full_name: 'Eun Park',
    business: 'Park Roofing',
    country: 'Ireland',
    province: 'Cork',
    role: 'admin',
  })
  const profile = await owner()
  expect(profile).toMatchObject({ role: 'client', employer: null, business: 'Park Roofing', review_status: 'pending' })
  expect(await backend.sql('select * from client_settings where client_id = $1', [profile!.id])).toMatchObject([
    { business_name: 'Park Roofing', country: 'Ireland', province: 'Cork', currency: 'EUR' },
  ])
})

test.each([
  ['time_entries', { clock_in: '2026-03-02T15:00Z' }],
  ['worker_tasks', { title: 'Call us back' }],
  ['worker_payments', { amount: 1 }],
  ['worker_certs', { name: 'Gas' }],
] as const)('nobody puts rows of %s into the app of another business’s people', async (table, row) => {
  const add = (worker: string) =>
    backend
      .client('owner')
      .from(table)
      .insert({ employer: firm, worker, ...row } as any)
  expect((await add(idOf('other'))).error?.message).toBe("This person doesn't work for the business.")
  // The same row for a person of the firm goes in, so it was the worker that was refused and not
  // the other values.
  expect((await add(idOf('crew'))).error).toBeNull()
})

test('people learn the names around them and no others', async () => {
  const name = async (who: Demo, whom: Demo) =>
    (await backend.client(who).rpc('worker_name', { p_id: idOf(whom) })).data
  expect(await name('crew', 'owner')).toBe('Maren Holt')
  expect(await name('crew', 'lead')).toBe('Joe Cardinal')
  expect(await name('owner', 'agent')).toBe('Ines Calder')
  expect(await name('crew', 'other')).toBeNull()
  expect(await name('affiliate', 'crew')).toBeNull()
})

test('an agent sees the clients of the firm, its people those they were given', async () => {
  const client = idOf('small client')
  await backend.sql('update private.profiles set is_agency = true where id = $1', [idOf('agent')])
  await backend.sql(`insert into private.profiles (id, role, business) values ($1, 'client', 'Small')`, [client])
  await backend.sql('insert into agency_relationships (bookkeeper_id, client_id) values ($1, $2)', [
    idOf('agent'),
    client,
  ])
  // The affiliate becomes an active member of the agency's staff, and the next insert hands them
  // the small client but not the firm.
  const [staff] = await backend.sql(
    `insert into agency_staff (agency_user_id, user_id, email, role, status) values ($1, $2, 'a@demo.test', 'bookkeeper', 'active') returning id`,
    [idOf('agent'), idOf('affiliate')],
  )
  await backend.sql('insert into agency_staff_clients values ($1, $2)', [staff!.id, client])
  // Of these, 60 is outstanding: 100 less the 40 paid. The draft doesn't count, or the sum would
  // be 67.
  await backend.sql(
    `insert into invoices (owner, status, amount, amount_paid) values ($1, 'unpaid', 100, 40), ($1, 'draft', 7, 0)`,
    [client],
  )

  const [agent, helper] = [backend.client('agent'), backend.client('affiliate')]
  expect((await agent.rpc('my_agency_role')).data).toBe('owner')
  expect((await helper.rpc('my_agency_role')).data).toBe('bookkeeper')
  expect((await backend.client('other').rpc('my_agency_role')).data).toBeNull()
  const row = { client_id: client, business_name: 'Small', outstanding: 60, onboarding_status: 'live' }
  // `toMatchObject` on arrays also compares the length, so the helper sees this one client and not
  // the firm, which the agent has too.
  expect((await helper.rpc('my_agency_clients')).data).toMatchObject([row])
  const clients = (await agent.rpc('my_agency_clients')).data!.map(({ client_id }) => client_id)
  expect(clients).toEqual(expect.arrayContaining([firm, client]))
  const approves = async (who: typeof agent, p_client: string) =>
    (await who.rpc('staff_can_approve_payroll', { p_client })).data
  // Having a client assigned doesn't let a staff bookkeeper approve its payroll.
  expect([await approves(agent, firm), await approves(helper, client), await approves(helper, firm)]).toEqual([
    true,
    false,
    false,
  ])
})

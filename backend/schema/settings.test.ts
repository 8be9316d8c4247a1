/*
 * Changes a business's settings as various people and reads back what was stored, along with what
 * follows from it for invoices, time zones, names and notifications. Plain SQL prepares the
 * ground, while the clients act with the rights of the person they are signed in as. All tests
 * work on the same firm in one backend and leave their changes behind, so each sets the values it
 * relies on, and the order of steps within a test matters. A refusal shows either as an error code
 * or as no row returned.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { addLooker, startBackend, type TestBackend } from '../../tests/backend'
import { type Demo, firm, idOf } from '../seed/world'

let backend: TestBackend

beforeAll(async () => {
  backend = await startBackend()
  // The plain staff member whose attempts are in the table of cases below.
  await backend.sql(`insert into private.profiles (id, role, staff_role, employer) values ($1, 'staff', 'staff', $2)`, [
    idOf('member'),
    firm,
  ])
  // The row may exist already, so the conflict branch sets the same starting point. It also turns
  // the charges off, because the refused attempt to turn them on could otherwise not be told from
  // a saved one.
  await backend.sql(
    `insert into client_settings (client_id, industry_pack, intake_token, stripe_account_id) values ($1, 'trade', null, 'acct')
    on conflict (client_id) do update
    set industry_pack = 'trade', intake_token = null, stripe_account_id = 'acct', stripe_charges_enabled = false`,
    [firm],
  )
})
afterAll(() => backend?.close())

// The rows run in order on one settings row. The token is null until the member writes a1, so the
// owner's b2 meets a token that is already there. Likewise the name Mine must be refused each
// time, or the next row that tries it would find it stored.
test.each([
  ['owner', { business_name: 'Holt' }, true],
  ['owner', { auto_lunch: true, lock_date: '2025-12-31' }, true],
  ['owner', { stripe_charges_enabled: true }, false],
  ['owner', { referred_by_code: 'ME' }, false],
  ['bookkeeper', { default_labor_markup: 1.4 }, true],
  ['member', { business_name: 'Mine' }, false],
  ['member', { intake_token: 'a1' }, true],
  ['owner', { intake_token: 'b2' }, false],
  ['crew', { business_name: 'Mine' }, false],
  ['other', { business_name: 'Mine' }, false],
])('%s saves %o: %s', async (who, change, allowed) => {
  // A refusal may come as an error with null data or as an empty list; both count as no row.
  const { data } = await backend
    .client(who as Demo)
    .from('client_settings')
    .upsert({ client_id: firm, ...change })
    .select('*')
  expect(data?.length ?? 0).toBe(allowed ? 1 : 0)
  // Somebody else reads the row back, because a writer who may not see it would get nothing
  // returned even if the change had gone through.
  const stored = await backend.client('boss').from('client_settings').select('*').eq('client_id', firm).single()
  if (allowed) expect(stored.data).toMatchObject(change)
  else expect(stored.data).not.toMatchObject(change)
})

test('how hours become pay is up to who runs payroll, whoever else keeps the books', async () => {
  await addLooker(backend)
  await backend.sql(`update agency_staff set role = 'bookkeeper' where user_id = $1`, [idOf('affiliate')])
  // Gives the number of rows changed, which is 0 both for an error and for a row out of reach.
  const save = async (who: Demo, change: object) => {
    const changed = backend.client(who).from('client_settings').update(change).eq('client_id', firm).select()
    return (await changed).data?.length ?? 0
  }
  const rules = {
    ot_enabled: false,
    ot_daily_reg: 9,
    ot_daily_double: 13,
    auto_lunch: false,
    auto_lunch_threshold_min: 400,
    auto_lunch_deduct_min: 20,
    payroll_warehouse_from: '2026-01-01',
  }
  // This person can save an ordinary setting, so the refusals that follow are due to the pay rules
  // and not to the row as a whole.
  expect(await save('affiliate', { default_notes: 'Thank you' })).toBe(1)
  // One rule at a time, because a single forbidden one would be enough to refuse them all together
  // and hide that another is open.
  for (const [rule, value] of Object.entries(rules))
    expect([rule, await save('affiliate', { [rule]: value })]).toEqual([rule, 0])
  // The same values pass for the bookkeeper, which shows that it wasn't the values that were
  // refused above.
  expect(await save('bookkeeper', rules)).toBe(1)
  const holdSince = async (who: Demo) =>
    (await backend.client(who).rpc('date_pay_rules', { p_business: firm, p_from: '2026-01-01' })).error?.code
  // 42501 is Postgres's code for insufficient privilege.
  expect([await holdSince('affiliate'), await holdSince('bookkeeper')]).toEqual(['42501', undefined])
})

test('who manages the business decides where its customers pay, and its owner hears of it', async () => {
  const save = async (who: Demo, default_pay_url: string) => {
    const { data } = await backend
      .client(who)
      .from('client_settings')
      .upsert({ client_id: firm, default_pay_url })
      .select()
    return data?.length ?? 0
  }
  const told = () =>
    backend.sql(`select body from notifications where recipient = $1 and title like 'Where your customers pay%'`, [
      firm,
    ])
  expect(await save('bookkeeper', 'https://pay.test/me')).toBe(0)
  expect(await save('owner', 'https://pay.test/us')).toBe(1)
  // The owner's own change a line earlier was saved and yet tells nobody.
  expect(await told()).toEqual([])
  expect(await save('office', 'https://pay.test/other')).toBe(1)
  // Comparing with a list of one also proves that the refused attempt and the owner's change left
  // no notice.
  expect(await told()).toEqual([{ body: expect.stringContaining('Priya Nair changed the payment link') }])
})

test('a single invoice, too, leads customers only where who manages the business lets them pay', async () => {
  // Gives the code of the error, or undefined once the invoice is stored.
  const invoice = async (who: Demo, pay_url: string) => {
    const { error } = await backend.client(who).rpc('make_invoice', { p_invoice: { owner: firm, pay_url } })
    return error?.code
  }
  await backend
    .client('owner')
    .from('client_settings')
    .update({ default_pay_url: 'https://pay.test/now' })
    .eq('client_id', firm)
  expect(await invoice('bookkeeper', 'https://pay.test/now')).toBeUndefined()
  expect(await invoice('bookkeeper', 'https://pay.test/me')).toBe('42501')
  // The filter picks the invoice stored just above with the business's own link. Without such a
  // row the update would touch nothing and bring no error, so the refusal would go untested.
  const change = () =>
    backend
      .client('bookkeeper')
      .from('invoices')
      .update({ pay_url: 'https://pay.test/me' })
      .eq('pay_url', 'https://pay.test/now')
  expect((await change()).error?.code).toBe('42501')
  // What the owner once chose for a single one may be copied.
  expect(await invoice('owner', 'https://pay.test/me')).toBeUndefined()
  // The same call gave 42501 above, and all that has changed in favour of it is the owner's
  // invoice with this link.
  expect(await invoice('bookkeeper', 'https://pay.test/me')).toBeUndefined()
})

test('however an invoice begins, it leads to the page on which the business is paid, unless somebody took that off', async () => {
  const owner = backend.client('owner')
  await owner.from('client_settings').update({ default_pay_url: 'https://pay.test/now' }).eq('client_id', firm)
  const link = async (fields: object) => {
    const { data } = await owner.rpc('make_invoice', { p_invoice: { owner: firm, ...fields } })
    return (await owner.from('invoices').select('pay_url').eq('id', data.id).single()).data!.pay_url
  }
  // A field left out takes the business's link, while an explicit null is a choice and stays null.
  expect(await link({})).toBe('https://pay.test/now')
  expect(await link({ pay_url: null })).toBeNull()
})

test('a business’s days end where its address lies, until somebody chooses another place', async () => {
  // Gives the zone as it stands after the update, or the error's code if the update was refused.
  const save = async (change: object) => {
    const answer = await backend.client('owner').from('client_settings').update(change).eq('client_id', firm).select()
    return answer.error ? answer.error.code : answer.data![0]!.time_zone
  }
  expect(await save({ country: 'Canada', province: 'ON' })).toBe('America/Toronto')
  // The country stays Canada from the step before, and a province is understood by its full name
  // as well as by its abbreviation.
  expect(await save({ province: 'Alberta' })).toBe('America/Edmonton')
  // An unknown zone is refused with Postgres's code for an invalid parameter value.
  expect(await save({ time_zone: 'Mars/Olympus' })).toBe('22023')
  expect(await save({ time_zone: 'America/Winnipeg' })).toBe('America/Winnipeg')
  // Winnipeg was chosen by hand a step earlier, so a new province no longer moves the zone.
  expect(await save({ province: 'BC' })).toBe('America/Winnipeg')
  // Half past four in the morning UTC is 23:30 of the day before in Winnipeg, five hours behind in
  // July, so the day is still the 15th.
  const days = await backend.sql(`select wf.day_of('2026-07-16T04:30Z', $1)::text as day`, [firm])
  expect(days).toEqual([{ day: '2026-07-15' }])
  expect(await save({ province: 'Alberta', time_zone: 'America/Edmonton' })).toBe('America/Edmonton')
})

test('a business has one name, whether it is changed in the company profile or at the first questions', async () => {
  const owner = backend.client('owner')
  const names = () =>
    backend.sql(
      'select business, business_name from private.profiles join client_settings on client_id = id where id = $1',
      [firm],
    )
  const inSettings = (business_name: string) =>
    owner.from('client_settings').upsert({ client_id: firm, business_name }).throwOnError()
  const inProfile = (business: string) => owner.from('profiles').update({ business }).eq('id', firm).throwOnError()

  // Both places start with the same misspelt name, since a change carries over only between names
  // that were equal. It is then corrected from the profile and changed from the settings, to cover
  // both directions.
  await backend.sql(`update private.profiles set business = 'Holt Plumbng' where id = $1`, [firm])
  await inSettings('Holt Plumbng')
  await inProfile('Holt Plumbing')
  expect(await names()).toEqual([{ business: 'Holt Plumbing', business_name: 'Holt Plumbing' }])
  await inSettings('Holt & Daughters')
  expect(await names()).toEqual([{ business: 'Holt & Daughters', business_name: 'Holt & Daughters' }])
  // Two names that always were apart stay apart.
  const numbered = idOf('numbered company')
  await backend.sql(`insert into private.profiles (id, role, business) values ($1, 'client', 'Prairie Roofs')`, [
    numbered,
  ])
  await backend.sql(`insert into client_settings (client_id, business_name) values ($1, '1234 Alberta')`, [numbered])
  // The two names differed before this change, so the profile must keep its own.
  await backend.sql(`update client_settings set business_name = '1234 Alberta Ltd.' where client_id = $1`, [numbered])
  expect(await backend.sql('select business from private.profiles where id = $1', [numbered])).toEqual([
    { business: 'Prairie Roofs' },
  ])
})

test('the crew learns what its employer set up and no secrets', async () => {
  const crew = backend.client('crew')
  // Reading the table gives the crew an empty list and no error; their way to the settings is the
  // call below.
  expect((await crew.from('client_settings').select('*')).data).toEqual([])
  const { data } = await crew.rpc('my_employer_settings')
  expect(data).toMatchObject({ client_id: firm, industry_pack: 'trade' })
  // This goes by the names of the fields, so a new column with such a word in its name fails here
  // as soon as the call hands it out.
  expect(Object.keys(data).filter((name) => /token|stripe|next_|referr/.test(name))).toEqual([])
  expect((await backend.client('owner').rpc('my_employer_settings')).data).toBeNull()
})

test('the platform has one row that everybody reads and administrators change', async () => {
  expect((await backend.client().from('app_settings').select('id')).data).toEqual([{ id: 1 }])
  // The row's id is fixed at 1, so saving changes the one row and adds no second.
  const save = async (who: Demo) => await backend.client(who).from('app_settings').upsert({ id: 1, business_name: who })
  expect((await save('owner')).error).not.toBeNull()
  expect((await save('admin')).error).toBeNull()
})

test('a business shows the brand of the partner who brought it, to its own people', async () => {
  await backend.sql(
    `insert into affiliate_profiles (user_id, code, brand_name) values ($1, 'RHYS', 'Delaney Co')
    on conflict (user_id) do update set code = 'RHYS', brand_name = 'Delaney Co'`,
    [idOf('affiliate')],
  )
  // Written by SQL, because an owner's own attempt to set this code is refused, as the cases above
  // show.
  await backend.sql(`update client_settings set referred_by_code = 'RHYS' where client_id = $1`, [firm])
  // Everybody asks about the same firm, so the answers differ only by who is asking.
  const brand = async (who: Demo) => (await backend.client(who).rpc('referrer_brand', { p_user: firm })).data
  expect(await brand('owner')).toMatchObject({ brand_name: 'Delaney Co' })
  expect(await brand('crew')).toMatchObject({ brand_name: 'Delaney Co' })
  expect(await brand('other')).toBeNull()
  // Once the partner is inactive, even the owner gets no brand, though the code is still in the
  // settings.
  await backend.sql(`update affiliate_profiles set is_active = false where code = 'RHYS'`)
  expect(await brand('owner')).toBeNull()
})

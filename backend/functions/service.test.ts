/*
 * Calls the server-side functions through a test backend as various people and strangers, and
 * compares their answers with what the database holds. Tests first change stored rows, such as a
 * profile's `created_at` or the texting switch, then make calls, then look at the answer, at
 * `local.outbox` or at row counts. A refusal comes back as data with `ok: false`, so it is read
 * from the answer; a body that is too large and an unknown name show as HTTP statuses instead.
 * Steps within a test build on the rows and counts left by earlier ones, so their order matters.
 */
import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import { backendForTest, type Client, idOf, type TestBackend } from '../../tests/backend'

/**
 * Ordered by id, so a test can match messages by position and take the latest with `at(-1)`.
 */
const outbox = (backend: TestBackend) =>
  backend.sql('select kind, recipient, reply_to, subject, body from local.outbox order by id')
/**
 * A mail that passes as it stands. The cases below spread one change over it, so that a refusal
 * can come from that change alone.
 */
const GOOD = { to: 'dana@marlow.test', subject: 'Your invoice', html: '<p>Hello</p>' }

test('only a signed-in, active person sends mail, to one address, with replies to their own business', async () => {
  const backend = await backendForTest()
  await backend.sql(
    `insert into client_settings (client_id, contact_email) values ($1, 'office@holt.test'), ($2, 'mail@other.test')
     on conflict (client_id) do update set contact_email = excluded.contact_email`,
    [idOf('owner'), idOf('other')],
  )
  // This has to come before `wf.alias_domain()` is replaced below: without a domain there is no
  // alias, and with one the later calls get an address.
  expect((await backend.client('owner').rpc('my_alias')).data).toBeNull()
  await backend.sql(
    `create or replace function wf.alias_domain() returns text language sql as $$ select 'reply.holt.test' $$`,
  )
  const alias = async (who: 'owner' | 'crew') => String((await backend.client(who).rpc('my_alias')).data)
  const send = async (who: 'owner' | 'crew' | undefined, change: object) =>
    (await backend.client(who).functions.invoke('send-email', { body: { ...GOOD, ...change } })).data
  // The cases run one after another, and the four with `true` leave their mails in this order for
  // the outbox check below.
  for (const [who, change, ok] of [
    [undefined, {}, false],
    ['owner', { to: 'a@b.test, c@d.test' }, false],
    ['owner', { to: 'a@b.test\nbcc:c@d.test' }, false],
    ['owner', { to: null }, false],
    ['owner', { html: '' }, false],
    ['owner', { html: 'x'.repeat(2_000_000) }, false],
    ['owner', { replyTo: 'mail@other.test' }, false],
    ['owner', { replyTo: 'Office@holt.test' }, true],
    ['crew', { replyTo: await alias('owner') }, false],
    ['crew', { replyTo: await alias('crew') }, true],
    ['crew', { replyTo: 'Crew@demo.test' }, true],
    ['owner', { subject: 'One\r\nBcc: two' }, true],
  ] as const) {
    // `who` and `change` stand on both sides, so a failing case names itself in the difference
    // that is printed.
    expect({ who, change, ...(await send(who, change)) }).toMatchObject({ who, change, ok })
  }
  // Matching an array also compares its length: four rows mean that none of the eight refused
  // cases left a mail behind.
  expect(await outbox(backend)).toMatchObject([
    { recipient: GOOD.to, reply_to: 'Office@holt.test', body: expect.stringContaining(GOOD.html) },
    { reply_to: await alias('crew') },
    { reply_to: 'Crew@demo.test' },
    // Whoever answers reaches the business.
    { subject: 'One Bcc: two', reply_to: 'office@holt.test' },
  ])
  // Whoever has set up nothing yet writes under the name of their business, not under ours.
  await backend.sql('delete from client_settings where client_id = $1', [idOf('owner')])
  await send('owner', {})
  // The `where` leaves one profile beside the outbox rows, and the descending id picks the mail
  // just sent. With no contact address stored, answers go to the address the owner signs in with.
  const [mail] = await backend.sql(
    `select sent_as = business as own, reply_to = (select email from auth.users where id = $1) as answered
     from local.outbox, profiles where profiles.id = $1 order by outbox.id desc limit 1`,
    [idOf('owner')],
  )
  expect(mail).toEqual({ own: true, answered: true })
  // From whom it is says every mail, whatever the business calls its customer's language.
  await backend.sql(
    `insert into customers (owner, name, email, language) values ($1, 'Kim', 'kim@marlow.test', 'constructor')`,
    [idOf('owner')],
  )
  // Every JavaScript object inherits a `constructor`, so a plain lookup of texts by this language
  // would find a function instead of nothing. The mail must still carry its ordinary line.
  await send('owner', { to: 'kim@marlow.test' })
  expect((await outbox(backend)).at(-1)!.body).toContain('This email is from a business that uses Wrenfold.')
  // This comes last because the owner can send nothing afterwards.
  await backend.sql('update profiles set active = false where id = $1', [idOf('owner')])
  expect(await send('owner', {})).toEqual({ ok: false, error: 'This account is suspended.' })
})

test('a new business writes to few people at first, and to all its customers on the second day', async () => {
  const backend = await backendForTest()
  const send = async () => (await backend.client('other').functions.invoke('send-email', { body: GOOD })).data
  // Moves the business's beginning back instead of the clock forward, so the mails already sent
  // keep their times.
  const age = (hours: number) =>
    backend.sql(`update private.profiles set created_at = now() - $2 * interval '1 hour' where id = $1`, [
      idOf('other'),
      hours,
    ])
  await age(0)
  for (let sent = 0; sent < 40; sent++) expect(await send()).toMatchObject({ ok: true })
  expect(await send()).toMatchObject({ ok: false, error: expect.stringContaining('40 emails a day for now') })
  // Sixteen hours of age are enough for the higher limit. The 40 mails from before still lie in
  // the same day, so 190 go out in all.
  await age(16)
  for (let sent = 0; sent < 150; sent++) expect(await send()).toMatchObject({ ok: true })
})

test('a newcomer costs the platform few texts, whatever name they go out in, and a known business sends what it needs', async () => {
  const backend = await backendForTest()
  const other = idOf('other')
  const second = randomUUID()
  await backend.sql('insert into app_settings (id) values (1) on conflict (id) do update set sms_enabled = null')
  await backend.sql('update app_settings set sms_enabled = true')
  await backend.sql('update private.profiles set created_at = now() where id = $1', [other])
  // The second business is a year old but belongs to the same new person. If its own age counted,
  // the calls in its name would escape the newcomer's limit.
  await backend.sql(
    `insert into private.profiles (id, role, business, created_at) values ($1, 'client', 'Second', now() - interval '1 year')`,
    [second],
  )
  await backend.sql('insert into owner_accounts (owner_user, client_id) values ($1, $2)', [other, second])
  const send = async (client: Client) =>
    (await client.functions.invoke('send-sms', { body: { to: '+14035550142', body: 'On our way' } })).data
  const [own, further] = [backend.client('other'), backend.client('other', { actFor: second })]
  // Ten rounds with one text each way make 20, which uses up what both names share; after that
  // either one is refused.
  for (let sent = 0; sent < 10; sent++) {
    expect(await send(own)).toMatchObject({ ok: true })
    expect(await send(further)).toMatchObject({ ok: true })
  }
  for (const client of [own, further]) {
    expect(await send(client)).toMatchObject({ ok: false, error: expect.stringContaining('20 texts a day for now') })
  }
  // Tasks for a crew whose numbers somebody made up reach their phones by text as well.
  await backend.sql(`update private.profiles set phone = '+14035550143', sms_consent = true where id = $1`, [other])
  await backend.sql(
    `insert into notifications (recipient, title, link) select $1, 'Task ' || n, 'view-tasks' from generate_series(1, 150) n`,
    [other],
  )
  // These notices go to a number of their own, so the 20 texts sent by hand to another number
  // don't enter the count.
  const [{ notices }] = (await backend.sql(
    `select count(*)::int as notices from local.outbox where kind = 'text' and recipient = '+14035550143'`,
  )) as [{ notices: number }]
  // All 150 tasks were inserted, but 50 of them caused no text.
  expect(notices).toBe(100)
  // So do alarms, which come again every few minutes. Mails and the bell go on without.
  await backend.sql(
    `insert into safety_checkins (employer, worker, due_at) select $1, $1, now() - interval '1 minute' from generate_series(1, 150)`,
    [other],
  )
  // `count(phone)` skips nulls, so it counts the alarms that still carry a number to text. The 100
  // notices before them took nothing from this hundred.
  expect(
    await backend.sql('select count(*)::int as alarms, count(phone)::int as texts from lone_worker_sweep()'),
  ).toEqual([{ alarms: 150, texts: 100 }])
  // A crew of sixty, five times a day.
  const owner = backend.client('owner')
  // Thirty texts by hand already exceed the newcomer's 20. The 300 notices that follow, sixty
  // people times five, must then all arrive too.
  for (let sent = 0; sent < 30; sent++) expect(await send(owner)).toMatchObject({ ok: true })
  await backend.sql(`update private.profiles set phone = '+14035550144', sms_consent = true where id = $1`, [
    idOf('crew'),
  ])
  await backend.sql(
    `insert into notifications (recipient, title, link) select $1, 'Task ' || n, 'view-tasks' from generate_series(1, 300) n`,
    [idOf('crew')],
  )
  // A `select` without columns still returns one empty row for each match, so the number of rows
  // is the number of texts.
  const known = `select from local.outbox where kind = 'text' and recipient = '+14035550144'`
  expect(await backend.sql(known)).toHaveLength(300)
})

test('a firm that adds a client by a known address learns what is there only of its own clients', async () => {
  const backend = await backendForTest()
  const add = async (owner_email: string) =>
    (await backend.client('agent').functions.invoke('spawn-client', { body: { business_name: 'New', owner_email } }))
      .data.error
  expect(await add('owner@demo.test')).toContain('Bow & Elbow Plumbing and Heating is your client already')
  // Even an address that was never confirmed gets the neutral answer, because the function looks
  // for a link to the firm before it looks at the confirmation.
  await backend.sql(`update auth.users set email_confirmed_at = null where email = 'other@demo.test'`)
  for (const stranger of ['other@demo.test', 'office@demo.test']) {
    expect(await add(stranger)).toMatch(/^Somebody has an account with this address already/)
  }
})

test('a new firm invites few strangers in a day, and one place makes no crowd of senders', async () => {
  const backend = await backendForTest()
  const invite = async (owner_email: string) =>
    (await backend.client('agent').functions.invoke('spawn-client', { body: { business_name: 'New', owner_email } }))
      .data
  // Makes the firm a newcomer. Its 41st invitation then meets the limit of 40 emails, before the
  // function's own limit of 50 clients a day.
  await backend.sql(`update private.profiles set created_at = now() where id = $1`, [idOf('agent')])
  for (let sent = 0; sent < 40; sent++) expect(await invite(`one${sent}@new.test`)).toMatchObject({ ok: true })
  expect(await invite('next@new.test')).toMatchObject({ ok: false, error: expect.stringContaining('40 emails a day') })
  // In the name of the clients that it made it is still the firm.
  const spend = (business: string, place: string | null) =>
    backend.sql(`select wf.spend($1, 'emails', $2) as most`, [business, place])
  const [made] = await backend.sql(`select id from auth.users where email = 'one0@new.test'`)
  // The client made first has sent nothing itself, yet it meets the 40 that its firm used up.
  expect(await spend(made!.id, null)).toEqual([{ most: 40 }])
  const places = await backend.sql(
    `with made as (insert into private.profiles (id, role) select gen_random_uuid(), 'client' from generate_series(1, 30) returning id)
     select id from made`,
  )
  // Asked all at once, they are no more.
  const asked = places.flatMap(({ id }) => Array.from({ length: 20 }, () => spend(id, '198.51.100.7')))
  // The calls start together, so a count that was read first and written later could let more than
  // 400 through.
  expect((await Promise.all(asked)).filter(([answer]) => answer!.most === null)).toHaveLength(400)
  // One of the crowd gets through from another place, and the demo owner gets through from the
  // crowded one: neither the business nor the address is shut out by itself.
  expect(await spend(places.at(-1)!.id, '203.0.113.9')).toEqual([{ most: null }])
  expect(await spend(idOf('owner'), '198.51.100.7')).toEqual([{ most: null }])
})

test('texts go out while the platform has them switched on; an operator may always try', async () => {
  const backend = await backendForTest()
  const send = async (who: 'owner' | 'boss' | undefined, body: object) =>
    (await backend.client(who).functions.invoke('send-sms', { body })).data
  // Brackets, spaces and dashes are allowed; what counts is the 11 digits, which lie between 7 and
  // 15.
  const text = { to: '+1 (403) 555-0142', body: 'On our way' }
  // Null stands for a switch that nobody has touched. It counts as off, since `sendSms` asks for
  // exactly `true`.
  await backend.sql('insert into app_settings (id) values (1) on conflict (id) do update set sms_enabled = null')
  expect(await send('owner', text)).toMatchObject({ ok: false, skipped: expect.any(String), error: expect.any(String) })
  // Has to run while the switch is still off, or it would show nothing about operators.
  expect(await send('boss', text)).toMatchObject({ ok: true, id: expect.any(String) })
  await backend.sql('update app_settings set sms_enabled = true')
  expect(await send('owner', text)).toMatchObject({ ok: true })
  expect(await send('owner', { ...text, to: 'Dana' })).toMatchObject({ ok: false })
  expect(await send(undefined, text)).toMatchObject({ ok: false })
  // One text from the operator and one from the owner; the refused calls left none.
  expect(await outbox(backend)).toHaveLength(2)
})

test('an owner adds a business, whole or not at all', async () => {
  const backend = await backendForTest()
  const add = async (who: 'owner' | 'other' | 'office' | 'crew', body: object) =>
    (await backend.client(who).functions.invoke('owner-add-business', { body })).data
  const count = async () => (await backend.sql('select count(*)::int as n from profiles'))[0]!.n
  const before = await count()
  const firm = { business_name: ' Holt Cleaning ', industry_pack: 'cleaning' }
  expect(await add('owner', { ...firm, business_name: '  ' })).toEqual({ ok: false, error: 'Enter a business name.' })
  expect(await add('owner', { ...firm, industry_pack: 'piracy' })).toMatchObject({ ok: false })
  expect(await add('office', firm)).toMatchObject({ ok: false })
  expect(await add('crew', firm)).toMatchObject({ ok: false })
  // Compared after all four refusals, so a profile left behind by any of them would show here.
  expect(await count()).toBe(before)
  const made = await add('owner', firm)
  expect(made).toMatchObject({ ok: true })
  expect(
    await backend.sql(
      `select business_name, industry_pack, owner_user from client_settings join owner_accounts using (client_id) where client_id = $1`,
      [made.client_id],
    ),
  ).toEqual([{ business_name: 'Holt Cleaning', industry_pack: 'cleaning', owner_user: idOf('owner') }])
  // An answer that got lost makes no second business, and nobody's own is taken by its id.
  const again = { id: made.client_id, business_name: 'Holt & Co', industry_pack: 'gc' }
  // The repeated call carries another name and pack but the same id, and gets the first answer
  // again. The count below shows that nothing was added.
  expect(await add('owner', again)).toEqual(made)
  expect(await add('other', again)).toMatchObject({ ok: false })
  expect(await count()).toBe(before + 1)
  // The new business is one of the owner's own from now on.
  const { data } = await backend
    .client('owner', { actFor: made.client_id })
    .functions.invoke('owner-add-business', { body: firm })
  expect(data).toMatchObject({ ok: true })
})

test('strangers send a few words, not megabytes that the server has to hold', async () => {
  const backend = await backendForTest()
  // Goes past the client on purpose, so no sign-in travels with the request and the limit for
  // strangers applies.
  const pay = (token: string) =>
    fetch(`${backend.url}/functions/v1/create-checkout`, { method: 'POST', body: JSON.stringify({ token }) })
  // A token that opens nothing is still answered with 200, as the failure stands in the body.
  expect((await pay('x')).status).toBe(200)
  // 300,000 characters are more than the 262,144 bytes allowed to strangers, but far below what
  // signed-in people may send.
  expect((await pay('x'.repeat(300_000))).status).toBe(413)
})

test('an unknown function is no function', async () => {
  const backend = await backendForTest()
  // `constructor` is a name that every object inherits, so it would be found if the lookup didn't
  // ask for the table's own keys.
  for (const name of ['constructor', 'nothing']) {
    const { error } = await backend.client('owner').functions.invoke(name)
    expect(error?.context.status).toBe(404)
  }
})

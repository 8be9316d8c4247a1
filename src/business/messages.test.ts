/*
 * Runs the message functions inside a page against a test backend and makes single requests fail
 * on the way. Both tests follow one path: a first call meets a 500, a later one in the same page
 * has to succeed. That shows that a failure isn't remembered, whereas a good reply address is.
 */
import { expect, test } from 'vitest'
import { backendForTest } from '../../tests/backend'
import { workbench } from '../../tests/workbench'

/**
 * Without the header a page from another origin couldn't read the answer, and would see a broken
 * connection instead of a 500.
 */
const DOWN = { status: 500, headers: { 'access-control-allow-origin': '*' }, json: { message: 'down' } }

test('the private address for replies is asked for once, and again after a failure', async () => {
  const backend = await backendForTest()
  await backend.sql(
    `create or replace function wf.alias_domain() returns text language sql as $$ select 'reply.holt.test' $$`,
  )
  const markup = '<label>Email <input id="mail"></label>'
  const page = await workbench(backend, { as: 'owner', markup, expectedErrors: /status of 500/ })
  // Only the first request fails; the next one reaches the backend.
  await page.route('**/rpc/my_alias', (route) => route.fulfill(DOWN), { times: 1 })
  const [alias, asked, sent] = await page.evaluate(async () => {
    await load('/src/business/index.ts')
    const { myAlias, notifyEmail, mountAliasFill } = window.WF
    // Uses up the failure, so it has to come before the pair below: it yields an empty text and
    // clears the remembered promise.
    const unanswered = await myAlias()
    const [first, address] = await Promise.all([myAlias(), myAlias()])
    // Capitals show that the field is compared with the address regardless of case.
    document.querySelector('input')!.value = address.toUpperCase()
    await mountAliasFill('mail')
    // The second call must add nothing: with two lines, the locator below would match twice and
    // throw.
    await mountAliasFill('mail')
    const sent = [
      await notifyEmail('', 'Nobody', 'hears'),
      await notifyEmail('sam@crew.test', 'Monday', '<p>Seven?</p>'),
    ]
    return [address, [unanswered, first === address], sent] as const
  })
  expect(alias).toMatch(/^\w{12}@/)
  expect(asked).toEqual(['', true])
  expect(sent).toEqual([{ ok: false }, { ok: true }])
  // One row only: the mail without a recipient was never sent.
  expect(await backend.sql('select recipient, reply_to, subject from local.outbox')).toEqual([
    { recipient: 'sam@crew.test', reply_to: alias, subject: 'Monday' },
  ])
  expect(await page.locator('.alias-fill').innerText()).toContain('✓ Using your private Wrenfold address')
})

test('texts go out again once it is known that they may', async () => {
  const backend = await backendForTest()
  await backend.sql(
    'insert into app_settings (id, sms_enabled) values (1, true) on conflict (id) do update set sms_enabled = true',
  )
  const page = await workbench(backend, { as: 'owner', expectedErrors: /status of 500/ })
  const text = () =>
    page.evaluate(async () => {
      await load('/src/business/index.ts')
      return window.WF.notifySmsConsent({ phone: '403-555-0148', sms_consent: true }, 'On our way')
    })
  // Stays in force for every request until `unrouteAll`.
  await page.route('**/rest/v1/app_settings*', (route) => route.fulfill(DOWN))
  expect(await text()).toMatchObject({ ok: false })
  await page.unrouteAll()
  expect(await text()).toMatchObject({ ok: true })
})

import { createECDH, createHmac, randomBytes } from 'node:crypto'
import { SMTPServer, type SMTPServerOptions } from 'smtp-server'
import { expect, test } from 'vitest'
import { backendForTest, idOf, type TestBackend } from '../../tests/backend'
import { open, outside } from '../../tests/outside'
import { firm } from '../seed/world'
import { hurry, lookAfter } from './delivery'
import { describeServices } from './services'

const MAIL = { subject: 'Invoice INV-7', html: '<p>Hi <b>Dana</b></p>' }
const send = async (backend: TestBackend, to: string) =>
  (await backend.client('owner').functions.invoke('send-email', { body: { ...MAIL, to } })).data
const outbox = (backend: TestBackend) =>
  backend.sql('select recipient, state, tries, reason from local.outbox order by id')
const bell = async (backend: TestBackend) =>
  (
    await backend.sql(
      'select title from notifications where recipient = $1 and created_at > now() - interval $$1 minute$$ order by created_at',
      [idOf('owner')],
    )
  ).map(({ title }) => title)
/** What is due goes out, and its service answers: the outbox itself waits for none that takes longer than a moment. */
async function sendDue(backend: TestBackend): Promise<void> {
  await lookAfter(backend.context)
  await expect.poll(() => backend.sql(`select from local.outbox where state = 'sending'`)).toEqual([])
}
/** Time passes: what waits for another try gets it, and what was being sent has taken too long. */
async function later(backend: TestBackend): Promise<void> {
  await backend.sql(`update local.outbox set due_at = now() - interval '1 second' where due_at is not null`)
  await sendDue(backend)
}

test('a mail server gets each mail once; what it refuses is told, what it puts off comes again', async () => {
  const got: string[] = []
  let busy = true
  const answer = (code: number, words: string) => Object.assign(new Error(words), { responseCode: code })
  const options: SMTPServerOptions = {
    disabledCommands: ['STARTTLS'],
    authOptional: true,
    onAuth: ({ username, password }, _session, done) =>
      password === 'right' ? done(null, { user: username }) : done(new Error('No')),
    onRcptTo({ address }, _session, done) {
      if (address.startsWith('gone')) return done(answer(550, 'No such mailbox'))
      done(address.startsWith('busy') && busy ? answer(451, 'Come back later') : null)
    },
    onData(stream, session, done) {
      let text = ''
      stream.on('data', (chunk) => (text += chunk))
      stream.on('end', () => {
        got.push(text)
        // The line breaks after the mail was taken in.
        if (!session.envelope.rcptTo[0]!.address.startsWith('lost')) return done()
        for (const line of server.connections as any) line._socket.destroy()
      })
    },
  }
  const server = new SMTPServer(options)
  const port = await open(server.server)
  const backend = await backendForTest({ SMTP_URL: `smtp://office%40holt.test:right@127.0.0.1:${port}` })
  expect(await send(backend, 'dana@marlow.test')).toEqual({ ok: true })
  expect(got[0]).toMatch(/^From: .*<office@holt\.test>\r$/m)
  expect(got[0]).toMatch(/^To: dana@marlow\.test\r$/m)
  expect(got[0]).toMatch(/text\/plain[\s\S]*Hi Dana[\s\S]*text\/html/)
  expect(await send(backend, 'gone@marlow.test')).toEqual({
    ok: false,
    error: expect.stringContaining('No such mailbox'),
    code: 550,
  })
  expect(await send(backend, 'busy@marlow.test')).toEqual({ ok: true, waiting: true })
  expect(await send(backend, 'lost@marlow.test')).toMatchObject({
    ok: false,
    error: expect.stringContaining('may have arrived'),
  })
  await later(backend)
  busy = false
  await later(backend)
  await later(backend)
  expect(await outbox(backend)).toMatchObject([
    { state: 'sent', tries: 1 },
    { state: 'refused', tries: 1 },
    { state: 'sent', tries: 3, reason: null },
    { state: 'unclear', tries: 1 },
  ])
  expect(got).toHaveLength(3)
  // Who was told on the page isn't told again.
  expect(await bell(backend)).toEqual([])
})

test('a mail waits while the password is wrong, and one whose answer got lost goes out once', async () => {
  let isRight = false
  let got = 0
  const server = new SMTPServer({
    disabledCommands: ['STARTTLS'],
    onAuth: (_login, _session, done) => (isRight ? done(null, { user: 'office' }) : done(new Error('No'))),
    onData: (stream, _session, done) => void stream.resume().on('end', () => done(null, String(++got))),
  })
  const port = await open(server.server)
  const backend = await backendForTest({ SMTP_URL: `smtp://office%40holt.test:right@127.0.0.1:${port}` })
  const ask = async (again: boolean) =>
    (await backend.client('owner').functions.invoke('send-email', { body: { ...MAIL, to: 'dana@marlow.test', again } }))
      .data
  expect(await ask(false)).toEqual({ ok: true, waiting: true })
  expect(await ask(true)).toEqual({ ok: true, waiting: true })
  isRight = true
  await hurry(backend.context.database)
  await sendDue(backend)
  expect(await ask(true)).toEqual({ ok: true })
  expect(got).toBe(1)
  // A reminder that is sent twice on purpose.
  expect(await ask(false)).toEqual({ ok: true })
  expect(got).toBe(2)
})

test('settings by which nothing could be sent end the start', async () => {
  const { context } = await backendForTest()
  const describe = (environment: Record<string, string>) =>
    describeServices({ ...context, settings: { ...context.settings, environment } })
  const relay = 'smtp://apikey:secret@mail.test'
  await expect(describe({ SMTP_URL: relay })).rejects.toThrow('The name in SMTP_URL is no email address')
  await expect(describe({ SMTP_URL: relay, EMAIL_FROM: 'Holt' })).rejects.toThrow('EMAIL_FROM is no email address')
  await expect(describe({ RESEND_API_KEY: 're' })).rejects.toThrow('RESEND_API_KEY is set, but EMAIL_FROM is missing.')
  expect((await describe({ SMTP_URL: relay, EMAIL_FROM: 'Holt <a@holt.test>' }))[0]).toContain('Mails: mail.test')
})

test('a service that is down gets the mail when it is back, and again only what it will recognise', async () => {
  let state: 'down' | 'lost' | 'up' | 'picky' = 'down'
  const resend = await outside(() => {
    if (state === 'down') return [503]
    if (state === 'lost') return 'lost'
    return state === 'up'
      ? [200, { id: 're_1' }]
      : [422, { name: 'validation_error', message: 'This address is on the suppression list' }]
  })
  const keys = { RESEND_URL: resend.url, RESEND_API_KEY: 're_key', EMAIL_FROM: 'Wrenfold <mail@wrenfold.example>' }
  const backend = await backendForTest(keys)
  expect(await send(backend, 'dana@marlow.test')).toEqual({ ok: true, waiting: true })
  state = 'lost'
  await later(backend)
  // The server stops while it is being sent.
  await backend.sql(`update local.outbox set state = 'sending'`)
  await later(backend)
  state = 'up'
  await later(backend)
  await later(backend)
  expect(await outbox(backend)).toMatchObject([{ state: 'sent', reason: null }])
  expect(resend.asked).toHaveLength(3)
  expect(new Set(resend.asked.map(({ headers }) => headers['idempotency-key'])).size).toBe(1)
  expect(JSON.parse(resend.asked[0]!.body)).toMatchObject({
    from: expect.stringMatching(/^".+" <mail@wrenfold\.example>$/),
    to: ['dana@marlow.test'],
    subject: MAIL.subject,
  })

  state = 'down'
  await backend.client('owner').from('customers').insert({ owner: firm, name: 'Kim', email: 'Kim@Marlow.test' })
  await send(backend, 'kim@marlow.test')
  state = 'picky'
  await later(backend)
  await expect.poll(() => bell(backend)).toEqual(['Your email to kim@marlow.test wasn’t delivered'])
  const links = await backend.sql(`select link from notifications where title like '%kim@marlow.test%'`)
  expect(links).toEqual([{ link: 'view-customers' }])
})

test('crew who agreed to texts about their work get their tasks as one', async () => {
  const backend = await backendForTest()
  const give = async (title: string, due_date: string | null = null) => {
    const task = { employer: firm, worker: idOf('crew'), title, status: 'open', due_date }
    expect((await backend.client('office').from('worker_tasks').insert(task)).error).toBeNull()
    const texts = await backend.sql(`select recipient, body from local.outbox where kind = 'text' and body like $1`, [
      `%${title}%`,
    ])
    return texts.map(({ recipient, body }) => `${recipient}: ${body}`)
  }
  await backend.sql('update app_settings set sms_enabled = true')
  const consent = (given: boolean) =>
    backend.sql(`update private.profiles set sms_consent = $2, phone = '403-555-0161' where id = $1`, [
      idOf('crew'),
      given,
    ])
  await consent(false)
  expect(await give('Fix the tap')).toEqual([])
  await consent(true)
  expect(await give('Fix the sink')).toEqual(['403-555-0161: New task\nFix the sink'])
  expect(await give('Trap', '2099-12-31')).toEqual(['403-555-0161: New task\nTrap · Thursday, Dec 31'])
  await backend.sql('update app_settings set sms_enabled = false')
  expect(await give('Fix the tub')).toEqual([])
})

test('a text goes out in the form that crosses borders, and never to somebody who answered STOP', async () => {
  let answer: [number, object] = [201, { sid: 'SM1', status: 'queued' }]
  const twilio = await outside(() => answer)
  const backend = await backendForTest({
    TWILIO_URL: twilio.url,
    TWILIO_ACCOUNT_SID: 'AC1',
    TWILIO_AUTH_TOKEN: 'token',
    TWILIO_FROM: '+16045550100',
    WRENFOLD_ORIGIN: 'https://wrenfold.example',
  })
  await backend.sql('update app_settings set sms_enabled = true')
  const text = async (to: string) =>
    (await backend.client('owner').functions.invoke('send-sms', { body: { to, body: 'On our way' } })).data
  expect(await text('(403) 555-0142')).toEqual({ ok: true, id: 'SM1' })
  expect(Object.fromEntries(new URLSearchParams(twilio.asked[0]!.body))).toEqual({
    To: '+14035550142',
    From: '+16045550100',
    Body: 'On our way',
    StatusCallback: 'https://wrenfold.example/functions/v1/text-reports',
  })
  // The crew of a business that was set up in French.
  await backend.sql(`insert into business_setups (client_id, lang) values ($1, 'fr')`, [firm])
  await backend.sql(`update private.profiles set phone = '+14035550199', sms_consent = true where id = $1`, [
    idOf('crew'),
  ])
  await backend.sql(
    `insert into notifications (recipient, title, body, link) values ($1, 'New task', 'Today · Friday, Dec 25', 'view-tasks')`,
    [idOf('crew')],
  )
  await sendDue(backend)
  expect(new URLSearchParams(twilio.asked.at(-1)!.body).get('Body')!.replaceAll('\u00a0', ' ')).toBe(
    'Nouvelle tâche\nAujourd’hui · vendredi 25 déc.',
  )
  answer = [400, { code: 21211, message: 'The number is not valid' }]
  expect(await text('+1 000')).toMatchObject({ ok: false })
  expect(await text('+1 000 000 0000')).toEqual({ ok: false, error: 'The number is not valid', code: 21211 })

  const report = async (fields: Record<string, string>, token = 'token') => {
    const address = 'https://wrenfold.example/functions/v1/text-reports'
    const signed = Object.keys(fields)
      .sort()
      .flatMap((name) => [name, fields[name]])
    const signature = createHmac('sha1', token)
      .update(address + signed.join(''))
      .digest('base64')
    const headers = { 'x-twilio-signature': signature }
    return (
      await fetch(`${backend.url}/functions/v1/text-reports`, {
        method: 'POST',
        headers,
        body: new URLSearchParams(fields),
      })
    ).status
  }
  expect(await report({ From: '+14035550142', Body: 'STOP' }, 'guessed')).toBe(403)
  await backend.sql(
    `insert into customers (owner, name, phone, sms_consent) values ($1, 'Dana', '403-555-0142', true)`,
    [firm],
  )
  expect(await report({ From: '+14035550142', Body: ' Stop ' })).toBe(200)
  expect(await backend.sql(`select sms_consent from customers where phone = '403-555-0142'`)).toEqual([
    { sms_consent: false },
  ])
  answer = [201, { sid: 'SM2' }]
  expect(await text('403 555 0142')).toMatchObject({ ok: false, error: expect.stringContaining('STOP') })
  expect(await report({ From: '+14035550142', Body: 'START' })).toBe(200)
  expect(await text('403 555 0142')).toMatchObject({ ok: true })

  // Taken by the service, and undeliverable all the same.
  expect(await report({ MessageSid: 'SM2', MessageStatus: 'undelivered', ErrorCode: '30005' })).toBe(200)
  expect(await bell(backend)).toEqual(['Your text to 403 555 0142 wasn’t delivered'])
})

test('what the bell shows reaches the person’s devices, until a device is gone', async () => {
  let status = 201
  let answer = ''
  const service = await outside(() => [status, answer])
  const backend = await backendForTest()
  await backend.sql('update private.profiles set sms_consent = false')
  const device = createECDH('prime256v1')
  const save = (who: 'owner' | 'crew' | undefined, p_endpoint: string) =>
    backend.client(who).rpc('save_push_subscription', {
      p_endpoint,
      p_p256dh: device.generateKeys('base64url'),
      p_auth: randomBytes(16).toString('base64url'),
      p_ua: 'x'.repeat(300),
    })
  expect((await save('owner', 'http://127.0.0.1/')).error?.message).toContain('no address of a push service')
  expect((await save(undefined, 'https://push.example/1')).error).toBeTruthy()
  // Whoever signs in on a shared device takes it over.
  for (const who of ['owner', 'crew'] as const) expect((await save(who, 'https://push.example/1')).error).toBeNull()
  await backend.sql('update push_subscriptions set endpoint = $1', [`${service.url}/1`])
  const ring = async (who: 'owner' | 'crew') => {
    await backend.sql(
      `insert into notifications (recipient, title, body, link) values ($1, 'New task', repeat('📷', 5000), 'view-tasks')`,
      [idOf(who)],
    )
    await sendDue(backend)
  }
  await ring('owner')
  await ring('crew')
  expect(service.asked).toHaveLength(1)
  expect(service.asked[0]!.headers).toMatchObject({
    'content-encoding': 'aes128gcm',
    authorization: expect.stringMatching(/^vapid /),
  })
  const [{ body }] = (await backend.sql('select body from local.outbox')) as any
  expect(JSON.parse(body)).toMatchObject({ title: 'New task', url: '/app/worker.html?goto=view-tasks' })
  // Push services take no more.
  expect(Buffer.byteLength(body)).toBeLessThan(4000)
  // Anybody can name a server of their own as their device's.
  status = 400
  answer = 'x'.repeat(2_000_000)
  await ring('crew')
  expect((await outbox(backend)).at(-1)).toMatchObject({ state: 'waiting', reason: 'Web Push can’t be reached' })
  status = 410
  answer = ''
  await ring('crew')
  expect(await backend.sql('select from push_subscriptions')).toEqual([])
  // A phone that was lost is signed out by a new password.
  await save('crew', 'https://push.example/2')
  await backend.sql(`update auth.users set encrypted_password = 'another' where id = $1`, [idOf('crew')])
  expect(await backend.sql('select from push_subscriptions')).toEqual([])
  expect(await (await fetch(`${backend.url}/app/config.js`)).text()).toMatch(/"VAPID_PUBLIC_KEY":"[\w-]{87}"/)
})

test('a device whose service never answers keeps nobody else from their notices', async () => {
  let speak = () => {}
  const silence = new Promise<[number]>((done) => (speak = () => done([201])))
  const silent = await outside(() => silence)
  const service = await outside(() => [201])
  const backend = await backendForTest()
  const keys = createECDH('prime256v1')
  const save = (who: 'owner' | 'crew', place: string) =>
    backend.client(who).rpc('save_push_subscription', {
      p_endpoint: `https://push.example/${place}`,
      p_p256dh: keys.generateKeys('base64url'),
      p_auth: randomBytes(16).toString('base64url'),
      p_ua: 'x',
    })
  for (let i = 0; i < 12; i++) expect((await save('crew', String(i))).error).toBeNull()
  await save('owner', 'phone')
  for (const [who, { url }] of [
    ['crew', silent],
    ['owner', service],
  ] as const)
    await backend.sql(
      `update push_subscriptions set endpoint = replace(endpoint, 'https://push.example', $1) where user_id = $2`,
      [url, idOf(who)],
    )
  await backend.sql(`insert into notifications (recipient, title) values ($1, 'Hi')`, [idOf('crew')])
  await backend.sql(`insert into notifications (recipient, title) values ($1, 'Sam has not checked in')`, [
    idOf('owner'),
  ])
  await lookAfter(backend.context)
  await expect.poll(() => [service.asked.length, silent.asked.length]).toEqual([1, 10])

  // Nor does somebody with 15,000 notices for 300 such devices, and some for the same one.
  await backend.sql(
    `insert into push_subscriptions (endpoint, user_id, p256dh, auth)
     select endpoint || '/' || n, user_id, p256dh, auth from push_subscriptions, generate_series(1, 30) n where user_id = $1`,
    [idOf('crew')],
  )
  await backend.sql(
    `insert into local.outbox (kind, recipient, sender, body, state, due_at)
     select 'push', endpoint, $1, '{}', 'waiting', now() - interval '1 hour' from push_subscriptions, generate_series(1, 50)`,
    [idOf('crew')],
  )
  await hurry(backend.context.database)
  await backend.sql(`insert into notifications (recipient, title) values ($1, 'Alex has not checked in')`, [
    idOf('owner'),
  ])
  const looking = lookAfter(backend.context).catch(() => {})
  const alarm = () => backend.sql(`select state from local.outbox where subject like 'Alex%'`)
  await expect.poll(alarm, { timeout: 20_000 }).toEqual([{ state: 'sent' }])
  await backend.sql(`delete from local.outbox where state = 'waiting'`)
  speak()
  await looking
}, 60_000)

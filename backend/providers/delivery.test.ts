import { SMTPServer, type SMTPServerOptions } from 'smtp-server'
import { expect, test } from 'vitest'
import { backendForTest, idOf, type TestBackend } from '../../tests/backend'
import { open, outside } from '../../tests/outside'
import { lookAfter } from './delivery'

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
/** Time passes: what waits for another try gets it, and what was being sent has taken too long. */
async function later(backend: TestBackend): Promise<void> {
  await backend.sql(`update local.outbox set due_at = now() - interval '1 second' where due_at is not null`)
  await lookAfter(backend.context)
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
  await send(backend, 'kim@marlow.test')
  state = 'picky'
  await later(backend)
  expect(await bell(backend)).toEqual(['Your email to kim@marlow.test wasn’t delivered'])
})

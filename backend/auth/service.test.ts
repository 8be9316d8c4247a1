import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import { expect, test } from 'vitest'
import WebSocket from 'ws'
import { backendForTest, PASSWORD, type TestBackend } from '../../tests/backend'
import { openDemo } from '../seed/demo'
import { otherFirm } from '../seed/world'
import { googleToken } from './google'
import { guess } from './password'

/** The official client as a page makes it, with a memory of its own. */
function device(backend: TestBackend, flowType: 'implicit' | 'pkce' = 'implicit'): SupabaseClient {
  const kept = new Map<string, string>()
  const storage = {
    getItem: (name: string) => kept.get(name) ?? null,
    setItem: (name: string, value: string) => void kept.set(name, value),
    removeItem: (name: string) => void kept.delete(name),
  }
  return createClient(backend.url, backend.context.keys.anon, {
    realtime: { transport: WebSocket as any },
    auth: { storage, persistSession: true, autoRefreshToken: false, detectSessionInUrl: false, flowType },
  })
}

/** Follows the button of the newest mail to an address, and that of its page; answers where it leads. */
async function followMail(backend: TestBackend, to: string, about = /./): Promise<URL> {
  const sent: { recipient: string; subject: string; body: string }[] = await (
    await fetch(`${backend.url}/outbox?json`)
  ).json()
  const mail = sent.find((message) => message.recipient === to && about.test(message.subject))!
  const address = /href="([^"]+verify[^"]+)"/.exec(mail.body)![1]!.replaceAll('&amp;', '&')
  // Programs that look for dangerous mails open every link first.
  await fetch(address)
  const response = await fetch(address, { method: 'POST', redirect: 'manual' })
  expect(response.status).toBe(303)
  return new URL(response.headers.get('location')!)
}

const OWNER = { email: 'owner@demo.test', password: PASSWORD }
const INVALID = { message: 'Invalid login credentials', code: 'invalid_credentials', status: 400 }

test('a new owner signs up, confirms by mail and signs in', async () => {
  const backend = await backendForTest()
  const { auth } = device(backend)
  const credentials = { email: 'New@Firm.test', password: 'secret1' }
  const options = { data: { full_name: 'Nia New', business: 'Firm', country: 'Canada' } }
  const { data, error } = await auth.signUp({ ...credentials, options })
  expect([error, data.session, data.user?.email]).toEqual([null, null, 'new@firm.test'])
  expect((await auth.signInWithPassword(credentials)).error).toMatchObject({ code: 'email_not_confirmed' })
  const arrived = await followMail(backend, 'new@firm.test')
  expect(arrived.href).toContain(`${backend.url}/app/#access_token=`)
  const signedIn = await auth.signInWithPassword(credentials)
  expect(signedIn.data.user).toMatchObject({ user_metadata: { full_name: 'Nia New' } })
  expect((await auth.getUser()).data.user?.email).toBe('new@firm.test')
})

test('nothing tells whether an address has an account, except a mail to it', async () => {
  const backend = await backendForTest()
  const { auth } = device(backend)
  const answers = []
  for (const email of ['owner@demo.test', 'nobody@demo.test']) {
    const wrong = await auth.signInWithPassword({ email, password: 'guessed-1' })
    const asked = await auth.resetPasswordForEmail(email)
    const { data, error } = await auth.signUp({ email, password: 'guessed-2' })
    const after = await auth.signInWithPassword({ email, password: 'guessed-2' })
    const shape = JSON.stringify(data, (name, value) => (/_at$|id$|sub|email/.test(name) ? typeof value : value))
    answers.push([wrong.error?.message, asked, error, shape, after.error?.message])
    expect(await backend.sql('select from auth.users where id = $1', [data.user!.id])).toEqual([])
  }
  expect(answers[0]).toEqual(answers[1])
  expect(await backend.sql(`select subject from local.outbox where recipient = 'owner@demo.test' order by id`)).toEqual(
    [{ subject: 'Reset your Wrenfold password' }, { subject: 'You already have a Wrenfold account' }],
  )
  expect((await auth.signInWithPassword(OWNER)).error).toBeNull()
})

test('who signs up first with a foreign address has no way in after its owner confirmed', async () => {
  const backend = await backendForTest()
  const { auth } = device(backend)
  const email = 'victim@firm.test'
  const [invitation] = await backend.sql(`insert into worker_invites (employer, email) values ($1, $2) returning id`, [
    otherFirm,
    email,
  ])
  const ofTheThief = { data: { invitation: invitation!.id } }
  await auth.signUp({ email, password: 'of-the-thief', options: ofTheThief })
  await auth.signUp({ email, password: 'of-the-owner', options: { data: { business: 'Own Firm', province: 'ON' } } })
  await followMail(backend, email)
  const placeOf = (email: string) =>
    backend.sql(
      `select p.role, p.employer, p.business, s.province
       from private.profiles p left join client_settings s on s.client_id = p.id where p.email = $1`,
      [email],
    )
  expect(await placeOf(email)).toEqual([{ role: 'client', employer: null, business: 'Own Firm', province: 'ON' }])
  expect((await auth.signInWithPassword({ email, password: 'of-the-thief' })).error).toMatchObject(INVALID)
  expect((await auth.signInWithPassword({ email, password: 'of-the-owner' })).error).toBeNull()

  const gmail = 'victim@gmail.test'
  await backend.sql(`insert into worker_invites (employer, email) values ($1, $2)`, [otherFirm, gmail])
  await auth.signUp({ email: gmail, password: 'of-the-thief' })
  const token = googleToken(backend.context, { email: gmail })
  const { data } = await auth.signInWithIdToken({ provider: 'google', token })
  expect(data.user?.app_metadata).toEqual({ provider: 'google', providers: ['google'] })
  expect(await placeOf(gmail)).toMatchObject([{ role: 'client', employer: null }])
})

test('a forgotten password is reset by mail, once, and other devices are signed out', async () => {
  const backend = await backendForTest()
  const [phone, desk] = [device(backend).auth, device(backend).auth]
  const lost = (await phone.signInWithPassword(OWNER)).data.session!
  const reads = async (token: string) =>
    (await fetch(`${backend.url}/rest/v1/jobs?limit=1`, { headers: { authorization: `Bearer ${token}` } })).status
  expect(await reads(lost.access_token)).toBe(200)
  await desk.resetPasswordForEmail(OWNER.email, { redirectTo: `${backend.url}/app/reset.html?role=worker` })
  const arrived = await followMail(backend, OWNER.email)
  expect(`${arrived.pathname}${arrived.search}`).toBe('/app/reset.html?role=worker')
  const session = Object.fromEntries(new URLSearchParams(arrived.hash.slice(1))) as any
  expect(session.type).toBe('recovery')
  expect((await desk.setSession(session)).error).toBeNull()
  expect((await desk.updateUser({ password: 'short' })).error).toMatchObject({
    message: 'Password should be at least 6 characters.',
    code: 'weak_password',
  })
  expect((await desk.updateUser({ password: PASSWORD })).error).toMatchObject({ code: 'same_password' })
  expect((await desk.updateUser({ password: 'a-new-one' })).error).toBeNull()
  expect(await reads(lost.access_token)).toBe(401)
  expect(await reads((await desk.getSession()).data.session!.access_token)).toBe(200)
  expect((await phone.refreshSession()).error?.message).toContain('Invalid Refresh Token')
  expect((await phone.signInWithPassword(OWNER)).error).toMatchObject(INVALID)
  expect((await phone.signInWithPassword({ ...OWNER, password: 'a-new-one' })).error).toBeNull()
  const again = await followMail(backend, OWNER.email, /^Reset/)
  expect(new URLSearchParams(again.hash.slice(1)).get('error_description')).toBe('Email link is invalid or has expired')
})

test('a new e-mail address counts from its confirmation on', async () => {
  const backend = await backendForTest()
  const { auth } = device(backend)
  await auth.signInWithPassword(OWNER)
  const changed = await auth.updateUser({ email: 'maren@holt.test', current_password: PASSWORD })
  expect(changed.data.user).toMatchObject({ email: OWNER.email, new_email: 'maren@holt.test' })
  await followMail(backend, 'maren@holt.test')
  expect((await auth.getUser()).data.user?.email).toBe('maren@holt.test')
  expect((await auth.signInWithPassword(OWNER)).error).toMatchObject(INVALID)
  // A new password ends a change that somebody else may have begun, and none that its own device has.
  const thief = device(backend).auth
  await thief.signInWithPassword({ ...OWNER, email: 'maren@holt.test' })
  await thief.updateUser({ email: 'thief@evil.test', current_password: PASSWORD })
  await auth.updateUser({ email: 'office@holt.test', current_password: PASSWORD })
  await auth.updateUser({ password: 'a-new-one', current_password: PASSWORD })
  expect((await followMail(backend, 'thief@evil.test')).hash).toContain('otp_expired')
  await followMail(backend, 'office@holt.test')
  expect((await auth.getUser()).data.user?.email).toBe('office@holt.test')
})

test('an unlocked phone gives the account to nobody, and a thief who knows the password only for a while', async () => {
  const backend = await backendForTest()
  const phone = device(backend).auth
  await phone.signInWithPassword(OWNER)
  const changes = [{ email: 'thief@evil.test' }, { password: 'of-the-thief' }]
  for (const change of changes) {
    for (const current_password of [undefined, 'guessed-1']) {
      const { error } = await phone.updateUser({ ...change, current_password })
      expect(error?.message).toBe('That isn’t your present password.')
    }
  }
  await phone.updateUser({ email: 'thief@evil.test', current_password: PASSWORD })
  await followMail(backend, 'thief@evil.test')
  expect((await phone.updateUser({ password: 'of-the-thief', current_password: PASSWORD })).error).toBeNull()
  // The freed address is no place to hide in.
  await device(backend).auth.signUp({ email: OWNER.email, password: 'of-the-thief' })

  const back = await followMail(backend, OWNER.email, /changed/)
  expect(back.pathname).toBe('/app/reset.html')
  expect((await phone.getUser()).error).not.toBeNull()
  expect((await followMail(backend, 'thief@evil.test', /password was changed/)).hash).toContain('otp_expired')
  for (const email of [OWNER.email, 'thief@evil.test']) {
    expect((await phone.signInWithPassword({ email, password: 'of-the-thief' })).error).toMatchObject(INVALID)
  }
  const desk = device(backend).auth
  await desk.setSession(Object.fromEntries(new URLSearchParams(back.hash.slice(1))) as any)
  const { data } = await desk.updateUser({ password: 'a-new-one' })
  expect(data.user).toMatchObject({ email: OWNER.email })
  expect((await phone.signInWithPassword({ ...OWNER, password: 'a-new-one' })).error).toBeNull()
})

test('who only uses Google signs in anew before a change', async () => {
  const backend = await backendForTest()
  const { auth } = device(backend)
  const token = googleToken(backend.context, { email: 'gil@gmail.test' })
  await auth.signInWithIdToken({ provider: 'google', token })
  await backend.sql(`update auth.sessions set created_at = now() - interval '1 day'`)
  expect((await auth.updateUser({ password: 'a-new-one' })).error).toMatchObject({ code: 'reauthentication_needed' })
  await auth.signInWithIdToken({ provider: 'google', token })
  expect((await auth.updateUser({ password: 'a-new-one' })).error).toBeNull()
})

test('nobody finds out by changing their own address who has an account', async () => {
  const backend = await backendForTest()
  const { auth } = device(backend)
  await auth.signInWithPassword(OWNER)
  const answers = []
  for (const email of ['crew@demo.test', 'nobody@demo.test']) {
    const { data, error } = await auth.updateUser({ email, current_password: PASSWORD })
    answers.push([error, { ...data.user, new_email: data.user?.new_email === email, email_change_sent_at: '' }])
  }
  expect(answers[0]).toEqual(answers[1])
  expect(await backend.sql('select recipient, subject from local.outbox order by id')).toEqual([
    { recipient: 'crew@demo.test', subject: 'You already have a Wrenfold account' },
    { recipient: 'nobody@demo.test', subject: 'Confirm your new email for Wrenfold' },
  ])
})

test('a refresh token is good once; a lost answer and two tabs are forgiven, a copied token ends the session', async () => {
  const backend = await backendForTest()
  const { auth } = device(backend)
  const first = (await auth.signInWithPassword(OWNER)).data.session!.refresh_token
  const renew = async (refresh_token: string) => {
    const { data, error } = await device(backend).auth.refreshSession({ refresh_token })
    return data.session?.refresh_token ?? (error as { code?: string }).code
  }
  const [one, two] = await Promise.all([renew(first), renew(first)])
  expect(one).toBe(two)
  const later = () => backend.sql(`update auth.sessions set refreshed_at = now() - interval '1 minute'`)
  await later()
  expect(await renew(first)).toBe(one)
  const third = (await renew(one!))!
  await later()
  expect(await renew(first)).toBe('refresh_token_already_used')
  expect(await renew(third)).toBe('refresh_token_not_found')
  expect(await renew(third.replace(/.$/, 'é'))).toBe('refresh_token_not_found')
})

test('signing out ends this session, the others or all', async () => {
  const backend = await backendForTest()
  const devices = [device(backend).auth, device(backend).auth, device(backend).auth] as const
  for (const auth of devices) await auth.signInWithPassword(OWNER)
  const held = async () => (await backend.sql('select count(*)::int as n from auth.sessions'))[0]!.n
  await devices[0].signOut({ scope: 'local' })
  expect(await held()).toBe(2)
  await devices[1].signOut({ scope: 'others' })
  expect(await held()).toBe(1)
  expect((await devices[2].getUser()).error?.name).toBe('AuthSessionMissingError')
  await devices[1].signOut()
  expect(await held()).toBe(0)
})

test('a deleted account is told apart from a lost connection', async () => {
  const backend = await backendForTest()
  const { auth } = device(backend)
  await auth.signInWithPassword(OWNER)
  await backend.sql('delete from auth.users where email = $1', [OWNER.email])
  expect([401, 403, 404]).toContain((await auth.getUser()).error?.status)
})

test('the demo sign-ins are closed while the setting is off', async () => {
  const backend = await backendForTest()
  const { database } = backend.context
  const person = device(backend)
  const signIn = async () =>
    (await person.auth.signInWithPassword({ email: 'boss@demo.test', password: PASSWORD })).error?.message
  expect(await signIn()).toBeUndefined()
  await openDemo(database, false)
  expect((await person.auth.refreshSession()).error?.message).toBe('Invalid Refresh Token: Refresh Token Not Found')
  expect(await signIn()).toBe('This account is closed.')
  await openDemo(database, true)
  expect(await signIn()).toBeUndefined()
})

test('a client that exchanges codes gets one by mail and from Google', async () => {
  const backend = await backendForTest()
  const { auth } = device(backend, 'pkce')
  await auth.resetPasswordForEmail(OWNER.email)
  const code = (await followMail(backend, OWNER.email)).searchParams.get('code')!
  const thief = device(backend, 'pkce')
  await thief.auth.resetPasswordForEmail('other@demo.test')
  expect((await thief.auth.exchangeCodeForSession(code)).error).toMatchObject({ code: 'bad_code_verifier' })
  expect((await auth.exchangeCodeForSession(code)).error).toMatchObject({ code: 'flow_state_not_found' })

  const started = await auth.signInWithOAuth({ provider: 'google', options: { skipBrowserRedirect: true } })
  const page = await (await fetch(started.data.url!)).text()
  const state = /name="state" value="([^"]+)"/.exec(page)![1]!
  const chosen = new URLSearchParams({ state, email: 'gil@gmail.test', name: 'Gil' })
  const arrived = await fetch(`${backend.url}/auth/v1/callback?${chosen}`, { redirect: 'manual' })
  const given = new URL(arrived.headers.get('location')!).searchParams.get('code')!
  const { data } = await auth.exchangeCodeForSession(given)
  expect(data.user).toMatchObject({ app_metadata: { provider: 'google' }, user_metadata: { full_name: 'Gil' } })
})

test('Google vouches by a token that only our stand-in signs', async () => {
  const backend = await backendForTest()
  const { auth } = device(backend)
  const token = googleToken(backend.context, { email: OWNER.email })
  const { data } = await auth.signInWithIdToken({ provider: 'google', token })
  expect(data.user).toMatchObject({ email: OWNER.email, app_metadata: { providers: ['email', 'google'] } })
  const access = data.session!.access_token
  for (const forged of [access, `${token.slice(0, -2)}xx`, 'nonsense']) {
    expect((await auth.signInWithIdToken({ provider: 'google', token: forged })).error?.message).toBe('Bad ID token')
  }
  const asBearer = await fetch(`${backend.url}/auth/v1/user`, { headers: { authorization: `Bearer ${token}` } })
  expect(asBearer.status).toBe(401)
})

test('guessing is slowed down, and only for the one who guesses', async () => {
  const backend = await backendForTest()
  const signIn = async (password: string, address: string) => {
    const response = await fetch(`${backend.url}/auth/v1/token?grant_type=password`, {
      method: 'POST',
      headers: { 'x-forwarded-for': address },
      body: JSON.stringify({ email: OWNER.email, password }),
    })
    return response.status
  }
  const guesses = await Promise.all(Array.from({ length: 12 }, () => signIn('guess', '203.0.113.9')))
  expect(guesses.filter((status) => status === 429)).toHaveLength(2)
  expect(await signIn(PASSWORD, '203.0.113.9')).toBe(429)
  expect(await signIn(PASSWORD, '198.51.100.4')).toBe(200)
})

test('who guesses behind a proxy that names nobody keeps nobody else out', () => {
  const context = { database: {} } as any
  const proxy = { address: '127.0.0.1', isCrowd: true }
  for (let at = 0; at < 2000; at++) guess(context, proxy, `person${at}@firm.test`)
  expect(guess(context, proxy, OWNER.email)).toBeTruthy()
})

test('nobody keeps others from signing in with thousands of new passwords', async () => {
  const backend = await backendForTest()
  const { auth } = device(backend)
  await auth.signInWithPassword(OWNER)
  const tries = Array.from({ length: 12 }, () => auth.updateUser({ password: PASSWORD }))
  const codes = (await Promise.all(tries)).map(({ error }) => error?.code)
  expect(codes.filter((code) => code === 'over_request_rate_limit')).toHaveLength(2)
})

test('a thousand places that guess together are slowed down, and the person still gets in from anywhere', () => {
  const context = { database: {} } as any
  const places = Array.from({ length: 1000 }, (_, at) => `place ${at}`)
  const at = (address: string) => ({ address, isCrowd: false })
  const tries = (place: string) =>
    Array.from({ length: 20 }, () => guess(context, at(place), OWNER.email)).filter(Boolean)
  const all = places.flatMap(tries)
  expect(all.length).toBeLessThan(300 + 3 * places.length)
  expect(tries('a hotel')).toHaveLength(3)
  expect(guess(context, at('place 1'), 'somebody@else.test')).toBeTruthy()
})

test('the backend itself creates and invites people', async () => {
  const backend = await backendForTest()
  const options = { auth: { persistSession: false }, realtime: { transport: WebSocket as any } }
  const { admin } = createClient(backend.url, backend.context.keys.service, options).auth
  expect((await device(backend).auth.admin.inviteUserByEmail('ada@firm.test')).error?.status).toBe(403)
  expect((await admin.inviteUserByEmail(OWNER.email)).error).toMatchObject({ code: 'email_exists' })
  expect((await admin.inviteUserByEmail('ada@firm.test')).error).toBeNull()
  expect((await followMail(backend, 'ada@firm.test')).pathname).toBe('/app/reset.html')
  const made = await admin.createUser({ email: 'bo@firm.test', password: 'secret1', email_confirm: true })
  expect(made.error).toBeNull()
  expect(
    (await device(backend).auth.signInWithPassword({ email: 'bo@firm.test', password: 'secret1' })).error,
  ).toBeNull()
})

test('what somebody says of themselves, bit by bit, never fills the memory', async () => {
  const { auth } = device(await backendForTest())
  await auth.signInWithPassword(OWNER)
  const say = async (name: string) => (await auth.updateUser({ data: { [name]: 'x'.repeat(15_000) } })).error?.status
  expect([await say('one'), await say('one'), await say('another')]).toEqual([undefined, undefined, 400])
})

test('bad input gets a clear answer', async () => {
  const backend = await backendForTest()
  for (const [path, body, status] of [
    ['signup', '{"email":"a@b.test"', 400],
    ['signup', '[1]', 400],
    ['signup', '{"email":["a"],"password":"secret1"}', 400],
    ['signup', '{"email":"a@b.test","password":"secret1","data":{"full_name":"\\u0000"}}', 400],
    ['signup', '{"email":"a@b.test","password":""}', 400],
    ['token?grant_type=magic', '{}', 400],
    ['token?grant_type=constructor', '{}', 400],
    ['token?grant_type=pkce', '{"auth_code":{"a":1}}', 404],
    ['token?grant_type=refresh_token', '{"refresh_token":7}', 400],
    ['nowhere', '{}', 404],
    ['signup', `{"email":"${'a'.repeat(200_000)}"}`, 413],
  ] as const) {
    const response = await fetch(`${backend.url}/auth/v1/${path}`, { method: 'POST', body })
    expect([path, response.status]).toEqual([path, status])
  }
  expect(await backend.sql('select from auth.links')).toEqual([])
})

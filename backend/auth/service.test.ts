import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import { expect, test } from 'vitest'
import WebSocket from 'ws'
import { backendForTest, PASSWORD, type TestBackend } from '../../tests/backend'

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

/** Follows the button of the newest mail to an address; answers where it leads. */
async function followMail(backend: TestBackend, to: string): Promise<URL> {
  const sent = await (await fetch(`${backend.url}/outbox?json`)).json()
  const mail = sent.find((message: { recipient: string }) => message.recipient === to)
  const address = /href="([^"]+verify[^"]+)"/.exec(mail.body)![1]!.replaceAll('&amp;', '&')
  const response = await fetch(address, { redirect: 'manual' })
  expect(response.status).toBe(303)
  return new URL(response.headers.get('location')!)
}

test('a new owner signs up, confirms by mail and signs in', async () => {
  const backend = await backendForTest()
  const { auth } = device(backend)
  const credentials = { email: 'New@Firm.test', password: 'secret1' }
  const options = { data: { full_name: 'Nia New', business: 'Firm', country: 'Canada' } }
  const { data, error } = await auth.signUp({ ...credentials, options })
  expect([error, data.session, data.user?.email]).toEqual([null, null, 'new@firm.test'])
  expect((await auth.signInWithPassword(credentials)).error).toMatchObject({
    message: 'Email not confirmed',
    code: 'email_not_confirmed',
  })
  const arrived = await followMail(backend, 'new@firm.test')
  expect(arrived.href).toContain(`${backend.url}/app/#access_token=`)
  const signedIn = await auth.signInWithPassword(credentials)
  expect(signedIn.data.user).toMatchObject({ id: data.user!.id, user_metadata: { full_name: 'Nia New' } })
  expect((await auth.getUser()).data.user?.email).toBe('new@firm.test')
})

test('password sign-in of a demo person', async () => {
  const backend = await backendForTest()
  const { auth } = device(backend)
  expect((await auth.signInWithPassword({ email: 'owner@demo.test', password: PASSWORD })).error).toBeNull()
  expect((await auth.signInWithPassword({ email: 'owner@demo.test', password: 'wrong-one' })).error?.message).toBe(
    'Invalid login credentials',
  )
})

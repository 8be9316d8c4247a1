/*
 * Runs the whole Google sign-in against a local issuer that signs its own tokens. A test begins at
 * the authorize address, lets the issuer note a chosen account under a code, and returns to the
 * callback with the browser's cookie; the backend then fetches the token from the issuer by
 * itself. The frauds take the same path with one thing wrong each. The last test looks at the page
 * configuration alone.
 */
import { createHash, generateKeyPairSync, sign } from 'node:crypto'
import { expect, test } from 'vitest'
import { backendForTest, idOf, type TestBackend } from '../../tests/backend'
import { outside } from '../../tests/outside'

const CLIENT = { GOOGLE_CLIENT_ID: 'wrenfold.apps', GOOGLE_CLIENT_SECRET: 'client secret' }
const pair = () => generateKeyPairSync('rsa', { modulusLength: 2048 })
const encode = (part: object) => Buffer.from(JSON.stringify(part)).toString('base64url')

/** Does what Google does: vouches for whom the test says, once, to whoever knows the verifier. */
async function issuer() {
  const own = pair()
  // Choosing always stores under the code "code", so a second choice before the first is redeemed
  // replaces it.
  const waiting = new Map<string, { challenge: string; claims: object; key: typeof own.privateKey }>()
  // The header names key "one" whichever key signs. A stranger's token therefore points to the
  // published key, and it takes the signature check to refuse it.
  const token = (claims: object, key = own.privateKey) => {
    const text = `${encode({ alg: 'RS256', kid: 'one' })}.${encode(claims)}`
    return `${text}.${sign('RSA-SHA256', Buffer.from(text), key).toString('base64url')}`
  }
  const service = await outside(({ path, body }) => {
    // Read when a request arrives, because the service has no value until the awaited call has
    // returned.
    const { url } = service
    if (path === '/keys') return [200, { keys: [{ ...own.publicKey.export({ format: 'jwk' }), kid: 'one' }] }]
    if (path === '/token') {
      const asked = new URLSearchParams(body)
      const held = waiting.get(asked.get('code') ?? '')
      // Removed before anything is checked, so even a failed attempt uses up the code.
      waiting.delete(asked.get('code') ?? '')
      // The S256 rule of PKCE: the hash of the verifier sent now must equal the challenge that the
      // authorize address carried.
      const answer = createHash('sha256')
        .update(asked.get('code_verifier') ?? '')
        .digest('base64url')
      const isRight = held?.challenge === answer && asked.get('client_secret') === CLIENT.GOOGLE_CLIENT_SECRET
      return isRight ? [200, { id_token: token(held.claims, held.key) }] : [400, { error: 'invalid_grant' }]
    }
    return [
      200,
      { issuer: url, authorization_endpoint: `${url}/choose`, token_endpoint: `${url}/token`, jwks_uri: `${url}/keys` },
    ]
  })
  const claimsOf = (email: string) => ({
    iss: service.url,
    aud: CLIENT.GOOGLE_CLIENT_ID,
    exp: Date.now() / 1000 + 600,
    email,
    email_verified: true,
    name: 'Nadia Frost',
  })
  /** Somebody chooses their account on the issuer's page: answers the query that they come back with. */
  const choose = (address: string, email: string, lie: object = {}, key = own.privateKey) => {
    const asked = new URL(address).searchParams
    // The lie is spread last and so overrides both the usual claims and the right nonce. An
    // undefined value disappears in JSON.stringify: { exp: undefined } gives a token without any
    // expiry.
    waiting.set('code', {
      challenge: asked.get('code_challenge')!,
      claims: { ...claimsOf(email), nonce: asked.get('nonce'), ...lie },
      key,
    })
    return new URLSearchParams({ code: 'code', state: asked.get('state')! })
  }
  return { url: service.url, choose, token, claimsOf }
}

async function begin({ url }: TestBackend) {
  const asked = `${url}/auth/v1/authorize?${new URLSearchParams({ provider: 'google', redirect_to: `${url}/app/` })}`
  // Without "manual", fetch would follow the redirect to the issuer, and the address and cookie in
  // these headers would be lost.
  const response = await fetch(asked, { redirect: 'manual' })
  // What a browser sends back is the name and value alone, so everything from the first semicolon
  // on (Path, Max-Age and so on) is cut off.
  return { address: response.headers.get('location')!, cookie: response.headers.get('set-cookie')!.split(';')[0]! }
}

async function comeBack({ url }: TestBackend, query: URLSearchParams, cookie: string) {
  const response = await fetch(`${url}/auth/v1/callback?${query}`, { redirect: 'manual', headers: { cookie } })
  return { status: response.status, location: response.headers.get('location') }
}

test('Google signs in whom it has checked, in the browser that asked, and nobody else', async () => {
  const google = await issuer()
  const backend = await backendForTest({ ...CLIENT, GOOGLE_ISSUER: google.url, WRENFOLD_STAND_INS: '' })
  const { address, cookie } = await begin(backend)
  expect(Object.fromEntries(new URL(address).searchParams)).toMatchObject({
    client_id: CLIENT.GOOGLE_CLIENT_ID,
    redirect_uri: `${backend.url}/auth/v1/callback`,
    scope: 'openid email profile',
  })
  const back = await comeBack(backend, google.choose(address, 'nadia@frost.test'), cookie)
  expect(back.location).toMatch(/\/app\/#access_token=/)
  expect(
    await backend.sql(
      `select raw_user_meta_data ->> 'full_name' as name from auth.users where email = 'nadia@frost.test'`,
    ),
  ).toEqual([{ name: 'Nadia Frost' }])

  const stranger = pair().privateKey
  // Each row holds a label, false claims, a signing key and a cookie. Undefined in the third place
  // falls back to the issuer's own key through the default parameter.
  const frauds: [string, object?, typeof stranger?, string?][] = [
    ['an address that nobody checked', { email_verified: false }],
    ['another sign-in’s answer', { nonce: 'other' }],
    ['a token for another application', { aud: 'other.apps' }],
    ['another issuer', { iss: 'https://other.test' }],
    ['a token that has run out', { exp: 1 }],
    ['a token that never runs out', { exp: undefined }],
    ['a signature of somebody else', {}, stranger],
    ['a browser that didn’t ask', {}, undefined, (await begin(backend)).cookie],
  ]
  for (const [fraud, lie, key, otherCookie] of frauds) {
    // A fresh sign-in for each row keeps state, nonce and cookie matching except for the one
    // fraud. The last row brings the cookie of another sign-in, whose verifier doesn't fit the
    // mark in this state.
    const asked = await begin(backend)
    const query = google.choose(asked.address, 'owner@demo.test', lie, key)
    // A refusal is a page with status 400; a location would mean that the sign-in went on to the
    // app.
    expect(await comeBack(backend, query, otherCookie ?? asked.cookie), fraud).toEqual({ status: 400, location: null })
  }
  const cancelled = await begin(backend)
  const query = new URLSearchParams({
    error: 'access_denied',
    state: new URL(cancelled.address).searchParams.get('state')!,
  })
  expect((await comeBack(backend, query, cancelled.cookie)).location).toBe(`${backend.url}/app/`)

  // The phone app brings a token that Google gave to it.
  const bring = async (token: string) =>
    (await backend.client().auth.signInWithIdToken({ provider: 'google', token })).data.user?.id
  // These claims carry no nonce, since the app's token didn't come from a sign-in that the backend
  // began.
  expect(await bring(google.token(google.claimsOf('owner@demo.test')))).toBe(idOf('owner'))
  expect(await bring(google.token(google.claimsOf('owner@demo.test'), stranger))).toBeUndefined()
})

test('"Continue with Google" is offered to those whom it lets in', async () => {
  const offered = async (settings: Record<string, string>) => {
    const { url } = await backendForTest(settings)
    return (await (await fetch(`${url}/app/config.js`)).text()).includes('"GOOGLE_SIGN_IN":true')
  }
  expect(await offered({ WRENFOLD_STAND_INS: '' })).toBe(false)
  expect(await offered({ WRENFOLD_STAND_INS: '', ...CLIENT })).toBe(true)
  expect(await offered({ WRENFOLD_STAND_INS: '1' })).toBe(true)
})

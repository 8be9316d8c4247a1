import { createHash, createPublicKey, type JsonWebKey, verify } from 'node:crypto'
import { readBody } from '../http'

/** A service that vouches for people by OpenID Connect, and what we are to it. */
export interface Issuer {
  url: string
  client: string
  secret: string
}

interface Facts {
  issuer: string
  authorization_endpoint: string
  token_endpoint: string
  jwks_uri: string
}

type Key = JsonWebKey & { kid?: string }

const LARGEST_ANSWER = 256 * 1024
/** Milliseconds for which its addresses and keys hold. */
const REMEMBERED = 3_600_000
/** Milliseconds between two looks for new keys. */
const PAUSE = 30_000
/** Seconds that its clock may be ahead of or behind ours. */
const SKEW = 60

/** Where the person tells the issuer who they are. Only who knows the verifier can redeem what comes back. */
export async function askingAddress(
  issuer: Issuer,
  { back, state, verifier }: { back: string; state: string; verifier: string },
): Promise<string> {
  const { authorization_endpoint } = await factsOf(issuer)
  const url = new URL(authorization_endpoint)
  const query = {
    response_type: 'code',
    client_id: issuer.client,
    redirect_uri: back,
    scope: 'openid email profile',
    state,
    nonce: nonceOf(verifier),
    code_challenge: hash(verifier),
    code_challenge_method: 'S256',
    prompt: 'select_account',
  }
  for (const [name, value] of Object.entries(query)) url.searchParams.set(name, value)
  return url.href
}

/** Whom the issuer vouches for by a code. */
export async function redeemCode(issuer: Issuer, code: string, back: string, verifier: string) {
  const { token_endpoint } = await factsOf(issuer)
  const { id_token } = await askFor<{ id_token?: string }>(token_endpoint, {
    method: 'POST',
    body: new URLSearchParams({
      grant_type: 'authorization_code',
      code,
      redirect_uri: back,
      client_id: issuer.client,
      client_secret: issuer.secret,
      code_verifier: verifier,
    }),
  })
  const claims = await readIdToken(issuer, id_token ?? '')
  if (claims.nonce !== nonceOf(verifier)) throw new Error('The token belongs to another sign-in')
  return claims
}

/** What a token says that the issuer made for us. Throws when it is anything else. */
export async function readIdToken(issuer: Pick<Issuer, 'url' | 'client'>, token: string) {
  const [head = '', body = '', signature = ''] = token.split('.')
  const { alg, kid } = decode(head)
  const key = await keyOf(issuer, String(kid))
  const signed = Buffer.from(`${head}.${body}`)
  const isSigned =
    alg === 'RS256' &&
    verify('RSA-SHA256', signed, createPublicKey({ key, format: 'jwk' }), Buffer.from(signature, 'base64url'))
  if (!isSigned) throw new Error('The token isn’t signed by its issuer')
  const claims = decode(body)
  const { issuer: name } = await factsOf(issuer)
  // Google leaves the protocol out now and then.
  if (claims.iss !== name && `https://${claims.iss}` !== name) throw new Error('The token is another issuer’s')
  if (claims.aud !== issuer.client) throw new Error('The token was made for somebody else')
  if (!(Number(claims.exp) + SKEW > Date.now() / 1000)) throw new Error('The token has run out')
  return claims
}

interface Memory {
  facts: Promise<Facts>
  asked: number
  keys: Key[]
  keysAsked: number
}
const known = new Map<string, Memory>()

function memoryOf({ url }: Pick<Issuer, 'url'>): Memory {
  const held = known.get(url)
  if (held && Date.now() - held.asked < REMEMBERED) return held
  const facts = askFor<Facts>(`${url.replace(/\/$/, '')}/.well-known/openid-configuration`)
  const fresh = { facts, asked: Date.now(), keys: [], keysAsked: 0 }
  facts.catch(() => known.delete(url))
  known.set(url, fresh)
  return fresh
}

const factsOf = (issuer: Pick<Issuer, 'url'>) => memoryOf(issuer).facts

/** Issuers change their keys now and then: one that isn't known is looked for, though not for everybody who makes one up. */
async function keyOf(issuer: Pick<Issuer, 'url'>, kid: string): Promise<Key> {
  const memory = memoryOf(issuer)
  const find = () => memory.keys.find((key) => key.kid === kid)
  if (!find() && Date.now() - memory.keysAsked > PAUSE) {
    memory.keysAsked = Date.now()
    memory.keys = (await askFor<{ keys: Key[] }>((await memory.facts).jwks_uri)).keys
  }
  const key = find()
  if (!key) throw new Error('The token is signed by a key that its issuer doesn’t have')
  return key
}

async function askFor<Answer>(address: string, request: RequestInit = {}): Promise<Answer> {
  const response = await fetch(address, { redirect: 'error', signal: AbortSignal.timeout(10_000), ...request })
  const text = (await readBody(response, LARGEST_ANSWER)).toString('utf8')
  if (!response.ok) throw new Error(`${new URL(address).host} answered ${response.status}: ${text.slice(0, 300)}`)
  return JSON.parse(text)
}

const hash = (text: string) => createHash('sha256').update(text).digest('base64url')
const nonceOf = (verifier: string) => hash(`nonce ${verifier}`)
const decode = (part: string): Record<string, unknown> => JSON.parse(Buffer.from(part, 'base64url').toString('utf8'))

import { createHash } from 'node:crypto'
import { createRemoteJWKSet, jwtVerify } from 'jose'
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

const LARGEST_ANSWER = 256 * 1024
/** Milliseconds for which its addresses and keys hold. */
const REMEMBERED = 3_600_000
/** Milliseconds that it has for an answer. */
const PATIENCE = 10_000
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
  const { issuer: name, keys } = await factsOf(issuer)
  const { payload } = await jwtVerify(token, keys, {
    algorithms: ['RS256'],
    // Google leaves the protocol out now and then.
    issuer: [name, name.replace('https://', '')],
    audience: issuer.client,
    requiredClaims: ['exp'],
    clockTolerance: SKEW,
  })
  return payload
}

const known = new Map<string, { facts: ReturnType<typeof readFacts>; asked: number }>()

function factsOf({ url }: Pick<Issuer, 'url'>) {
  const held = known.get(url)
  if (held && Date.now() - held.asked < REMEMBERED) return held.facts
  const facts = readFacts(url)
  facts.catch(() => known.delete(url))
  known.set(url, { facts, asked: Date.now() })
  return facts
}

async function readFacts(url: string) {
  const facts = await askFor<Facts>(`${url.replace(/\/$/, '')}/.well-known/openid-configuration`)
  // Issuers change their keys now and then: one that isn't known is looked for, though not for everybody who makes one up.
  const keys = createRemoteJWKSet(new URL(facts.jwks_uri), { cacheMaxAge: REMEMBERED, timeoutDuration: PATIENCE })
  return { ...facts, keys }
}

async function askFor<Answer>(address: string, request: RequestInit = {}): Promise<Answer> {
  const response = await fetch(address, { redirect: 'error', signal: AbortSignal.timeout(PATIENCE), ...request })
  const text = (await readBody(response, LARGEST_ANSWER)).toString('utf8')
  if (!response.ok) throw new Error(`${new URL(address).host} answered ${response.status}: ${text.slice(0, 300)}`)
  return JSON.parse(text)
}

const hash = (text: string) => createHash('sha256').update(text).digest('base64url')
const nonceOf = (verifier: string) => hash(`nonce ${verifier}`)

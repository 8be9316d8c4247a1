import { createHmac, timingSafeEqual } from 'node:crypto'
import type { Caller } from './database'
import { Refusal } from './http'

const HEADER = encode({ alg: 'HS256', typ: 'JWT' })

function encode(part: object): string {
  return Buffer.from(JSON.stringify(part)).toString('base64url')
}

function sign(text: string, secret: Uint8Array): Buffer {
  return createHmac('sha256', secret).update(text).digest()
}

export function makeToken(claims: Record<string, unknown>, secret: Uint8Array): string {
  const text = `${HEADER}.${encode(claims)}`
  return `${text}.${sign(text, secret).toString('base64url')}`
}

/** What a token says, or nothing when it is forged, expired or no token at all. */
export function readToken(token: string, secret: Uint8Array, now = Date.now()): Record<string, unknown> | null {
  const [header, body, signature, more] = token.split('.')
  if (header !== HEADER || !body || !signature || more !== undefined) return null
  const given = Buffer.from(signature, 'base64url')
  const right = sign(`${header}.${body}`, secret)
  if (given.length !== right.length || !timingSafeEqual(given, right)) return null
  const claims = JSON.parse(Buffer.from(body, 'base64url').toString('utf8'))
  return typeof claims.exp === 'number' && claims.exp * 1000 <= now ? null : claims
}

/** The caller of a request: by the access token, else by the key that every client sends along. */
export function readCaller(request: Request, secret: Uint8Array): Caller {
  const bearer = request.headers.get('authorization')?.replace(/^bearer\s+/i, '')
  const token = bearer || request.headers.get('apikey') || new URL(request.url).searchParams.get('apikey')
  const headers = Object.fromEntries(request.headers)
  if (!token) return { role: 'anon', claims: {}, headers }
  const caller = callerOf(token, secret)
  if (!caller) throw refusedToken()
  return { ...caller, headers }
}

export function refusedToken(): Refusal {
  return new Refusal(401, {
    code: 'PGRST301',
    message: 'JWT expired or invalid',
    details: null,
    hint: null,
    // What pages show that call a function by themselves.
    error: 'Your session has ended. Sign in again.',
  })
}

/** Whom a token stands for; nobody when it isn't valid. Clients may send anything in its place. */
export function callerOf(token: unknown, secret: Uint8Array): Caller | null {
  const claims = typeof token === 'string' ? readToken(token, secret) : null
  if (!claims) return null
  const role = claims.role === 'authenticated' || claims.role === 'service_role' ? claims.role : 'anon'
  return { role, claims }
}

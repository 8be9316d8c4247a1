import { createHmac, timingSafeEqual } from 'node:crypto'
import { html } from '../src/core/html'
import type { Context } from './context'
import { leadTo } from './website'

// The outbox, the Google stand-in and the trial cards ask for no password. That a request comes from this machine says
// nothing about who sent it: one that a proxy passes on can look the same to the last letter. So a key opens them, which
// the start prints as part of its addresses, and a cookie keeps it in that browser.

const NAME = 'stand-ins'

/** What somebody reads who runs the server and came without the key. */
export const howToOpen = html`<p class="note">Is this your own server? Open the address that it printed at its start, key and all. In that browser it works from then on.</p>`

/** An address of this server that opens the stand-ins as well. */
export function withKey(address: string, secret: Uint8Array): string {
  const url = new URL(address)
  url.searchParams.set(NAME, keyOf(secret))
  return url.href
}

/** Takes the key out of an address that somebody opens, and into a cookie. */
export function keepKey(url: URL, { secret }: Context): Response | null {
  if (!isKey(url.searchParams.get(NAME), secret)) return null
  const clean = new URL(url)
  clean.searchParams.delete(NAME)
  const response = leadTo(clean.pathname + clean.search)
  response.headers.set('cache-control', 'no-store')
  // Browsers keep the cookies of all ports of a machine in one place.
  response.headers.set(
    'set-cookie',
    `${NAME}-${url.port}=${keyOf(secret)}; Path=/; Max-Age=31536000; HttpOnly; SameSite=Lax`,
  )
  return response
}

/** Whether a request comes from a browser that has the key. */
export function hasKey({ headers }: Request, { secret }: Context): boolean {
  const cookies = (headers.get('cookie') ?? '').split(';').map((cookie) => cookie.trim().split('='))
  return cookies.some(([name, value]) => name?.startsWith(NAME) && isKey(value, secret))
}

function keyOf(secret: Uint8Array): string {
  return createHmac('sha256', secret).update(NAME).digest('base64url').slice(0, 24)
}

function isKey(given: string | null | undefined, secret: Uint8Array): boolean {
  const [asked, right] = [Buffer.from(given ?? ''), Buffer.from(keyOf(secret))]
  return asked.length === right.length && timingSafeEqual(asked, right)
}

import type { Context } from '../context'

/**
 * Where a person may be sent with a session in the address: our own pages and what the deployment allows,
 * an origin or the link of a phone app. Anything else leads to the start page.
 */
export function returnAddress(context: Context, asked: unknown, otherwise = '/app/'): string {
  const { PHONE_APP_SCHEME } = context.settings.environment
  const phone = PHONE_APP_SCHEME ? parse(`${PHONE_APP_SCHEME}://login-callback`) : null
  const address = typeof asked === 'string' ? parse(asked) : null
  const fits = address && [phone, ...ownAddresses(context)].some((entry) => isWithin(address, entry))
  return fits ? address.href : `${context.origin}${otherwise}`
}

/** Whether a page of this origin may sign people in. */
export function isOwnPage(context: Context, origin: string): boolean {
  return ownAddresses(context).some((entry) => entry?.origin === origin)
}

function ownAddresses({ origin, settings }: Context): (URL | null)[] {
  const others = settings.environment.WRENFOLD_RETURN_ADDRESSES ?? ''
  return [origin, ...others.split(',')].map((entry) => parse(entry.trim()))
}

/** A session travels in the fragment, which no server sees; a code in the query. */
export function withSession(address: string, values: Record<string, string | number>): string {
  const url = new URL(address)
  url.hash = new URLSearchParams(Object.entries(values).map(([name, value]) => [name, String(value)])).toString()
  return url.href
}

export function withCode(address: string, code: string): string {
  const url = new URL(address)
  url.searchParams.set('code', code)
  return url.href
}

function parse(text: string): URL | null {
  return URL.canParse(text) ? new URL(text) : null
}

function isWithin(address: URL, entry: URL | null): boolean {
  if (!entry || address.protocol !== entry.protocol || address.host !== entry.host) return false
  const folder = entry.pathname.replace(/\/$/, '')
  return address.pathname === folder || address.pathname.startsWith(`${folder}/`)
}

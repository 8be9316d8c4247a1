import { createClient, isAuthRefreshDiscardedError, type SupabaseClient } from '@supabase/supabase-js'
import { recallData } from './memory'
import { guardMoneyWrites } from './money-guard'
import { $, say } from './page'
import { loggedOut, renewing } from './renewal'
import type { Database } from './tables'
import { toast } from './toast'
import { tellingOfWrites } from './writes'

export interface Configuration {
  SUPABASE_URL?: string
  SUPABASE_ANON_KEY?: string
  CLIENT_BASE?: string
  APP_BASE?: string
  SUPPORT_EMAIL?: string
  /** Where a hosted service keeps the keys of its functions. */
  SECRETS_URL?: string
  /** Whether this server signs people in with Google. */
  GOOGLE_SIGN_IN?: boolean
  ADS?: { GA4_ID?: string; META_PIXEL_ID?: string; GOOGLE_ADS_ID?: string; GOOGLE_ADS_LABEL?: string }
}

export type Client = SupabaseClient<Database>

declare global {
  interface Window {
    WRENFOLD_CONFIG?: Configuration
  }
}

const configuration: Configuration = window.WRENFOLD_CONFIG ?? {}

export const configured = isConfigured(configuration)

/** Whether somebody has been signed in since the page opened. */
let hadPerson = false

/** The page's one client. Missing on a page without a backend: sign-in forms test for it and call `notConfigured`. */
export const supa = guardMoneyWrites(connect()) as Client

/** Start of every link for a business's customers. */
export const CLIENT_BASE = (configuration.CLIENT_BASE || window.location.origin).replace(/\/+$/, '')

/** Where the crew and the office reach the application itself: the start of the links in their invitations. */
export const APP_BASE = (configuration.APP_BASE || window.location.origin).replace(/\/+$/, '')

export const SUPPORT_EMAIL = configuration.SUPPORT_EMAIL || 'support@wrenfold.example'

export function notConfigured(): void {
  const text = 'Portal not connected yet. See SETUP-PORTAL.md.'
  if ($('msg')) say('msg', text, 'err')
  else toast(text)
}

function isConfigured({ SUPABASE_URL: url, SUPABASE_ANON_KEY: key }: Configuration): boolean {
  return Boolean(url && !url.includes('YOUR-PROJECT') && key && !key.includes('YOUR-ANON'))
}

/** The business that the page's address asks to act for. The backend decides whether the caller may. */
export function actingFor(query: string): string | null {
  const business = new URLSearchParams(query).get('as')
  return business && /^[0-9a-f-]{36}$/i.test(business) ? business : null
}

function connect(): Client | null {
  if (!configured) return null
  const business = actingFor(window.location.search)
  let client: Client | null = null
  const send = tellingOfWrites(renewing(() => client!.auth))
  const made: Client = createClient<Database>(configuration.SUPABASE_URL!, configuration.SUPABASE_ANON_KEY!, {
    global: {
      // Whoever comes by a link from a mail signs in while the client is still being made.
      fetch: (input, init) => (client ? askAsPerson(client, send, input, init) : fetch(input, init)),
      ...(business && { headers: { 'x-wf-as': business } }),
    },
  })
  client = made
  takeRenewed(made.auth)
  hadPerson = isHeld(made)
  made.auth.onAuthStateChange((_event, session) => {
    hadPerson ||= session !== null
  })
  return made
}

/** Of two tabs that renew their session at once the second finds the new one stored. The client would go on as a stranger. */
function takeRenewed(auth: Client['auth']): void {
  const find = auth.getSession.bind(auth)
  auth.getSession = async () => {
    const found = await find()
    return isAuthRefreshDiscardedError(found.error) ? find() : found
  }
}

/**
 * To a stranger the backend answers that there is nothing. A page that somebody works on must never take that for an
 * answer about their business: once their session is over, its requests fail.
 */
async function askAsPerson(
  client: Client,
  send: typeof fetch,
  input: RequestInfo | URL,
  init?: RequestInit,
): Promise<Response> {
  const address = input instanceof Request ? input.url : String(input)
  const asStranger = new Headers(init?.headers).get('Authorization') === `Bearer ${configuration.SUPABASE_ANON_KEY}`
  if (!hadPerson || !asStranger || address.includes('/auth/v1/')) return inWords(tellOfUnknown(await send(input, init)))
  // A session that only couldn't be renewed is a matter of the connection.
  if (isHeld(client)) throw new TypeError('Failed to fetch: the session could not be renewed')
  return loggedOut()
}

/** How the backend says that it has no such procedure, parameter, table or column. */
const UNKNOWN = /^(PGRST20[0245]|42703|42883|42P01)$/

/** It may have changed with a release that this page is older than: the frame looks into it (shell/new-release.ts). */
function tellOfUnknown(answer: Response): Response {
  if (answer.status !== 400 && answer.status !== 404) return answer
  const told = answer.clone().json()
  told.then(({ code }) => UNKNOWN.test(code) && window.dispatchEvent(new Event('wrenfold:unknown'))).catch(() => {})
  return answer
}

/** A web server in front of the backend refuses what is too large with a page of its own, which would be taken for a lost connection. */
function inWords(answer: Response): Response {
  if (answer.status !== 413 || answer.headers.get('content-type')?.includes('json')) return answer
  const message = 'This is too large for the server. Choose a smaller file, or tell whoever runs the server.'
  return Response.json({ message, code: '413', statusCode: '413' }, { status: 413 })
}

/** Whether the device holds somebody's session, be it run out. */
function isHeld(client: Client): boolean {
  // biome-ignore lint/complexity/useLiteralKeys: the client keeps the name of its storage to itself
  return Boolean(recallData(client['storageKey'])?.user)
}

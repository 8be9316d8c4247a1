import { randomBytes } from 'node:crypto'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { auth } from './auth/service'
import type { Context, Sender, Service } from './context'
import { type Database, openDatabase } from './database'
import { functions } from './functions/service'
import { json, Refusal, send, senderOf, takeRest, toRequest } from './http'
import { configScript, contentPolicy, pageServer } from './pages'
import { addresses } from './providers/addresses'
import { checkoutPage } from './providers/cards-page'
import { outbox } from './providers/outbox-page'
import { translation } from './providers/translation'
import { query } from './query/service'
import { feeds } from './realtime/service'
import { applySchema } from './schema'
import type { Settings } from './settings'
import { storage } from './storage/service'
import { makeToken, readCaller } from './tokens'
import { website } from './website'

const SERVICES: Record<string, Service> = {
  '/rest/v1': query,
  '/auth/v1': auth,
  '/storage/v1': storage,
  '/functions/v1': functions,
  '/translation': translation,
  '/addresses': addresses,
  '/checkout': checkoutPage,
}

// Pages of other origins may call the services, as with the hosted ones: what counts is the token, and no cookie is read.
const OPEN = {
  'access-control-allow-origin': '*',
  'access-control-allow-headers': '*, authorization',
  'access-control-allow-methods': 'GET, POST, PUT, PATCH, DELETE, HEAD, OPTIONS',
  'access-control-expose-headers': '*',
  'access-control-max-age': '86400',
}

export interface RunningServer {
  url: string
  /** Missing when a hosted service is configured. */
  context: Context | null
  close(): Promise<void>
}

async function keptSecret(folder: string): Promise<Uint8Array> {
  const file = join(folder, 'secret')
  try {
    return await readFile(file)
  } catch {
    const secret = randomBytes(32)
    await writeFile(file, secret, { mode: 0o600 })
    return secret
  }
}

async function openContext(settings: Settings, prepare: (database: Database) => Promise<void>): Promise<Context> {
  await mkdir(join(settings.data, 'files'), { recursive: true })
  const secret = await keptSecret(settings.data)
  const database = await openDatabase({ folder: join(settings.data, 'database'), url: settings.databaseUrl })
  await applySchema(database)
  await prepare(database)
  const key = (role: string) => makeToken({ iss: 'wrenfold', role }, secret)
  const keys = { anon: key('anon'), service: key('service_role') }
  return { settings, database, origin: '', secret, keys, files: join(settings.data, 'files') }
}

/** Starts everything that the settings ask for and answers once it can be used. */
export async function startServer(
  settings: Settings,
  { pages, prepare = async () => {} }: { pages: string; prepare?: (database: Database) => Promise<void> },
): Promise<RunningServer> {
  const context = settings.hosted ? null : await openContext(settings, prepare)
  const page = pageServer(pages, contentPolicy(settings))
  let config = ''

  async function answer(request: Request, sender: Sender): Promise<Response> {
    const url = new URL(request.url)
    if (url.pathname === '/health') return json({ ok: true })
    const outside = website(url, settings.environment.SITE_URL)
    if (outside) return outside
    if (url.pathname === '/app/config.js') {
      return new Response(config, {
        headers: { 'content-type': 'text/javascript; charset=utf-8', 'cache-control': 'no-cache' },
      })
    }
    if (url.pathname.startsWith('/app/')) {
      return page(decodeURIComponent(url.pathname.slice(4)), request.headers.get('accept-encoding') ?? '')
    }
    if (context && sender.here && /^\/outbox(\/|$)/.test(url.pathname)) return outbox(request, context)
    const prefix = context && Object.keys(SERVICES).find((start) => url.pathname.startsWith(`${start}/`))
    if (!prefix) return new Response('There is nothing here.', { status: 404 })
    if (request.method === 'OPTIONS') return new Response(null, { status: 204, headers: OPEN })
    const caller = readCaller(request, context.secret)
    const path = url.pathname.slice(prefix.length)
    const response = await SERVICES[prefix]!(request, { path, url, caller, sender, context })
    for (const [name, value] of Object.entries(OPEN)) response.headers.set(name, value)
    return response
  }

  // A read may name a thousand rows in its address.
  const server = createServer({ maxHeaderSize: 128 * 1024 }, async (message, to) => {
    try {
      const request = toRequest(message, origin)
      await send(await answer(request, senderOf(message)).catch(refused), to)
    } catch (error) {
      // The client went away, or sent what isn't a request.
      if (!to.headersSent) to.writeHead(error instanceof TypeError || error instanceof URIError ? 400 : 500)
      to.end()
    }
    takeRest(message)
  })
  await new Promise<void>((done, fail) => server.once('error', fail).listen(settings.port, done))
  const origin = `http://localhost:${(server.address() as AddressInfo).port}`
  if (context) context.origin = settings.environment.WRENFOLD_ORIGIN?.replace(/\/+$/, '') || origin
  config = configScript(settings, context && { url: context.origin, key: context.keys.anon })
  const stopFeeds = context ? await feeds(server, context) : async () => {}

  return {
    url: origin,
    context,
    async close() {
      await stopFeeds()
      server.closeAllConnections()
      await new Promise((done) => server.close(done))
      await context?.database.close()
    },
  }
}

function refused(error: unknown): Response {
  if (error instanceof Refusal) return json(error.body, error.status, OPEN)
  if (error instanceof URIError) return json({ message: 'The address is malformed' }, 400, OPEN)
  console.error(error)
  return json({ message: 'Something went wrong on our side. Please try again.' }, 500, OPEN)
}

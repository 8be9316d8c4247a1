import { mkdir } from 'node:fs/promises'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { extname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { offersGoogle } from './auth/google'
import { isOwnPage } from './auth/return-address'
import { auth } from './auth/service'
import { hearEnds, isOver } from './auth/sessions'
import type { Context, Place, Sender, Service } from './context'
import { type Database, openDatabase } from './database'
import { functions } from './functions/service'
import { json, letGo, Refusal, send, takeRest, toRequest } from './http'
import { configScript, contentPolicy, pageServer } from './pages'
import { nameOwnBusiness } from './platform-owner'
import { addresses } from './providers/addresses'
import { checkoutPage } from './providers/cards-page'
import { startSending } from './providers/delivery'
import { homeownerPage } from './providers/homeowner-page'
import { outbox } from './providers/outbox-page'
import { makePushKeys, pushKeys } from './providers/push'
import { isUnreachable } from './query/errors'
import { query } from './query/service'
import { feeds } from './realtime/service'
import { asEssential, isScarce, SCARCE } from './room'
import { startWork } from './scheduled-work'
import { applySchema } from './schema'
import { keptSecret } from './secret'
import { originFor, placeOf } from './sender'
import type { Settings } from './settings'
import { inShare, shareOf, URGENT } from './shares'
import { hasKey, keepKey } from './stand-ins'
import { StartFailure } from './start-failure'
import { storage } from './storage/service'
import { makeToken, readCaller, refusedToken } from './tokens'
import { leadTo, website } from './website'

const SERVICES: Record<string, Service> = {
  '/rest/v1': query,
  '/auth/v1': auth,
  '/storage/v1': storage,
  '/functions/v1': functions,
  '/addresses': addresses,
  '/checkout': checkoutPage,
  '/homeowner': homeownerPage,
}

/**
 * Pages of other origins may call the services, as with the hosted ones: what counts is the token, and browsers send no
 * cookie along. Sign-in gives tokens out, some without a password, so its answers are for our own pages.
 */
function sharing(request: Request, prefix: string, context: Context): Record<string, string> {
  if (prefix !== '/auth/v1') return { ...OPEN, 'access-control-allow-origin': '*' }
  const page = request.headers.get('origin')
  const allowed = page && isOwnPage(context, page)
  return { vary: 'origin', ...(allowed && { ...OPEN, 'access-control-allow-origin': page }) }
}

const OPEN = {
  'access-control-allow-headers': '*, authorization',
  'access-control-allow-methods': 'GET, POST, PUT, PATCH, DELETE, HEAD, OPTIONS',
  'access-control-expose-headers': '*',
  'access-control-max-age': '86400',
}

/** Milliseconds after which a database that says nothing counts as down. */
const PATIENCE = 5000
/** Milliseconds without a byte on a connection: whoever asks and never reads would keep the answer in memory for ever. */
const STILL = 120_000
/** Milliseconds that a planned stop waits for requests under way. */
const LAST_ANSWERS = 15_000

export interface RunningServer {
  server: Server
  url: string
  /** Missing when a hosted service is configured. */
  context: Context | null
  close(): Promise<void>
}

/** What whoever starts the server adds to its start. Requests are answered once all of it is done: until then it may still fail. */
interface Steps {
  prepare?(database: Database): Promise<void>
  settle?(context: Context): Promise<void>
}

async function openContext(settings: Settings, origin: string, { prepare, settle }: Steps): Promise<Context> {
  const files = join(settings.data, 'files')
  await mkdir(files, { recursive: true, mode: 0o700 }).catch(({ message }) => {
    throw new StartFailure(`Wrenfold can’t keep its data in ${settings.data}: ${message}`)
  })
  const database = await openDatabase({ folder: join(settings.data, 'database'), url: settings.databaseUrl })
  const secret = await database.alone(async () => {
    await applySchema(database)
    await prepare?.(database)
    return keptSecret(settings.data, database)
  })
  const key = (role: string) => makeToken({ iss: 'wrenfold', role }, secret)
  const keys = { anon: key('anon'), service: key('service_role') }
  const context = { settings, database, origin, secret, keys, files }
  await database.alone(async () => {
    await makePushKeys(context)
    await nameOwnBusiness(context)
    await settle?.(context)
  })
  return context
}

/** Starts everything that the settings ask for and answers once it can be used. Requests that come earlier wait. */
export async function startServer(
  settings: Settings,
  { pages, ...steps }: Steps & { pages: string },
): Promise<RunningServer> {
  // A read may name a thousand rows in its address. Pages ask every minute: a phone far away needn't connect anew each time.
  const server = createServer({ maxHeaderSize: 128 * 1024, keepAliveTimeout: 65_000 }, async (message, to) => {
    try {
      const answer = await answering
      const place = placeOf(message, settings)
      const request = toRequest(message, url, place.address)
      // The database counts by it what newcomers use.
      request.headers.set('x-wf-place', place.isCrowd ? '' : place.address)
      try {
        await send(await answer(request, place).catch(refused), to)
      } finally {
        letGo(request)
      }
    } catch (error) {
      // The client went away, or sent what isn't a request.
      if (!to.headersSent) to.writeHead(error instanceof TypeError || error instanceof URIError ? 400 : 500)
      to.end()
    }
    takeRest(message)
  })
  server.timeout = STILL
  const url = await listen(server, settings.port)
  const origin = originOf(settings) ?? url
  // On a full disk it starts all the same, so that somebody can make room.
  const opening = settings.hosted ? Promise.resolve(null) : asEssential(() => openContext(settings, origin, steps))
  const answering = opening.then((context) => answerer(settings, context, pages))
  answering.catch(() => {})
  try {
    const context = await opening
    const stopFeeds = context ? await feeds(server, context) : async () => {}
    const stopHearing = context ? await hearEnds(context) : async () => {}
    const stopSending = context ? startSending(context) : async () => {}
    const stopWork = context ? startWork(context) : async () => {}
    return {
      server,
      url,
      context,
      close: () => close(server, context, [stopFeeds, stopHearing, stopSending, stopWork]),
    }
  } catch (error) {
    server.close()
    throw error
  }
}

/** The address that the settings name. */
function originOf({ environment }: Settings): string | undefined {
  return environment.WRENFOLD_ORIGIN?.replace(/\/+$/, '') || undefined
}

async function listen(server: Server, port: number): Promise<string> {
  await new Promise<void>((done, fail) => server.once('error', fail).listen(port, done)).catch(({ code, message }) => {
    throw new StartFailure(
      code === 'EADDRINUSE'
        ? `Port ${port} is taken by another program. End that, or choose another port: PORT=${port + 1} npm start`
        : `Wrenfold can’t listen on port ${port}: ${message}`,
    )
  })
  return `http://localhost:${(server.address() as AddressInfo).port}`
}

async function close(server: Server, context: Context | null, stops: (() => Promise<void>)[]): Promise<void> {
  await Promise.all([endRequests(server), ...stops.map((stop) => stop())])
  await context?.database.close()
}

/** Takes no more requests and lets those under way come to their end: what they ask for may be stored already. */
export async function endRequests(server: Server): Promise<void> {
  const ended = new Promise((done) => server.close(done))
  const resting = setInterval(() => server.closeIdleConnections(), 50)
  await Promise.race([ended, wait(LAST_ANSWERS, undefined, { ref: false })])
  clearInterval(resting)
  server.closeAllConnections()
  await ended
}

function answerer(settings: Settings, context: Context | null, pages: string) {
  const page = pageServer(pages, contentPolicy(settings))
  const config = async (sender: Sender) =>
    configScript(settings, {
      localKey: context?.keys.anon,
      pushKey: context ? (await pushKeys(context))?.publicKey : undefined,
      google: offersGoogle(settings, sender),
    })

  return async (request: Request, place: Place): Promise<Response> => {
    const url = new URL(request.url)
    if (url.pathname === '/health') return health(context)
    const opened = context && keepKey(url, context)
    if (opened) return opened
    const outside = website(url, settings.environment.SITE_URL)
    if (outside) return outside
    const sender: Sender = { ...place, standIns: settings.standIns || (context !== null && hasKey(request, context)) }
    if (url.pathname === '/app') return leadTo(`/app/${url.search}`)
    if (url.pathname === '/app/config.js') {
      return new Response(await config(sender), {
        headers: { 'content-type': 'text/javascript; charset=utf-8', 'cache-control': 'no-cache' },
      })
    }
    if (url.pathname.startsWith('/app/')) {
      return page(decodeURIComponent(url.pathname.slice(4)), request.headers)
    }
    if (context && /^\/outbox(\/|$)/.test(url.pathname)) return outbox(request, context, sender)
    const prefix = context && Object.keys(SERVICES).find((start) => url.pathname.startsWith(`${start}/`))
    if (!prefix) return page(`/nowhere${extname(url.pathname)}`, request.headers)
    const own = { ...context, origin: originOf(settings) ?? originFor(request.headers.get('host'), context.origin) }
    const headers = Object.entries(sharing(request, prefix, own))
    if (request.method === 'OPTIONS') return new Response(null, { status: 204, headers })
    const serve = async () => {
      const caller = readCaller(request, context.secret)
      // Sign-in tells for itself what has become of a session.
      if (prefix !== '/auth/v1' && (await isOver(context, caller))) throw refusedToken()
      const path = url.pathname.slice(prefix.length)
      return inShare(shareOf(request, url, caller, place), () =>
        SERVICES[prefix]!(request, { path, url, caller, sender, context: own }),
      )
    }
    const response = await (isEssential(request, url) ? asEssential(serve) : serve()).catch(refused)
    for (const [name, value] of headers) response.headers.set(name, value)
    // Made for this caller and this moment; stored files say for themselves how long they hold.
    if (!response.headers.has('cache-control')) response.headers.set('cache-control', 'no-store')
    return response
  }
}

/** What goes on while the disk is full: people make room, keep the hours they work, and are safe where they work alone. */
function isEssential({ method }: Request, { pathname }: URL): boolean {
  return method === 'DELETE' || pathname.startsWith('/auth/v1/') || URGENT.test(pathname)
}

/** Whether the server can do its work, for whatever watches over it. */
async function health(context: Context | null): Promise<Response> {
  const asked = context?.database.query('select 1').then(
    () => true,
    () => false,
  )
  const ok = await Promise.race([asked ?? true, wait(PATIENCE, false, { ref: false })])
  const message = !ok ? 'The database doesn’t answer.' : context && isScarce(context.files) ? SCARCE : undefined
  return json({ ok: !message, message }, message ? 503 : 200, { 'cache-control': 'no-store' })
}

function refused(error: unknown): Response {
  if (error instanceof Refusal) return json(error.body, error.status)
  if (isUnreachable(error)) {
    return json({ message: 'Wrenfold can’t reach its database right now. Please try again in a minute.' }, 503)
  }
  if (error instanceof URIError) return json({ message: 'The address is malformed' }, 400)
  console.error(error)
  return json({ message: 'Something went wrong on our side. Please try again.' }, 500)
}

import type { Configuration } from '../client'
import { pause } from '../pause'
import { hasBell, noticeOf } from './notifications'
import type { FetchEvent, WorkerScope } from './platform'
import { handlingOf, languageOf, linkedFrom, pageKey } from './requests'

/** All three are put in by the build. */
declare const RELEASE: string
declare const SHELL: string[]
declare const LANGUAGES: string[]

const worker = self as unknown as WorkerScope
const app = new URL('./', self.location.href).href
const crewPage = new URL('worker.html', app).href
const cacheName = `wrenfold-v${RELEASE}`
const live = servicesToLeaveAlone()

/** How long a page waits for a connection that says nothing when there is a copy to show; the next one waits less. */
const PATIENCE = 700
const SHORT_PATIENCE = 300
let isSilent = false

worker.addEventListener('install', (event) => {
  void worker.skipWaiting()
  event.waitUntil(fetchInAdvance())
})

worker.addEventListener('activate', (event) => {
  event.waitUntil(forgetOldReleases().then(() => worker.clients.claim()))
})

worker.addEventListener('fetch', (event) => {
  const { method, url, mode, destination, cache } = event.request
  // A page asks whether there is a newer one.
  if (cache === 'no-store') return
  const isPage = mode === 'navigate' || destination === 'document'
  const handling = handlingOf({ method, url, isPage }, app, live)
  if (handling === 'page') event.respondWith(answerPage(event))
  if (handling === 'file') event.respondWith(answerFile(event))
  if (handling === 'foreign') event.respondWith(answerForeign(event))
})

worker.addEventListener('push', (event) => {
  const { title, body, tag, url } = noticeOf(event.data?.text())
  const again = tag ? { tag, renotify: true } : {}
  event.waitUntil(
    worker.registration.showNotification(title, {
      body,
      icon: 'logo.svg',
      badge: 'favicon.svg',
      data: { url },
      ...again,
    }),
  )
})

worker.addEventListener('notificationclick', (event) => {
  event.notification.close()
  event.waitUntil(goTo(new URL(event.notification.data?.url || './', app).href))
})

function openCache(): Promise<Cache> {
  return caches.open(cacheName)
}

/** Without the list the cache fills as pages are used, but never in place of a release that starts without a network. */
async function fetchInAdvance(): Promise<void> {
  const cache = await openCache()
  try {
    await cache.addAll([...SHELL, ...(await languagesInUse())])
  } catch (error) {
    if ((await caches.keys()).some((name) => name !== cacheName)) throw error
  }
}

/** The device's own and those that pages have asked for, in the release before. */
async function languagesInUse(): Promise<string[]> {
  const kept = await Promise.all((await caches.keys()).map(async (name) => (await caches.open(name)).keys()))
  const used = new Set([navigator.language.slice(0, 2), ...kept.flat().map(({ url }) => languageOf(url))])
  return LANGUAGES.filter((file) => used.has(languageOf(file)!))
}

async function forgetOldReleases(): Promise<void> {
  const names = await caches.keys()
  await Promise.all(names.filter((name) => name !== cacheName).map((name) => caches.delete(name)))
}

/** The current release when the network answers, else the copy, else the crew page. */
async function answerPage(event: FetchEvent): Promise<Response> {
  const cache = await openCache()
  const key = pageKey(event.request.url)
  const copy = await cache.match(key)
  const fresh = fetch(event.request).then(async (page) => {
    isSilent = false
    if (isDown(page) && copy) return copy
    if (page.status !== 200) return page
    const kept = page.clone()
    const files = loadFiles(cache, key, page.clone())
    event.waitUntil(files.then((loaded) => keepAll(cache, [...loaded, [key, kept]])).catch(() => {}))
    // A weak signal brings the page of a new release long before its scripts.
    if (copy) await files
    return page
  })
  event.waitUntil(fresh.catch(() => {}))
  try {
    if (!copy) return await fresh
    const page = await Promise.race([fresh, pause(isSilent ? SHORT_PATIENCE : PATIENCE)])
    isSilent = !page
    return page ?? copy
  } catch {
    return copy ?? (await cache.match(crewPage)) ?? Response.error()
  }
}

type Loaded = [address: string, response: Response]

/** What a page starts with and the cache lacks. The copy of a page has its files beside it. */
async function loadFiles(cache: Cache, key: string, page: Response): Promise<Loaded[]> {
  const copy = await cache.match(key)
  const text = await page.text()
  if (text === (await copy?.text())) return []
  const files = linkedFrom(text, new URL(app).pathname).map((file) => new URL(file, app).href)
  const known = await Promise.all(files.map((file) => cache.match(file)))
  const missing = files.filter((_file, at) => !known[at])
  const loaded = await Promise.all(missing.map(async (file): Promise<Loaded> => [file, await fetch(file)]))
  if (loaded.some(([, response]) => isDown(response))) throw new Error('The files of this page are out of reach.')
  return loaded
}

/** As good as no signal, which keeps nobody from the clock. */
function isDown({ status }: Response): boolean {
  return status >= 500
}

/** All or nothing: a page without its scripts would start empty. */
async function keepAll(cache: Cache, loaded: Loaded[]): Promise<void> {
  if (loaded.some(([, { status }]) => status !== 200)) return
  for (const [address, response] of loaded) await cache.put(address, response)
}

/** The copy at once, renewed for the next time. */
async function answerFile(event: FetchEvent): Promise<Response> {
  const cache = await openCache()
  const fresh = fetch(event.request).then(async (response) => {
    if (response.status === 200 && response.type === 'basic')
      event.waitUntil(cache.put(event.request, response.clone()))
    return response
  })
  event.waitUntil(fresh.catch(() => {}))
  return (await cache.match(event.request)) ?? fresh
}

/** Somebody else's files are kept until the next release. */
async function answerForeign(event: FetchEvent): Promise<Response> {
  const cache = await openCache()
  const copy = await cache.match(event.request)
  if (copy) return copy
  const response = await fetch(event.request)
  if (response.status === 200) event.waitUntil(cache.put(event.request, response.clone()))
  return response
}

/** An open console switches by itself; only without one a new window opens. */
async function goTo(url: string): Promise<void> {
  const windows = await worker.clients.matchAll({ type: 'window', includeUncontrolled: true })
  const open = windows.find(({ url }) => hasBell(url))
  if (!open) {
    await worker.clients.openWindow(url)
    return
  }
  try {
    open.postMessage({ type: 'wf-push-nav', url })
  } finally {
    await open.focus().catch(() => {})
  }
}

/** The deployment's settings are a script for pages, which call their scope `window`. */
function servicesToLeaveAlone(): string[] {
  const scope = self as unknown as { window: unknown; WRENFOLD_CONFIG?: Configuration }
  scope.window = self
  try {
    importScripts('config.js')
  } catch {
    // The backend is known by its paths.
  }
  const { STREETS_URL, MM_URL } = (scope.WRENFOLD_CONFIG ?? {}) as Record<string, string | undefined>
  return [STREETS_URL, MM_URL].filter(Boolean).map((address) => new URL(address as string, app).href)
}

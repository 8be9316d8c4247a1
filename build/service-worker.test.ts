/*
 * Builds a tiny site with the service worker plugin, serves it over HTTP and watches in a real
 * browser what the worker keeps, replaces and shows. Each test makes its own site, releases it,
 * starts it, registers the worker and waits until that controls the page. Only then does it cut
 * the network, publish another release or deliver a push. What the page says tells which release
 * it came from, as the released words end up in its text.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { build } from 'vite'
import { expect, onTestFinished, test } from 'vitest'
import { send, toRequest } from '../backend/http'
import { contentPolicy, pageServer } from '../backend/pages'
import { readSettings } from '../backend/settings'
import type { TestBackend } from '../tests/backend'
import { openPage } from '../tests/browser'
import { serviceWorker } from './service-worker'

/**
 * The configuration is a classic script and the other a module, which runs later, so
 * WRENFOLD_CONFIG is set before anything reads it.
 */
const PAGE = `<!doctype html><html lang="en"><title>Crew</title><link rel="icon" href="data:,">
<script src="/app/config.js"></script><script type="module" src="./main.js"></script><body></body></html>`

test('a page opened once starts without a network, and a new release replaces the old', async () => {
  const site = await siteForTest()
  await site.release('Clock in')
  await site.start()
  const page = await openPage({ url: site.url } as TestBackend, 'worker.html', {
    serviceWorkers: 'allow',
    expectedErrors: /Failed to load resource|ERR_/,
  })
  await page.evaluate(() => navigator.serviceWorker.register('/app/sw.js'))
  // Without this wait the network could go before the worker has taken over the page, and the next
  // visit would fail.
  await controlled(page)
  const text = () => page.textContent('body')

  await site.stop()
  await page.goto(`${site.url}/app/worker.html?goto=view-clock`)
  await expect.poll(text).toBe('Clock in for Holt')
  // No such page was ever built or visited. The worker has to answer with the one it has.
  await page.goto(`${site.url}/app/never-seen.html`)
  await expect.poll(text).toBe('Clock in for Holt')
  // False stands for a failed connection as well as for an error status, so a page can ask without
  // throwing.
  const answers = (path: string) =>
    page.evaluate(
      (url) =>
        fetch(url).then(
          (answer) => answer.ok,
          () => false,
        ),
      path,
    )
  expect(await answers('/rest/v1/time_entries')).toBe(false)

  // An update that can't load its files is expected here, so its failure is swallowed; the polls
  // afterwards judge the outcome.
  const update = () => page.evaluate(async () => (await navigator.serviceWorker.ready).update().catch(() => {}))
  // Counts the caches: two while the old and the new release stand side by side, one when the
  // change is over.
  const releases = () => page.evaluate(async () => (await caches.keys()).length)
  await site.release('Start work')
  // A signal too weak for more than the page itself must not cost the old release.
  site.lost = /assets/
  await site.start()
  await page.goto(`${site.url}/app/worker.html`)
  await expect.poll(text).toBe('Clock in for Holt')
  await update()
  await expect.poll(releases).toBe(2)
  await site.stop()
  await page.reload()
  await expect.poll(text).toBe('Clock in for Holt')

  site.lost = undefined
  await site.start()
  // Now the server does answer, but with status 503. That must not take the place of the kept page
  // either.
  site.isDown = true
  await page.reload()
  await expect.poll(text).toBe('Clock in for Holt')
  site.isDown = false
  // The test server answers paths outside /app/ with its configuration script, so this is true as
  // soon as the network and the server are back.
  expect(await answers('/rest/v1/time_entries')).toBe(true)
  await page.goto(`${site.url}/app/worker.html`)
  await expect.poll(text).toBe('Start work for Holt')
  await update()
  // The browser takes its time over the change.
  await expect.poll(releases).toBe(1)
  await site.stop()
  await expect.poll(() => answers('/rest/v1/time_entries')).toBe(false)
  await page.reload()
  await expect.poll(text).toBe('Start work for Holt')
})

test('a new release brings along the languages that the device uses, and no other', async () => {
  const site = await siteForTest()
  await site.release('Clock in', ['de-1', 'fr-1'])
  await site.start()
  const page = await openPage({ url: site.url } as TestBackend, 'worker.html', { serviceWorkers: 'allow' })
  await page.evaluate(() => navigator.serviceWorker.register('/app/sw.js'))
  await controlled(page)
  // Asking for a file once is what marks French as used on this device. German is released too but
  // never fetched.
  await page.evaluate(() => fetch('/app/assets/languages/fr-1.js'))
  const kept = () =>
    page.evaluate(async () => {
      const all = await Promise.all((await caches.keys()).map(async (name) => (await caches.open(name)).keys()))
      // The address of fr-1.js gives that name; an address without /languages/ gives an empty
      // list, which flatMap drops.
      return all.flat().flatMap(({ url }) => url.split('/languages/')[1] ?? [])
    })
  await expect.poll(kept).toEqual(['fr-1.js'])
  await site.stop()
  await site.release('Start work', ['de-2', 'fr-2'])
  await site.start()
  await page.evaluate(async () => void (await navigator.serviceWorker.ready).update())
  // The page never asks for fr-2.js itself: the worker has to find the new file for the language
  // it had kept, and the old one has to go.
  await expect.poll(kept).toEqual(['fr-2.js'])
})

test('a push is shown, and a tap on it switches the open window', async () => {
  const site = await siteForTest()
  await site.release('Clock in')
  await site.start()
  const page = await openPage({ url: site.url } as TestBackend, 'worker.html', { serviceWorkers: 'allow' })
  const tools = await page.context().newCDPSession(page)
  let registrationId = ''
  tools.on('ServiceWorker.workerRegistrationUpdated', ({ registrations: [first] }) => {
    // The first update may come without a registration, so the id stays empty until one brings it.
    // Delivering a push needs it.
    registrationId ||= first?.registrationId ?? ''
  })
  await tools.send('ServiceWorker.enable')
  await page.evaluate(() => navigator.serviceWorker.register('/app/sw.js'))
  await controlled(page)
  const [worker] = page.context().serviceWorkers()
  // A browser without windows shows no notifications, so the test keeps them as a system does: one for each tag.
  await worker!.evaluate(() => {
    const tray = new Map<string, object>()
    const showNotification = async (title: string, options: { tag?: string }) => {
      const tag = options.tag || title
      // Deleting first moves a repeated tag to the end, since a Map keeps the place of a key that
      // is merely set again. The corrected shift therefore comes after the call to the office.
      tray.delete(tag)
      tray.set(tag, { title, ...options, close: () => tray.delete(tag) })
    }
    Object.assign((self as any).registration, { showNotification })
    // Each evaluation has its own scope, so the tray hangs on the worker's global object for the
    // later ones to find.
    Object.assign(self, { tray })
  })
  for (const data of [
    '{"title":"Shift approved","tag":"shift","url":"worker.html?goto=view-pay"}',
    'Call the office',
    '{"title":"Shift corrected","tag":"shift","url":"worker.html?goto=view-pay"}',
  ])
    await tools.send('ServiceWorker.deliverPushMessage', { origin: site.url, registrationId, data })
  const shown = () =>
    worker!.evaluate(() =>
      [...(self as any).tray.values()].map(({ title, body, tag, data }) => [title, body, tag, data.url]),
    )
  // Three pushes leave two notifications, as both shifts share a tag. The push that isn't JSON
  // becomes the body under a default title and address.
  await expect.poll(shown).toEqual([
    ['Wrenfold', 'Call the office', undefined, './worker.html'],
    ['Shift corrected', '', 'shift', 'worker.html?goto=view-pay'],
  ])

  // Not awaited yet: it settles only when the tap below sends the message, and the listener has to
  // be there before that.
  const message = page.evaluate(
    () => new Promise((heard) => navigator.serviceWorker.addEventListener('message', ({ data }) => heard(data))),
  )
  await worker!.evaluate(() => {
    const { tray, ExtendableEvent } = self as any
    // The tray holds plain objects, which the constructor of a real NotificationEvent would not
    // accept, so the notification is attached to a general event.
    self.dispatchEvent(Object.assign(new ExtendableEvent('notificationclick'), { notification: tray.get('shift') }))
  })
  expect(await message).toEqual({ type: 'wf-push-nav', url: `${site.url}/app/worker.html?goto=view-pay` })
  // The tapped notification has closed itself; the call to the office remains.
  expect(await shown()).toHaveLength(1)
})

async function controlled(page: Page): Promise<void> {
  // A page loaded before the registration gets a controller without a reload only when the worker
  // claims it.
  await expect.poll(() => page.evaluate(() => navigator.serviceWorker.controller?.state)).toBe('activated')
}

/** A site of one page that can be released again and taken off the network. */
async function siteForTest() {
  const root = await mkdtemp(join(tmpdir(), 'wrenfold-site-'))
  const built = join(root, 'built')
  let port = 0
  // This first server never listens. It lets the cleanup ask for its state even if a test fails
  // before the start.
  let server = createServer()
  const site = {
    url: '',
    /** What doesn't get through. */
    lost: undefined as RegExp | undefined,
    isDown: false,
    async release(words: string, languages: string[] = []) {
      const texts = join(root, 'public/assets/languages')
      // Languages of the release before would otherwise be copied into this one as well.
      await rm(texts, { recursive: true, force: true })
      await mkdir(texts, { recursive: true })
      for (const name of languages) await writeFile(join(texts, `${name}.js`), '')
      await writeFile(join(root, 'worker.html'), PAGE)
      // The dynamic import puts the words into a file of their own, so the text appears only if
      // that file was kept along with the page.
      await writeFile(join(root, 'main.js'), `import('./later.js').then((later) => later.show())`)
      // The words land between single quotes and so must not contain one.
      const later = `export const show = () => document.body.append('${words} for ' + window.WRENFOLD_CONFIG.FIRM)`
      await writeFile(join(root, 'later.js'), later)
      await build({
        configFile: false,
        root,
        base: '/app/',
        logLevel: 'error',
        plugins: [serviceWorker()],
        build: { outDir: built, emptyOutDir: true, rolldownOptions: { input: join(root, 'worker.html') } },
      })
    },
    async start() {
      const page = pageServer(built, contentPolicy(readSettings({})))
      server = createServer(async (message, to) => {
        const path = message.url ?? ''
        // A destroyed socket is a network error to the browser, unlike the 503 below, which is an
        // answer.
        if (site.lost?.test(path)) return message.socket.destroy()
        if (site.isDown) return send(new Response('Down', { status: 503 }), to)
        const own = path.startsWith('/app/') && !path.startsWith('/app/config.js')
        const config = new Response('window.WRENFOLD_CONFIG = { FIRM: "Holt" }', {
          headers: { 'content-type': 'text/javascript' },
        })
        // Drops the query and the leading /app: /app/worker.html?goto=view-clock becomes
        // /worker.html.
        const file = new URL(toRequest(message, 'http://localhost').url).pathname.slice(4)
        await send(own ? await page(file, new Headers()) : config, to)
      })
      await new Promise<void>((done) => server.listen(port, done))
      // Port 0 lets the system choose at the first start. Later starts take the same port again,
      // because the worker and its caches belong to the origin, port included.
      port = (server.address() as AddressInfo).port
      site.url = `http://localhost:${port}`
    },
    async stop() {
      // Connections that the browser keeps open would hold up the close.
      server.closeAllConnections()
      await new Promise((done) => server.close(done))
    },
  }
  onTestFinished(async () => {
    // A test may have stopped the site itself, as the first one does at its end.
    if (server.listening) await site.stop()
    await rm(root, { recursive: true })
  })
  return site
}

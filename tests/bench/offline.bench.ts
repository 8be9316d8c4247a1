/*
 * Times the crew's page without a network, and how smoothly a page runs while it sends a queue of
 * waiting writes. The first part visits the built page once online, lets its service worker take
 * over, and cuts the network; both sides then load from that browser's cache. The second uses two
 * fresh pages whose writes are answered inside the browser, one of them sending without end.
 * Closing the browser is what stops that loop.
 */
import { existsSync } from 'node:fs'
import { type BrowserContext, chromium, type Page } from 'playwright-core'
import { findChromium } from '../../scripts/tools.mjs'
import type {} from '../../src/core/sync'
import { moduleServer } from '../modules'
import type { Compare } from './main'

/** Needs the built pages: `npm run build`. */
export default async function offline(compare: Compare): Promise<void> {
  const browser = await chromium.launch({ executablePath: findChromium() ?? undefined })
  const cached = await cachedPages(await browser.newContext())
  await compare(`${cached.name} without a network, from its own copy, against an empty page`, 8, {
    floor: () => cached.page.goto(`${cached.folder}empty.html`),
    measured: () => cached.page.goto(`${cached.folder}${cached.name}`),
  })
  await compare('the crew’s clock without a network, until it can be used, against an empty page', 8, {
    floor: () => cached.page.goto(`${cached.folder}empty.html`),
    measured: async () => {
      await cached.page.goto(`${cached.folder}${cached.name}`)
      await cached.page.locator('#view-today', { hasText: 'On the clock since' }).waitFor()
    },
  })
  await cached.close()

  const modules = await moduleServer()
  // Each page has a browser context of its own and so its own storage; the idle one sees nothing
  // of the other's queue.
  const [idle, busy] = await Promise.all([queuePage(), queuePage()])
  // The loop never ends, so its promise is dropped with `void`; waiting for it would hang the run.
  await busy.evaluate(() => void (window as any).replayForEver())
  // At 60 frames a second the idle page needs about one second, so the busy one may take about
  // 1.3.
  await compare('60 frames of a page that is sending 500 waiting writes, against an idle one', 1.3, {
    floor: () => frames(idle),
    measured: () => frames(busy),
  })
  await browser.close()
  modules.close()

  async function queuePage(): Promise<Page> {
    const page = await (await browser.newContext()).newPage()
    // Has to be registered before `goto`, as the modules find their configuration on `window` when
    // they load.
    await page.addInitScript(() => {
      window.WRENFOLD_CONFIG = { SUPABASE_URL: location.origin, SUPABASE_ANON_KEY: 'bench' }
    })
    await page.route('**/rest/v1/**', (route) => route.fulfill({ status: 201 }))
    await page.goto(modules.address)
    await page.evaluate(async () => {
      await load('/src/business/index.ts')
      await load('/src/core/sync/index.ts')
      const photo = 'x'.repeat(200_000)
      Object.assign(window, {
        async replayForEver() {
          for (;;) {
            for (let ts = 0; ts < 500; ts++) {
              // One write in ten carries a photo of 200,000 characters: 50 photos and ten million
              // characters in each pass.
              const payload = { id: String(ts), photo: ts % 10 ? null : photo }
              await window.WF.ZBQ.enqueue({ id: String(ts), table: 'service_visits', payload, ts })
            }
            // Waited for before the next pass, which queues the same ids from 0 to 499 again.
            await window.WF.flushSync()
          }
        },
      })
    })
    return page
  }
}

function frames(page: Page): Promise<void> {
  return page.evaluate(async () => {
    // `requestAnimationFrame` is handed the promise's own resolve function, so each turn ends with
    // the next frame.
    for (let frame = 0; frame < 60; frame++) await new Promise(requestAnimationFrame)
  })
}

/** The crew page as a phone has it that was online once, and an empty page beside it. */
async function cachedPages(context: BrowserContext) {
  const { startServer } = await import('../../backend/server')
  const { readSettings } = await import('../../backend/settings')
  // The Supabase client names its stored session after the first part of this host, hence
  // `sb-localhost-auth-token` below; the two have to change together.
  const hosted = { SUPABASE_URL: 'http://localhost:1', SUPABASE_ANON_KEY: 'bench' }
  const server = await startServer(readSettings({ PORT: '0', ...hosted }), { pages: 'dist/app' })
  const name = existsSync('dist/app/worker.html') ? 'worker.html' : 'worker-login.html'
  const folder = `${server.url}/app/`
  const page = await context.newPage()
  // Runs before the page's own scripts at every load, so each round finds the same session, jobs
  // and shifts in storage, and a shift that has just been opened.
  await page.addInitScript(() => {
    const jobs = Array.from({ length: 200 }, (_, id) => ({ id: String(id), name: `Job ${id}`, lat: 51, lng: -114 }))
    const shifts = jobs
      .slice(0, 30)
      .map(({ id }) => ({ id, worker: 'me', clock_in: '2026-03-02T07:00Z', clock_out: '2026-03-02T15:00Z' }))
    const known = {
      'sb-localhost-auth-token': {
        access_token: 'bench',
        refresh_token: 'bench',
        expires_at: Date.now(),
        user: { id: 'me' },
      },
      wf_crew_facts_me: {
        profile: { employer: 'firm' },
        tickets: [],
        jobs,
        crewOf: ['7'],
        settings: null,
        platform: {},
      },
      zb_cache_timesheet_me: shifts,
      zb_openshift_me: { id: 'open', worker: 'me', clock_in: new Date().toISOString() },
    }
    for (const [name, value] of Object.entries(known)) localStorage.setItem(name, JSON.stringify(value))
  })
  await page.goto(folder + name)
  // Without a controlling worker the next load would go to the network, so this has to come before
  // the context goes offline.
  await page.waitForFunction(() => navigator.serviceWorker.controller?.state === 'activated')
  await page.evaluate(async (empty) => {
    // Takes the first cache there is as the one that the worker answers from.
    const [release] = await caches.keys()
    const document = new Response('<!doctype html><title>Empty</title>', { headers: { 'content-type': 'text/html' } })
    await (await caches.open(release!)).put(empty, document)
  }, `${folder}empty.html`)
  // Comes last, since all steps before it need the server or the finished cache.
  await context.setOffline(true)
  return { page, name, folder, close: () => server.close() }
}

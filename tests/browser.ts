import { setTimeout as wait } from 'node:timers/promises'
import {
  type Browser,
  type BrowserContextOptions,
  chromium,
  type Locator,
  type Page,
  type Route,
} from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import type { Demo } from '../backend/seed/world'
import { findChromium } from '../scripts/tools.mjs'
import type { TestBackend } from './backend'
import { sessionFor } from './session'

let running: Promise<Browser> | undefined

function browser(): Promise<Browser> {
  running ??= chromium.launch({
    executablePath: findChromium() ?? undefined,
    args: [
      '--disable-background-networking',
      '--disable-component-update',
      '--disable-sync',
      '--disable-quic',
      '--no-first-run',
    ],
  })
  return running
}

export const PHONE: BrowserContextOptions = { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true }

export interface OpenOptions extends BrowserContextOptions {
  /** Signed in as this demo person before the page loads. */
  as?: Demo
  /** Errors of the page that the test provokes; any other fails it. */
  expectedErrors?: RegExp
  /** Reads again by itself what others change. Other tests' pages show how things stood, however long a test takes. */
  hearsNews?: boolean
}

/**
 * Opens a page of the running backend, as `dashboard.html#view-invoices`. An error in the browser's console fails the test.
 */
export async function openPage(backend: TestBackend, path: string, options: OpenOptions = {}): Promise<Page> {
  const { as, expectedErrors, hearsNews, ...rest } = options
  const context = await (await browser()).newContext({
    viewport: { width: 1280, height: 800 },
    locale: 'en-CA',
    // It fetches the whole crew app in advance, which only tests without signal need.
    serviceWorkers: 'block',
    ...rest,
  })
  if (as) {
    await context.addInitScript(
      ([name, value]) => void (localStorage.getItem(name!) ?? localStorage.setItem(name!, value!)),
      sessionFor(backend, as),
    )
  }
  if (!hearsNews) {
    await context.routeWebSocket(/realtime/, (line) => {
      const backend = line.connectToServer()
      backend.onMessage((message) => /"event":"(news|rights)"/.test(String(message)) || line.send(message))
    })
  }
  context.setDefaultTimeout(60_000)
  const page = await context.newPage()
  const errors: string[] = []
  const note = (text: string) => void (expectedErrors?.test(text) || errors.push(text))
  page.on('pageerror', (error) => note(String(error)))
  page.on('console', (message) => message.type() === 'error' && note(`${message.text()} (${message.location().url})`))
  onTestFinished(async () => {
    // A browser that doesn't let go of a page is no fault of the page.
    await Promise.race([context.close(), wait(20_000, undefined, { ref: false })])
    expect(errors.join('\n'), 'errors in the browser').toBe('')
  })
  await page.goto(new URL(path, `${backend.url}/app/`).href)
  return page
}

/** Goes to a view by its entry in the side menu, as people do: the group around it may be closed. */
export async function goTo(page: Page, entry: string): Promise<void> {
  await page.waitForFunction(() => window.__showView)
  const menu = page.locator('.side-menu')
  // Its count follows the words.
  const link = page.locator('a', { hasText: new RegExp(`^${entry}[\\d+]*$`) })
  const closed = menu.locator('.collapsed', { has: link })
  if (await closed.count()) await closed.locator('.nav-head').click()
  await menu.locator(link).click()
}

/** Does what "Actions ▾" of a record offers. */
export async function choose(record: Locator, action: string): Promise<void> {
  await record.getByRole('button', { name: /^Actions/ }).click()
  await record.page().locator('.sheet').getByRole('button', { name: action }).click()
}

/** For `page.route`: the backend gets what the page sends, and the page no answer. The signal is back at once. */
export async function dropAnswer(route: Route): Promise<void> {
  await route.fetch()
  await route.abort()
}

/** The same without signal for what the page asks at once because of that. */
export async function loseAnswer(route: Route): Promise<void> {
  await loseQuestion(route)
  await dropAnswer(route)
}

/** What the page sends once more by itself. Of a record that it made it asks whether that is there. */
const SENT_AGAIN = /record_invoice_payment|bill_estimate_deposit/

export async function loseQuestion(route: Route): Promise<void> {
  const request = route.request()
  const { origin, pathname } = new URL(request.url())
  const id = request.method() === 'POST' && request.postDataJSON()?.id
  const question = SENT_AGAIN.test(pathname) ? request.url() : `${origin}${pathname}?select=id&id=eq.${id}`
  const page = request.frame().page()
  await page.route(
    ({ href }) => href === question,
    (asked) => asked.abort(),
    { times: 1 },
  )
}

/** Does that to the next thing that the page writes there. What it reads meanwhile, as others' work goes on, gets through. */
export async function loseNextAnswer(page: Page, address: string | RegExp): Promise<void> {
  let isLost = false
  // Taken away in between, the route would let this request through as well.
  await page.route(address, (route) => {
    if (isLost || route.request().method() === 'GET') return route.fallback()
    isLost = true
    return loseAnswer(route)
  })
}

/** Holds back the next thing that the page writes there, as a slow server does. Answers what lets it go. */
export async function holdNext(page: Page, address: string): Promise<() => Promise<void>> {
  let hold: (route: Route) => void
  const held = new Promise<Route>((resolve) => (hold = resolve))
  await page.route(address, (route) => (route.request().method() === 'GET' ? route.fallback() : hold(route)))
  return async () => {
    await (await held).continue()
    await page.unroute(address)
  }
}

/** Lets the backend tell the crew's app another time than this machine has. */
export async function tellTime(page: Page, time: string): Promise<void> {
  await page.route('**/rpc/office_time', (route) => route.fulfill({ json: time }))
  const answer = async (route: Route) => {
    const response = await route.fetch()
    await route.fulfill({ response, json: { ...(await response.json()), time } })
  }
  // The app asks again and again, also while the page is closing.
  await page.route('**/rpc/crew_start', (route) => answer(route).catch(() => {}))
}

/*
 * Measures how long a page takes on a slowed-down phone until its main content stands, and how far
 * its layout jumps meanwhile. Each run opens a fresh browser context, throttles it, plants a
 * watcher and only then navigates. The watcher leaves its findings on `window`, where the bench
 * picks them up. The floor for the times is an empty page from the same server under the same
 * throttling, so what both have in common shows in both.
 */
import { cp, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { BrowserContextOptions, Page } from 'playwright-core'
import type { Demo } from '../../backend/seed/world'
import { PHONE } from '../browser'
import type { Compare } from './main'
import { openStage } from './stage'

/**
 * The icon is an empty data address, which keeps the browser from asking the server for one.
 */
const EMPTY = '<!doctype html><html lang="en"><title>Empty</title><link rel="icon" href="data:,"><p>Empty</p></html>'
/** A smaller jump of the layout goes unnoticed. */
const UNNOTICED = 0.05

/**
 * `stands` is sent to the page as source text, so it can't use variables, imports or helpers from
 * this module.
 */
interface Opening {
  name: string
  as?: Demo
  /** Whether what people wait for stands there. It runs in the page. */
  stands(): unknown
}

const empty: Opening = { name: 'empty.html', stands: () => document.querySelector('p') }

const signIn: Opening = {
  name: 'index.html',
  // Presses at each look and takes the field that appears as the answer. A page that is drawn but
  // doesn't react yet therefore doesn't count as ready.
  stands() {
    document.getElementById('toggle')?.click()
    return document.querySelector('#agree-field:not([hidden])')
  },
}

const office: Opening = {
  name: 'dashboard.html',
  as: 'owner',
  // Wants a digit other than zero in a tile that is no longer busy: "$0.00" doesn't count,
  // "$1,250.00" does.
  stands: () =>
    /[1-9]/.test(document.querySelector('#content:not([hidden]) :not([aria-busy]) > #balance')?.textContent ?? ''),
}

const crew: Opening = {
  name: 'worker.html',
  as: 'crew',
  // Any digit will do here, so a week of 0 hours counts as standing too.
  stands: () => /\d/.test(document.querySelector('#content:not([hidden]) #week-hours')?.textContent ?? ''),
}

const partner: Opening = {
  name: 'affiliate.html',
  as: 'affiliate',
  stands: () => /\d/.test(document.querySelector('#dash-body:not([hidden]) #s-month')?.textContent ?? ''),
}

const identity: Opening = {
  name: 'affiliate-kyc.html',
  as: 'affiliate',
  stands: () => document.querySelector('#dash-body:not([hidden]) #state-verified:not([hidden])'),
}

/** How long people on the road wait for a page that their phone has never loaded, by the page's own clock. */
export default async function start(compare: Compare): Promise<void> {
  // The empty page has to lie beside the real ones to be served the same way. A copy takes it, so
  // the build itself stays unchanged.
  const pages = await mkdtemp(join(tmpdir(), 'wrenfold-bench-'))
  await cp('dist/app', pages, { recursive: true })
  await writeFile(join(pages, empty.name), EMPTY)
  const stage = await openStage({ pages })

  const open = async ({ name, as, stands }: Opening, device: BrowserContextOptions = PHONE) => {
    const page = await stage.page(as, device)
    await holdInHand(page)
    // A method written as `stands() {…}` has a source that isn't an expression by itself; with the
    // first word replaced it reads `function() {…}`. Arrow functions don't start with that word
    // and pass unchanged.
    await page.addInitScript(`(${watch})(() => (${String(stands).replace(/^stands/, 'function')})())`)
    // Returns once the navigation is committed; waiting for the load event would only delay the
    // look at `stoodAt`.
    await page.goto(`${stage.url}/app/${name}`, { waitUntil: 'commit' })
    const stoodAt = await page.waitForFunction(() => window.stoodAt)
    return { page, took: await stoodAt.jsonValue() }
  }
  const timed = (opening: Opening) => async () => {
    const { page, took } = await open(opening)
    await page.context().close()
    return { took }
  }
  const jumps = (opening: Opening, device: BrowserContextOptions) => async () => {
    const { page } = await open(opening, device)
    // What comes later pushes things about, too.
    await page.waitForTimeout(3000)
    const took = await page.evaluate(() => window.jumped)
    await page.context().close()
    return { took }
  }

  await compare('the sign-in page until it answers, against an empty page', 2.5, {
    floor: timed(empty),
    measured: timed(signIn),
  })
  await compare('the console until its money tiles stand, against an empty page', 5, {
    floor: timed(empty),
    measured: timed(office),
  })
  await compare('the crew’s app until the hours stand, against an empty page', 4, {
    floor: timed(empty),
    measured: timed(crew),
  })
  await compare('a partner’s page until its figures stand, against an empty page', 3, {
    floor: timed(empty),
    measured: timed(partner),
  })
  await compare('the check of a partner’s identity until it stands, against an empty page', 3, {
    floor: timed(empty),
    measured: timed(identity),
  })
  for (const [where, opening, device] of [
    ['a partner’s page', partner, PHONE],
    ['the console on a desk', office, {}],
    ['the console on a phone', office, PHONE],
    ['the crew’s app', crew, PHONE],
  ] as const) {
    await compare(`jumps of the layout while ${where} opens, against the largest that goes unnoticed`, 1, {
      // The floor is a fixed number here and no measurement: the sum of the shifts is held against
      // 0.05 itself.
      floor: () => ({ took: UNNOTICED }),
      measured: jumps(opening, device),
      once: true,
    })
  }
  await stage.close()
  await rm(pages, { recursive: true })
}

declare global {
  interface Window {
    stoodAt?: number
    jumped: number
  }
}

/** Four times slower than this machine, with 6.4 Mbit/s and 150 ms to the server. */
async function holdInHand(page: Page): Promise<void> {
  const tools = await page.context().newCDPSession(page)
  await tools.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  await tools.send('Network.enable')
  // The protocol takes bytes per second, so 6.4 Mbit/s become 800,000.
  const speed = 6_400_000 / 8
  const connection = { offline: false, latency: 150, downloadThroughput: speed, uploadThroughput: speed }
  await tools.send('Network.emulateNetworkConditions', connection)
}

/** Runs in the page before anything else: notes when something stands there painted, and how far the layout jumps. */
function watch(stands: () => unknown): void {
  // Starts at zero so that a page without a single shift reports 0 and not undefined.
  window.jumped = 0
  new PerformanceObserver((list) => {
    for (const { value } of list.getEntries() as (PerformanceEntry & { value: number })[]) window.jumped += value
  }).observe({ type: 'layout-shift', buffered: true })
  const look = () => {
    // A frame callback runs before its frame is painted. The timeout moves the reading of the
    // clock behind that, and the look isn't repeated afterwards.
    if (stands()) setTimeout(() => (window.stoodAt = performance.now()))
    else requestAnimationFrame(look)
  }
  requestAnimationFrame(look)
}

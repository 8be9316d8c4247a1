import { afterAll, beforeAll, expect, test } from 'vitest'
import { tokenOf as linkTo } from '../backend/seed/settings'
import { expectAccessible } from './accessibility'
import { startBackend, type TestBackend } from './backend'
import { type OpenOptions, openPage, PHONE } from './browser'

const PAGES: [path: string, options?: OpenOptions][] = [
  ['index.html'],
  ['worker-login.html', PHONE],
  ['reset.html'],
  // The narrowest window in which menu and tables stand side by side
  ['dashboard.html', { as: 'owner', viewport: { width: 880, height: 800 } }],
  ['dashboard.html', { as: 'owner', ...PHONE }],
  ['admin.html', { as: 'admin', viewport: { width: 880, height: 800 } }],
  ['admin.html', { as: 'admin', ...PHONE }],
  ['boss.html', { as: 'boss', viewport: { width: 880, height: 800 } }],
  ['boss.html', { as: 'boss', ...PHONE }],
  ['worker.html', { as: 'lead', ...PHONE }],
  ['affiliate.html', { as: 'affiliate', ...PHONE }],
  [`share.html?t=${linkTo('invoice 467')}`, PHONE],
  [`quote.html?t=${linkTo('intake')}`, PHONE],
  [`request.html?t=${linkTo('intake')}`, PHONE],
  ['/outbox'],
]

let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend()
})
afterAll(() => backend?.close())

test.each(PAGES)(
  'every view of %s is accessible by day and by night, and as wide as the window',
  async (path, options) => {
    const page = await openPage(backend, path, { ...options, reducedMotion: 'reduce' })
    await page.waitForLoadState('networkidle')
    // On a busy machine a console may open later than that.
    await page.waitForFunction(() => window.__showView || !document.querySelector('.side-menu'))
    // What partners came for is there before the code that fits it into a phone.
    await page.waitForFunction(() => window.WFAutoCard || !document.querySelector('[data-view]'))
    // Each view reads its data when it is shown. What came while another one was showing is drawn when its own is shown next.
    const views = await page.locator('.side-menu a[data-view]').evaluateAll((links) => {
      for (const link of links) window.__showView?.(link.dataset.view!)
      return links.length
    })
    for (const id of views ? await page.locator('.view:has(.sk)').evaluateAll((all) => all.map(({ id }) => id)) : []) {
      await page.evaluate((view) => window.__showView?.(view), id)
      await page.waitForFunction((view) => {
        const bars = document.querySelectorAll(`#${view} .sk`)
        return ![...bars].some((bar) => bar.checkVisibility())
      }, id)
    }
    // Then all of them stand below each other.
    await page.evaluate(() => {
      for (const view of document.querySelectorAll('.view')) view.classList.add('active')
    })
    const wide = await page.evaluate(() => {
      const parts = [document.documentElement, ...document.querySelectorAll('.view')]
      return parts.flatMap((part) => {
        if (part.scrollWidth <= part.clientWidth) return []
        const edge = part.getBoundingClientRect().right + 0.5
        const beyond = [...part.querySelectorAll('*')].filter((inner) => inner.getBoundingClientRect().right > edge)
        return `${part.id || 'page'}: ${beyond.at(-1)?.outerHTML.slice(0, 200)}`
      })
    })
    expect(wide, path).toEqual([])
    // What the browser leaves out for now gets no new colours, and the checker would see the old ones.
    await page.evaluate(() => {
      const everything = new CSSStyleSheet()
      everything.replaceSync('* { content-visibility: visible !important }')
      document.adoptedStyleSheets.push(everything)
    })
    for (const colorScheme of ['light', 'dark'] as const) {
      await page.emulateMedia({ colorScheme })
      // The new colours begin with the next frame and would blend in for a while, inherited ones level by level.
      await page.evaluate(async () => {
        let running: Animation[]
        do {
          for (const _ of [1, 2]) await new Promise(requestAnimationFrame)
          running = document.getAnimations()
          for (const blend of running) {
            if (blend.effect?.getComputedTiming().endTime === Infinity) blend.cancel()
            else blend.finish()
          }
        } while (running.length > 0)
      })
      await expectAccessible(page)
    }
    expect(views).toBeGreaterThan(options?.as === 'owner' ? 20 : -1)
  },
)

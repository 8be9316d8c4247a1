import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm } from '../../backend/seed/world'
import { addLooker, startBackend, type TestBackend } from '../../tests/backend'
import { openPage } from '../../tests/browser'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend?.close())

/** Buttons say what they do: these would change something. */
const CHANGES =
  /^\W*(new|add|edit|delete|remove|approve|reject|save|create|mark|assign|record|invite|log|send|end|pause|resume|receive|retire|check (in|out)|move|unschedule|turn (on|off)|auto-invoice|scan|triage|done|reopen|remind|follow up on|bulk|claim|transfer|queue|bundle|prep)\b/i

test('a viewer of a bookkeeping firm is offered nothing that would be refused, in any view', async () => {
  await addLooker(backend)
  const page = await openPage(backend, `dashboard.html?as=${firm}`, { as: 'affiliate' })
  await page.waitForFunction(() => window.__showView)
  const views = await page.evaluate(() =>
    [...document.querySelectorAll<HTMLElement>('.side-menu a[data-view]')].map(({ dataset }) => dataset.view!),
  )
  const offered: string[] = []
  for (const view of new Set(views)) {
    if (view === 'view-account') continue
    await page.evaluate((name) => window.__showView!(name), view)
    await page.waitForLoadState('networkidle')
    const buttons = page.locator(`#${view} button:visible`)
    for (const text of await buttons.allTextContents()) {
      const words = text.replace(/\s+/g, ' ').trim()
      // What ends so leads on to where it could be done.
      if (CHANGES.test(words) && !words.endsWith('→')) offered.push(`${view}: ${words}`)
    }
  }
  expect(offered).toEqual([])
  // Behind "Actions" is something to look at, in each list.
  for (const view of new Set(views)) {
    const actions = page.locator(`#${view} [data-do]`, { hasText: 'Actions ▾' }).first()
    if (!(await actions.count())) continue
    await page.evaluate((name) => window.__showView!(name), view)
    // Whoever comes back to a view sees its list drawn anew.
    await page.waitForLoadState('networkidle')
    if (!(await actions.isVisible())) continue
    await actions.click()
    await page.locator('.sheet [data-action]').first().waitFor()
    await page.keyboard.press('Escape')
  }
  // A form that can't be saved tells how things stand, and one that would begin something isn't there.
  expect(await page.locator('#cset-name').isDisabled()).toBe(true)
  expect(await page.locator('#del-new').isHidden()).toBe(true)

  // Nor is a request for support begun or answered.
  await page.evaluate(() => window.__showView!('view-support'))
  await page.locator('#support-list [data-do=open]').first().click()
  await page.locator('#sup-detail .thread').waitFor()
  expect(await page.locator('#view-support :is(form, .cat-add)').filter({ visible: true }).count()).toBe(0)

  // What a record shows once it is open follows the same rule, and nothing is carried to another day.
  await page.evaluate(() => window.__showView!('view-team-jobs'))
  await page.locator('#view-team-jobs [data-do=open]').first().click()
  await page.locator('#jd-progress:disabled').waitFor()
  expect(await page.getByRole('button', { name: 'Create warranty' }).isHidden()).toBe(true)
  await page.evaluate(() => window.__showView!('view-schedule'))
  await page.locator('#view-schedule [data-kind]').first().waitFor()
  expect(await page.locator('[data-drag]').count()).toBe(0)
})

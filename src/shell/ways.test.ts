/*
 * Clicks its way through the dashboard to find controls that do nothing. It takes the side menu
 * first, then each control of two views, then the entries of the New menu. The first two passes
 * run inside the page, so deadEnds() can use only the browser's globals and what it defines
 * itself.
 */
import { expect, test } from 'vitest'
import { backendForTest, hideMoney } from '../../tests/backend'
import { openPage } from '../../tests/browser'

/** Presses all that a view offers, each from the view as it is first seen. Answers what changed nothing. */
async function deadEnds(view: string): Promise<string[]> {
  const pause = () => new Promise((done) => setTimeout(done, 50))
  const controls = `#${view} :is(button, a[href], [role="button"])`
  // The active view's id, its markup and the number of open dialogs: a click that alters none of
  // them counts as a dead end.
  const shown = () => {
    const active = document.querySelector<HTMLElement>('.view.active')!
    return active.id + active.innerHTML + document.querySelectorAll('dialog[open]').length
  }
  const dead: string[] = []
  // Counted and looked up again on each round, because showing the view may replace its elements.
  for (let at = 0; at < document.querySelectorAll(controls).length; at++) {
    window.__showView!(view)
    await pause()
    // The view reads anew on each return, and may offer less by now.
    const control = document.querySelectorAll<HTMLElement>(controls)[at]
    if (!control?.checkVisibility()) continue
    const before = shown()
    control.click()
    await pause()
    if (shown() === before) dead.push(control.textContent!.trim())
  }
  return dead
}

test.each(['owner', 'member'])('whatever the console offers an %s leads somewhere', async (who) => {
  const backend = await backendForTest()
  await hideMoney(backend)
  const page = await openPage(backend, 'dashboard.html', { as: who === 'owner' ? 'owner' : 'office' })
  await page.locator('#action-needed[data-built]').waitFor({ state: 'attached' })
  await page.waitForLoadState('networkidle')

  const { entries, empty } = await page.evaluate(() => {
    const links = [...document.querySelectorAll<HTMLElement>('.side-menu li:not([hidden]) > a[data-view]')]
    const lead = (link: HTMLElement) => {
      link.click()
      // A link leads somewhere if the view it names is active and has something in it.
      return document.querySelector(`.view.active:not(:empty)`)?.id === link.dataset.view
    }
    return { entries: links.length, empty: links.filter((link) => !lead(link)).map(({ textContent }) => textContent) }
  })
  // Without this a menu that had no links at all would pass, as it has no empty ones either.
  expect(entries).toBeGreaterThan(10)
  expect(empty).toEqual([])
  for (const view of ['view-today', 'view-overview']) expect(await page.evaluate(deadEnds, view)).toEqual([])

  // Some of them open a dialog.
  await page.reload()
  await page.waitForFunction(() => window.__showView)
  await page.waitForLoadState('networkidle')
  for (const entry of await page.getByRole('menuitem', { includeHidden: true }).all()) {
    // Each entry needs the menu opened again, since choosing the one before has moved on to a form
    // or a dialog.
    await page.getByRole('button', { name: 'New', exact: true }).click()
    await entry.click()
    await page.locator('.view.active :is(form, .page-backbar):visible, dialog[open]').first().waitFor()
    await page.keyboard.press('Escape')
  }
})

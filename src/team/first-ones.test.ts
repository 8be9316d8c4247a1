/*
 * Empties one business of its people, hours and projects, then follows the buttons that the empty
 * lists offer: one to the form for inviting, one to the form for a new project.
 */
import { expect, test } from 'vitest'
import { idOf } from '../../backend/seed/world'
import { backendForTest } from '../../tests/backend'
import { openPage } from '../../tests/browser'

test('a business without people and projects finds the way to the first ones in their lists', async () => {
  const backend = await backendForTest()
  await backend.sql(`update private.profiles set employer = null where employer = $1`, [idOf('other')])
  await backend.sql(`delete from time_entries where employer = $1`, [idOf('other')])
  await backend.sql(`delete from private.jobs where employer = $1`, [idOf('other')])
  const page = await openPage(backend, 'dashboard.html#view-team-workers', { as: 'other' })
  await page.click('#workers-list [data-do=invite]')
  await page.locator('#add-worker-form').waitFor()
  await page.goto(`${backend.url}/app/dashboard.html#view-team-jobs`)
  // Going to an address that differs only in its fragment doesn't load the page again, so the
  // reload makes it start from the projects.
  await page.reload()
  await page.click('#jobs-list [data-do=new]')
  const form = page.locator('#job-form')
  await form.waitFor()
  // Clicked from within the page, which works even if the link is out of sight. Choosing the list
  // must close the open form.
  await page
    .locator('.side-menu a[data-view="view-team-jobs"]:not([data-newproject])')
    .evaluate((link: HTMLElement) => link.click())
  await form.waitFor({ state: 'hidden' })
  expect(await page.locator('#jobs-list').isVisible()).toBe(true)
})

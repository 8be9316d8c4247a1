/*
 * Follows a new owner through the setup guide in a real page: it appears without shifting the
 * layout, leads to the settings, and stays away after a reload once hidden.
 */
import { expect, test } from 'vitest'
import { otherFirm } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { backendForTest } from '../../../tests/backend'
import { openPage } from '../../../tests/browser'
import { whatMoved } from '../../../tests/moving'

test('a new owner is led to what is missing until they hide the steps', async () => {
  const backend = await backendForTest()
  // Without a business name the first step is open, so the guide has something to ask for.
  await backend.sql('update client_settings set business_name = null where client_id = $1', [otherFirm])
  const page = await openPage(backend, 'dashboard.html', { as: 'other' })
  const guide = page.locator('#sg-box')
  await guide.getByRole('heading', { name: 'Set up in the right order' }).waitFor()
  await page.waitForLoadState('networkidle')
  expect(await whatMoved(page)).toEqual([])
  await expectAccessible(page, '#sg-box')
  await guide.getByRole('button', { name: 'Open settings' }).first().click()
  expect(await page.getByLabel('Business name').isVisible()).toBe(true)
  await page.getByRole('link', { name: 'Overview', exact: true }).click()
  await guide.getByRole('button', { name: 'Hide' }).click()
  await page.reload()
  // Counting doesn't wait for anything, so the page must have been drawn before the guide's
  // absence means something.
  await page.locator('#command-center').waitFor()
  expect(await guide.count()).toBe(0)
})

/*
 * Follows one cancelled subscription through the survey: it comes back until it is answered,
 * stores the chosen reason, takes Escape as declining, and then stays away.
 */
import { expect, test } from 'vitest'
import { expectAccessible } from '../../../tests/accessibility'
import { backendForTest, idOf } from '../../../tests/backend'
import { openPage } from '../../../tests/browser'

test('who cancelled is asked why until there is an answer', async () => {
  const backend = await backendForTest()
  const reason = async () =>
    (await backend.sql('select churn_reason from subscriptions where user_id = $1', [idOf('other')]))[0]?.churn_reason
  await backend.sql(`insert into subscriptions (user_id, status) values ($1, 'canceled')`, [idOf('other')])
  const page = await openPage(backend, 'dashboard.html', { as: 'other' })
  const survey = page.getByRole('dialog', { name: 'Sorry to see you go' })
  await survey.waitFor()
  await expectAccessible(page, '#churn-survey')
  // A press in the corner falls beside the dialog and must not close it.
  await page.mouse.click(5, 5)
  expect(await survey.isVisible()).toBe(true)
  // Nothing has been answered yet, so a new visit asks again.
  await page.reload()
  await survey.getByLabel('Other', { exact: true }).check()
  await survey.getByLabel('Anything else?').fill(' Sold the mowers ')
  await survey.getByRole('button', { name: 'Send' }).click()
  await survey.waitFor({ state: 'detached' })
  // The dialog closes without waiting for the answer to be stored, so the database is polled. The
  // spaces around the text are gone.
  await expect.poll(reason).toBe('Other — Sold the mowers')

  // Without a stored reason the survey is due again.
  await backend.sql('update subscriptions set churn_reason = null where user_id = $1', [idOf('other')])
  await page.reload()
  await survey.waitFor()
  await page.keyboard.press('Escape')
  await survey.waitFor({ state: 'detached' })
  await expect.poll(reason).toBe('(declined to say)')
  await page.reload()
  // The count means something only once the page has finished loading.
  await page.locator('#content:not([hidden])').waitFor()
  expect(await survey.count()).toBe(0)
})

/*
 * Plays a business at the marketplace board in a browser, with a helper acting for the homeowner
 * through the same backend. Every test asks for a backend of its own, opens the dashboard at the
 * board's address and then works by links, buttons and the address itself. Records and people come
 * from the seed and are found by their names and titles, so a changed title there breaks a test
 * here. Waiting for a text is itself the check: if it doesn't appear, the wait runs out and the
 * test fails.
 */
import { expect, test } from 'vitest'
import { firm, idOf } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { backendForTest } from '../../../tests/backend'
import { loseNextAnswer, openPage, PHONE } from '../../../tests/browser'
import { homeowner } from '../../../tests/homeowners'

/**
 * A job's id. The second test also puts it where a connection's id belongs, to ask for a
 * connection that isn't there.
 */
const tap = idOf('post Kitchen tap drips day and night')

test('a plumber finds a job, is chosen for it and opens it in the books', async () => {
  const backend = await backendForTest()
  const page = await openPage(backend, 'dashboard.html#view-mkt-jobs', { as: 'owner', ...PHONE })
  const jobs = page.locator('#mkt-jobs')
  await jobs.getByRole('link', { name: 'Kitchen tap drips' }).click()
  await page.getByRole('button', { name: 'Show interest' }).click()
  // The comma has to become a point before the number is stored, since Number('400,50') is NaN.
  // The plus in the awaited “$400.50+” stands there because the upper estimate stays empty.
  await page.getByLabel('Rough estimate, from').fill('400,50')
  await page.locator('.dlg-ok').click()
  await jobs.getByText('your estimate $400.50+').waitFor()
  await expectAccessible(page, '#view-mkt-jobs')

  // The answer is the new connection's id, which the homeowner needs below to write in it.
  const met = await homeowner(backend, 'chooses', { p_job: tap, p_business: firm })
  await page.goBack()
  await page.locator('#mkt-conns').getByRole('link', { name: 'Carla Benedetti' }).click()
  await homeowner(backend, 'writes', { p_connection: met, p_body: 'The door is open.' })
  // The bell tells the page, which reads what was said.
  await page.locator('.thread', { hasText: 'The door is open.' }).waitFor()
  await expectAccessible(page, '#view-mkt-jobs')
  await page.getByRole('button', { name: 'Open as job' }).click()
  await page.getByRole('button', { name: 'Create job' }).click()
  await page.getByText('Opened as the job “Kitchen tap drips day and night”').waitFor()
  await page.getByRole('button', { name: 'Hired me' }).click()
  await page.getByText('You marked this: hired. Well done.').waitFor()
  // count() doesn't wait, so the line before must first see the page redrawn. Once hired, the
  // three outcome buttons are gone.
  expect(await page.getByRole('button', { name: 'Lost' }).count()).toBe(0)
})

test('a link, Back, a reload and the menu each lead where the address says', async () => {
  const page = await openPage(await backendForTest(), `dashboard.html#view-mkt-jobs/${tap}`, { as: 'owner' })
  const heading = page.locator('.posting h3')
  const menu = page.locator('.side-menu [data-view="view-mkt-jobs"]')
  await heading.getByText('Kitchen tap').waitFor()
  await menu.click()
  await page.getByRole('link', { name: 'Two toilets' }).click()
  await heading.getByText('Two toilets').waitFor()
  await page.reload()
  await heading.getByText('Two toilets').waitFor()
  await page.goBack()
  await page.getByRole('link', { name: 'Kitchen tap' }).waitFor()
  await page.getByRole('link', { name: 'Marcus Webb' }).click()
  await page.locator('.thread').waitFor()
  // isVisible() answers at once, so the thread is awaited first.
  expect(await page.locator('#mkt-jobs-panel').isVisible()).toBe(false)
  await page.evaluate((id) => (location.hash = `view-mkt-jobs/c/${id}`), tap)
  await page.getByText('That connection is not yours, or it no longer exists.').waitFor()
  await page.evaluate(() => (location.hash = 'view-mkt-jobs/nonsense'))
  await page.getByRole('link', { name: 'Kitchen tap' }).waitFor()
})

test('a message is kept until it has arrived, and arrives once', async () => {
  const backend = await backendForTest()
  const page = await openPage(backend, 'dashboard.html#view-mkt-jobs', { as: 'owner', expectedErrors: /ERR_FAILED/ })
  await page.getByRole('link', { name: 'Marcus Webb' }).click()
  const field = page.getByPlaceholder('Write a message…')
  await field.fill('We come at five')
  // The message reaches the backend but the page doesn't hear of it, so the text must stay in the
  // field for another try.
  await loseNextAnswer(page, '**/marketplace_send')
  await field.press('Enter')
  await page.getByText('the connection dropped').waitFor()
  expect(await field.inputValue()).toBe('We come at five')
  await field.press('Enter')
  const thread = page.locator('.thread')
  await thread.getByText('We come at five').waitFor()
  expect(await field.inputValue()).toBe('')
  // Enter was pressed twice, yet one row may exist: the second try has to be known as the same
  // message. A select without columns still returns one empty row for each match, which is enough
  // to count.
  expect(await backend.sql(`select from marketplace_messages where body = 'We come at five'`)).toHaveLength(1)

  // What is added while one is on its way is another message, and an answer shows beside the cursor.
  await page.route('**/marketplace_send', async (route) => {
    // Typed while the request is held back, so when “At ten” has arrived the field must keep “. Or
    // six” and lose only what was sent.
    await field.pressSequentially('. Or six')
    await route.continue()
  })
  await field.fill('At ten')
  await field.press('Enter')
  await thread.getByText('At ten').waitFor()
  expect(await field.inputValue()).toBe('. Or six')
  // Otherwise the next send would type the same words again.
  await page.unroute('**/marketplace_send')
  await field.press('Enter')
  await thread.getByText('. Or six').waitFor()
  const [met] = await backend.sql(`select connection_id as id from marketplace_messages where body = 'At ten'`)
  await homeowner(backend, 'writes', { p_connection: met!.id, p_body: 'Six is fine.' })
  await thread.getByText('Six is fine.').waitFor()
})

// The homeowner's own title stays as written, so the link is still found by its English words.
test('a French board names trades and kinds of work in French', async () => {
  const page = await openPage(await backendForTest(), 'dashboard.html#view-mkt-jobs', { as: 'owner', locale: 'fr-CA' })
  await page.locator('#mkt-jobs').getByText('Chauffage et climatisation · Fournaise').waitFor()
  await page.locator('#mkt-jobs').getByRole('link', { name: 'Kitchen tap' }).click()
  await page.getByText('Plomberie · Installation d’appareils').waitFor()
})

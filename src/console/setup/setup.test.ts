/*
 * Runs the first questions and the setup wizard in a real browser against a test backend, then
 * compares what was stored. One test follows a business abroad from the questions into the wizard,
 * one skips and postpones, one goes through all seven steps, and one can't save. Each starts from
 * a firm without settings and inserts just the row that its case needs. The steps within a test
 * build on each other, so their order matters.
 */
import type { Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { otherFirm } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { backendForTest, type TestBackend } from '../../../tests/backend'
import { type OpenOptions, openPage, PHONE } from '../../../tests/browser'

let backend: TestBackend

/** A business that has just been signed up. */
beforeEach(async () => {
  // With the settings row gone, stored() answers undefined until something is saved.
  backend = await backendForTest()
  await backend.sql('delete from invoice_payments where owner = $1', [otherFirm])
  await backend.sql('delete from invoices where owner = $1', [otherFirm])
  await backend.sql('delete from client_settings where client_id = $1', [otherFirm])
})

/**
 * The options come last, so a test can override even who is signed in.
 */
const openConsole = (options: OpenOptions = {}) => openPage(backend, 'dashboard.html', { as: 'other', ...options })
const questions = (page: Page) => page.locator('#onb-overlay')
const wizard = (page: Page) => page.locator('#biz-setup')
const next = (page: Page) => page.click('#bs-next')

async function stored(): Promise<Record<string, unknown> | undefined> {
  const [row] = await backend.sql('select * from client_settings where client_id = $1', [otherFirm])
  return row
}

test('the first questions fit the open console to a business abroad, and its setup follows', async () => {
  await backend.sql('update profiles set business = null where id = $1', [otherFirm])
  const page = await openConsole({ locale: 'fr-CA', ...PHONE })
  // The questions are in French as soon as its words have come.
  await page.fill('#onb-biz', 'Sorensen Abroad')
  await expectAccessible(page, '#onb-overlay')
  await page.click('[data-onb-pack=cleaning]')
  // The first click on the industry ends in a message and stores nothing. With a country and a
  // city given, the same click goes through.
  await page.locator('#onb-msg.err').waitFor()
  expect(await stored()).toBeUndefined()
  await questions(page).locator('#onb-country').selectOption('United Kingdom')
  expect(await page.innerText('#onb-msg')).toBe('')
  expect(await page.isVisible('#onb-prov')).toBe(false)
  await page.fill('#onb-city', 'Leeds')
  await page.click('[data-onb-pack=cleaning]')

  // The wizard opens at its first step, because a business name alone isn't enough to skip it; the
  // name just given is already filled in.
  await wizard(page).getByLabel("Nom de l'entreprise").waitFor()
  expect(await wizard(page).getByLabel("Nom de l'entreprise").inputValue()).toBe('Sorensen Abroad')
  expect(await stored()).toMatchObject({
    business_name: 'Sorensen Abroad',
    industry_pack: 'cleaning',
    country: 'United Kingdom',
    currency: 'GBP',
    city: 'Leeds',
  })
  // Nor does the overview ask for the name once more.
  await page.locator('#sg-box li:first-child.done').waitFor({ state: 'attached' })
  const shown = await page.evaluate(() => ({
    industry: window.WF.activePack!(),
    money: window.WF.money(1),
    warehouse: document.querySelector('[data-view="view-warehouse"]')!.closest('li')!.style.display,
  }))
  // The pound follows from the country, the decimal comma from the French page.
  expect(shown).toEqual({ industry: 'cleaning', money: '£1,00', warehouse: 'none' })
})

test('skipping the first questions chooses the usual industry; what could not be saved is said and asked again', async () => {
  // The country is stored already, so the questions must not ask for it.
  await backend.sql(`insert into client_settings (client_id, country, province) values ($1, 'Canada', 'AB')`, [
    otherFirm,
  ])
  const page = await openConsole({ expectedErrors: /503/ })
  await questions(page).waitFor()
  expect(await questions(page).getByLabel('Country').count()).toBe(0)
  // Every request for the settings now gets a 503, until unrouteAll lets them through again.
  await page.route('**/rest/v1/client_settings*', (route) => route.fulfill({ status: 503, json: { message: 'Busy' } }))
  await questions(page).getByText('Skip for now').click()
  await page.getByText('they could not be saved, so you will be asked again: Busy').waitFor()
  await page.unrouteAll()
  await page.reload()
  await questions(page).getByText('Skip for now').click()
  await questions(page).waitFor({ state: 'detached' })
  expect(await stored()).toMatchObject({ industry_pack: 'trade', province: 'AB', city: null })
  // Skipping keeps the wizard away for as long as this page is open, so it takes a reload to see
  // it.
  await page.reload()
  await wizard(page).getByText('Do this later').click()
  await wizard(page).waitFor({ state: 'detached' })
  const { data: state } = await backend.client('other').rpc('business_setup_state')
  expect(state).toMatchObject({ needs_setup: false })
  // Moves the postponement back by a day instead of waiting: today the setup isn't needed,
  // tomorrow it is again.
  await backend.sql(`update business_setups set bypassed_at = bypassed_at - interval '1 day'`)
  const { data: tomorrow } = await backend.client('other').rpc('business_setup_state')
  expect(tomorrow).toMatchObject({ needs_setup: true })
})

test('an owner sets up the business and changes the language on the way', async () => {
  // With an industry stored, the wizard comes without the first questions before it.
  await backend.sql(`insert into client_settings (client_id, industry_pack) values ($1, 'trade')`, [otherFirm])
  const page = await openConsole()
  const setup = wizard(page)
  // Blanks count as empty, since the check trims the value.
  await setup.getByLabel('Business name').fill('  ')
  await next(page)
  await setup.getByText('Add your business name, your name and a phone number.').waitFor()
  await setup.getByLabel('Business name').fill('Sorensen Plumbing')
  await setup.getByLabel('Phone').fill('403 555 0199')
  await next(page)
  await setup.getByLabel('Home base').fill('Red Deer')
  await setup.getByLabel('Towns and cities').fill('Blackfalds')
  await page.keyboard.press('Enter')
  // Typed without clicking the field again: adding Blackfalds must leave the focus where it was.
  await page.keyboard.type('surr')
  await setup.getByRole('option', { name: 'Surrey' }).click()
  await setup.getByLabel('Business type').selectOption('gc')
  await setup.getByLabel('Primary trade').selectOption('plumbing')
  await setup.getByLabel('Other trades').fill('heat')
  await setup.getByLabel('Heating and cooling').check()
  await page.click('#bs-lang')
  // Four steps are announced as long as jobs from homeowners aren't wanted; after "Yes" it is
  // seven. The change of language keeps the step.
  await setup.getByText('Étape 2 sur 4').waitFor()
  await setup.getByRole('button', { name: 'Retirer Surrey' }).click()
  // Typed without the accent, yet it has to find "Électricité".
  await setup.getByLabel('Autres métiers').fill('elec')
  await setup.locator('#bs-found').getByText('Électricité').waitFor()
  await expectAccessible(page, '#biz-setup')
  await next(page)
  await setup.getByLabel('Numéro de licence', { exact: true }).fill('L-1')
  const photo = Buffer.from('R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7', 'base64')
  await setup.locator('#bs-photo-licence').setInputFiles({ name: 'licence.gif', mimeType: 'image/gif', buffer: photo })
  await setup.getByText('Photo jointe').waitFor()
  // Back to English, in which the remaining labels are looked up.
  await page.click('#bs-lang')
  await next(page)
  await setup.getByRole('button', { name: 'Yes, send me' }).click()
  await setup.getByText('Step 5 of 7').waitFor()
  await next(page)
  await setup.getByText('Tick at least one type of work').waitFor()
  await setup.getByLabel('Leak repair').check()
  await setup.getByLabel('Boiler').check()
  // Boiler was ticked under Heating and goes with it, which leaves Leak repair: hence "1 type of
  // work" in the summary below.
  await setup.getByRole('button', { name: 'Remove: Heating' }).click()
  await expectAccessible(page, '#biz-setup')
  await next(page)
  // Nobody typed this city here; it is proposed from the answers given before.
  await setup.getByText('Blackfalds').waitFor()
  await next(page)
  await setup.getByText('1 type of work · 1 service area').waitFor()
  expect(await setup.getByLabel('I accept').isDisabled()).toBe(true)
  await setup.getByRole('button', { name: 'Wrenfold Marketplace terms' }).click()
  await setup.getByLabel('I accept').check()
  await expectAccessible(page, '#biz-setup')
  await next(page)
  // Saving reloads the page, so the greeting shows the stored name.
  await page.locator('#greeting-sub', { hasText: 'Sorensen Plumbing' }).waitFor()

  expect(await stored()).toMatchObject({
    ...{ business_name: 'Sorensen Plumbing', city: 'Red Deer', trade_mode: 'gc', service_areas: ['Blackfalds'] },
    ...{ marketplace_trades: ['plumbing'], marketplace_cities: ['Blackfalds'] },
  })
  const [licence] = await backend.sql(
    'select number, left(photo, 15) as photo from business_credentials where client_id = $1',
    [otherFirm],
  )
  // A GIF went in, but attach turns each photo into a JPEG first. The 15 characters that are read
  // are exactly "data:image/jpeg".
  expect(licence).toEqual({ number: 'L-1', photo: 'data:image/jpeg' })
})

test('an owner whose setup can’t be saved goes to work all the same', async () => {
  await backend.sql(
    `insert into client_settings (client_id, industry_pack, business_name, contact_phone) values ($1, 'trade', 'Sorensen', '403')`,
    [otherFirm],
  )
  const page = await openConsole({ expectedErrors: /503/ })
  const setup = wizard(page)
  const credentials: string[] = []
  page.on('request', (request) => request.url().includes('credential') && credentials.push(request.url()))
  // Only the saving fails. The bypass has to get through, or the owner could not leave.
  await page.route('**/save_business_setup', (route) =>
    route.fulfill({ status: 503, json: { message: 'The disk is full.' } }),
  )
  // Who they are is known from the sign-up.
  await setup.getByLabel('Home base').fill('Red Deer')
  await setup.getByLabel('Primary trade').selectOption('plumbing')
  await next(page)
  await setup.getByLabel('WCB number', { exact: true }).fill('not meant')
  // Skipping leaves out takeEntered, so the number typed above doesn't become an answer.
  await page.click('#bs-skip')
  await setup.getByText('No thanks').click()
  await setup.getByText("That didn't save. The disk is full.").waitFor()
  // One failure offers just another try; the way out appears with the second.
  expect(await page.locator('#bs-out').count()).toBe(0)
  await setup.getByText('No thanks').click()
  await page.click('#bs-out')
  await setup.waitFor({ state: 'detached' })
  // Credentials are sent after the answers are stored, so a failed save must not send any.
  expect(credentials).toEqual([])
  // The note is the latest failure, and the setup doesn't count as finished.
  expect(await backend.sql('select bypass_note, finished_at from business_setups')).toEqual([
    { bypass_note: 'The disk is full.', finished_at: null },
  ])
})

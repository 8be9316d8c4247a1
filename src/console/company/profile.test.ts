/*
 * Drives the company profile form in a browser against a real backend and compares what the page
 * shows with the stored row. The tests share one backend and one business, so what one of them
 * saves is what the next one finds. They cover saving, the taxes and currency of a country,
 * changes made by others meanwhile, and settings that can't be read.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { type OpenOptions, openPage, PHONE } from '../../../tests/browser'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

async function openProfile(options: OpenOptions = {}): Promise<Page> {
  const page = await openPage(backend, 'dashboard.html#view-settings', { as: 'owner', ...options })
  // The fields are enabled once the settings have been read. At this point the profile is not
  // opened yet, so the wait is for a fieldset that is attached, not for a visible one.
  await page.locator('#cset-form fieldset:enabled').waitFor({ state: 'attached' })
  await page.getByRole('button', { name: 'Company profile' }).click()
  return page
}

const save = (page: Page) => page.getByRole('button', { name: 'Save company profile' })

/**
 * Reads the row straight from the database, past whatever the page believes. Rates come back as
 * text, so 100 is '100' here.
 */
async function stored(): Promise<Record<string, string | null>> {
  const [row] = await backend.sql(
    'select business_name, city, country, gst_rate, pst_rate, currency, industry_pack, mileage_rate from client_settings where client_id = $1',
    [firm],
  )
  return row!
}

test('a profile is saved beside all other settings, and the page knows it at once', async () => {
  const page = await openProfile()
  expect(await page.getByLabel('Business name').inputValue()).toBe('Bow & Elbow Plumbing and Heating')
  await page.getByLabel('Business name').fill(' Bow & Elbow ')
  // Above the limit on purpose: 100 is what must be stored and shown.
  await page.getByLabel('GST / HST (%)').fill('150')
  // Left empty, the rate is stored as null, which differs from a 0 that somebody typed.
  await page.getByLabel('PST / QST (%)').fill('')
  // Changed after the form was filled. The save must leave this city alone, although the form
  // still holds the former one.
  await backend.sql(`update client_settings set city = 'Canmore' where client_id = $1`, [firm])
  await page.route('**/client_settings*', async (route) => {
    // Types into another field while the save is under way. The 0.5 must still stand there
    // afterwards, so the form may not simply be refilled from the answer.
    if (route.request().method() === 'POST') await page.getByLabel('Mileage rate').fill('0.5')
    await route.continue()
  })
  await save(page).click()
  await page.getByText('Saved ✓').waitFor()
  // The side menu takes on the new name without a reload.
  expect(await page.locator('.switcher option:checked').textContent()).toBe('Bow & Elbow')
  expect(await page.getByLabel('GST / HST (%)').inputValue()).toBe('100')
  expect(await page.getByLabel('Mileage rate').inputValue()).toBe('0.5')
  const saved = {
    business_name: 'Bow & Elbow',
    gst_rate: 100,
    pst_rate: null,
    currency: 'CAD',
    industry_pack: 'trade',
  }
  // The page's own copy holds the rate as a number and the database gives text, so this one value
  // is replaced for the comparison.
  expect(await stored()).toMatchObject({ ...saved, city: 'Canmore', gst_rate: '100' })
  // The page's copy must be the whole row, including a column that the form doesn't have.
  expect(await page.evaluate((id) => window.__clientSettings![id], firm)).toMatchObject({
    ...saved,
    expense_categories: null,
  })
})

test('taxes and provinces follow the country', async () => {
  const page = await openProfile({ ...PHONE, colorScheme: 'dark' })
  const country = page.locator('#cset-country')
  const provinces = () => page.locator('#cset-regions option').count()
  expect(await provinces()).toBe(13)
  await page.fill('#cset-province', 'B.C.')
  // "B.C." is understood as BC, so its second tax of 7 is offered as the hint.
  expect(await page.getByLabel('PST / QST (%)').getAttribute('placeholder')).toBe('7')
  await country.fill('United States')
  expect(await page.getByLabel('City / county tax (%)').isVisible()).toBe(true)
  await country.fill('United Kingdom')
  expect(await provinces()).toBe(4)
  expect(await page.getByLabel('VAT (%)').isVisible()).toBe(true)
  // A country with one rate has no field for a second, and 0 is stored for it below.
  expect(await page.locator('#cset-tax2').isVisible()).toBe(false)
  await page.getByText('One rate for this country.').waitFor()
  await expectAccessible(page, '#view-settings')
  await page.getByLabel('VAT (%)').fill('20')
  await save(page).click()
  await page.getByText('Saved ✓ Amounts are in GBP from now on').waitFor()
  expect(await stored()).toMatchObject({ country: 'United Kingdom', gst_rate: '20', pst_rate: '0', currency: 'GBP' })
  // Amounts already on the page change over to pounds without a reload.
  await expect.poll(() => page.locator('#balance').textContent()).toMatch(/^£/)
  // A slip of the pen moves nobody.
  await country.fill('Untied Kingdom')
  await save(page).click()
  // The country is stored as it was typed, but an unknown one brings no new currency, so GBP
  // stays.
  await expect.poll(stored).toMatchObject({ country: 'Untied Kingdom', currency: 'GBP' })
})

test('a second tax that nobody has set is charged again after a slip of the pen and after a move back', async () => {
  const page = await openProfile()
  // Saves a country and gives back the second rate stored with it. The poll keeps the rate from
  // being read before the save has landed.
  const move = async (country: string) => {
    await page.fill('#cset-country', country)
    await save(page).click()
    await expect.poll(async () => (await stored()).country).toBe(country)
    return (await stored()).pst_rate
  }
  // Starts from Canada, whatever country the test before has left behind.
  await move('Canada')
  await page.fill('#cset-province', 'Quebec')
  await page.fill('#cset-tax2', '')
  // The moves run one after another, each from where the last one ended. The misspelt country
  // keeps null, France stores 0 because it has one rate, and the return to Canada must not take
  // that 0 for somebody's choice.
  expect([await move('Cananda'), await move('Canada'), await move('France'), await move('Canada')]).toEqual([
    null,
    null,
    '0',
    null,
  ])
  // A rate that somebody has set outlives the slip.
  await page.fill('#cset-tax2', '0')
  expect([await move('Cananda'), await move('Canada')]).toEqual(['0', '0'])
})

test('a phone number leaves the currency of the country that a colleague has moved the business to meanwhile', async () => {
  await backend.sql(`update client_settings set country = 'Canada', currency = 'CAD' where client_id = $1`, [firm])
  // This page is to hear of changes that others make while it is open.
  const page = await openProfile({ hearsNews: true })
  // Typed before the colleague's move, so the form has an unsaved change when the news comes in.
  await page.fill('#cset-phone', '403 555 0199')
  await backend.sql(`update client_settings set country = 'Ireland', currency = 'EUR' where client_id = $1`, [firm])
  // Without this wait the save could go out before the page knows of Ireland, and the test would
  // not cover the case it is about.
  await page.waitForFunction((id) => window.__clientSettings![id]!.country === 'Ireland', firm)
  await save(page).click()
  await page.getByText('Saved ✓').waitFor()
  expect(await stored()).toMatchObject({ country: 'Ireland', currency: 'EUR' })
})

test('settings that could not be read can’t be overwritten', async () => {
  // Starts on another page, so that the failing answer is set up before the dashboard reads its
  // settings.
  const page = await openPage(backend, 'quote.html', { as: 'owner', expectedErrors: /503/ })
  await page.route('**/rest/v1/client_settings*', (route) => route.fulfill({ status: 503, json: { message: 'Busy' } }))
  await page.goto(`${backend.url}/app/dashboard.html#view-settings`)
  await page.getByText("Your settings could not be loaded, so they can't be changed now.").waitFor()
  // Locked fields are the point: saving a form that was never filled would put blanks over the
  // stored values.
  expect(await page.locator('.sset:not(#s-homeowner) fieldset:enabled').count()).toBe(0)
  await page.getByRole('button', { name: 'Company profile' }).click()
  await page.getByText('Your company profile could not be loaded').waitFor()
  expect(await save(page).isDisabled()).toBe(true)
})

test('logged out in another tab, the profile can’t be emptied', async () => {
  const page = await openProfile({ expectedErrors: /401/ })
  // The whole row is kept, so the comparison at the end notices a change in any column.
  const before = await backend.sql('select * from client_settings where client_id = $1', [firm])
  // A page in the same context shares the login, so logging out there reaches the first page as
  // well.
  const other = await page.context().newPage()
  await other.goto(page.url())
  await other.evaluate(() => window.WF.supa.auth.signOut({ scope: 'local' }))
  await page.getByRole('dialog', { name: 'You have been logged out' }).getByText('Stay on this page').click()
  // Reads the settings again without a login. The fields must keep what they held and not be
  // refilled with nothing.
  await page.evaluate((id) => (window.WF as any).initClientSettings({ id }), firm)
  await page.getByText('Your company profile could not be loaded').waitFor()
  await page.locator('#cset-form .btn').click()
  // Pressing save now leads to this message, and the last line checks that nothing was written.
  await page.getByText('You have been logged out. Log in again').waitFor()
  expect(await page.locator('#cset-form [name=business_name]').inputValue()).toBe(before[0]!.business_name)
  expect(await backend.sql('select * from client_settings where client_id = $1', [firm])).toEqual(before)
})

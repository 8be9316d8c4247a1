/*
 * Drives the pay rates view in a browser and compares what the page shows with the rows in the
 * database. The tests follow a saved card into an invitation, let a save meet what others have
 * filed meanwhile, and check that the form is locked when rates are unreadable or not the person's
 * to set. SQL run in the middle of a test plays the colleague at another desk: the page still
 * holds the older values when it acts next.
 */
import { expect, test } from 'vitest'
import { firm } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { backendForTest } from '../../../tests/backend'
import { openPage, PHONE } from '../../../tests/browser'

test('a saved rate card is what the next invitation begins with', async () => {
  const backend = await backendForTest()
  const page = await openPage(backend, 'dashboard.html#view-team-rates', { as: 'owner', ...PHONE })
  // `drawRates` fills the fields before it draws the summary, so once this row is there nothing
  // typed below is overwritten by the first fill.
  await page.locator('#rates-summary td', { hasText: 'Gasfitter' }).waitFor()
  await expectAccessible(page, '#view-team-rates')
  // Choosing a trade refills the fields, so it has to come before the suggestions and the typing.
  await page.selectOption('#rates-trade', 'Roofer')
  await page.click('text=Use suggested rates')
  await page.fill('#rate-Journeyman', '33.5')
  await page.fill('#rate-Senior', '')
  await page.click('text=Save pay rates')
  await page.getByText('Pay rates saved for Roofer ✓').waitFor()
  const stored = async () => {
    const rows = await backend.sql(`select level, rate from rate_cards where employer = $1 and trade = 'Roofer'`, [
      firm,
    ])
    return Object.fromEntries(rows.map(({ level, rate }) => [level, Number(rate)]))
  }
  // 22, 46 and 54 are the suggestions as they came, 33.5 was typed over one, and the emptied
  // Senior is stored as 0 rather than left out.
  const card = { Apprentice: 22, Journeyman: 33.5, Senior: 0, Foreman: 46, Master: 54 }
  expect(await stored()).toEqual(card)

  // Somebody else in the office has raised the apprentices meanwhile.
  await backend.sql(`update rate_cards set rate = 25 where trade = 'Roofer' and level = 'Apprentice'`)
  // The page still shows 22 for apprentices. Only the foremen differ from the card it was filled
  // with, so only their 48 is written and the 25 stays.
  await page.fill('#rate-Foreman', '48')
  await page.click('text=Save pay rates')
  // The message would read the same as after the first save. The new figure in the table belongs
  // to this one alone.
  await page.locator('#rates-summary tr', { hasText: 'Roofer' }).getByText('$48.00').waitFor()
  expect(await stored()).toEqual({ ...card, Apprentice: 25, Foreman: 48 })
  // Nothing differs this time, and a save without changes has to end in the same message.
  await page.click('text=Save pay rates')
  await page.getByText('Pay rates saved for Roofer ✓').waitFor()

  await page.evaluate(() => window.__showView?.('view-team-workers'))
  await page.click('text=+ Invite worker')
  await page.selectOption('#worker-trade', 'Roofer')
  await page.selectOption('#worker-level', 'Journeyman')
  expect(await page.inputValue('#worker-rate')).toBe('33.5')
  await page.fill('#worker-email', 'rita@example.com')
  // The field was filled with 33.5 before this change, so the first attempt carries an outdated
  // rate and must store nothing. The second goes through with the 36 that the message named.
  await backend.sql(`update rate_cards set rate = 36 where trade = 'Roofer' and level = 'Journeyman'`)
  const invited = () => backend.sql(`select pay_rate from worker_invites where email = 'rita@example.com'`)
  const invite = () => page.locator('#worker-email').press('Enter')
  await invite()
  await page.getByText('Your rate card has changed meanwhile: it says $36.00 now.').waitFor()
  expect(await invited()).toEqual([])
  await invite()
  await page.getByText('Invited ✓').waitFor()
  expect(await invited()).toEqual([{ pay_rate: '36' }])

  // Nobody knows yet what the next one reads, and the business was set up in French.
  await backend.sql(
    `insert into business_setups (client_id, lang) values ($1, 'fr') on conflict (client_id) do update set lang = 'fr'`,
    [firm],
  )
  await page.fill('#worker-email', 'remi@example.com')
  await invite()
  const text = page.locator('a[href^="sms:"][href*="remi"]')
  // The text is percent-encoded inside the link, so it is decoded before its wording is compared.
  expect(decodeURIComponent((await text.getAttribute('href'))!)).toContain('Connectez-vous avec remi@example.com ici')
})

test('levels that a colleague has filed meanwhile stay, and an emptied form takes off nobody’s rates', async () => {
  const backend = await backendForTest()
  const page = await openPage(backend, 'dashboard.html#view-team-rates', { as: 'owner' })
  await page.locator('#rates-summary td', { hasText: 'Gasfitter' }).waitFor()
  const card = async () => {
    const rows = await backend.sql(`select level, rate from rate_cards where employer = $1 and trade = 'Roofer'`, [
      firm,
    ])
    return Object.fromEntries(rows.map(({ level, rate }) => [level, Number(rate)]))
  }
  await page.selectOption('#rates-trade', 'Roofer')
  await page.fill('#rate-Journeyman', '33')
  // Filed after the form was shown: the page knows no Senior rate for this trade and its field is
  // empty.
  await backend.sql(`insert into rate_cards (employer, trade, level, rate) values ($1, 'Roofer', 'Senior', 41)`, [firm])
  const save = async () => {
    await page.click('text=Save pay rates')
    await page.getByText('Pay rates saved for Roofer ✓').waitFor()
  }
  await save()
  // 33 was typed and 41 is the colleague's. The other three were empty on the page and filed by
  // nobody, so they are stored as 0.
  const both = { Apprentice: 0, Journeyman: 33, Senior: 41, Foreman: 0, Master: 0 }
  expect(await card()).toEqual(both)
  expect(await page.inputValue('#rate-Senior')).toBe('41')
  await save()
  expect(await card()).toEqual(both)
  // The page has shown the 41 since the first save, so emptying the field now does take the rate
  // off.
  await page.fill('#rate-Senior', '')
  await save()
  expect(await card(), 'taken off here').toEqual({ ...both, Senior: 0 })

  await page.locator('#rates-form').evaluate((form: HTMLFormElement) => form.reset())
  // A reset puts the select back to its default option as well, so the trade is read from the page
  // instead of assumed.
  const first = await page.inputValue('#rates-trade')
  await backend.sql(`insert into rate_cards (employer, trade, level, rate) values ($1, $2, 'Master', 77)`, [
    firm,
    first,
  ])
  // The reset has cleared `filledFor`, which is why this reload fills the fields again and brings
  // in the 77.
  await page.evaluate(() => window.__reloadTeam?.())
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#rate-Master')?.value === '77')
})

test('rates that could not be read, or aren’t the person’s to set, are never saved over', async () => {
  const backend = await backendForTest()
  const page = await openPage(backend, 'dashboard.html#view-overview', { as: 'owner', expectedErrors: /status of 500/ })
  // `readRates` answers a failed request with null instead of throwing, so the rest of the team
  // still loads and only the rates are reported as unreadable.
  await page.route('**/rest/v1/rate_cards*', (route) => route.fulfill({ status: 500, body: '{}' }))
  await page.locator('#content:not([hidden])').waitFor()
  await page.evaluate(() => window.__showView?.('view-team-rates'))
  await page.locator('#rates-summary', { hasText: 'Your pay rates could not be loaded.' }).waitFor()
  const save = page.getByRole('button', { name: 'Save pay rates' })
  expect(await save.isDisabled()).toBe(true)

  await page.unroute('**/rest/v1/rate_cards*')
  await page.evaluate(() => window.__reloadTeam?.())
  await page.locator('#rates-summary td', { hasText: 'Gasfitter' }).waitFor()
  expect(await save.isDisabled()).toBe(false)
  // The rates stay readable here, so it is the missing right alone that locks the form again.
  await page.evaluate(() => {
    window.__canApprovePayroll = false
    return window.__reloadTeam?.()
  })
  await page.getByText('Only the firm owner or a manager can change pay rates.').waitFor()
  expect(await save.isDisabled()).toBe(true)
})

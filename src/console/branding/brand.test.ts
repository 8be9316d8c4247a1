/*
 * Loads the dashboard of a business with its own brand while the platform's settings are held
 * back, then lets them through and checks that the business's name, colours, currency and trade
 * still stand.
 */
import { expect, test } from 'vitest'
import { backendForTest, idOf } from '../../../tests/backend'
import { openPage } from '../../../tests/browser'
import type {} from '../packs'
import type {} from './brand'

test('a business shows its own brand, whenever the platform’s arrives', async () => {
  const backend = await backendForTest()
  await backend.sql(`update app_settings set business_name = 'Platform', primary_color = 'red'`)
  await backend.sql(
    `update client_settings set brand_name = 'Sorensen', brand_color = '#123456', currency = 'EUR', trade_mode = 'single',
     primary_trade = 'Gardener' where client_id = $1`,
    [idOf('other')],
  )
  // Another page is opened first, so that the hold on the settings is in place before the
  // dashboard asks for them.
  const page = await openPage(backend, 'quote.html', { as: 'other' })
  let arrive = () => {}
  const arrived = new Promise<void>((resolve) => (arrive = resolve))
  // The request waits until arrive() is called.
  await page.route('**/rest/v1/app_settings*', (route) => arrived.then(() => route.continue()))
  await page.goto(`${backend.url}/app/dashboard.html`)
  await page.locator('#content:not([hidden])').waitFor()
  const name = page.locator('.sidebar .bz-name')
  expect(await name.textContent()).toBe('Sorensen')
  arrive()
  // Shows that the platform's row has really arrived; without this wait the checks below could
  // pass too early.
  await expect.poll(() => page.evaluate(() => window.__settings?.business_name)).toBe('Platform')
  const state = () =>
    page.evaluate(() => {
      const { style } = document.documentElement
      const [teal, accent] = ['--teal', '--accent'].map((token) => style.getPropertyValue(token))
      return { teal, accent, money: window.WF.money(2), mode: window.__tradeMode, trade: window.__primaryTrade }
    })
  const worn = { teal: '#123456', accent: '#123456', money: '€2.00', mode: 'single', trade: 'Gardener' }
  await expect.poll(state).toEqual(worn)
  expect(await name.textContent()).toBe('Sorensen')

  // Neither currency nor trade is given, so both must stay, and a colour that is none must leave
  // #123456 in place.
  await page.evaluate(() => window.WF._applyTenantBrand!({ brand_name: 'Bill’s', brand_color: 'no colour' }))
  expect([await name.textContent(), await state()]).toEqual(['Bill’s', worn])
})

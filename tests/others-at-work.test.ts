/*
 * Keeps three pages of one firm open, an office list, an owner's half-filled invoice and a crew
 * phone, while SQL changes rows without going through any of them. Each page has to pick up its
 * change unprompted. The office page then misses one change while disconnected and another while
 * its token is bad, and has to catch up on both before a new staff role makes it load anew. The
 * rates 7, 8 and 9 differ, so each wait can be met only by its own change.
 */
import { expect, test } from 'vitest'
import { firm } from '../backend/seed/world'
import { backendForTest, idOf, PASSWORD } from './backend'
import { goTo, openPage, PHONE } from './browser'

test('pages that are open show what others have changed, and load anew for whoever gets other rights', async () => {
  const backend = await backendForTest()
  const office = await openPage(backend, 'dashboard.html', { as: 'office', hearsNews: true })
  await goTo(office, 'Customers')
  const owner = await openPage(backend, 'dashboard.html#view-invoices', { as: 'owner', hearsNews: true })
  await owner.getByText('+ New invoice').click()
  await owner.locator('#ib-customer').fill('Aaron Aldridge')
  const crew = await openPage(backend, 'worker.html', { ...PHONE, as: 'crew', hearsNews: true })
  await crew.locator('#job-select').waitFor({ state: 'attached' })
  // The list must have loaded before the rows change, or the new customer could come with the
  // first load and prove nothing.
  await office.locator('.view.active').getByText('Dana Whitford').first().waitFor()

  await backend.sql(`insert into customers (owner, name) values ($1, 'Aaron Aldridge')`, [firm])
  await backend.sql(`insert into jobs (employer, name, status) values ($1, 'Aldridge kitchen', 'Active')`, [firm])
  await backend.sql(`update client_settings set gst_rate = 7 where client_id = $1`, [firm])
  await office.locator('.view.active').getByText('Aaron Aldridge').waitFor({ timeout: 15_000 })
  await expect
    .poll(() => office.evaluate((business) => window.__clientSettings?.[business]?.gst_rate, firm), { timeout: 15_000 })
    .toBe(7)
  await expect.poll(() => owner.locator('#ib-gst-rate').inputValue(), { timeout: 15_000 }).toBe('7')
  await crew.locator('#job-select', { hasText: 'Aldridge kitchen' }).waitFor({ state: 'attached', timeout: 40_000 })

  // What happens while the line is down, or a token has run out, is told to nobody.
  const rate = () => office.evaluate((business) => window.__clientSettings?.[business]?.gst_rate, firm)
  await office.evaluate(() => window.WF.supa.realtime.disconnect())
  await backend.sql(`update client_settings set gst_rate = 8 where client_id = $1`, [firm])
  await office.evaluate(() => window.WF.supa.realtime.connect())
  await expect.poll(rate, { timeout: 25_000 }).toBe(8)
  const signIn = { email: 'office@demo.test', password: PASSWORD }
  await office.evaluate(async (who) => {
    // Refreshing the session below needs a real refresh token, which a sign-in gives; sessionFor
    // puts only 'none' there.
    await window.WF.supa.auth.signInWithPassword(who)
    await window.WF.supa.realtime.setAuth('expired.by.now')
  }, signIn)
  await backend.sql(`update client_settings set gst_rate = 9 where client_id = $1`, [firm])
  // Of one second two tokens are alike.
  await office.waitForTimeout(1100)
  await office.evaluate(async () => void (await window.WF.supa.auth.refreshSession()))
  await expect.poll(rate, { timeout: 25_000 }).toBe(9)

  // A property set on window is gone once the page loads anew, so its absence shows the reload.
  await office.evaluate(() => Object.assign(window, { isOld: true }))
  await backend.sql(`update private.profiles set staff_role = 'staff' where id = $1`, [idOf('office')])
  await office.waitForFunction(() => !('isOld' in window))
  await office.locator('#content').waitFor()
})

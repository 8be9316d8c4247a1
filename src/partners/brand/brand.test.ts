/*
 * Tests a partner's brand and their way to becoming an agent. The first two tests run real pages
 * against a test backend and read or change its tables directly to set up a state or check a
 * result. The last one calls `stateOf` alone with made-up standings, which covers its texts
 * without a browser.
 */
import { expect, test } from 'vitest'
import { firm } from '../../../backend/seed/world'
import { backendForTest, idOf } from '../../../tests/backend'
import { loseAnswer, openPage } from '../../../tests/browser'
import { stateOf } from './promotion'

test('a partner’s brand shows at the businesses they brought until those have their own', async () => {
  const backend = await backendForTest()
  // The business is tied to the partner's code and loses its own name and logo, because a brand of
  // its own would hide the partner's.
  await backend.sql(
    `update client_settings set referred_by_code = 'RHYSD', brand_name = null, brand_logo_url = null where client_id = $1`,
    [firm],
  )
  const page = await openPage(backend, 'affiliate-settings.html', {
    as: 'affiliate',
    expectedErrors: /status of 400|pictures\.example/,
  })
  const save = page.getByRole('button', { name: 'Save brand' })
  await page.getByLabel('Brand name').fill('Delaney Office')
  // The address is refused with a message that names the rule. The same form is then corrected and
  // saved, so a refusal must leave it usable.
  await page.getByLabel('Logo URL').fill('javascript:alert(1)')
  await save.click()
  await page.getByText('The address of the logo has to begin with https://.').waitFor()
  await page.getByLabel('Logo URL').fill('https://pictures.example/logo.png')
  await save.click()
  // The brand is saved although the picture can't be loaded from this address, so the message
  // reports success and the missing logo together.
  await page.getByText('Saved ✓ — live for every client you refer. Only the logo doesn’t show').waitFor()

  const theirs = await openPage(backend, 'dashboard.html', { as: 'owner', expectedErrors: /pictures\.example/ })
  await theirs.locator('.bz-name:visible', { hasText: 'Delaney Office' }).waitFor()
  await theirs.locator('.mark:visible').first().waitFor()
  await backend.sql(
    `update client_settings set brand_logo_url = 'https://holt.example/logo.png' where client_id = $1`,
    [firm],
  )
  // A logo alone counts as a brand of their own: the name is still null here, yet the partner's
  // brand is no longer given out.
  expect((await backend.client('owner').rpc('referrer_brand', { p_user: firm })).data).toBeNull()
})

test('a partner at the top rate asks once to become an agent', async () => {
  const backend = await backendForTest()
  const page = await openPage(backend, 'affiliate.html', { as: 'affiliate', expectedErrors: /ERR_FAILED/ })
  // The request arrives but its answer is lost. The page then has to read the standing again and
  // show it as pending instead of reporting a failure, and the table must hold exactly one
  // request.
  await page.route('**/rpc/request_agent_promotion', loseAnswer)
  await page.getByRole('button', { name: 'Apply to become an agent' }).click()
  await page.getByText('pending Wrenfold approval').waitFor()
  const requests = await backend.sql('select affiliate_id, status from agent_promotion_requests')
  expect(requests).toEqual([{ affiliate_id: idOf('affiliate'), status: 'pending' }])
  const ask = async () => (await backend.client('affiliate').rpc('request_agent_promotion')).error?.message
  expect(await ask()).toMatch(/waiting for an answer/)
  // With the request rejected, the waiting one no longer stands in the way. Without subscription
  // events the partner falls below the top rate, so the refusal now names the 40%.
  await backend.sql(`update agent_promotion_requests set status = 'rejected'`)
  await backend.sql(`delete from subscription_events`)
  expect(await ask()).toMatch(/40% commission rate/)
})

/**
 * The starting point for the cases below, each of which overrides only what it needs.
 */
const standing = { is_affiliate: true, is_affiliate_agent: false, pending: false, eligible: false }

// The third case leaves out rate and clients, which shows the fallbacks of 10% and “keep it up”.
// The last one is both pending and an agent, and being an agent wins.
test.each([
  [{ rate_pct: 20, clients_needed: 1 }, '20% right now — land 1 more active client across your network to reach 40%'],
  [{ rate_pct: 30, clients_needed: 4 }, '30% right now — land 4 more active clients across'],
  [{}, '10% right now — keep it up to reach 40%.'],
  [{ pending: true, eligible: true }, 'pending Wrenfold approval'],
  [{ pending: true, is_affiliate_agent: true }, "You're an affiliate-agent"],
])('with %o the way to becoming an agent says: %s', (changes, text) => {
  // Tags are removed first because the figures stand in bold: `<b>20%</b> right now` becomes “20%
  // right now”.
  expect(String(stateOf({ ...standing, ...changes })).replace(/<[^>]+>/g, '')).toContain(text)
})

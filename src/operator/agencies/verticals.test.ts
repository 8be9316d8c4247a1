/*
 * Tests requests for another industry from the asking to the decision, against a real backend and,
 * in the first test, the operator's page in a browser. Both tests share one backend and run in
 * order: the second expects an exact list of waiting requests, which holds because the first has
 * decided all of its own.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm, otherFirm } from '../../../backend/seed/world'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { openPage } from '../../../tests/browser'

let backend: TestBackend
// Vitest takes a function returned from beforeAll for a clean-up, so void drops the value of the
// assignment.
beforeAll(async () => void (backend = await startBackend()))
// The ?. covers a backend that never started.
afterAll(() => backend?.close())

const packOf = async (business: string) =>
  (await backend.sql(`select industry_pack from client_settings where client_id = $1`, [business]))[0]!.industry_pack
const waiting = () =>
  backend.sql(`select client_id, to_pack from vertical_change_requests where status = 'pending' order by created_at`)

test('a business that asks for another industry has it once the owner of the platform agrees', async () => {
  // Emptied first, so that the page has to show (unset) as the old industry.
  await backend.sql(`update client_settings set industry_pack = null where client_id = $1`, [firm])
  const ask = (p_pack: string) => backend.client('owner').rpc('request_vertical_change', { p_client: firm, p_pack })
  await ask('cleaning')
  // The second wish of the same business takes the place of the first: the badge below shows 2,
  // one for this firm and one for Sorensen.
  await ask('space_travel')
  const page = await openPage(backend, 'boss.html#view-agencies', { as: 'boss' })
  const request = (name: string) => page.locator('#vreq-list tr', { hasText: name })
  await request('Bow & Elbow').getByText('(unset) → space_travel').waitFor()
  await page.locator('#badge-vreq', { hasText: '2' }).waitFor()
  await request('Sorensen').getByText('Reject').click()
  // Cancelling has to leave the request in place, or the Approve that follows would find no row.
  await page.click('.dlg-cancel')
  await request('Sorensen').getByText('Approve').click()
  // Waits for the row to go before the database is asked, as the decision is still under way after
  // the click.
  await request('Sorensen').waitFor({ state: 'detached' })
  expect(await packOf(otherFirm)).toBe('gc')
  await request('Bow & Elbow').getByText('Reject').click()
  await page.click('.dlg-ok')
  await page.getByText('No pending vertical-change requests.').waitFor()
  // A rejected wish leaves the setting as it was, here null.
  expect(await packOf(firm)).toBeNull()
})

test('an older wish never undoes what a business has chosen since', async () => {
  const owner = backend.client('owner')
  await owner.rpc('request_vertical_change', { p_client: firm, p_pack: 'gc' })
  expect(await waiting()).toEqual([{ client_id: firm, to_pack: 'gc' }])
  await owner.from('client_settings').update({ industry_pack: 'security' }).eq('client_id', firm)
  // Choosing an industry directly clears the waiting wish, even though it was for another one.
  expect(await waiting()).toEqual([])
  // Nor when it looked at the others and chose the one that it had.
  await owner.rpc('request_vertical_change', { p_client: firm, p_pack: 'gc' })
  await owner.from('client_settings').update({ industry_pack: 'security' }).eq('client_id', firm)
  expect(await waiting()).toEqual([])
  // The owner of one business may not ask on behalf of another.
  const { error } = await owner.rpc('request_vertical_change', { p_client: otherFirm, p_pack: 'gc' })
  expect(error?.message).toMatch(/right to do this/)
})

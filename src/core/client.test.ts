/*
 * Makes two tabs of one browser context renew the same run-out session at the same moment and
 * loses one of the answers. The first tab signs in, and the second finds the session in the
 * storage they share. Both then call the backend, and neither call may come back with an error.
 */
import { expect, test } from 'vitest'
import { backendForTest, PASSWORD } from '../../tests/backend'
import { loseAnswer } from '../../tests/browser'
import { workbench } from '../../tests/workbench'

test('two tabs that renew their session at once both go on, also after a lost answer', async () => {
  const page = await workbench(await backendForTest(), { expectedErrors: /ERR_FAILED|Failed to fetch/ })
  const other = await page.context().newPage()
  await other.goto(page.url())
  const tabs = [page, other]
  for (const tab of tabs) await tab.evaluate(async () => void (await load('/src/core/client.ts')))
  await page.evaluate(async (password) => {
    const { supa } = await load('/src/core/client.ts')
    await supa.auth.signInWithPassword({ email: 'owner@demo.test', password })
    const [name, session] = Object.entries(localStorage).find(([key]) => key.endsWith('-auth-token'))!
    // With an expiry of 1, a second after 1970 began, the stored session counts as run out.
    localStorage.setItem(name, JSON.stringify({ ...JSON.parse(session), expires_at: 1 }))
  }, PASSWORD)

  let asked = 0
  let answer = () => {}
  const bothAsk = new Promise<void>((done) => (answer = done))
  await page.context().route('**/auth/v1/token?*', async (route) => {
    asked++
    // The tab whose answer got lost asks again.
    if (asked === 1) return loseAnswer(route)
    // Request 1 is lost, so 2 and 3 are the ones that must overlap: 2 waits until 3 lets both go
    // on.
    if (asked === 3) answer()
    await bothAsk
    return route.fallback()
  })
  const save = async () => {
    const { supa } = await load('/src/core/client.ts')
    return (await supa.rpc('office_time').retry(false)).error?.message
  }
  expect(await Promise.all(tabs.map((tab) => tab.evaluate(save)))).toEqual([undefined, undefined])
})

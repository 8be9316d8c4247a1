import type { Page, Route } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { firm } from '../../backend/seed/world'
import { startBackend, type TestBackend } from '../../tests/backend'
import { loseAnswer } from '../../tests/browser'
import { workbench } from '../../tests/workbench'

let backend: TestBackend
let page: Page
beforeAll(async () => void (backend = await startBackend()))
beforeEach(async () => {
  await backend.sql(`delete from invoices where subject = 'once'`)
  page = await workbench(backend, { as: 'owner', expectedErrors: /Failed to load/ })
})
afterAll(() => backend.close())

const draft = { owner: firm, subject: 'once', status: 'draft' }
const save = (row: object) =>
  page.evaluate(async (given) => {
    const { saveNew } = await load('/src/core/save-new.ts')
    return saveNew('invoices', given)
  }, row)
const onceThrough = (handler: (route: Route) => Promise<unknown>) =>
  page.route('**/rest/v1/invoices*', handler, { times: 1 })
async function loseAnswerOnTheWay(route: Route) {
  await route.fetch()
  const headers = { 'access-control-allow-origin': '*' }
  await route.fulfill({ status: 504, headers, contentType: 'text/html', body: '<h1>504 Gateway Time-out</h1>' })
}
const stored = () => backend.sql(`select number from invoices where subject = 'once'`)

test('the browser sends again by itself what had arrived: one record, and no alarm', async () => {
  await onceThrough(async (route) => {
    await route.fetch()
    await route.continue()
  })
  const id = crypto.randomUUID()
  expect(await save({ ...draft, id, number: '1' })).toEqual({ error: null, dropped: [], id })
  expect(await stored()).toHaveLength(1)
  expect(await page.locator('#money-err').count()).toBe(0)
})

test('a second press on a slow server is for the same record', async () => {
  const row = { ...draft, id: crypto.randomUUID(), number: '2' }
  await onceThrough(async (route) => {
    await new Promise((answer) => setTimeout(answer, 3000))
    await route.continue()
  })
  const first = save(row)
  // Beyond the time within which the page itself holds a repetition back.
  await page.waitForTimeout(2600)
  expect([(await save(row)).error, (await first).error, await stored()]).toEqual([null, null, [{ number: '2' }]])
})

test.each([
  ['lost', loseAnswer],
  ['not passed on in time', loseAnswerOnTheWay],
])('what is saved again after its answer was %s is the same record, with what was typed since', async (_, lose) => {
  const id = crypto.randomUUID()
  await onceThrough(lose)
  expect((await save({ ...draft, id, number: '3' })).error).toBeTruthy()
  expect(await page.textContent('#money-err')).toContain('(invoices): the connection dropped.')
  expect([await save({ ...draft, id, number: '4' }), await stored()]).toEqual([
    { error: null, dropped: [], id },
    [{ number: '4' }],
  ])
})

test('a dialog opened and filled in anew after a lost answer knows its record again; the next one is new', async () => {
  const [lost, again, next] = Array.from({ length: 3 }, () => crypto.randomUUID())
  await onceThrough(loseAnswer)
  await save({ ...draft, id: lost, number: '5' })
  expect(await save({ ...draft, id: again, number: '5' })).toEqual({ error: null, dropped: [], id: lost })
  // The page holds back what looks like the same click.
  await page.waitForTimeout(2600)
  expect(await save({ ...draft, id: next, number: '5' })).toEqual({ error: null, dropped: [], id: next })
  expect(await stored()).toHaveLength(2)
})

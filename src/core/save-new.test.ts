/*
 * Saves records from inside a browser page while requests or their answers get lost on the way,
 * then looks in the database for how many there are. One backend serves all tests, and before each
 * the invoices with subject 'once' are deleted. A handler has to be on its route before the save
 * that it shall hit. What was sent without an answer is known to the page by its content until a
 * reload, and by its id in sessionStorage afterwards, so page.reload() decides which of the two a
 * test is about.
 */
import type { Page, Route } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { firm } from '../../backend/seed/world'
import { startBackend, type TestBackend } from '../../tests/backend'
import { dropAnswer, loseAnswer, loseNextAnswer, loseQuestion } from '../../tests/browser'
import { sessionFor } from '../../tests/session'
import { workbench } from '../../tests/workbench'

let backend: TestBackend
let page: Page
beforeAll(async () => void (backend = await startBackend()))
beforeEach(async () => {
  // Only invoices are cleared: the tests that make expenses and workers count on nobody else using
  // their names.
  await backend.sql(`delete from invoices where subject = 'once'`)
  page = await workbench(backend, { as: 'owner', expectedErrors: /Failed to load/ })
})
afterAll(() => backend.close())

const draft = { owner: firm, subject: 'once', status: 'draft' }
const save = (row: object) =>
  page.evaluate(async (given) => {
    // Several saves in a row rely on getting the same module here, since its `unanswered` map
    // remembers the earlier tries.
    const { saveNew } = await load('/src/core/save-new.ts')
    return saveNew('invoices', given)
  }, row)
const onceThrough = (handler: (route: Route) => Promise<unknown>) =>
  page.route('**/rest/v1/invoices*', handler, { times: 1 })
async function loseAnswerOnTheWay(route: Route) {
  await loseQuestion(route)
  await route.fetch()
  // Without this header the browser would keep a cross-origin answer from the page's script, which
  // then couldn't see the 504. The record is stored by then, as route.fetch() has carried the
  // request out.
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
  // The first request is held for 3000 ms and the second save starts after 2600, while the first
  // is still on its way. Whichever comes later finds the id taken, and with the same content that
  // counts as saved.
  await onceThrough(async (route) => {
    await new Promise((answer) => setTimeout(answer, 3000))
    await route.continue()
  })
  const first = save(row)
  // Beyond the time within which the page itself holds a repetition back.
  await page.waitForTimeout(2600)
  expect([(await save(row)).error, (await first).error, await stored()]).toEqual([null, null, [{ number: '2' }]])
})

test('with signal again the page finds out by itself that a record is stored, and nobody is alarmed', async () => {
  const id = crypto.randomUUID()
  // What can't be read of earlier ones keeps nobody from saving.
  await page.evaluate(() => sessionStorage.setItem('wf_unanswered', '{'))
  // The broken entry reads as an empty list, so this is the first sending of the id. Once the page
  // finds the id stored, that is enough, and nothing is written again.
  await onceThrough(dropAnswer)
  expect(await save({ ...draft, id, number: '12' })).toEqual({ error: null, dropped: [], id })
  expect([await stored(), await page.locator('#money-err').count()]).toEqual([[{ number: '12' }], 0])
})

test.each([
  ['lost', loseAnswer],
  ['not passed on in time', loseAnswerOnTheWay],
])('what is saved again after its answer was %s is the same record, with what was typed since', async (_, lose) => {
  const id = crypto.randomUUID()
  await onceThrough(lose)
  expect((await save({ ...draft, id, number: '3' })).error).toBeTruthy()
  expect(await page.textContent('#money-err')).toContain('(invoices): the connection dropped.')
  // Other words under the same id: the insert finds the id taken, and because the content differs
  // from the first try the row is updated, from 3 to 4.
  expect([await save({ ...draft, id, number: '4' }), await stored()]).toEqual([
    { error: null, dropped: [], id },
    [{ number: '4' }],
  ])
})

test('a dialog opened and filled in anew after a lost answer knows its record again; the next one is new', async () => {
  const [lost, again, next] = Array.from({ length: 3 }, () => crypto.randomUUID())
  await onceThrough(loseAnswer)
  await save({ ...draft, id: lost, number: '5' })
  // Contents are compared without their ids, so the row goes out under `lost` and `again` is never
  // used.
  expect(await save({ ...draft, id: again, number: '5' })).toEqual({ error: null, dropped: [], id: lost })
  // The page holds back what looks like the same click.
  await page.waitForTimeout(2600)
  // The answer to the save before has cleared the memory of that content, so equal words now make
  // a second record.
  expect(await save({ ...draft, id: next, number: '5' })).toEqual({ error: null, dropped: [], id: next })
  expect(await stored()).toHaveLength(2)
})

test('after a reload people hear once that the record from before is stored, and then make another', async () => {
  const [lost, next] = [crypto.randomUUID(), crypto.randomUUID()]
  await onceThrough(loseAnswer)
  await save({ ...draft, id: lost, number: '6' })
  expect(await page.evaluate(() => JSON.stringify(sessionStorage))).not.toContain('once')
  await page.reload()
  // What is saved along with something else is no matter for anybody.
  const along = await page.evaluate(
    async (row) => {
      const { saveAlong } = await load('/src/core/save-new.ts')
      return saveAlong('invoices', row)
    },
    { ...draft, id: crypto.randomUUID(), number: '7' },
  )
  expect(along.error).toBeNull()
  const row = { ...draft, id: next, number: '6' }
  // The reload has emptied the map, so only the id in sessionStorage leads to the record. This
  // press stores nothing; it tells, and forgets the id, which lets the next press through.
  expect((await save(row)).error?.message).toMatch(/^what you entered before was saved after all/)
  expect(await save(row)).toEqual({ error: null, dropped: [], id: next })
  // The 6 from before the reload, the 7 saved along and the 6 entered again.
  expect(await stored()).toHaveLength(3)
})

test('of money that was entered in another form people hear first: two equal receipts of one day are two', async () => {
  const receipt = { client_id: firm, vendor: 'once', category: 'Parking', amount: 5, spent_on: '2026-05-04' }
  const enter = (amount: number) =>
    page.evaluate(
      async (row) => {
        const { saveNew } = await load('/src/core/save-new.ts')
        return saveNew('expenses', row)
      },
      { ...receipt, id: crypto.randomUUID(), amount },
    )
  const amounts = async () =>
    (await backend.sql(`select amount::int from expenses where vendor = 'once' order by created_at`)).map(
      ({ amount }) => amount,
    )
  // For expenses only the form's own id is exempt from the message, and each call here has
  // another, so equal and different amounts go the same way. In each pair the first call stores,
  // the second only tells and the third stores: 5 and 5, then 6 and 7.
  for (const [first, next] of [
    [5, 5],
    [6, 7],
  ] as const) {
    await page.route('**/rest/v1/expenses*', loseAnswer, { times: 1 })
    expect((await enter(first)).error).toBeTruthy()
    expect((await enter(next)).error?.message).toMatch(/saved after all/)
    expect((await enter(next)).error).toBeNull()
  }
  expect(await amounts()).toEqual([5, 5, 6, 7])
})

test('a draft that another page has sent is corrected by what stands in it now', async () => {
  const id = crypto.randomUUID()
  await onceThrough(loseAnswer)
  await save({ ...draft, id, number: '11' })
  await page.reload()
  // Lost once more, the answer would have said that it is there, which it isn't as it stands now.
  await onceThrough(dropAnswer)
  // After the reload the id is still known but not what was sent with it. That the id is stored
  // therefore says nothing about number 12, and the row is written once more over the 11.
  expect(await save({ ...draft, id, number: '12' })).toEqual({ error: null, dropped: [], id })
  expect(await stored()).toEqual([{ number: '12' }])
})

test('after a reload nobody hears of what never arrived, or of what somebody else had sent', async () => {
  await onceThrough((route) => route.abort())
  await save({ ...draft, id: crypto.randomUUID(), number: '8' })
  await page.reload()
  expect((await save({ ...draft, id: crypto.randomUUID(), number: '8' })).error).toBeNull()

  await onceThrough(loseAnswer)
  await save({ ...draft, id: crypto.randomUUID(), number: '9' })
  // The entry in sessionStorage outlives the change of person, but it carries the id of whoever
  // sent it, and only that person is told. The init script puts the other session in place before
  // the page's own scripts run.
  const [name, session] = sessionFor(backend, 'bookkeeper')
  await page.addInitScript(([key, value]) => localStorage.setItem(key!, value!), [name, session])
  await page.reload()
  expect((await save({ ...draft, id: crypto.randomUUID(), number: '10' })).error).toBeNull()
})

test('what a procedure makes is one record, also from a dialog opened anew, and corrected words are no second one unasked', async () => {
  const hire = (p_full_name: string) =>
    page.evaluate(
      async ([p_employer, name]) => {
        const [{ callNew }, { supa }] = await Promise.all([load('/src/core/save-new.ts'), load('/src/core/client.ts')])
        const person = {
          p_full_name: name,
          p_pay_rate: 30,
          p_pay_type: 'Hourly',
          p_trade: null,
          p_level: null,
          p_employer,
        }
        return callNew('profiles', person, (p_id: string) =>
          supa.rpc('employer_add_managed_worker', { ...person, p_id }),
        )
      },
      [firm, p_full_name],
    )
  const hired = () => backend.sql(`select full_name from private.profiles where full_name like 'Once %' order by 1`)
  // With signal again, the page finds out by itself that it is stored.
  await loseNextAnswer(page, '**/rpc/employer_add_managed_worker')
  expect(await hire('Once Before')).toMatchObject({ error: null })

  // Besides the answer, the page's question whether the record has arrived must fail, or it would
  // find out at once and report success. That route applies once, so the question at the next
  // press gets through.
  const loseAll = async () => {
    await page.unrouteAll()
    await loseNextAnswer(page, '**/rpc/employer_add_managed_worker')
    await page.route('**/rest/v1/profiles*', (route) => route.abort(), { times: 1 })
  }
  await loseAll()
  expect((await hire('Once Upon')).error).toBeTruthy()
  // Same words, same id: the procedure is called again for the record that it has already made.
  expect((await hire('Once Upon')).error).toBeNull()
  expect(await hired()).toEqual([{ full_name: 'Once Before' }, { full_name: 'Once Upon' }])

  await loseAll()
  expect((await hire('Once Moer')).error).toBeTruthy()
  expect((await hire('Once More')).error?.message).toMatch(/saved after all/)
  // Before, Upon and Moer: the press that was told of Moer has made nothing yet.
  expect(await hired()).toHaveLength(3)
  expect((await hire('Once More')).error).toBeNull()
})

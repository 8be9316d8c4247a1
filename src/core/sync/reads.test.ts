import { expect, test } from 'vitest'
import { firm } from '../../../backend/seed/world'
import { backendForTest } from '../../../tests/backend'
import { workbench } from '../../../tests/workbench'

test('a read keeps its last good copy and survives a device without room', async () => {
  const page = await workbench(await backendForTest(), {})
  const read = (key: string, answer: unknown) =>
    page.evaluate(
      async ([name, data]) => {
        const { cachedFetch } = await load('/src/core/sync/reads.ts')
        return cachedFetch(name, async () => data ?? Promise.reject(new Error('no')))
      },
      [key, answer],
    )
  expect(await read('tasks', [1, 2])).toEqual([1, 2])
  expect(await read('tasks', null)).toEqual([1, 2])
  expect(await read('visits', null)).toEqual([])
  await page.evaluate(() => localStorage.setItem('zb_cache_visits', '{broken'))
  expect(await read('visits', null)).toEqual([])
  expect(await read('photos', 'x'.repeat(11_000_000))).toHaveLength(11_000_000)

  await page.context().setOffline(true)
  expect(await read('tasks', [3])).toEqual([1, 2])
  expect(await read('photos', [3])).toEqual([3])
})

test('an insert leaves out columns that the database lacks, and says which', async () => {
  const page = await workbench(await backendForTest(), { as: 'owner', expectedErrors: /status of 400/ })
  const insert = (row: object) =>
    page.evaluate(async (values) => {
      const { insertResilient } = await load('/src/core/sync/tolerant-insert.ts')
      return insertResilient('jobs', values)
    }, row)
  const made = await insert({ employer: firm, name: 'Boiler swap', moon: 1, tide: 'low' })
  expect(made).toEqual({ error: null, dropped: ['moon', 'tide'], id: expect.any(String) })
  const failed = await insert({ employer: firm, name: 'Boiler swap', budget_hours: 'plenty' })
  expect(failed).toMatchObject({ error: { code: '22P02' }, dropped: [] })

  const messages = [
    "Could not find the 'moon' column of 'jobs' in the schema cache",
    'column "moon" of relation "jobs" does not exist',
    "The 'moon' column is unknown",
    'null value in column "name" violates not-null constraint',
  ]
  const columns = await page.evaluate(
    async (texts) => texts.map((await load('/src/core/sync/tolerant-insert.ts')).unknownColumn),
    messages,
  )
  expect(columns).toEqual(['moon', 'moon', 'moon', undefined])
})

/*
 * Writes rows with unknown columns to a test backend from inside the page, and compares the
 * outcome with the alarm shown in `#money-err`.
 */
import { expect, test } from 'vitest'
import { firm } from '../../backend/seed/world'
import { backendForTest } from '../../tests/backend'
import { workbench } from '../../tests/workbench'

test('a write leaves out columns that the database lacks, says which, and alarms nobody', async () => {
  // Each refused write answers with status 400, so the workbench is told to expect it.
  const page = await workbench(await backendForTest(), { as: 'owner', expectedErrors: /status of 400/ })
  const write = (table: string, row: object, options?: object) =>
    page.evaluate(
      async (given) => {
        const { writeResilient } = await load('/src/core/tolerant-write.ts')
        return writeResilient(...given)
      },
      [table, row, options] as const,
    )
  // Two refusals take away one column each, and the third insert goes through.
  const made = await write('invoices', { owner: firm, number: 'OLD-1', moon: 1, tide: 'low' })
  expect(made).toEqual({ error: null, dropped: ['moon', 'tide'], id: expect.any(String) })
  const { id } = made as { id: string }
  expect(await write('invoices', { number: 'OLD-2', moon: 1 }, { id })).toEqual({ error: null, dropped: ['moon'], id })
  expect(await page.locator('#money-err').count()).toBe(0)

  // Two tries drop two of the three columns, and the loop ends before another write.
  expect(await write('invoices', { moon: 1, tide: 2, star: 3 }, { attempts: 2 })).toMatchObject({
    error: { message: expect.stringMatching('Too many unknown columns') },
  })
  // This refusal leads to no dropped column, so it comes back after the first try.
  expect(await write('invoices', { owner: firm, amount: 'plenty' })).toMatchObject({
    error: { code: '22P02' },
    dropped: [],
  })
  expect(await page.locator('#money-err').count()).toBe(1)
})

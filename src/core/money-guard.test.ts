/*
 * Tests the guard at two levels: insertKey alone on plain rows, then the whole path in a browser
 * page, from the client's insert to the database and the banner. The second test needs equal keys
 * for repeated inserts, or more than one row would be stored.
 */
import { expect, test } from 'vitest'
import { backendForTest, idOf } from '../../tests/backend'
import { workbench } from '../../tests/workbench'
import { insertKey } from './money-guard'

/**
 * Stands in for the clock in insertKey, so that edited_at counts as just now whenever the test
 * runs.
 */
const NOW = Date.parse('2026-03-05T09:00:00Z')
const payment = { id: crypto.randomUUID(), invoice_id: idOf('one'), amount: 50, paid_on: '2026-03-05' }
const shift = { worker: idOf('crew'), clock_in: '2026-03-05T07:00:00Z', edited_at: '2026-03-05T09:00:00Z' }

test('two inserts are the same when only the row’s own id and the moment of the click differ', () => {
  const key = (row: object, refinements: any[] = []) => insertKey('t', refinements, row, NOW)
  // An edited_at 2.4 seconds after NOW is within the five allowed and becomes ~ in both keys,
  // while clock_in lies two hours back, so its exact value counts.
  for (const [row, change, same] of [
    [payment, { id: crypto.randomUUID() }, true],
    [payment, { invoice_id: idOf('two') }, false],
    [payment, { paid_on: '2026-03-04' }, false],
    [shift, { edited_at: '2026-03-05T09:00:02.4Z' }, true],
    [shift, { worker: idOf('lead') }, false],
    [shift, { clock_in: '2026-03-05T07:30:00Z' }, false],
  ] as const) {
    expect([change, key({ ...row, ...change }) === key(row)]).toEqual([change, same])
  }
  expect(key(payment, [['select', []]])).not.toBe(key(payment))
  // JSON.stringify throws on a cycle, and the null key that results makes sendOnce send without
  // comparing.
  const circle: any = {}
  circle.self = circle
  expect(key(circle)).toBeNull()
})

test('an invoice sent twice is one row, and a refused write shows on the page', async () => {
  const backend = await backendForTest()
  const page = await workbench(backend, { as: 'owner', expectedErrors: /status of 4\d\d/ })
  const insert = (row: object, times: number) =>
    page.evaluate(
      async ([content, count]) => {
        const { supa } = await load('/src/core/client.ts')
        // Awaited twice below: each await calls its then, which asks for another send though the
        // write was built once.
        const built = supa.from('invoices').insert(content).select('id').single()
        const writes = Array.from({ length: count as number }, () =>
          supa
            .from('invoices')
            .insert({ ...(content as object), id: crypto.randomUUID() })
            .select('id')
            .single(),
        )
        return (await Promise.all([...writes, built, built])).map(({ data, error }) => data?.id ?? error.message)
      },
      [row, times] as const,
    )
  const invoice = { owner: idOf('owner'), number: 'TWICE-1', amount: 10, status: 'draft' }
  expect(new Set(await insert(invoice, 2)).size).toBe(1)
  expect(await backend.sql(`select number from invoices where number = 'TWICE-1'`)).toHaveLength(1)

  // With no separate writes, the two awaits of the built insert share one refused send.
  const [refusal] = await insert({ ...invoice, owner: idOf('other') }, 0)
  expect(await page.textContent('#money-err')).toBe(`That change did not save (invoices): ${refusal}`)
  expect(await page.getByRole('alert').count()).toBe(1)
  await page.click('#money-err')
  expect(await page.locator('#money-err').count()).toBe(0)
})

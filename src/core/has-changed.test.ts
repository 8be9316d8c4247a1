/*
 * Runs `hasChanged` against a test backend in a real page and compares its answer together with
 * the text of each notice on show. Since the whole array is compared, a missing notice fails the
 * test just as a second one does.
 */
import { expect, test } from 'vitest'
import { backendForTest, idOf } from '../../tests/backend'
import { workbench } from '../../tests/workbench'

test('a write that reached no record says why, once', async () => {
  const page = await workbench(await backendForTest(), { as: 'owner', expectedErrors: /status of 4\d\d/ })
  const notices = (table: string, change: object, id: string) =>
    page.evaluate(
      async ([name, row, record]) => {
        const { hasChanged, supa } = {
          ...(await load('/src/core/has-changed.ts')),
          ...(await load('/src/core/client.ts')),
        }
        // The calls share one page, so a notice left from the call before would be counted here.
        for (const notice of document.querySelectorAll('.toast, #money-err')) notice.remove()
        // Without `select('id')` no ids come back, and a write that succeeded would count as
        // false.
        const changed = await hasChanged(supa.from(name).update(row).eq('id', record).select('id'))
        return [changed, ...[...document.querySelectorAll('.toast, #money-err')].map(({ textContent }) => textContent)]
      },
      [table, change, id] as const,
    )
  const plan = idOf('plan Saffron House Restaurant')
  expect(await notices('service_schedules', { title: 'Grease trap' }, plan)).toEqual([true])
  expect(await notices('service_schedules', { title: 'Grease trap' }, idOf('nobody'))).toEqual([
    false,
    expect.stringMatching(/^Nothing was changed: you may only look/),
  ])
  expect(await notices('service_schedules', { frequency: 'hourly' }, plan)).toEqual([
    false,
    expect.stringMatching(/^Nothing was changed: .*frequency/),
  ])
  // This refusal is told by another notice, so `hasChanged` must add none of its own.
  expect(await notices('invoices', { colour: 'red' }, idOf('nobody'))).toEqual([
    false,
    expect.stringMatching(/^That change did not save/),
  ])
})

/*
 * Runs reads in a browser page and checks what comes back when the fetch fails, the copy is
 * broken, the storage is full or the signal is gone. The steps share one storage, so later ones
 * rely on copies kept earlier.
 */
import { expect, test } from 'vitest'
import { backendForTest } from '../../../tests/backend'
import { workbench } from '../../../tests/workbench'

test('a read keeps its last good copy and survives a device without room', async () => {
  const page = await workbench(await backendForTest(), {})
  // A null answer makes the fetcher fail.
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
  // Too long for localStorage and no picture, so no copy remains.
  expect(await read('photos', 'x'.repeat(11_000_000))).toHaveLength(11_000_000)
  // What was asked for is kept without its pictures, rather than not at all.
  await read('requests', [{ title: 'Leak', photo: `data:image/jpeg;base64,${'A'.repeat(11_000_000)}` }])
  expect(await read('requests', null)).toEqual([{ title: 'Leak', photo: null }])

  await page.context().setOffline(true)
  // Offline a copy wins over the fetcher; without one the fetcher is still asked.
  expect(await read('tasks', [3])).toEqual([1, 2])
  expect(await read('photos', [3])).toEqual([3])
})

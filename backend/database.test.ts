/*
 * Checks that an open database refreshes PostgreSQL's row estimate for a new table within five
 * minutes.
 */
import { expect, test, vi } from 'vitest'
import { openDatabase } from './database'

test('the embedded database gets to know its tables, so that it finds what is in them fast', async () => {
  // Only intervals are faked, so five minutes pass at once while other timers stay real.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const database = await openDatabase({})
  await database.execute('create table shifts as select n from generate_series(1, 1000) n')
  await vi.advanceTimersByTimeAsync(5 * 60_000)
  const { rows } = await database.query(`select reltuples from pg_class where relname = 'shifts'`)
  expect(rows).toEqual([{ reltuples: 1000 }])
  await database.close()
})

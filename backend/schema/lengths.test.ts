/*
 * Sends lists to the backend the way a page does, as a worker's insert and as the owner's
 * procedure call. A list far over the limit must be refused with its own message, while one
 * exactly at the limit, 50 breaks or 200 lines, goes through.
 */
import { expect, test } from 'vitest'
import { backendForTest, idOf } from '../../tests/backend'
import { firm } from '../seed/world'

test('a list from a page is as long as life needs, and no longer', async () => {
  const backend = await backendForTest()
  const [crew, office] = [backend.client('crew'), backend.client('owner')]
  await backend.sql(`insert into materials (employer, name) select $1, 'Pipe ' || n from generate_series(1, 3000) n`, [
    firm,
  ])
  // Each break starts a minute after the one before, so no two in a list are alike.
  const breaks = (count: number) =>
    Array.from({ length: count }, (_, at) => ({ start_time: new Date(at * 60_000).toISOString(), end_time: null }))
  const shift = (count: number) =>
    crew
      .from('time_entries')
      .insert({ employer: firm, worker: idOf('crew'), clock_in: new Date().toISOString(), breaks: breaks(count) })
  const receipt = (count: number) =>
    office.rpc('receipt_price_check', {
      p_lines: Array.from({ length: count }, (_, at) => ({ description: `pipe ${at}`, unit_price: 2 })),
    })
  expect((await shift(14_000)).error?.message).toBe('A shift can have at most 50 breaks.')
  expect((await receipt(1000)).error?.message).toBe('A receipt can have at most 200 lines. Check it in parts.')
  expect((await receipt(200)).error).toBeNull()
  expect((await shift(50)).error).toBeNull()
})

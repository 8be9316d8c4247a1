/*
 * Checks that days and instants follow the business's zone, with the device set to another, and
 * that changes of the clocks resolve predictably both ways.
 */
import { expect, test, vi } from 'vitest'
import { dayAfter, dayOf, instantOf, localTime } from './calendar'

vi.stubEnv('TZ', 'America/Vancouver')

const TORONTO = { time_zone: 'America/Toronto' }

test('a day ends where the business works, whatever the device says', () => {
  // 00:30 on the 16th in Toronto, but 21:30 on the 15th in Vancouver, which counts where the zone
  // is missing or unknown.
  const evening = '2026-07-16T04:30:00Z'
  expect(dayOf(evening, TORONTO)).toBe('2026-07-16')
  for (const unknown of [null, {}, { time_zone: 'Mars/Olympus' }]) expect(dayOf(evening, unknown)).toBe('2026-07-15')
  expect(dayAfter('2026-02-28')).toBe('2026-03-01')
})

test.each([
  ['2026-07-16T08:30', '2026-07-16T12:30:00Z'],
  ['2026-01-16', '2026-01-16T05:00:00Z'],
  ['the day the clocks go forward', '2026-03-08', '2026-03-08T05:00:00Z'],
  ['after they did', '2026-03-08T08:00', '2026-03-08T12:00:00Z'],
  ['after they went back', '2026-11-01T08:00', '2026-11-01T13:00:00Z'],
  ['an hour that comes twice', '2026-11-01T01:30', '2026-11-01T05:30:00Z'],
])('%s is %s', (...row) => {
  // Some rows have a description in front, so the values are taken from the end.
  const [local, instant] = row.slice(-2) as [string, string]
  expect(instantOf(local, TORONTO)).toEqual(new Date(instant))
  // A bare date is only the start of the answer, which adds T00:00.
  expect(localTime(instant, TORONTO).startsWith(local)).toBe(true)
})

test('an hour that the clocks skip is the one after it', () => {
  // 07:30Z is 03:30 by the new time.
  expect(instantOf('2026-03-08T02:30', TORONTO)).toEqual(new Date('2026-03-08T07:30Z'))
  // In Cairo it was midnight itself.
  expect(localTime(instantOf('2024-04-26', { time_zone: 'Africa/Cairo' }), { time_zone: 'Africa/Cairo' })).toBe(
    '2024-04-26T01:00',
  )
})

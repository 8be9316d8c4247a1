/*
 * Pins the edges as seen late on 2 March: the last day still holds, and day 30 still warns.
 */
import { expect, test } from 'vitest'
import { ticketState } from './ticket-state'

test.each([
  ['2026-03-01', 'expired'],
  ['2026-03-02', '0d left'],
  ['2026-04-01', '30d left'],
  ['2026-04-02', 'valid'],
  [null, 'on file'],
])('a ticket until %s is %s', (expiry_date, text) => {
  expect(ticketState({ expiry_date }, new Date('2026-03-02T22:00'))[0]).toBe(text)
})

/*
 * Checks the text of a bulk approval with six shifts of two workers, each with its own reason for
 * doubt. Every shift starts at 14:00 UTC, which is early morning of the same day in the business's
 * zone.
 */
import { expect, test } from 'vitest'
import { whatIsApproved } from './hours-approval'

const nameOf = new Map([
  ['sam', 'Sam Okafor'],
  ['lena', 'Lena Fuchs'],
])
const shift = (day: number, hours: number, more = {}) => {
  const start = Date.UTC(2026, 2, day, 14)
  const clock_out = new Date(start + hours * 3_600_000).toISOString()
  return { worker: 'sam', clock_in: new Date(start).toISOString(), clock_out, breaks: [], ...more }
}

test('a bulk approval says whose hours it approves, and what nobody has looked at yet', () => {
  const shifts = [
    shift(2, 8, { id: 'twice' }),
    shift(3, 12, { flagged_review: true }),
    shift(4, 8, { flagged_review: true, correction_notes: 'I left at noon' }),
    shift(2, 8.5, { worker: 'lena', injured: true, flagged_review: true }),
    shift(3, 4, { worker: 'lena', flagged_review: true }),
    shift(4, 6, {
      worker: 'lena',
      flagged_review: true,
      breaks: [{ start_time: '2026-03-04T16:00Z', end_time: '2026-03-04T20:00Z' }],
    }),
  ]
  // Sam's 8, 12 and 8 hours lose half an hour of lunch each and make 26.5. Lena gets 8 of 8.5
  // hours, all 4 of the short shift, which stays under the 5-hour threshold, and 2 of the last 6,
  // since the punched break takes 4: 14 in all.
  expect(
    whatIsApproved(shifts, nameOf, { auto_lunch: true, time_zone: 'America/Edmonton' }, new Set(['twice'])).split('\n'),
  ).toEqual([
    'Lena Fuchs: 3 shifts, 14.00 h',
    'Sam Okafor: 3 shifts, 26.50 h',
    '',
    'Look at these first — approving settles them:',
    expect.stringMatching(/^⚠ Sam Okafor, Mar 2, 2026: there is another shift at the same time/),
    expect.stringMatching(/^⚠ Sam Okafor, Mar 3, 2026: closed automatically after 12 hours$/),
    expect.stringMatching(/a fix was asked for: “I left at noon”$/),
    expect.stringMatching(/^⚠ Lena Fuchs, .*: an injury was reported$/),
    expect.stringMatching(/flagged for review$/),
    expect.stringMatching(/a break went on until the clock-out$/),
  ])
})

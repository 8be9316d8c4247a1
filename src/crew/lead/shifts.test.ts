/*
 * Pins down when a shift counts as clean and what the summary adds up, with shifts that start at
 * one fixed time and run for a given number of minutes.
 */
import { expect, test } from 'vitest'
import { hoursSoFar } from '../../business/hours'
import { isClean, summaryOf } from './shifts'

const LUNCH = { auto_lunch: true }
const shift = (minutes: number | null, more = {}) => ({
  id: 'a',
  clock_in: '2026-03-02T05:00:00Z',
  clock_out: minutes === null ? null : new Date(Date.parse('2026-03-02T05:00:00Z') + minutes * 60_000).toISOString(),
  ...more,
})

// The lunch takes 30 minutes: 980 minutes are 16.33 hours, less 0.5 gives 15.83. At 990 minutes
// the result is 16, which still passes; 1000 gives 16.17 and fails.
test.each([
  ['16 h 20 min less lunch', shift(980), 15.83, true],
  ['16 h 40 min less lunch', shift(1000), 16.17, false],
  ['exactly 16 hours', shift(990), 16, true],
  ['nothing', shift(0), 0, false],
  [
    'a punched break in place of the lunch',
    shift(480, { breaks: [{ start_time: '2026-03-02T09:00:00Z', end_time: '2026-03-02T10:00:00Z' }] }),
    7,
    true,
  ],
  ['an injury', shift(480, { injured: true }), 7.5, false],
  ['doubtful hours', shift(480, { hours_accurate: false }), 7.5, false],
  ['no answer about the hours', shift(480, { hours_accurate: null }), 7.5, true],
  ['a wish of the worker', shift(480, { flagged_review: true }), 7.5, false],
  ['approved', shift(480, { approved: true }), 7.5, false],
])('a shift with %s', (_, entry, hours, clean) => {
  expect(hoursSoFar(entry, LUNCH)).toBeCloseTo(hours, 2)
  expect(isClean(entry, LUNCH)).toBe(clean)
})

test('what is left to do for the crew lead', () => {
  // Two pending shifts of 7.5 hours make 15.00; the injured one is to be reviewed, the last is
  // open, the approved one counts nowhere.
  const shifts = [shift(480), shift(480, { injured: true }), shift(480, { approved: true }), shift(null)]
  expect(summaryOf(shifts, LUNCH)).toEqual({ pending: 2, total: '15.00', review: 1, open: 1 })
})

/*
 * Pins how a shift's fields decide its status, whether it may be disputed and whether it is left
 * to sign, and how a missed shift is checked as typed.
 */
import { expect, test } from 'vitest'
import { attestationOf, mayDispute, missedShift, statusOf } from './period'

/**
 * Closed, unapproved and unsigned unless a case says otherwise.
 */
const shift = (more: object = {}) => ({ id: 'a', clock_in: '2026-03-02T07:00', clock_out: '2026-03-02T15:00', ...more })
const signed = { attested_at: '2026-03-06T17:00' }

test.each([
  [{}, 'pending', true],
  [{ clock_out: null }, 'pending', false],
  [{ approved: true }, 'approved', false],
  [signed, 'pending', false],
  [{ flagged_review: true }, 'flagged', true],
  [{ flagged_review: true, correction_notes: 'Left at four' }, 'flagged', false],
  [{ flagged_review: true, approved: true }, 'flagged', false],
])('a shift with %j is %s; may be disputed: %s', (more, status, disputable) => {
  // A flag outranks an approval in the status, yet the approval still rules out a dispute.
  expect([statusOf(shift(more)), mayDispute(shift(more))]).toEqual([status, disputable])
})

test('what of a period is left to sign', () => {
  // The approved and the open shift drop out, which leaves three waiting: one flagged, one
  // unsigned, and 3 - 1 - 1 = 1 signed.
  const shifts = [{}, signed, { approved: true }, { flagged_review: true }, { clock_out: null }].map(shift)
  expect(attestationOf(shifts)).toEqual({ signed: 1, unsigned: 1, flagged: 1 })
})

test.each([
  [{ finish: '' }, 'Date, start and finish are required.'],
  [{ start: 'seven' }, 'Check the date and times.'],
  [{ finish: '07:00' }, 'Finish time must be after start time.'],
  [{ reason: ' ' }, 'Add a quick reason so the office can approve it.'],
])('a missed shift with %j is sent back', (more, fault) => {
  // The valid entry is tried beside each faulty one, so the fault can only come from the changed
  // field. A finish equal to the start is refused too.
  const typed = { date: '2026-03-02', start: '07:00', finish: '15:30', reason: 'Phone died' }
  expect(missedShift({ ...typed, ...more }, {})).toEqual({ fault })
  expect(missedShift(typed, {})).toEqual({
    from: new Date('2026-03-02T07:00').toISOString(),
    to: new Date('2026-03-02T15:30').toISOString(),
  })
})

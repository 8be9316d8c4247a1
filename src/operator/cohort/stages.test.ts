/*
 * Pins down the limits at which a contractor counts as active, lapsed or retained, and the wording
 * of the invitation for odd names and trades.
 */
import { expect, test } from 'vitest'
import { invitationFor } from './invitation'
import { activeAfter30, retainedAfter90, type Target } from './stages'

/**
 * Null passes through, standing for something that never happened.
 */
const ago = (days: number | null) => days && new Date(Date.now() - days * 86_400_000).toISOString()

// 29 against 30 days marks the limit after the first job; a last sign of life 31 days ago is a
// lapse.
test.each([
  [null, 3, null],
  [50, null, null],
  [29, 1, 'too soon'],
  [30, 10, 'active'],
  [120, 31, 'lapsed'],
])('first job %s days ago, last seen %s: %s', (first_job_at, last_activity_at, stay) => {
  const target = { first_job_at: ago(first_job_at), last_activity_at: ago(last_activity_at) } as Target
  expect(activeAfter30(target)).toBe(stay)
})

test('who paid 89 days ago may still leave', () => {
  const paid = (days: number) => retainedAfter90({ first_paid_at: ago(days), last_activity_at: ago(2) } as Target)
  // The ninetieth day already counts: 89 is too soon, 90 is enough.
  expect([paid(89), paid(90)]).toEqual(['too soon', 'active'])
})

// A blank name becomes "there", a plumbing trade in any case adds no phrase, and " Tile " is
// trimmed and lowered to "tile".
test.each([
  ['  ', 'PLUMBING & heating', /^Hi there, it's Nora\. .* business on: crews/],
  ['Bo  Lee', ' Tile ', /^Hi Bo, .* business on — it works the same for tile: crews/],
  ['Bo', null, /business on: crews .*: https:\/\/site\.example\/start\?ref=HOUSE — free/],
])('%o with the trade %o is invited in words that fit', (name, trade, text) => {
  expect(invitationFor({ name, trade }, { name: 'Nora', site: 'https://site.example', code: 'HOUSE' })).toMatch(text)
})

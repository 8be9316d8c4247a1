/*
 * Holds today at 2026-03-10 to check the edges: the last day still counts as valid, and day 30 is
 * ending while day 31 isn't.
 */
import { expect, test } from 'vitest'
import { expiryOf, isEnding } from './expiry'

test.each([
  [null, 'no expiry', 'draft', false],
  ['2026-03-10', '0 d left', 'unpaid', true],
  ['2026-03-09', 'expired 1 d ago', 'overdue', true],
  ['2026-04-09', '30 d left', 'unpaid', true],
  ['2026-04-10', 'valid', 'paid', false],
])('on March 10th a certificate until %s reads “%s”', (expires, text, state, ending) => {
  expect([expiryOf(expires, true, '2026-03-10'), isEnding(expires, '2026-03-10')]).toEqual([{ state, text }, ending])
})

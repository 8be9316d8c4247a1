/*
 * Checks where the rounding tips over: 59.5 minutes already make an hour, 89 still make one, and
 * 90 make two.
 */
import { expect, test } from 'vitest'
import { ageText } from './age'

test.each([
  [29 / 60, '1 minute ago'],
  [59.4, '59 minutes ago'],
  [59.5, '1 hour ago'],
  [89, '1 hour ago'],
  [90, '2 hours ago'],
  [2880, '48 hours ago'],
])('%d minutes: %s', (minutes, text) => expect(ageText(1e12, 1e12 + minutes * 60_000)).toBe(text))

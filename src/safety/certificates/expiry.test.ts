import { expect, test } from 'vitest'
import { expiryOf, isEnding } from './expiry'

const at = (day: number, hour: number) => new Date(2026, 2, day, hour).getTime()

test.each([
  [null, at(10, 8), 'no expiry', false],
  ['2026-03-10', at(10, 8), '0 d left', true],
  // On the last day it reads as expired from noon.
  ['2026-03-10', at(10, 13), 'expired 1 d ago', true],
  ['2026-02-28', at(10, 0), 'expired 10 d ago', true],
  ['2026-04-09', at(9, 16), '30 d left', false],
  ['2026-04-09', at(10, 8), '30 d left', true],
  ['2026-04-12', at(10, 8), 'valid', false],
])('%s, seen at %d', (expires, now, text, ending) => {
  expect([expiryOf(expires, true, now).text, isEnding(expires, now)]).toEqual([text, ending])
})

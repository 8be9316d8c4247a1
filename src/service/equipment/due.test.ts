import { expect, test } from 'vitest'
import { svcDue } from './due'

test.each([
  [null, 0],
  ['2026-03-01', 2],
  ['2026-03-02', 1],
  // over the night that is an hour shorter
  ['2026-03-16', 1],
  ['2026-03-17', 0],
])('a service on %s stands at %i on the 2nd of March', (date, state) => {
  expect(svcDue(date, '2026-03-02')).toBe(state)
})

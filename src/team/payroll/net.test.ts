import { expect, test } from 'vitest'
import { netPay } from './net'

test('each adjustment is taken from the gross pay and rounded by itself', () => {
  const lines = [
    { label: 'CPP', kind: 'pct', sign: -1, value: 5.95 },
    { label: 'EI', kind: 'pct', sign: -1, value: 1.64 },
    { label: 'Bonus', kind: 'flat', sign: 1, value: 100 },
  ] as const
  // 19.8135 and 5.4612 off 333
  expect(netPay(333, [...lines])).toBe(407.73)
})

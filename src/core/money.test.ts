import { expect, test } from 'vitest'
import { money2 } from './money'

test('cents round half away from zero, also where the machine holds the tie a hair below', () => {
  for (const [amount, cents] of [
    [0.25 * 8.54, 2.14],
    [1.005, 1.01],
    [-2.135, -2.14],
    [-0.025, -0.03],
    [-0.001, 0],
    [1234.5, 1234.5],
    ['12.345', 12.35],
    ['twelve', 0],
    [null, 0],
  ]) {
    expect([amount, money2(amount)]).toEqual([amount, cents])
  }
})

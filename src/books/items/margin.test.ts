/*
 * Checks `marginOf` with a gain, a loss, and a zero and an empty cost that give null.
 */
import { expect, test } from 'vitest'
import { marginOf } from './margin'

test.each([
  [40, 50, { markup: 25, margin: 20, profit: 10 }],
  [50, 40, { markup: -20, margin: -25, profit: -10 }],
  [0, 50, null],
  ['', '50', null],
])('cost %s, price %s', (cost, rate, known) => expect(marginOf(cost, rate)).toEqual(known))

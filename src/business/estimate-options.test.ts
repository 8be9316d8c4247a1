/*
 * Holds agreedPrice and agreedNet to the shared table, comparing both results at once.
 */
import { expect, test } from 'vitest'
import { agreedNet, agreedPrice } from './estimate-options'
import { AGREED } from './estimate-options.cases'

test.each(AGREED)('%s', (_what, estimate, price, net) => {
  expect([agreedPrice(estimate), agreedNet(estimate)]).toEqual([price, net])
})

/*
 * Checks the stock label around the point where its warning starts.
 */
import { expect, test } from 'vitest'
import { stockLabel } from './stock'

test('what is in stock, and whether it is too little', () => {
  const stock = [
    [null, 5],
    [5, 5],
    [6, 5],
    [3, 0],
  ].map(([quantity, level]) => stockLabel(quantity, level))
  // Stock equal to the level already warns; level 0 never does.
  expect(stock).toEqual(['', '5 in stock ⚠ low', '6 in stock', '3 in stock'])
})

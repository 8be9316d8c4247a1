/*
 * Checks how `splitOf` divides an amount received into its taxes and the part before them, for
 * each treatment and for a rate of zero.
 */
import { expect, test } from 'vitest'
import { splitOf } from './split'

const rates = { gst: 5, pst: 7 }

// In the first case 10 / 1.12 rounds to 8.93, whose taxes are 0.45 and 0.63; 10 less both leaves
// 8.92.
test.each([
  [10, 'both', rates, [8.92, 0.45, 0.63, 'standard']],
  [120, 'both', rates, [107.14, 5.36, 7.5, 'standard']],
  [105, 'gst', rates, [100, 5, 0, 'gst_only']],
  [107, 'pst', rates, [100, 0, 7, 'pst_only']],
  [99.99, 'exempt', rates, [99.99, 0, 0, 'exempt']],
  [105, 'both', { gst: 5, pst: 0 }, [100, 5, 0, 'standard']],
])('%d received, taxed "%s"', (amount, treatment, given, [sub, gst, pst, mode]) => {
  expect(splitOf(amount, treatment, given)).toMatchObject({
    sub_total: sub,
    gst_amount: gst,
    tax_2_amount: pst,
    tax_mode: mode,
  })
})

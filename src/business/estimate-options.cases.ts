/*
 * Lists estimates with the price and net they should come to, built from one set of sums and three
 * options. A choice by the customer goes before the office's, and a place beyond the list falls
 * back to the estimate's own sums.
 */
import type { Priced } from './estimate-options'

/**
 * Net is 115 − 5 − 9.98 = 100.02; `tax_total` plays no part in it.
 */
const sums = { amount: 115, gst_amount: 5, tax_2_amount: 9.98, tax_total: 14.98 }
const options = [sums, { amount: 691, gst_amount: 32.9, tax_total: 32.9 }, { amount: 0 }]

/** What was agreed on in an estimate, with its taxes and without. Pages and database are held to the same table. */
export const AGREED: [what: string, estimate: Priced, price: number, net: number | null][] = [
  ['an estimate of one thing', sums, 115, 100.02],
  ['the first option, until somebody goes on with another', { ...sums, options }, 115, 100.02],
  ['the option that the office goes on with', { ...sums, options, working_option: 1 }, 691, 658.1],
  ['what the customer chose', { ...sums, options, working_option: 1, chosen_option: 0 }, 115, 100.02],
  ['a choice that costs nothing', { ...sums, options, chosen_option: 2 }, 0, 0],
  ['an option that was taken out since', { ...sums, options, chosen_option: 3 }, 115, 100.02],
  ['a discount above all of it', { amount: -50, gst_amount: 0 }, -50, -50],
  ['an estimate without a price', { amount: null }, 0, null],
  ['halves of a cent', { amount: 10.005, gst_amount: 0.5 }, 10.01, 9.51],
]

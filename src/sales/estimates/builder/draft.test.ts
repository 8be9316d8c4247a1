/*
 * Checks that a stored estimate comes through `draftOf` and then `rowOf` unchanged, in its lines
 * as in its tax names.
 */
import { expect, test } from 'vitest'
import type { WholeEstimate } from '../estimate'
import { draftOf } from './draft'
import { rowOf } from './row'

test.each([
  ['an item', { item: 'Breaker', desc: 'Breaker' }],
  ['an item with its detail', { item: 'Breaker', desc: '40 A' }],
  ['words alone', { item: '', desc: 'Breakers as agreed on site' }],
])('an estimate that is edited keeps %s as it is', (_what, said) => {
  // The amount has to be 2 × 42.1 = 84.2, since `rowOf` works it out anew from quantity and rate.
  const line = { ...said, qty: 2, rate: 42.1, gst: true, pst: false, amount: 84.2 }
  const rates = { gst: 13, pst: 0 }
  const draft = draftOf({ options: [{ line_items: [line] }] } as unknown as WholeEstimate, rates)
  expect(rowOf(draft, { province: 'ON', rates }).options[0]!.line_items).toEqual([line])
})

test('an estimate that is edited keeps the name of a tax that its business charges no more', () => {
  const line_items = [{ item: 'Breaker', desc: 'Breaker', qty: 2, rate: 50, gst: false, pst: true, amount: 100 }]
  const options = [{ line_items, gst_pct: 5, tax_2_pct: 3, tax_2_name: 'Tourism levy (3%)' }]
  // The business charges 7 by now and the option keeps 3. A draft carries no tax names, so the
  // name has to come from the stored options.
  const rates = { gst: 5, pst: 7 }
  const draft = draftOf({ options } as unknown as WholeEstimate, rates)
  expect(rowOf(draft, { province: 'BC', rates }, options)).toMatchObject({ options, tax_2_name: 'Tourism levy (3%)' })
})

/*
 * Checks the way from the form's text to a stored invoice: which fault is told, which lines are
 * kept, which columns follow from the totals and what the catalogue learns. Helpers fill in plain
 * values, so a case names little more than what it is about.
 */
import { expect, test } from 'vitest'
import type { DraftLine } from '../../form/line'
import { totalsOf } from '../../tax'
import type { Draft } from './draft'
import { faultIn, linesToLearn, rowOf, soldLines } from './row'

const line = (desc: string, rate = '0', qty = '1'): DraftLine => ({
  desc,
  description: 'x ',
  qty,
  rate,
  gst: true,
  pst: false,
})
/**
 * These start as empty strings because faultIn and rowOf trim many of them, which would throw on a
 * missing one.
 */
const texts = 'customer custEmail number order date terms due salesperson job subject notes tc payurl'.split(' ')
const draft = (fields: Partial<Draft>) =>
  ({ ...Object.fromEntries(texts.map((name) => [name, ''])), items: [], ...fields }) as Draft

test('what is missing is told one at a time, in the order of the form', () => {
  const form: Partial<Draft> = {}
  // Each step pairs the fault expected now with the fields that mend it for the next. The fifth
  // adds a line that charges 9 but has a blank description, which is still not enough.
  const steps: [string | undefined, Partial<Draft>][] = [
    ['Choose an account.', {}],
    ['Invoice number is required.', { number: ' 1' }],
    ["Enter the customer name you're billing.", { customer: 'Kim' }],
    ['Date is required.', { date: '2026-01-05' }],
    ['Add at least one line item with a description before you save this invoice.', { items: [line(' ', '9')] }],
    ['Add at least one line item with a description before you save this invoice.', { items: [line('Paint')] }],
  ]
  for (const [place, [text, next]] of steps.entries()) {
    // Only the first step runs without a business, since that is no part of the draft.
    expect(faultIn(draft(form), place ? 'firm' : '')?.text).toBe(text)
    Object.assign(form, next)
  }
  expect(faultIn(draft(form), 'firm')).toBe(null)
})

test('lines that neither say nor charge anything are left out', () => {
  // The nameless line stays because 3 times 2.5 charges 7.5. The rate "many" counts as 0, so that
  // line charges nothing and goes.
  expect(soldLines([line(''), line('', '2.5', '3'), line('', 'many'), line(' Paint ', '')])).toEqual([
    { desc: '', description: 'x', qty: 3, rate: 2.5, gst: true, pst: false, amount: 7.5 },
    { desc: 'Paint', description: 'x', qty: 1, rate: 0, gst: true, pst: false, amount: 0 },
  ])
})

test('a tax is named only where it was charged, with its rate as it was typed', () => {
  const terms = { discount: 0, discountType: 'pct' as const, shipping: 0, adjustment: 0 }
  const priced = { qty: 1, rate: 100, gst: false, pst: true }
  const totals = totalsOf([priced], { ...terms, rates: { gst: 5, pst: 9.975 } })
  // 9.975 percent of 100 is 9.975, rounded to 9.98. No line bears the first tax, so its name is
  // null though its rate of 5 is kept.
  expect(rowOf(draft({ number: ' 7 ', order: ' ' }), totals, {})).toMatchObject({
    number: '7',
    order_number: null,
    due_on: null,
    job_id: null,
    gst_pct: 5,
    tax_name: null,
    tax_2_name: 'QST (9.975%)',
    tax_total: 9.98,
    amount: 109.98,
  })
})

// Null means undecided: it comes only where lines start untaxed and neither tax was ticked. One
// tick makes the other's false count as an answer.
test.each([
  ['without a tax where lines start with one', true, [false, false], [false, false]],
  ['that nobody decided on', false, [false, false], [null, null]],
  ['that was ticked', false, [false, true], [false, true]],
])('of a line %s the catalogue learns its taxes as they are known', (_what, startTaxed, [gst, pst], learned) => {
  const [sold] = soldLines([{ ...line('Paint'), gst: gst!, pst: pst! }])
  const [item] = linesToLearn([sold!], startTaxed)
  expect([item!.gst, item!.pst]).toEqual(learned)
})

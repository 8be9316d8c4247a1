/*
 * Checks how a stored invoice becomes the text of the form, and which drafts are worth keeping.
 * Invoices are partial rows cast to whole ones, so a case gives just the columns that it is about.
 */
import { expect, test } from 'vitest'
import type { StoredLine } from '../../../business/lines'
import type { WholeInvoice } from '../invoice'
import { draftOf, isMeaningful } from './draft'

const stored = (fields: Partial<WholeInvoice>) => draftOf(fields as WholeInvoice, { gst: 5, pst: 9.975 })

/**
 * The last column holds the values of the line in the order of its keys: desc, description, qty,
 * rate, gst, pst. Reordering those keys breaks these cases.
 */
const LINES: [what: string, line: StoredLine, invoice: Partial<WholeInvoice>, line_as_read: unknown[]][] = [
  [
    'form',
    { desc: 'Paint', description: 'Two coats', qty: 2, rate: 9.5, gst: false, pst: true },
    { gst_amount: 1 },
    ['Paint', 'Two coats', '2', '9.5', false, true],
  ],
  [
    'estimate',
    { item: 'Paint', desc: 'Paint', qty: 0, rate: 0, gst: true, pst: false },
    {},
    ['Paint', '', '0', '0', true, false],
  ],
  ['change order', { desc: 'Shed', description: 'Shed', rate: 80 }, {}, ['Shed', '', '1', '80', false, false]],
  ['older, taxed by the line', { desc: 'Paint', tax: 5 }, {}, ['Paint', '', '1', '0', true, false]],
  [
    'older, taxed as a whole',
    { desc: 'Paint', tax: 0 },
    { gst_pct: 5, tax_2_amount: 7 },
    ['Paint', '', '1', '0', true, true],
  ],
]

test.each(LINES)('a line of the %s shape', (_what, line, invoice, expected) => {
  const [read] = stored({ ...invoice, line_items: [line] }).items
  expect(Object.values(read!)).toEqual(expected)
})

// A percentage above zero wins over the amount beside it, so 10 with 12.5 reads as 10 percent.
// With neither above zero the type falls back to percent and the field stays empty.
test.each([
  [{ discount_pct: 0, discount_amount: 25 }, ['amt', '25']],
  [{ discount_pct: 10, discount_amount: 12.5 }, ['pct', '10']],
  [{ discount_pct: null, discount_amount: 0 }, ['pct', '']],
])('%o', (fields, expected) => {
  const { discType, discPct } = stored(fields)
  expect([discType, discPct]).toEqual(expected)
})

test('rates that were stored count, also none, and missing ones are those of the business', () => {
  // A stored 0 is kept since only null or undefined gives way to the business's 9.975.
  expect(stored({ gst_pct: 0, tax_2_pct: null })).toMatchObject({ gstRate: '0', pstRate: '9.975', items: [] })
})

// A quantity alone is nothing to lose, while a rate of 12 counts even without a description.
test.each([
  [{ customer: ' ', items: [{ desc: '', rate: '0', qty: '7' }] }, false],
  [{ customer: 'Kim', items: [] }, true],
  [
    {
      customer: '',
      items: [
        { desc: '', rate: '0' },
        { desc: ' ', rate: '12' },
      ],
    },
    true,
  ],
  [{ customer: '', items: [{ desc: 'Paint', rate: '' }] }, true],
])('%o is worth keeping: %s', (draft, meaningful) => expect(isMeaningful(draft as any)).toBe(meaningful))

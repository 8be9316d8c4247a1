/*
 * Checks which facts an item shows and how its tax is worded, dropping blank facts as the joined
 * line does: a rate of 0 shows as $0.00, a null rate not at all.
 */
import { expect, test } from 'vitest'
import { type ItemFacts, itemFacts } from './item-facts'

const CASES: [item: ItemFacts, facts: string][] = [
  [
    { sku: 'HR', category: 'Service', rate: 138, unit: 'Hour', is_gst_eligible: true },
    '#HR · Service · $138.00 · Hour · GST',
  ],
  [{ rate: 0, is_gst_eligible: true, is_pst_eligible: true, tax_pct: 5 }, '$0.00 · GST+PST'],
  [{ rate: null, is_gst_eligible: false }, 'tax-exempt'],
  [{ tax_pct: 13 }, '13% tax'],
  [{ tax_pct: 0 }, ''],
]

test.each(CASES)('%o', (item, facts) => expect(itemFacts(item).filter(Boolean).join(' · ')).toBe(facts))

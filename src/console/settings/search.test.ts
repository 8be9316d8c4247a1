/*
 * Checks which of three settings a typed text finds, and in which order.
 */
import { expect, test } from 'vitest'
import { findSettings } from './search'

const setting = (label: string, section: string, about = '') => ({ label, section, about, element: null })
const ALL = [
  setting('Online payments', 'Online payments', 'Connect your own Stripe, paid exactly.'),
  setting('Default payment terms', 'Numbering & defaults'),
  setting('Lock books on or before', 'Modules & lock'),
]

// Neither capitals, word order nor a double space matter. `stripe` stands only in an explanation,
// `modules` only in a section's name.
test.each([
  ['PAYMENT', ['Online payments', 'Default payment terms']],
  ['terms  default', ['Default payment terms']],
  ['stripe', ['Online payments']],
  ['modules', ['Lock books on or before']],
  ['ledger', []],
])('“%s” finds %o', (typed, found) => {
  expect(findSettings(ALL, typed).map(({ label }) => label)).toEqual(found)
})

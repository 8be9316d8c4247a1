/*
 * Holds nextInvoiceNumber to its fallbacks: a missing prefix becomes INV-, an unusable count
 * becomes 1, and long counts aren't cut.
 */
import { expect, test } from 'vitest'
import { nextInvoiceNumber } from './document-number'

test.each([
  [{}, 'INV-000001'],
  [{ invoice_prefix: '', next_invoice_no: 42 }, '000042'],
  [{ invoice_prefix: null, next_invoice_no: 1234567 }, 'INV-1234567'],
  [{ invoice_prefix: 'W-', next_invoice_no: 'soon' }, 'W-000001'],
])('%o', (settings, number) => expect(nextInvoiceNumber(settings)).toBe(number))

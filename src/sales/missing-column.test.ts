/*
 * Checks which column name, if any, is read out of a failed write's message.
 */
import { expect, test } from 'vitest'
import { missingColumn } from './missing-column'

// The 23502 message names a column too, but its code starts with 23, so the answer must be
// undefined.
test.each([
  ['PGRST204', "Could not find the 'tax_2_pct' column of 'invoices' in the schema cache", 'tax_2_pct'],
  ['42703', 'column "tax_2_name" of relation "invoices" does not exist', 'tax_2_name'],
  [undefined, 'Column shipping does not exist', 'shipping'],
  ['23502', 'null value in column "amount" of relation "invoices" violates not-null constraint', undefined],
  ['P0001', 'The books are locked up to 2026-01-31.', undefined],
])('%s: %s', (code, message, column) => expect(missingColumn({ code, message })).toBe(column))

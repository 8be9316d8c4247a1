/*
 * Runs each message through missingColumn and compares the name that comes back, covering both
 * patterns: a quoted name before "column", and "column … does not exist" with or without quotes
 * and a relation.
 */
import { expect, test } from 'vitest'
import { missingColumn } from './missing-column'

test.each([
  ["Could not find the 'tax_2_pct' column of 'invoices' in the schema cache", 'tax_2_pct'],
  ['column "tax_2_name" of relation "invoices" does not exist', 'tax_2_name'],
  ['Column shipping does not exist', 'shipping'],
  ["The 'moon' column is unknown", 'moon'],
  // What a column refuses must not be left out in silence.
  ['null value in column "amount" of relation "invoices" violates not-null constraint', undefined],
  ['The books are locked up to 2026-01-31.', undefined],
])('%s', (message, column) => expect(missingColumn(message)).toBe(column))

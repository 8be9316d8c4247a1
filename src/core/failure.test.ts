/*
 * Checks on sample messages that a dropped connection is told apart from a refusal, and that each
 * message gets words.
 */
import { expect, test } from 'vitest'
import { explain, isConnectionLost } from './failure'

// `Enter an amount < 500.` stays false because `<` counts only at the very start, where a page
// begins.
test.each([
  ['TypeError: Failed to fetch', true],
  ['<html><head><title>504 Gateway Time-out</title></head></html>', true],
  ['error code: 524', true],
  ['upstream request timeout', true],
  ['', true],
  ['Load failed', true],
  ['The connection dropped. Try again when there is signal.', true],
  ['Receipt upload failed: This is too large for the server.', false],
  ['Enter an amount < 500.', false],
  ['duplicate key value violates unique constraint "invoices_pkey"', false],
])('%j leaves open what became of the request: %s', (message, lost) => {
  expect(isConnectionLost(message)).toBe(lost)
  // Callers take a missing reason for success.
  expect(explain(message)).toBeTruthy()
})

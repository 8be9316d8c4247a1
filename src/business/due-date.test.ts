/*
 * Runs dueDate over the shared table with OWN_TERMS; a null there is expected as an empty string.
 */
import { expect, test } from 'vitest'
import { dueDate } from './due-date'
import { DUE_DATES, OWN_TERMS } from './due-date.cases'

test.each(DUE_DATES)('%s on %s: %s', (terms, issued, due) => {
  expect(dueDate(terms, issued, OWN_TERMS)).toBe(due ?? '')
})

test('nothing is due on an invoice without a date', () => expect(dueDate('Net 30', '')).toBe(''))

/*
 * Checks the day that payment terms give, counted from 2 March 2026.
 */
import { expect, test } from 'vitest'
import { dueDate } from './due-date'

// A net period goes before other days, so 30 beats 10 and gives 1 April.
test.each([
  ['Due on receipt', '2026-03-02'],
  ['Net 30', '2026-04-01'],
  ['2% 10 days, net 30', '2026-04-01'],
  ['Payable within 14 days', '2026-03-16'],
  ['Half now, the rest when done', ''],
  ['', ''],
])('%s', (terms, due) => expect(dueDate(terms, '2026-03-02')).toBe(due))

test('nothing is due on an invoice without a date', () => expect(dueDate('Net 30', '')).toBe(''))

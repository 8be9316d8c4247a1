import { expect, test } from 'vitest'
import { dueDate } from './due-date'

test.each([
  ['Due on receipt', '2026-03-02'],
  ['Net 30', '2026-04-01'],
  ['2% 10 days, net 30', '2026-04-01'],
  ['Payable within 14 days', '2026-03-16'],
  ['Half now, the rest when done', ''],
  ['two weeks ', '2026-03-16'],
  ['Net 30 EOM', '2026-04-16'],
  ['', ''],
])('%s', (terms, due) => {
  const own = [
    { label: 'Two weeks', days: 14 },
    { label: 'Net 30 EOM', days: 45 },
  ]
  expect(dueDate(terms, '2026-03-02', own)).toBe(due)
})

test('nothing is due on an invoice without a date', () => expect(dueDate('Net 30', '')).toBe(''))

/*
 * Checks that `effStatus` works out "overdue" from the due day and a given today, and leaves other
 * states alone.
 */
import { expect, test } from 'vitest'
import { effStatus } from './owed'

test('overdue begins the day after an unpaid invoice was due', () => {
  const today = '2026-03-05'
  for (const [status, due_on, shown] of [
    ['unpaid', '2026-03-05', 'unpaid'],
    ['unpaid', '2026-03-04', 'overdue'],
    ['unpaid', null, 'unpaid'],
    ['paid', '2025-03-04', 'paid'],
    ['draft', '2025-03-04', 'draft'],
  ] as const) {
    // Status and day stand beside the result so that a failure names its case.
    expect([status, due_on, effStatus({ status, due_on }, today)]).toEqual([status, due_on, shown])
  }
})

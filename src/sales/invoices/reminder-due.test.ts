/*
 * Checks when a reminder falls due, with the clock held at 12 May 2026.
 */
import { expect, test } from 'vitest'
import { reminderIsDue } from './reminder-due'

const late = { status: 'unpaid', due_on: '2026-05-01', amount: 100, amount_paid: 0, reminded_at: null }
const on = { reminders_enabled: true, reminder_days: 10 }

// Due on 1 May is 11 days late against the 10 asked, while 3 May makes 9; with no number of days
// set, 5 May just reaches the default of 7.
test.each([
  ['days late as asked', late, on, true],
  ['a day less', { ...late, due_on: '2026-05-03' }, on, false],
  ['reminded last week', { ...late, reminded_at: '2026-05-06T10:00:00Z' }, on, false],
  ['paid but for its status', { ...late, amount_paid: 100 }, on, false],
  ['nothing asked', late, { ...on, reminders_enabled: false }, false],
  ['the usual days', { ...late, due_on: '2026-05-05' }, { reminders_enabled: true, reminder_days: null }, true],
])('%s', (_case, invoice, rules, due) => expect(reminderIsDue(invoice, rules, new Date(2026, 4, 12))).toBe(due))

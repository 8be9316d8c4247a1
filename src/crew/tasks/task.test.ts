/*
 * Checks the order of a task list, the count of late days and the next day of repeating tasks,
 * with today passed in each time so that the results don't hang on when the tests run.
 */
import { expect, test } from 'vitest'
import { _taskNextDue, byUrgency, daysOverdue } from './task'

const task = (name: string, more: object = {}) => ({
  name,
  status: 'open',
  due_date: null,
  priority: null,
  created_at: '2026-03-01T08:00:00+00:00',
  ...more,
})

test('what is late comes first, then what is due next, then what matters most', () => {
  // The finished task has the earliest day and the top priority, and still has to end last. No
  // priority ranks as medium, so between those two the later created_at decides.
  const tasks = [
    task('done', { status: 'done', due_date: '2026-01-01', priority: 'critical' }),
    task('whenever'),
    task('today, low', { due_date: '2026-03-10', priority: 'low' }),
    task('today, of no priority', { due_date: '2026-03-10' }),
    task('today, high', { due_date: '2026-03-10', priority: 'high' }),
    task('today, critical', { due_date: '2026-03-10', priority: 'critical', status: 'in_progress' }),
    task('today, medium, newer', { due_date: '2026-03-10', priority: 'medium', created_at: '2026-03-02T08:00:00' }),
    task('yesterday', { due_date: '2026-03-09', priority: 'low' }),
  ]
  expect(byUrgency(tasks, '2026-03-10').map(({ name }) => name)).toEqual([
    'yesterday',
    'today, critical',
    'today, high',
    'today, medium, newer',
    'today, of no priority',
    'today, low',
    'whenever',
    'done',
  ])
})

test.each([
  ['2026-03-10', 0],
  ['2026-03-09', 1],
  // The clocks change in between.
  ['2026-03-01', 9],
  ['2026-03-11', 0],
  [null, 0],
])('a task due on %s is %i days late on 10 March', (due_date, days) => {
  expect(daysOverdue({ status: 'open', due_date }, '2026-03-10')).toBe(days)
  expect(daysOverdue({ status: 'done', due_date }, '2026-03-10')).toBe(0)
})

test.each([
  ['daily', '2026-03-10', '2026-03-11'],
  ['weekly', '2026-12-28', '2027-01-04'],
  ['biweekly', null, '2026-06-15'],
  ['monthly', '2026-01-31', '2026-03-03'],
  ['monthly', '2028-01-31', '2028-03-02'],
  ['monthly', '2026-12-15', '2027-01-15'],
  ['yearly', '2026-03-10', null],
  ['toString', '2026-03-10', null],
  ['daily', 'soon', null],
  [null, '2026-03-10', null],
])('a %s task due on %s is due again on %s', (rule, from, next) => {
  // Months count from 0, so this is 1 June; the biweekly task without a day gets 1 + 14 = 15 June.
  // 31 January plus a month is 31 February, which runs on to 3 March, or to 2 March in a leap
  // year.
  expect(_taskNextDue(rule, from, new Date(2026, 5, 1, 23, 30))).toBe(next)
})

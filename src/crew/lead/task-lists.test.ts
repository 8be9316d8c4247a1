/*
 * Checks the order and the selection of both task lists on made-up tasks.
 */
import { expect, test } from 'vitest'
import { completedTasks, openTasks } from './task-lists'

/**
 * Starts from an open, low task of sam with no dates of completion, so a test names just what
 * differs.
 */
const task = (name: string, more: object) => ({
  name,
  worker: 'sam',
  status: 'open',
  priority: 'low',
  created_at: '2026-03-02T08:00Z',
  done_at: null,
  completed_at: null,
  reviewed_at: null,
  ...more,
})
/**
 * The order is compared by name alone.
 */
const names = (tasks: { name: string }[]) => tasks.map(({ name }) => name)

test('open tasks come by person, the urgent and then the new ones first', () => {
  // Each task differs from 'old' in what one sorting step looks at; the last two must drop out.
  const tasks = [
    task('old', {}),
    task('new', { created_at: '2026-03-03T08:00Z', status: 'in_progress' }),
    task('urgent', { priority: 'critical', created_at: '2026-03-01T08:00Z' }),
    task('high', { priority: 'high', created_at: '2026-03-01T08:00Z' }),
    task('another’s', { worker: 'ann' }),
    task('done', { status: 'done' }),
    task('not given out', { status: 'triage' }),
  ]
  // String stands in for the lookup of names, so 'ann' comes before 'sam'.
  expect(names(openTasks(tasks, String))).toEqual(['another’s', 'urgent', 'high', 'new', 'old'])
})

test('completed tasks that nobody has looked at come first, then the latest', () => {
  const done = (name: string, done_at: string | null, more = {}) => task(name, { status: 'done', done_at, ...more })
  // 'verified' has the latest date and still ends up last; 'late' has its date in completed_at.
  const tasks = [
    done('verified', '2026-03-05T08:00Z', { reviewed_at: '2026-03-05T09:00Z' }),
    done('early', '2026-03-02T08:00Z'),
    done('late', null, { completed_at: '2026-03-04T08:00Z' }),
    task('open', {}),
  ]
  expect(names(completedTasks(tasks))).toEqual(['late', 'early', 'verified'])
})

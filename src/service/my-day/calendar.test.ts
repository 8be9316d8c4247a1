import { expect, test } from 'vitest'
import { daysBefore, daysOf, monthAt } from './calendar'
import type { Job } from './crew'

test('a month counts jobs with recorded visits, or else with those still to come', () => {
  const month = monthAt(-1, new Date('2026-04-30T12:00'))
  expect([month, daysBefore(month.first)]).toEqual([{ first: '2026-03-01', end: '2026-04-01' }, 6])
  const job = (scheduled_date: string, work_done_at?: string) => ({ id: scheduled_date, scheduled_date, work_done_at })
  const plan = (id: string) => ({ id, frequency: 'weekly', weekday: 2 })
  const days = daysOf(
    month,
    {
      jobs: [job('2026-03-02'), job('2026-03-11', '2026-03-11T20:00:00Z')] as Job[],
      plans: [plan('lawn'), plan('pool')],
      visits: [
        { schedule_id: 'lawn', visit_date: '2026-03-11', status: 'done' },
        { schedule_id: 'lawn', visit_date: '2026-03-04', status: 'skipped' },
      ],
    },
    '2026-03-10',
  )
  expect(days).toHaveLength(31)
  const busy = days.filter(({ count }) => count)
  expect(busy.map(({ date, count, done, expected }) => [date, count, done, expected.map(({ id }) => id)])).toEqual([
    ['2026-03-02', 1, 0, []],
    ['2026-03-04', 1, 0, []],
    ['2026-03-11', 2, 2, ['pool']],
    ['2026-03-18', 2, 0, ['lawn', 'pool']],
    ['2026-03-25', 2, 0, ['lawn', 'pool']],
  ])
})

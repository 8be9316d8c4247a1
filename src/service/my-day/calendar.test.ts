/*
 * Fills March 2026 for one person, with the 10th as today, from two jobs, two weekly plans and
 * three records, and checks the counts of the busy days. Weekday 2 is Wednesday, so both plans
 * fall on the 4th, 11th, 18th and 25th.
 */
import { expect, test } from 'vitest'
import { daysBefore, daysOf, monthAt } from './calendar'
import type { Job } from './crew'
import type { Plan } from './route'

test('a month counts jobs, recorded visits, those still to come and those that nobody has settled', () => {
  const month = monthAt(-1, '2026-04-30')
  // 1 March 2026 is a Sunday, so six days of its week stand before it.
  expect([month, daysBefore(month.first)]).toEqual([{ first: '2026-03-01', end: '2026-04-01' }, 6])
  const job = (scheduled_date: string, work_done_at?: string) => ({ id: scheduled_date, scheduled_date, work_done_at })
  const plan = (id: string) =>
    ({ id, frequency: 'weekly', weekday: 2, worker: 'ana', open_since: '2026-03-04' }) as Plan
  const visit = (day: string, status: string, worker = 'ana') => ({
    schedule_id: 'lawn',
    visit_date: day,
    status,
    worker,
  })
  const days = daysOf(
    month,
    {
      jobs: [
        job('2026-03-02'),
        { ...job('2026-03-11', '2026-03-11T20:00:00Z'), days: [job('2026-03-10', '2026-03-10T20:00:00Z')] },
      ] as Job[],
      plans: [plan('lawn'), plan('pool')],
      visits: [visit('2026-03-11', 'done'), visit('2026-03-04', 'skipped'), visit('2026-03-18', 'planned', 'bea')],
      person: 'ana',
    },
    '2026-03-10',
  )
  expect(days).toHaveLength(31)
  const busy = days.filter(({ count }) => count)
  // On the 4th lawn was skipped and pool has no record: both count, neither as done. On the 18th
  // lawn is bea's, so only pool is left.
  expect(busy.map(({ date, count, done, visits }) => [date, count, done, visits.map(({ plan }) => plan.id)])).toEqual([
    ['2026-03-02', 1, 0, []],
    ['2026-03-04', 2, 0, ['lawn', 'pool']],
    ['2026-03-10', 1, 1, []],
    ['2026-03-11', 3, 2, ['lawn', 'pool']],
    ['2026-03-18', 1, 0, ['pool']],
    ['2026-03-25', 2, 0, ['lawn', 'pool']],
  ])
})

/*
 * Checks `signalsOf` against small answers written by hand, at a fixed moment. Each test spreads
 * `nothing` and fills in only the lists it is about, so whatever shows up in the result comes from
 * those. They cover where a day begins and ends, what labour is charged at, and which work orders
 * wait.
 */
import { expect, test } from 'vitest'
import type { Answer, Person } from './project'
import { signalsOf } from './signals'

const nothing: Answer = {
  jobs: [],
  people: [],
  crew: [],
  tickets: [],
  work: [],
  clocked: [],
  logs: [],
  assessments: [],
  talks: [],
  punch: [],
  permits: [],
  stalled: [],
  work_orders: [],
  materials: [],
  tasks: [],
  billed: [],
}
/**
 * Only the id and the rate are filled in; the cast hides that the other fields are absent.
 */
const person = (id: string, rates: Partial<Person>) => ({ id, bill_rate: null, ...rates }) as Person

// Ten in the evening in Calgary, where it is still the 9th.
const now = new Date('2026-03-10T04:00:00Z')
const calgary = { time_zone: 'America/Edmonton' }

test('today is the day where the business works', () => {
  // Clock-ins are moments and depend on the zone: 05:30 UTC on the 9th is still 23:30 on the 8th
  // in Calgary. Log, expiry and due dates are plain days and are compared as they are.
  const signals = signalsOf(
    {
      ...nothing,
      clocked: [
        { job_id: 'today', clock_in: '2026-03-09T14:00:00Z' },
        { job_id: 'yesterday', clock_in: '2026-03-09T05:30:00Z' },
      ],
      logs: [
        { job_id: 'today', log_date: '2026-03-09' },
        { job_id: 'tomorrow', log_date: '2026-03-10' },
      ],
      talks: [{ job_id: null, day: null, created_at: '2026-03-10T03:00:00Z' }],
      permits: [
        { job_id: 'expired', expiry_date: '2026-03-08' },
        { job_id: 'last day', expiry_date: '2026-03-09' },
        { job_id: 'in 30 days', expiry_date: '2026-04-08' },
        { job_id: 'in 31 days', expiry_date: '2026-04-09' },
      ],
      tasks: [
        { job_id: 'p', priority: 'critical', due_date: '2026-03-09' },
        { job_id: 'p', priority: null, due_date: '2026-03-08' },
      ],
    },
    calgary,
    now,
  )
  expect([...signals.clockedTodayJobs]).toEqual(['today'])
  expect([...signals.loggedTodayJobs]).toEqual(['today'])
  expect(signals.safetyCompanyToday).toBe(true)
  // A permit is still good on its last day, and day 30 is the last that counts as soon, so the one
  // in 31 days is absent.
  expect([...signals.permRiskByJob]).toEqual([
    ['expired', 2],
    ['last day', 1],
    ['in 30 days', 1],
  ])
  // The critical task is due today and so not overdue; the other is overdue without being
  // critical.
  expect(signals.taskByJob.get('p')).toEqual({ overdue: 1, crit: 1 })
})

test('labour is what the paid hours of closed shifts cost and are charged at', () => {
  const worked = (worker: string, hours: number, cost: number) => ({ job_id: 'p', worker, hours, cost })
  const { jobLabor } = signalsOf(
    {
      ...nothing,
      people: [person('own rate', { bill_rate: 90 }), person('never charged', { bill_rate: 0 }), person('markup', {})],
      work: [
        worked('own rate', 17, 510),
        worked('never charged', 1, 30),
        worked('markup', 1, 20),
        worked('left long ago', 1, 0),
      ],
    },
    { default_labor_markup: 1.5 },
    now,
  )
  // Revenue is 17 × 90 = 1530 plus 20 × 1.5 = 30. A rate of 0 is kept and not replaced by the
  // markup, which would add 45. Somebody unknown still adds the hour.
  expect(jobLabor.get('p')).toEqual({ h: 20, cost: 560, rev: 1560 })
})

test('a work order that is billed in part counts while it has lines left', () => {
  const order = (job_id: string, status: string, ...billed: boolean[]) => ({
    job_id,
    status,
    created_at: '2026-03-01',
    line_items: billed.map((is) => ({ billed: is })),
  })
  const { woByJob } = signalsOf(
    {
      ...nothing,
      work_orders: [
        order('p', 'partially_invoiced', true, false, false),
        order('p', 'pending_review', true),
        order('done', 'partially_invoiced', true),
      ],
    },
    {},
    now,
  )
  // The first order adds its 2 open lines. The second waits for review with nothing open, so its 1
  // line counts in full. The one billed completely is left out.
  expect([...woByJob]).toEqual([['p', { n: 2, lines: 3, oldest: '2026-03-01' }]])
})

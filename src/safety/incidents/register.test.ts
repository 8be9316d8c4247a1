/*
 * Checks how shifts, daily logs and logged incidents turn into the three safety figures. Each case
 * in the table names its sources and the expected open count, recordable count and days since the
 * last accident. All dates are reckoned from one fixed moment, so the results don't depend on the
 * day the tests run.
 */
import { expect, test } from 'vitest'
import type { Firm } from '../hub/firm'
import { type Incident, openOf, rateOf, registerOf, type Sources, streakOf } from './register'

/**
 * Months count from 0, so this is 10 March 2026 at 15:00 local time.
 */
const now = new Date(2026, 2, 10, 15)
/**
 * At 09:00, six hours before the time of day in now, so that rounding down gives exactly the days
 * asked for, even across a clock change of an hour. Days below 1 roll back into earlier months: 40
 * days ago is 29 January.
 */
const daysAgo = (days: number) => new Date(2026, 2, 10 - days, 9).toISOString()
const firm = {
  people: new Map([['sam', { id: 'sam', full_name: 'Sam', trade: 'Plumber' }]]),
  jobs: [],
  today: [],
} as unknown as Firm

const logged = (days: number, incident: Partial<Incident>) =>
  ({ status: 'open', worker: 'sam', occurred_at: daysAgo(days), ...incident }) as Incident
/**
 * It has no clock_out, so the register gives it no hours, and no logged incident, which makes it
 * recordable whatever its severity was.
 */
const injury = (days: number) => ({
  id: '',
  worker: 'sam',
  job_id: null,
  clock_in: daysAgo(days),
  clock_out: null,
  task_notes: null,
  flagged_review: true,
})
const nothing: Sources = { shifts: [], logs: [], incidents: [] }

// What each counts in: the incidents of 30 days, the recordable ones of a year, and the days since the last accident.
test.each<[string, Partial<Sources>, [open: number, recordable: number, days: number | undefined]]>([
  ['nothing', {}, [0, 0, undefined]],
  [
    'a near miss from the field',
    { incidents: [logged(3, { category: 'near_miss', severity: 'near_miss' })] },
    [1, 0, undefined],
  ],
  [
    'one that the office named otherwise',
    { incidents: [logged(3, { kind: 'near_miss', category: 'Slip' })] },
    [1, 0, undefined],
  ],
  ['first aid', { incidents: [logged(3, { severity: 'first_aid' })] }, [1, 0, 3]],
  ['a resolved treatment', { incidents: [logged(3, { severity: 'medical', status: 'resolved' })] }, [1, 1, 3]],
  ['a hazard without an injury', { incidents: [logged(40, { severity: null })] }, [0, 0, 40]],
  ['an injured shift', { shifts: [injury(31)] }, [0, 1, 31]],
  ['an injury a year and more ago', { shifts: [injury(366)] }, [0, 0, 366]],
  [
    'an incident in a daily log',
    { logs: [{ id: '', job_id: null, log_date: '2026-03-09', incident_detail: null }] },
    [1, 1, 1],
  ],
])('%s', (_what, sources, [open, recordable, days]) => {
  // With 200,000 hours worked the rate equals the number of recordable entries, so the table can
  // give plain counts. The days are undefined where streakOf returns null.
  const entries = registerOf({ ...nothing, ...sources }, firm)
  expect([openOf(entries, now), rateOf(entries, 200_000, now), streakOf(entries, now.getTime())?.days]).toEqual([
    open,
    recordable,
    days,
  ])
})

test('without hours there is no rate, and each trade has its own days', () => {
  const entries = registerOf({ ...nothing, shifts: [injury(2), injury(20)] }, firm)
  expect(rateOf(entries, 0, now)).toBeNull()
  // Both shifts are the plumber's. The newer one decides, so the trade has 2 days and not 20.
  expect(streakOf(entries, now.getTime())?.trades).toEqual(new Map([['Plumber', 2]]))
})

/*
 * Checks the rules for planning, wording and billing visits, mostly as tables: a row holds the
 * input in short form next to what is expected, and a loop runs the functions on it. Today is
 * handed in where days are worked out, so those results don't hang on the clock.
 */
import { expect, test } from 'vitest'
import { groupVisits, isDue } from './billing'
import { frequencyLabel, upcomingVisits } from './dates'
import { plannedVisits } from './planned'

// A Wednesday.
const TODAY = '2026-03-04'

// Biweekly from 2025-12-21 shows how the rhythm is kept: 2026-03-30 is 99 days on, which makes 8
// steps of 14 when rounded up, so the next visit is day 112, 2026-04-12. Semimonthly 20 means 20
// and 35, and the latter is cut to the 31st. Semimonthly 28 in February gives the 28th twice,
// which counts once.
test('a plan has its visits in its rhythm, from today to the end of the window', () => {
  for (const [plan, today, days, visits] of [
    ['weekly 0 from 2026-03-04', TODAY, 14, '2026-03-09 2026-03-16'],
    ['weekly 0', TODAY, 5, '2026-03-09'],
    ['weekly 2', TODAY, 7, '2026-03-04 2026-03-11'],
    ['weekly 6 from 2026-04-01', TODAY, 35, '2026-04-05'],
    // Two weeks are counted in days, also where the clocks change and a year ends.
    ['biweekly 2 from 2026-02-11', TODAY, 14, '2026-03-11'],
    ['biweekly 6 from 2025-12-21', '2026-03-30', 20, '2026-04-12'],
    ['monthly 31', '2026-02-01', 92, '2026-02-28 2026-03-31 2026-04-30'],
    ['monthly 31', '2028-02-01', 28, '2028-02-29'],
    ['monthly 5 from 2026-03-10', TODAY, 40, '2026-04-05'],
    ['monthly 3 from 2026-06-01', TODAY, 120, '2026-06-03'],
    ['semimonthly 1', TODAY, 30, '2026-03-16 2026-04-01'],
    ['semimonthly 20', TODAY, 30, '2026-03-20 2026-03-31'],
    ['semimonthly 14', '2026-02-01', 27, '2026-02-14 2026-02-28'],
    ['semimonthly 28', '2026-02-01', 27, '2026-02-28'],
    ['yearly 1', TODAY, 400, ''],
    ['weekly 0 from soon', TODAY, 14, ''],
  ] as const) {
    // The one number serves as weekday and as day of the month, since a frequency reads just one
    // of the two.
    const [, frequency, day, start_date] = /^(\w+) (\d+)(?: from (.+))?$/.exec(plan)!
    const rhythm = { frequency, weekday: Number(day), day_of_month: Number(day), start_date }
    // The plan and today stand on both sides so that a failing row names itself.
    expect([plan, today, upcomingVisits(rhythm, days, today).join(' ')]).toEqual([plan, today, visits])
  }
})

test('how often, in words', () => {
  const plans = [
    { frequency: 'weekly', weekday: 6 },
    { frequency: 'biweekly', weekday: null },
    { frequency: 'semimonthly', day_of_month: 10 },
    { frequency: 'monthly' },
    { frequency: 'daily' },
    {},
  ]
  // A weekday of null counts as 0, Monday, and a missing day of the month as 1. An unknown
  // frequency is shown as it is.
  expect(plans.map(frequencyLabel)).toEqual([
    'Weekly · Sun',
    'Bi-weekly · Mon',
    'Semi-monthly · 10 & +15',
    'Monthly · day 1',
    'daily',
    '—',
  ])
})

test('what is neither done nor skipped stays in view, on its new day and with whoever was given it', () => {
  const visit = (visit_date: string, more: object = {}) => ({ schedule_id: 'plan', visit_date, worker: 'ana', ...more })
  const since = { open_since: '2026-02-18' }
  // Expected days are month and day, with a name only where it isn't ana. The window ends on
  // 03-11. A visit moved to 04-30 still shows, as its planned date lies before that end, while the
  // record of 04-08 lies beyond it both ways and doesn't.
  for (const [planned, records, more] of [
    ['03-04, 03-11', []],
    ['02-18, 02-25, 03-04, 03-11', [], since],
    ['03-04, 03-11', [visit('2026-02-18', { status: 'done' }), visit('2026-02-25', { status: 'skipped' })], since],
    // Begun last night, and moved before anybody kept count.
    ['01-07, 03-03, 03-04, 03-11', [visit('2026-03-03', { status: 'started' }), visit('2026-01-07')]],
    ['03-05 ben, 03-11', [visit('2026-03-04', { moved_to: '2026-03-05', worker: 'ben' })]],
    ['03-04, 03-11, 04-30', [visit('2026-02-25', { moved_to: '2026-04-30' })]],
    ['02-18, 03-04, 03-06, 03-11', [visit('2026-02-25', { moved_to: '2026-03-06', status: 'done' })], since],
    ['03-03, 03-04, 03-11', [visit('2026-04-01', { moved_to: '2026-03-03' }), visit('2026-04-08')]],
    ['03-04 nobody, 03-11', [visit('2026-03-04', { worker: null })]],
    ['03-04', [visit('2026-03-04', { status: 'started' }), visit('2026-03-11')], { active: false }],
  ] as [string, ReturnType<typeof visit>[], object?][]) {
    // Weekday 2 is Wednesday, the same as TODAY, so today is itself a planned day.
    const plan = { id: 'plan', frequency: 'weekly', weekday: 2, worker: 'ana', ...more }
    const shown = plannedVisits([plan], records, 7, TODAY).map(
      ({ day, worker }) => day.slice(5) + (worker === 'ana' ? '' : ` ${worker ?? 'nobody'}`),
    )
    expect(shown.join(', ')).toBe(planned)
  }
})

test('finished visits are billed by customer', () => {
  const plans = Object.fromEntries(
    [
      { id: 'lawn', customer_id: 'c1', customer_name: 'Ada' },
      { id: 'pool', customer_id: 'c1', customer_name: 'Ada Byron' },
      { id: 'walk', customer_name: ' Bo ' },
      { id: 'snow', customer_name: 'bo' },
    ].map((plan) => [plan.id, plan]),
  )
  const visits = [
    { schedule_id: 'lawn', price: 10.1 },
    { schedule_id: 'walk', price: 0 },
    { schedule_id: 'pool', price: 20.2 },
    { schedule_id: 'snow', price: 7 },
    { schedule_id: 'gone', price: 0 },
  ]
  // Plans without a customer id go together by name, whatever its case and outer spaces, and the
  // first name met is shown. A visit of an unknown plan gets the dash. Added as floats, 10.1 and
  // 20.2 give 30.299999999999997, so the total has to be rounded.
  expect(groupVisits(visits, plans).map(({ name, visits, total }) => [name, visits.length, total])).toEqual([
    ['Ada', 2, 30.3],
    [' Bo ', 2, 7],
    ['—', 1, 0],
  ])
})

test('a visit is due at once, or when its week or month is over', () => {
  // Weeks begin on Monday: 2026-03-08 is a Sunday, so its week is over on the 9th, while a visit
  // on the 9th has just begun a new one.
  for (const [visit, period, today, due] of [
    ['2026-03-04', null, TODAY, true],
    ['2026-03-08', 'weekly', '2026-03-09', true],
    ['2026-03-09', 'weekly', '2026-03-09', false],
    ['2026-03-02', 'weekly', '2026-03-08', false],
    ['2026-02-28', 'monthly', '2026-03-01', true],
    ['2026-03-01', 'monthly', '2026-03-31', false],
  ] as const) {
    expect([visit, period, today, isDue(visit, period, today)]).toEqual([visit, period, today, due])
  }
})

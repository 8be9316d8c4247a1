/*
 * Checks the arithmetic of worked time with a small made-up team and fixed times, without browser
 * or database: which shifts fall in a range, what they sum to and print as, and in what order the
 * crew is listed. `now` is passed in wherever a shift still runs, so the results don't depend on
 * the day of the test. In `team` just `sam` has a pay rate.
 */
import { expect, test } from 'vitest'
import { nobody, type Person, type Shift, type Team } from '../team'
import { _teAgg, type CrewTime, daysBetween, isInRange, linesOf, sumOf, timesheet } from './lines'

/** A local time of March 2026, so that the cases hold wherever they run. */
const at = (day: number, hour: number, minute = 0) => new Date(2026, 2, day, hour, minute).toISOString()

const shift = (details: Partial<Shift>): Shift => ({ id: 's', worker: 'sam', approved: false, ...details }) as Shift

const team: Team = {
  ...nobody,
  nameOf: new Map([
    ['sam', 'Sam Okafor'],
    ['ada', 'Ada Moss'],
    ['lena', 'Lena Fuchs'],
  ]),
  byId: new Map([['sam', { pay_rate: 32.5 } as Person]]),
  jobById: new Map([['row', { id: 'row', name: 'Kensington Row', lead_worker: null }]]),
}

test('a range holds its last day to the end and is open where a day is missing', () => {
  const starts = [at(9, 23, 59), at(10, 0), at(11, 23, 59), at(12, 0)]
  // Answers with positions in `starts`; the inner `at` is that index and hides the helper of the
  // same name.
  const within = (from: string, to: string) =>
    starts.flatMap((clock_in, at) => (isInRange(shift({ clock_in }), daysBetween(from, to)) ? at : []))
  // Midnight at the start of the 10th is in and midnight at the start of the 12th is out, as the
  // end of a range is exclusive.
  expect(within('2026-03-10', '2026-03-11')).toEqual([1, 2])
  expect(within('', '2026-03-10')).toEqual([0, 1])
  expect(within('2026-03-12', '')).toEqual([3])
  expect(within('', '')).toHaveLength(4)
})

test('hours are paid hours, up to now for who is still there, and count once the office knows of them', () => {
  const shifts = [
    shift({ clock_in: at(11, 9), clock_out: null }),
    shift({ clock_in: at(10, 7), clock_out: at(10, 15, 30), job_id: 'row', in_lat: 51.05, in_lng: -114.1 }),
    shift({ clock_in: at(9, 7), clock_out: at(9, 15), worker_added: true, flagged_review: true }),
    shift({ clock_in: at(8, 7), clock_out: at(8, 11), worker_added: true, approved: true, worker: 'ada' }),
  ]
  const lines = linesOf(shifts, team, { auto_lunch: true }, new Date(2026, 2, 11, 10, 30))
  // The shift of the 9th isn't approved, so it is counted and flagged but brings neither hours nor
  // cost. The 8.5 hours of the 10th lose half an hour to lunch, which leaves 1.5 + 8 hours at
  // 32.5; the other 4 have no rate.
  expect(sumOf(lines)).toEqual({ shifts: 4, hours: 1.5 + 8 + 4, cost: 9.5 * 32.5, open: 1, flagged: 1 })
  expect(timesheet(lines, team).slice(1)).toEqual([
    ['Sam Okafor', expect.any(String), expect.any(String), '', '1.50', 32.5, '48.75', '', '', ''],
    [
      'Sam Okafor',
      expect.any(String),
      expect.any(String),
      expect.any(String),
      '8.00',
      32.5,
      '260.00',
      'Kensington Row',
      51.05,
      -114.1,
    ],
    ['Sam Okafor', expect.any(String), expect.any(String), expect.any(String), '', 32.5, '', '', '', ''],
    ['Ada Moss', expect.any(String), expect.any(String), expect.any(String), '4.00', '', '', '', '', ''],
  ])
})

test('the crew begins with who is on the clock, then who has something to review, with the hours of all their shifts', () => {
  const time = (worker: string, more: Partial<CrewTime> = {}): CrewTime => ({
    worker,
    count: 1,
    open: 0,
    flagged: 0,
    hours: 7.5,
    cost: 0,
    running: [],
    ...more,
  })
  const crew = _teAgg(
    [
      time('gone', { hours: 4 }),
      time('ada'),
      time('lena', { flagged: 1 }),
      time('sam', { count: 3, open: 1, hours: 7.5 + 7, cost: 400, running: [at(11, 7)] }),
    ],
    team,
    undefined,
    new Date(2026, 2, 11, 13),
  )
  // The running shift adds 6 hours, from 7:00 to 13:00, and 195 to the cost. `gone` isn't in the
  // team, so it is listed as Worker.
  expect(crew.map(({ name, sum }) => [name, sum.hours, sum.cost])).toEqual([
    ['Sam Okafor', 7.5 + 7 + 6, 400 + 6 * 32.5],
    ['Lena Fuchs', 7.5, 0],
    ['Ada Moss', 7.5, 0],
    ['Worker', 4, 0],
  ])
})

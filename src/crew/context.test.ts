/*
 * Checks how `contextOf` turns the backend's facts into what the crew app shares, and which job
 * `likelyJobs` and `whereNext` put first. Most tests pass a fixed `NOW` and a few facts laid over
 * empty ones. The test of `likelyJobs` differs: that function reads the real day and the shared
 * `crew`, so its dates are counted from `today()` and its jobs are written into `crew.myJobs`.
 */
import { expect, test } from 'vitest'
import { dayAfter } from '../business/calendar'
import { contextOf, crew, type Facts, type Job, likelyJobs, today, whereNext } from './context'

const facts: Facts = {
  profile: {},
  selves: [],
  tickets: [],
  jobs: [],
  crewOf: [],
  settings: null,
  platform: {},
  brand: null,
}
/**
 * Without a zone this is local time, half an hour before midnight. Anything that took the UTC date
 * instead would already be at 3 March in American zones.
 */
const NOW = new Date('2026-03-02T23:30')
const context = (more: Partial<Facts>) => contextOf({ id: 'me' }, { ...facts, ...more }, NOW)

test('the employer’s radius comes before the platform’s, and none is not zero', () => {
  const platform = { default_geofence_radius_meters: 300 }
  // 500 metres is the fallback in `contextOf` when neither the employer nor the platform sets a
  // radius.
  expect(context({}).geoRadius).toBe(500)
  expect(context({ platform }).geoRadius).toBe(300)
  expect(context({ platform, settings: { geofence_radius_m: 120 } }).geoRadius).toBe(120)
  // A radius of 0 has to stay 0, while a missing one becomes null.
  const jobs = [
    { id: 'a', name: 'A', lat: 1, lng: 2, geofence_radius_m: 0 },
    { id: 'b', name: 'B' },
  ]
  expect(context({ jobs }).jobCoord).toEqual({
    a: { lat: 1, lng: 2, radius: 0 },
    b: { lat: null, lng: null, radius: null },
  })
})

test('whose jobs they are', () => {
  const jobs = [
    { id: 'led', name: '', lead_worker: 'me', led: true },
    { id: 'visited', name: '', lead_worker: 'me', led: false },
    { id: 'given', name: '', assigned_to: 'me' },
    { id: 'crewed', name: '', lead_worker: 'you' },
    { id: 'other', name: '' },
  ]
  // `crewed` is led by somebody else and counts only through `crewOf`; `gone` has no job to match
  // and drops out. `ledJobs` goes by `led` alone, so `visited` isn't in it although its
  // `lead_worker` is the person.
  const { myJobIds, ledJobs } = context({ jobs, crewOf: ['crewed', 'gone'] })
  expect([[...myJobIds], ledJobs.map(({ id }) => id)]).toEqual([['led', 'visited', 'given', 'crewed'], ['led']])
})

test('people are likely at their projects and at what is planned for today, then at what isn’t over yet', () => {
  const visit = (id: string, days: number, more = {}) => {
    return { id, name: '', began_as_visit: true, scheduled_date: dayAfter(today(), days), ...more }
  }
  // Only the presence of this time matters to the ranking, not its date.
  const done = { work_done_at: '2026-03-02T12:00Z' }
  // Ranks by `likelyJobs`: an open project or a visit of today 0, a visit of today that is done 1,
  // an unfinished visit of another day 2, a finished or settled one 3, a closed project 3. The
  // sort is stable, so equal ranks keep the order of this list: `project` stands before `today`
  // here and in the result. `project` has a `work_done_at` and still gets 0, since only `closed`
  // ends a project.
  crew.myJobs = [
    visit('weeks ago', -20, done),
    visit('given up', -19, { settled: true }),
    visit('tomorrow', 1),
    visit('left open', -1),
    visit('done today', 0, done),
    { id: 'finished project', name: '', closed: true },
    { id: 'project', name: '', ...done },
    visit('today', 0),
  ]
  expect(likelyJobs().map(({ id }) => id)).toEqual([
    ...['project', 'today', 'done today'],
    ...['tomorrow', 'left open'],
    ...['weeks ago', 'given up', 'finished project'],
  ])
})

const TODAY = '2026-03-02'
/**
 * `at('09:00')` gives `2026-03-02T09:00`, local time like `NOW`, so the two can be compared in any
 * zone.
 */
const at = (time: string) => (time.includes('T') ? time : `${TODAY}T${time}`)
const visit = (id: string, more: Partial<Job> = {}): Job => {
  return { id, name: '', assigned_to: 'me', began_as_visit: true, scheduled_date: TODAY, ...more }
}
/**
 * Differs from `visit` in lacking `began_as_visit` and a date; `whereNext` takes a project without
 * a date as under way.
 */
const project = (id: string, more: Partial<Job> = {}): Job => ({ id, name: '', assigned_to: 'me', ...more })
/**
 * Known to the context but not one of the person's own jobs, so `whereNext` can answer it only
 * when the last shift, begun today, was there.
 */
const theirs = project('theirs', { assigned_to: 'you' })
/** When somebody clocked in, and where; the newest first. */
type Begun = [string, string | null][]

// Each case gives the jobs, the shifts and the expected id, where an empty string means no
// specific job. The groups take the steps of `whereNext` from last to first: the likeliest own
// job, then where the person clocked in today, then where they have set out for. In "they have
// clocked in elsewhere since", `v` was reached at 11:30, but the shift at `a` began at 12:00, so
// the way no longer counts and `a` wins.
test.each<[string, Job[], Begun, string]>([
  ['the oldest project comes first', [visit('v'), project('a'), project('b')], [], 'a'],
  ['the project of yesterday', [project('a'), project('b')], [['2026-03-01T08:00', 'b']], 'b'],
  ['work for others was yesterday', [theirs, project('a'), project('b')], [['2026-03-01T08:00', 'theirs']], 'a'],
  ['a night shift has gone on past midnight', [project('a'), project('b')], [['2026-03-01T22:00', 'b']], 'b'],
  [
    'nothing finished, on hold or of a later day',
    [
      ...[project('a', { closed: true }), project('b', { status: 'On Hold' })],
      ...[project('c', { scheduled_date: '2026-03-03' }), visit('d', { scheduled_date: '2026-03-03' })],
      ...[visit('e', { work_done_at: at('09:00') }), visit('f', { scheduled_date: '2026-03-01' }), theirs],
    ],
    [['2026-03-01T08:00', 'a']],
    '',
  ],
  [
    'visits go by their hour',
    [visit('no hour'), visit('late', { scheduled_start_time: '13:00' }), visit('v', { scheduled_start_time: '08:30' })],
    [],
    'v',
  ],

  ['they clocked in elsewhere today', [project('a'), theirs], [[at('08:00'), 'theirs']], 'theirs'],
  ['they clocked in at no specific job today', [project('a')], [[at('08:00'), null]], ''],
  ['that project is finished by now', [project('a', { closed: true }), project('b')], [[at('08:00'), 'a']], 'b'],
  ['that job has been archived', [project('b')], [[at('08:00'), 'gone']], 'b'],
  ['that visit is done', [visit('v', { work_done_at: at('09:00') }), visit('w')], [[at('08:00'), 'v']], 'w'],
  ['they have begun there again', [visit('v', { work_done_at: at('09:00') }), visit('w')], [[at('10:00'), 'v']], 'v'],
  [
    'that visit is done for today and goes on tomorrow',
    [
      visit('v', { scheduled_date: '2026-03-03', days: [{ scheduled_date: TODAY, work_done_at: at('09:00') }] }),
      visit('w'),
    ],
    [[at('08:00'), 'v']],
    'w',
  ],

  ['they are on their way', [project('a'), visit('v', { en_route_at: at('11:00') })], [[at('08:00'), 'a']], 'v'],
  [
    'they have clocked in elsewhere since',
    [project('a'), visit('v', { en_route_at: at('11:00'), arrived_at: at('11:30') })],
    [[at('12:00'), 'a']],
    'a',
  ],
  [
    'of two ways the latest counts',
    [visit('v', { arrived_at: at('11:00') }), visit('w', { en_route_at: at('10:00') }), visit('x')],
    [],
    'v',
  ],
  [
    'a colleague is on the way to a project of both',
    [project('a'), project('both', { assigned_to: 'you', scheduled_date: TODAY, arrived_at: at('09:00') })],
    [[at('08:00'), 'a']],
    'a',
  ],
  [
    'they set out today for a visit that was left over',
    [project('a'), visit('v', { scheduled_date: '2026-03-01', en_route_at: at('11:00') })],
    [[at('08:00'), 'a']],
    'v',
  ],
  [
    'a project that was planned for yesterday is no visit',
    [project('a'), project('b', { scheduled_date: '2026-03-01', arrived_at: at('11:00') })],
    [[at('08:00'), 'a']],
    'a',
  ],
  ['the way was yesterday’s', [visit('v', { scheduled_date: '2026-03-01', en_route_at: '2026-03-01T15:00' })], [], ''],
])('where somebody is about to work: %s', (_case, jobs, begun, expected) => {
  // The time of clocking in serves as the id as well.
  const lastTes = begun.map(([clock_in, job_id]) => ({ id: clock_in, clock_in, job_id }))
  // `crewOf` makes `both` one of the person's own jobs though it is assigned to a colleague. Its
  // arrival time mustn't count as theirs, which is what that case checks.
  expect(whereNext({ ...context({ jobs, crewOf: ['both'] }), lastTes }, NOW)).toBe(expected)
})

test('tickets are good through their last day; only an apprentice needs a second signature', () => {
  // At 23:30 on 2 March a ticket that expires that day still holds. One without an expiry date
  // holds, too, but not if `is_verified` is false.
  const tickets = [
    { type: 'today', expiry_date: '2026-03-02' },
    { type: 'yesterday', expiry_date: '2026-03-01' },
    { type: 'for good' },
    { type: 'doubtful', is_verified: false },
  ]
  expect(context({ tickets }).myTickets).toEqual(['today', 'for good'])
  // With both marks set, `myTier` takes the higher one, while `canSignOff` looks at
  // `is_apprentice` alone and stays false.
  expect(context({ profile: { is_journeyman: true, is_apprentice: true } })).toMatchObject({
    myTier: 'journeyman',
    canSignOff: false,
  })
  // With no settings at all, overtime is off and its daily limits fall back to 8 and 12 hours.
  expect(context({})).toMatchObject({ myTier: null, canSignOff: true, otOn: false, otReg: 8, otDbl: 12 })
})

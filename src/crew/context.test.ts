import { expect, test } from 'vitest'
import { dayAfter } from '../business/calendar'
import { contextOf, crew, type Facts, likelyJobs, today } from './context'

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
const NOW = new Date('2026-03-02T23:30')
const context = (more: Partial<Facts>) => contextOf({ id: 'me' }, { ...facts, ...more }, NOW)

test('the employer’s radius comes before the platform’s, and none is not zero', () => {
  const platform = { default_geofence_radius_meters: 300 }
  expect(context({}).geoRadius).toBe(500)
  expect(context({ platform }).geoRadius).toBe(300)
  expect(context({ platform, settings: { geofence_radius_m: 120 } }).geoRadius).toBe(120)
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
  const { myJobIds, ledJobs } = context({ jobs, crewOf: ['crewed', 'gone'] })
  expect([[...myJobIds], ledJobs.map(({ id }) => id)]).toEqual([['led', 'visited', 'given', 'crewed'], ['led']])
})

test('people are likely at their projects and at what is planned for today, then at what isn’t over yet', () => {
  const visit = (id: string, days: number, more = {}) => {
    return { id, name: '', began_as_visit: true, scheduled_date: dayAfter(today(), days), ...more }
  }
  const done = { work_done_at: '2026-03-02T12:00Z' }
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

test('tickets are good through their last day; only an apprentice needs a second signature', () => {
  const tickets = [
    { type: 'today', expiry_date: '2026-03-02' },
    { type: 'yesterday', expiry_date: '2026-03-01' },
    { type: 'for good' },
    { type: 'doubtful', is_verified: false },
  ]
  expect(context({ tickets }).myTickets).toEqual(['today', 'for good'])
  expect(context({ profile: { is_journeyman: true, is_apprentice: true } })).toMatchObject({
    myTier: 'journeyman',
    canSignOff: false,
  })
  expect(context({})).toMatchObject({ myTier: null, canSignOff: true, otOn: false, otReg: 8, otDbl: 12 })
})

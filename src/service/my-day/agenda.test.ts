/*
 * Checks how agendaOf spreads jobs and tasks over past days, today, the week ahead, finished work
 * and undated sites, which job nextJob picks from that, and what isReported accepts. The time is
 * passed in as NOW, so the results don't depend on the day the tests run. The builders set only
 * the fields a case needs and cast the rest, so code that reads another field finds it undefined
 * here.
 */
import { expect, test } from 'vitest'
import { agendaOf, type Entry, isReported, nextJob } from './agenda'
import type { Job, Task } from './crew'

const NOW = new Date('2026-03-04T12:00Z')
const job = (name: string, scheduled_date: string | null, more: Partial<Job> = {}): Job =>
  ({ id: name, name, scheduled_date, ...more }) as Job
const task = (title: string, due_date: string | null, status = 'open') => ({ title, due_date, status }) as Task
const names = (entries: Entry[]) =>
  entries.map((entry) => ('job' in entry ? entry.job.name : entry.task.title)).join(', ')

test('the day and the week ahead, timed work first, then jobs before tasks', () => {
  const { left, today, ahead, finished, sites } = agendaOf(
    [
      job('any time', '2026-03-04'),
      job('afternoon', '2026-03-04', { scheduled_start_time: '13:00' }),
      job('morning', '2026-03-04', { scheduled_start_time: '08:30' }),
      job('in a week', '2026-03-11'),
      job('later', '2026-03-12'),
      job('never done', '2026-03-03'),
      job('on site at midnight', '2026-03-02', { arrived_at: '2026-03-03T04:00:00Z' }),
      job('billed since', '2026-03-03', { settled: true }),
      job('just finished', '2026-03-01', { work_done_at: '2026-03-01T20:00:00Z' }),
      job('long finished', '2026-02-28', { work_done_at: '2026-03-01T10:00:00Z' }),
      job('site', null),
      job('two days', '2026-03-12', { days: [{ scheduled_date: '2026-03-04', work_done_at: '2026-03-04T17:00:00Z' }] }),
      job('left unsaid', '2026-03-04', { days: [{ scheduled_date: '2026-02-26', work_done_at: null }] }),
    ],
    [
      task('sweep', '2026-03-04'),
      task('call', '2026-03-11'),
      task('done', '2026-03-04', 'done'),
      task('someday', null),
      task('late', '2026-03-03'),
    ],
    '2026-03-04',
    NOW,
  )
  // 'on site at midnight' has an arrival but no end, so it is still left over; 'billed since' is
  // settled and drops out.
  expect(left.map(({ day, entries }) => `${day}: ${names(entries)}`)).toEqual([
    '2026-03-02: on site at midnight',
    '2026-03-03: never done, late',
  ])
  expect(names(today)).toBe('morning, afternoon, any time, left unsaid, sweep')
  // The seventh day after 4 March is the 11th, the last one shown, so 'later' on the 12th appears
  // nowhere.
  expect(ahead.map(({ day, entries }) => `${day}: ${names(entries)}`)).toEqual(['2026-03-11: in a week, call'])
  // The limit is 72 hours before NOW: 'just finished' ended 64 hours earlier and stays, 'long
  // finished' 74 hours and goes. 'left unsaid' has an earlier day with no end noted, which is kept
  // whatever its age.
  expect([finished, sites].map((jobs) => jobs.map(({ name }) => name))).toEqual([
    ['just finished', 'two days', 'left unsaid'],
    ['site'],
  ])
})

test('the next job is the one that was begun, whatever its day', () => {
  const next = (...jobs: Job[]) => nextJob(agendaOf(jobs, [], '2026-03-04', NOW))?.name
  const [done, planned, ahead] = [
    job('done', '2026-03-04', { work_done_at: '2026-03-04T10:00:00Z' }),
    job('planned', '2026-03-04'),
    job('ahead', '2026-03-05'),
  ]
  expect(next(done, planned, ahead)).toBe('planned')
  // Being on the way outranks the day: tomorrow's job comes before the one still planned for
  // today.
  expect(next(done, planned, { ...ahead, en_route_at: '2026-03-04T11:00:00Z' })).toBe('ahead')
  expect(next(planned, job('last night', '2026-03-03', { arrived_at: '2026-03-04T04:00:00Z' }))).toBe('last night')
  // Tomorrow's job has not been begun, and the fallback looks only at today, where everything is
  // done.
  expect(next(done, ahead)).toBeUndefined()
})

test('a note on arrival alone is no report', () => {
  const filed = { report_at: '2026-03-04T12:00:00Z' }
  // Each case has a report_at, so only the content of the report decides.
  for (const [report, reported] of [
    [{ arrival_notes: 'Wet' }, false],
    [{ followup: true }, false],
    [{ notes: 'Fixed' }, true],
    [{ materials: 'Trap' }, true],
  ] as const) {
    // The report is compared along with the result so that a failure shows which case it was.
    expect([report, isReported(job('a', null, { ...filed, report }))]).toEqual([report, reported])
  }
})

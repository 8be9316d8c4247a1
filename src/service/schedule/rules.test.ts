/*
 * Checks the pure rules of the schedule without a page or a database: clashes, gaps between stops,
 * reading of times, bookings and names of days. Most cases are rows of a table, and the inputs are
 * repeated in the expected value so that a failing row names itself. Times are written as
 * "start–end" and taken apart by `timed`.
 */
import { expect, test } from 'vitest'
import { dayLabel, parseBooking } from './bookings'
import { doubleBooked, gapAround, gapBetween, monthFrom, timeField } from './times'

/**
 * The separator is an en dash, not a hyphen. '09:00' has no end and '' has neither time; both gaps
 * become null.
 */
const timed = (times: string) => {
  const [scheduled_start_time, scheduled_end_time] = times.split('–')
  return { scheduled_start_time: scheduled_start_time || null, scheduled_end_time: scheduled_end_time || null }
}

// A start without an end counts as an hour: 09:00 reaches 10:00 and so meets 09:30, but not a
// visit that begins at 10:00. 22:00–01:00 becomes minutes 1320 to 1500, which holds 23:30 (1410).
test('somebody is double-booked where two open visits of a day may overlap', () => {
  for (const [one, other, clashes] of [
    ['09:00–10:00', '10:00–11:00', false],
    ['09:00', '09:30–10:00', true],
    ['09:00', '10:00', false],
    ['', '14:00–15:00', true],
    ['22:00–01:00', '23:30–23:45', true],
    ['soon', '14:00', true],
    ['8', '08:30', true],
  ] as const) {
    const visit = { lead_worker: 'ana', scheduled_date: '2026-03-04' }
    const [a, b] = [
      { ...visit, id: 'a', ...timed(one) },
      { ...visit, id: 'b', ...timed(other) },
    ]
    expect([one, other, doubleBooked([a, b]).size > 0]).toEqual([one, other, clashes])
    // Another person, another day or finished work each lifts the clash, whatever the times in the
    // row are.
    const others = [
      { ...b, lead_worker: 'ben' },
      { ...b, scheduled_date: '2026-03-05' },
      { ...b, work_done_at: '2026-03-04T12:00Z' },
    ]
    expect(others.filter((apart) => doubleBooked([a, apart]).size > 0)).toEqual([])
  }
})

test('the time between two stops', () => {
  for (const [one, next, gap] of [
    ['09:00–10:00', '10:20', 20],
    ['09:00', '10:30', 30],
    ['09:00–11:00', '10:30', -30],
  ] as const) {
    expect([one, next, gapBetween(timed(one), timed(next))]).toEqual([one, next, gap])
  }
  // An end of 00:00 is taken as unset: 09:00 plus an hour is 10:00, which leaves 30 minutes before
  // 10:30.
  for (const [moved, other, before, gap] of [
    ['10:20', '09:00–10:00', true, 20],
    ['10:30', '09:00–00:00', true, 30],
    ['08:00', '09:30–10:00', false, 30],
    ['08:00–00:00', '09:30', false, 30],
    ['09:30', '09:00–11:00', true, -90],
  ] as const) {
    expect([moved, other, gapAround(timed(moved), timed(other))]).toEqual([moved, other, { before, gap }])
  }
})

test('a field shows a time however it is written', () => {
  expect(['8:00', '08:30:00', '8', 'soon', null].map(timeField)).toEqual(['08:00', '08:30', '08:00', null, null])
})

test('a booking carries the day and time that its customer prefers', () => {
  // The preference is read only from the start of the message. Where two dates are given, the
  // later entry in the line wins.
  for (const [message, wishes] of [
    [
      '📅 Preferred: 2026-05-04 · Morning\nDog in the yard\nGate code 12',
      ['2026-05-04', 'Morning', 'Dog in the yard\nGate code 12'],
    ],
    ['📅 Preferred: Afternoon', [null, 'Afternoon', '']],
    ['📅 Preferred: 2026-05-04 · · 2026-05-05', ['2026-05-05', null, '']],
    ['The tap drips\n📅 Preferred: Morning', [null, null, 'The tap drips\n📅 Preferred: Morning']],
    [null, [null, null, '']],
  ] as const) {
    const { date, win, detail } = parseBooking({ id: 'b', message })
    expect([date, win, detail]).toEqual(wishes)
  }
  expect(parseBooking({ id: 'b' })).toMatchObject({ name: '—', service: '—', email: '', status: 'new' })
})

test('days are called as people call them', () => {
  const labels = ['2026-03-03', '2026-03-04', '2026-03-05', '2026-03-09'].map((day) => dayLabel(day, '2026-03-04'))
  expect(labels).toEqual([
    'Yesterday · Tuesday Mar 3',
    'Today · Wednesday Mar 4',
    'Tomorrow · Thursday Mar 5',
    'Monday · Mar 9',
  ])
  // One month back from the 31st must not spill over into March again, and two months on from
  // December land in the next year.
  expect([monthFrom('2026-03-31', -1).at(-1), monthFrom('2026-12-31', 2)[0]]).toEqual(['2026-02-28', '2027-02-01'])
})

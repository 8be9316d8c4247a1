/*
 * Checks paid hours against the shared cases, their split over days, and the short clock texts.
 */
import { expect, test } from 'vitest'
import { fmtClock, fmtHrs, netHoursByDay, netHoursOf } from './hours'
import { PAID_HOURS } from './hours.cases'

const LUNCH = { auto_lunch: true }
const at = (day: number, time: string) => new Date(`2026-03-0${day}T${time}`).toISOString()
const shift = (from: string, to: string) => ({ clock_in: from, clock_out: to })

test.each(PAID_HOURS)('paid hours: %s', (_what, entry, rule, hours) => {
  expect(Number(fmtHrs(netHoursOf(entry, rule)))).toBe(hours)
})

test('a shift over midnight belongs to each day with its share', () => {
  const night = shift(at(5, '20:00'), at(6, '04:00'))
  // Eight hours less half an hour of lunch are 7.5, shared equally by the four hours on each side
  // of midnight. Months in the keys count from 0, so `2026-2-5` is 5 March.
  expect(netHoursByDay(night, LUNCH)).toEqual({ '2026-2-5': 3.75, '2026-2-6': 3.75 })
  expect(Object.keys(netHoursByDay(shift(at(5, '23:00'), at(7, '01:00'))))).toHaveLength(3)
  expect(netHoursByDay({ clock_in: at(5, '20:00'), clock_out: null })).toEqual({})
})

test('clock texts', () => {
  const clocks = ['08:00:00', '13:30', '00:15', '12:05', '', 'soon'].map(fmtClock)
  expect(clocks).toEqual(['8:00a', '1:30p', '12:15a', '12:05p', '', ''])
})

import { expect, test } from 'vitest'
import { breakMin, fmtClock, fmtHrs, netHoursByDay, netHoursOf } from './hours'

const LUNCH = { auto_lunch: true }
const at = (day: number, time: string) => new Date(`2026-03-0${day}T${time}`).toISOString()
const shift = (from: string, to: string, breaks?: [string, string?][]) => ({
  clock_in: from,
  clock_out: to,
  breaks: breaks?.map(([start, end]) => ({ start_time: at(5, start), end_time: end ? at(5, end) : null })),
})

test('paid hours take punched breaks off, else the lunch of shifts beyond the threshold', () => {
  const day = (from: string, to: string, breaks?: [string, string?][]) => shift(at(5, from), at(5, to), breaks)
  for (const [entry, rule, hours] of [
    [day('07:00', '15:30', [['10:00', '10:15'], ['12:00', '12:30'], ['15:00']]), LUNCH, 7.75],
    [
      day('08:00', '13:00', [
        ['07:00', '08:30'],
        ['12:30', '20:00'],
      ]),
      LUNCH,
      4,
    ],
    [day('08:00', '15:00', [['15:30', '16:00']]), LUNCH, 6.5],
    [day('07:00', '12:00'), LUNCH, 5],
    [day('07:00', '12:01'), LUNCH, 4.52],
    [day('07:00', '15:00', [['12:00']]), LUNCH, 8],
    [day('07:00', '15:00'), { auto_lunch: false, auto_lunch_threshold_min: 60 }, 8],
    [day('07:00', '15:00'), { auto_lunch: true, auto_lunch_threshold_min: 0, auto_lunch_deduct_min: 0 }, 7.5],
    [day('09:00', '08:00'), LUNCH, 0],
    [{ clock_in: at(5, '07:00'), clock_out: null }, LUNCH, 0],
  ] as const) {
    expect([entry, Number(fmtHrs(netHoursOf(entry as any, rule)))]).toEqual([entry, hours])
  }
  expect(breakMin(day('07:00', '15:30', [['12:30', '12:00']]))).toBe(0)
})

test('a shift over midnight belongs to each day with its share', () => {
  const night = shift(at(5, '20:00'), at(6, '04:00'))
  expect(netHoursByDay(night, LUNCH)).toEqual({ '2026-2-5': 3.75, '2026-2-6': 3.75 })
  expect(Object.keys(netHoursByDay(shift(at(5, '23:00'), at(7, '01:00'))))).toHaveLength(3)
  expect(netHoursByDay({ clock_in: at(5, '20:00'), clock_out: null })).toEqual({})
})

test('clock texts', () => {
  const clocks = ['08:00:00', '13:30', '00:15', '12:05', '', 'soon'].map(fmtClock)
  expect(clocks).toEqual(['8:00a', '1:30p', '12:15a', '12:05p', '', ''])
})

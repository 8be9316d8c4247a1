/*
 * Holds a table of shifts, lunch rules and the paid hours expected of them, with small builders
 * that turn clock times of one UTC day into shifts. Expected hours are rounded to two decimals:
 * 07:00 to 12:01 less half an hour is 4.52.
 */
import type { Break, LunchRule } from './hours'

/**
 * With no figures of its own, the lunch takes 30 minutes off shifts longer than 300.
 */
const LUNCH: LunchRule = { auto_lunch: true }
const NONE: LunchRule = { auto_lunch: false, auto_lunch_threshold_min: 60 }

type Times = [from: string, to?: string]

const at = (time: string) => `2026-03-05T${time}:00.000Z`
/**
 * Without its second time a break has no end: it takes no minutes off but still keeps the
 * automatic lunch away.
 */
const breaks = (...all: Times[]): Break[] =>
  all.map(([from, to]) => ({ start_time: at(from), end_time: to ? at(to) : null }))
/**
 * `since` leaves a break running, which doesn't count as a punched one: 07:00 to 15:24 is 8.4
 * hours, and the automatic lunch still makes it 7.9.
 */
const shift = ([from, to]: Times, rested: Break[] = [], since?: string) => ({
  clock_in: at(from),
  clock_out: to ? at(to) : null,
  breaks: rested,
  active_break_start: since ? at(since) : null,
})

/** What is paid of a shift, on the pages and in the database. */
export const PAID_HOURS: [what: string, shift: ReturnType<typeof shift>, rule: LunchRule, hours: number][] = [
  [
    'punched breaks, one of them without an end',
    shift(['07:00', '15:30'], breaks(['10:00', '10:15'], ['12:00', '12:30'], ['15:00'])),
    LUNCH,
    7.75,
  ],
  ['breaks over both ends', shift(['08:00', '13:00'], breaks(['07:00', '08:30'], ['12:30', '20:00'])), LUNCH, 4],
  [
    'a break after the end, as the times were corrected',
    shift(['08:00', '15:00'], breaks(['15:30', '16:00'])),
    LUNCH,
    6.5,
  ],
  ['a break that ended before it began', shift(['07:00', '15:00'], breaks(['12:30', '12:00'])), LUNCH, 8],
  ['no longer than the threshold', shift(['07:00', '12:00']), LUNCH, 5],
  ['a minute longer', shift(['07:00', '12:01']), LUNCH, 4.52],
  ['a break without an end alone', shift(['07:00', '15:00'], breaks(['12:00'])), LUNCH, 8],
  ['left on a break, by the limit, the office or an archiving', shift(['07:00', '15:24'], [], '12:00'), NONE, 8.4],
  ['the same after another break', shift(['07:00', '15:24'], breaks(['10:00', '10:30']), '12:00'), LUNCH, 7.9],
  ['the same with a lunch that comes off by itself', shift(['07:00', '15:24'], [], '12:00'), LUNCH, 7.9],
  ['no lunch comes off', shift(['07:00', '15:00']), NONE, 8],
  [
    'a lunch of no length',
    shift(['07:00', '15:00']),
    { ...LUNCH, auto_lunch_threshold_min: 0, auto_lunch_deduct_min: 0 },
    7.5,
  ],
  ['an end before the start', shift(['09:00', '08:00']), LUNCH, 0],
  ['on the clock', shift(['07:00']), LUNCH, 0],
]

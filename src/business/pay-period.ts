import { dayAfter, dayOf, type Instant, instantOf, localTime, type Place, timeOf } from './calendar'

/** Whole days where the business works. What begins in them belongs to the period, however long it lasts. */
export interface Period {
  /** The first moment of the first day, and the last one of the last. */
  from: Date
  to: Date
  /** The same as days, to be shown and sent. */
  firstDay: string
  lastDay: string
}

const DAY = 86_400_000
/** A Monday that a biweekly period begins on. */
const ANCHOR = Date.UTC(2024, 0, 1)

/** The current or the previous pay period. */
export function payPeriodRange(
  cadence: string,
  which: string | undefined,
  place: Place | null | undefined,
  now = new Date(),
): Period {
  const today = dayOf(now, place)
  const offset = which === 'last' ? -1 : 0
  return periodOf(periodStart(cadence, offset, today), dayAfter(periodStart(cadence, offset + 1, today), -1), place)
}

/** The week that began on Monday. */
export function thisWeek(place: Place | null | undefined, now = new Date()): Period {
  return payPeriodRange('weekly', 'this', place, now)
}

export function todayOf(place: Place | null | undefined, now = new Date()): Period {
  const today = dayOf(now, place)
  return periodOf(today, today, place)
}

export function periodOf(firstDay: string, lastDay: string, place: Place | null | undefined): Period {
  const to = new Date(instantOf(dayAfter(lastDay), place).getTime() - 1)
  return { from: instantOf(firstDay, place), to, firstDay, lastDay }
}

export function isWithin({ from, to }: Pick<Period, 'from' | 'to'>, { clock_in }: { clock_in?: Instant | null }) {
  const start = timeOf(clock_in)
  return start >= from.getTime() && start <= to.getTime()
}

/** How many pay periods have begun since somebody started, the current one included. */
export function periodsAccrued(
  start: Instant | null | undefined,
  cadence: string,
  place: Place | null | undefined,
  now = new Date(),
): number {
  const isDay = typeof start === 'string' && start.length === 10
  const from = start ? (isDay ? instantOf(start, place) : new Date(start)) : null
  if (!from || Number.isNaN(from.getTime())) return 1
  const [begun, today] = [dayOf(from, place), dayOf(now, place)]
  const months = monthsOf(today) - monthsOf(begun)
  if (cadence === 'monthly') return Math.max(1, months + 1)
  if (cadence === 'semimonthly') return Math.max(1, 2 * months + half(today) - half(begun) + 1)
  // By the clock on the wall: the week in which clocks go forward lacks an hour, and is a whole one.
  const wall = (at: Date) => Date.parse(`${localTime(at, place)}Z`)
  const days = Math.floor((wall(now) - wall(from)) / DAY)
  return Math.max(1, Math.floor(days / (cadence === 'biweekly' ? 14 : 7)) + 1)
}

/** The first day, from one on, with which a pay period begins. Weeks are counted from the day on which the pay began. */
export function periodFrom(day: string, cadence: string, began = day): string {
  if (cadence === 'monthly') return day.endsWith('-01') ? day : dayIn(monthsOf(day) + 1, 1)
  if (cadence === 'semimonthly') return /-(01|16)$/.test(day) ? day : periodStart(cadence, 1, day)
  const length = cadence === 'biweekly' ? 14 : 7
  return dayAfter(began, Math.ceil(daysBetween(began, day) / length) * length)
}

/** How much of a pay period is left on a day. A month is two halves, and weeks begin whenever the pay does. */
export function shareOfFirst(day: string, cadence: string): number {
  if (cadence !== 'monthly' && cadence !== 'semimonthly') return 1
  const [first, next] = [periodStart('semimonthly', 0, day), periodStart('semimonthly', 1, day)]
  const left = daysBetween(day, next) / daysBetween(first, next)
  return cadence === 'semimonthly' ? left : (left + 1 - half(day)) / 2
}

/** The first day of the period that lies so many periods from the one of a day. */
function periodStart(cadence: string, offset: number, day: string): string {
  if (cadence === 'monthly') return dayIn(monthsOf(day) + offset, 1)
  if (cadence === 'semimonthly') {
    const halves = monthsOf(day) * 2 + half(day) + offset
    return dayIn(Math.floor(halves / 2), halves % 2 ? 16 : 1)
  }
  const date = new Date(`${day}T00:00Z`)
  const monday = dayAfter(day, -((date.getUTCDay() + 6) % 7))
  if (cadence !== 'biweekly') return dayAfter(monday, 7 * offset)
  const weeks = (Date.parse(`${monday}T00:00Z`) - ANCHOR) / (7 * DAY)
  return dayAfter(monday, (weeks % 2 ? -7 : 0) + 14 * offset)
}

function daysBetween(one: string, other: string): number {
  return (Date.parse(`${other}T00:00Z`) - Date.parse(`${one}T00:00Z`)) / DAY
}

/** Months since the year 0. */
function monthsOf(day: string): number {
  return Number(day.slice(0, 4)) * 12 + Number(day.slice(5, 7)) - 1
}

function dayIn(months: number, date: number): string {
  return new Date(Date.UTC(Math.floor(months / 12), months % 12, date)).toISOString().slice(0, 10)
}

function half(day: string): number {
  return Number(day.slice(8)) >= 16 ? 1 : 0
}

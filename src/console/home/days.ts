import { readDate } from '../../core/format'

const DAY = 86_400_000

/** Calendar days since a date, below 0 ahead of it; whole periods of 24 hours since an instant. Not a number without either. */
export function ageOf(value: string | null | undefined, now = new Date()): number {
  const then = readDate(value)
  if (!then) return Number.NaN
  if (value!.length > 10) return Math.floor((Number(now) - Number(then)) / DAY)
  const today = new Date(now.getFullYear(), now.getMonth(), now.getDate())
  // Rounded, because a day on which the clocks change is an hour short or long.
  return Math.round((Number(today) - Number(then)) / DAY)
}

/*
 * Recognises a day in the backend's English form and writes it in another language, finding the
 * year by the weekday where none is given.
 */
import { dateFormat, fmtDate, writeFor } from '../../core/format'

const ENGLISH = /^(?:([A-Z][a-z]+day), )?([A-Z][a-z]{2}) (\d{1,2})(?:, (\d{4}))?$/
const nameOf = new Intl.DateTimeFormat('en', { weekday: 'long' })
const short = dateFormat({ month: 'short', day: 'numeric' })
const withWeekday = dateFormat({ weekday: 'long', month: 'short', day: 'numeric' })

/** A day as the backend writes it, "Monday, Dec 28" or "Dec 28, 2026", in another language. */
export function dayIn(text: string, language: string): string | undefined {
  // Text of another form gives no match, hence no month and undefined.
  const [, weekday, month, day, year] = ENGLISH.exec(text) ?? []
  if (!month) return undefined
  const now = new Date().getFullYear()
  // In 2025 "Monday, Dec 28" gives 2026, as that day is a Sunday in 2025. Without a weekday this
  // year wins.
  const date = (year ? [year] : [now, now + 1, now - 1])
    .map((each) => new Date(`${month} ${day}, ${each}`))
    .find((each) => !Number.isNaN(each.getTime()) && (!weekday || nameOf.format(each) === weekday))
  return date && writeFor(language, () => (year ? fmtDate(date) : (weekday ? withWeekday : short).format(date)))
}

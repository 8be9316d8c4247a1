import { pause } from './pause'
import { rightNow } from './right-time'

// The first of each kind takes a phone a tenth of a second, so a page makes them when it writes its first figure.
const amounts = onceAsked(
  () => new Intl.NumberFormat(undefined, { minimumFractionDigits: 2, maximumFractionDigits: 2, signDisplay: 'never' }),
)
const whole = onceAsked(() => new Intl.NumberFormat(undefined, { maximumFractionDigits: 0 }))
const dates = onceAsked(() => new Intl.DateTimeFormat(undefined, { year: 'numeric', month: 'short', day: 'numeric' }))
const times = onceAsked(() => new Intl.DateTimeFormat(undefined, { hour: 'numeric', minute: '2-digit' }))

function onceAsked<Made>(make: () => Made): () => Made {
  let made: Made | undefined
  return () => (made ??= make())
}

/** Makes them while a page waits for its first answer anyway. Its question goes out first. */
export async function prepareFormats(): Promise<void> {
  await pause(50)
  for (const prepare of [amounts, dates]) prepare()
}

/** What stands before the amounts of the business that the page shows, "$" or "kr ". `setCurrency` sets it. */
export function currencySign(): string {
  return globalThis.window?.__ccy || '$'
}

/** An amount as lists and screens show it. */
export function money(amount: number | string | null | undefined): string {
  return minusOf(amount) + currencySign() + grouped(amount)
}

/** The same on papers, where the minus stands behind the sign. `WF` offers this one. */
export function paperMoney(amount: number | string | null | undefined): string {
  return currencySign() + minusOf(amount) + grouped(amount)
}

const grouped = (amount: number | string | null | undefined) => amounts().format(Number(amount ?? 0))
/** What rounds to nothing has none. */
const minusOf = (amount: number | string | null | undefined) => (Number(amount) <= -0.005 ? '-' : '')

/** An amount as the invoice and estimate builders and all documents show it, never grouped. */
export function invMoney(value: unknown): string {
  return currencySign() + (Math.round((Number(value) || 0) * 100) / 100).toFixed(2)
}

/** Without the cents where there are none: $25, $12.50, $1,500. */
export function shortMoney(amount: number | string | null | undefined, sign = currencySign()): string {
  return minusOf(amount) + sign + grouped(amount).replace(/[.,]00$/, '')
}

/** Whole amounts, for charts and tiles. */
export function roundMoney(amount: number): string {
  return `${amount < 0 ? '-' : ''}${currencySign()}${whole().format(Math.abs(amount))}`
}

export function fmtDate(value: string | number | Date | null | undefined): string {
  const date = readDate(value)
  return date ? dates().format(date) : '—'
}

/** From one day to another; one of them may not be known. */
export function fmtPeriod(start: string | null | undefined, end: string | null | undefined): string {
  return start || end ? [start, end].map((day) => (day ? fmtDate(day) : '?')).join(' – ') : '—'
}

export function fmtTime(value: string | number | Date | null | undefined): string {
  const date = readDate(value)
  return date ? times().format(date) : '—'
}

/** The day and the time at which something happened. */
export function fmtMoment(value: string | number | Date | null | undefined): string {
  return readDate(value) ? `${fmtDate(value)}, ${fmtTime(value)}` : '—'
}

/** When something began that is still going on: the day stands before the time unless it was today. */
export function fmtSince(value: string | null | undefined): string {
  const isToday = fmtDate(value) === fmtDate(rightNow())
  return isToday ? fmtTime(value) : fmtMoment(value)
}

/** The beginning of a text, cut between characters: half a pictograph is no text, and the backend would refuse all of it. */
export function firstOf(text: string, length: number): string {
  return text.length > length ? [...text].slice(0, length).join('') : text
}

/** Today's local date as YYYY-MM-DD. */
export function today10(now = rightNow()): string {
  const two = (number: number) => String(number).padStart(2, '0')
  return `${now.getFullYear()}-${two(now.getMonth() + 1)}-${two(now.getDate())}`
}

/** What a date from the database means here: a bare date is that day's local midnight, anything else an instant. */
export function readDate(value: string | number | Date | null | undefined): Date | null {
  if (value == null || value === '') return null
  const day = typeof value === 'string' && /^(\d{4})-(\d\d)-(\d\d)$/.exec(value)
  const date = day ? new Date(Number(day[1]), Number(day[2]) - 1, Number(day[3])) : new Date(value)
  return Number.isNaN(date.getTime()) ? null : date
}

/** What somebody is called. Whoever has no name yet is told apart by the id. */
export function displayName(person: { id: string; full_name: string | null; business: string | null }): string {
  return person.full_name || person.business || person.id.slice(0, 8)
}

import { getLang } from './language'
import { pause } from './pause'
import { rightNow } from './right-time'

/** The language of whoever gets what is being written, where that isn't the reader of the page. */
let recipient: string | undefined

/**
 * Writes amounts, hours and dates for somebody else: whoever gets a letter. What is stored or handed out as a file is written in
 * English, whoever makes it.
 */
export function writeFor<Written>(language: string | undefined, write: () => Written): Written {
  const before = recipient
  recipient = language || before
  try {
    return write()
  } finally {
    recipient = before
  }
}

const language = () => recipient ?? getLang()

export const isEnglish = () => language() === 'en'

/**
 * Readers of English see what their device writes, if that is English, too. Others have a dialect there, as in Québec, or the one
 * that most around us speak.
 */
export function locale(): string | undefined {
  const theirs = language()
  const { language: device, languages } = globalThis.navigator ?? {}
  if (theirs === 'en' && !recipient && (!device || device.startsWith('en'))) return undefined
  const own = languages?.find((one) => one.startsWith(theirs))
  return own ?? (theirs === 'es' ? 'es-US' : theirs)
}

// The first of each kind takes a phone a tenth of a second, so a page makes them when it writes its first figure.
const amounts = inTheirs(
  (theirs) =>
    new Intl.NumberFormat(theirs, { minimumFractionDigits: 2, maximumFractionDigits: 2, signDisplay: 'never' }),
)
const whole = inTheirs((theirs) => new Intl.NumberFormat(theirs, { maximumFractionDigits: 0 }))
const dates = dateFormat({ year: 'numeric', month: 'short', day: 'numeric' })
const times = dateFormat({ hour: 'numeric', minute: '2-digit' })

function inTheirs<Made>(make: (locale: string | undefined) => Made): () => Made {
  const made = new Map<string | undefined, Made>()
  return () => {
    const theirs = locale()
    const known = made.get(theirs) ?? make(theirs)
    made.set(theirs, known)
    return known
  }
}

/** Writes dates in another way than `fmtDate`, such as with their weekday. */
export function dateFormat(options: Intl.DateTimeFormatOptions) {
  const made = inTheirs((theirs) => new Intl.DateTimeFormat(theirs, options))
  return {
    format(date: Date | number): string {
      const text = made().format(date)
      // "25. Dez." is no end of a sentence.
      return isEnglish() ? text : text.replaceAll(' ', '\u00a0')
    },
  }
}

/** Makes them while a page waits for its first answer anyway. Its question goes out first. */
export async function prepareFormats(): Promise<void> {
  await pause(50)
  amounts()
  dates.format(0)
}

/** How many there are. */
export function fmtCount(count: number): string {
  return whole().format(count)
}

/** A figure with so many decimals, as hours and kilometres have them. Files and fields take `toFixed`. */
export function fixed(value: number, decimals: number): string {
  return figure(value.toFixed(decimals))
}

/** A figure as it is stored, such as a quantity or a percentage. */
export function figure(value: number | string | null | undefined): string {
  const text = String(value ?? '')
  return isEnglish() ? text : text.replace(/^(-?\d*)\.(?=\d+$)/, `$1${amounts().format(0)[1]}`)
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
  return currencySign() + fixed(Math.round((Number(value) || 0) * 100) / 100, 2)
}

/** Without the cents where there are none: $25, $12.50, $1,500. */
export function shortMoney(amount: number | string | null | undefined, sign = currencySign()): string {
  return minusOf(amount) + sign + grouped(amount).replace(/[.,]00$/, '')
}

/** Whole amounts, for charts and tiles. */
export function roundMoney(amount: number): string {
  return `${amount < 0 ? '-' : ''}${currencySign()}${fmtCount(Math.abs(amount))}`
}

export function fmtDate(value: string | number | Date | null | undefined): string {
  const date = readDate(value)
  return date ? dates.format(date) : '—'
}

/** From one day to another; one of them may not be known. */
export function fmtPeriod(start: string | null | undefined, end: string | null | undefined): string {
  return start || end ? [start, end].map((day) => (day ? fmtDate(day) : '?')).join(' – ') : '—'
}

export function fmtTime(value: string | number | Date | null | undefined): string {
  const date = readDate(value)
  return date ? times.format(date) : '—'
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

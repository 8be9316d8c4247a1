import type { Markup } from '../html'
import { $ } from '../page'

interface Listed<Row> {
  listId: string
  records: Row[]
  /** The most rows that the list draws by itself, the latest first. */
  cap: number
  row: (record: Row) => Markup
  /** Everything that a row shows, in one text. */
  text: (record: Row) => string
  /** What a filter leaves; nothing while there is none. */
  passes?: (record: Row) => boolean
}

/** Writing out dates and amounts of ten thousand records takes a moment, so that it is done once. */
const texts = new WeakMap<object, string>()

/** Puts the records that a filter or a search finds behind the latest ones into the table, for as long as it is asked for. */
export function addOlder<Row extends object>({ listId, records, cap, row, text, passes }: Listed<Row>): void {
  const body = $(listId)
  if (!body || records.length <= cap) return
  for (const older of body.querySelectorAll('[data-older]')) older.remove()
  const queries = [...body.closest('.panel')!.querySelectorAll<HTMLInputElement>('input[type="search"]')]
    .map(({ value }) => value.trim().toLowerCase())
    .filter(Boolean)
  if (!passes && queries.length === 0) return
  const latest = new Set(records.slice(0, cap))
  const older = records
    .filter((record) => !passes || passes(record))
    .filter((record) => queries.every((query) => textOnce(record, text).includes(query)))
    .slice(0, cap)
    .filter((record) => !latest.has(record))
  const place = body.querySelector('[data-nohit]')!
  place.insertAdjacentHTML('beforebegin', older.map((record) => row(record).text).join(''))
}

function textOnce<Row extends object>(record: Row, write: (record: Row) => string): string {
  const known = texts.get(record)
  if (known !== undefined) return known
  const text = write(record).toLowerCase()
  texts.set(record, text)
  return text
}

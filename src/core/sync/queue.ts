/** One write that waits on the device. */
export interface QueuedWrite {
  id: string
  /** The table, or the procedure that is called. */
  table: string
  /** The row as the view passed it, some of its columns, or what the procedure is called with. */
  payload: Row
  /** A row that must be there is changed, a procedure called. Otherwise the row is put there if it is missing. */
  does?: 'change' | 'call'
  /** What a procedure is about. Its calls arrive in the order they were made. */
  about?: string
  /** The columns that say which row is meant; the table's `id` when missing. */
  conflict?: string
  /** When it was queued, in milliseconds, and always later than every record before it. */
  ts: number
  /** Who made it. It is sent only while this person is signed in. */
  user?: string
  /** Set when the database refused it: it stays until the person has seen why. */
  rejected?: { message: string; code: string; at: number }
}

export type NewWrite = Omit<QueuedWrite, 'ts'>

export type Row = Record<string, any>

export interface Failure {
  message: string
  code?: string
}

/**
 * What the database will refuse however often it is sent: bad data, a broken constraint, a missing right, a rule. Its codes
 * have five signs; "429" only says that there were too many requests.
 */
export function isRefusal(error: unknown): boolean {
  const code = (error as Failure | null)?.code
  return typeof code === 'string' && /^(22|23|42|P0)\w{3}$/.test(code)
}

/** Writes with the same answer change the same row, so they must arrive in the order they were made. */
export function rowOf({ id, table, payload, conflict, about }: NewWrite): string {
  if (about) return about
  const values = (conflict || 'id').split(',').map((column) => payload[column.trim()])
  return JSON.stringify(values.some((value) => value == null) ? [table, 'new', id] : [table, ...values.map(String)])
}

/**
 * Who made a write, told apart when somebody else has signed in from another tab meanwhile:
 * a punch names its worker, so a page that was opened for that worker still writes for them.
 */
export function maker(
  { payload, does }: Pick<NewWrite, 'payload' | 'does'>,
  openedFor: string | undefined,
  signedIn: string | undefined,
): string | undefined {
  // What changes a record names nobody: the page says who is at work.
  const isOwnPage = does || Object.values(payload).includes(openedFor)
  return openedFor && isOwnPage ? openedFor : (signedIn ?? openedFor)
}

export function isOwn({ user }: QueuedWrite, person: string | undefined): boolean {
  return !user || user === person
}

export function isWaiting({ rejected }: QueuedWrite): boolean {
  return !rejected
}

/**
 * Where a new write stands: its time, which follows every record's even after the phone's clock was set back,
 * and whether older writes of the same row must arrive before it.
 */
export function placeOf(write: NewWrite, records: QueuedWrite[], now: number) {
  const row = rowOf(write)
  return {
    ts: records.reduce((latest, { ts }) => Math.max(latest, ts + 1), now),
    behind: records.some(
      (record) => isWaiting(record) && (record.user ?? write.user) === write.user && rowOf(record) === row,
    ),
  }
}

/** What a replay sends for this person, in this order. */
export function due(records: QueuedWrite[], person: string | undefined, tried: ReadonlySet<string>): QueuedWrite[] {
  return records
    .filter((record) => isWaiting(record) && isOwn(record, person) && !tried.has(record.id))
    .sort((one, other) => one.ts - other.ts)
}

import { explain, isConnectionLost } from './failure'
import { inFront } from './front'
import { missingColumn } from './missing-column'
import { $ } from './page'

const GUARDED = new Set([
  'invoices',
  'invoice_payments',
  'expenses',
  'estimates',
  'change_orders',
  'purchase_orders',
  'worker_payments',
  'time_entries',
  'payroll_runs',
  'pay_records',
])
const WRITES = ['insert', 'update', 'upsert', 'delete'] as const
const REPEAT_WINDOW = 2500
/** How far the clock of a double click may be from ours. */
const JUST_NOW = 5000
const guarded = new WeakSet<object>()

/** Rows that are written again without the columns that the database lacks. */
const rewritten = new WeakSet<object>()

/** Failures that the banner has told of. */
const told = new WeakSet<object>()

type Answer = { error?: { message?: string; details?: string; hint?: string; code?: string } | null }
type Refinement = [name: string, args: unknown[]]
type Memo = Map<string, { sent: Promise<Answer>; at: number }>
type Judge = (refinements: Refinement[], send: () => Promise<Answer>) => Promise<Answer>

/**
 * Watches every write to a money table: an insert repeated within 2.5 seconds is sent once,
 * and a write that fails says so on the page even where the caller ignores the answer.
 */
export function guardMoneyWrites<Client extends { from(table: any): any } | null | undefined>(client: Client): Client {
  if (!client || guarded.has(client)) return client
  const open = client.from.bind(client)
  const recent: Memo = new Map()
  client.from = (table: string) => {
    const query = open(table)
    if (!GUARDED.has(table)) return query
    for (const operation of WRITES) {
      const build = query[operation].bind(query)
      query[operation] = (...args: unknown[]) =>
        judged(build(...args), (refinements, send) => {
          const key = operation === 'insert' ? insertKey(table, refinements, args[0]) : null
          return sendOnce(recent, key, () => reported(table, operation, send(), rewritten.has(args[0] as object)))
        })
    }
    return query
  }
  guarded.add(client)
  return client
}

/** Marks a row whose writer goes on without a column that the database lacks, so that nobody hears of that attempt. */
export function triesAgain<Row extends object>(row: Row): Row {
  rewritten.add(row)
  return row
}

/** Whether the page's banner tells of a failure already, as it does for money tables. */
export const isTold = (error: object) => told.has(error)

/** Whether an insert failed only because its row is there: an earlier try arrived, though its answer got lost. */
export function isStored(error: Answer['error']): boolean {
  return error?.code === '23505' && /_pkey"/.test(error.message ?? '')
}

/** Equal for two inserts that say the same, or null for one that can't be compared. */
export function insertKey(table: string, refinements: Refinement[], payload: unknown, now = Date.now()): string | null {
  try {
    const rows = Array.isArray(payload) ? payload.map(withoutId) : withoutId(payload)
    const content = JSON.stringify(rows, (_name, value) => (isJustNow(value, now) ? '~' : value))
    return `${table}|${JSON.stringify(refinements)}|${content}`
  } catch {
    return null
  }
}

/** A second click makes a new id for the same row; ids of other records tell rows apart and stay. */
function withoutId(row: unknown): unknown {
  return row && typeof row === 'object' && 'id' in row ? { ...row, id: undefined } : row
}

function isJustNow(value: unknown, now: number): boolean {
  if (typeof value !== 'string' || !/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d/.test(value)) return false
  return Math.abs(Date.parse(value) - now) <= JUST_NOW
}

/** The built write, judged when it is awaited: only then are all its refinements known. */
function judged(write: any, judge: Judge): any {
  const refinements: Refinement[] = []
  const stand: any = new Proxy(write, {
    get(target, name) {
      const member = target[name]
      if (typeof member !== 'function') return member
      if (name === 'then') {
        const send = () => new Promise<Answer>((resolve, reject) => member.call(target, resolve, reject))
        return (resolve: any, reject: any) => judge(refinements, send).then(resolve, reject)
      }
      return (...args: unknown[]) => {
        const result = member.apply(target, args)
        if (result !== target) return result
        refinements.push([String(name), args])
        return stand
      }
    },
  })
  return stand
}

function sendOnce(recent: Memo, key: string | null, send: () => Promise<Answer>): Promise<Answer> {
  if (!key) return send()
  const earlier = recent.get(key)
  // The timer alone won't do: it sleeps with the phone.
  if (earlier && Date.now() - earlier.at < REPEAT_WINDOW) return earlier.sent
  const entry = { sent: send(), at: Date.now() }
  const forget = () => void (recent.get(key) === entry && recent.delete(key))
  recent.set(key, entry)
  setTimeout(forget, REPEAT_WINDOW + 100)
  entry.sent.then((answer) => answer.error && forget(), forget)
  return entry.sent
}

/** What may have been lost on its way to this table is there by now. */
export function tellNoMore(table: string): void {
  if ($('money-err')?.dataset.lost === table) $('money-err')!.remove()
}

async function reported(table: string, operation: string, sent: Promise<Answer>, again: boolean): Promise<Answer> {
  try {
    const answer = await sent
    const { error } = answer
    if (!error || isStored(error)) tellNoMore(table)
    if (error && !isStored(error) && !(again && missingColumn(error.message ?? '')))
      showFailure(table, operation, error)
    return answer
  } catch (error) {
    showFailure(table, operation, error as Answer['error'])
    throw error
  }
}

function showFailure(table: string, operation: string, error: Answer['error']): void {
  if (error) told.add(error)
  const message = error?.message || error?.details || error?.hint || 'unknown error'
  console.warn(`[money-write failed] ${table}.${operation}: ${message}`)
  if (typeof document === 'undefined' || !document.body) return
  $('money-err')?.remove()
  const banner = document.createElement('div')
  banner.id = 'money-err'
  banner.setAttribute('role', 'alert')
  const what = table.replaceAll('_', ' ')
  if (isConnectionLost(message)) {
    banner.dataset.lost = table
    banner.textContent = `That change may not have been saved (${what}): ${explain(message)}`
  } else banner.textContent = `That change did not save (${what}): ${message}`
  banner.addEventListener('click', () => banner.remove())
  inFront().append(banner)
  // Toasts move up by this much, or they would lie beneath it.
  document.body.style.setProperty('--money-err', `${banner.offsetHeight}px`)
  setTimeout(() => banner.remove(), 8000)
}

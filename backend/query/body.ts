import type { Caller } from '../database'
import { inLine, parseJson, Refusal, readBody } from '../http'
import type { Query } from './service'

/** What the client sent, and the names in it. */
export interface Given {
  text: string
  columns: string[]
}

/** Photos and signatures may lie in a row as text. */
export const LARGEST = 20 * 1024 * 1024
/** From somebody who isn’t signed in: a form, with one photo at most. */
export const LARGEST_FROM_STRANGERS = 900 * 1024

/** Each row runs the rules of its table, and everybody else waits for the embedded database meanwhile. */
const MOST_ROWS = 5000

/** Takes in what comes with a request, which a phone may need a while to send. */
export async function receive({ request, caller }: Pick<Query, 'request' | 'caller'>): Promise<string> {
  if (!request.body) return ''
  return (await readBody(request, caller.role === 'anon' ? LARGEST_FROM_STRANGERS : LARGEST)).toString('utf8')
}

interface Wanted {
  many?: boolean
  listed?: string[] | null
}

/** Reads an object, or a list of objects that all have the same names unless `listed` says which count. */
export function readGiven({ sent, caller }: Query, wanted: Wanted = {}): Promise<Given> {
  return inLine(sent, () => givenIn(sent, caller, wanted))
}

function givenIn(sent: string, caller: Caller, { many = false, listed = null }: Wanted): Given {
  const body = readPlain(sent.trim() || '{}')
  const rows = many && Array.isArray(body) ? body : [body]
  if (!rows.every((row) => row !== null && typeof row === 'object' && !Array.isArray(row))) {
    throw refuse(many ? 'The body is neither an object nor a list of objects' : 'The body is not an object')
  }
  if (caller.role === 'anon' && rows.length > 1) throw refuse('Sign in to send more than one row at once')
  // Procedures take rows in their parameters.
  const lists = many ? [rows] : Object.values(rows[0]!).filter(Array.isArray)
  if (lists.some((list) => list.length > MOST_ROWS && typeof list[0] === 'object')) {
    throw refuse(`Send ${MOST_ROWS} rows at most at once`)
  }
  // They also take the ids of records, and what to write into each.
  const ids = Math.max(0, ...lists.map((list) => (typeof list[0] === 'string' ? list.length : 0)))
  if (ids > 1) {
    const rest = Object.values(rows[0]!).filter((value) => !Array.isArray(value))
    requireFew(ids, JSON.stringify(rest).length)
  }
  if (listed) return { text: JSON.stringify(body), columns: listed }
  const columns = Object.keys(rows[0] ?? {})
  const alike = rows.every((row) => {
    return Object.keys(row).length === columns.length && columns.every((column) => Object.hasOwn(row, column))
  })
  if (!alike) throw refuse('All object keys must match')
  return { text: JSON.stringify(body), columns }
}

/** What a change says is stored in each record that it touches: a long text in thousands of them would fill the disk. */
const recordsFor = (length: number) => Math.floor(LARGEST / length)

export function requireFew(records: number, length: number): void {
  if (records <= recordsFor(length)) return
  const message = 'This is too long to be written into so many records at once. Change fewer, or shorten it.'
  throw new Refusal(413, { code: '413', message, details: null, hint: null })
}

/**
 * The database gets JSON as JavaScript writes it, with numbers that JavaScript knows: 1e131000 takes a few signs here and a
 * hundred thousand there.
 */
export function readPlain(text: string): unknown {
  try {
    return parseJson(text)
  } catch {
    throw refuse('Empty or invalid json')
  }
}

function refuse(message: string): Refusal {
  return new Refusal(400, { code: 'PGRST102', message, details: null, hint: null })
}

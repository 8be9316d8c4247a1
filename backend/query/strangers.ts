import type { Database } from '../database'
import { Refusal } from '../http'
import { type Limit, ofPlace, spend } from '../limits'
import { LARGEST, LARGEST_FROM_STRANGERS } from './body'
import type { Query } from './service'

// What people send who aren't signed in is kept as well, so that it is limited.

/** The smallest row takes its room, too. */
const ROW = 2000

/** By its length. */
export async function limitLength(query: Query): Promise<void> {
  const { request, caller, database } = query
  if (request.method === 'GET' || request.method === 'HEAD') return
  const isStranger = caller.role === 'anon'
  // A deletion has no body. One that doesn't say how long it is may be of any length.
  const unknown = request.headers.has('transfer-encoding') ? (isStranger ? LARGEST_FROM_STRANGERS : LARGEST) : 0
  const length = Number(request.headers.get('content-length') ?? unknown)
  if (caller.role === 'authenticated') await learnTrust(database, String(caller.claims.sub))
  refuse(spend(query, roomFor(query, Math.max(length, ROW))))
}

/** By the rows that a change writes anew, however short it is. */
export function limitRows(query: Query, rows: number): void {
  refuse(spend(query, roomFor(query, rows * ROW)))
}

/**
 * 20 MB an hour and place. Of somebody who is signed in half a gigabyte a day: rows have no other allowance. As anybody can make
 * accounts, those that are new have a gigabyte together where they come from one place.
 */
function roomFor({ caller, sender, database }: Query, cost: number): Limit[] {
  if (caller.role === 'service_role') return []
  if (caller.role === 'anon') return [ofPlace(sender, 'sent', { most: 20_000_000, seconds: 3600, cost })]
  const person = String(caller.claims.sub)
  const own: Limit = { key: `sent by ${person}`, most: 500_000_000, seconds: 86_400, cost }
  if (trusted.get(database)?.has(person)) return [own]
  return [own, ofPlace(sender, 'sent by newcomers', { most: 1_000_000_000, seconds: 86_400, cost })]
}

const trusted = new WeakMap<Database, Set<string>>()

/** Learns whether somebody, or the business that they work for, has been here for a while. That stays so. */
async function learnTrust(database: Database, person: string): Promise<void> {
  const known = trusted.get(database) ?? new Set()
  trusted.set(database, known)
  if (known.has(person)) return
  const { rows } = await database.query<{ trusted: boolean }>(
    'select wf.trust(coalesce((select employer from private.profiles where id = $1), $1)) = 1 as trusted',
    [person],
  )
  if (rows[0]!.trusted) known.add(person)
}

/** A business takes so many requests an hour and no more, so that few places may not use them all up. */
const REQUESTS = /^submit_(quote|service)_request$/

/**
 * By its number: reviews, applications, requests … each kind has room for a house with many people in it. Procedures that
 * only read are declared `stable` and not counted.
 */
export function limitNumber({ name, caller, sender, database }: Query): void {
  if (caller.role !== 'anon') return
  refuse(spend({ database }, [ofPlace(sender, name, { most: REQUESTS.test(name) ? 10 : 50, seconds: 3600 })]))
}

function refuse(wait: number): void {
  if (wait === 0) return
  const message = `That was a lot at once. Please try again in ${Math.ceil(wait / 60)} minutes.`
  throw new Refusal(429, { code: '429', message, details: null, hint: null })
}

import type { Database } from '../database'
import { Refusal } from '../http'
import { type Limit, ofPlace, spend } from '../limits'
import { LARGEST, LARGEST_FROM_STRANGERS } from './body'
import type { Query } from './service'

// What people send who aren't signed in is kept as well, so that it is limited.

/**
 * By its length: 20 MB an hour and place. Of somebody who is signed in half a gigabyte a day: rows have no other allowance. As
 * anybody can make accounts, those that are new have a gigabyte together where they come from one place.
 */
export async function limitLength({ request, caller, sender, database }: Query): Promise<void> {
  if (caller.role === 'service_role' || request.method === 'GET' || request.method === 'HEAD') return
  const isStranger = caller.role === 'anon'
  // A deletion has no body. One that doesn't say how long it is may be of any length.
  const unknown = request.headers.has('transfer-encoding') ? (isStranger ? LARGEST_FROM_STRANGERS : LARGEST) : 0
  const length = Number(request.headers.get('content-length') ?? unknown)
  // The smallest row takes its room, too.
  const cost = Math.max(length, 2000)
  if (isStranger)
    return refuse(spend({ database }, [ofPlace(sender, 'sent', { most: 20_000_000, seconds: 3600, cost })]))
  const person = String(caller.claims.sub)
  const limits: Limit[] = [{ key: `sent by ${person}`, most: 500_000_000, seconds: 86_400, cost }]
  if (!(await isTrusted(database, person))) {
    limits.push(ofPlace(sender, 'sent by newcomers', { most: 1_000_000_000, seconds: 86_400, cost }))
  }
  refuse(spend({ database }, limits))
}

const trusted = new WeakMap<Database, Set<string>>()

/** Whether somebody, or the business that they work for, has been here for a while. That stays so. */
async function isTrusted(database: Database, person: string): Promise<boolean> {
  const known = trusted.get(database) ?? new Set()
  trusted.set(database, known)
  if (known.has(person)) return true
  const { rows } = await database.query<{ trusted: boolean }>(
    'select wf.trust(coalesce((select employer from private.profiles where id = $1), $1)) = 1 as trusted',
    [person],
  )
  if (rows[0]!.trusted) known.add(person)
  return rows[0]!.trusted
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

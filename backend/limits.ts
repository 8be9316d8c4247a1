import type { Context, Place } from './context'
import type { Database } from './database'

/** At most so many uses of the key within so many seconds. */
export interface Limit {
  key: string
  most: number
  seconds: number
  /** How much one use counts; 1 where nothing is said. */
  cost?: number
}

/** How many times more comes from a place that everybody may come from. */
export const CROWD = 20

/** How many of something a place may have of which one visitor needs so many. */
export function mostFor({ isCrowd }: Place, most: number): number {
  return isCrowd ? most * CROWD : most
}

/** A limit for all that one place does. */
export function ofPlace(place: Place, what: string, limit: Omit<Limit, 'key'>): Limit {
  return { ...limit, key: `${what} by ${place.address}`, most: mostFor(place, limit.most) }
}

interface Uses extends Map<string, { count: number; until: number }> {
  swept?: number
}

/** By the database: each request has a context of its own. */
const uses = new WeakMap<Database, Uses>()

/** Counts one more use. Answers the seconds to wait when a limit has been reached, and counts nothing then; else 0. */
export function spend({ database }: Pick<Context, 'database'>, limits: Limit[], now = Date.now()): number {
  if (!uses.has(database)) uses.set(database, new Map())
  const counted = uses.get(database)!
  if (now - (counted.swept ?? 0) > 60_000) {
    for (const [key, { until }] of counted) if (until <= now) counted.delete(key)
    counted.swept = now
  }
  const current = limits.map(({ key, seconds }) => {
    const entry = counted.get(key)
    return entry && entry.until > now ? entry : { count: 0, until: now + seconds * 1000 }
  })
  const wait = Math.max(0, ...current.map(({ count, until }, i) => (count >= limits[i]!.most ? until - now : 0)))
  if (wait > 0) return Math.ceil(wait / 1000)
  for (const [i, entry] of current.entries()) {
    entry.count += limits[i]!.cost ?? 1
    counted.set(limits[i]!.key, entry)
  }
  return 0
}

/** Counts one more use by the first of several sets of limits that has room; else answers the seconds to wait. */
export function spendFirst(context: Context, sets: Limit[][]): { spent: Limit[] | null; wait: number } {
  const waits: number[] = []
  for (const limits of sets) {
    const wait = spend(context, limits)
    if (wait === 0) return { spent: limits, wait }
    waits.push(wait)
  }
  return { spent: null, wait: Math.min(...waits) }
}

/** Takes a use back that turned out harmless. */
export function refund({ database }: Context, limits: Limit[]): void {
  for (const { key } of limits) {
    const entry = uses.get(database)?.get(key)
    if (entry && entry.count > 0) entry.count--
  }
}

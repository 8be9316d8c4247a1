import { AsyncLocalStorage } from 'node:async_hooks'
import type { Place } from './context'
import type { Caller, Connection, Database } from './database'
import { CROWD } from './limits'

// The time in the database is shared out among those who ask: whoever took least of the last seconds comes next. At first a
// statement has a moment. One that needs longer is undone, and begins anew among the slow ones. Those have few places, as has all
// that is asked by whoever took much, so that the others always find one soon. Nobody is refused for it.

interface Share {
  of: string
  /** Comes first for as long as it is quick. */
  isUrgent: boolean
  /** Looks for patterns, which can be made to take any time. */
  isSearch: boolean
}

/** Sign-ins, and what the card company reports. */
const FREE = /^\/(auth\/v1\/|functions\/v1\/(stripe-webhook|subscription-events)$)/
/** Who works, and whether those who work alone are safe. */
export const URGENT = /^\/rest\/v1\/(time_entries|safety_checkins|rpc\/(wh_clock_(in|out)|clock_(in|out)_staff))$/

/** Whose time a request takes: an account's, or without one an address's. That of a crowd has the shares of many. */
export function shareOf({ method }: Request, url: URL, { role, claims }: Caller, place: Place): Share | null {
  if (role === 'service_role' || FREE.test(url.pathname)) return null
  const who = String(claims.sub ?? (place.isCrowd ? Math.floor(Math.random() * CROWD) : place.address))
  const isUrgent = (method === 'POST' || method === 'PATCH') && URGENT.test(url.pathname)
  const isSearch = [...url.searchParams.values()].some((value) => value.includes('like.'))
  return { of: isUrgent ? `${who}, urgent` : who, isUrgent, isSearch }
}

const asking = new AsyncLocalStorage<Share | null>()

/** Whatever this asks of the database is of that share. All else, such as the server's own work, never waits in line. */
export function inShare<T>(share: Share | null, work: () => T): T {
  return asking.run(share, work)
}

/** A database that does at once whatever it is asked. A caller's statements have so many seconds, with 0 any time. */
export interface Engine extends Omit<Database, 'as'> {
  as<T>(caller: Caller, seconds: number, work: (connection: Connection) => Promise<T>): Promise<T>
}

/** How much is at work at the same time, how much of it slow, and the seconds that a statement has at first, and a slow search. */
const PLACES = {
  // Nobody else is heard until it ends.
  embedded: { together: 1, slow: 1, quick: 0.5, search: 4 },
  // The other connections are for what never waits in line.
  server: { together: 12, slow: 3, quick: 1, search: 10 },
}
/** Seconds of any other slow statement. On a slow computer a lead of hundreds of jobs needs half of them. */
const LONGEST = 10
/** As the database says it of a statement. */
const TOOK_TOO_LONG = '57014'

/** Milliseconds of the last ones that are much for one share, and what something undone counts. */
const MUCH = 5000
const UNDONE = 30_000
/** Milliseconds after which half of it is forgotten, and after which all. */
const HALF = 15_000
const FORGOTTEN = 300_000

interface Turn {
  share: Share
  /** Whether it was undone before. */
  isAnew: boolean
}

export function shareOut(engine: Engine): Database {
  const { together, slow, quick, search } = PLACES[engine.kind]
  const waiting = new Map<Turn, () => void>()
  const working = new Set<Turn>()
  const known = new Map<string, { taken: number; at: number }>()
  /** While there are pauses, nothing slow begins. */
  let pauses = 0

  function takenBy({ of }: Share): number {
    const { taken, at } = known.get(of) ?? { taken: 0, at: 0 }
    return taken * 0.5 ** ((performance.now() - at) / HALF)
  }

  function count(share: Share, time: number): void {
    const at = performance.now()
    const taken = takenBy(share) + time
    known.delete(share.of)
    known.set(share.of, { taken, at })
    // Those who were there longest ago come first.
    for (const [other, one] of known) {
      if (at - one.at < FORGOTTEN) break
      known.delete(other)
    }
  }

  const isSlow = ({ share, isAnew }: Turn) => isAnew || takenBy(share) > MUCH
  const rankOf = ({ share }: Turn) => takenBy(share) - (share.isUrgent ? MUCH : 0)

  function startNext(): void {
    if (working.size >= together) return
    const isFree = pauses === 0 && [...working].filter(isSlow).length < slow
    let next: Turn | undefined
    for (const turn of waiting.keys()) {
      if ((isFree || !isSlow(turn)) && (!next || rankOf(turn) < rankOf(next))) next = turn
    }
    if (!next) return
    const start = waiting.get(next)!
    waiting.delete(next)
    working.add(next)
    start()
    startNext()
  }

  function end(turn: Turn, took: number): void {
    count(turn.share, took)
    const leave = () => {
      working.delete(turn)
      startNext()
    }
    if (engine.kind === 'server') {
      leave()
      return
    }
    // It works in the server's own thread, which has to hear the others in between. After something slow they have as long.
    setImmediate(leave)
    if (took < quick * 1000) return
    pauses++
    setTimeout(() => {
      pauses--
      startNext()
    }, took).unref()
  }

  async function inTurn<T>(work: (seconds: number) => Promise<T>): Promise<T> {
    const share = asking.getStore()
    if (!share) return work(LONGEST)
    const longest = share.isSearch ? search : LONGEST
    const turn = { share, isAnew: false }
    for (;;) {
      await new Promise<void>((start) => {
        waiting.set(turn, start)
        startNext()
      })
      const seconds = isSlow(turn) ? longest : quick
      const begun = performance.now()
      try {
        // What it asks in between is part of its turn.
        return await inShare(null, () => work(seconds))
      } catch (error) {
        if (seconds === longest || (error as { code?: string }).code !== TOOK_TOO_LONG) throw error
        turn.isAnew = true
        count(share, UNDONE)
      } finally {
        end(turn, performance.now() - begun)
      }
    }
  }

  return {
    ...engine,
    query: (sql, values) => inTurn(() => engine.query(sql, values)),
    execute: (sql) => inTurn(() => engine.execute(sql)),
    transaction: (work) => inTurn(() => engine.transaction(work)),
    as: (caller, work) => inTurn((seconds) => engine.as(caller, caller.role === 'service_role' ? 0 : seconds, work)),
  }
}

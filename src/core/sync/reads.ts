import { openedFor, personOnDevice } from '../person'
import { isOwn, isWaiting, type Row } from './queue'
import { isOffline } from './replay'
import { ZBQ } from './store'

/** A read that also works without signal: the last copy when it can't be made, an empty list when there is none. */
export async function cachedFetch(key: string, fetcher: () => Promise<any>): Promise<any> {
  const name = `zb_cache_${key}`
  const copy = () => copyUnder(name)
  if (isOffline()) {
    const kept = copy()
    if (kept !== undefined) return kept
  }
  try {
    const data = await fetcher()
    keepCopy(name, data)
    return data
  } catch {
    return copy() ?? []
  }
}

/** Puts the person's own waiting writes of a table behind the rows that were read, so that what was done offline shows as done. */
export async function mergeQueuedAcks<Ack>(acks: Ack[], table: string): Promise<Ack[]> {
  const person = personOnDevice()?.id ?? openedFor
  const waiting = (await ZBQ.all()).filter((write) => write.table === table && isWaiting(write) && isOwn(write, person))
  acks.push(...waiting.map(({ payload }) => payload as Ack & Row))
  return acks
}

function copyUnder(name: string): unknown {
  try {
    return JSON.parse(localStorage.getItem(name) ?? '') ?? undefined
  } catch {
    return undefined
  }
}

function keepCopy(name: string, data: unknown): void {
  try {
    localStorage.setItem(name, JSON.stringify(data))
  } catch {
    // Without room the read is still good.
  }
}

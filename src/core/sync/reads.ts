import { keep, recallData } from '../memory'
import { openedFor, personOnDevice } from '../person'
import { isOwn, isWaiting, type QueuedWrite, type Row } from './queue'
import { isOffline } from './replay'
import { ZBQ } from './store'

/** A read that also works without signal: the last copy when it can't be made, an empty list when there is none. */
export function cachedFetch(key: string, fetcher: () => Promise<any>): Promise<any> {
  return readOrRecall(key, fetcher).catch(() => [])
}

/** The same for views that tell people when there is neither an answer nor a copy: then it fails. */
export async function readOrRecall<Data>(key: string, fetcher: () => Promise<Data>): Promise<Data> {
  const copy = isOffline() ? lastRead(key) : null
  if (copy !== null) return copy
  try {
    const data = await fetcher()
    keepRead(key, data)
    return data
  } catch (error) {
    const kept = lastRead(key)
    if (kept === null) throw error
    return kept
  }
}

/** The copy of a read; null when there is none. */
export function lastRead(key: string): any {
  return recallData(`zb_cache_${key}`)
}

/** Without room on the device the read is still good. Pictures take most of it, so they are the first to stay behind. */
export function keepRead(key: string, data: unknown): void {
  const place = `zb_cache_${key}`
  if (!keep(place, JSON.stringify(data))) keep(place, JSON.stringify(data, withoutPictures))
}

const withoutPictures = (_name: string, part: unknown) =>
  typeof part === 'string' && part.startsWith('data:') ? null : part

/** What the person has written and the backend doesn't have yet, the oldest first. */
export async function ownWaiting(): Promise<QueuedWrite[]> {
  const person = personOnDevice()?.id ?? openedFor
  const waiting = (await ZBQ.all()).filter((write) => isWaiting(write) && isOwn(write, person))
  return waiting.sort((one, other) => one.ts - other.ts)
}

/** Rows of a table as the backend said them, with the changes that still wait on the device. */
export function withChanges<Known extends { id: string; waits?: boolean }>(
  table: string,
  rows: Known[],
  waiting: QueuedWrite[],
): Known[] {
  const changes = waiting.filter((write) => write.table === table)
  return rows.map((row) => {
    const own = changes.filter(({ payload }) => payload.id === row.id)
    return own.length ? Object.assign({ ...row, waits: true }, ...own.map(({ payload }) => payload)) : row
  })
}

/** Puts the person's own waiting writes of a table behind the rows that were read, so that what was done offline shows as done. */
export async function mergeQueuedAcks<Ack>(acks: Ack[], table: string): Promise<Ack[]> {
  const waiting = (await ownWaiting()).filter((write) => write.table === table)
  acks.push(...waiting.map(({ payload }) => payload as Ack & Row))
  return acks
}

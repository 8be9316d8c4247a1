import { type NewWrite, placeOf, type QueuedWrite } from './queue'

const STORE = 'q'
let opened: Promise<IDBDatabase> | undefined

/** The store of waiting writes. Its members never fail by throwing: they answer false or nothing. */
export const ZBQ = {
  open: () => open().catch(() => null),
  enqueue: (record: QueuedWrite) => succeeds(put(record)),
  remove: (id: string) => succeeds(remove(id)),
  all: () => readAll().catch((): QueuedWrite[] => []),
  count: async () => (await ZBQ.all()).length,
}

/**
 * Adds writes behind all others: every one of them or none. `behind` says that older writes of their rows wait; it is told even
 * when the device has no room, because then the writes must not overtake them either.
 */
export async function append(writes: NewWrite[]): Promise<{ stored: boolean; behind: boolean }> {
  let behind = false
  try {
    await transaction('readwrite', (store) => {
      const records: IDBRequest<QueuedWrite[]> = store.getAll()
      records.onsuccess = () => {
        const places = writes.map((write) => placeOf(write, records.result, Date.now()))
        behind = places.some((place) => place.behind)
        for (const [at, write] of writes.entries()) store.put({ ...write, ts: places[at]!.ts + at })
      }
      return records
    })
    return { stored: true, behind }
  } catch {
    return { stored: false, behind }
  }
}

export function read(id: string): Promise<QueuedWrite | undefined> {
  return transaction('readonly', (store) => store.get(id))
}

function readAll(): Promise<QueuedWrite[]> {
  return transaction('readonly', (store) => store.getAll())
}

export async function put(record: QueuedWrite): Promise<void> {
  await transaction('readwrite', (store) => store.put(record))
}

export async function remove(id: string): Promise<void> {
  await transaction('readwrite', (store) => store.delete(id))
}

/** Settles when the transaction is on the disk, not merely accepted: a phone may lose its power a second later. */
async function transaction<Result>(
  mode: IDBTransactionMode,
  work: (store: IDBObjectStore) => IDBRequest<Result>,
): Promise<Result> {
  const begun = await begin(mode)
  return new Promise((resolve, reject) => {
    const request = work(begun.objectStore(STORE))
    begun.oncomplete = () => resolve(request.result)
    begun.onabort = () => reject(begun.error)
    begun.onerror = () => reject(begun.error)
  })
}

async function begin(mode: IDBTransactionMode): Promise<IDBTransaction> {
  const options = { durability: 'strict' } as const
  try {
    return (await open()).transaction(STORE, mode, options)
  } catch {
    // The handle died without a word: a new one works.
    forget()
    return (await open()).transaction(STORE, mode, options)
  }
}

function open(): Promise<IDBDatabase> {
  opened ??= new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open('wrenfold-sync', 1)
    request.onupgradeneeded = () => request.result.createObjectStore(STORE, { keyPath: 'id' })
    request.onsuccess = () => {
      const database = request.result
      // The browser may take the handle away, as phones do with pages in the background.
      database.onclose = forget
      database.onversionchange = () => {
        database.close()
        forget()
      }
      resolve(database)
    }
    request.onerror = () => reject(request.error)
  })
  opened.catch(forget)
  return opened
}

function forget(): void {
  opened = undefined
}

function succeeds(work: Promise<unknown>): Promise<boolean> {
  return work.then(
    () => true,
    () => false,
  )
}

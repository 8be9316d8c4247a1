import { personOnDevice } from '../person'
import { updateSyncBadge } from './badges'
import { deliver } from './delivery'
import { due, rowOf } from './queue'
import { ZBQ } from './store'

declare global {
  interface Window {
    __syncWired?: boolean
  }
}

let running: Promise<boolean> | null = null

/** A server that failed may be well again soon, or in an hour, and the app stays open for days. */
const [FIRST_PAUSE, LONGEST_PAUSE] = [20_000, 600_000]
let untilNextTry = FIRST_PAUSE
let nextTry: number | undefined

export function isOffline(): boolean {
  return navigator.onLine === false
}

/** Sends what waits, oldest first, each write once. A call while the page is already sending changes nothing. */
export async function flushSync(): Promise<void> {
  if (running || isOffline()) return
  running = replay()
  if (await running) tellSettled()
  void updateSyncBadge()
  if (due(await ZBQ.all(), personOnDevice()?.id, new Set()).length) tryAgainLater()
  else untilNextTry = FIRST_PAUSE
}

/** Sends what a failing server didn't take, after pauses that grow. Without a connection its return is the next try. */
export function tryAgainLater(): void {
  if (nextTry) return
  nextTry = window.setTimeout(() => {
    nextTry = undefined
    untilNextTry = Math.min(untilNextTry * 2, LONGEST_PAUSE)
    void sendWaiting()
  }, untilNextTry)
}

/** Sends what waits now and after every time without a connection. */
export function wireOfflineSync(): void {
  if (window.__syncWired) return
  window.__syncWired = true
  window.addEventListener('online', sendWaiting)
  // A connection that was there but carried nothing comes back without an event.
  document.addEventListener('visibilitychange', () => document.visibilityState === 'visible' && sendWaiting())
  void flushSync()
  void updateSyncBadge()
}

/** Sends what waits, also when a replay is still under way: what failed in it gets another try. */
export async function sendWaiting(): Promise<void> {
  await running
  await flushSync()
}

/** Tells views that writes which had waited have been sent or refused. */
export function tellSettled(): void {
  window.dispatchEvent(new Event('wrenfold:synced'))
}

/** Answers whether anything was tried. */
async function replay(): Promise<boolean> {
  const tried = new Set<string>()
  const held = new Set<string>()
  try {
    for (;;) {
      // Views go on saving meanwhile: what they put behind older writes is sent in the same replay.
      const writes = due(await ZBQ.all(), personOnDevice()?.id, tried)
      if (!writes.length) return tried.size > 0
      for (const write of writes) {
        if (isOffline()) return tried.size > 0
        tried.add(write.id)
        const row = rowOf(write)
        if (!held.has(row) && 'waits' in (await deliver(write.id, row))) held.add(row)
      }
    }
  } finally {
    running = null
  }
}

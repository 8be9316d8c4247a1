import { setTimeout as wait } from 'node:timers/promises'
import type { Context } from './context'

const LOOK_EVERY = 30_000

/** Raises the alarm for people who work alone and don't check in. Answers how to stop. */
export function watchLoneWorkers({ database }: Context): () => Promise<void> {
  const stop = new AbortController()
  const watching = (async () => {
    while (!stop.signal.aborted) {
      await database.query('select lone_worker_sweep()').catch((error) => stop.signal.aborted || console.error(error))
      await wait(LOOK_EVERY, undefined, { signal: stop.signal, ref: false }).catch(() => {})
    }
  })()
  return async () => {
    stop.abort()
    await watching
  }
}

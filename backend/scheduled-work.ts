import { setTimeout as wait } from 'node:timers/promises'
import type { Context } from './context'
import type { Database } from './database'
import { loneWorkers } from './lone-workers'
import { jobMails } from './marketplace-mails'
import { ownerDigest } from './owner-digest'
import { asEssential } from './room'

/** What the backend does by itself, again and again. */
export interface Work {
  name: string
  /** When it is done, as schedulers write it: minute, hour, day, month, weekday. */
  schedule: string
  /** Milliseconds between two looks at whether there is something to do. */
  every: number
  /** Answers false when there was nothing to do yet: that is no run. */
  run(context: Context): Promise<unknown>
}

const WORK: Work[] = [loneWorkers, jobMails, ownerDigest]

/** Begins with all of it. Answers how to stop. */
export function startWork(context: Context): () => Promise<void> {
  const stop = new AbortController()
  const working = WORK.map(async (work) => {
    while (!stop.signal.aborted) {
      await runOnce(context, work).catch((error) => stop.signal.aborted || console.error(error))
      await wait(work.every, undefined, { signal: stop.signal, ref: false }).catch(() => {})
    }
  })
  return async () => {
    stop.abort()
    await Promise.all(working)
  }
}

/** Keeps how it went, for the platform's owner to see. */
async function runOnce(context: Context, work: Work): Promise<void> {
  const begun = new Date()
  try {
    if ((await work.run(context)) !== false) await note(context.database, work, begun, null)
  } catch (error) {
    await note(context.database, work, begun, (error as Error).message)
    throw error
  }
}

async function note(database: Database, { name, schedule }: Work, begun: Date, failure: string | null): Promise<void> {
  const kept = `insert into wf.scheduled_work values ($1, $2, $3, $4)
    on conflict (name) do update set schedule = excluded.schedule, last_start = excluded.last_start, failure = excluded.failure`
  await asEssential(() => database.query(kept, [name, schedule, begun, failure]))
}

import { setTimeout as wait } from 'node:timers/promises'
import { cardPages, trialAccounts } from './card-pages'
import { commissions } from './commissions'
import type { Context } from './context'
import type { Database } from './database'
import { forgottenShifts } from './forgotten-shifts'
import { leftPapers } from './left-papers'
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
  /** Answers false when there was nothing to do. */
  run(context: Context): Promise<unknown>
}

const WORK: Work[] = [
  loneWorkers,
  forgottenShifts,
  cardPages,
  trialAccounts,
  jobMails,
  ownerDigest,
  commissions,
  leftPapers,
]

/** Begins with all of it. Answers how to stop. */
export function startWork(context: Context): () => Promise<void> {
  const stop = new AbortController()
  const listed = list(context.database).catch(console.error)
  const working = WORK.map(async (work) => {
    await listed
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

/** Names all of it for the platform's owner, also what has never run. What only an older release did would seem to have stopped. */
async function list(database: Database): Promise<void> {
  await database.query(
    `with gone as (delete from wf.repeated_work where name <> all ($1))
     insert into wf.repeated_work (name, schedule) select * from unnest($1::text[], $2::text[])
     on conflict (name) do update set schedule = excluded.schedule`,
    [WORK.map(({ name }) => name), WORK.map(({ schedule }) => schedule)],
  )
}

async function runOnce(context: Context, work: Work): Promise<void> {
  const begun = new Date()
  try {
    const hasWorked = (await work.run(context)) !== false
    await note(context.database, work, begun, null, hasWorked)
  } catch (error) {
    await note(context.database, work, begun, (error as Error).message)
    throw error
  }
}

/** Keeps how it went. Looks that find nothing to do come every few seconds, and one a minute shows that they go on. */
async function note(
  database: Database,
  { name }: Work,
  begun: Date,
  failure: string | null,
  hasWorked = true,
): Promise<void> {
  const kept = `update wf.repeated_work set last_start = $2, failure = $3 where name = $1
    and ($4 or failure is not null or last_start is null or last_start < $2::timestamptz - interval '1 minute')`
  await asEssential(() => database.query(kept, [name, begun, failure, hasWorked]))
}

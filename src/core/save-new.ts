import { isConnectionLost } from './failure'
import { isStored } from './money-guard'
import type { Failure } from './sync/queue'
import type { Database } from './tables'
import { writeResilient } from './tolerant-write'

type Tables = Database['public']['Tables']
type Name = keyof Tables & string

type Stored = { error: Failure | null; dropped: string[]; id?: string }

/** The crew may hand in what it can't change afterwards. */
const STANDS: Failure = {
  message: 'what you entered first has arrived after all, and stands. Close this and look at it in the list.',
}

/** What was sent and not answered yet, by the record's id: it may be stored. */
const unanswered = new Map<string, string>()

/**
 * Saves a record that a person has just made. It has its id from the moment its form opened, so that pressed twice,
 * sent again by the browser or saved again after an answer that got lost, it is one record:
 *
 *   let id = uuid()                                                  // the form opens
 *
 *   const { error } = await saveNew('time_entries', { id, worker, clock_in, clock_out })
 *   if (error) return say('mt-msg', explain(error.message), 'err')   // the id stays for the next try
 *   id = uuid()                                                      // the form is for the next record
 *
 * A dialog is gone by the time its answer gets lost: the same entered again is then the same record. `entered` says
 * what to go by where the row holds more than that. The answer names the id under which the record is stored, and
 * the columns that the database lacks.
 */
export async function saveNew<Table extends Name>(
  table: Table,
  row: Tables[Table]['Insert'] & { id: string },
  entered: object = row,
): Promise<{ error: Failure | null; id: string; dropped: string[] }> {
  const content = contentOf(table, entered)
  const id = sentBefore(table, entered) ?? row.id
  const first = unanswered.get(id) ?? content
  unanswered.set(id, first)
  let { error, dropped }: Stored = await writeResilient(table, { ...row, id })
  if (isStored(error)) {
    // What was changed since the first try belongs into the record, too.
    if (first === content) error = null
    else {
      const changed: Stored = await writeResilient(table, { ...row, id }, { id })
      const isRefused = changed.error ? /row-level security/.test(changed.error.message) : !changed.id
      ;({ error, dropped } = isRefused ? { error: STANDS, dropped } : changed)
    }
  }
  if (!error || (error !== STANDS && !isConnectionLost(error.message))) unanswered.delete(id)
  return { error, id, dropped }
}

/** The id of a record with this content whose answer got lost. */
export function sentBefore(table: Name, entered: object): string | undefined {
  const content = contentOf(table, entered)
  return [...unanswered].find(([, sent]) => sent === content)?.[0]
}

function contentOf(table: string, entered: object): string {
  return JSON.stringify([table, { ...entered, id: undefined }])
}

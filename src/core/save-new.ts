import { supa } from './client'
import { uuid } from './device/ids'
import { isConnectionLost } from './failure'
import { hasArrived } from './has-arrived'
import { tab } from './memory'
import { isStored, tellNoMore } from './money-guard'
import { personOnDevice } from './person'
import type { Failure } from './sync/queue'
import type { Database } from './tables'
import { writeResilient } from './tolerant-write'

type Tables = Database['public']['Tables']
type Name = keyof Tables & string

type Stored = { error: Failure | null; dropped: string[]; id?: string }

/** The crew may hand in what it can't change afterwards. */
const STANDS: Failure = {
  code: 'stored',
  message: 'what you entered first has arrived after all, and stands. Close this and look at it in the list.',
}
const SAVED: Failure = {
  code: 'stored',
  message:
    'what you entered before was saved after all. Look at it in the list, and press the button again only if this is another one.',
}
const NOT_MAILED: Failure = {
  code: 'stored',
  message:
    'An invitation that you sent before was saved after all, but no mail went out. Delete it in the list, and press the button again.',
}

/** Money and hours. Two that say the same may be two, such as parking in the morning and at noon: only who enters them can tell. */
const COUNTED = new Set<Name>([
  'expenses',
  'mileage_logs',
  'recurring_invoices',
  'sales_receipts',
  'time_entries',
  'worker_payments',
])

/** What was sent and not answered yet, by the record's id: it may be stored. */
const unanswered = new Map<string, string>()

/** The same for the page after a reload, without words: they hold pay and injuries. */
const SENT = 'wf_unanswered'
type Sent = [table: Name, id: string, person: string | undefined]

/** What can't be read counts as none. */
function sentFromTab(): Sent[] {
  try {
    return JSON.parse(tab.recall(SENT) ?? '[]').filter(Array.isArray)
  } catch {
    return []
  }
}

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
 * A dialog is gone by the time its answer gets lost: the same entered again is then the same record. Of money and hours
 * people hear first that they are stored, and say by pressing again that this is another one. `entered` says
 * what to go by where the row holds more than that, such as a photo, which has another name at each try. The answer
 * names the id under which the record is stored, and the columns that the database lacks.
 *
 * A message can't be changed any more, so other words are another one: it gets its id at the press.
 */
export async function saveNew<Table extends Name>(
  table: Table,
  row: Tables[Table]['Insert'] & { id: string },
  entered: object = row,
): Promise<{ error: Failure | null; id: string; dropped: string[] }> {
  const id = sentBefore(table, entered) ?? row.id
  const error = await arrived(table, ([, sent]) =>
    COUNTED.has(table) ? sent !== row.id : sent !== id && !unanswered.has(id) && !unanswered.has(sent),
  )
  if (error) return { error, id, dropped: [] }
  const isFirst = !sentFromTab().some(([, sent]) => sent === id)
  keepInTab(table, id)
  const answer = await saveAlong(table, row, entered, isFirst)
  if (!answer.error || !isConnectionLost(answer.error.message)) leaveTab(id)
  return answer
}

/**
 * Saves what comes along with something else, or shows by itself once it is stored: after a reload nobody hears of it. `isFirst`: no
 * page of this tab has sent it before.
 */
export async function saveAlong<Table extends Name>(
  table: Table,
  row: Tables[Table]['Insert'] & { id: string },
  entered: object = row,
  isFirst = true,
): Promise<{ error: Failure | null; id: string; dropped: string[] }> {
  const content = contentOf(table, entered)
  const id = sentBefore(table, entered) ?? row.id
  // Nobody knows what a draft said when another page sent it.
  const first = unanswered.get(id)
  unanswered.set(id, first ?? content)
  let { error, dropped }: Stored = await writeResilient(table, { ...row, id })
  // Mostly the signal is back at once.
  const hasJustCome = !first && (await hasArrived(table, id, error))
  if (hasJustCome || isStored(error)) {
    // What was changed since the first try belongs into the record, too.
    if (first === content || (hasJustCome && isFirst)) {
      error = null
      tellNoMore(table)
    } else {
      const changed: Stored = await writeResilient(table, { ...row, id }, { id })
      const isRefused = changed.error ? /row-level security|permission denied/.test(changed.error.message) : !changed.id
      ;({ error, dropped } = isRefused ? { error: first ? STANDS : null, dropped } : changed)
    }
  }
  // They know of it by then: what says the same in the next dialog is another one.
  if (error === STANDS) unanswered.set(id, '[]')
  else if (!error || !isConnectionLost(error.message)) unanswered.delete(id)
  return { error, id, dropped }
}

/**
 * Calls a procedure that makes a record of this table, under the id that `call` gets. The same entered again after its
 * answer got lost is the same record, also in a dialog that was opened anew. Before anything else is made, people hear
 * of the first if it is stored: then the error has the code "stored".
 */
export async function callNew<Data>(
  table: Name,
  entered: object,
  call: (id: string) => PromiseLike<{ data: Data; error: Failure | null }>,
): Promise<{ data?: Data; error: Failure | null; id: string }> {
  const id = sentBefore(table, entered) ?? uuid()
  const earlier = await arrived(table, ([, sent]) => sent !== id)
  if (earlier) return { error: earlier, id }
  unanswered.set(id, contentOf(table, entered))
  keepInTab(table, id)
  const { data, error } = await call(id)
  const isDone = !error || (await hasArrived(table, id, error))
  if (isDone || !isConnectionLost(error.message)) forget(id)
  return isDone ? { data, error: null, id } : { error, id }
}

/** Deletes what was sent to this table in other words and never answered: nobody shall find it there. */
export async function takeBack(table: Name, entered: object): Promise<Failure | null> {
  const content = contentOf(table, entered)
  const others = [...unanswered].filter(([, sent]) => sent !== content && JSON.parse(sent)[0] === table)
  if (!others.length) return null
  const ids = others.map(([id]) => id)
  const { error } = await supa
    .from(table as 'jobs')
    .delete()
    .in('id', ids)
  if (!error) ids.forEach(forget)
  return error
}

/** The id of a record with this content whose answer got lost. */
export function sentBefore(table: Name, entered: object): string | undefined {
  const content = contentOf(table, entered)
  return [...unanswered].find(([, sent]) => sent === content)?.[0]
}

function contentOf(table: string, entered: object): string {
  return JSON.stringify([table, { ...entered, id: undefined }])
}

/** Somebody knows by now whether the record with this id is stored. */
export function forget(id: string): void {
  unanswered.delete(id)
  leaveTab(id)
}

function keepInTab(table: Name, id: string): void {
  leaveTab(id)
  tab.keep(SENT, JSON.stringify([...sentFromTab(), [table, id, personOnDevice()?.id]]))
}

function leaveTab(id: string): void {
  tab.keep(SENT, JSON.stringify(sentFromTab().filter(([, sent]) => sent !== id)))
}

/** Says once that something is stored whose answer this person never got. */
async function arrived(table: Name, isMeant: (sent: Sent) => boolean): Promise<Failure | null> {
  const person = personOnDevice()?.id
  const sent = sentFromTab().filter((one) => one[0] === table && one[2] === person && isMeant(one))
  if (!sent.length) return null
  const ids = sent.map(([, id]) => id)
  const { data, error } = await supa
    .from(table as 'jobs')
    .select('id')
    .in('id', ids)
    .retry(false)
  if (error && isConnectionLost(error.message)) return error
  if (!data?.length) return null
  // What hasn't arrived may still be on its way.
  for (const { id } of data) forget(id)
  return table.endsWith('_invites') ? NOT_MAILED : SAVED
}

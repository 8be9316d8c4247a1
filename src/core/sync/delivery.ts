import { supa } from '../client'
import { personOnDevice } from '../person'
import { type Failure, isRefusal, type NewWrite, type Row } from './queue'
import { put, read, remove } from './store'
import { inTurn } from './turns'

export type Outcome = { sent: true; answer?: any } | { refused: Failure } | { waits: Failure }

/** A connection that accepts a request and never answers counts as none. */
const PATIENCE = 120_000
/** The status of an answer to somebody whom the backend doesn't know. */
const UNKNOWN = 401
const SWITCHED_OFF: Failure = { message: 'This account is switched off. What it saved waits until it is on again.' }
/** As the database says it when somebody else was given the record. */
const GONE: Failure = { message: 'This was taken back or given to somebody else meanwhile.', code: 'P0002' }
const NOT_SIGNED_IN: Failure = { message: 'The person who made this is not signed in.' }

/**
 * Sends one stored write and settles it in the store: gone when the backend has it, marked when the database
 * refuses it, unchanged otherwise. Another page may be sending it too, so each row has one sender at a time,
 * who looks first whether the write still waits.
 */
export async function deliver(id: string, row: string): Promise<Outcome> {
  try {
    return await inTurn(row, async () => {
      const write = await read(id)
      if (!write) return { sent: true }
      if (write.rejected) return { refused: write.rejected }
      const { failure, answer } = await send(write)
      if (!failure) await remove(id)
      else if (isRefusal(failure)) {
        const rejected = { message: failure.message || 'Refused', code: failure.code ?? '', at: Date.now() }
        await put({ ...write, rejected })
        return { refused: failure }
      }
      return failure ? { waits: failure } : { sent: true, answer }
    })
  } catch (error) {
    return { waits: { message: String(error) } }
  }
}

/** Writes as the person who made it, or not at all. */
export async function send(write: NewWrite): Promise<{ failure: Failure | null; answer?: any }> {
  const signal = AbortSignal.timeout(PATIENCE)
  try {
    const { data, error, status } = await ask(write, signal)
    // What a stranger may not write is no refusal of what this person wrote.
    if (status === UNKNOWN) return { failure: NOT_SIGNED_IN }
    const failure = !error && write.does === 'change' && !data?.length ? GONE : error
    const isBarred = isRefusal(failure) && (await isSwitchedOff(write.user, signal))
    return { failure: isBarred ? SWITCHED_OFF : failure, answer: data }
  } catch (error) {
    return { failure: { message: String(error) } }
  }
}

interface Answer {
  data?: any
  error: Failure | null
  status: number
}

async function ask(write: NewWrite, signal: AbortSignal): Promise<Answer> {
  const request = requestOf(write).abortSignal(signal)
  if (write.user) {
    const token = await Promise.race([tokenOf(write.user), aborted(signal)])
    if (!token) return { error: NOT_SIGNED_IN, status: 0 }
    request.setHeader('Authorization', `Bearer ${token}`)
  }
  return request as PromiseLike<Answer>
}

function requestOf({ table, payload, conflict, does }: NewWrite) {
  // Past the guard of money tables: it would tell people that a write was lost which waits here.
  const past = supa.schema('public')
  // The queue has pauses of its own.
  if (does === 'call') return past.rpc(table as 'worker_visit_status', payload as never).retry(false)
  const rows = past.from(table as 'time_entries')
  if (does !== 'change') return rows.upsert(payload as Row, conflict ? { onConflict: conflict } : {})
  const { id, ...change } = payload
  return rows
    .update(change as never)
    .eq('id', id)
    .select('id')
}

/** Then everything is refused, though nothing is wrong with it. Where that can't be found out, nothing is given up either. */
async function isSwitchedOff(person: string | undefined, signal: AbortSignal): Promise<boolean> {
  if (!person) return false
  const { data, error } = await supa
    .from('profiles')
    .select('active')
    .eq('id', person)
    .abortSignal(signal)
    .maybeSingle()
  return Boolean(error) || data?.active === false
}

async function tokenOf(person: string): Promise<string | null> {
  if (personOnDevice()?.id !== person) return null
  const { session } = (await supa.auth.getSession()).data
  return session?.user.id === person ? session.access_token : null
}

function aborted(signal: AbortSignal): Promise<null> {
  return new Promise((resolve) => signal.addEventListener('abort', () => resolve(null)))
}

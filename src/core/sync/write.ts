import { randToken } from '../page'
import { pause } from '../pause'
import { openedFor, personOnDevice } from '../person'
import { keepOffBadge, updateSyncBadge } from './badges'
import { deliver, type Outcome, send } from './delivery'
import { type Failure, isRefusal, maker, type NewWrite, type Row, rowOf } from './queue'
import { flushSync, isOffline, tellSettled, tryAgainLater } from './replay'
import { append, remove } from './store'
import { inTurn } from './turns'

/** `error`: nothing was saved. Otherwise the backend has the row (`online`) or the device keeps it until it can be sent (`queued`). */
export interface Saved {
  error: Failure | null
  online?: true
  queued?: true
  refused?: true
  /** What the backend said to it. */
  answer?: any
}

/** How long somebody stands before a pressed button while the write is already safe on the device. */
const LONGEST_WAIT = 10_000

const NOT_SAVED =
  'This was not saved. This device has no room left to keep it until it can be sent. ' +
  'Free up some space or find a signal, then try again.'

/**
 * Writes one row, with or without a connection. The device stores it first and sends it from there, so an app
 * closed in the middle loses nothing, and a newer write never overtakes an older one of the same row.
 */
export function qUpsert(table: string, payload: Row, conflict?: string): Promise<Saved> {
  return save({ table, payload, ...(conflict && { conflict }) })
}

/** Changes some columns of a row, which its `id` names, in the same way. */
export function qChange(table: string, payload: Row & { id: string }): Promise<Saved> {
  return save({ table, payload, does: 'change' })
}

/**
 * Calls a procedure in the same way. It may be called twice when an answer is lost, and late: it must do so no harm, and be told
 * when it was meant to happen. `about` names the record whose calls must keep their order.
 */
export function qCall(procedure: string, payload: Row, about: string): Promise<Saved> {
  return save({ table: procedure, payload, does: 'call', about })
}

async function save(asked: Omit<NewWrite, 'id' | 'user'>): Promise<Saved> {
  try {
    const write = compose(asked)
    const { stored, behind } = await append(write)
    if (isOffline() || behind) {
      void flushSync()
      void updateSyncBadge()
      return stored ? kept() : { error: { message: NOT_SAVED } }
    }
    return stored ? await sendStored(write) : await sendUnstored(write)
  } catch (error) {
    return { error: { message: (error as Error)?.message || "This couldn't be saved." } }
  }
}

/** A copy, because the caller may go on changing its row. */
function compose(asked: Omit<NewWrite, 'id' | 'user'>): NewWrite {
  const write: NewWrite = { id: randToken(), ...structuredClone(asked) }
  const user = maker(asked, openedFor, personOnDevice()?.id)
  if (user) write.user = user
  return write
}

async function sendStored(write: NewWrite): Promise<Saved> {
  const delivery = keepOffBadge(write.id, deliver(write.id, rowOf(write)))
  const outcome = await Promise.race([delivery, pause(LONGEST_WAIT)])
  if (!outcome) {
    void delivery.then(settled).then(tellSettled)
    return kept()
  }
  // The caller tells the person at once; only refusals that nobody waits for stay in the store.
  if ('refused' in outcome) await remove(write.id)
  return settled(outcome)
}

async function sendUnstored(write: NewWrite): Promise<Saved> {
  const { failure, answer } = await inTurn(rowOf(write), () => send(write))
  if (!failure) return settled({ sent: true, answer })
  return isRefusal(failure) ? settled({ refused: failure }) : { error: { message: NOT_SAVED } }
}

function settled(outcome: Outcome): Saved {
  if ('sent' in outcome) {
    void flushSync()
    return { error: null, online: true, ...(outcome.answer != null && { answer: outcome.answer }) }
  }
  void updateSyncBadge()
  if ('waits' in outcome) {
    tryAgainLater()
    return kept()
  }
  const { message, code } = outcome.refused
  return { error: { message: message || "This couldn't be saved.", code }, refused: true }
}

function kept(): Saved {
  // Browsers clear what pages store when a device runs short, unless they were asked not to.
  void navigator.storage?.persist?.().catch(() => {})
  return { error: null, queued: true }
}

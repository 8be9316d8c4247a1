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
  return saveOne({ table, payload, ...(conflict && { conflict }) })
}

/**
 * Writes rows that belong together, in this order: the device keeps all of them or none. Once it does, `onKept` is called, before
 * anything is sent. What follows a row that is refused at once isn't written either, and has the same answer.
 */
export function qUpsertAll(table: string, rows: Row[], conflict: string, onKept: () => void): Promise<Saved[]> {
  return save(
    rows.map((payload) => ({ table, payload, conflict })),
    onKept,
  )
}

/** Changes some columns of a row, which its `id` names, in the same way. */
export function qChange(table: string, payload: Row & { id: string }): Promise<Saved> {
  return saveOne({ table, payload, does: 'change' })
}

/**
 * Calls a procedure in the same way. It may be called twice when an answer is lost, and late: it must do so no harm, and be told
 * when it was meant to happen. `about` names the record whose calls must keep their order.
 */
export function qCall(procedure: string, payload: Row, about: string): Promise<Saved> {
  return saveOne({ table: procedure, payload, does: 'call', about })
}

type Asked = Omit<NewWrite, 'id' | 'user'>

async function saveOne(asked: Asked): Promise<Saved> {
  return (await save([asked]))[0]!
}

async function save(asked: Asked[], onKept?: () => void): Promise<Saved[]> {
  const all = (answer: Saved) => asked.map(() => answer)
  try {
    const writes = asked.map(compose)
    const { stored, behind } = await append(writes)
    if (stored) onKept?.()
    if (isOffline() || behind) {
      void flushSync()
      void updateSyncBadge()
      return all(stored ? kept() : { error: { message: NOT_SAVED } })
    }
    const answers: Saved[] = []
    for (const write of writes) answers.push(await sendAfter(answers.at(-1), write, stored))
    return answers
  } catch (error) {
    return all({ error: { message: (error as Error)?.message || "This couldn't be saved." } })
  }
}

async function sendAfter(before: Saved | undefined, write: NewWrite, stored: boolean): Promise<Saved> {
  if (!before || before.online) return stored ? sendStored(write) : sendUnstored(write)
  if (before.queued) tryAgainLater()
  else if (stored) await remove(write.id)
  return before
}

/** A copy, because the caller may go on changing its row. */
function compose(asked: Asked): NewWrite {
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

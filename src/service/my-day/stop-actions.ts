/*
 * Carries out what a worker does at a stop: starting, finishing, skipping, undoing, printing,
 * photographing and ticking. Photos and notes gather in an in-memory proof under the stop's key
 * until a status is saved. Changes to a visit go through save, which upserts one row by schedule
 * and date and notes it in the round, even when it merely waits on the phone. Photos follow on
 * their own after the status, from a list kept on the device, so that they outlast a closed app.
 * Undo has to clear these places too, or the visit would come back.
 */
import type { Tick } from '../../business/visits/checklist'
import { visitOf } from '../../business/visits/planned'
import { supa } from '../../core/client'
import { openPhotoMarkup } from '../../core/device/photo-editor'
import { readPhoto, storePhoto } from '../../core/device/photos'
import { getLoc } from '../../core/device/position'
import { explain } from '../../core/failure'
import { alsoHalfDone } from '../../core/half-done'
import { draw, html } from '../../core/html'
import { forget, keep, recallData } from '../../core/memory'
import { pause } from '../../core/pause'
import { rightNow } from '../../core/right-time'
import { sendWaiting, tellSettled } from '../../core/sync/replay'
import { qUpsert } from '../../core/sync/write'
import { toast } from '../../core/toast'
import { run } from '../../shell/areas'
import { isSureToUndo } from '../visits/undo'
import { crew } from './crew'
import { dropVisit, keyOf, noteVisit, VISITS, waitingVisits } from './round'
import type { Stop, Visit } from './route'

/** What somebody has gathered for a stop before it is saved. */
export interface Proof {
  /**
   * The photos are the strings readPhoto or the markup editor gave. An empty string means that
   * none was taken.
   */
  before?: string
  photo?: string
  notes?: string
  /** The visit has begun, and the photo from before is on its way. */
  begun?: boolean
}

/** A photo that is being added to a visit. */
interface Sending {
  /**
   * Holds just what save needs to find the visit again, because it is stored as JSON and must work
   * after a restart, when no stop is at hand.
   */
  key: string
  employer: string
  column: 'photo_before' | 'photo'
  photo: string
}

const proofs = new Map<string, Proof>()
// Tells the app that unsaved work exists. A photo from before counts until the visit has begun,
// since from then on it is in the list of photos to send; a result photo or notes count until the
// proof is deleted.
alsoHalfDone(() => [...proofs.values()].some(({ before, photo, notes, begun }) => (before && !begun) || photo || notes))

/**
 * Puts an empty proof into the map on first use. Callers write to the object they get, so it has
 * to be the stored one.
 */
export function proofOf(key: string): Proof {
  const proof = proofs.get(key) ?? {}
  proofs.set(key, proof)
  return proof
}

/**
 * The status is saved first and the photo sent after it without waiting. If saving fails, the
 * proof stays as it was and the start can be tried again. An unknown position is stored as null
 * and doesn't hold up the visit.
 */
export async function startVisit(stop: Stop, button: HTMLElement): Promise<void> {
  const position = await locate(button)
  const saved = await save(stop, "Couldn't start", {
    status: 'started',
    started_at: rightNow().toISOString(),
    start_lat: position?.lat ?? null,
    start_lng: position?.lng ?? null,
  })
  if (!saved) return
  const proof = proofOf(stop.key)
  proof.begun = true
  void addPhoto(stop, 'photo_before', proof.before)
}

export async function finishVisit(stop: Stop, button: HTMLElement): Promise<void> {
  const position = await locate(button)
  const notes = proofOf(stop.key).notes?.trim()
  const saved = await save(stop, "Couldn't finish", {
    status: 'done',
    completed_at: rightNow().toISOString(),
    lat: position?.lat ?? null,
    lng: position?.lng ?? null,
    ...(notes && { notes }),
  })
  // The proof is dropped once the photo has gone through, or at once where there is none. After a
  // failed save it stays, with notes and photo ready for another try.
  if (saved) void addPhoto(stop, 'photo', proofOf(stop.key).photo).then(() => proofs.delete(stop.key))
}

/**
 * Over a weak connection a photo takes its time. The visit is safe by then, and nobody waits for it: should the app be closed
 * meanwhile, it is sent when it opens again.
 */
async function addPhoto({ key, plan }: Stop, column: Sending['column'], photo?: string): Promise<void> {
  if (!photo) return
  const sending = { key, employer: plan.employer!, column, photo }
  keepSending([...photosUnderWay(), sending])
  await sendPhoto(sending)
}

/**
 * Stores the picture first, then writes its reference into the given column, and takes it off the
 * list last. Should storing throw, the entry remains for sendLeftPhotos. The list is read anew for
 * the removal, because other photos may have been added or sent meanwhile.
 */
async function sendPhoto({ key, employer, column, photo }: Sending): Promise<void> {
  await save({ key, plan: { employer } }, "Couldn't save the photo", { [column]: await storePhoto(photo, 'visits') })
  keepSending(photosUnderWay().filter((sending) => sending.photo !== photo))
  tellSettled()
}

export function sendLeftPhotos(): void {
  photosUnderWay().forEach(sendPhoto)
}

/**
 * The user's id is part of the key, so people who share a phone don't send each other's photos.
 */
const sendingAt = () => `wf_visit_photos_${crew().user.id}`
const photosUnderWay = (): Sending[] => recallData(sendingAt()) ?? []

function keepSending(photos: Sending[]): void {
  if (photos.length) keep(sendingAt(), JSON.stringify(photos))
  else forget(sendingAt())
}

export async function skipVisit(stop: Stop): Promise<void> {
  // Moved to another day since, it is still to be done.
  const change = { status: 'skipped', moved_to: stop.record?.moved_to ?? null }
  if (await save(stop, "Couldn't save", change)) proofs.delete(stop.key)
}

/** Takes back whatever was recorded of a visit: it is planned again. */
export async function undoVisit({ key, plan, record }: Stop): Promise<void> {
  if (record && !(await isSureToUndo(record, plan.customer_name))) return
  // Asked twice: before sending what waits, to see whether that is needed, and afterwards, because
  // the pause may have ended the race with the write still on the phone.
  const waits = async () => (await waitingVisits()).some((visit) => keyOf(visit) === key)
  // What waits on the phone would bring it back.
  if (await waits()) await Promise.race([sendWaiting(), pause(10_000)])
  if (await waits()) return toast("This can't be undone without signal. Try again when you have some.")
  const visit = visitOf(key)
  const { error } = await supa.from(VISITS).delete().match(visit)
  if (error) return toast(`Couldn't undo: ${explain(error.message)}`)
  // After the row is deleted, the phone forgets it as well. A photo from before that is still in
  // the proof counts as unsaved again, and photos on their way are struck off, since the upsert
  // that follows a photo would create the row anew.
  dropVisit(visit)
  proofOf(key).begun = false
  keepSending(photosUnderWay().filter((sending) => sending.key !== key))
}

/**
 * Reads the row fresh from the table instead of using the stop's record. maybeSingle gives null
 * without an error when no row matches, which leads to the last message.
 */
export async function printVisit({ key, plan }: Stop): Promise<void> {
  const { data, error } = await supa.from(VISITS).select('*').match(visitOf(key)).maybeSingle()
  if (error) toast(`The record could not be loaded: ${explain(error.message)}`)
  else if (data) await run('_printVisitDoc', data, plan)
  else toast('No visit record yet.')
}

export async function takeBefore({ key }: Stop, input: HTMLElement): Promise<void> {
  proofOf(key).before = await photoIn(input)
}

export async function takeResult({ key }: Stop, input: HTMLElement): Promise<void> {
  const photo = await photoIn(input)
  // A cancelled choice gives an empty string, which skips the editor and clears an earlier photo.
  proofOf(key).photo = photo && (await openPhotoMarkup(photo))
}

/** Saves the whole list, behind whatever else waits of the visit. */
export async function tick(stop: Stop, box: HTMLElement): Promise<void> {
  // The list is rebuilt from the boxes on the card, so the order on the screen is the order saved.
  // With 3 of 5 ticked the progress reads 3/5, and it changes before the save is answered.
  const card = box.closest('[data-ckcard]')!
  const boxes = [...card.querySelectorAll<HTMLInputElement>('.wv-ck')]
  const checklist: Tick[] = boxes.map(({ checked, dataset }) => ({ t: dataset.cktask!, d: checked }))
  card.querySelector('[data-ckprog]')!.textContent = `${checklist.filter(({ d }) => d).length}/${checklist.length}`
  await save(stop, "Couldn't save the checklist", { checklist })
}

async function photoIn(input: HTMLElement): Promise<string> {
  const file = (input as HTMLInputElement).files?.[0]
  return file ? readPhoto(file) : ''
}

/**
 * Sets the button's own child nodes aside and puts the same ones back, so icons and label return
 * unchanged after the search.
 */
async function locate(button: HTMLElement) {
  const label = [...button.childNodes]
  draw(button, html`Locating…`)
  const position = await getLoc()
  button.replaceChildren(...label)
  return position
}

type Saving = Pick<Stop, 'key'> & { plan: Pick<Stop['plan'], 'employer'> }

/** Without signal it waits on the phone, which counts as saved. */
async function save({ key, plan }: Saving, failure: string, change: Omit<Visit, 'schedule_id' | 'visit_date'>) {
  // Carries the key columns, the employer, the signed-in worker and the changed fields. The
  // conflict columns make start, photo and finish meet in one row for a schedule and date.
  const visit: Visit = { ...visitOf(key), employer: plan.employer!, worker: crew().user.id, ...change }
  const { error, queued } = await qUpsert(VISITS, visit, 'schedule_id,visit_date')
  if (error) toast(`${failure}: ${explain(error.message)}`)
  else noteVisit(visit, Boolean(queued))
  return !error
}

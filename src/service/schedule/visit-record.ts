/*
 * Opens the photo of a visit or prints its document, both from a key that `visitOf` turns into the
 * columns to match. Each reads the visit afresh, so a visit undone in the meantime ends in an
 * error.
 */
import { visitOf } from '../../business/visits/planned'
import { supa } from '../../core/client'
import { openPhoto } from '../../core/device/photos'
import { run } from '../../shell/areas'
import { plansOf, type Visit } from '../visits/plans'

/** Phones open windows only in the moment of the tap. */
export async function openPhotos(key: string): Promise<void> {
  // The window has to be opened before the first `await`; if reading fails, it is closed again
  // rather than left blank.
  const viewer = window.open('', '_blank')
  const { photo, photo_before } = await readVisit(key).catch((error) => {
    viewer?.close()
    throw error
  })
  await openPhoto(photo || photo_before, photo ? 'Visit photo' : 'Before', viewer)
}

export async function printVisit(key: string): Promise<void> {
  const visit = await readVisit(key)
  const plans = await plansOf([visit])
  await run('_printVisitDoc', visit, plans[visit.schedule_id])
}

async function readVisit(key: string): Promise<Visit> {
  const { data, error } = await supa.from('service_visits').select('*').match(visitOf(key)).maybeSingle()
  if (error) throw new Error(error.message)
  if (!data) throw new Error('somebody has undone this visit meanwhile.')
  return data
}

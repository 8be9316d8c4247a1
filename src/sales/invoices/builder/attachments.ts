import { supa } from '../../../core/client'

/** Of more than these the first are taken. */
export const MOST_FILES = 3
const MOST_BYTES = 10 * 1024 * 1024

export interface Attachment {
  name: string
  path: string
}

/** Stores the first files chosen. It throws when one is too large, and names those that could not be stored. */
export async function storeFiles(
  business: string,
  chosen: File[],
): Promise<{ stored: Attachment[]; failed: string[] }> {
  const files = chosen.slice(0, MOST_FILES)
  const tooLarge = files.find(({ size }) => size > MOST_BYTES)
  if (tooLarge) throw new Error(`${tooLarge.name} is over 10MB.`)
  const now = Date.now()
  const attachments = files.map(({ name }, place) => ({
    name,
    path: `${business}/inv_${now}_${place}_${name.replace(/[^\w.-]/g, '_')}`,
  }))
  const answers = await Promise.all(
    files.map((file, place) => supa.storage.from('documents').upload(attachments[place]!.path, file)),
  )
  return {
    stored: attachments.filter((_attachment, place) => !answers[place]!.error),
    failed: attachments.filter((_attachment, place) => answers[place]!.error).map(({ name }) => name),
  }
}

import { supa } from '../client'
import { pause } from '../pause'
import { personOnDevice } from '../person'
import { asJpeg, UNREADABLE } from '../picture'
import { toast } from '../toast'

const LONGEST_SIDE = 1100
const BUCKET = 'project-docs'
const READABLE_FOR = 3600
/** A photo that takes longer stays inside its record, which is sent when there is a connection. */
const LONGEST_UPLOAD = 30_000

/** Lets somebody take or choose pictures, for as long as it takes to walk to what they show. */
export function pickPhotos({ multiple = true } = {}): Promise<File[]> {
  const input = document.createElement('input')
  Object.assign(input, { type: 'file', accept: 'image/*', multiple, capture: 'environment' })
  return new Promise((resolve) => {
    input.addEventListener('change', () => resolve([...(input.files ?? [])]))
    input.addEventListener('cancel', () => resolve([]))
    input.click()
  })
}

/** A picture small enough to travel over a weak connection, or nothing when the file is none. */
export function downscalePhoto(file: Blob): Promise<string> {
  return asJpeg(file, LONGEST_SIDE, 0.7).catch(() => '')
}

/** The same, and whoever took it is told when it can't be read: they may still stand before what it shows. */
export async function readPhoto(file: Blob): Promise<string> {
  const photo = await downscalePhoto(file)
  if (!photo) toast(UNREADABLE)
  return photo
}

/**
 * Puts a photo into the private files and answers with its reference. A photo that can't be stored now is
 * answered as it came and lives inside its record.
 */
export async function storePhoto(photo?: string | null, folder = 'field'): Promise<string> {
  const person = personOnDevice()
  if (!photo || !person) return photo ?? ''
  const name = Date.now().toString(36) + Math.random().toString(36).slice(2, 8)
  const path = `${folder}/${person.id}/${name}.${photo.startsWith('data:image/png') ? 'png' : 'jpg'}`
  return (await uploadPhoto(photo, path)) ? `${BUCKET}:${path}` : photo
}

/** Stores a photo where the caller says. Answers false when that isn't possible now. */
export async function uploadPhoto(photo: string, path: string): Promise<boolean> {
  const content = /^data:(image\/[a-z+]+);base64,(.*)$/s.exec(photo)
  if (!content || !navigator.onLine) return false
  const [, contentType, data] = content
  try {
    const bytes = Uint8Array.from(atob(data!), (sign) => sign.charCodeAt(0))
    const upload = supa.storage.from(BUCKET).upload(path, bytes, { contentType, upsert: false })
    const answer = await Promise.race([upload, pause(LONGEST_UPLOAD)])
    return Boolean(answer?.data)
  } catch {
    return false
  }
}

/** An address that an image can show for so many seconds, or nothing when there is none. */
export async function photoUrl(reference?: string | null, seconds = READABLE_FOR): Promise<string> {
  if (!reference || /^(data|https?|blob):/i.test(reference)) return reference ?? ''
  const stored = /^([a-z0-9-]+):(.+)$/.exec(reference)
  if (!stored) return reference
  try {
    const { data } = await supa.storage.from(stored[1]!).createSignedUrl(stored[2]!, seconds)
    return data?.signedUrl ?? ''
  } catch {
    return ''
  }
}

/**
 * Shows a photo in full size in a window of its own. Phones open windows only in the moment of the tap, so whoever has
 * to ask the backend first brings the window along.
 */
export async function openPhoto(
  reference?: string | null,
  title?: string,
  viewer = window.open('', '_blank'),
): Promise<void> {
  const address = await photoUrl(reference)
  if (!address) {
    viewer?.close()
    toast('Photo not available.')
  }
  if (!address || !viewer) return
  viewer.document.title = (title || 'Photo').replace(/[<>&]/g, '')
  const picture = viewer.document.createElement('img')
  picture.src = address
  picture.alt = viewer.document.title
  picture.style.maxWidth = '100%'
  viewer.document.body.replaceChildren(picture)
}

const taken = new WeakSet<Element>()

/** Fills in the images that carry the reference of a stored photo, one after another and each once. */
export async function hydratePhotos(root: ParentNode = document): Promise<void> {
  const images = [...root.querySelectorAll<HTMLImageElement>('img[data-photo-ref]')]
  const fresh = images.filter((image) => image.dataset.photoRef && !taken.has(image))
  for (const image of fresh) taken.add(image)
  for (const image of fresh) {
    const address = await photoUrl(image.dataset.photoRef)
    if (!address) continue
    image.src = address
    image.style.display = ''
  }
}

import { supa } from '../core/client'
import { draw, html } from '../core/html'
import { toast } from '../core/toast'
import { crew } from './context'

const BUCKET = 'project-docs'
const MOST_SHOWN = 12
const READABLE_FOR = 3600

export const LARGEST_PHOTO = 15 * 1024 * 1024

/** What a file belongs to: a daily report, a change request or a task. */
type Kind = 'log' | 'cr' | 'task'

/** A form that is sent again doesn't send its files again. */
const stored = new WeakMap<File, string>()

/** Puts a file among those of a job. Answers where it lies, or null when it couldn't be stored. */
export async function storeFile(file: File, job: string | null, kind: Kind): Promise<string | null> {
  const folder = `${crew.profile.employer ?? 'none'}/job_${job ?? 'none'}/${kind}_`
  const known = stored.get(file)
  if (known?.startsWith(folder)) return known
  const name = file.name.replace(/[^\w.-]/g, '_')
  const path = `${folder}${Date.now()}_${Math.floor(Math.random() * 10_000)}_${name}`
  const { error } = await supa.storage.from(BUCKET).upload(path, file)
  if (error) return null
  stored.set(file, path)
  return path
}

/** Stores photos one after another, as a weak connection takes them best. The large ones are left out. */
export async function storePhotos(files: File[], job: string, kind: Kind): Promise<string[]> {
  const paths: string[] = []
  for (const file of files) {
    const path = file.size <= LARGEST_PHOTO ? await storeFile(file, job, kind) : null
    if (path) paths.push(path)
  }
  return paths
}

/** What to say of photos that stayed behind; nothing when all were stored. */
export function photosLeft(files: File[], paths: string[]): string {
  const left = files.length - paths.length
  return left ? ` ${left} photo${left === 1 ? " wasn't" : "s weren't"} sent: too large, or the connection dropped.` : ''
}

/** Shows the pictures that were chosen in a field. */
export function showChosen(place: HTMLElement, files: File[]): void {
  for (const image of place.querySelectorAll('img')) URL.revokeObjectURL(image.src)
  const shown = files.slice(0, MOST_SHOWN).filter(({ type }) => type.startsWith('image/'))
  const more = files.length - MOST_SHOWN
  draw(
    place,
    html`${shown.map((file) => html`<img src="${URL.createObjectURL(file)}" alt="${file.name}">`)}${more > 0 && html`<small>+${more} more</small>`}`,
  )
}

/** Opens a stored file in a window of its own, which phones allow only in the moment of the tap. */
export async function openFile(path: string, failed = "Couldn't open the file."): Promise<void> {
  const viewer = window.open('', '_blank')
  const { data } = await supa.storage.from(BUCKET).createSignedUrl(path, READABLE_FOR)
  if (data && viewer) viewer.location.replace(data.signedUrl)
  else viewer?.close()
  if (!data) toast(failed)
}

export async function saveFile(path: string, name: string): Promise<void> {
  const { data } = await supa.storage.from(BUCKET).createSignedUrl(path, READABLE_FOR, { download: name })
  if (!data) return toast("Couldn't download the file.")
  Object.assign(document.createElement('a'), { href: data.signedUrl, download: name }).click()
}

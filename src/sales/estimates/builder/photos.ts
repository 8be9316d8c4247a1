/*
 * Holds the form's photos in one list that is drawn anew after a change, with each remove button
 * carrying its place in that list. Chosen files are scaled down, stored and appended one after
 * another, and `adding` lets a save wait for them. Filling the form replaces the list.
 */
import { downscalePhoto, hydratePhotos, storePhoto } from '../../../core/device/photos'
import { draw, html } from '../../../core/html'
import { $, say } from '../../../core/page'
import { toast } from '../../../core/toast'
import { writing } from './writing'

export const MOST_PHOTOS = 8

/** Those of the form, as the estimate keeps them: references to stored files, or a picture that could not be stored yet. */
let photos: string[] = []
/**
 * Each choice of files waits for the one before, so that `add` counts the free places with the
 * earlier photos already in.
 */
let adding = Promise.resolve()

export const readPhotos = () => photos

/** Resolved once the photos that were chosen are among them. */
export const photosAdded = () => adding

export function fillPhotos(chosen: string[]): void {
  photos = chosen
  drawPhotos()
}

function drawPhotos(): void {
  const list = $('eb-photo-list')!
  draw(
    list,
    html`${photos.map(
      (photo, place) => html`<li><img data-photo-ref="${photo}" alt="Photo ${place + 1}">
        <button type="button" class="mini danger" data-photo="${place}" aria-label="Remove photo ${place + 1}" title="Remove"><i data-ic=trash></i></button></li>`,
    )}`,
  )
  hydratePhotos(list)
}

export function answerPhotos(): void {
  const field = $<HTMLInputElement>('eb-photos')!
  field.addEventListener('change', () => {
    // Copied first, because emptying the field empties its file list too. Once emptied, it also
    // reports the same file when that is picked again.
    const files = [...(field.files ?? [])]
    field.value = ''
    adding = adding.then(() => add(files))
  })
  $('eb-photo-list')!.addEventListener('click', ({ target }) => {
    const place = (target as Element).closest<HTMLElement>('[data-photo]')?.dataset.photo
    if (!place) return
    photos = photos.filter((_photo, at) => at !== Number(place))
    drawPhotos()
    changed()
    field.focus()
  })
}

export const tellMost = () => toast(`An estimate shows at most ${MOST_PHOTOS} photos.`)

async function add(files: File[]): Promise<void> {
  const { newId } = writing
  if (photos.length + files.length > MOST_PHOTOS) tellMost()
  say('eb-msg', 'Adding photos…')
  // With 6 photos held and 4 chosen, the first 2 are taken.
  for (const file of files.slice(0, MOST_PHOTOS - photos.length)) {
    const picture = await downscalePhoto(file)
    const photo = picture && (await storePhoto(picture, `${writing.business()}/estimates`))
    // By now the form may be about another estimate.
    if (writing.newId !== newId) return
    if (photo) photos = [...photos, photo]
    else toast(`${file.name} could not be read as a photo.`)
  }
  say('eb-msg')
  drawPhotos()
  changed()
}

/**
 * Changing the list from code fires no event of its own. This one bubbles up to the form, which
 * then stashes the draft.
 */
function changed(): void {
  $('eb-photo-list')!.dispatchEvent(new Event('input', { bubbles: true }))
}

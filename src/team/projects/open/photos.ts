/*
 * Gathers the pictures of a project from five tables into one gallery. Opening a project only
 * resets a flag and tries to show; the reading starts when the part is really displayed, either
 * then or when the observer reports it. The references found are turned into addresses, sorted and
 * drawn as buttons, and a click opens the picture from the image already on the page.
 */
import { supa } from '../../../core/client'
import { openPhoto } from '../../../core/device/photos'
import { fmtDate } from '../../../core/format'
import { draw, html, type Markup } from '../../../core/html'
import { $ } from '../../../core/page'
import { pageAll } from '../../../core/reading'
import { view } from '../../../core/view'
import { parts } from '../projects'
import { currentId, partOf } from './current'
import { addressesOf } from './files'
import { sections } from './section'

interface Photo {
  /** A picture itself, or the path of a stored one. */
  reference: string
  caption: string
  date?: string | null
}

/**
 * A photo whose reference has been resolved to something an image can load.
 */
type Shown = Photo & { address: string }

/**
 * Tells whether the part is rendered at all, not whether it is scrolled into view. Inside
 * something that is not displayed it gives null, and nothing is read.
 */
const partInSight = () => {
  const part = partOf('jd-photos')()
  return part?.checkVisibility() ? part : null
}

/** Every picture that was taken on the open project. Many are kept in their records and weigh a lot, so they are read once they are looked at. */
const gallery = view<Shown[]>({
  id: partInSight,
  ofRecord: true,
  unread: 'The photos of this project could not be loaded.',
  read: readPhotos,
  draw: (photos) =>
    draw(
      $('photo-list'),
      photos.length ? grid(photos) : html`<p class="note">No photos captured for this job yet.</p>`,
    ),
  blank: () => draw($('photo-list'), html`—`),
  respond: {
    photo(_id, _photos, control) {
      const { src, alt } = control.querySelector('img')!
      return openPhoto(src, alt)
    },
  },
})

/**
 * Allows one read for each opening of a project. The observer calls show again on every scroll in
 * and out, and without this each call would read all the pictures anew.
 */
let isRead = false

function show(): void {
  if (isRead || !partInSight()) return
  isRead = true
  void gallery.open(currentId())
}

sections.push({
  open(job) {
    // Only another project gets the loading line; reopening the same one leaves its pictures
    // standing meanwhile.
    if (job !== gallery.business) draw($('photo-list'), html`Loading photos…`)
    isRead = false
    // The observer reports changes only. A part that stays in view while the project changes would
    // not set it off, so it is tried here too.
    show()
  },
})
parts.push({ wire: () => new IntersectionObserver(show).observe($('jd-photos')!) })

async function readPhotos(job: string): Promise<Shown[]> {
  const found = await findPhotos(job)
  const stored = found.filter(({ reference }) => !isPicture(reference)).map(({ reference }) => reference)
  // A path held by several records is asked for once, though each record still shows its own
  // photo.
  const addresses = await addressesOf([...new Set(stored)])
  // Newest first, with undated photos last because they count as empty text. A plain date sorts
  // before a time on that day, so a log of 2025-03-02 comes after a punch photo of
  // 2025-03-02T09:00.
  return found
    .flatMap((photo) => {
      // A stored path that got no address is dropped instead of being drawn as a broken image.
      const address = isPicture(photo.reference) ? photo.reference : addresses.get(photo.reference)
      return address ? { ...photo, address } : []
    })
    .sort((one, other) => (other.date ?? '').localeCompare(one.date ?? ''))
}

const isPicture = (reference: string) => reference.startsWith('data:')

async function findPhotos(job: string): Promise<Photo[]> {
  // Pages are cut by range, which needs a fixed order: without the order by id a row could come
  // twice or be missed. If one of the reads rejects, the whole gallery does.
  const [logs, tasks, punch, changes, orders] = await Promise.all([
    all((from, to) => supa.from('site_logs').select('photos, log_date').eq('job_id', job).order('id').range(from, to)),
    all((from, to) =>
      supa
        .from('worker_tasks')
        .select('title, photo_before, photo_after, completed_at, done_at')
        .eq('job_id', job)
        .order('id')
        .range(from, to),
    ),
    all((from, to) =>
      supa
        .from('punch_items')
        .select('title, done_photo, done_at')
        .eq('job_id', job)
        .not('done_photo', 'is', null)
        .order('id')
        .range(from, to),
    ),
    all((from, to) =>
      supa.from('change_orders').select('title, photos, created_at').eq('job_id', job).order('id').range(from, to),
    ),
    all((from, to) =>
      supa
        .from('work_orders')
        .select('photo, photo_path, photo_after, photos, created_at, completed_at')
        .eq('job_id', job)
        .order('id')
        .range(from, to),
    ),
  ])
  // Both pictures of a task carry its completion time, even the one from before. A work order goes
  // by its creation first.
  return [
    ...logs.flatMap(({ photos, log_date }) => taken(photos, 'Daily log', log_date)),
    ...tasks.flatMap(({ title, photo_before, photo_after, completed_at, done_at }) => [
      ...taken(photo_before, named('Task — before', title), completed_at ?? done_at),
      ...taken(photo_after, named('Task done', title), completed_at ?? done_at),
    ]),
    ...punch.flatMap(({ title, done_photo, done_at }) => taken(done_photo, named('Punch done', title), done_at)),
    ...changes.flatMap(({ title, photos, created_at }) => taken(photos, named('Change order', title), created_at)),
    ...orders.flatMap(({ photo, photo_path, photo_after, photos, created_at, completed_at }) =>
      taken([photo, photo_path, photo_after, photos], 'Work order', created_at ?? completed_at),
    ),
  ]
}

const all = pageAll

const named = (what: string, title: string | null) => (title ? `${what}: ${title}` : what)

/** A field may hold one picture or a list of them. Phones put the name of the bucket before the path. */
export function taken(held: unknown, caption: string, date?: string | null): Photo[] {
  // Wrapping first lets a single value and a list take the same path, and the depth also opens the
  // photos list inside a work order's list. Nulls and empty text drop out, and
  // "project-docs:a/b.jpg" becomes "a/b.jpg".
  return [held]
    .flat(3)
    .flatMap((reference) =>
      typeof reference === 'string' && reference
        ? { reference: reference.replace(/^project-docs:/, ''), caption, date }
        : [],
    )
}

/**
 * The text with caption and date is also the alt, which the click handler passes on to the viewer.
 */
function grid(photos: Shown[]): Markup {
  return html`<div class="gallery">${photos.map(({ address, caption, date }) => {
    const text = date ? `${caption} · ${fmtDate(date)}` : caption
    return html`<button type="button" data-do="photo" title="${text}"><img src="${address}" alt="${text}" loading="lazy" width="90" height="90"></button>`
  })}</div>
  <p class="note">${photos.length} photo${photos.length !== 1 && 's'} · tap to view full size</p>`
}

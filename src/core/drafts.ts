import { ageText } from './age'
import { uuid } from './device/ids'
import { alsoKept } from './half-done'
import { draw, html } from './html'
import { forget, keep, recall } from './memory'
import { $ } from './page'

const PAUSE = 700

/** With the id that a try to save it went by: whoever resumes it must not write a second record. */
export interface Copy<Draft> {
  id?: string
  data: Draft
}

interface Kept<Draft> {
  /** Where the ids of the form begin. */
  prefix: string
  table: string
  /** "invoice" */
  called: string
  business: () => string
  /** A stored one lies in the database. */
  isNew: () => boolean
  read: () => Copy<Draft>
  isMeaningful: (draft: Draft) => boolean
  restore: (copy: Copy<Draft>) => void
}

/** So many unfinished ones are kept at most; the oldest go first. */
const MOST = 5

/** One of them, with the time of its last change. `form` tells apart those that were begun one after the other. */
interface Stored<Draft> extends Copy<Draft> {
  t: number
  form: string
}

/** What things cost the business is read from its catalogue again. */
function withoutCosts(name: string, value: unknown): unknown {
  return name === 'cost' ? undefined : value
}

/**
 * Copies what is being written to this device, and offers it to whoever comes back. On a phone the Back button leaves the
 * application.
 */
export function draftsOf<Draft>({ prefix, table, called, business, isNew, read, isMeaningful, restore }: Kept<Draft>) {
  const bar = () => $(`${prefix}-draftbar`) ?? barAbove($(`${prefix}-form`)!)
  const first = () =>
    bar().parentElement!.querySelector<HTMLElement>('input:not([type="hidden"], [type="radio"]), select')
  const keyNow = () => `wf_ibdraft_${table}_${business() || '_none_'}`
  let timer = 0
  /** Where the copy under way belongs: the operator may turn to another business before it is made. */
  let key = ''
  /** What the form holds now. Whoever begins anew leaves what they began before as it is. */
  let form = uuid()
  /** When it was copied last, by this page or by the one that it was resumed from. */
  let copied = 0
  alsoKept((field) => isNew() && Boolean($(`${prefix}-form`)?.contains(field)))

  /** Makes a copy a moment after the last change. */
  function stashDraft(): void {
    if (!isNew()) return
    clearTimeout(timer)
    key = keyNow()
    timer = window.setTimeout(keepDraft, PAUSE)
  }

  /** Makes the copy that is still due, because the form or the page is about to turn to something else. */
  function keepDraft(): void {
    if (timer) storeDraft(key)
  }

  function storeDraft(place = keyNow()): void {
    clearTimeout(timer)
    timer = 0
    const copy = read()
    const stored = storedDrafts(place)
    // Another tab goes on writing the same: from here on each has a copy of its own.
    if (stored.some((other) => other.form === form && other.t !== copied)) form = uuid()
    copied = Date.now()
    const own = isMeaningful(copy.data) ? [{ t: copied, form, ...copy }] : []
    keepAll(place, [...own, ...stored.filter((other) => other.form !== form)])
  }

  function keepAll(place: string, drafts: Stored<Draft>[]): void {
    if (drafts.length) keep(place, JSON.stringify(drafts.slice(0, MOST), withoutCosts))
    else forget(place)
  }

  /** For a form that was begun anew: offers the last unfinished document of this business, if this device has one. */
  function offerDraft(): void {
    bar().hidden = true
    if (!isNew()) return
    form = uuid()
    offerOther()
  }

  function offerOther(): void {
    const [stored, ...more] = storedDrafts(keyNow()).filter((other) => other.form !== form)
    bar().hidden = !stored
    if (!stored) return
    const before = more.length > 0 && `, and ${more.length} from before`
    draw(
      bar(),
      html`<span>You have an unfinished ${called} from ${ageText(stored.t)}${before}. </span>
        <button type="button" class="mini" id="${prefix}-draft-resume">Resume</button>
        <button type="button" class="mini" id="${prefix}-draft-discard">Discard</button>`,
    )
    $(`${prefix}-draft-resume`)!.addEventListener('click', () => {
      // What was typed meanwhile is a document of its own.
      keepDraft()
      // Another tab may have gone on writing it since it was offered here, or have saved it.
      const now = storedDrafts(keyNow()).find((other) => other.form === stored.form)
      if (now) {
        restore(now)
        form = now.form
        copied = now.t
      }
      offerOther()
      const line = bar().parentElement!.querySelector<HTMLElement>('.ib-d')
      ;(line ?? first())?.focus()
    })
    $(`${prefix}-draft-discard`)!.addEventListener('click', () => {
      drop(stored.form)
      offerOther()
      ;($(`${prefix}-customer`) ?? first())?.focus()
    })
  }

  /** Forgets what the form holds, once it is saved. */
  function clearDraft(): void {
    clearTimeout(timer)
    timer = 0
    drop(form)
  }

  function drop(gone: string): void {
    const place = keyNow()
    keepAll(
      place,
      storedDrafts(place).filter((stored) => stored.form !== gone),
    )
  }

  function storedDrafts(place: string): Stored<Draft>[] {
    try {
      const stored: Stored<Draft>[] = JSON.parse(recall(place) ?? '[]')
      return stored.filter(({ data }) => isMeaningful(data))
    } catch {
      // What can't be read goes, too.
      return []
    }
  }

  /** Copies the form whenever somebody writes in it. */
  function watchDraft(form: HTMLElement): void {
    // What it doesn't keep by itself is about a stored one.
    form.dataset.record = ''
    for (const event of ['input', 'change']) form.addEventListener(event, stashDraft)
    window.addEventListener('pagehide', keepDraft)
  }

  function barAbove(form: HTMLElement): HTMLElement {
    const made = document.createElement('div')
    made.id = `${prefix}-draftbar`
    made.className = 'msg warn'
    made.role = 'status'
    made.hidden = true
    form.before(made)
    return made
  }

  return { stashDraft, keepDraft, storeDraft, offerDraft, clearDraft, watchDraft }
}

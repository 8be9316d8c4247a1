import { ageText } from './age'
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
    if (isMeaningful(copy.data)) keep(place, JSON.stringify({ t: Date.now(), ...copy }, withoutCosts))
    // While an unfinished one is on offer, an empty form must not wipe it out.
    else if (bar().hidden) forget(place)
  }

  /** Offers the unfinished document of this business, if this device has one. */
  function offerDraft(): void {
    if (!isNew()) return
    bar().hidden = true
    const stored = storedDraft()
    if (!stored) return
    draw(
      bar(),
      html`<span>You have an unfinished ${called} from ${ageText(stored.t)}. </span>
        <button type="button" class="mini" id="${prefix}-draft-resume">Resume</button>
        <button type="button" class="mini" id="${prefix}-draft-discard">Discard</button>`,
    )
    bar().hidden = false
    $(`${prefix}-draft-resume`)!.addEventListener('click', () => {
      bar().hidden = true
      restore(stored)
      const line = bar().parentElement!.querySelector<HTMLElement>('.ib-d')
      ;(line ?? first())?.focus()
    })
    $(`${prefix}-draft-discard`)!.addEventListener('click', () => {
      clearDraft()
      ;($(`${prefix}-customer`) ?? first())?.focus()
    })
  }

  function clearDraft(): void {
    clearTimeout(timer)
    timer = 0
    bar().hidden = true
    forget(keyNow())
  }

  function storedDraft(): (Copy<Draft> & { t: number }) | null {
    const text = recall(keyNow())
    if (!text) return null
    try {
      const stored = JSON.parse(text)
      if (isMeaningful(stored.data)) return stored
    } catch {
      // What can't be read goes, too.
    }
    clearDraft()
    return null
  }

  /** Copies the form whenever somebody writes in it. */
  function watchDraft(form: HTMLElement): void {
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

import { draw, html } from '../../core/html'
import { forget, keep, recall } from '../../core/memory'
import { $ } from '../../core/page'
import { ageText } from './age'

const PAUSE = 700

/** With the id that a try to save it went by: whoever resumes it must not write a second document. */
export interface Copy<Draft> {
  id?: string
  data: Draft
}

interface Kept<Draft> {
  /** Where the ids of the form begin. */
  prefix: 'ib' | 'eb'
  table: 'invoices' | 'estimates'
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

/** Copies a document that is being written to this device, and offers it to whoever comes back. */
export function draftsOf<Draft>({ prefix, table, called, business, isNew, read, isMeaningful, restore }: Kept<Draft>) {
  const bar = () => $(`${prefix}-draftbar`)!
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
      bar().parentElement!.querySelector<HTMLElement>('.ib-d')?.focus()
    })
    $(`${prefix}-draft-discard`)!.addEventListener('click', () => {
      clearDraft()
      $(`${prefix}-customer`)!.focus()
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

  return { stashDraft, keepDraft, storeDraft, offerDraft, clearDraft }
}

import { draw, html } from '../../../core/html'
import { forget, keep, recall } from '../../../core/memory'
import { $ } from '../../../core/page'
import { ageText, type Draft, isMeaningful } from './draft'
import { fillForm, readForm } from './fields'
import { recalc } from './totals'
import { writing } from './writing'

const PAUSE = 700

interface Stored {
  t: number
  id?: string
  data: Draft
}

let timer = 0
/** Where the copy under way belongs: the operator may turn to another business before it is made. */
let key = ''

/** Copies a new invoice to this device a moment after the last change. A stored one lies in the database. */
export function stashDraft(): void {
  if (writing.invoice) return
  clearTimeout(timer)
  key = draftKey()
  timer = window.setTimeout(keepDraft, PAUSE)
}

/** Makes the copy that is still due, because the form or the page is about to turn to something else. */
export function keepDraft(): void {
  if (timer) storeDraft(key)
}

/** With the id that a try to save it went by: whoever resumes it must not write a second invoice. */
export function storeDraft(place = draftKey()): void {
  clearTimeout(timer)
  timer = 0
  const draft = readForm()
  const items = draft.items.map(({ desc, description, qty, rate, gst, pst }) => ({
    desc,
    description,
    qty,
    rate,
    gst,
    pst,
  }))
  const copy: Stored = { t: Date.now(), id: writing.tried ? writing.newId : undefined, data: { ...draft, items } }
  if (isMeaningful(draft)) keep(place, JSON.stringify(copy))
  // While an unfinished invoice is on offer, an empty form must not wipe it out.
  else if ($('ib-draftbar')!.hidden) forget(place)
}

/** Offers the unfinished invoice of this business, if this device has one. */
export function offerDraft(): void {
  if (writing.invoice) return
  const bar = $('ib-draftbar')!
  bar.hidden = true
  const stored = storedDraft()
  if (!stored) return
  draw(
    bar,
    html`<span>You have an unfinished invoice from ${ageText(stored.t)}. </span>
      <button type="button" class="mini" id="ib-draft-resume">Resume</button>
      <button type="button" class="mini" id="ib-draft-discard">Discard</button>`,
  )
  bar.hidden = false
  $('ib-draft-resume')!.addEventListener('click', () => {
    bar.hidden = true
    restoreDraft(stored)
    $('ib-items')!.querySelector('input')?.focus()
  })
  $('ib-draft-discard')!.addEventListener('click', () => {
    clearDraft()
    $('ib-customer')!.focus()
  })
}

export function clearDraft(): void {
  clearTimeout(timer)
  timer = 0
  $('ib-draftbar')!.hidden = true
  forget(draftKey())
}

function restoreDraft({ id, data }: Stored): void {
  if (id) Object.assign(writing, { newId: id, tried: true })
  fillForm(data)
  recalc()
}

function storedDraft(): Stored | null {
  const text = recall(draftKey())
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

function draftKey(): string {
  return `wf_ibdraft_invoices_${writing.business() || '_none_'}`
}

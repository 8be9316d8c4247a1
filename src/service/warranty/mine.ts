/*
 * Shows a crew member the callbacks they were given, on a phone that may have no network. Reading
 * takes the backend's answer, or the remembered one, lays the changes still waiting on the phone
 * over it and then splits the result into open and finished. Start work and Mark fixed write
 * through qChange, which can keep a change for later, and the list then shows that change as if it
 * were stored, with a note that it waits.
 */
import { crewView } from '../../business/crew-views'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fmtDate, today10 } from '../../core/format'
import { draw, html, type Markup, theirs } from '../../core/html'
import { WF } from '../../core/namespace'
import { $, setBadge } from '../../core/page'
import { ownWaiting, readOrRecall, withChanges } from '../../core/sync/reads'
import { qChange } from '../../core/sync/write'
import { toast } from '../../core/toast'
import { view } from '../../core/view'
import { type Callback, callbackPill, isOpen } from './callback'
import { card, fact } from './card'
import type { Warranty } from './warranty'

declare global {
  interface Window {
    __reloadMyCallbacks?: () => Promise<void>
  }
}

/**
 * What a card here needs of a warranty; the rest, such as its terms, isn't part of what this page
 * works with.
 */
type Coverage = Pick<Warranty, 'id' | 'item' | 'coverage'>

/** `waits`: something of it is still on this phone. */
type Mine = Callback & { waits?: boolean }

interface Given {
  open: Mine[]
  /** The latest of the others. */
  finished: Mine[]
  /** What those are covered by. */
  warranties: Coverage[]
}

/** How many finished ones are still shown. */
const RECENT = 5

/** The callbacks that a crew member was given. */
const mine = view<Given>({
  id: 'view-my-callbacks',
  // The crew's app opens views for the person; this one shows what belongs to the employer.
  ofRecord: true,
  unread: 'Your callbacks could not be loaded.',
  async read() {
    // Read before the backend is asked: what is sent meanwhile is then in one of both.
    const waiting = await ownWaiting()
    // Remembered under the user's id, so that two people who share a phone don't recall each
    // other's callbacks.
    const { callbacks: stored, warranties } = await readOrRecall(`callbacks_${WF.worker!.user.id}`, () =>
      crewView<{ callbacks: Mine[]; warranties: Coverage[] }>('callbacks'),
    )
    // Has to come before the split below, so that a callback fixed offline moves to the finished
    // ones at once. Split first, it would stay under To fix until it was sent.
    const callbacks = withChanges('callbacks', stored, waiting)
    // Keeps the first five in the order they came: of 7 finished ones, 2 are left out.
    const finished = callbacks.filter((callback) => !isOpen(callback)).slice(0, RECENT)
    return { open: callbacks.filter(isOpen), finished, warranties }
  },
  draw({ open, finished, warranties }) {
    const cards = (some: Mine[]) =>
      html`<ul class="assets">${some.map((callback) => callbackCard(callback, warranties))}</ul>`
    // Counts with the waiting changes applied, so the badge drops by one on Mark fixed even
    // offline.
    setBadge('badge-callbacks', open.length)
    draw(
      $('cb-mine-root'),
      html`<section class="panel"><h2><i data-ic=tool></i> To fix (${open.length})</h2>
          ${open.length ? cards(open) : html`<p class="note">No callbacks assigned to you right now. Nice — nothing outstanding.</p>`}</section>
        ${finished.length > 0 && html`<section class="panel"><h2><i data-ic=check></i> Recently finished</h2>${cards(finished)}</section>`}`,
    )
  },
  respond: { start, fixed: markFixed },
})

/**
 * Needs WF.worker to be set. Without an employer there is no business to open the view for, so a
 * note takes its place.
 */
export const initCallbacksMine = async () => {
  const { employer } = WF.worker!.profile
  if (employer) return mine.open(employer)
  draw($('cb-mine-root'), html`<p class="note">Nothing here yet — your employer hasn't set up callbacks.</p>`)
}
window.__reloadMyCallbacks = mine.load

/**
 * The Covered line depends on a warranty being found, while the pill goes by billable, which the
 * office sets separately. A callback in progress keeps Mark fixed alone. A finished one has
 * undefined for its buttons, and card then leaves out their row.
 */
function callbackCard(callback: Mine, warranties: Coverage[]): Markup {
  const { id, title, customer_name, description, warranty_id, reported_on, billable, resolution, status } = callback
  const warranty = warranties.find((one) => one.id === warranty_id)
  return card(
    { id, title, kind: 'Callback', pill: callbackPill(callback) },
    [
      fact('user', theirs(customer_name)),
      fact('edit', theirs(description)),
      fact(
        'shield',
        warranty &&
          html`<b>Covered:</b> ${[warranty.item || 'warranty', warranty.coverage].filter(Boolean).join(' — ')}`,
      ),
      fact('calendar', reported_on && `Reported ${fmtDate(reported_on)}`),
      billable
        ? html`<span class="pill unpaid">Billable — confirm charge with the office first</span>`
        : html`<span class="pill paid">Covered — no charge to the customer</span>`,
      fact('check', theirs(resolution)),
      fact('clock', callback.waits && '✓ Saved — will sync'),
    ],
    isOpen(callback)
      ? html`${status !== 'in_progress' && html`<button type="button" class="btn quiet" data-do="start"><i data-ic=play></i>Start work</button>`}
        <button type="button" class="btn" data-do="fixed"><i data-ic=check></i>Mark fixed</button>`
      : undefined,
  )
}

/**
 * Sends the status alone, so the copy on the phone, which may be old, doesn't overwrite anything
 * else in the row. A failure is told in a toast and still returns true, as the card may no longer
 * match what is stored.
 */
async function start(id: string): Promise<true> {
  const { error } = await qChange('callbacks', { id, status: 'in_progress' })
  if (error) toast(`Couldn't update: ${explain(error.message)}`)
  return true
}

/**
 * The button is drawn on open callbacks alone, so its id is found in open. The dialog's own result
 * isn't used: cancelling returns true as well.
 */
async function markFixed(id: string, { open }: Given): Promise<true> {
  const { title, customer_name } = open.find((callback) => callback.id === id)!
  await openDialog({
    title: '✅ Mark fixed',
    note: `${[title, customer_name].filter(Boolean).join(' · ')}\nTell the office what you did — it's saved on the callback record.`,
    okText: 'Mark fixed',
    fields: [
      {
        name: 'resolution',
        label: 'What did you do?',
        type: 'textarea',
        required: true,
        placeholder: 'Replaced the flame sensor, tested 3 cycles OK',
      },
    ],
    async save({ resolution }) {
      // The day is that of the tap, not of the sending: fixed offline on the 3rd and sent on the
      // 5th, it stays the 3rd.
      const done = { status: 'resolved', resolution: resolution.trim(), resolved_on: today10() }
      const { error } = await qChange('callbacks', { id, ...done })
      // A change that is kept for later is no error, so the dialog closes offline, too. A real one
      // returns its message, and the text typed isn't lost.
      return error && `Couldn't save: ${explain(error.message)}`
    },
  })
  // The office may have finished it meanwhile.
  return true
}

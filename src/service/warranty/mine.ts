import { crewView } from '../../business/crew-views'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { fmtDate, today10 } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { WF } from '../../core/namespace'
import { $, setBadge } from '../../core/page'
import { toast } from '../../core/toast'
import { view } from '../../core/view'
import { faultOf } from '../written'
import { type Callback, callbackPill, isOpen } from './callback'
import { card, fact } from './card'
import type { Warranty } from './warranty'

declare global {
  interface Window {
    __reloadMyCallbacks?: () => Promise<void>
  }
}

type Coverage = Pick<Warranty, 'id' | 'item' | 'coverage'>

interface Given {
  open: Callback[]
  /** The latest of the others. */
  finished: Callback[]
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
    const { callbacks, warranties } = await crewView<{ callbacks: Callback[]; warranties: Coverage[] }>('callbacks')
    const finished = callbacks.filter((callback) => !isOpen(callback)).slice(0, RECENT)
    return { open: callbacks.filter(isOpen), finished, warranties }
  },
  draw({ open, finished, warranties }) {
    const cards = (some: Callback[]) =>
      html`<ul class="assets">${some.map((callback) => callbackCard(callback, warranties))}</ul>`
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

export const initCallbacksMine = async () => {
  const { employer } = WF.worker!.profile
  if (employer) return mine.open(employer)
  draw($('cb-mine-root'), html`<p class="note">Nothing here yet — your employer hasn't set up callbacks.</p>`)
}
window.__reloadMyCallbacks = mine.load

function callbackCard(callback: Callback, warranties: Coverage[]): Markup {
  const { id, title, customer_name, description, warranty_id, reported_on, billable, resolution, status } = callback
  const warranty = warranties.find((one) => one.id === warranty_id)
  return card(
    { id, title: title || 'Callback', pill: callbackPill(callback) },
    [
      fact('user', customer_name),
      fact('edit', description),
      fact(
        'shield',
        warranty &&
          html`<b>Covered:</b> ${[warranty.item || 'warranty', warranty.coverage].filter(Boolean).join(' — ')}`,
      ),
      fact('calendar', reported_on && `Reported ${fmtDate(reported_on)}`),
      billable
        ? html`<span class="pill unpaid">Billable — confirm charge with the office first</span>`
        : html`<span class="pill paid">Covered — no charge to the customer</span>`,
      fact('check', resolution),
    ],
    isOpen(callback)
      ? html`${status !== 'in_progress' && html`<button type="button" class="btn quiet" data-do="start"><i data-ic=play></i>Start work</button>`}
        <button type="button" class="btn" data-do="fixed"><i data-ic=check></i>Mark fixed</button>`
      : undefined,
  )
}

async function start(id: string): Promise<true> {
  const write = supa.from('callbacks').update({ status: 'in_progress' }).eq('id', id).select('id')
  const fault = await faultOf("Couldn't update", write)
  if (fault) toast(fault)
  return true
}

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
    save({ resolution }) {
      const done = { status: 'resolved', resolution: resolution.trim(), resolved_on: today10() }
      return faultOf("Couldn't save", supa.from('callbacks').update(done).eq('id', id).select('id'))
    },
  })
  // The office may have finished it meanwhile, or an answer got lost.
  return true
}

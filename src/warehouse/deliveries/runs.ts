/*
 * Shows the deliveries of a business as a table, with one run opened below it, and carries out
 * what is pressed there. Both read through the same stored list, the details by asking for a
 * single id. The variable opened ties them together: it names the run on show and decides where a
 * late message goes. Changes to a line go through change, which reads everything again whatever
 * came back; changes of status go through followed, which renews the run in the list.
 */
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { figure } from '../../core/format'
import { html } from '../../core/html'
import { pictured } from '../../core/label'
import { type Asked, stored } from '../../core/lists/portions'
import { table } from '../../core/lists/table'
import { $, say, setBadge } from '../../core/page'
import { toast } from '../../core/toast'
import { view } from '../../core/view'
import { run as runShared } from '../../shell/areas'
import { refresh } from '../stock/shelves'
import { ACTIVE, advance, type Delivery, DONE, destination, statusPill } from './delivery'
import { drawDetail } from './detail'
import { proofCapture, showProof } from './proof'

/**
 * What a change to a line comes back with. Anything but true without an error means that the line
 * wasn't found.
 */
type Answer = PromiseLike<{ data: boolean | null; error: { message: string } | null }>

const listed = stored<{ state: string; run: Delivery }>('list_deliveries')

async function read(business: string, asked: Asked) {
  const { rows, counts, next } = await listed(business, asked)
  // The badge is left alone when an answer brings no counts. States missing from them add nothing:
  // 2 pending and 1 packed make 3.
  if (counts)
    setBadge(
      'badge-deliveries',
      ACTIVE.reduce((sum, state) => sum + (counts[state] ?? 0), 0),
    )
  return { rows: rows.map(({ run, state }) => ({ ...run, state })), counts, next }
}

/** Whether a delivery is stored. Without an answer nobody knows. */
export async function isStored(id: string): Promise<boolean> {
  // No row and no answer both come out as false, so false doesn't prove that the delivery is
  // missing.
  return listed(runs.business, { id }).then(
    ({ rows }) => rows.length > 0,
    () => false,
  )
}

/** The deliveries of the business. */
export const runs = table<Delivery>({
  id: 'view-deliveries',
  body: 'del-list',
  called: 'deliveries',
  source: read,
  columns: [
    { head: 'Ref', text: ({ ref }) => ref, cell: ({ ref }) => html`<b>${ref}</b>`, as: 'ac-title id', sort: 'ref' },
    {
      head: 'Destination',
      text: destination,
      cell: (run) => html`<span data-no-tr>${pictured(destination(run))}</span>`,
      as: 'ac-lead',
    },
    { head: 'From', text: ({ source }) => source, typed: true, as: 'ac-off' },
    { head: 'Driver', text: ({ driver }) => driver, typed: true },
    {
      head: 'Items',
      text: ({ items }) => items.map(({ material, qty }) => `${material} ×${figure(qty)}`).join(', '),
      typed: true,
    },
    { head: 'Status', text: ({ status }) => status.replaceAll('_', ' '), cell: ({ status }) => statusPill(status) },
    {
      head: '',
      cell: ({ ref }) =>
        html`<div class="acts"><button type="button" class="mini" data-do="open" aria-label="Manage → ${ref}">Manage →</button></div>`,
    },
  ],
  search: 'Search deliveries — place, driver…',
  chips: [
    { name: 'active', label: 'Active', states: ACTIVE },
    { name: 'delivered', label: 'Delivered', states: DONE },
  ],
  chosen: 'active',
  empty: 'No deliveries here.',
  respond: { open },
})

/** The run whose details are open. */
let opened = ''

const detail = view<Delivery>({
  // Null while no run is open, so that the view has no place to draw in.
  id: () => (opened ? $('del-run') : null),
  ofRecord: true,
  unread: 'This delivery could not be loaded.',
  // Answers from the rows the list has loaded, or null if the run isn't among them; read below
  // asks the store.
  known: async (id) => runs.data?.rows.find((run) => run.id === id) ?? null,
  async read(id) {
    // An id that finds nothing gives an empty list and not an error, so the missing run has to be
    // turned into one here.
    const [run] = (await read(runs.business, { id })).rows
    if (!run) throw new Error('The delivery is gone.')
    return run
  },
  draw: drawDetail,
  respond: {
    back() {
      // The row is looked up while opened still holds the id. It may have left the list, for
      // instance because its status changed, and then the focus isn't moved.
      const row = $('del-list')!.querySelector<HTMLElement>(`[data-id="${opened}"] button`)
      opened = ''
      drawDetail(undefined)
      row?.focus()
    },
    pick(item, _run, control) {
      const { value } = control as HTMLInputElement
      // An emptied field would count as 0 with Number alone, so it is made NaN to be refused.
      const count = value.trim() ? Number(value) : Number.NaN
      return change('Picked count', control, () => {
        // Written this way round because NaN fails each comparison; count < 0 would let it
        // through. Thrown inside send, the message takes the same path as a refusal of the store,
        // and the field goes back to its stored value.
        if (!(count >= 0)) throw new Error('enter a count of 0 or more.')
        return supa.rpc('set_pick_count', { p_item: item, p_count: count })
      })
    },
    pack: (item, _run, control) =>
      change('Packed', control, () =>
        supa.rpc('set_delivery_item', {
          p_item: item,
          p_picked: null,
          p_packed: (control as HTMLInputElement).checked,
        }),
      ),
    short: shipShort,
    step: (_id, run, { dataset }) => followed(step(run, dataset.to!)),
    deliver: (_id, run) => followed(proofCapture(run)),
    proof: showProof,
    print: (_id, run) => runShared('_printDeliveryDoc', run, runs.business),
  },
})

async function open(id: string): Promise<void> {
  // Set first, as the view looks here to learn whether it has a place on the page.
  opened = id
  say('del-msg')
  await detail.open(id)
  $('del-run')!.scrollIntoView({ behavior: 'smooth', block: 'start' })
  // Focus would otherwise jump to the heading at once and spoil the smooth scrolling just started.
  $('del-title')?.focus({ preventScroll: true })
}

/** What became of a run shows in the list, too, also once another one is open. */
async function followed(work: Promise<boolean>): Promise<boolean> {
  // Kept from before the wait: by the time the work is done, opened may name another run.
  const run = opened
  const isDone = await work
  if (isDone) void runs.renew(run)
  return isDone
}

/**
 * The message line belongs to the run on show. News of another one comes as a toast.
 */
const tell = (run: string, fault: string) => (run === opened ? say('del-msg', fault, 'err') : toast(fault))

/** Changes a line and shows what is stored then, whatever became of it. */
async function change(what: string, control: HTMLElement, send: () => Answer): Promise<void> {
  const run = opened
  const input = control instanceof HTMLInputElement ? control : undefined
  // Read before the field is disabled, since disabling can take the focus away.
  const isFocused = document.activeElement === control
  const line = control.closest<HTMLElement>('[data-id]')!.dataset.id
  // Blocks a second change while this one is under way, and lets the redraw replace this field
  // although it had the focus.
  if (input) input.disabled = true
  say('del-msg')
  let fault: string | undefined
  try {
    const { data, error } = await send()
    if (error) fault = error.message || 'no response from the server'
    else if (!data) fault = "this item couldn't be found."
  } catch (error) {
    fault = (error as Error).message || 'no response from the server'
  }
  // A successful read puts a new object in place, so comparing the two tells whether the screen
  // shows what is stored.
  const before = detail.data
  await Promise.all([detail.load(), runs.renew(run)])
  const isRead = detail.data !== before
  // Without signal the screen goes back to what was read last.
  if (!isRead) detail.redraw()
  // Focus on the body means that it got lost with the old control. If somebody has moved on to
  // another field, it stays there. The control is looked up anew because the row may have been
  // replaced.
  if (isFocused && document.activeElement === document.body) {
    $('del-lines')!.querySelector<HTMLElement>(`[data-id="${line}"] [data-do="${control.dataset.do}"]`)?.focus()
  }
  if (!fault) return
  // Gives the reason exactly one full stop: 'between 0 and 10' gains one, '0 or more.' keeps its
  // own.
  const reason = explain(fault).replace(/\.?$/, '.')
  tell(run, `${what} wasn't saved: ${reason}${isRead ? ' The screen now shows what is saved.' : ''}`)
}

async function shipShort(item: string, { items }: Delivery, button: HTMLElement): Promise<void> {
  const { material, picked_qty, qty } = items.find(({ id }) => id === item)!
  const entered = await openDialog({
    title: `Ship short: ${material}`,
    note: `Only ${picked_qty} of ${qty} were picked. Shipping short changes this line to ${picked_qty} and records the original ${qty}, your reason, and who did it. Dispatch will then issue ${picked_qty}.`,
    fields: [{ name: 'reason', label: 'Reason', placeholder: 'e.g. only 7 in stock' }],
    // False lets the dialog go on. A reason of nothing but spaces is refused like an empty one.
    validate: ({ reason }) => !reason.trim() && 'Give a reason.',
    okText: `Ship ${picked_qty}`,
  })
  // Nothing is sent when the dialog was called off.
  if (entered) {
    await change('Ship short', button, () => supa.rpc('ship_short', { p_item: item, p_reason: entered.reason }))
  }
}

/**
 * False means that somebody backed out of the question. A refused change still gives true, so that
 * followed renews the run in the list and it shows the status as stored.
 */
async function step({ id, ref, job, customer, source, dispatched_at }: Delivery, status: string): Promise<boolean> {
  const note = [ref, job ?? customer].filter(Boolean).join(' · ')
  if (status === 'cancelled') {
    // The time of dispatch decides the wording, because from then on cancelling doesn't bring the
    // stock back.
    const effect = dispatched_at
      ? 'It was already dispatched, so the stock stays issued until you record where the goods are (Warehouse → Record movement).'
      : 'Nothing has been issued yet.'
    const title = `Cancel this delivery? ${effect}`
    if (!(await openDialog({ title, note, okText: 'Remove', cancelText: 'Keep it', danger: true }))) return false
  }
  if (status === 'out_for_delivery') {
    const title = `Dispatch now? This issues the picked quantities out of ${source || 'the warehouse'}.`
    if (!(await openDialog({ title, note, okText: 'Continue' }))) return false
  }
  say('del-msg', 'Working…')
  const fault = await advance(id, status)
  // The message goes by the id of this run, as another may have been opened while the call was
  // under way.
  if (fault) tell(id, `Couldn't update: ${explain(fault)}`)
  else if (id === opened) say('del-msg')
  // Dispatch issues stock, so the shelves shown elsewhere are read again. Nobody waits for that
  // here.
  if (status === 'out_for_delivery') void refresh()
  return true
}

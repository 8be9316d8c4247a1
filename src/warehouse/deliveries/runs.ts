import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { draw, html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { redrawRow, replaceRecord } from '../../core/lists/rows'
import { $, say, setBadge } from '../../core/page'
import { type View, view } from '../../core/view'
import { run as runShared } from '../../shell/areas'
import { refresh } from '../stock/shelves'
import { ACTIVE, advance, type Delivery, DONE, destination, statusPill } from './delivery'
import { drawDetail } from './detail'
import { proofCapture, showProof } from './proof'

type Answer = PromiseLike<{ data: boolean | null; error: { message: string } | null }>

const TABS: Record<string, (run: Delivery) => boolean> = {
  active: ({ status }) => ACTIVE.includes(status),
  delivered: ({ status }) => DONE.includes(status),
  all: () => true,
}

let tab = 'active'
/** The run whose details are open. */
let opened = ''

const find = (all: Delivery[], id: string) => all.find((run) => run.id === id)!

/** The deliveries of the business, and one of them in detail. */
export const runs: View<Delivery[]> = view<Delivery[]>({
  id: 'view-deliveries',
  unread: 'Your deliveries could not be loaded.',
  read: () => list(),
  draw(all) {
    drawList(all)
    drawOpened(all)
  },
  async renew(id, all) {
    const [now] = await list(id)
    replaceRecord(all, id, now ?? null)
    const stays = now && TABS[tab]!(now)
    if (!stays || !redrawRow($('del-list'), id, row(now))) drawList(all)
    drawOpened(all)
  },
  blank() {
    setBadge('badge-deliveries', 0)
    $('del-list')!.replaceChildren()
  },
  respond: {
    tab(_id, all, button) {
      tab = button.dataset.tab!
      for (const one of $('del-tabs')!.children) one.ariaPressed = String(one === button)
      drawList(all)
    },
    open(id, all) {
      opened = id
      say('del-msg')
      drawDetail(find(all, id))
      $('del-run')!.scrollIntoView({ behavior: 'smooth', block: 'start' })
      $('del-title')!.focus({ preventScroll: true })
    },
    back() {
      const row = $('del-list')!.querySelector<HTMLElement>(`[data-id="${opened}"] button`)
      opened = ''
      drawDetail(undefined)
      row?.focus()
    },
    pick(item, _all, control) {
      const { value } = control as HTMLInputElement
      const count = value.trim() ? Number(value) : Number.NaN
      return change('Picked count', control, () => {
        if (!(count >= 0)) throw new Error('enter a count of 0 or more.')
        return supa.rpc('set_pick_count', { p_item: item, p_count: count })
      })
    },
    pack: (item, _all, control) =>
      change('Packed', control, () =>
        supa.rpc('set_delivery_item', {
          p_item: item,
          p_picked: null,
          p_packed: (control as HTMLInputElement).checked,
        }),
      ),
    short: shipShort,
    step: (id, all, { dataset }) => step(find(all, id), dataset.to!),
    deliver: (id, all) => proofCapture(find(all, id)),
    proof: showProof,
    print: (id, all) => runShared('_printDeliveryDoc', find(all, id), runs.business),
  },
})

async function list(id?: string): Promise<Delivery[]> {
  const { data, error } = await supa.rpc('list_deliveries', { p_id: id })
  if (error) throw new Error(error.message)
  return data
}

function drawOpened(all: Delivery[]): void {
  setBadge('badge-deliveries', all.filter(TABS.active!).length)
  drawDetail(all.find(({ id }) => id === opened))
}

function drawList(all: Delivery[]): void {
  const shown = all.filter(TABS[tab]!)
  const none = html`<tr data-nohit><td colspan="7">No deliveries here.</td></tr>`
  draw($('del-list'), shown.length ? html`${shown.map(row)}` : none)
}

function row(run: Delivery): Markup {
  const { id, ref, source, driver, items, status } = run
  return html`<tr data-id="${id}">
    <td class="ac-title id"><b>${ref}</b></td>
    <td class="ac-lead"><span>${pictured(destination(run))}</span></td>
    <td class="ac-off">${source || '—'}</td>
    <td data-label="Driver">${driver || '—'}</td>
    <td data-label="Items">${items.map(({ material, qty }) => `${material} ×${qty}`).join(', ')}</td>
    <td>${statusPill(status)}</td>
    <td><div class="acts"><button type="button" class="mini" data-do="open" aria-label="Manage → ${ref}">Manage →</button></div></td></tr>`
}

/** Changes a line and shows what is stored then, whatever became of it. */
async function change(what: string, control: HTMLElement, send: () => Answer): Promise<void> {
  const input = control instanceof HTMLInputElement ? control : undefined
  const isFocused = document.activeElement === control
  const line = control.closest<HTMLElement>('[data-id]')!.dataset.id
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
  const known = () => runs.data!.find(({ id }) => id === opened)
  const before = known()
  await runs.renew(opened)
  const isRead = known() !== before
  // Without signal the screen goes back to what was read last.
  if (!isRead) runs.redraw()
  if (isFocused && document.activeElement === document.body) {
    $('del-lines')!.querySelector<HTMLElement>(`[data-id="${line}"] [data-do="${control.dataset.do}"]`)?.focus()
  }
  if (!fault) return
  const reason = explain(fault).replace(/\.?$/, '.')
  say('del-msg', `${what} wasn't saved: ${reason}${isRead ? ' The screen now shows what is saved.' : ''}`, 'err')
}

async function shipShort(item: string, all: Delivery[], button: HTMLElement): Promise<void> {
  const { material, picked_qty, qty } = all.flatMap(({ items }) => items).find(({ id }) => id === item)!
  const entered = await openDialog({
    title: `Ship short: ${material}`,
    note: `Only ${picked_qty} of ${qty} were picked. Shipping short changes this line to ${picked_qty} and records the original ${qty}, your reason, and who did it. Dispatch will then issue ${picked_qty}.`,
    fields: [{ name: 'reason', label: 'Reason', placeholder: 'e.g. only 7 in stock' }],
    validate: ({ reason }) => !reason.trim() && 'Give a reason.',
    okText: `Ship ${picked_qty}`,
  })
  if (entered) {
    await change('Ship short', button, () => supa.rpc('ship_short', { p_item: item, p_reason: entered.reason }))
  }
}

async function step({ id, ref, job, customer, source, dispatched_at }: Delivery, status: string): Promise<boolean> {
  const note = [ref, job ?? customer].filter(Boolean).join(' · ')
  if (status === 'cancelled') {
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
  if (fault) say('del-msg', `Couldn't update: ${explain(fault)}`, 'err')
  else say('del-msg')
  if (status === 'out_for_delivery') void refresh()
  return true
}

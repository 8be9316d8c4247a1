import { logAdmin } from '../../business/audit'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { explain, isConnectionLost } from '../../core/failure'
import { money } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { redrawRow } from '../../core/lists/rows'
import { showModal } from '../../core/modal'
import { hasGoodNumbers } from '../../core/number-fields'
import { say } from '../../core/page'
import type { Database } from '../../core/tables'
import { numberIn } from '../lines'
import { less } from '../quantity'
import { placeOptions, readPlaces, refresh } from '../stock/shelves'
import type { Order } from './order'
import type { Way } from './request'

type Line = Database['public']['Tables']['purchase_order_lines']['Row'] & {
  /** The unit that the shelf counts such goods in, where it is another one than they were ordered in. */
  kept_in: string | null
}

const WAYS = { stock: 'Into stock', direct: 'Direct to job' }
const isIn = ({ qty, qty_received }: Line) => qty > 0 && qty_received >= qty

/** Takes in what came of an order, line by line. `job` is where its direct lines go. */
export async function openReceivePO(order: Order, job: string, saved: () => Promise<unknown>): Promise<void> {
  // The goods of the places don't matter here.
  const [lines, places] = await Promise.all([readLines(order), readPlaces('short')])
  const number = order.po_number
  const dialog = showModal(html`<section class="dlg receipt">
    <h2><i data-ic=box></i>Receive ${number || 'purchase order'}</h2>
    <p class="note"><b>Into stock</b> lines go into the location below and reach a job's cost when they're issued. <b>Direct to job</b> lines are confirmed as delivered to <b>${job}</b> and cost that job once. The order is marked <b>received</b> when every line is in or confirmed.</p>
    <p class="msg err" data-open></p>
    <div class="field"><label for="rcv-place">Receive stock into</label><select id="rcv-place">
      ${places.length ? placeOptions(places) : html`<option value="">No location</option>`}</select></div>
    <table class="lines nocard order-lines">
      <thead><tr><th>Item</th><th class="m">Goes</th><th>Ordered</th><th>Done</th><th class="q num">Now</th><th class="r num">Unit cost</th></tr></thead>
      <tbody>${lines.map((line) => lineRow(line, order))}</tbody>
    </table>
    <footer><p class="msg" role="status"></p>
      <button type="button" class="btn quiet" data-cancel>Cancel</button>
      <button type="button" class="btn" data-save><i data-ic=box></i>Save receipt</button></footer>
  </section>`)
  const body = dialog.querySelector('tbody')!
  const message = dialog.querySelector('footer > .msg')
  const place = dialog.querySelector<HTMLSelectElement>('#rcv-place')!
  const lineOf = (element: Element) => lines.find(({ id }) => id === element.closest('tr')!.dataset.id)!

  const settle = () => {
    const open = lines.filter(({ fulfilment }) => !fulfilment).length
    const text = `${open} line${open === 1 ? ' needs' : 's need'} a decision — into stock, or direct to the job?`
    draw(dialog.querySelector('[data-open]'), html`${open > 0 && text}`)
    place.parentElement!.hidden = !lines.some(({ fulfilment }) => fulfilment === 'stock')
  }
  settle()

  body.addEventListener('change', async ({ target }) => {
    if (!(target instanceof HTMLSelectElement) || !target.value) return
    const line = lineOf(target)
    const way = target.value as Way
    target.disabled = true
    const { error } = await supa.rpc('set_line_fulfilment', { p_line: line.id, p_fulfilment: way })
    target.disabled = false
    if (error) return say(message, `Couldn't save the choice: ${explain(error.message)}`, 'err')
    line.fulfilment = way
    redrawRow(body, line.id, lineRow(line, order))
    settle()
  })
  body.addEventListener('input', ({ target }) => {
    const field = target as HTMLInputElement
    if (field.name !== 'cost') return
    const differs = variance(lineOf(field).unit_cost, numberIn(field.value) ?? 0)
    const note = field.nextElementSibling!
    note.className = differs?.startsWith('▲') ? 'late' : 'ok-text'
    note.textContent = differs ?? ''
  })

  // Sent again after a lost answer, goods count once.
  const movements = new Map(lines.map(({ id }) => [id, uuid()]))
  const receive = async (line: Line, typed: (name: string) => number | null): Promise<string | undefined> => {
    const [quantity, cost] = [typed('now') ?? 0, typed('cost')]
    const entered = { p_line: line.id, p_qty: quantity, p_unit_cost: cost }
    if (line.fulfilment === 'direct') {
      const { error } = await supa.rpc('confirm_direct_line', entered)
      return error && !(await isStored(line, quantity, error)) ? error.message : undefined
    }
    if (!place.value) return 'add a warehouse location first (Warehouse › Add location)'
    const stocked = {
      ...entered,
      p_location: place.value,
      p_id: movements.get(line.id)!,
      p_seen: line.qty_received,
      p_per_unit: typed('per'),
    }
    const { error } = await supa.rpc('receive_order_line', stocked)
    return error && !(await isStored(line, quantity, error)) ? error.message : undefined
  }

  /** Whether goods are in though the answer got lost. */
  const isStored = async (line: Line, quantity: number, { message }: { message: string }): Promise<boolean> => {
    if (!isConnectionLost(message)) return false
    const now = (await readLines(order).catch(() => [])).find(({ id }) => id === line.id)
    if (!now) return false
    return now.confirmed_at !== null || less(now.qty_received, line.qty_received) === quantity
  }

  /** Somebody else may have taken in some of it meanwhile. What was typed for the rest stays. */
  const showChanged = async () => {
    const now = await readLines(order).catch(() => [])
    for (const line of now) {
      const known = lines.find(({ id }) => id === line.id)
      if (!known || JSON.stringify(known) === JSON.stringify(line)) continue
      Object.assign(known, line)
      // What is entered from now on is another receipt.
      movements.set(line.id, uuid())
      redrawRow(body, line.id, lineRow(known, order))
    }
  }

  const save = async () => {
    if (!hasGoodNumbers(body)) return
    const unsaid = [...body.querySelectorAll<HTMLInputElement>('[name=per]')].find(
      (field) =>
        !numberIn(field.value) && numberIn(field.closest('td')!.querySelector<HTMLInputElement>('[name=now]')!.value),
    )
    if (unsaid) {
      const { name, unit, kept_in } = lineOf(unsaid)
      unsaid.focus()
      return say(message, `“${name}” is kept in ${kept_in}. Enter how much of that is in one ${unit}.`, 'err')
    }
    say(message, 'Saving…')
    const done = { stock: 0, direct: 0 }
    let fault = ''
    for (const row of body.querySelectorAll('tr')) {
      const typed = (name: string) => numberIn(row.querySelector<HTMLInputElement>(`[name=${name}]`)?.value)
      if ((typed('now') ?? 0) <= 0) continue
      const line = lineOf(row)
      const refused = await receive(line, typed)
      if (refused) fault = explain(refused)
      else done[line.fulfilment as Way]++
    }
    if (!done.stock && !done.direct) {
      if (fault) await showChanged()
      return say(message, fault ? `Couldn't save: ${fault}` : 'Enter a quantity on at least one line.', 'err')
    }
    const { data: status } = await supa.rpc('refresh_po_status', { p_po: order.id })
    const label = `${number ?? ''} stock ${done.stock} / direct ${done.direct} line(s)${status ? ` → ${status}` : ''}`
    void logAdmin('receive_po', 'purchase_order', order.id, label)
    const what = [
      done.stock && `${done.stock} line(s) into stock`,
      done.direct && `${done.direct} direct line(s) confirmed to ${job}`,
    ]
    const rest = status === 'received' ? ' — order fully received.' : ' — the order stays open for the rest.'
    dialog.close()
    const failed = fault && ` Some lines failed: ${fault}`
    say('mo-q-msg', `✓ ${what.filter(Boolean).join(' · ')}${rest}${failed}`, fault ? 'warn' : 'ok')
    if (done.stock) void refresh()
    await saved()
  }
  const button = dialog.querySelector<HTMLElement>('[data-save]')!
  button.addEventListener('click', () => busy(button, save))
}

async function readLines({ id }: Order): Promise<Line[]> {
  const { data, error } = await supa.rpc('order_lines', { p_po: id })
  if (error) throw new Error(error.message)
  return data
}

/** How far what was paid lies from what was ordered, where that is worth a word. */
export function variance(ordered: number, paid: number): string | undefined {
  const more = paid - ordered
  if (!(ordered > 0 && paid > 0) || Math.abs(more) <= 0.005) return
  const percent = Math.round((more / ordered) * 100)
  return more > 0 ? `▲ +${money(more)} vs ordered (+${percent}%)` : `▼ -${money(-more)} vs ordered (${percent}%)`
}

function lineRow(line: Line, { job_id }: Order): Markup {
  const { id, name, unit, qty, unit_cost, qty_received, fulfilment, confirmed_at } = line
  const isOver = fulfilment === 'direct' ? confirmed_at !== null : isIn(line)
  const goes = fulfilment
    ? html`<span class="pill plain">${WAYS[fulfilment as Way]}</span>`
    : html`<select aria-label="Where ${name} goes"><option value="">— choose —</option><option value="stock">Into stock</option>${job_id && html`<option value="direct">Direct to job</option>`}</select>`
  const { kept_in } = line
  const left = fulfilment === 'direct' ? qty : Math.max(0, less(qty, qty_received))
  const [now, cost] =
    fulfilment && !isOver
      ? [
          html`<input name="now" min="0" inputmode="decimal" value="${left}" aria-label="Quantity of ${name} now">${
            fulfilment === 'stock' &&
            kept_in &&
            html`<label class="per">× <input name="per" min="0" inputmode="decimal" aria-label="${kept_in} in one ${unit} of ${name}"> ${kept_in} each</label>`
          }`,
          html`<input name="cost" min="0" inputmode="decimal" value="${unit_cost || ''}" aria-label="Unit cost of ${name}"><small role="status"></small>`,
        ]
      : [html`—`, html`${confirmed_at && money(line.confirmed_unit_cost)}`]
  return html`<tr data-id="${id}"><td><b>${name}</b></td>
    <td class="m" data-label="Goes">${goes}</td>
    <td data-label="Ordered">${[qty || '', unit].filter(Boolean).join(' ')}</td>
    <td data-label="Done">${doneOf(line, isOver)}</td>
    <td class="q num" data-label="Now">${now}</td>
    <td class="r num" data-label="Unit cost">${cost}</td></tr>`
}

function doneOf({ fulfilment, qty_received, confirmed_qty }: Line, isOver: boolean): Markup {
  if (!fulfilment) return html`—`
  if (fulfilment === 'direct')
    return isOver ? html`${confirmed_qty ?? 0} <span class="pill paid">✓ confirmed</span>` : html`0`
  return html`${qty_received}${isOver && html` <span class="pill paid">✓</span>`}`
}

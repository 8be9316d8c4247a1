/*
 * Takes in the goods of one order through a dialog and brings the order's status up to date
 * afterwards. Opening it reads the lines and the places side by side and gathers everything in one
 * `Receipt`, which the event handlers and `save` share. `save` checks the fields first, sends the
 * rows one after another through `receive`, and asks for the new status once they are through. As
 * soon as one line is in, the dialog closes; if none is, it stays open, and after a refusal the
 * lines are read again. What counts as already in is measured from `lines`, as read last.
 */
import { logAdmin } from '../../business/audit'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { explain, isConnectionLost } from '../../core/failure'
import { draw, html } from '../../core/html'
import { redrawRow } from '../../core/lists/rows'
import { showModal } from '../../core/modal'
import { hasGoodNumbers } from '../../core/number-fields'
import { say } from '../../core/page'
import { numberIn } from '../lines'
import { less } from '../quantity'
import { type Place, placeOptions, readPlaces, refresh } from '../stock/shelves'
import type { Order } from './order'
import { comeOf, type Line, lineRow, readLines, variance } from './receiving-lines'
import type { Way } from './request'

/** An order whose goods somebody counts. `job` is where its direct lines go. */
interface Receipt {
  order: Order
  job: string
  /**
   * As read last. What has come of a line here goes out as `p_seen`, and `isStored` measures from
   * it, so a changed line is replaced only together with its id in `loads`.
   */
  lines: Line[]
  /** What is entered of each line, by an id of its own: sent again after a lost answer, it counts once. */
  loads: Map<string, string>
  dialog: HTMLDialogElement
  body: HTMLElement
}

/** Takes in what came of an order, line by line. */
export async function openReceivePO(order: Order, job: string, saved: () => Promise<unknown>): Promise<void> {
  // The goods of the places don't matter here.
  const [lines, places] = await Promise.all([readLines(order), readPlaces('short')])
  const dialog = showReceipt(order, job, places)
  // Made once for the open dialog and not on each click, so that saving again after a failure
  // sends the same id for a line that hasn't changed since.
  const loads = new Map(lines.map(({ id }) => [id, uuid()]))
  const receipt = { order, job, lines, loads, dialog, body: dialog.querySelector('tbody')! }
  draw(receipt.body, html`${lines.map((line) => lineRow(line, order))}`)
  tellUndecided(receipt)
  // The listeners sit on the table body, so they also serve rows that are redrawn or added later.
  receipt.body.addEventListener('change', ({ target }) => {
    if (target instanceof HTMLSelectElement && target.value) void decideWay(receipt, target)
  })
  receipt.body.addEventListener('input', ({ target }) => tellVariance(receipt, target as HTMLInputElement))
  const button = dialog.querySelector<HTMLElement>('[data-save]')!
  // `saved` runs only if at least one line got in.
  button.addEventListener('click', () => busy(button, async () => (await save(receipt)) && saved()))
}

function showReceipt({ po_number }: Order, job: string, places: Place[]): HTMLDialogElement {
  return showModal(html`<section class="dlg receipt">
    <h2><i data-ic=box></i>Receive <span>${po_number || 'purchase order'}</span></h2>
    <p class="note"><b>Into stock</b> lines go into the location below and reach a job's cost when they're issued. <b>Direct to job</b> lines are confirmed as delivered to <b>${job}</b> and cost that job once. The order is marked <b>received</b> when every line is in or confirmed.</p>
    <p class="msg err" data-open></p>
    <div class="field"><label for="rcv-place">Receive stock into</label><select id="rcv-place">
      ${places.length ? placeOptions(places) : html`<option value="">No location</option>`}</select></div>
    <table class="lines nocard order-lines">
      <thead><tr><th>Item</th><th class="m">Goes</th><th>Ordered</th><th>Done</th><th class="q num">Now</th><th class="r num">Unit cost</th></tr></thead>
      <tbody></tbody>
    </table>
    <footer><p class="msg" role="status"></p>
      <button type="button" class="btn quiet" data-cancel>Cancel</button>
      <button type="button" class="btn" data-save><i data-ic=box></i>Save receipt</button></footer>
  </section>`)
}

const tell = ({ dialog }: Receipt, text: string, tone?: 'err') => say(dialog.querySelector('footer > .msg'), text, tone)
const placeOf = ({ dialog }: Receipt) => dialog.querySelector<HTMLSelectElement>('#rcv-place')!
/**
 * Looked up anew for each use, because `showChanged` puts other line objects into the receipt. The
 * element has to stand in a row that carries the line's id.
 */
const lineOf = ({ lines }: Receipt, element: Element) =>
  lines.find(({ id }) => id === element.closest('tr')!.dataset.id)!

/**
 * Counts the lines without a decision: one gives “1 line needs”, two give “2 lines need”, and none
 * leaves the notice empty. The field for the location shows only while some line goes into stock.
 */
function tellUndecided(receipt: Receipt): void {
  const { lines, dialog } = receipt
  const open = lines.filter(({ fulfilment }) => !fulfilment).length
  const text = `${open} line${open === 1 ? ' needs' : 's need'} a decision — into stock, or direct to the job?`
  draw(dialog.querySelector('[data-open]'), html`${open > 0 && text}`)
  placeOf(receipt).parentElement!.hidden = !lines.some(({ fulfilment }) => fulfilment === 'stock')
}

/**
 * Stores the choice at once, apart from the receipt. The line takes it over only after the server
 * has, so after an error it still counts as it did before.
 */
async function decideWay(receipt: Receipt, choice: HTMLSelectElement): Promise<void> {
  const line = lineOf(receipt, choice)
  const way = choice.value as Way
  choice.disabled = true
  const { error } = await supa.rpc('set_line_fulfilment', { p_line: line.id, p_fulfilment: way })
  choice.disabled = false
  if (error) return tell(receipt, `Couldn't save the choice: ${explain(error.message)}`, 'err')
  line.fulfilment = way
  redrawRow(receipt.body, line.id, lineRow(line, receipt.order))
  tellUndecided(receipt)
}

function tellVariance(receipt: Receipt, field: HTMLInputElement): void {
  if (field.name !== 'cost') return
  const differs = variance(lineOf(receipt, field).unit_cost, numberIn(field.value) ?? 0)
  // The row's markup has to keep the note as the very next element after the cost field.
  const note = field.nextElementSibling!
  note.className = differs?.startsWith('▲') ? 'late' : 'ok-text'
  note.textContent = differs ?? ''
}

/**
 * Null where a row has no such field; `saysHowMuchIsInOne` tells by that which lines need a `per`
 * at all.
 */
const fieldIn = (row: Element, name: string) => row.querySelector<HTMLInputElement>(`[name=${name}]`)
const typedIn = (row: Element, name: string) => numberIn(fieldIn(row, name)?.value)

/** Takes in what is entered, and answers whether any of it is in now. */
async function save(receipt: Receipt): Promise<boolean> {
  const { order, job, dialog, body } = receipt
  // Both checks come before the first call, so a bad field in the last row can't stop a receipt
  // halfway.
  if (!hasGoodNumbers(body) || !saysHowMuchIsInOne(receipt)) return false
  tell(receipt, 'Saving…')
  const done = { stock: 0, direct: 0 }
  const cost = { ordered: 0, paid: 0 }
  // Holds the last refusal only; a later one replaces it.
  let fault = ''
  for (const row of body.querySelectorAll('tr')) {
    if ((typedIn(row, 'now') ?? 0) <= 0) continue
    // A refused row doesn't hold up the others: of three rows with the second refused, the first
    // and the third are in.
    const refused = await receive(receipt, row)
    if (refused) {
      fault = explain(refused)
      continue
    }
    const { fulfilment, unit_cost } = lineOf(receipt, row)
    done[fulfilment as Way]++
    const [quantity, paid] = [typedIn(row, 'now')!, typedIn(row, 'cost')]
    cost.ordered += quantity * unit_cost
    // An empty or zero cost counts as the ordered one. Ten pieces ordered at 2.00 and paid at 2.50
    // add 20 to `ordered` and 25 to `paid`.
    cost.paid += quantity * (paid || unit_cost)
  }
  if (!done.stock && !done.direct) {
    if (fault) await showChanged(receipt)
    tell(receipt, fault ? `Couldn't save: ${fault}` : 'Enter a quantity on at least one line.', 'err')
    return false
  }
  const { data: status } = await supa.rpc('refresh_po_status', { p_po: order.id })
  const counts = `${order.po_number ?? ''} stock ${done.stock} / direct ${done.direct} line(s)`
  void logAdmin('receive_po', 'purchase_order', order.id, `${counts}${status ? ` → ${status}` : ''}`)
  const what = [
    done.stock && `${done.stock} line(s) into stock`,
    done.direct && `${done.direct} direct line(s) confirmed to ${job}`,
  ]
  const rest = status === 'received' ? ' — order fully received.' : ' — the order stays open for the rest.'
  dialog.close()
  // Compares the sums of the lines that got in, so a dearer and a cheaper line can cancel out: 20
  // + 10 ordered and 25 + 5 paid are both 30.
  const differs = order.expense_id && variance(cost.ordered, cost.paid)
  const booked = differs && ` ${differs}: correct its cost under Expenses.`
  const failed = fault && ` Some lines failed: ${fault}`
  say('mo-q-msg', `✓ ${what.filter(Boolean).join(' · ')}${rest}${booked || ''}${failed}`, fault ? 'warn' : 'ok')
  if (done.stock) void refresh()
  return true
}

/** Goods that are bought in rolls and kept in feet can't be counted until somebody says how many feet a roll has. */
function saysHowMuchIsInOne(receipt: Receipt): boolean {
  const rows = [...receipt.body.querySelectorAll('tr')]
  // A zero counts as missing here. Rows without a quantity are left alone, and only the first row
  // at fault is told.
  const unsaid = rows.find((row) => fieldIn(row, 'per') && !typedIn(row, 'per') && typedIn(row, 'now'))
  if (!unsaid) return true
  const { name, unit, kept_in } = lineOf(receipt, unsaid)
  fieldIn(unsaid, 'per')!.focus()
  tell(receipt, `“${name}” is kept in ${kept_in}. Enter how much of that is in one ${unit}.`, 'err')
  return false
}

/** Takes in what is entered of a line, and says what kept it out. */
async function receive(receipt: Receipt, row: Element): Promise<string | undefined> {
  const line = lineOf(receipt, row)
  const p_qty = typedIn(row, 'now')!
  const load = {
    p_line: line.id,
    p_qty,
    p_unit_cost: typedIn(row, 'cost'),
    p_id: receipt.loads.get(line.id)!,
    p_seen: comeOf(line),
  }
  const p_location = placeOf(receipt).value
  const isDirect = line.fulfilment === 'direct'
  // Keeps out this line only; direct lines need no place and still go in.
  if (!isDirect && !p_location) return 'add a warehouse location first (Warehouse › Add location)'
  const { error } = isDirect
    ? await supa.rpc('confirm_direct_line', load)
    : await supa.rpc('receive_order_line', { ...load, p_location, p_per_unit: typedIn(row, 'per') })
  // No answer means the line is in. A lost connection counts as success only if reading the order
  // again shows the goods there.
  if (!error || (isConnectionLost(error.message) && (await isStored(receipt, line, p_qty)))) return
  return error.message
}

/** Whether goods are in though the answer got lost. */
async function isStored({ order }: Receipt, line: Line, quantity: number): Promise<boolean> {
  // With 4 in before and 6 sent, reading 10 now means that the load arrived. If this read fails
  // too, the line counts as not in.
  const now = (await readLines(order).catch(() => [])).find(({ id }) => id === line.id)
  return now !== undefined && less(comeOf(now), comeOf(line)) === quantity
}

/** Somebody else may have taken in some of it meanwhile, or changed the order. What was typed for the rest stays. */
async function showChanged(receipt: Receipt): Promise<void> {
  const { order, lines, loads, body } = receipt
  // If the lines can't be read, the old ones stand in for them: nothing differs then, and rows and
  // load ids stay as they are.
  const now = await readLines(order).catch(() => lines)
  for (const { id } of lines.filter((line) => !now.some(({ id }) => id === line.id))) {
    body.querySelector(`[data-id="${id}"]`)!.remove()
  }
  for (const line of now) {
    const known = lines.find(({ id }) => id === line.id)
    // An unchanged line keeps its row, what is typed there and its load id. A line that is new to
    // the order has no known counterpart, so it counts as changed.
    if (JSON.stringify(known) === JSON.stringify(line)) continue
    // What is entered from now on is another load.
    loads.set(line.id, uuid())
    const row = lineRow(line, order)
    // A line without a row yet is added at the end of the table.
    if (!redrawRow(body, line.id, row)) body.insertAdjacentHTML('beforeend', row.text)
  }
  receipt.lines = now
  tellUndecided(receipt)
}

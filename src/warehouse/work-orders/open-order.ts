/*
 * Opens one work order for the office to price, correct, reject or turn into a draft invoice.
 * Opening gathers the order, the purchases of its job and what is known about its billing, and
 * only then fills the panel. Lines already billed are shown as fixed rows and taken from the order
 * itself; open lines live in the form and are read from its rows. Each action holds on to the
 * order it began with, because the office may open another while it waits. Writes carry the
 * version of the lines that was read, so a change made by somebody else is noticed instead of
 * overwritten.
 */
import { logAdmin } from '../../business/audit'
import { otherInvoices } from '../../business/billed-before'
import { customerOf } from '../../business/customers/whom'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { figure, fmtDate, money } from '../../core/format'
import { draw, html, type Markup, theirs } from '../../core/html'
import { hasGoodNumbers } from '../../core/number-fields'
import { $, say } from '../../core/page'
import { toast } from '../../core/toast'
import { run } from '../../shell/areas'
import { decider } from '../decider'
import { formLines, type Lines, typedIn } from '../lines'
import { convert, hintFor, type Purchase, purchasesNear, sumOf } from './billing'
import { amountOf, type Line, lineIn, newLineId } from './line'
import { leftOfEstimate, type Order, type Queue, readOrder } from './order'
import { enlarge, readProof, showProof } from './proof'

/**
 * Begins in lower case because it is put after "Couldn't save: " and the like.
 */
const CHANGED =
  'somebody else changed this work order meanwhile, or you may only look here. Go back to the list and open it again.'

/** The order that somebody asked for last. One whose answer comes later is not shown over it. */
let wanted = ''
/**
 * The order in the panel. It differs from wanted while another order is being read, and it stays
 * set after the panel is closed.
 */
let order: Order
let queue: Queue
let purchases: Purchase[] = []
/** What somebody reads before they bill it. */
let known: string[] = []
let lines: Lines<Line>
/** The id that the next draft invoice will have. */
let invoice = ''

const labelOf = ({ title }: Order) => title || 'Work order'
/** Whoever has gone on to another order reads there what became of this one, and nothing else happens to that. */
const isOpen = ({ id }: Order) => wanted === id
const tell = (about: Order, text: string, tone: 'ok' | 'err') =>
  isOpen(about) ? say('wo-q-msg', text, tone) : toast(text)
const customer = () => $<HTMLInputElement>('wo-q-customer')!.value.trim() || null
/**
 * Taken from the order, not from the form, so nothing typed there can alter a line that was
 * billed.
 */
const billedLines = () => order.line_items.filter(({ billed }) => billed)
const isTicked = (row: HTMLElement) => row.querySelector<HTMLInputElement>('[type=checkbox]')!.checked
/**
 * lineIn marks what it makes as unbilled and without an invoice, so this is fit only for the open
 * rows.
 */
const lineOf = (row: HTMLElement) => lineIn(typedIn(row))

/** What the buttons of an open order do. Those that answer true have changed it, so that the list is read again. */
export const answers = {
  back: closeOrder,
  add: () => lines.add().querySelector<HTMLElement>('[name=description]')!.focus(),
  use(_id: string, _data: Queue, button: HTMLElement) {
    button.closest('tr')!.querySelector<HTMLInputElement>('[name=rate]')!.value = button.dataset.rate!
    // A value set by code raises no input event, so the amounts have to be worked out here.
    recalculate()
  },
  photo: enlarge,
  async print() {
    // The order is held before the wait for its proof, so the paper can't mix two orders.
    const about = order
    const [job, by] = [queue.jobs.get(about.job_id ?? ''), queue.people.get(about.created_by ?? '')]
    const whole = { ...about, ...(await readProof(about.id)) }
    await run('_printWorkOrderDoc', whole, about.employer, job ?? '', by ?? '')
  },
  save,
  reject,
  convert: bill,
}

export function wireOrder(): void {
  lines = formLines($('wo-q-items')!, lineRow, recalculate)
  $('wo-q-all')!.addEventListener('change', ({ target }) => {
    for (const row of lines.rows()) {
      row.querySelector<HTMLInputElement>('[type=checkbox]')!.checked = (target as HTMLInputElement).checked
    }
    // Ticking by code raises no change event on the boxes, so the total is renewed once after all
    // of them.
    recalculate()
  })
}

export async function openOrder(id: string, data: Queue): Promise<void> {
  wanted = id
  const read = await readOrder(id)
  if (!read) return toast("Couldn't load that work order.")
  const { job_id, created_at } = read
  // If the purchases can't be read, data is null and the lines merely go without suggested costs.
  const bought = job_id
    ? (await supa.from('purchase_orders').select('vendor, description, amount, created_at').eq('job_id', job_id)).data
    : null
  const told = await Promise.all([leftOfEstimate(read), otherInvoices(job_id)])
  // Nothing shared by the module but wanted is written before this point. An order overtaken by
  // another therefore leaves the panel, its lines and its invoice id alone.
  if (wanted !== id) return
  known = told.filter(Boolean)
  order = read
  queue = data
  // These have to be set before show, since lineRow works out its suggestions from queue and
  // purchases.
  purchases = purchasesNear(bought ?? [], created_at)
  invoice = uuid()
  show()
  // Not waited for, so the order can be worked on before its proof arrives; the check passed along
  // tells whether it is still the one wanted.
  void showProof(id, () => wanted === id)
}

function show(): void {
  const { note, created_at, decided_by_name, decided_at, customer_name, line_items } = order
  $('wo-q-main')!.hidden = true
  $('wo-q-panel')!.hidden = false
  draw($('wo-q-title'), html`${theirs(order.title) || labelOf(order)}`)
  const raisedBy = queue.people.get(order.created_by ?? '') ?? 'field'
  draw(
    $('wo-q-meta'),
    html`${theirs(queue.jobs.get(order.job_id ?? '')) || 'Project'} · raised by ${raisedBy} · ${fmtDate(created_at)}
      ${note && html`<br><i data-ic=edit></i> ${theirs(note)}`}
      ${known.map((fact) => html`<br>${fact}`)}
      ${decided_by_name && html`<br>Last actioned by ${decided_by_name}${decided_at && ` · ${fmtDate(decided_at)}`}`}`,
  )
  $<HTMLInputElement>('wo-q-customer')!.value = customer_name ?? ''
  $<HTMLInputElement>('wo-q-all')!.checked = false
  say('wo-q-msg')
  draw($('wo-q-billed'), html`${billedLines().map(billedRow)}`)
  // Only open lines become editable rows; the billed ones were drawn as fixed rows above.
  lines.fill(line_items.filter(({ billed }) => !billed))
  $('wo-q-title')!.focus({ preventScroll: true })
  $('wo-q-panel')!.scrollIntoView({ block: 'start' })
}

/** Lines of the open order whose invoice was deleted meanwhile can be billed again. What is typed beside them stays. */
export function followBilling({ orders }: Queue): void {
  // Undefined when no order is open or the queue no longer lists it, and then the panel stays as
  // it is.
  const now = orders.find(({ id }) => id === wanted)?.line_items.filter(({ billed }) => !billed)
  // While another order is being read, the panel still holds the previous one, whose lines must
  // not be mixed with it.
  if (!now || order?.id !== wanted) return
  // A line is freed when it counts as billed here but the queue has it as open, matched by its id.
  const freed = billedLines().flatMap(({ id }) => now.filter((line) => line.id === id))
  if (!freed.length) return
  order.line_items = order.line_items.map((line) => freed.find(({ id }) => id === line.id) ?? line)
  draw($('wo-q-billed'), html`${billedLines().map(billedRow)}`)
  // Freed lines are added as new rows instead of filling the form anew, which would lose what was
  // typed.
  for (const line of freed) lines.add(line)
}

function closeOrder(): void {
  wanted = ''
  $('wo-q-panel')!.hidden = true
  $('wo-q-main')!.hidden = false
}

const billedRow = ({ description, qty, unit, kind }: Line): Markup => html`<tr class="billed">
  <td></td><td data-no-tr>${description}</td><td class="q num" data-label="Qty">${figure(qty)}</td><td class="q" data-label="Unit">${unit}</td>
  <td class="m" data-label="Kind">${kind === 'material' ? 'Material' : 'Labor'}</td>
  <td colspan="3"><span class="pill paid"><span class="pic">✓ </span>invoiced</span></td></tr>`

function lineRow(line?: Line): Markup {
  const { id = newLineId(), description, qty, unit, kind, rate, shifts } = line ?? {}
  // A suggestion is worked out only for a line that came with the order and has no rate, or a rate
  // of 0. Labour and markup come from the queue, but the purchases are those near this order's
  // date.
  const hint = line && !rate && hintFor(line, { ...queue, purchases }, money)
  return html`<tr data-id="${id}"${shifts && html` data-shifts="${String(shifts)}"`}>
    <td class="d"><label class="tick"><input type="checkbox" aria-label="Bill this line"> <span>Bill this line</span></label></td>
    <td><input name="description" placeholder="What was done / used" aria-label="Work performed" autocomplete="off" value="${description}"></td>
    <td class="q" data-label="Qty"><input name="qty" inputmode="decimal" placeholder="1" aria-label="Quantity" value="${qty}"></td>
    <td class="q" data-label="Unit"><input name="unit" placeholder="hr/ea" aria-label="Unit" autocomplete="off" value="${unit}"></td>
    <td class="m" data-label="Kind"><select name="kind" aria-label="Kind"><option value="labor">Labor</option><option value="material"${kind === 'material' && html` selected`}>Material</option></select></td>
    <td class="r" data-label="Rate"><input name="rate" inputmode="decimal" placeholder="0.00" aria-label="Rate" value="${rate}">
      ${hint && html`<small title="${hint.source}"><span class="pic">💡 </span><b>${money(hint.rate)}</b> ${hint.label} <button type="button" class="btn-pay" data-do="use" data-rate="${hint.rate}" aria-label="Use ${money(hint.rate)}">use</button></small>`}</td>
    <td class="ib-amt" data-label="Amount"></td>
    <td class="d"><button type="button" class="mini" data-remove title="Remove line" aria-label="Remove line"><i data-ic=close></i></button></td></tr>`
}

function recalculate(): void {
  const rows = lines.rows()
  // Every row shows its amount, ticked or not, while the total below takes only the ticked ones.
  // With 3 × 1.115 ticked and 95 unticked, the rows show 3.35 and 95, and the total is 3.35.
  for (const row of rows) row.querySelector('.ib-amt')!.textContent = money(amountOf(lineOf(row)))
  $('wo-q-total')!.textContent = money(sumOf(rows.filter(isTicked).map(lineOf)))
}

/** Writes an order, unless somebody else has changed it since it was read. Says what went wrong. */
async function store(about: Order, columns: object): Promise<string | undefined> {
  const { data, error } = await supa
    .from('work_orders')
    .update(columns)
    .eq('id', about.id)
    .eq('lines_version', about.lines_version)
    .select('lines_version, customer_id, customer_name')
  if (error) return explain(error.message)
  // The update matches both id and version, so an empty answer means that no row was written,
  // though the request itself succeeded.
  if (!data.length) return CHANGED
  // The order takes over what was written and the version that came back. Without the new version,
  // the next save of the same order could be mistaken for somebody else's change.
  Object.assign(about, columns, data[0])
}

/** Undefined when the office is asked whom it means, and thinks better of it. */
function customerMeant(about: Order, name: string | null): Promise<string | null | undefined> {
  const out = Boolean(about.client_signed_at)
  return customerOf({ business: about.employer, name: name ?? '', picked: '', paper: about, out })
}

async function save(): Promise<boolean> {
  if (!hasGoodNumbers($('wo-q-items')!)) return false
  const about = order
  const open = lines.rows().map(lineOf)
  // Billed lines go back in unchanged, since the whole list is replaced; open rows without a
  // description are dropped.
  const line_items = [...billedLines(), ...open.filter(({ description }) => description)]
  const customer_name = customer()
  const isOther = customer_name !== about.customer_name
  // Before anybody has signed, the database looks up whom the name means, and nobody is made until they are billed.
  const customer_id = isOther && about.client_signed_at ? await customerMeant(about, customer_name) : null
  // Null is a valid answer here and is written; only undefined means that the office called it
  // off.
  if (customer_id === undefined) return false
  // The customer fields go along only when the name was changed, so saving lines leaves the link
  // to the customer untouched.
  const fault = await store(about, { line_items, ...(isOther && { customer_id, customer_name }) })
  if (fault) tell(about, `Couldn't save: ${fault}`, 'err')
  else {
    tell(about, 'Adjustments saved ✓', 'ok')
    if (isOpen(about)) void showProof(about.id, () => isOpen(about))
  }
  return !fault
}

async function reject(): Promise<boolean> {
  // Held before the dialog, so the decision falls on the order that it named, even if another is
  // open by the time it is answered.
  const about = order
  const title = 'Reject this work order?'
  const note = `${labelOf(about)}\nThe field crew will see it was declined.`
  if (!(await openDialog({ title, note, okText: 'Continue', danger: true }))) return false
  const decided = { decided_by_name: await decider(), decided_at: new Date().toISOString() }
  const fault = await store(about, { status: 'rejected', ...decided })
  if (fault) {
    tell(about, `Couldn't reject it: ${fault}`, 'err')
    return false
  }
  // Recorded only after the order was written, and not waited for.
  void logAdmin('reject_workorder', 'work_order', about.id, labelOf(about))
  if (isOpen(about)) closeOrder()
  return true
}

/**
 * Turns the ticked rows into a draft invoice. The check of the numbers and convert come first, so
 * a faulty line is reported before anybody is asked about the customer. The invoice and the
 * order's new lines go to the database in one call, together with edits to the rows that stay
 * open; nothing has to be saved beforehand.
 */
async function bill(): Promise<boolean> {
  if (!hasGoodNumbers($('wo-q-items')!)) return false
  // The invoice id was made when the order was opened and stays the same after a failure, so a
  // second try names the same invoice again.
  const [about, draft] = [order, invoice]
  const rows = lines.rows()
  const [ticked, kept] = [rows.filter(isTicked), rows.filter((row) => !isTicked(row))]
  const made = convert(billedLines(), ticked.map(lineOf), kept.map(lineOf))
  if (typeof made === 'string') {
    tell(about, made, 'err')
    return false
  }
  const { id, employer, job_id } = about
  // An emptied customer field falls back to the name that the order had.
  const billTo = customer() ?? about.customer_name
  const customerId = await customerMeant(about, billTo)
  if (customerId === undefined) return false
  if (isOpen(about)) say('wo-q-msg', 'Creating draft invoice…')
  const by = await decider()
  const { data, error } = await supa.rpc('convert_workorder_to_invoice', {
    p_wo_id: id,
    p_owner: employer,
    p_customer: billTo,
    p_customer_id: customerId,
    p_subject: about.title || 'Field work order',
    p_job_id: job_id,
    p_inv_items: made.items,
    p_subtotal: made.subtotal,
    p_wo_lines: made.lines,
    p_status: made.status,
    p_decided_by: by,
    p_version: about.lines_version,
    p_invoice: draft,
  })
  if (error) {
    tell(about, `Couldn't convert: ${explain(error.message)}`, 'err')
    return false
  }
  const { number }: { number: string } = data
  // What stood there as "Selected total": taxes come on top.
  const amount = made.subtotal
  void logAdmin('convert_workorder', 'work_order', id, `${labelOf(about)} → ${number}`, { amount, invoice: number })
  window.__reloadInvoices?.()
  // A new id only after a success, and only if opening another order hasn't already replaced it.
  if (invoice === draft) invoice = uuid()
  // A fully billed order stays for 1.4 seconds so that the message can be read. A part-billed one
  // is opened anew, which brings its current lines and version and a fresh invoice id.
  if (made.status === 'fully_invoiced') setTimeout(() => isOpen(about) && closeOrder(), 1400)
  else if (isOpen(about)) await openOrder(id, queue)
  // Said last, because opening the order again clears the message.
  tell(about, `✓ Draft invoice ${number} created for ${money(amount)} by ${by} — finish & send it in Invoices.`, 'ok')
  return true
}

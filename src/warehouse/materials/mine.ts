/*
 * Lets a worker ask the office for materials, follow those orders and confirm their delivery, with
 * or without signal. The list joins what can be read of the worker's orders with the confirmations
 * still waiting on the phone. One form serves new, repeated and edited orders, and the module's id
 * and edit flag say which order it holds; they can change while a save is under way, so sending
 * keeps its own copy of the id. Wiring has to come before the form opens, since it creates the
 * lines, the page and the drafts that opening uses.
 */
import { crewView } from '../../business/crew-views'
import { IN_USE, materials } from '../../business/materials/materials'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { pickPhotos, readPhoto } from '../../core/device/photos'
import { explain } from '../../core/failure'
import { currencySign, fmtDate, money } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { onPill, pictured } from '../../core/label'
import type { FormPage } from '../../core/lists/form-page'
import { publish, WF } from '../../core/namespace'
import { $, say, setBadge } from '../../core/page'
import { delayed } from '../../core/pause'
import { rightNow } from '../../core/right-time'
import { cachedFetch, ownWaiting } from '../../core/sync/reads'
import { qCall } from '../../core/sync/write'
import type { Database } from '../../core/tables'
import { toast } from '../../core/toast'
import { view, whenShown } from '../../core/view'
import { run } from '../../shell/areas'
import { formLines, type Lines, typedIn } from '../lines'
import { isWaiting, offerNames, offerProjects, orderDrafts, orderForm, readOwn, sendOrder } from '../sending'
import { type Item, itemIn, itemsOf, summaryOf, totalOf } from './request'

type Row = Database['public']['Tables']['purchase_orders']['Row']
/**
 * An order that has not left the phone may have no creation time, and the list then says so in
 * place of a date.
 */
type Order = Pick<Row, 'id' | 'job_id' | 'vendor' | 'items' | 'amount' | 'status' | 'site_received_at'> & {
  created_at?: string | null
  /** The delivery slip itself stays where it is. */
  hasSlip?: boolean
  /** It has come, and only this phone knows. */
  isHere?: boolean
}

/**
 * Names the call that confirms a delivery, and also picks out those calls among the writes still
 * waiting.
 */
const RECEIVED = 'worker_receive_material'

/** So many materials a phone remembers, and finds among the others. */
const MOST_KNOWN = 1000
const MOST_FOUND = 50

interface Counted {
  name: string
  unit: string | null
}

/**
 * A status that is not listed here is shown as it stands, with no colour of its own.
 */
const STATES: Record<string, [pill: string, text: string]> = {
  pending_office: ['unpaid', 'awaiting office'],
  ordered: ['sent', 'ordered'],
  received: ['paid', '✓ received'],
}

declare module '../../core/namespace' {
  interface Namespace {
    wireMaterialOrders?: typeof wireMaterialOrders
  }
}

let page: FormPage
let lines: Lines<Item>
let drafts: ReturnType<typeof orderDrafts>
/** The order in the form, and whether the office has it already. */
let id = ''
/**
 * Decides whether the form takes part in drafts, and which wording its title, button and success
 * message use.
 */
let isEdit = false
/** In which unit each material is counted, by its name in small letters. */
const units = new Map<string, string>()

/** What somebody asked the office to order, and what became of it. */
const orders = view<Order[]>({
  id: 'view-material-order',
  unread: 'Your material orders could not be loaded.',
  read,
  draw: drawOrders,
  blank: () => $('mo-list')!.replaceChildren(),
  wire,
  respond: {
    view: (order, all) => print(named(order, all)),
    edit: (order, all) => openForm(named(order, all), true),
    reorder: (order, all) => openForm(named(order, all)),
    confirm: (order, _all, button) => confirmDelivery(order, button),
  },
})

/**
 * Marks an order as arrived when its confirmation is still waiting to be sent. The row keeps its
 * old status, so only the mark stops the list from offering the confirmation a second time.
 */
async function read(person: string): Promise<Order[]> {
  const waiting = await ownWaiting()
  const here = waiting.filter(({ table }) => table === RECEIVED).map(({ payload }) => payload.p_po)
  const all = await readOwn('purchase_orders', person, () => crewView<Order[]>('orders'))
  return all.map((order) => (here.includes(order.id) ? { ...order, isHere: true } : order))
}

const named = (order: string, all: Order[]) => all.find((one) => one.id === order)!

/** Reads the orders anew, also while another view is showing: the menu counts those that wait for the office. */
function wireMaterialOrders(): Promise<void> {
  return orders.open(WF.worker!.user.id)
}

function wire(): void {
  lines = formLines($('mo-items')!, itemRow, moRecalc)
  page = orderForm('mo', 'New material order', openForm, submit)
  // The form's state is handed over as functions, because the id and the edit flag change with
  // each order that is opened.
  drafts = orderDrafts('mo', {
    table: 'purchase_orders',
    called: 'material order',
    texts: ['project-sel', 'vendor', 'note'],
    isNew: () => !isEdit,
    id: () => id,
    lines: () => lines,
    begin: (known) => begin(known),
  })
  $('mo-add-item')!.addEventListener('click', () => lines.add().querySelector('input')!.focus())
  $('mo-items')!.addEventListener('input', fillUnit)
  // The text is kept outside the listener so that the delayed search uses the latest input, not
  // the one that started the wait.
  let typed = ''
  const findTyped = delayed(() => offerMaterials(typed), 200)
  $('mo-items')!.addEventListener('input', ({ target }) => {
    const { name, value } = target as HTMLInputElement
    if (name !== 'name') return
    typed = value.trim()
    findTyped()
  })
}

/** Offers what the phone remembers, also without signal. Of more than that it offers what the text is found in. */
async function offerMaterials(text = ''): Promise<void> {
  const employer = WF.worker!.profile.employer ?? ''
  const find = (search: { text: string; most: number }) =>
    materials.find(employer, ['name', 'unit'], { ...search, where: IN_USE })
  const known: Counted[] = await cachedFetch(`materials_${employer}`, () => find({ text: '', most: MOST_KNOWN }))
  // A list shorter than the limit must be complete, so no search is needed: with 300 known
  // materials the text is ignored. With 1000 there may be more, so "pip" is looked up, and a
  // failed search falls back to the known ones.
  const isAll = known.length < MOST_KNOWN
  const offered = isAll || !text ? known : await find({ text, most: MOST_FOUND }).catch(() => known)
  // Units gather over all searches, so a material found earlier still fills in its unit. One
  // without a unit adds nothing.
  for (const { name, unit } of offered) if (unit) units.set(name.trim().toLowerCase(), unit)
  offerNames(
    'mo-mat-list',
    offered.map(({ name }) => name),
  )
}

function drawOrders(all: Order[]): void {
  setBadge('badge-materials', all.filter(({ status }) => status === 'pending_office').length)
  offerNames(
    'mo-vendors',
    all.map(({ vendor }) => vendor),
  )
  draw($('mo-list'), html`${all.length ? all.map(orderRow) : html`<li>No material orders yet.</li>`}`)
}

function orderRow(order: Order): Markup {
  const { id, vendor, job_id, created_at, site_received_at, hasSlip, isHere } = order
  // The office may still have to count in what came.
  const status = site_received_at ? 'received' : order.status
  const [first, ...more] = itemsOf(order.items)
  // The first item was split off above and is counted back in: three items give 2 + 1, an order
  // without items gives 0.
  const count = more.length + (first ? 1 : 0)
  const facts = [
    WF.worker!.jobName[job_id ?? ''] ?? 'Project',
    `${count} item${count === 1 ? '' : 's'}`,
    first && `${first.name}${more.length ? '…' : ''}`,
  ]
  const stored = isHere ? ['unpaid', '✓ Saved — will sync'] : (STATES[status] ?? ['', status])
  // Not having been sent outranks the rest, then a delivery known only to this phone, and last the
  // status itself.
  const [pill, text] = isWaiting(order) ? ['draft', 'not sent yet'] : stored
  // Only an order the office has not dealt with can be edited. From then on it can be repeated,
  // and confirmed while it is ordered and not yet marked as here.
  const isOpen = status === 'pending_office'
  const isClosed = html`<span class="pic">🔒 </span>locked`
  const slip = html`<span title="Delivery slip on file"><i data-ic=receipt></i></span>`
  const act = (name: string, label: string) =>
    html`<button type="button" class="btn quiet" data-do="${name}" aria-label="${label}: ${vendor}">${label}</button>`
  return html`<li data-id="${id}">
    <div><small>${created_at ? fmtDate(created_at) : 'On this phone'}</small><b data-no-tr>${vendor || '—'}</b>
      <small>${facts.filter(Boolean).join(' · ')}${!isOpen && html` · ${isClosed}`}${status === 'received' && hasSlip && html` · ${slip}`}</small>
      <span class="pill ${pill}">${onPill(text)}</span></div>
    <div class="acts">${isOpen ? act('edit', 'Edit') : html`${status === 'ordered' && !isHere && act('confirm', 'Confirm delivery')}${act('reorder', 'Reorder')}`}
      <button type="button" class="btn quiet" data-do="view" title="View / print this material order" aria-label="View: ${vendor}">View</button></div></li>`
}

/** Opens the form for a new order, one like another, or one that is changed. */
function openForm(from?: Order, edits = false): void {
  // The draft has to be kept before the form is emptied and given another id, or the typed text
  // would be lost. The offer follows once the new order is in place.
  drafts.keepDraft()
  // Only an edit goes on under the order's own id. A repeat gets a fresh one, so that sending it
  // can't overwrite the order it was copied from.
  begin(edits ? from!.id : uuid(), from, edits)
  drafts.offerDraft()
  page.open()
}

/**
 * Also serves the drafts, which pass just an id and so get an empty new form under it.
 */
function begin(order: string, from?: Order, edits = false): void {
  isEdit = edits
  id = order
  // The reset comes first, because it would wipe out the project and supplier set below.
  $<HTMLFormElement>('mo-form')!.reset()
  offerProjects('mo', from?.job_id, needsProject() ? undefined : '— General / supplies (no job) —')
  $<HTMLInputElement>('mo-vendor')!.value = from?.vendor ?? ''
  lines.fill(from && itemsOf(from.items))
  draw($('mo-title'), pictured(edits ? '📦 Edit material request' : '📦 Material request'))
  $('mo-submit')!.textContent = edits ? 'Update order' : 'Send to office'
  say('mo-msg')
}

/** Who goes from visit to visit also needs what belongs to none of them. */
const needsProject = () => !WF._packHazards?.()

/**
 * Takes the cost from either field name, and a cost of 0 is kept, since only a missing one gives
 * way to the other.
 */
function itemRow(item?: Partial<Item> & { unit_cost?: number }): Markup {
  const { name, qty, unit, cost, unit_cost } = item ?? {}
  return html`<tr>
    <td><input name="name" list="mo-mat-list" placeholder="Item" aria-label="Item" autocomplete="off" value="${name}"></td>
    <td class="q" data-label="Qty"><input name="qty" inputmode="decimal" placeholder="qty" aria-label="Quantity" value="${qty}"></td>
    <td class="q" data-label="Unit"><input name="unit" placeholder="unit" aria-label="Unit" autocomplete="off" value="${unit}"></td>
    <td class="q" data-label="${currencySign().trim()}/ea"><input name="cost" inputmode="decimal" placeholder="${currencySign().trim()}/ea" aria-label="Unit cost" value="${cost ?? unit_cost}"></td>
    <td class="ib-amt" data-label="Amount"></td>
    <td class="d"><button type="button" class="mini" data-remove title="Delete" aria-label="Delete"><i data-ic=close></i></button></td></tr>`
}

function fillUnit({ target }: Event): void {
  const field = target as HTMLInputElement
  if (field.name !== 'name') return
  const unit = field.closest('tr')!.querySelector<HTMLInputElement>('[name=unit]')!
  // A unit that is already there stays. Names are compared without outer spaces or capitals, as
  // they were stored: " Copper Pipe" finds "copper pipe".
  if (!unit.value) unit.value = units.get(field.value.trim().toLowerCase()) ?? ''
}

/**
 * Reads all lines once and uses those items for both the single amounts and the total. Items and
 * rows are matched by place, so lines without a name must stay in here.
 */
function moRecalc(): void {
  const items = lines.rows().map((row) => itemIn(typedIn(row)))
  for (const [place, row] of lines.rows().entries()) {
    row.querySelector('.ib-amt')!.textContent = money(totalOf([items[place]!]))
  }
  $('mo-total')!.textContent = money(totalOf(items))
}

async function submit(): Promise<void> {
  const typed = (name: string) => $<HTMLInputElement>(`mo-${name}`)!.value.trim()
  // A line without a name is left out of the order, and its cost out of the amount that is sent.
  const items = lines.rows().flatMap((row) => {
    const item = itemIn(typedIn(row))
    return item.name ? [item] : []
  })
  // Only the first fault is told, in the order of the form.
  const fault =
    (needsProject() && !typed('project-sel') && 'Pick a project.') ||
    (!typed('vendor') && 'Enter a wholesaler / supplier.') ||
    (!items.length && 'Add at least one material line.')
  if (fault) return say('mo-msg', fault, 'err')
  const { user, profile } = WF.worker!
  // Somebody may open another order while this one is being sent. The copy tells afterwards
  // whether the form still holds the order that went out.
  const sent = id
  const row = {
    id: sent,
    employer: profile.employer ?? null,
    job_id: typed('project-sel') || null,
    created_by: user.id,
    vendor: typed('vendor'),
    items,
    amount: totalOf(items),
    description: summaryOf(items, typed('note')),
    status: 'pending_office',
  }
  // Worded before the wait, as the edit flag may belong to another order by the time the answer
  // comes.
  const told = isEdit ? 'Order updated ✓' : 'Sent to the office ✓'
  // After a failure the form stays open with its lines and draft, ready for another try.
  if (!(await sendOrder('mo', 'purchase_orders', () => row, told))) return
  if (id === sent && !isEdit) drafts.clearDraft()
  // The pause leaves the message readable. The id is compared again when it ends, so an order
  // opened in the meantime is not closed.
  setTimeout(() => id === sent && page.close(), 800)
  await orders.load()
}

async function print(order: Order): Promise<void> {
  // The list may hold less than the whole order, so the full row is asked for. If none comes back,
  // the order from the list is printed instead.
  const { data } = await supa.from('purchase_orders').select('*').eq('id', order.id).maybeSingle()
  const { profile, jobName } = WF.worker!
  await run(
    '_printMaterialDoc',
    data ?? order,
    profile.employer!,
    jobName[order.job_id ?? ''],
    profile.full_name || 'field',
  )
}

/**
 * A photo of the slip is required: without one nothing is sent and the answer is false. The answer
 * is true only when the call was made and brought no error.
 */
async function confirmDelivery(order: string, button: HTMLElement): Promise<boolean> {
  const [file] = await pickPhotos({ multiple: false })
  if (!file) return false
  button.removeAttribute('aria-busy')
  const confirm = async () => {
    // The time is taken when the confirmation is made, so one that is sent later still carries it.
    const came = { p_po: order, p_receipt: await readPhoto(file), p_at: rightNow().toISOString() }
    return came.p_receipt ? qCall(RECEIVED, came, `delivery ${order}`) : null
  }
  const answer = await busy(button, confirm, 'Confirming…')
  // Ends the message in exactly one full stop, whether or not the explanation brought its own.
  if (answer?.error) toast(`Couldn't confirm delivery: ${explain(answer.error.message).replace(/\.?$/, '.')}`)
  return Boolean(answer && !answer.error)
}

whenShown('view-material-order', () => offerMaterials())
// Makes the reading of orders callable from outside this module, before the view has been shown.
publish({ wireMaterialOrders })

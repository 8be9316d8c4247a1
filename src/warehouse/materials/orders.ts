/*
 * Shows a business its purchase orders and carries out the step that somebody picks in a row.
 * Opening the view reads orders, names and suppliers into one Queue, which drawQueue sorts and
 * hands to the table; the buttons in a row name their step in data-do, and the handlers stand
 * under the same names in respond. The list on screen may be older than the database, so steps
 * that write from here name the expected status or version and fail if it has moved on. The forms
 * for building and receiving read their order anew instead. Apart from the loaded queue, the only
 * state kept here is the direction of sorting.
 */
import { namesAround } from '../../business/jobs/names'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { figure, fmtDate, money } from '../../core/format'
import { hasChanged } from '../../core/has-changed'
import { html, type Markup } from '../../core/html'
import { onPill } from '../../core/label'
import { heldTable } from '../../core/lists/held'
import { publish } from '../../core/namespace'
import { $, say, setBadge } from '../../core/page'
import { pageAll } from '../../core/reading'
import { actionsButton, chooseAction } from '../../core/sheet'
import { toast } from '../../core/toast'
import { type View, view } from '../../core/view'
import { run } from '../../shell/areas'
import { daysOld } from '../work-orders/billing'
import { openPOBuilder } from './builder'
import { lowStock } from './low-stock'
import { calledOf, commitOrder, type Listed, type Queue, readOrder, tellOrdered } from './order'
import { openReceivePO } from './receiving'
import { itemsOf, type OrderItem } from './request'
import { answers, confirmReject, openMO, wireReview } from './review'
import { mailTo } from './supplier-mail'

/** So many of the orders that have come are still listed. */
const RECENT = 100
/** A request that has waited for more days may be forgotten. */
const STALE = 3
/**
 * Orders in these states still need a step and are read without a limit. Rejected ones are neither
 * here nor among the received, so they drop out of the list.
 */
const OPEN = ['draft', 'pending_office', 'ordered', 'partial']
/**
 * The version belongs to the list because sending hands it back to prove which state was
 * confirmed.
 */
const COLUMNS =
  'id, employer, status, job_id, created_by, created_at, vendor, supplier_id, po_number, items, amount, description, decided_by_name, decided_at, version'
/**
 * For each state that can be listed: the style of the pill, its text and the name of the filter
 * chip. A state that is added to OPEN needs an entry here, since the chips look theirs up without
 * a fallback.
 */
const STATES: Record<string, [pill: string, text: string, chip: string]> = {
  draft: ['draft', 'draft', 'Draft'],
  pending_office: ['unpaid', 'pending', 'Field request'],
  ordered: ['sent', 'ordered', 'Ordered'],
  partial: ['unpaid', 'partial', 'Partial'],
  received: ['paid', '✓ received', 'Received'],
}

declare module '../../core/namespace' {
  interface Namespace {
    initTeamMaterials?: typeof initTeamMaterials
  }
}

/** An order with the names that stand in its row. */
interface Line extends Listed {
  /**
   * The same value as status, filled in by drawQueue; the chips are labelled from it.
   */
  state: string
  /**
   * Undefined if nobody is recorded or the name was not found; the column then says "Field".
   */
  by: string | undefined
  job: string | undefined
}

const table = heldTable<Line>({
  body: 'mo-q-list',
  called: 'purchase orders',
  columns: [
    { head: 'Raised', text: ({ created_at }) => fmtDate(created_at), cell: raisedCell, as: 'date' },
    { head: 'By', text: ({ by }) => by ?? 'Field', typed: true, as: 'ac-off', sort: 'by' },
    { head: 'Project', text: ({ job }) => job, typed: true, sort: 'job' },
    { head: 'Vendor', text: ({ vendor }) => vendor, cell: vendorCell, as: 'ac-title', sort: 'vendor' },
    { head: 'Items', text: itemsText, cell: itemsCell, as: 'ac-lead' },
    { head: 'Est. cost', text: ({ amount }) => amount && money(amount), as: 'num', sort: 'amount' },
    { head: 'Status', text: ({ status }) => STATES[status]?.[1], cell: statusCell },
    { head: '', cell: actionsCell },
  ],
  search: 'Filter by vendor, project or crew…',
  chips: (state) => STATES[state]![2],
  all: 'All orders',
  empty: 'No material orders from the field yet.',
})

/**
 * Lives as long as the page, so a chosen direction survives when the list is loaded again.
 */
let newestFirst = false

/** What the crew asked for and what the office buys, until it has come. */
export const queue: View<Queue> = view<Queue>({
  id: 'view-team-materials',
  unread: 'Your material orders could not be loaded.',
  read,
  draw: drawQueue,
  blank: () => $('mo-q-list')!.replaceChildren(),
  // The listener on the main area runs in the capture phase, before the handlers of the buttons
  // inside it. Otherwise it would wipe the message which that very click has just brought.
  wire() {
    wireReview()
    const add = $('mo-q-new')!
    // What was said of the last step holds until the next one begins.
    $('mo-q-main')!.addEventListener(
      'click',
      ({ target }) => (target as Element).closest('button') && say('mo-q-msg'),
      true,
    )
    add.addEventListener('click', () => busy(add, () => openPOBuilder(queue.business, queue.load).catch(tellUnopened)))
  },
  respond: {
    sort() {
      newestFirst = !newestFirst
      queue.redraw()
    },
    open: openMO,
    // Starts from the order as it is stored now, not from the row, which may have been drawn a
    // while ago.
    edit: async (id) => openPOBuilder(queue.business, queue.load, await readOrder(id)),
    // Answers false if the user backs out. The update also asks for the status pending_office, so
    // a request that was ordered in the meantime is left alone. An update without a match is no
    // error for Supabase; selecting the id lets hasChanged tell whether a row was hit.
    async reject(id, all) {
      if (!(await confirmReject(find(all, id), all))) return false
      const rejected = supa
        .from('purchase_orders')
        .update({ status: 'rejected' })
        .eq('id', id)
        .eq('status', 'pending_office')
        .select('id')
      await hasChanged(rejected)
      return true
    },
    delete: remove,
    actions: offerRest,
    send,
    receive: async (id, { jobs }) => {
      const order = await readOrder(id)
      await openReceivePO(order, jobs.get(order.job_id ?? '') ?? 'the job', queue.load)
    },
    ...answers,
  },
})

/**
 * Expects an id from a row of this same queue; for any other the result would be undefined despite
 * its type.
 */
const find = ({ orders }: Queue, id: string) => orders.find((order) => order.id === id)!

const tellUnopened = ({ message }: Error) => toast(`Couldn't open the form: ${explain(message)}`)

function initTeamMaterials(business: string): Promise<void> {
  return queue.open(business)
}

async function read(business: string): Promise<Queue> {
  // Builds a new query for each call. Orders raised at the same moment are sorted by id as well,
  // because pages read one after the other could otherwise repeat or skip one.
  const listed = (...states: string[]) =>
    supa
      .from('purchase_orders')
      .select(COLUMNS)
      .eq('employer', business)
      .in('status', states)
      .order('created_at', { ascending: false })
      .order('id')
  // The fourth entry is only waited for and its result not used. It is false when the low stock is
  // already open for this business.
  const [open, received, suppliers] = await Promise.all([
    // However much has been ordered since: somebody waits for it.
    pageAll((from, to) => listed(...OPEN).range(from, to)),
    listed('received').limit(RECENT),
    supa
      .from('suppliers')
      .select('id, name, email, phone, account_number')
      .eq('employer', business)
      .eq('active', true)
      .order('name'),
    // Later it would move the list under somebody's finger.
    lowStock.business !== business && lowStock.open(business),
  ])
  // Supabase returns an error with the answer instead of throwing it, so without these checks a
  // failed read would go on with null.
  if (received.error) throw new Error(received.error.message)
  if (suppliers.error) throw new Error(suppliers.error.message)
  const all = [...open, ...received.data].map((order) => ({ ...order, items: itemsOf(order.items) }))
  return {
    orders: all,
    ...(await namesAround(all)),
    suppliers: suppliers.data,
  }
}

/** What else can be done with an order beside its next step. */
function offerRest(id: string, all: Queue): Promise<unknown> {
  const { status, po_number, supplier_id } = find(all, id)
  const supplier = all.suppliers.find((one) => one.id === supplier_id)
  return chooseAction(calledOf(find(all, id), all.jobs), [
    isOnItsWay(status) && { label: '👁️ View', run: () => openMO(id, all) },
    Boolean(po_number) && { label: '🖨️ Print / save PO', run: () => print(id, all) },
    Boolean(po_number && supplier?.email) && {
      label: `✉️ Email this PO to ${supplier!.name}`,
      run: () => email(id, supplier!),
    },
    status === 'draft' && { label: '🗑️ Delete', run: () => remove(id, all), danger: true, apart: true },
  ])
}

async function print(id: string, { jobs, suppliers }: Queue): Promise<void> {
  const order = await readOrder(id)
  const supplier = suppliers.find((one) => one.id === order.supplier_id)
  await run('_printPurchaseOrderDoc', order, queue.business, jobs.get(order.job_id ?? ''), supplier)
}

/**
 * Setting a mailto address hands the text to the user's mail program; nothing is sent from here,
 * and nothing is recorded on the order.
 */
async function email(id: string, supplier: Queue['suppliers'][number]): Promise<void> {
  location.href = mailTo(await readOrder(id), supplier)
}

/**
 * The condition on the status protects an order that somebody sent while the question was open:
 * then no row is deleted and hasChanged reports it.
 */
async function remove(id: string, all: Queue): Promise<boolean> {
  const title = 'Delete this draft purchase order?'
  const note = `${calledOf(find(all, id), all.jobs)}\nThis can't be undone.`
  if (!(await openDialog({ title, note, okText: 'Delete', danger: true }))) return false
  await hasChanged(supa.from('purchase_orders').delete().eq('id', id).eq('status', 'draft').select('id'))
  return true
}

/**
 * Passes on the version from the list and does not read it anew, so what is ordered is what the
 * user saw when confirming. If a draft of $90 has become one of $900 since, commitOrder refuses
 * and the reason is shown. The result is false only when the user backs out, not after a failure.
 */
async function send(id: string, all: Queue): Promise<boolean> {
  const title = 'Send this purchase order?'
  const order = find(all, id)
  const note = `${calledOf(order, all.jobs)}\nIt will be marked ordered and its cost posted to expenses / job costing.`
  if (!(await openDialog({ title, note, okText: 'Continue' }))) return false
  say('mo-q-msg', 'Sending…')
  try {
    tellOrdered(await commitOrder(id, order.version))
  } catch (error) {
    say('mo-q-msg', `Couldn't send: ${explain((error as Error).message)}`, 'err')
  }
  return true
}

/** Requests from the field come first, then what the office is still writing. */
export function inOrder<Order extends Pick<Listed, 'status' | 'created_at'>>(
  orders: Order[],
  newest: boolean,
): Order[] {
  // Every state besides these two shares the last group.
  const group = ({ status }: Order) => ({ pending_office: 0, draft: 1 })[status] ?? 2
  const age = (one: Order, other: Order) => Date.parse(one.created_at) - Date.parse(other.created_at)
  // Sorts a copy, as sort would rearrange the loaded queue itself. The direction turns only the
  // age within a group: a request of 5 January stands before a draft of 1 January either way.
  return [...orders].sort((one, other) => group(one) - group(other) || (newest ? -1 : 1) * age(one, other))
}

function drawQueue({ orders, jobs, people }: Queue): void {
  setBadge('badge-team-materials', orders.filter(({ status }) => status === 'pending_office').length)
  // The label names the order that is in force, not the one a click would bring.
  $('mo-q-sort')!.textContent = newestFirst ? '↕ Newest first' : '↕ Oldest waiting first'
  table.show(
    inOrder(orders, newestFirst).map((order) => ({
      ...order,
      state: order.status,
      by: people.get(order.created_by ?? ''),
      job: jobs.get(order.job_id ?? ''),
    })),
  )
}

/**
 * Only a pending request counts as waiting. With STALE at 3, the third day still reads "3d
 * waiting" and the fourth "4d waiting ⚠".
 */
function raisedCell(order: Line): Markup {
  const waits = order.status === 'pending_office'
  const days = daysOld(order)
  const isStale = waits && days > STALE
  return html`${fmtDate(order.created_at)}<small class="${isStale && 'stale'}">${days}d${waits && ' waiting'}${isStale && ' ⚠'}</small>`
}

function vendorCell({ vendor, po_number, decided_by_name, decided_at }: Line): Markup {
  return html`<b data-no-tr>${vendor || '—'}</b>${po_number && html`<small>${po_number}</small>`}
    ${decided_by_name && html`<small>by <span data-no-tr>${decided_by_name}</span>${decided_at && ` · ${fmtDate(decided_at)}`}</small>`}`
}

/**
 * The plain text of the items, such as "10 ft copper pipe". Missing parts are left out, and an
 * order without items falls back on its description.
 */
function itemsText({ items, description }: Line): string | null {
  return items.map(({ name, qty, unit }) => [qty, unit, name].filter(Boolean).join(' ')).join(', ') || description
}

function itemsCell({ items, description }: Line): Markup {
  return html`<div data-no-tr>${items.length ? items.map(itemLine) : description || '—'}</div>`
}

function statusCell({ status }: Line): Markup {
  const [pill, text] = STATES[status] ?? ['', status]
  return html`<span class="pill ${pill}">${onPill(text)}</span>`
}

const isOnItsWay = (status: string) => status === 'ordered' || status === 'partial'

function actionsCell({ status, vendor, by, po_number }: Line): Markup {
  // Completes the labels of the buttons, so that a screen reader can tell the rows apart: "Send:
  // Kohler".
  const called = vendor || by || 'order'
  const act = (name: string, label: string) =>
    html`<button type="button" class="mini" data-do="${name}" aria-label="${label}: ${called}">${label}</button>`
  // Serves both to delete a draft and to reject a request; both are labelled "Delete", and only
  // data-do tells them apart.
  const close = (name: string) =>
    html`<button type="button" class="mini danger" data-do="${name}" title="Delete" aria-label="Delete: ${called}"><i data-ic=close></i></button>`
  const receive = act('receive', 'Receive / confirm →')
  const acts: Record<string, Markup> = {
    draft: html`${act('edit', 'Edit →')}${act('send', 'Send')}`,
    pending_office: html`${act('open', 'Review →')}`,
    ordered: receive,
    partial: receive,
  }
  const ends: Record<string, Markup> = { draft: close('delete'), pending_office: close('reject') }
  // States without a step of their own, such as received, get "Open". The last place holds either
  // the menu or the cross, never both: the menu for an order with a number or on its way, else the
  // cross for drafts and requests.
  return html`<div class="acts">${acts[status] ?? act('open', 'Open')}
    ${po_number || isOnItsWay(status) ? actionsButton(called) : ends[status]}</div>`
}

const itemLine = ({ name, qty, unit }: OrderItem): Markup =>
  html`<div>${name}${Boolean(qty) && html` <span class="muted">×${figure(qty)}${unit && ` ${unit}`}</span>`}</div>`

publish({ initTeamMaterials })

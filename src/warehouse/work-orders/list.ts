/*
 * Shows the office its queue of field work orders, as a table that can be searched and sorted.
 * Opening the queue reads the orders, the settings and the pay rates side by side, then the names
 * that belong to the orders. The result is one object: the table draws from it, and an opened
 * order takes its names and suggested prices from it. What happens inside an opened order is
 * handled in open-order, whose answers are joined to this view's own.
 */
import { namesAround } from '../../business/jobs/names'
import { people } from '../../business/people/people'
import { termsNow } from '../../business/terms'
import { supa } from '../../core/client'
import { fmtDate } from '../../core/format'
import { html, type Markup, theirs } from '../../core/html'
import { onPill } from '../../core/label'
import { heldTable } from '../../core/lists/held'
import { publish } from '../../core/namespace'
import { $, setBadge } from '../../core/page'
import { pageAll } from '../../core/reading'
import { type View, view } from '../../core/view'
import { daysOld, inOrder, isStale, labourRate } from './billing'
import { answers, followBilling, openOrder, wireOrder } from './open-order'
import { COLUMNS, type Order, type Queue } from './order'

const STATES: Record<string, [pill: string, text: string, chip: string]> = {
  pending_review: ['unpaid', 'pending', 'Pending'],
  partially_invoiced: ['sent', '◐ part-invoiced', 'Part-invoiced'],
  fully_invoiced: ['paid', '✓ invoiced', 'Invoiced'],
}

declare module '../../core/namespace' {
  interface Namespace {
    initTeamWorkOrders?: typeof initTeamWorkOrders
  }
}

/** An order with the names that stand in its row. */
interface Listed extends Order {
  state: string
  by: string | undefined
  job: string | undefined
}

/**
 * Counts the lines still to be billed, so a part-invoiced order with five lines, two of them
 * billed, shows "3 open".
 */
const openLines = ({ line_items }: Order) => line_items.filter(({ billed }) => !billed).length

const table = heldTable<Listed>({
  body: 'wo-q-list',
  called: 'work orders',
  columns: [
    { head: 'Logged', text: ({ created_at }) => fmtDate(created_at), cell: loggedCell, as: 'date' },
    { head: 'By', text: ({ by }) => by ?? 'Field', typed: true, as: 'ac-off', sort: 'by' },
    { head: 'Project', text: ({ job }) => job, typed: true, sort: 'job' },
    { head: 'Title', text: ({ title }) => title || 'Work order', cell: titleCell, as: 'ac-title', sort: 'title' },
    { head: 'Bill to', text: ({ customer_name }) => customer_name, typed: true, as: 'ac-off', sort: 'customer_name' },
    { head: 'Lines', text: (order) => `${openLines(order)} open`, as: 'date ac-off' },
    { head: 'Status', text: ({ status }) => STATES[status]?.[1], cell: statusCell },
    { head: '', cell: actionsCell },
  ],
  search: 'Search by project, title or customer…',
  chips: (state) => STATES[state]![2],
  all: 'All orders',
  empty: 'No field work orders yet.',
})

/**
 * Kept outside the data that is read, so the chosen direction outlives each new reading of the
 * queue.
 */
let newestFirst = false

/** The extra work that waits to be priced and billed. */
const queue: View<Queue> = view<Queue>({
  id: 'view-team-workorders',
  unread: 'Your work orders could not be loaded.',
  read,
  draw: drawQueue,
  blank: () => $('wo-q-list')?.replaceChildren(),
  wire: wireOrder,
  respond: {
    // The orders themselves are unchanged, so those already held are drawn again in the other
    // direction.
    sort() {
      newestFirst = !newestFirst
      queue.redraw()
    },
    open: openOrder,
    ...answers,
  },
})

function initTeamWorkOrders(business: string): Promise<void> {
  return queue.open(business)
}

async function read(business: string): Promise<Queue> {
  // Failing to read the rates is let pass as an empty list. Labour is then 0 and labor lines get
  // no suggested price, but the queue can still be worked through.
  const [all, settings, rates] = await Promise.all([
    // However much has been logged since: who forgets them works for nothing.
    pageAll((from, to) => supa.rpc('work_order_queue', { p_business: business }).select(COLUMNS).range(from, to)),
    supa.from('client_settings').select('default_labor_markup, time_zone').eq('client_id', business).maybeSingle(),
    people.all(business, ['bill_rate', 'pay_rate', 'earlier_pay', 'active']).catch(() => []),
  ])
  // Without the markup the prices that it suggests would be too low.
  if (settings.error) throw new Error(settings.error.message)
  // A markup that is missing or 0 becomes 1, which charges the bare cost.
  const markup = Number(settings.data?.default_labor_markup) || 1
  // The names have to wait for the orders, since they are looked up from them. Only people marked
  // inactive are left out of the labour rate; an unset mark counts as active.
  return {
    orders: all,
    ...(await namesAround(all)),
    labour: labourRate(
      rates.filter(({ active }) => active !== false).map((person) => termsNow(person, settings.data)),
      markup,
    ),
    markup,
  }
}

function drawQueue(all: Queue): void {
  const { orders, jobs, people } = all
  // The open order gets the same data as the table, so lines whose invoice is gone turn up there
  // too.
  followBilling(all)
  // Part-invoiced orders stay in the table but are not counted in the menu.
  setBadge('badge-team-workorders', orders.filter(({ status }) => status === 'pending_review').length)
  $('wo-q-sort')!.textContent = newestFirst ? '↕ Newest first' : '↕ Oldest first'
  // Names are looked up once here, so that the table can search and sort by them. An order without
  // a job or an author looks for the empty key and leaves the name undefined if there is none.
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
 * The age counts whole days, and the warning starts at eight: "7d ago" stands alone, "8d ago"
 * carries it unless the order is fully invoiced.
 */
function loggedCell(order: Listed): Markup {
  const stale = isStale(order)
  return html`${fmtDate(order.created_at)}<small class="${stale && 'stale'}">${daysOld(order)}d ago${stale && ' ⚠ stale'}</small>`
}

function titleCell({ title, decided_by_name, decided_at }: Listed): Markup {
  return html`<b>${theirs(title) || 'Work order'}</b>${decided_by_name && html`<small>by <span data-no-tr>${decided_by_name}</span>${decided_at && ` · ${fmtDate(decided_at)}`}</small>`}`
}

function statusCell({ status }: Listed): Markup {
  // A status without an entry is shown by its own word, in a pill without a colour class.
  const [pill, text] = STATES[status] ?? ['', status]
  return html`<span class="pill ${pill}">${onPill(text)}</span>`
}

function actionsCell({ status, title }: Listed): Markup {
  const [verb, label] = status === 'fully_invoiced' ? ['View', 'View'] : ['Review', 'Review →']
  return html`<div class="acts"><button type="button" class="mini" data-do="open" aria-label="${verb} ${title || 'work order'}">${label}</button></div>`
}

publish({ initTeamWorkOrders })

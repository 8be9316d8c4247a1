import { namesAround } from '../../business/jobs/names'
import { people } from '../../business/people/people'
import { supa } from '../../core/client'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { publish } from '../../core/namespace'
import { $, setBadge } from '../../core/page'
import { pageAll } from '../../core/reading'
import { type View, view } from '../../core/view'
import { daysOld, inOrder, isStale, labourRate } from './billing'
import { answers, openOrder, wireOrder } from './open-order'
import { COLUMNS, type Order, type Queue } from './order'

/** So many of the orders that are billed to the last line are still listed. */
const RECENT = 100
const UNBILLED = ['pending_review', 'partially_invoiced']
const STATES: Record<string, [pill: string, text: string]> = {
  pending_review: ['unpaid', 'pending'],
  partially_invoiced: ['sent', '◐ part-invoiced'],
  fully_invoiced: ['paid', '✓ invoiced'],
}

declare module '../../core/namespace' {
  interface Namespace {
    initTeamWorkOrders?: typeof initTeamWorkOrders
  }
}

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
  const listed = (states: string[]) =>
    supa
      .from('work_orders')
      .select(COLUMNS)
      .eq('employer', business)
      .in('status', states)
      .order('created_at', { ascending: false })
      .order('id')
  const [unbilled, billed, settings, rates] = await Promise.all([
    // However much has been logged since: who forgets them works for nothing.
    pageAll((from, to) => listed(UNBILLED).range(from, to)),
    listed(['fully_invoiced']).limit(RECENT),
    supa.from('client_settings').select('default_labor_markup').eq('client_id', business).maybeSingle(),
    people.all(business, ['bill_rate', 'pay_rate', 'active']).catch(() => []),
  ])
  if (billed.error) throw new Error(billed.error.message)
  // Without the markup the prices that it suggests would be too low.
  if (settings.error) throw new Error(settings.error.message)
  const all = [...unbilled, ...billed.data]
  const markup = Number(settings.data?.default_labor_markup) || 1
  return {
    orders: all,
    ...(await namesAround(all)),
    labour: labourRate(
      rates.filter(({ active }) => active !== false),
      markup,
    ),
    markup,
  }
}

function drawQueue(data: Queue): void {
  const { orders } = data
  setBadge('badge-team-workorders', orders.filter(({ status }) => status === 'pending_review').length)
  $('wo-q-sort')!.textContent = newestFirst ? '↕ Newest first' : '↕ Oldest first'
  const none = html`<tr data-nohit><td colspan="8">No field work orders yet.</td></tr>`
  draw($('wo-q-list'), orders.length ? html`${inOrder(orders, newestFirst).map((order) => row(order, data))}` : none)
}

function row(order: Order, { jobs, people }: Queue): Markup {
  const { id, title, customer_name, status, line_items, created_at, decided_by_name, decided_at } = order
  const stale = isStale(order)
  const [pill, text] = STATES[status] ?? ['', status]
  const open = line_items.filter(({ billed }) => !billed).length
  return html`<tr data-id="${id}">
    <td class="date">${fmtDate(created_at)}<small class="${stale && 'stale'}">${daysOld(order)}d ago${stale && ' ⚠ stale'}</small></td>
    <td class="ac-off">${people.get(order.created_by ?? '') ?? 'Field'}</td>
    <td>${jobs.get(order.job_id ?? '') ?? '—'}</td>
    <td class="ac-title"><b>${title || 'Work order'}</b>${decided_by_name && html`<small>by ${decided_by_name}${decided_at && ` · ${fmtDate(decided_at)}`}</small>`}</td>
    <td class="ac-off">${customer_name || '—'}</td>
    <td class="date ac-off">${open} open</td>
    <td><span class="pill ${pill}">${text}</span></td>
    <td><div class="acts"><button type="button" class="mini" data-do="open" aria-label="${status === 'fully_invoiced' ? 'View' : 'Review'} ${title || 'work order'}">${status === 'fully_invoiced' ? 'View' : 'Review →'}</button></div></td></tr>`
}

publish({ initTeamWorkOrders })

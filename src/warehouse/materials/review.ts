import { logAdmin } from '../../business/audit'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fmtDate, money } from '../../core/format'
import { draw, html, type Markup, theirs } from '../../core/html'
import { hasGoodNumbers } from '../../core/number-fields'
import { $, say } from '../../core/page'
import { run } from '../../shell/areas'
import { decider } from '../decider'
import { type ItemRows, itemRows } from './item-rows'
import { calledOf, type Listed, type Order, type Outcome, type Queue, readOrder, tellOrdered } from './order'
import { lastPaid, type Price, suggestCost } from './prices'
import { type OrderItem, totalOf } from './request'

const CHANGED =
  'somebody else changed this order meanwhile, or you may only look here. Go back to the list and open it again.'

/** So many of the latest orders say what materials cost. */
const PRICED = 200

/** The order that somebody asked for last. One whose answer comes later is not shown over it. */
let wanted = ''
let order: Order
let queue: Queue
let prices = new Map<string, Price>()
let rows: ItemRows

const vendorField = () => $<HTMLInputElement>('mo-q-vendor')!
const vendorNow = () => vendorField().value.trim() || order.vendor
const fail = (text: string) => say('mo-q-msg2', text, 'err')
const jobName = () => queue.jobs.get(order.job_id ?? '')
const raisedBy = () => queue.people.get(order.created_by ?? '')

/** What the buttons of an open order do. After those that answer true the list is read again: they or somebody else changed it. */
export const answers = {
  back: closeMO,
  add: () => rows.add().querySelector('input')!.focus(),
  use(_id: string, _data: Queue, button: HTMLElement) {
    button.closest('tr')!.querySelector<HTMLInputElement>('[name=cost]')!.value = button.dataset.cost!
    vendorField().value ||= button.dataset.vendor!
    rows.settle()
  },
  record: () => run('_printMaterialDoc', order, order.employer, jobName(), raisedBy()),
  save,
  decline,
  order: approve,
}

export function wireReview(): void {
  rows = itemRows($('mo-q-items')!, {
    usual: 'direct',
    hasJob: () => Boolean(order.job_id),
    total: $('mo-q-total')!,
    hint,
  })
}

/** The prices of the latest orders. They help, and nobody waits for them. */
async function readPrices(business: string): Promise<Map<string, Price>> {
  const { data } = await supa
    .from('purchase_orders')
    .select('vendor, items, created_at, decided_at')
    .eq('employer', business)
    .in('status', ['ordered', 'received'])
    .order('created_at', { ascending: false })
    .limit(PRICED)
  return lastPaid(data ?? [])
}

/** Shows one order in place of the list: to price and order it, or to look it up. */
export async function openMO(id: string, data: Queue): Promise<void> {
  wanted = id
  const read = await readOrder(id)
  const paid = await readPrices(read.employer)
  if (wanted !== id) return
  prices = paid
  order = read
  queue = data
  const { status, expense_id, vendor, items } = order
  $('mo-q-main')!.hidden = true
  $('mo-q-panel')!.hidden = false
  draw($('mo-q-title'), html`Material order — ${theirs(jobName()) || 'project'}`)
  draw($('mo-q-meta'), meta())
  vendorField().value = vendor ?? ''
  $('mo-q-order')!.hidden = Boolean(expense_id) || status !== 'pending_office'
  say('mo-q-msg2')
  rows.fill(items)
  keepPlaces(rows.rows().slice(0, items.length))
  $('mo-q-title')!.focus({ preventScroll: true })
  $('mo-q-panel')!.scrollIntoView({ block: 'start' })
}

function closeMO(): void {
  $('mo-q-panel')!.hidden = true
  $('mo-q-main')!.hidden = false
}

function meta(): Markup {
  const { created_at, decided_by_name, decided_at, receipt_path, received_at } = order
  const slip = /^data:image\//i.test(receipt_path ?? '') && receipt_path
  return html`raised by ${raisedBy() ?? 'field'} · ${fmtDate(created_at)}
    ${decided_by_name && html`<br>last actioned by ${decided_by_name}${decided_at && ` · ${fmtDate(decided_at)}`}`}
    ${
      slip &&
      html`<figure class="slip"><img src="${slip}" alt="Delivery slip">
      <figcaption>Delivery slip received${received_at && ` · ${fmtDate(received_at)}`} — proof for this material order</figcaption></figure>`
    }`
}

function hint({ name }: OrderItem): Markup | '' {
  const price = suggestCost(prices, name)
  if (!price) return ''
  const { cost, vendor, date } = price
  const source = `Last paid ${money(cost)}${vendor && ` — ${vendor}`} on ${fmtDate(date)}`
  return html`<small title="${source}"><span class="pic">💡 </span>last <b>${money(cost)}</b>${vendor && ` · ${vendor}`}
    <button type="button" class="btn-pay" data-do="use" data-cost="${cost}" data-vendor="${vendor}" aria-label="Use ${money(cost)}">use</button></small>`
}

/** Writes the order, unless somebody else has changed it since it was opened. Says what went wrong. */
async function store(columns: object): Promise<string | undefined> {
  const { data, error } = await supa
    .from('purchase_orders')
    .update(columns)
    .eq('id', order.id)
    .eq('version', order.version)
    .select('version')
  if (error) return explain(error.message)
  if (!data.length) return CHANGED
  Object.assign(order, columns, data[0])
}

async function save(): Promise<boolean> {
  if (!hasGoodNumbers($('mo-q-items')!)) return false
  const sent = rows.named()
  const items = rows.read().map((item, at) => ({ ...item, was: Number(sent[at]!.dataset.was) || null }))
  const fault = await store({ items, amount: totalOf(items), vendor: vendorNow() })
  if (fault) {
    fail(`Couldn't save: ${fault}`)
    return true
  }
  keepPlaces(sent)
  say('mo-q-msg2', `Saved ✓${await postedElse()}`, 'ok')
  return true
}

/** At which place of the stored order each row stands: what is in of a line stays so, whatever it is called from now on. */
function keepPlaces(stored: HTMLElement[]): void {
  for (const [at, row] of stored.entries()) row.dataset.was = String(at + 1)
}

/** Says so where the books have another cost of an order than it has now: they keep what was posted. */
async function postedElse(): Promise<string> {
  const { expense_id, amount } = order
  if (!expense_id) return ''
  const { data } = await supa.from('expenses').select('amount').eq('id', expense_id).maybeSingle()
  if (!data || Number(data.amount) === Number(amount)) return ''
  return ` — under Expenses it still stands with ${money(data.amount)}. Correct it there.`
}

async function decline(): Promise<boolean> {
  if (!(await confirmReject(order, queue))) return false
  const decided = { decided_by_name: await decider(), decided_at: new Date().toISOString() }
  const fault = await store({ status: 'rejected', ...decided })
  if (fault) fail(`Couldn't reject it: ${fault}`)
  else closeMO()
  return true
}

export async function confirmReject(request: Listed, { jobs }: Queue): Promise<boolean> {
  const title = 'Reject this material request?'
  const note = `${calledOf(request, jobs)}\nThe field crew will see it was declined.`
  return Boolean(await openDialog({ title, note, okText: 'Continue', danger: true }))
}

async function approve(): Promise<boolean> {
  if (!hasGoodNumbers($('mo-q-items')!)) return false
  const items = rows.read()
  if (!items.length) {
    fail('Add at least one line.')
    return false
  }
  say('mo-q-msg2', 'Ordering…')
  const { id, version } = order
  const { data, error } = await supa.rpc('order_purchase', {
    p_po: id,
    p_items: items,
    p_vendor: vendorNow() ?? undefined,
    p_version: version,
  })
  if (error) {
    if (error.message === 'Already ordered.') say('mo-q-msg2', error.message)
    else fail(`Couldn't order: ${explain(error.message)}`)
    return true
  }
  const outcome = data as Outcome
  void logAdmin('order_materials', 'material_order', id, () => `${outcome.vendor} ${money(outcome.amount)}`)
  const posted = `📦 Ordered by ${await decider()} — ${money(outcome.amount)} posted to expenses ✓ — job cost counts when lines are confirmed or stock is issued`
  closeMO()
  tellOrdered(outcome, posted)
  return true
}

import { logAdmin } from '../../business/audit'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fmtDate, money } from '../../core/format'
import { draw, html, type Markup, theirs } from '../../core/html'
import { hasGoodNumbers } from '../../core/number-fields'
import { $, say } from '../../core/page'
import { toast } from '../../core/toast'
import { run } from '../../shell/areas'
import { decider } from '../decider'
import { type ItemRows, itemRows } from './item-rows'
import { calledOf, type Listed, type Order, type Outcome, type Queue, readOrder, tellOrdered } from './order'
import { lastPaid, type Price, suggestCost } from './prices'
import { noteIn, type OrderItem, totalOf } from './request'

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
/** Whoever has gone on to another order, or back to the list, reads there what became of this one. */
const isOpen = ({ id }: Order) => wanted === id
const tell = (about: Order, text: string, tone?: 'ok' | 'err') =>
  isOpen(about) ? say('mo-q-msg2', text, tone) : toast(text)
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
  wanted = ''
  $('mo-q-panel')!.hidden = true
  $('mo-q-main')!.hidden = false
}

function meta(): Markup {
  const { created_at, decided_by_name, decided_at, receipt_path, received_at } = order
  const note = noteIn(order)
  const slip = /^data:image\//i.test(receipt_path ?? '') && receipt_path
  return html`raised by ${raisedBy() ?? 'field'} · ${fmtDate(created_at)}
    ${note && html`<br><i data-ic=edit></i> ${theirs(note)}`}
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

/** Writes an order, unless somebody else has changed it since it was opened. Says what went wrong. */
async function store(about: Order, columns: object): Promise<string | undefined> {
  const { data, error } = await supa
    .from('purchase_orders')
    .update(columns)
    .eq('id', about.id)
    .eq('version', about.version)
    .select('version')
  if (error) return explain(error.message)
  if (!data.length) return CHANGED
  Object.assign(about, columns, data[0])
}

async function save(): Promise<boolean> {
  if (!hasGoodNumbers($('mo-q-items')!)) return false
  const about = order
  const sent = rows.named()
  const items = rows.read().map((item, at) => ({ ...item, was: Number(sent[at]!.dataset.was) || null }))
  const fault = await store(about, { items, amount: totalOf(items), vendor: vendorNow() })
  if (fault) {
    tell(about, `Couldn't save: ${fault}`, 'err')
    return true
  }
  keepPlaces(sent)
  tell(about, `Saved ✓${await postedElse(about, about.amount)}`, 'ok')
  return true
}

/** At which place of the stored order each row stands: what is in of a line stays so, whatever it is called from now on. */
function keepPlaces(stored: HTMLElement[]): void {
  for (const [at, row] of stored.entries()) row.dataset.was = String(at + 1)
}

/** Says so where the books have another cost of an order than is `due`: they keep what was posted. */
async function postedElse({ expense_id }: Order, due: number | null): Promise<string> {
  if (!expense_id) return ''
  const { data } = await supa.from('expenses').select('amount').eq('id', expense_id).maybeSingle()
  if (!data || Number(data.amount) === Number(due)) return ''
  return ` — under Expenses it still stands with ${money(data.amount)}. Correct it there.`
}

async function decline(): Promise<boolean> {
  const about = order
  if (!(await confirmReject(about, queue))) return false
  const decided = { decided_by_name: await decider(), decided_at: new Date().toISOString() }
  const fault = await store(about, { status: 'rejected', ...decided })
  if (fault) {
    tell(about, `Couldn't reject it: ${fault}`, 'err')
    return true
  }
  if (isOpen(about)) closeMO()
  const left = await postedElse(about, 0)
  if (left) say('mo-q-msg', `Rejected${left}`, 'warn')
  return true
}

export async function confirmReject(request: Listed, { jobs }: Queue): Promise<boolean> {
  const title = 'Reject this material request?'
  const note = `${calledOf(request, jobs)}\nThe field crew will see it was declined.`
  return Boolean(await openDialog({ title, note, okText: 'Continue', danger: true }))
}

async function approve(): Promise<boolean> {
  if (!hasGoodNumbers($('mo-q-items')!)) return false
  const about = order
  const items = rows.read()
  if (!items.length) {
    tell(about, 'Add at least one line.', 'err')
    return false
  }
  say('mo-q-msg2', 'Ordering…')
  const { id, version } = about
  const { data, error } = await supa.rpc('order_purchase', {
    p_po: id,
    p_items: items,
    p_vendor: vendorNow() ?? undefined,
    p_version: version,
  })
  if (error) {
    if (error.message === 'Already ordered.') tell(about, error.message)
    else tell(about, `Couldn't order: ${explain(error.message)}`, 'err')
    return true
  }
  const outcome = data as Outcome
  void logAdmin('order_materials', 'material_order', id, () => `${outcome.vendor} ${money(outcome.amount)}`)
  const posted = `📦 Ordered by ${await decider()} — ${money(outcome.amount)} posted to expenses ✓ — job cost counts when lines are confirmed or stock is issued`
  if (isOpen(about)) closeMO()
  tellOrdered(outcome, posted)
  return true
}

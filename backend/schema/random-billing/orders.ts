/*
 * Plays the part of people who make work orders from estimates, log work on site, clock hours and
 * bill all of it. A step picks from the scene by the numbers of `choose` and answers undefined
 * where there is nothing to do. Plain writes go through `change`, whose callback adds to the scene
 * only once the database has taken the row, so both stay in step. The two billing steps go through
 * `press` instead, which holds the new invoice to what the books expect. They live on what the
 * other steps left in `orders` and `shifts`.
 */
import { convert } from '../../../src/warehouse/work-orders/billing'
import type { Line } from '../../../src/warehouse/work-orders/line'
import { day } from '../../seed/world'
import type { Order, Scene } from './scene'
import { change, dollars, Fault, pick, press, priceBy, type Step, uuid } from './step'

/** What an hour is charged at. */
const HOUR = 80
/** Nobody works two shifts at once. */
let daysWorked = 0

/**
 * The id has seven characters after its prefix, while the ids that `quotedAt` looks for have at
 * least nine, so a line made here is never taken for one of an estimate.
 */
const line = (
  description: string,
  qty: number | null,
  unit: string | null = null,
  rate: number | null = null,
): Line => ({
  id: `li_${uuid().slice(0, 7)}`,
  description,
  qty,
  unit,
  kind: 'material',
  rate,
  billed: false,
  invoice_id: null,
})
const SIGNED = { client_signature: 'data:image/png;base64,AAAA', client_signed_at: new Date().toISOString() }
const nameOf = ({ customers }: Scene, customer: string) => customers.find(({ id }) => id === customer)!.name

/**
 * Sorted and without duplicates, so that two lists can be compared as text: ['order', null, null]
 * becomes "order and ticked", and an empty list "none".
 */
const wordsOf = (held: (string | null)[]) =>
  [...new Set(held)]
    .map((one) => one ?? 'ticked')
    .sort()
    .join(' and ') || 'none'

/** Which line of its estimate a line of an order is: that of its name, or what the estimate has renamed at its place. */
function quotedAt({ id, offer, option, names = [] }: Order, line: Line): number | undefined {
  // Such ids end in the place counted from one: in an order whose id starts with 1a2b3c4d,
  // li_1a2b3c4d2 is place 1. Other ids, and orders without names, give -1.
  const place = names.findIndex((_name, at) => line.id === `li_${id.slice(0, 8)}${at + 1}`)
  if (!offer || place < 0) return
  const agreed = offer.chosen ?? offer.working
  const now = offer.options[agreed]!.line_items.map(({ item }) => item)
  // A name that is still there wins over the place, so a line that has only moved is found where
  // it is now.
  if (now.includes(names[place]!)) return now.indexOf(names[place]!)
  // A vanished name counts as renamed only in the same option, with no fewer lines and with the
  // remaining names where they were. From [A, B] to [A, C], B is now C at place 1. With [C, A] the
  // A has moved, so nothing can be said of B.
  const isWhole = agreed === option && now.length >= names.length
  return isWhole && names.every((name, at) => !now.includes(name) || now[at] === name) ? place : undefined
}

/**
 * The keys are looked up as text: `finish` in play.ts names some of them, and recorded moves may,
 * too. Their order counts as well, since `movesFrom` draws a step by its place among all keys.
 */
export const ORDERS = {
  async 'work order'(scene, choose) {
    const offer = pick(scene.offers, choose, ({ isDeleted }) => !isDeleted)
    if (!offer) return
    const p_option = offer.chosen ?? offer.working
    const asked = { p_estimate: offer.id, p_option, p_order: uuid(), p_job: null }
    // Kept as they are called now, because the estimate may be changed later and `quotedAt` needs
    // the old names to compare with.
    const names = offer.options[p_option]!.line_items.map(({ item }) => item)
    const write = scene.business.office.rpc('estimate_to_work_order', asked)
    return change(`work order from estimate ${scene.offers.indexOf(offer) + 1}`, write, () =>
      scene.orders.push({ id: asked.p_order, customer: offer.customer, offer, option: p_option, names }),
    )
  },
  /** The crew logs what it did, signed by the customer or not. */
  async 'order from the field'(scene, choose) {
    const job = pick(scene.jobs, choose)
    if (!job) return
    // Either 0 or 1. Spreading 0 into the row adds no fields, so an unsigned order has no
    // signature columns at all.
    const isSigned = choose(2)
    const order: Order = { id: uuid(), customer: job.customer }
    const row = {
      id: order.id,
      employer: scene.business.owner,
      job_id: job.id,
      customer_name: nameOf(scene, job.customer),
      title: 'On site',
      line_items: [line('Valve', null), line('Pipe', 3)] as any,
      status: 'pending_review',
      ...(isSigned && SIGNED),
    }
    const what = `order from the field on ${job.name}${isSigned ? ', signed' : ''}`
    return change(what, scene.business.office.from('work_orders').insert(row), () => scene.orders.push(order))
  },
  /** Somebody takes the hours over that they have clocked on a job. */
  async 'order for hours'(scene, choose) {
    const { owner, crew } = scene.business
    const job = pick(scene.jobs, choose, (one) => scene.shifts.some((shift) => shift.job === one))
    if (!job) return
    const { data } = await crew.rpc('own_hours', { p_job: job.id }).throwOnError()
    // The database says which hours are still open. How long they are is taken from the scene
    // below, and not from this answer.
    const open = (data as any[]).filter(({ is_open }) => is_open).map(({ id }) => id)
    const own = scene.shifts.filter(({ id }) => open.includes(id))
    if (!own.length) return
    const hours = own.reduce((sum, one) => sum + one.hours, 0)
    const order: Order = { id: uuid(), customer: job.customer }
    const row = {
      id: order.id,
      employer: owner,
      job_id: job.id,
      customer_name: nameOf(scene, job.customer),
      line_items: [{ ...line('On-site labor', hours, 'hr'), shifts: open }] as any,
      status: 'pending_review',
    }
    // Shifts are marked once the order is in, since 'bill hours' then expects them to be listed as
    // held by an order.
    return change(`order for ${hours} clocked hours on ${job.name}`, crew.from('work_orders').insert(row), () => {
      for (const shift of own) shift.isOrdered = true
      scene.orders.push(order)
    })
  },
  async 'bill order'(scene, choose) {
    const { office, owner } = scene.business
    const order = pick(scene.orders, choose)
    if (!order) return
    const { offer, customer } = order
    // Read afresh, because earlier steps may have billed lines or changed them. The version that
    // comes with the lines is sent back with them.
    const { data: held } = await office.from('work_orders').select('*').eq('id', order.id).single().throwOnError()
    const { title, job_id, lines_version } = held
    const lines = held.line_items as unknown as Line[]
    const before = lines.filter(({ billed }) => billed)
    const factor = [1, 1.2, 0.5][choose(3)]!
    // `priceBy` is asked only for lines without a rate, so how many choices are used up depends on
    // the order. Rates are rounded to cents: 333.33 raised by a fifth is 399.996 and becomes 400.
    const rated = lines.map((one) => {
      const from = quotedAt(order, one)
      // A line that comes from no estimate looks at place -1, which holds nothing, so `due` stays
      // undefined and the check below lets it pass.
      const due = offer?.options[offer.chosen ?? offer.working]?.line_items[from ?? -1]?.rate
      if (!one.billed && due !== undefined && one.rate === null) {
        throw new Fault('the work order lacks the rates of its estimate')
      }
      return { ...one, from, rate: Math.round((one.rate ?? priceBy(choose)) * factor * 100) / 100 }
    })
    const open = rated.filter(({ billed }) => !billed)
    if (choose(3) === 2) open.push({ ...line('More', 1, null, 200), from: undefined, rate: 200 })
    const ticked = choose(3) === 2 ? open.slice(0, 1) : open
    // `from` is only for the books and must not get into the lines that are sent.
    const bare = (some: typeof open) => some.map(({ from, ...one }) => one)
    const made = convert(before, bare(ticked), bare(open.filter((one) => !ticked.includes(one))))
    // A string in place of a result ends the step before anything is sent.
    if (typeof made === 'string') return
    const asked = {
      p_wo_id: order.id,
      p_owner: owner,
      p_customer: nameOf(scene, customer),
      p_customer_id: customer,
      p_subject: title,
      p_job_id: job_id,
      p_inv_items: made.items as any,
      p_subtotal: made.subtotal,
      p_wo_lines: made.lines as any,
      p_status: made.status,
      p_decided_by: 'Maren',
      p_version: lines_version,
      p_invoice: uuid(),
    }
    // `made.items` is read by the place of the ticked line, so both must have the same order.
    // Hours behind a line are named as well, unless the books have a row for them already.
    const worths = ticked.map(({ id, from, shifts = [] }, at) => {
      const hours = shifts.filter((shift) => !scene.books.rowsOf(shift).length)
      return { ids: [order.id + id, ...hours], worth: made.items[at]!.amount, from }
    })
    const what = `work order: ${made.items.map(({ amount }) => dollars(amount)).join(' and ')}`
    const write = office.rpc('convert_workorder_to_invoice', asked)
    return press(scene, what, asked.p_invoice, write, scene.books.forOrder(customer, worths, offer))
  },

  async hours({ jobs, shifts, business }, choose) {
    const job = pick(jobs, choose)
    if (!job) return
    const [id, hours] = [uuid(), 1 + choose(4)]
    // The counter outlives a single play, because plays share one business. The first shift is
    // asked for with -2, the next with -3, and so on, even if an insert was refused. From 08:00 at
    // most four hours follow, so a shift stays within its day.
    const from = Date.parse(`${day(-2 - daysWorked++)}T08:00Z`)
    const row = {
      id,
      employer: business.owner,
      worker: business.worker,
      job_id: job.id,
      clock_in: new Date(from).toISOString(),
      clock_out: new Date(from + hours * 3_600_000).toISOString(),
      approved: choose(2) === 0,
    }
    return change(`${hours} hours on ${job.name}`, business.office.from('time_entries').insert(row), () =>
      shifts.push({ id, job, hours }),
    )
  },
  /** Those that the page ticks, or all, of one customer. */
  async 'bill hours'(scene, choose) {
    const { business, jobs, shifts, books, customers } = scene
    const { owner, office } = business
    const { data } = await office.rpc('unbilled_time', { p_employer: owner }).throwOnError()
    // The answer covers the whole business, which may hold jobs of earlier plays.
    const listed = (data as any[]).filter((row) => jobs.some(({ id }) => id === row.job_id))
    for (const job of jobs) {
      const held = books.hoursOf(job)
      const open = shifts.filter((one) => one.job === job && held !== 'settled' && !books.rowsOf(one.id).length)
      // With one shift on an order and another that the books hold for nothing, "order and ticked"
      // is due. The list of the database has to come to the same words.
      const due = wordsOf(open.map(({ isOrdered }) => (isOrdered ? 'order' : held)))
      const shown = wordsOf(listed.filter((row) => row.job_id === job.id).map((row) => row.held))
      if (shown !== due) throw new Fault(`the hours on ${job.name} are listed as ${shown}, and not as ${due}`)
    }
    const customer = customers[choose(2)]!
    const isTicked = choose(3) === 2 ? () => true : (row: any) => !row.held
    const own = jobs.filter((job) => job.customer === customer.id)
    const p_time = listed.filter((row) => own.some(({ id }) => id === row.job_id) && isTicked(row))
    if (!p_time.length) return
    const line_items = p_time.map(({ hours }) => ({ desc: 'Labor', qty: hours, rate: HOUR, amount: hours * HOUR }))
    const p_invoice = { id: uuid(), owner, customer_name: customer.name, customer_id: customer.id, line_items }
    const worked = shifts.filter(({ id, job, isOrdered }) => {
      // A listed row stands for the hours of a job that are held alike, so a shift is billed if a
      // row of its job and kind is. Three hours then come to 240.
      const rows = p_time.filter((row) => row.job_id === job.id && (row.held === 'order') === !!isOrdered)
      return rows.length && !books.rowsOf(id).length
    })
    const items = worked.map(({ id, hours }) => ({ id, price: hours * HOUR }))
    const write = office.rpc('bill_work', { p_invoice, p_time, p_expenses: [] })
    return press(scene, 'hours', p_invoice.id, write, books.onTop(customer.id, items))
  },
} satisfies Record<string, Step>

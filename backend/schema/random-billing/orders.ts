import { convert } from '../../../src/warehouse/work-orders/billing'
import { day } from '../../seed/world'
import { askedFor, type Customer, cents, isRepeated, type Job, type Offer, priceOf } from './customer'
import { openOffers } from './estimates'
import { bill, change, dollars, pick, priceAt, type Step, uuid } from './step'

/** What an hour is charged at. */
const HOUR = 80
/** Nobody works two shifts at once. */
let daysWorked = 0

/** Before its customer has answered, work may cost more than the estimate for it, and stays billed. */
const isWithin = (customer: Customer, offer: Offer, price: number) =>
  askedFor(customer, offer) + 1.2 * price < priceOf(offer)

const line = (description: string, qty: number | null, unit: string | null = null) => ({
  id: `li_${description}`,
  description,
  qty,
  unit,
  kind: 'material',
  rate: null,
  billed: false,
  invoice_id: null,
})

const beforeEndOf = ({ clock_out }: { clock_out: string | null }) =>
  new Date(Date.parse(clock_out!) - 60_000).toISOString()
const SIGNED = { client_signature: 'data:image/png;base64,AAAA', client_signed_at: new Date().toISOString() }

const worthOf = ({ Valve = 0, Pipe = 0 }: Record<string, number>) => cents(Valve + 3 * Pipe)

/** The crew logs what it did. What the customer signs for on site comes on top, other work of a project is a part of its contract. */
function log(
  { orders, business, name }: Customer,
  n: number,
  job: Job | undefined,
  isSigned: boolean,
): Promise<string> {
  const [id, rates] = [uuid(), { Valve: priceAt(n), Pipe: 12.5 }]
  const price = worthOf(rates)
  const row = {
    id,
    employer: business.owner,
    job_id: job?.id,
    customer_name: name,
    title: 'On site',
    line_items: [line('Valve', null), line('Pipe', 3)],
    status: 'pending_review',
    client_name: name,
    ...(isSigned && SIGNED),
  }
  const what = `order${isSigned ? ' from the field' : ''}${job ? ` on ${job.name}` : ''} worth ${dollars(price)}`
  const part = isSigned ? { price } : { price: 0, offer: job?.offer, isPart: true }
  return change(what, business.office.from('work_orders').insert(row), () => orders.push({ id, rates, ...part }))
}

export const ORDERS = {
  async 'work order'(customer, n) {
    const offer = pick(await openOffers(customer), n, (one) => !isRepeated(customer, one))
    if (!offer) return
    const asked = { p_estimate: offer.id, p_option: offer.chosen, p_order: uuid(), p_job: null }
    return change('estimate → work order', customer.business.office.rpc('estimate_to_work_order', asked), () =>
      customer.orders.push({ id: asked.p_order, offer, price: 0, rates: {} }),
    )
  },
  'order from the field': async (customer, n) => log(customer, n, pick(customer.jobs, n), true),
  async 'order on a contract'(customer, n) {
    const job = pick(customer.jobs, n, ({ kind, price, offer }) => kind === 'project' && (price || offer))
    if (!job) return
    job.isAhead = !job.offer
    return log(customer, n, job, false)
  },
  /** The crew asks for the hours that it clocked, or types those of a day that isn't over. */
  async 'order for hours'({ orders, shifts, business, name }, n) {
    const { data } = await business.office
      .from('time_entries')
      .select('id, clock_out')
      .eq('billed', false)
      .in(
        'id',
        shifts.map(({ id }) => id),
      )
    const job = pick(shifts, n, (shift) => !shift.isOrdered && data!.some(({ id }) => id === shift.id))?.job
    if (!job) return
    const own = shifts.filter((shift) => shift.job === job)
    if (own.some((shift) => shift.isOrdered || !data!.some(({ id }) => id === shift.id))) return
    const [id, price] = [uuid(), own.reduce((sum, shift) => sum + shift.price, 0)]
    const row = {
      id,
      employer: business.owner,
      job_id: job.id,
      created_by: business.worker,
      customer_name: name,
      line_items: [line('On-site labor', price / HOUR, 'hr')],
      status: 'pending_review',
      client_name: name,
      ...SIGNED,
      ...(n % 2 && own.length === 1 && { created_at: beforeEndOf(data!.find(({ id }) => id === own[0]!.id)!) }),
    }
    return change(
      `order for ${price / HOUR} clocked hours on ${job.name}`,
      business.office.from('work_orders').insert(row),
      () => {
        for (const shift of own) shift.isOrdered = true
        orders.push({ id, price, rates: { 'On-site labor': HOUR } })
      },
    )
  },
  async 'bill order'(customer, n) {
    const { business, id: p_customer_id, name: p_customer } = customer
    const order = pick(
      customer.orders,
      n,
      ({ isPart, offer, rates }) => !isPart || !offer || offer.isSigned || isWithin(customer, offer, worthOf(rates)),
    )
    if (!order) return
    const { data: held } = await business.office.from('work_orders').select('*').eq('id', order.id).single()
    const { line_items, title, job_id, lines_version } = held!
    const quoted = order.offer ? order.offer.options[order.offer.chosen]!.line_items : []
    const rates = { ...order.rates, ...Object.fromEntries(quoted.map(({ item, rate }) => [item, rate])) }
    const [before, open] = [true, false].map((is) => (line_items as any[]).filter(({ billed }) => billed === is))
    const priced = open!.map((line) => ({ ...line, rate: line.rate ?? rates[line.description] }))
    const ticked = n % 3 === 2 ? 1 : priced.length
    const made = convert(before!, priced.slice(0, ticked), priced.slice(ticked))
    if (typeof made === 'string') return
    const asked = {
      p_wo_id: order.id,
      p_owner: business.owner,
      p_customer,
      p_customer_id,
      p_subject: title,
      p_job_id: job_id,
      p_inv_items: made.items,
      p_subtotal: made.subtotal,
      p_wo_lines: made.lines as any,
      p_status: made.status,
      p_decided_by: 'Maren',
      p_version: lines_version,
      p_invoice: uuid(),
    }
    const write = business.office.rpc('convert_workorder_to_invoice', asked)
    return bill(
      customer,
      `${ticked} of ${line_items.length} lines of the work order`,
      asked.p_invoice,
      write,
      order.offer,
    )
  },

  async hours({ jobs, shifts, business }, n) {
    // The crew's next order asks for them.
    const job = pick(jobs, n, (one) => !shifts.some((shift) => shift.job === one && shift.isOrdered))
    if (!job) return
    const [id, hours, isApproved] = [uuid(), 1 + (n % 4), n % 3 > 0]
    const from = Date.parse(`${day(-2 - daysWorked++)}T08:00Z`)
    const row = {
      id,
      employer: business.owner,
      worker: business.worker,
      job_id: job.id,
      clock_in: new Date(from).toISOString(),
      clock_out: new Date(from + hours * 3_600_000).toISOString(),
      approved: isApproved,
    }
    const what = `${hours} hours on ${job.name}${isApproved ? '' : ', not approved'}`
    return change(what, business.office.from('time_entries').insert(row), () =>
      shifts.push({ id, job, price: hours * HOUR, isApproved, isOrdered: false }),
    )
  },
  async 'approve hours'({ shifts, business }) {
    const open = shifts.filter(({ isApproved }) => !isApproved)
    if (!open.length) return
    const write = business.office.rpc('approve_time_entries', { p_ids: open.map(({ id }) => id) })
    return change('hours approved', write, () => open.map((shift) => Object.assign(shift, { isApproved: true })))
  },
  /** Those that the page ticks. */
  async 'bill hours'(customer) {
    const { business, id: customer_id, name: customer_name, jobs } = customer
    const { owner, office, rates, usual } = business
    const { data } = await office.rpc('unbilled_time', { p_employer: owner }).throwOnError()
    const open = (data as any[]).filter(({ job_id, held }) => !held && jobs.some(({ id }) => id === job_id))
    const ofJob = (job: Job) => open.filter(({ job_id }) => job_id === job.id)
    const worth = (job: Job) => ofJob(job).reduce((sum, { hours }) => sum + hours * HOUR, 0)
    const isUnanswered = ({ offer }: Job) => offer && !offer.isSigned
    const early = jobs.find((job) => isUnanswered(job) && worth(job) && isWithin(customer, job.offer!, worth(job)))
    const p_time = early ? ofJob(early) : jobs.filter((job) => !isUnanswered(job)).flatMap(ofJob)
    if (!p_time.length) return
    const taxes = { gst: true, pst: usual.length > 1 }
    const line_items = p_time.map(({ hours }) => ({
      desc: 'Labor',
      qty: hours,
      rate: HOUR,
      ...taxes,
      amount: hours * HOUR,
    }))
    const sums = { line_items, gst_pct: rates.gst, tax_2_pct: taxes.pst ? rates.pst : 0 }
    const p_invoice = { id: uuid(), owner, customer_name, customer_id, ...sums }
    return bill(
      customer,
      'hours',
      p_invoice.id,
      office.rpc('bill_work', { p_invoice, p_time, p_expenses: [] }),
      early?.offer,
    )
  },
} satisfies Record<string, Step>

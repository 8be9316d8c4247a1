import type { optionOf } from '../../../src/sales/estimates/builder/row'
import type { Client, TestBackend } from '../../../tests/backend'

/** A business, and the taxes of its province in percent. */
export interface Business {
  backend: TestBackend
  /** Its owner. */
  office: Client
  /** Somebody with a link. */
  visitor: Client
  owner: string
  worker: string
  province: string
  rates: { gst: number; pst: number }
  /** Those that a price goes up by where no estimate says which. */
  usual: number[]
}

export type Option = ReturnType<typeof optionOf>

export interface Offer {
  id: string
  token: string
  options: Option[]
  chosen: number
  isSigned: boolean
  isDeleted: boolean
}

export interface Job {
  id: string
  name: string
  kind: 'visit' | 'project'
  isDone: boolean
  progress: number
  /** What it carries out. */
  offer?: Offer
  /** Without taxes. None where its hours are billed. */
  price: number | null
  /** It had its price before an estimate named it: the greater one holds. */
  isPriced?: boolean
  /** Somebody may ask for parts of its contract before they are drawn. */
  isAhead?: boolean
}

export interface Plan {
  id: string
  name: string
  offer?: Offer
  /** Of one visit, without taxes. */
  price: number
  /** Those that are done. */
  days: string[]
}

interface Order {
  id: string
  offer?: Offer
  /** Of a contract. */
  isPart?: boolean
  /** Without taxes, of what the crew did on top. */
  price: number
  /** What the office charges for each line. */
  rates: Record<string, number>
}

interface Invoice {
  id: string
  amount: number
  received: number
  /** How many taxes it charges. */
  taxes: number
  /** Not while it is void. */
  stands: boolean
  offer?: Offer
  /** Somebody wrote it by hand. */
  typedFor?: Job
}

/** All that a business does for one customer, as a careful person would note it, and what its invoices ask for. */
export interface Customer {
  business: Business
  id: string
  name: string
  offers: Offer[]
  jobs: Job[]
  plans: Plan[]
  extras: { id: string; job: Job; price: number; isAgreed: boolean }[]
  orders: Order[]
  shifts: { id: string; job: Job; price: number; isApproved: boolean; isOrdered: boolean }[]
  charges: { id: string; price: number; kind: 'material' | 'callback' }[]
  invoices: Invoice[]
  payments: { id: string; invoice: string; amount: number; returned: number; checkout?: string }[]
}

export const cents = (amount: number) => Math.round(Number((amount * 100).toFixed(4))) / 100
const sum = (amounts: number[]) => amounts.reduce((total, amount) => total + amount, 0)

export const priceOf = ({ options, chosen }: Offer) => options[chosen]!.amount
export const netOf = ({ options, chosen }: Offer) => cents(options[chosen]!.amount - options[chosen]!.tax_total)

export const worksOf = ({ jobs, orders }: Customer, offer: Offer) =>
  [...jobs, ...orders].filter((work) => work.offer === offer)
export const isRepeated = ({ plans }: Customer, offer: Offer) => plans.some((plan) => plan.offer === offer)

/** Extra work makes one of a visit. */
export const projects = ({ jobs, extras }: Customer) =>
  jobs.filter((one) => one.kind === 'project' || extras.some(({ job }) => job === one))

/**
 * What the customer owes by now, with taxes: everything that was agreed on, once, and of a contract as much as is done. For an estimate
 * that the office has deleted it may ask, and needn't, and for parts of a contract by themselves.
 */
export function owedBy(customer: Customer): { least: number; most: number } {
  const { offers, jobs, plans, extras, orders, shifts, charges, business } = customer
  const taxed = (price: number) => price * (1 + sum(business.usual) / 100)
  const least = sum([
    ...offers.filter(({ isDeleted }) => !isDeleted).map(priceOf),
    ...jobs
      .filter(({ offer, isPriced }) => !offer || (isPriced && offer.isDeleted))
      .map(({ price, kind, progress }) => taxed(cents((price ?? 0) * (kind === 'project' ? progress / 100 : 1)))),
    ...jobs.map(({ offer, isPriced, price }) =>
      isPriced && !offer!.isDeleted ? taxed(Math.max(0, price! - netOf(offer!))) : 0,
    ),
    // An estimate is the price of each day of its plan. For the first one it stands above.
    ...plans.map(({ offer, price, days }) =>
      offer ? priceOf(offer) * Math.max(0, days.length - 1) : taxed(price * days.length),
    ),
    ...extras.filter(({ isAgreed }) => isAgreed).map(({ price }) => taxed(price)),
    ...[...orders, ...charges].map(({ price }) => taxed(price)),
    ...shifts
      .filter(({ job, isApproved, isOrdered }) => isApproved && !isOrdered && job.price === null && !job.offer)
      .map(({ price }) => taxed(price)),
  ])
  const ahead = jobs.filter(({ isAhead }) => isAhead).map(({ price, progress }) => taxed(price! * (1 - progress / 100)))
  return { least, most: least + sum([...ahead, ...offers.filter(({ isDeleted }) => isDeleted).map(priceOf)]) }
}

/**
 * Every invoice rounds its own taxes, as each has to be right by itself, and so does an estimate, which is the price of each day of a plan
 * and a part of that of a dearer visit: so many cents more or less are nobody's fault.
 */
export function sparedBy({ invoices, plans, jobs, business }: Customer): number {
  const onInvoices = invoices.filter(({ stands }) => stands).map(({ taxes }) => taxes)
  const days = plans.map(({ days }) => days.length * business.usual.length)
  return 0.001 + 0.005 * sum([...onInvoices, ...days, ...jobs.map(({ isPriced }) => (isPriced ? 2 : 0))])
}

const askedIn = (invoices: Invoice[]) => sum(invoices.filter(({ stands }) => stands).map(({ amount }) => amount))
export const askedOf = ({ invoices }: Customer) => askedIn(invoices)
export const askedFor = ({ invoices }: Customer, offer: Offer) => askedIn(invoices.filter((one) => one.offer === offer))

/** Reads what the customer's invoices say by now. */
export async function readInvoices(customer: Customer): Promise<void> {
  const { business, id, invoices } = customer
  const rows = await business.backend.sql<Invoice>(
    `select id, amount::float, amount_paid::float as received, (gst_amount > 0)::int + (tax_2_amount > 0)::int as taxes, status not in ('void', 'cancelled') as stands
     from invoices where customer_id = $1 order by created_at`,
    [id],
  )
  customer.invoices = rows.map((row) => ({ ...invoices.find(({ id }) => id === row.id), ...row }))
}

/** Whether an invoice counts as paid what never came in, or went back. */
export function faultInPayments({ invoices, payments }: Customer): string | undefined {
  for (const { id, amount, received } of invoices) {
    const own = payments.filter(({ invoice }) => invoice === id)
    const came = sum(own.map(({ amount, returned }) => amount - returned))
    if (Math.abs(received - came) > 0.005) return `${received} of ${amount} counts as paid, and ${cents(came)} came in`
  }
}

/** Whether an estimate's state, which is stored, says something else than the book of what was billed. */
export async function faultInState({ business, id }: Customer): Promise<string | undefined> {
  const [wrong] = await business.backend.sql<{ status: string; billed: boolean }>(
    `select status, billed from estimates e, wf.is_billed(e) billed where customer_id = $1 and billed <> (status = 'invoiced')`,
    [id],
  )
  if (wrong) return `an estimate is ${wrong.status}, and ${wrong.billed ? '' : 'not '}billed by the book`
}

/** Whether the office reads of an estimate that something else is left than there is. */
export async function faultInLeft(customer: Customer): Promise<string | undefined> {
  const { offers, extras, jobs, business } = customer
  for (const offer of offers) {
    // Draws bill extra work along with it, and a visit may cost more than its estimate.
    const isMixed =
      isRepeated(customer, offer) ||
      extras.some(({ job }) => job.offer === offer) ||
      jobs.some((job) => job.isPriced && job.offer === offer)
    if (offer.isDeleted || isMixed) continue
    const { data } = await business.office.rpc('billing_of', { p_kind: 'estimate', p_record: offer.id }).throwOnError()
    const [told, left] = [(data as any).left.total, cents(priceOf(offer) - askedFor(customer, offer))]
    // The invoice of the rest will round its taxes as well.
    if (Math.abs(told - left) > sparedBy(customer) + 0.01)
      return `of an estimate ${told} are said to be left, and ${left} are`
  }
}

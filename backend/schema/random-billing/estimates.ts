import { optionOf } from '../../../src/sales/estimates/builder/row'
import { day } from '../../seed/world'
import { askedFor, type Customer, cents, isRepeated, netOf, type Offer, type Option, priceOf } from './customer'
import { bill, change, dollars, pick, priceAt, type Step, uuid } from './step'

/** What the builder makes of one line, or of two with other taxes each, and where the customer may choose, of a dearer option. */
function optionsAt({ business }: Customer, net: number, isMixed: boolean, several: boolean): Option[] {
  const { province, rates, usual } = business
  const both = usual.length > 1
  const line = (desc: string, rate: number, pst: boolean) => ({
    desc,
    description: '',
    qty: '1',
    rate: `${rate}`,
    gst: true,
    pst,
  })
  const option = (net: number, place: number) => {
    const parts = cents(net / 3)
    const items = isMixed
      ? [line('Labour', cents(net - parts), both), line('Parts', parts, true)]
      : [line('Labour', net, both)]
    const typed = { label: '', disc: '', gstRate: '', pstRate: '', ship: '', adj: '', items }
    return optionOf(typed, place, { province, country: 'Canada', rates })
  }
  return several ? [option(net, 0), option(cents(net * 1.5), 1)] : [option(net, 0)]
}

/** The row repeats its first option. */
const sumsOf = (options: Option[]) => {
  const { line_items, sub_total, tax_total, gst_pct, gst_amount, tax_2_pct, tax_2_amount, amount } = options[0]!
  return { options, line_items, sub_total, tax_total, gst_pct, gst_amount, tax_2_pct, tax_2_amount, amount }
}

/** Those that their list offers to bill or to change. */
export async function openOffers({ offers, business, id }: Customer): Promise<Offer[]> {
  const { data } = await business.office.from('estimates').select('id').eq('customer_id', id).neq('status', 'invoiced')
  return offers.filter((offer) => data!.some((row) => row.id === offer.id))
}

/** The days of a plan that are done keep their price. */
const isUnderWay = ({ plans }: Customer, one: Offer) => plans.some(({ offer, days }) => offer === one && days.length)

export const ESTIMATES = {
  async estimate(customer, n) {
    const { id: customer_id, name, business, jobs, shifts, offers } = customer
    const options = optionsAt(customer, priceAt(n), n % 2 === 1, n % 3 === 2)
    const offer: Offer = { id: uuid(), token: uuid(), options, chosen: 0, isSigned: false, isDeleted: false }
    const isUnpriced = (one: (typeof jobs)[0]) =>
      one.price === null && !one.offer && !shifts.some(({ job }) => job === one)
    // Nobody knows the taxes of a price that is more than the estimate, unless they are the usual ones.
    const isPriced = (one: (typeof jobs)[0]) => n % 2 === 0 && one.kind === 'visit' && one.price !== null && !one.offer
    const job = n > 7 ? (jobs.find(isUnpriced) ?? jobs.find(isPriced)) : undefined
    const row = {
      id: offer.id,
      owner: business.owner,
      number: `EST-${offer.id.slice(0, 6)}`,
      customer_id,
      customer_name: name,
      issued_on: day(0),
      status: 'draft',
      share_token: offer.token,
      job_id: job?.id ?? null,
      ...sumsOf(options),
    }
    const what = `estimate of ${options.map(priceIn).join(' or ')}${job ? ` for ${job.name}` : ''}`
    return change(what, business.office.from('estimates').insert(row), () => {
      offers.push(offer)
      if (job) Object.assign(job, { offer, isPriced: job.price !== null })
    })
  },
  async sign({ offers, business, name }, n) {
    const offer = pick(offers, n, ({ isSigned, isDeleted }) => !isSigned && !isDeleted)
    if (!offer) return
    const [tok, opt] = [offer.token, Math.max(offer.chosen, n % offer.options.length)]
    const { data: isTaken } = await (offer.options.length > 1
      ? business.visitor.rpc('estimate_choose', { tok, opt, p_name: name })
      : business.visitor.rpc('estimate_respond', { tok, action: 'accept', p_name: name }))
    if (!isTaken) return
    Object.assign(offer, { isSigned: true, chosen: opt })
    return `signed at ${dollars(priceOf(offer))}`
  },
  async reprice(customer, n) {
    // A project has a contract of its own.
    const isFixed = (one: Offer) =>
      isUnderWay(customer, one) ||
      customer.jobs.some(({ offer, kind, price }) => offer === one && kind === 'project' && price)
    const offer = pick(await openOffers(customer), n, (one) => !isFixed(one))
    if (!offer) return
    const [{ line_items, sub_total }] = offer.options as [Option]
    const options = optionsAt(
      customer,
      cents(sub_total * (n % 2 ? 1.1 : 0.9)),
      line_items.length > 1,
      offer.options.length > 1,
    )
    // What was asked for already isn't taken back by it.
    if (options[offer.chosen]!.amount < askedFor(customer, offer)) return
    const write = customer.business.office.from('estimates').update(sumsOf(options)).eq('id', offer.id)
    return change(`estimate changed to ${options.map(priceIn).join(' or ')}`, write, () =>
      Object.assign(offer, { options, isSigned: false }),
    )
  },
  async deposit(customer, n) {
    const offer = pick(await openOffers(customer), n)
    if (!offer) return
    const asked = { p_estimate: offer.id, p_pct: pick([50, 30, 100, 33.33], n)!, p_invoice: uuid() }
    const write = customer.business.office.rpc('bill_estimate_deposit', asked)
    return bill(customer, `deposit of ${asked.p_pct} %`, asked.p_invoice, write, offer)
  },
  async convert(customer, n) {
    const offer = pick(await openOffers(customer), n)
    if (!offer) return
    const asked = { p_estimate: offer.id, p_option: offer.chosen, p_invoice: uuid() }
    return bill(customer, 'estimate', asked.p_invoice, customer.business.office.rpc('convert_estimate', asked), offer)
  },
  /** The office goes on with another option than the first before the customer has chosen. */
  async 'convert the dearer option'(customer, n) {
    const isOpen = (one: Offer) => one.options.length > 1 && !one.isSigned && !isUnderWay(customer, one)
    const offer = pick(await openOffers(customer), n, isOpen)
    if (!offer) return
    const asked = { p_estimate: offer.id, p_option: 1, p_invoice: uuid() }
    const write = customer.business.office.rpc('convert_estimate', asked)
    const told = await bill(customer, 'dearer option of the estimate', asked.p_invoice, write, offer)
    if (customer.invoices.some(({ id }) => id === asked.p_invoice)) offer.chosen = 1
    return told
  },
  async 'delete estimate'(customer, n) {
    const offer = pick(customer.offers, n, ({ isDeleted }) => !isDeleted)
    if (!offer) return
    const write = customer.business.office.from('estimates').delete().eq('id', offer.id)
    return change('estimate deleted', write, () => Object.assign(offer, { isDeleted: true }))
  },
} satisfies Record<string, Step>

const priceIn = ({ amount }: Option) => dollars(amount)

/** One that work may be planned from. A plan repeats its estimate, other work carries it out once: nobody mixes them. */
export function offerFor(customer: Customer, n: number, isMeant: (offer: Offer) => unknown): [Offer?, price?: number] {
  const offer =
    n % 2
      ? pick(customer.offers, n >> 1, (one) => !one.isDeleted && !isRepeated(customer, one) && isMeant(one))
      : undefined
  return offer ? [offer, netOf(offer)] : []
}

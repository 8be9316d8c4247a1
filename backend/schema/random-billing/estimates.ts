/*
 * Random steps in the life of an estimate: it is made, signed, repriced, billed by deposit,
 * converted and deleted. Each step picks its subject through `choose`, prepares the write to the
 * database and keeps the in-memory scene in line with it; a step that finds no subject returns
 * undefined. `optionBy` builds the options, and `settle` turns the one in force into the price and
 * lines on the offer. It has to run after any change to the options, `chosen` or `working`,
 * because the books are handed the offer itself.
 */
import { money2 } from '../../../src/core/money'
import { optionOf } from '../../../src/sales/estimates/builder/row'
import { day } from '../../seed/world'
import type { Offer, Option, Scene } from './scene'
import { attempt, type Choose, change, dollars, pick, press, priceBy, type Step, uuid } from './step'

/** What the builder makes of what somebody types: one line or two, with taxes, a discount and whatever else there may be. */
function optionBy(choose: Choose, { business }: Scene, net: number, place: number): Option {
  const { province, rates, isDoubled } = business
  const line = (desc: string, rate: number, pst: boolean) => ({
    desc,
    description: '',
    qty: '1',
    rate: `${money2(rate)}`,
    gst: true,
    pst,
  })
  // In a pair the second line takes what the first leaves, so both add up to `net`: 100 gives 60
  // and 40. The shapes differ in their order and in which line bears PST, and the permit bears no
  // tax at all.
  const items = [
    [line('Labour', net, isDoubled)],
    [line('Labour', net * 0.6, isDoubled), line('Parts', net - money2(net * 0.6), isDoubled)],
    [line('Labour', net * 0.6, isDoubled), line('Parts', net - money2(net * 0.6), !isDoubled)],
    [line('Labour', net * 0.6, isDoubled), { ...line('Permit', net - money2(net * 0.6), false), gst: false }],
    [line('Parts', net * 0.6, isDoubled), line('Labour', net - money2(net * 0.6), !isDoubled)],
  ][choose(5)]!
  // These are strings, as a form field would hold them, so a blank GST rate and a typed '0' are
  // separate cases. The draws follow the one for the items; another order would give other
  // estimates for the same answers of `choose`.
  const [disc, gstRate, ship, adj] = [
    ['', '10'][choose(2)]!,
    ['', '0', '12.5'][choose(3)]!,
    ['', '25'][choose(2)]!,
    ['', '-1.5'][choose(2)]!,
  ]
  const typed = { label: '', disc, gstRate, pstRate: '', ship, adj, items }
  return optionOf(typed, place, { province, country: 'Canada', rates })
}

/** The row repeats its first option. */
const sumsOf = (options: Option[]) => {
  // `label` belongs to an option and not to the row, so it is taken out before the rest is spread.
  // The list must not be empty.
  const { label, ...sums } = options[0]!
  return { options, ...sums }
}

/** Its price is that of the option which holds. */
function settle(offer: Offer): void {
  // `??` matters here, since a chosen option at place 0 must win over `working`.
  const { line_items, sub_total, amount, gst_amount, tax_2_amount, gst_pct, tax_2_pct } =
    offer.options[offer.chosen ?? offer.working]!
  // Net is what remains once both taxes are off: 113 with 5 of GST and 8 of PST leaves 100.
  const price = { net: money2(amount - gst_amount - tax_2_amount), gst: gst_amount, pst: tax_2_amount }
  const worthOf = (tax?: 'gst' | 'pst') =>
    line_items.reduce((sum, line) => sum + (!tax || line[tax] ? line.amount : 0), 0)
  const [gst, pst] = [worthOf('gst'), worthOf('pst')]
  offer.price = price
  // Each line gets its share of the final sums, by its part of the subtotal or of the lines
  // bearing that tax. With lines of 60 and 40 and a net of 90, they get 54 and 36. An untaxed line
  // gets 0, which also avoids dividing by an empty tax base.
  offer.lines = line_items.map((line) => ({
    worth: line.amount,
    gst: line.gst ? gst_pct : 0,
    pst: line.pst ? tax_2_pct : 0,
    sum: {
      net: (line.amount / sub_total) * price.net,
      gst: line.gst ? (line.amount / gst) * price.gst : 0,
      pst: line.pst ? (line.amount / pst) * price.pst : 0,
    },
  }))
}

/**
 * One answer in three gives the second customer, so the scene needs at least two.
 */
export const customerBy = ({ customers }: Scene, choose: Choose) => customers[choose(3) === 2 ? 1 : 0]!

const isThere = ({ isDeleted }: Offer) => !isDeleted
const priceIn = ({ amount }: Option) => dollars(amount)
/**
 * Deleted estimates stay in the list and are only flagged, so these numbers don't shift.
 */
const nameOf = (offer: Offer, { offers }: Scene) => `estimate ${offers.indexOf(offer) + 1}`

export const ESTIMATES = {
  async estimate(scene, choose) {
    const { business, jobs, offers, books } = scene
    const { id: customer, name } = customerBy(scene, choose)
    const net = priceBy(choose)
    const options = [optionBy(choose, scene, net, 0)]
    // A constant 0 picks the first of every choice, so the second option is one plain labour line
    // at one and a half times the net.
    if (choose(4) === 3) options.push(optionBy(() => 0, scene, money2(net * 1.5), 1))
    // The leading undefined lets an estimate name no job.
    const job = pick([undefined, ...jobs], choose)
    const offer = {
      id: uuid(),
      token: uuid(),
      customer,
      options,
      working: 0,
      isSigned: false,
      isDeleted: false,
    } as Offer
    // The row stores the id of whichever job was picked, but the offer remembers it only if it is
    // a project.
    offer.project = job?.isProject ? job : undefined
    settle(offer)
    const row = {
      id: offer.id,
      owner: business.owner,
      number: `EST-${offer.id.slice(0, 6)}`,
      customer_id: customer,
      customer_name: name,
      issued_on: day(0),
      status: 'draft',
      share_token: offer.token,
      job_id: job?.id ?? null,
      ...sumsOf(options),
    }
    const terms = options[0]!
    const more = [
      terms.discount_pct && 'less 10 %',
      terms.gst_pct !== business.rates.gst && `with ${terms.gst_pct} % GST`,
      terms.shipping && 'with shipping',
      terms.adjustment && 'adjusted',
      job && `that names ${job.name}`,
      name !== 'Ann' && `for ${name}`,
    ]
    const what = ['estimate of', options.map(priceIn).join(' or '), ...more.filter(Boolean)].join(' ')
    // Both lists get the same object, so a later change made through one shows in the other.
    return change(what, business.office.from('estimates').insert(row), () => {
      offers.push(offer)
      books.estimates.push(offer)
    })
  },
  async sign(scene, choose) {
    const { offers, business } = scene
    const offer = pick(offers, choose, (one) => isThere(one) && !one.isSigned)
    if (!offer) return
    const [tok, opt, p_name] = [offer.token, choose(offer.options.length), 'Ann']
    // With several options the customer's answer has to carry a place; a single one is merely
    // accepted, and `opt` is then 0.
    const { data: isTaken } = await (offer.options.length > 1
      ? business.visitor.rpc('estimate_choose', { tok, opt, p_name })
      : business.visitor.rpc('estimate_respond', { tok, action: 'accept', p_name }))
    if (!isTaken) return
    // A single option leaves `chosen` unset, and `working` goes on pointing at it. Settling comes
    // afterwards because the choice may change the price.
    Object.assign(offer, { isSigned: true, ...(offer.options.length > 1 && { chosen: opt }) })
    settle(offer)
    return `${nameOf(offer, scene)} signed at ${priceIn(offer.options[opt]!)}`
  },
  async reprice(scene, choose) {
    const offer = pick(scene.offers, choose, isThere)
    if (!offer) return
    const factor = [1.1, 0.9][choose(2)]!
    // Each option starts from its own old subtotal, so 200 becomes 220 or 180. Only the first
    // draws a new shape; the others come out plain.
    const options = offer.options.map((_option, place) =>
      optionBy(place ? () => 0 : choose, scene, money2(offer.options[place]!.sub_total * factor), place),
    )
    const write = scene.business.office.from('estimates').update(sumsOf(options)).eq('id', offer.id)
    return change(`${nameOf(offer, scene)} changed to ${options.map(priceIn).join(' or ')}`, write, () => {
      // Its customer has to answer anew.
      Object.assign(offer, { options, isSigned: false, working: offer.chosen ?? offer.working, chosen: undefined })
      // The place that was in force moves to `working` first, and it still exists because the
      // number of options is unchanged.
      settle(offer)
    })
  },
  async deposit(scene, choose) {
    const offer = pick(scene.offers, choose, isThere)
    if (!offer) return
    const asked = { p_estimate: offer.id, p_pct: [50, 30, 100, 33.33][choose(4)]!, p_invoice: uuid() }
    const write = scene.business.office.rpc('bill_estimate_deposit', asked)
    const what = `deposit of ${asked.p_pct} % on ${nameOf(offer, scene)}`
    return press(scene, what, asked.p_invoice, write, scene.books.forDeposit(offer, asked.p_pct))
  },
  async convert(scene, choose) {
    const offer = pick(scene.offers, choose, isThere)
    if (!offer) return
    // Read before the offer is settled on another option, as that changes the price.
    const isOpen = scene.books.leftOf(offer).net > 0
    const p_option = offer.chosen ?? choose(offer.options.length)
    const asked = { p_estimate: offer.id, p_option, p_invoice: uuid() }
    const write = scene.business.office.rpc('convert_estimate', asked)
    // A shallow copy is enough, since `settle` replaces `price` and `lines` and leaves the old
    // objects untouched.
    const before = { ...offer }
    offer.working = p_option
    settle(offer)
    const expected = isOpen ? scene.books.forEstimate(offer) : undefined
    // Where no invoice is expected, the offer goes back to its former option and price.
    if (!expected) Object.assign(offer, before)
    return press(scene, `${nameOf(offer, scene)} converted`, asked.p_invoice, write, expected)
  },
  async 'delete estimate'(scene, choose) {
    const offer = pick(scene.offers, choose, isThere)
    if (!offer) return
    const write = scene.business.office.from('estimates').delete().eq('id', offer.id)
    const { jobs, plans, orders } = scene
    // Orders keep their estimate under another key, so they are reshaped to be counted with jobs
    // and plans. One piece of work from the estimate still lets it be deleted; two or more should
    // stop it.
    const works = [...jobs, ...plans, ...orders.map((order) => ({ estimate: order.offer }))]
    const isShared = works.filter(({ estimate }) => estimate === offer).length > 1
    return attempt(`${nameOf(offer, scene)} deleted`, !isShared, write, () => Object.assign(offer, { isDeleted: true }))
  },
} satisfies Record<string, Step>

import { money2 } from '../../../src/core/money'

/** An amount without taxes, and each of the two taxes on it. */
export interface Sum {
  net: number
  gst: number
  pst: number
}

const sumOf = (part: (name: keyof Sum) => number): Sum => ({
  net: money2(part('net')),
  gst: money2(part('gst')),
  pst: money2(part('pst')),
})
const all = (sums: Sum[]) => sumOf((name) => sums.reduce((total, sum) => total + sum[name], 0))
const times = (sum: Sum, share: number) => sumOf((name) => sum[name] * share)
const plain = (net: number): Sum => ({ net: money2(net), gst: 0, pst: 0 })
export const totalOf = ({ net, gst, pst }: Sum) => money2(net + gst + pst)

export interface Estimate {
  customer: string
  /** Of the option that holds, with discount, shipping and adjustment in it. */
  price: Sum
  /** What each line says that it costs, and with which taxes in percent, and what it is of the price. */
  lines: { worth: number; gst: number; pst: number; sum: Sum }[]
  /** It names one. */
  project?: Job
}

/** A visit or a project. */
export interface Job {
  customer: string
  /** That somebody typed, or that the catalogue has. */
  price?: number
  /** That it was planned from. */
  estimate?: Estimate
  /** Of a project, in percent. */
  progress: number
  extras: Extra[]
  isClosed?: boolean
  /** What it cost to drive there. */
  drive?: { cost: number }
}

const isUnpriced = ({ price, estimate }: Job) => price === undefined && !estimate

export interface Extra {
  price: number
  isAgreed: boolean
}

export interface Plan {
  /** That somebody typed, or 0 where nobody did and no estimate is followed. */
  price?: number
  estimate?: Estimate
}

/** What an invoice asks for, and the agreements that this counts to. What is billed whole, such as an hour, has its id there. */
export interface Row {
  to: (object | string)[]
  sum: Sum
}

export interface Invoice {
  customer: string
  /** With taxes. */
  total: number
  gst: number
  pst: number
  /** Half a cent of a tax goes up or down, and a part of a price may be rounded either way: the last one makes it up. */
  spare: number
  rows: Row[]
  /** Money asked for before the work of an estimate, and below zero where it is taken off; what its own invoice comes to without taxes. */
  ahead: { of: Estimate; amount: number; byInvoice?: boolean }[]
  /** Its own lines count as they stand there, also once somebody has changed them. */
  isCounted?: boolean
  /** Somebody wrote it by hand for this one. */
  visit?: Job
  /** The visit that asked for it. */
  settles?: Job
  isVoid?: boolean
  /** When it was written, or became void. */
  at?: number
}

/**
 * The books of a business as a careful person keeps them: what was agreed, what invoices ask for of it, and what the next one would.
 * Every `for…` answers the invoice that its button writes, or nothing where that has nothing to ask for; `write` books it.
 */
export class Books {
  readonly estimates: Estimate[] = []
  readonly jobs: Job[] = []
  readonly invoices: Invoice[] = []
  private now = 0

  /** The taxes that the business charges by itself, in percent. */
  constructor(private readonly rates: { gst: number; pst: number }) {}

  /** `made` is what it really came to. */
  write(invoice: Invoice | undefined, made: Partial<Invoice> = {}): Invoice | undefined {
    if (!invoice) return
    const { total = invoice.total, gst = invoice.gst, pst = invoice.pst } = made
    const [part] = invoice.rows
    if (part && invoice.spare) {
      const more = { net: total - invoice.total, gst: gst - invoice.gst, pst: pst - invoice.pst }
      part.sum = all([part.sum, { ...more, net: more.net - more.gst - more.pst }])
    }
    this.invoices.push(Object.assign(invoice, made, { at: ++this.now }))
    return invoice
  }

  askedOf(customer: string): number {
    return money2(this.standing(customer).reduce((sum, { total }) => sum + total, 0))
  }

  private standing(customer?: string): Invoice[] {
    return this.invoices.filter((one) => !one.isVoid && (customer === undefined || one.customer === customer))
  }

  rowsOf(agreed: object | string): Row[] {
    return this.standing().flatMap(({ rows }) => rows.filter(({ to }) => to.includes(agreed)))
  }

  /** What standing invoices ask for of an agreement. */
  billed(agreed: object | string): Sum {
    return all(this.rowsOf(agreed).map(({ sum }) => sum))
  }

  /** What was asked for before the work, and no invoice has taken off yet. With `byInvoice`, by the estimate's own invoice. */
  ahead(offer: Estimate, byInvoice = false): number {
    const own = this.standing().flatMap(({ ahead }) =>
      ahead.filter((one) => one.of === offer && !!one.byInvoice === byInvoice),
    )
    return money2(own.reduce((sum, { amount }) => sum + amount, 0))
  }

  /** What the visits of an estimate come to together: its price, or that of those with a price of their own if that is more. */
  private worthOfVisits(offer: Estimate): Sum {
    const own = this.jobs.reduce((sum, { estimate, price = 0 }) => sum + (estimate === offer ? price : 0), 0)
    return times(offer.price, Math.max(1, own / offer.price.net))
  }

  /** What of an estimate is on no invoice. */
  leftOf(offer: Estimate, worth = offer.price): Sum {
    const billed = this.billed(offer)
    if (billed.net >= worth.net) return plain(0)
    return sumOf((name) => Math.max(0, worth[name] - billed[name]))
  }

  /** A part of the price is the same part of each tax, and the last one is what is left of them. */
  private partOf(offer: Estimate, net: number, worth = offer.price): Sum {
    const left = this.leftOf(offer, worth)
    return net >= left.net ? left : times(offer.price, net / offer.price.net)
  }

  private isRest(agreed: object | string, net: number): boolean {
    const offer = this.estimates.find((one) => one === agreed)
    return !!offer && net === this.leftOf(offer).net
  }

  priceOf({ price, estimate }: Job | Plan): number {
    return price ?? estimate?.price.net ?? 0
  }

  /** What a visit, or a contract as far as it is done, has yet to ask for, without its extra work. */
  private baseOf(job: Job, done = 1): Row {
    const { estimate: offer } = job
    // A price that nobody typed follows its estimate until the visit is billed.
    const isBilled = job.price === undefined && this.standing().some(({ settles }) => settles === job)
    const own = isBilled ? 0 : Math.max(0, money2(money2(this.priceOf(job) * done) - this.billed(job).net))
    if (!offer) return { to: [job], sum: plain(own) }
    return { to: [job, offer], sum: this.partOf(offer, own, this.worthOfVisits(offer)) }
  }

  private extrasOf({ extras }: Job, done = 1): Row[] {
    const agreed = extras.filter(({ isAgreed }) => isAgreed)
    const rows = agreed.map((extra) => ({
      to: [extra],
      sum: plain(Math.max(0, money2(extra.price * done) - this.billed(extra).net)),
    }))
    return rows.filter(({ sum }) => sum.net > 0)
  }

  /** `usual` has the taxes of the business, `agreed` those of an estimate. What was paid ahead of `offers` comes off. */
  private draft(
    customer: string,
    {
      agreed = [],
      usual = [],
      untaxed = [],
      offers = [],
    }: { agreed?: Row[]; usual?: Row[]; untaxed?: Row[]; offers?: Estimate[] },
  ): Invoice {
    const { net } = all(usual.map(({ sum }) => sum))
    const taxed = sumOf((name) => (name === 'net' ? net : (net * this.rates[name]) / 100))
    const sum = all([taxed, ...agreed.map(({ sum }) => sum)])
    let total = money2(totalOf(sum) + all(untaxed.map(({ sum }) => sum)).net)
    const ahead: Invoice['ahead'] = []
    for (const of of offers) {
      const amount = Math.max(0, Math.min(this.ahead(of), total))
      if (amount) ahead.push({ of, amount: -amount })
      total = money2(total - amount)
    }
    const isPart = agreed.some(({ to, sum }) => sum.net && to.every((one) => !this.isRest(one, sum.net)))
    const spare = isPart || net ? 0.02 : 0
    return { customer, total, gst: sum.gst, pst: sum.pst, spare, rows: [...agreed, ...usual, ...untaxed], ahead }
  }

  forEstimate(offer: Estimate): Invoice | undefined {
    const sum = this.leftOf(offer)
    if (!sum.net) return
    const draft = this.draft(offer.customer, { agreed: [{ to: [offer], sum }], offers: [offer] })
    return { ...draft, ahead: [...draft.ahead, { of: offer, amount: sum.net, byInvoice: true }] }
  }

  forDeposit(offer: Estimate, percent: number): Invoice | undefined {
    const open = money2(totalOf(this.leftOf(offer)) - this.ahead(offer))
    const part = money2((totalOf(offer.price) * percent) / 100)
    // Two halves of an odd amount are a cent more than the whole.
    if (open <= 0 || part > open + 0.011) return
    const { customer, project } = offer
    const isDrawn = !project || project.customer !== customer || this.priceOf(project) <= this.billed(project).net
    if (part >= open && isDrawn) return this.forEstimate(offer)
    const amount = Math.min(part, open)
    return {
      customer,
      total: amount,
      gst: 0,
      pst: 0,
      spare: 0,
      rows: [],
      ahead: [{ of: offer, amount }],
      isCounted: true,
    }
  }

  /** Whether the price of a job is on invoices. One that costs nothing has an invoice that says so. */
  private isSettled(job: Job): boolean {
    if (this.baseOf(job).sum.net) return false
    const { estimate: offer } = job
    return this.priceOf(job) > 0 || this.rowsOf(job).length > 0 || (!!offer && !this.leftOf(offer).net)
  }

  /** The own invoices of a visit that ask for more than its extra work. */
  private pricedOn(visit: Job): Invoice[] {
    return this.standing().filter(
      ({ settles, rows }) => settles === visit && rows.some(({ to, sum }) => to.includes(visit) && sum.net),
    )
  }

  /** What keeps the hours on a job from being ticked for an invoice. Nobody looks for those of a price that is billed. */
  hoursOf(job: Job): 'price' | 'settled' | null {
    if (isUnpriced(job)) return this.pricedOn(job).length ? 'settled' : null
    const isBilled = this.isSettled(job) && (this.priceOf(job) > 0 || this.rowsOf(job).length)
    return job.isClosed || isBilled ? 'settled' : 'price'
  }

  forVisit(visit: Job): Invoice | undefined {
    const { customer, estimate: offer, drive } = visit
    const [base, extras] = [this.baseOf(visit), this.extrasOf(visit)]
    if (!extras.length && this.isSettled(visit)) return
    const terms = offer ? { agreed: [base], usual: extras, offers: [offer] } : { usual: [base, ...extras] }
    const untaxed = drive && !this.rowsOf(drive).length ? [{ to: [drive], sum: plain(drive.cost) }] : []
    return { ...this.draft(customer, { ...terms, untaxed }), settles: visit }
  }

  forDraw(project: Job): Invoice | undefined {
    const { customer, estimate: offer, progress } = project
    const [base, extras] = [this.baseOf(project, progress / 100), this.extrasOf(project, progress / 100)]
    if (!base.sum.net && !extras.length) return
    const offers = this.estimates.filter(
      (one) => one === offer || (one.project === project && one.customer === customer),
    )
    // Work that has no price yet stays to be billed.
    const own = base.sum.net ? [base] : []
    const terms = offer ? { agreed: own, usual: extras } : { usual: [...own, ...extras] }
    return { ...this.draft(customer, { ...terms, offers }), isCounted: true }
  }

  /** What is done of a project, or a line at 0 where nothing but extra work was agreed. */
  forDay(project: Job): Invoice | undefined {
    const unpriced = { ...this.draft(project.customer, { usual: [{ to: [project], sum: plain(0) }] }), isCounted: true }
    return this.forDraw(project) ?? (this.priceOf(project) ? undefined : unpriced)
  }

  forExtra(job: Job, extra: Extra): Invoice | undefined {
    const usual = this.extrasOf({ ...job, extras: [extra] })
    return usual.length ? this.draft(job.customer, { usual }) : undefined
  }

  /** Days of plans, which what was asked for ahead of an estimate pays for, be it by its deposits or by its own invoice. */
  forDays(customer: string, days: { id?: string; plan: Plan }[]): Invoice {
    const [agreed, usual]: [Row[], Row[]] = [[], []]
    const worths = new Map<Estimate, Sum>()
    for (const { id, plan } of days) {
      const own = id ? [id] : []
      const [price, offer] = [this.priceOf(plan), plan.estimate]
      if (!offer) usual.push({ to: own, sum: plain(price) })
      else {
        const sum = times(offer.price, price / offer.price.net)
        agreed.push({ to: [...own, offer], sum })
        worths.set(offer, all([sum, worths.get(offer) ?? plain(0)]))
      }
    }
    const draft = this.draft(customer, { agreed, usual })
    for (const [of, worth] of worths) {
      // What the estimate's invoice asked for named its taxes, so it comes off before them.
      const season = Math.min(this.ahead(of, true), worth.net)
      const off = season ? times(worth, -season / worth.net) : plain(0)
      const deposit = Math.min(this.ahead(of), money2(totalOf(worth) + totalOf(off)))
      draft.ahead.push({ of, amount: -deposit }, { of, amount: -season, byInvoice: true })
      draft.rows.push({ to: [of], sum: off })
      draft.total = money2(draft.total - deposit + totalOf(off))
      Object.assign(draft, { gst: money2(draft.gst + off.gst), pst: money2(draft.pst + off.pst) })
    }
    return draft
  }

  /** Lines of a work order: what the office asks for each, and which line of the estimate it was made from. */
  forOrder(
    customer: string,
    lines: { ids?: string[]; worth: number; from?: number }[],
    offer?: Estimate,
  ): Invoice | undefined {
    const [agreed, added]: [Row[], Row[]] = [[], []]
    let rest = offer ? this.leftOf(offer) : plain(0)
    for (const { ids = [], worth, from } of lines) {
      const quoted = from === undefined ? undefined : offer?.lines[from]
      if (!offer || !quoted) {
        added.push({ to: ids, sum: plain(worth) })
        continue
      }
      const own = times(quoted.sum, Math.min(1, worth / quoted.worth))
      const sum = own.net >= rest.net ? rest : own
      rest = sumOf((name) => rest[name] - sum[name])
      const more = Math.max(0, worth - quoted.worth)
      agreed.push({ to: [offer], sum })
      agreed.push({ to: ids, sum: sumOf((name) => (name === 'net' ? more : (more * quoted[name]) / 100)) })
    }
    if (!all([...agreed, ...added].map(({ sum }) => sum)).net) return
    return this.draft(customer, { agreed, usual: added, offers: offer ? [offer] : [] })
  }

  /** Hours, materials and callbacks, and what else somebody asks for on top of everything agreed. */
  onTop(customer: string, items: { id?: string; price: number }[]): Invoice | undefined {
    const usual = items.map(({ id, price }) => ({ to: id ? [id] : [], sum: plain(price) }))
    if (usual.some(({ to }) => to.some((id) => this.rowsOf(id).length))) return
    return this.draft(customer, { usual })
  }

  /** Only an invoice by hand that names a visit asks for a part of its price. */
  byHand(visit: Job, net: number): Invoice {
    return {
      ...this.draft(visit.customer, { usual: [{ to: [], sum: plain(net) }] }),
      rows: [this.partBy(visit, net)],
      visit,
    }
  }

  private partBy(visit: Job, net: number): Row {
    const { to, sum } = this.baseOf(visit)
    return { to, sum: net >= sum.net ? sum : times(sum, net / sum.net) }
  }

  /**
   * Somebody changes a draft, and keeps so much of each of its own lines. Of deposits, draws, extra work and visits without a price those count as
   * they stand, and all of what was written by hand.
   */
  correct(
    invoice: Invoice,
    { kept = 1, priced, net, total }: { kept?: number; priced?: number; net: number; total: number },
  ): void {
    invoice.total = total
    if (invoice.visit) {
      invoice.rows = []
      invoice.rows = [this.partBy(invoice.visit, net)]
    }
    const isCounted = (one: object | string) =>
      typeof one === 'object' && ('isAgreed' in one || (one === invoice.settles && isUnpriced(invoice.settles)))
    for (const row of invoice.rows.filter(({ to }) => invoice.isCounted || to.some(isCounted)))
      row.sum = priced && !row.sum.net ? plain(priced) : times(row.sum, kept)
    for (const one of invoice.isCounted ? invoice.ahead : []) {
      if (one.amount > 0) one.amount = money2(one.amount * kept)
    }
  }

  /** Whether less may be asked ahead: not where another invoice has taken it off. Of several deposits nobody knows which that was. */
  mayFree({ ahead }: Invoice, kept = 0): boolean | undefined {
    const own = ahead.filter(({ amount }) => amount > 0)
    if (own.some(({ of, amount, byInvoice }) => this.ahead(of, byInvoice) < amount * (1 - kept) - 0.005)) return false
    const taken = this.standing().flatMap((one) => one.ahead.filter(({ amount }) => amount < 0))
    return taken.some(({ of }) => own.some((one) => one.of === of)) ? undefined : true
  }

  free(invoice: Invoice): void {
    Object.assign(invoice, { isVoid: true, at: ++this.now })
  }

  /** Whether a void invoice may ask again: yes if nobody has billed any of it meanwhile, and no if it would ask for more than is left. */
  mayRestore(invoice: Invoice): boolean | undefined {
    const agreed = invoice.rows.flatMap(({ to }) => to)
    const offers = invoice.ahead.map(({ of }) => of)
    const isTouched = this.standing().some(
      ({ at, rows, ahead }) =>
        at! > invoice.at! &&
        (rows.some(({ to }) => to.some((one) => agreed.includes(one) || offers.includes(one as Estimate))) ||
          ahead.some(({ of }) => offers.includes(of) || agreed.includes(of))),
    )
    invoice.isVoid = false
    const isTooMuch = [...agreed, ...offers].some((one) => this.isOver(one))
    // What it takes off isn't asked for any more.
    const isFreed = invoice.ahead.some(({ of, amount, byInvoice }) => amount < 0 && this.ahead(of, byInvoice) < -0.02)
    invoice.isVoid = true
    if (isFreed) return false
    // The price may be another one by now.
    if (isTouched) return isTooMuch ? false : undefined
    return isTooMuch ? undefined : true
  }

  /** Whether more is asked for than was agreed. */
  private isOver(agreed: object | string): boolean {
    const { net } = this.billed(agreed)
    if (typeof agreed === 'string') return this.rowsOf(agreed).length > 1
    if (this.estimates.includes(agreed as Estimate)) {
      const offer = agreed as Estimate
      const worth = this.worthOfVisits(offer)
      return (
        net > worth.net + 0.005 || this.ahead(offer) < -0.005 || this.ahead(offer) > totalOf(this.leftOf(offer)) + 0.02
      )
    }
    const job = this.jobs.find((one) => one === agreed)
    // Nothing was agreed that could be asked for twice, unless two invoices have priced the same visit.
    if (job && isUnpriced(job)) return this.pricedOn(job).length > 1
    if (job) return net > this.priceOf(job) * (job.progress / 100 || 1) + 0.005
    return 'isAgreed' in agreed && net > (agreed as Extra).price + 0.005
  }

  restore(invoice: Invoice): void {
    Object.assign(invoice, { isVoid: false, at: ++this.now })
  }

  drop(invoice: Invoice): void {
    this.invoices.splice(this.invoices.indexOf(invoice), 1)
  }
}

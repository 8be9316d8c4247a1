import { day } from '../../seed/world'
import { type Customer, cents, type Job, type Plan, projects, worksOf } from './customer'
import { offerFor } from './estimates'
import { bill, change, dollars, pick, priceAt, type Step, uuid } from './step'

async function plan(customer: Customer, job: Omit<Job, 'id' | 'isDone' | 'progress'>, fields: object): Promise<string> {
  const { id: customer_id, name: customer_name, business, jobs } = customer
  const { name, offer, price } = job
  const id = uuid()
  const row = { id, employer: business.owner, name, customer_name, customer_id, contract_value: price, ...fields }
  const what = `${name}${offer ? ' from the estimate' : ''}${price === null ? '' : ` at ${dollars(price)} before taxes`}`
  return change(what, business.office.from('jobs').insert(row), () =>
    jobs.push({ ...job, id, isDone: false, progress: 0 }),
  )
}

/** Marks a day of a plan done, of which something may be stored already. */
async function finishDay({ business }: Customer, { id: schedule_id }: Plan, visit_date: string) {
  const visits = () => business.office.from('service_visits')
  const place = { schedule_id, visit_date }
  const { data: plan } = await business.office.from('service_schedules').select('price').eq('id', schedule_id).single()
  const done = { status: 'done', price: plan!.price }
  const { data: stored } = await visits().select('id').match(place)
  return stored!.length
    ? visits().update(done).match(place)
    : visits().insert({ employer: business.owner, ...place, ...done })
}

export const JOBS = {
  async visit(customer, n) {
    const [offer, whole] = offerFor(customer, n, () => true)
    // Two visits may share an estimate. A price that somebody typed holds, also for what is in the catalogue.
    const price = whole ? cents(whole / (n % 4 === 1 ? 2 : 1)) : n % 3 ? priceAt(n) : null
    const name = n % 5 === 4 && price ? 'Faucet' : `visit ${customer.jobs.length + 1}`
    return plan(
      customer,
      { name, kind: 'visit', offer, price },
      // Whoever plans it may leave out its price, which the estimate knows.
      { scheduled_date: day(0), source_estimate_id: offer?.id, ...(offer && n > 9 && { contract_value: null }) },
    )
  },
  async project(customer, n) {
    const [offer, whole] = offerFor(customer, n, (one) => one.isSigned && !worksOf(customer, one).length)
    const price = whole ?? (n % 3 ? priceAt(n) * 10 : null)
    const job = { name: `project ${customer.jobs.length + 1}`, kind: 'project' as const, offer, price }
    const made = await plan(customer, job, { status: 'Active' })
    if (!offer) return made
    const write = customer.business.office.from('estimates').update({ job_id: customer.jobs.at(-1)!.id })
    return change(made, write.eq('id', offer.id))
  },
  async done({ jobs, business }, n) {
    const job = pick(jobs, n, ({ isDone }) => !isDone)
    if (!job) return
    const isDay = job.kind === 'project'
    const told = { work_done_at: new Date().toISOString(), ...(isDay && { scheduled_date: day(0) }) }
    const write = business.office.from('jobs').update(told).eq('id', job.id)
    return change(`${isDay ? 'a day of ' : ''}${job.name} done`, write, () => Object.assign(job, { isDone: true }))
  },
  async progress(customer, n) {
    const job = pick(projects(customer), n, ({ progress }) => progress < 100)
    if (!job) return
    const progress = Math.min(100, job.progress + pick([25, 33, 50, 100], n)!)
    const write = customer.business.office.from('jobs').update({ progress }).eq('id', job.id)
    return change(`${job.name} ${progress} % complete`, write, () => Object.assign(job, { progress }))
  },
  async 'bill visit'(customer, n) {
    const job = pick(customer.jobs, n, ({ isDone }) => isDone)
    if (!job) return
    const asked = { p_job: job.id, p_invoice: uuid() }
    return bill(customer, job.name, asked.p_invoice, customer.business.office.rpc('bill_job', asked), job.offer)
  },
  async draw(customer, n) {
    const job = pick(projects(customer), n, ({ progress }) => progress > 0)
    if (!job) return
    const { id: p_customer, name: p_customer_name, business } = customer
    const asked = { p_job: job.id, p_invoice: uuid(), p_issued_on: day(0), p_customer_name, p_customer }
    return bill(
      customer,
      `draw of ${job.name}`,
      asked.p_invoice,
      business.office.rpc('draw_progress', asked),
      job.offer,
    )
  },

  async 'extra work'({ jobs, extras, business }, n) {
    const job = pick(jobs, n, ({ price, offer }) => price !== null || offer)
    if (!job) return
    const [id, amount] = [uuid(), priceAt(n + 3)]
    const row = { id, employer: business.owner, job_id: job.id, title: 'Tap', amount, status: 'pending_client' }
    return change(
      `extra work on ${job.name} at ${dollars(amount)}`,
      business.office.from('change_orders').insert(row),
      () => extras.push({ id, job, price: amount, isAgreed: false }),
    )
  },
  async approve({ extras, business }, n) {
    const extra = pick(extras, n, ({ isAgreed }) => !isAgreed)
    if (!extra) return
    const agreed = { status: 'approved', amount: extra.price }
    const write = business.office.from('change_orders').update(agreed).eq('id', extra.id)
    return change('extra work approved', write, () => Object.assign(extra, { isAgreed: true }))
  },
  async 'bill extra'(customer, n) {
    const extra = pick(customer.extras, n, ({ isAgreed }) => isAgreed)
    if (!extra) return
    const asked = { p_change_order: extra.id, p_invoice: uuid() }
    return bill(customer, 'extra work', asked.p_invoice, customer.business.office.rpc('bill_change_order', asked))
  },

  /** What was agreed on stays in the contract. */
  async 'delete extra work'({ extras, business }, n) {
    const extra = pick(extras, n)
    if (!extra) return
    const write = business.office
      .from('change_orders')
      .delete()
      .eq('id', extra.id)
      .neq('status', 'invoiced')
      .select('id')
    const { data } = await write.throwOnError()
    if (!data.length) return
    if (!extra.isAgreed) extras.splice(extras.indexOf(extra), 1)
    return 'extra work deleted'
  },
  async 'raise contract'({ jobs, business }, n) {
    const job = pick(jobs, n, ({ kind, price, offer }) => kind === 'project' && price && !offer)
    if (!job) return
    const project = () => business.office.from('jobs')
    const { data } = await project().select('contract_value').eq('id', job.id).single()
    const write = project()
      .update({ contract_value: Number(data!.contract_value) + 500 })
      .eq('id', job.id)
    return change(`contract of ${job.name} raised by 500.00`, write, () =>
      Object.assign(job, { price: job.price! + 500 }),
    )
  },

  async plan(customer, n) {
    const { business, id: customer_id, name: customer_name, plans } = customer
    const [offer, price = priceAt(n)] = offerFor(customer, n, (one) => !worksOf(customer, one).length)
    const [id, name] = [uuid(), `plan ${plans.length + 1}`]
    const days = { frequency: 'weekly', weekday: 0, start_date: day(-99) }
    const row = {
      id,
      employer: business.owner,
      customer_name,
      customer_id,
      title: name,
      ...days,
      price,
      source_estimate_id: offer?.id,
    }
    const what = `${name}${offer ? ' from the estimate' : ''} at ${dollars(price)} a visit before taxes`
    return change(what, business.office.from('service_schedules').insert(row), () =>
      plans.push({ id, name, offer, price, days: [] }),
    )
  },
  async 'day of a plan'(customer, n) {
    const plan = pick(customer.plans, n)
    if (!plan) return
    const date = day(-90 + 7 * plan.days.length)
    return change(`a day of ${plan.name} done`, finishDay(customer, plan, date), () => plan.days.push(date))
  },
  async 'day of a plan again'(customer, n) {
    const plan = pick(customer.plans, n, ({ days }) => days.length)
    if (!plan) return
    const date = pick(plan.days, n)!
    const visit = { schedule_id: plan.id, visit_date: date }
    const { error } = await customer.business.office.from('service_visits').delete().match(visit)
    if (!error) return change(`a day of ${plan.name} undone, and done again`, finishDay(customer, plan, date))
  },
  async 'bill plans'(customer) {
    const { business, id: customer_id, name: customer_name, plans } = customer
    const { data } = await business.office.rpc('visits_to_bill', { p_business: business.owner }).throwOnError()
    const ready = (data as any[]).filter(({ schedule_id }) => plans.some(({ id }) => id === schedule_id))
    if (!ready.length) return
    const line_items = ready.map(({ price }) => ({ desc: 'Visit', qty: 1, rate: price, tax: 0, amount: price }))
    const p_invoice = { id: uuid(), owner: business.owner, customer_name, customer_id, issued_on: day(0), line_items }
    const write = business.office.rpc('bill_visits', { p_invoice, p_visits: ready.map(({ id }) => id) })
    return bill(customer, `${ready.length} days of plans`, p_invoice.id, write)
  },
} satisfies Record<string, Step>

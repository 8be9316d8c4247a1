/*
 * Random steps on work: visits, projects, extra work and recurring plans are created, moved along
 * and billed. A price takes two forms: `typedBy` gives what the form stores in the row, and
 * `priceOf` turns it into what the scene keeps, where undefined means that the work has no price
 * of its own. Billing steps make up the invoice id themselves, hand it to the database and give
 * `press` what the books expect under that id. Some steps need earlier ones: extra work is billed
 * only once approved, and days of a plan only once done.
 */
import { money2 } from '../../../src/core/money'
import { day } from '../../seed/world'
import { customerBy } from './estimates'
import type { Estimate } from './judge'
import type { Offer, Round, Scene, Work } from './scene'
import { type Choose, change, dollars, pick, press, priceBy, type Step, uuid } from './step'

/** In the catalogue of the business, at this rate. */
export const KNOWN = { name: 'Faucet', rate: 1200 }

/** The estimate that some work is planned from, if any. */
const offerBy = ({ offers }: Scene, choose: Choose): Offer | undefined =>
  choose(2) ? pick(offers, choose, ({ isDeleted }) => !isDeleted) : undefined

/** What the form's field for the price holds: what the estimate comes to, unless somebody types something else. */
function typedBy(choose: Choose, offer?: Offer): number | null {
  // The estimate's net is taken unaltered, so that `priceOf` can recognise it later by plain
  // equality.
  const filled = offer?.price.net ?? priceBy(choose)
  // For 200 the five cases are 200, blank, 0, 140 and 400. Blank and 0 are kept apart because
  // `priceOf` treats them differently.
  return [filled, null, 0, Math.round(filled * 70) / 100, filled * 2][choose(5)]!
}

/** A price that was filled in follows its estimate. Without one, the catalogue may have one for the name. */
function priceOf(typed: number | null, name: string, offer?: Estimate): number | undefined {
  // A blank takes the catalogue's rate only if the name matches and no estimate is behind the
  // work.
  if (typed === null) return name === KNOWN.name && !offer ? KNOWN.rate : undefined
  // With an estimate of 200, a typed 200 becomes undefined and goes on following it, while 140 or
  // 0 stays as a price of its own. Without an estimate a number never equals undefined, so it is
  // kept.
  return typed === offer?.price.net ? undefined : typed
}

const said = (name: string, price: number | null, scene: Scene, offer?: Offer) =>
  `${name} planned${offer ? ` from estimate ${scene.offers.indexOf(offer) + 1}` : ''} ${price === null ? 'without a price' : `at ${dollars(price)}`}`

/**
 * Shared by visits and projects: it builds the scene's object and the database row under one id.
 * `work` and `fields` are spread last, so they override the defaults.
 */
function put(scene: Scene, work: Partial<Work> & Pick<Work, 'customer' | 'name'>, fields: object, what: string) {
  const { business, customers, jobs, books } = scene
  const { customer: customer_id, name } = work
  const customer_name = customers.find(({ id }) => id === customer_id)!.name
  const made: Work = { id: uuid(), isProject: false, progress: 0, extras: [], ...work }
  const row = { id: made.id, employer: business.owner, name, customer_name, customer_id, active: true, ...fields }
  // The same object goes to the scene and to the books, so progress, extras or a new price set
  // later are seen by both.
  return change(what, business.office.from('jobs').insert(row), () => {
    jobs.push(made)
    books.jobs.push(made)
  })
}

export const JOBS = {
  async visit(scene, choose) {
    const offer = offerBy(scene, choose)
    // Work from an estimate goes to that estimate's customer; only without one is a customer
    // drawn.
    const customer = offer?.customer ?? customerBy(scene, choose).id
    const typed = typedBy(choose, offer)
    // One visit in four bears the catalogue's name, so that the lookup in `priceOf` gets its turn.
    const name = choose(4) === 3 ? KNOWN.name : `visit ${scene.jobs.length + 1}`
    const price = priceOf(typed, name, offer)
    // The row gets the typed value, blank included, while the scene gets the price derived from
    // it.
    return put(
      scene,
      { customer, name, price, estimate: offer },
      { contract_value: typed, scheduled_date: day(0), source_estimate_id: offer?.id ?? null },
      said(name, typed, scene, offer),
    )
  },
  async project(scene, choose) {
    // One project in four has no price; the others are ten times the size of an ordinary one.
    const price = choose(4) === 3 ? undefined : money2(priceBy(choose) * 10)
    const name = `project ${scene.jobs.length + 1}`
    const work = { customer: customerBy(scene, choose).id, name, price, isProject: true }
    return put(
      scene,
      work,
      { status: 'Active', ...(price && { contract_value: price }) },
      said(name, price ?? null, scene),
    )
  },
  async 'bill visit'(scene, choose) {
    const visit = pick(scene.jobs, choose, ({ isProject }) => !isProject)
    if (!visit) return
    const asked = { p_job: visit.id, p_invoice: uuid() }
    const write = scene.business.office.rpc('bill_job', asked)
    return press(scene, visit.name, asked.p_invoice, write, scene.books.forVisit(visit))
  },
  /** Whoever was there raises the same draft. */
  async 'crew bills visit'(scene, choose) {
    const { backend, office, crew, owner, worker } = scene.business
    const visit = pick(scene.jobs, choose, ({ isProject }) => !isProject)
    // Without a worker apart from the owner there is no crew to do the billing.
    if (!visit || worker === owner) return
    // A draw since then leaves the rest to them.
    const done = { lead_worker: worker, work_done_at: day(-1) }
    // The crew's worker has to be on the visit, and the work done, before the call below. A
    // failure here throws and ends the step.
    await office.from('jobs').update(done).eq('id', visit.id).throwOnError()
    const { data } = await crew.rpc('worker_invoice_visit', { p_job: visit.id }).throwOnError()
    const { already, number } = data as { already: boolean; number: string }
    // If the visit was already invoiced, `not $3` is false and no row is found. The step then goes
    // on with a fresh id that belongs to no invoice.
    const found = 'select id from invoices where owner = $1 and number = $2 and not $3'
    const [made] = await backend.sql<{ id: string }>(found, [owner, number, already])
    // The call was already made above, so `press` gets a finished answer in the shape of a write.
    // An invoice that existed before is presented as an error, as if the database had refused.
    const answer = Promise.resolve({ error: already ? { message: `on ${number}` } : null })
    // The scene hasn't changed since the call, so the books still reckon from the state before it.
    return press(scene, `${visit.name} by the crew`, made?.id ?? uuid(), answer, scene.books.forVisit(visit))
  },
  async drive(scene, choose) {
    // A visit gets at most one drive, since the scene has room for a single cost.
    const visit = pick(scene.jobs, choose, (one) => !one.isProject && !one.drive)
    if (!visit) return
    const { backend, owner, worker } = scene.business
    // The database sets the amount, so it is read back from the insert; a missing one counts as 0.
    const [drive] = await backend.sql<{ amount: number }>(
      `insert into mileage_logs (employer, worker, job_id, log_date, km) values ($1, $2, $3, $4, 20)
       returning coalesce(amount, 0)::float as amount`,
      [owner, worker, visit.id, day(0)],
    )
    visit.drive = { cost: drive!.amount }
    return `20 km to ${visit.name}`
  },
  async progress(scene, choose) {
    // A visit takes part once it has extra work; until then only projects have progress to report.
    const job = pick(scene.jobs, choose, (one) => (one.isProject || one.extras.length) && one.progress < 100)
    if (!job) return
    // Progress only rises and stops at 100: 75 and 50 more make 100.
    const progress = Math.min(100, job.progress + [100, 25, 33, 50][choose(4)]!)
    const write = scene.business.office.from('jobs').update({ progress }).eq('id', job.id)
    return change(`${job.name} ${progress} % complete`, write, () => Object.assign(job, { progress }))
  },
  async draw(scene, choose) {
    // Progress isn't looked at here, so a draw may also be tried at 0 % or a second time without
    // any change. What is then expected is up to the books.
    const job = pick(scene.jobs, choose, (one) => one.isProject || one.extras.length)
    if (!job) return
    const p_customer_name = scene.customers.find(({ id }) => id === job.customer)!.name
    const asked = { p_job: job.id, p_invoice: uuid(), p_issued_on: day(0), p_customer_name, p_customer: job.customer }
    const write = scene.business.office.rpc('draw_progress', asked)
    return press(scene, `draw of ${job.name}`, asked.p_invoice, write, scene.books.forDraw(job))
  },
  /** From the calendar, where the office prices what no contract does. */
  async 'bill day of project'(scene, choose) {
    const job = pick(scene.jobs, choose, ({ isProject }) => isProject)
    if (!job) return
    const { office } = scene.business
    // The project needs today's date before `bill_job`, the same call that bills a visit, is made
    // for it.
    await office
      .from('jobs')
      .update({ scheduled_date: day(0) })
      .eq('id', job.id)
      .throwOnError()
    const asked = { p_job: job.id, p_invoice: uuid() }
    return press(scene, `day of ${job.name}`, asked.p_invoice, office.rpc('bill_job', asked), scene.books.forDay(job))
  },

  async 'extra work'({ jobs, extras, business }, choose) {
    const job = pick(jobs, choose)
    if (!job) return
    const [id, amount] = [uuid(), priceBy(choose)]
    const row = { id, employer: business.owner, job_id: job.id, title: 'Tap', amount, status: 'pending_client' }
    const write = business.office.from('change_orders').insert(row)
    return change(`extra work on ${job.name} at ${dollars(amount)}`, write, () => {
      // One object in both lists, so approving or deleting it later shows on the job too. It
      // starts out not agreed on, as its row is still pending.
      const extra = { id, job, price: amount, isAgreed: false }
      extras.push(extra)
      job.extras.push(extra)
    })
  },
  async approve({ extras, business }, choose) {
    const extra = pick(extras, choose, (one) => !one.isAgreed && !one.isDeleted)
    if (!extra) return
    // The amount goes along with the approval, unchanged from what the scene holds.
    const agreed = { status: 'approved', amount: extra.price }
    const write = business.office.from('change_orders').update(agreed).eq('id', extra.id)
    return change('extra work approved', write, () => Object.assign(extra, { isAgreed: true }))
  },
  async 'bill extra'(scene, choose) {
    // Extra work that was deleted stays in `scene.extras`, so the flag has to be checked as well
    // as the approval.
    const extra = pick(scene.extras, choose, (one) => one.isAgreed && !one.isDeleted)
    if (!extra) return
    const asked = { p_change_order: extra.id, p_invoice: uuid() }
    const write = scene.business.office.rpc('bill_change_order', asked)
    return press(scene, 'extra work', asked.p_invoice, write, scene.books.forExtra(extra.job, extra))
  },

  /** What was agreed on stays so, and is drawn with the rest of the contract. */
  async 'delete extra work'({ extras, business }, choose) {
    const extra = pick(extras, choose, ({ isDeleted }) => !isDeleted)
    if (!extra) return
    const { job, isAgreed } = extra
    return change('extra work deleted', business.office.from('change_orders').delete().eq('id', extra.id), () => {
      extra.isDeleted = true
      // Only what was never agreed on leaves the job. `scene.extras` keeps the object in either
      // case, marked as deleted.
      if (!isAgreed) job.extras.splice(job.extras.indexOf(extra), 1)
    })
  },
  /** The form of a project holds the contract with its extra work. */
  async 'change contract'({ jobs, extras, business }, choose) {
    const job = pick(jobs, choose, (one) => one.isProject || one.extras.length)
    if (!job) return
    // A function, so that the read and the update each start a query of their own.
    const row = () => business.office.from('jobs')
    const { data } = await row().select('contract_value').eq('id', job.id).single().throwOnError()
    // The stored contract is the starting point, and a missing one counts as 0, so 500 more gives
    // 500. Lowering it to nothing or below ends the step.
    const contract = Math.round(Number(data.contract_value) + [500, -500, 2000][choose(3)]!)
    if (contract <= 0) return
    const write = row().update({ contract_value: contract }).eq('id', job.id)
    return change(`contract of ${job.name} changed to ${dollars(contract)}`, write, () => {
      // Extra work that was agreed on and later deleted is counted too, as it remains part of the
      // contract.
      const more = extras.reduce((sum, one) => sum + (one.job === job && one.isAgreed ? one.price : 0), 0)
      // A contract of 2500 with 700 of agreed extras leaves the job 1800 of its own. If the extras
      // exceed the contract, it is 0 and not negative.
      const price = Math.max(0, Math.round((contract - more) * 100) / 100)
      // Nothing left is passed on as a blank, not as a price of 0, so the job ends up with no
      // price or with the catalogue's.
      job.price = priceOf(price || null, job.name, job.estimate)
    })
  },
  async 'close project'({ jobs, business }, choose) {
    const job = pick(jobs, choose, (one) => one.isProject && !one.isClosed)
    if (!job) return
    const write = business.office.from('jobs').update({ closed: true }).eq('id', job.id)
    return change(`${job.name} closed`, write, () => Object.assign(job, { isClosed: true }))
  },

  async plan(scene, choose) {
    const { business, customers, plans } = scene
    const offer = offerBy(scene, choose)
    const customer = offer?.customer ?? customerBy(scene, choose).id
    const [id, name, price] = [uuid(), `plan ${plans.length + 1}`, typedBy(choose, offer)]
    const row = {
      id,
      employer: business.owner,
      customer_name: customers.find((one) => one.id === customer)!.name,
      customer_id: customer,
      title: name,
      frequency: 'weekly',
      weekday: 0,
      start_date: day(-99),
      price,
      source_estimate_id: offer?.id ?? null,
    }
    // For a plan a blank counts as 0 and so never reaches the catalogue, although the row itself
    // keeps the blank. `days` counts the visits done so far.
    const made: Round = { id, name, customer, estimate: offer, price: priceOf(price ?? 0, name, offer), days: 0 }
    return change(said(name, price, scene, offer), business.office.from('service_schedules').insert(row), () =>
      plans.push(made),
    )
  },
  async 'day of a plan'({ plans, business }, choose) {
    const plan = pick(plans, choose)
    if (!plan) return
    const { owner: employer, office } = business
    // Visits lie a week apart, the first at -90 and the next at -83, all after the plan's start at
    // -99. The counter moves in the callback, so the following visit gets a date of its own.
    const row = { employer, schedule_id: plan.id, visit_date: day(-90 + 7 * plan.days), status: 'done' }
    return change(`a day of ${plan.name} done`, office.from('service_visits').insert(row), () => plan.days++)
  },
  async 'bill plans'(scene, choose) {
    const { business, plans, books } = scene
    const { id: customer_id, name: customer_name } = customerBy(scene, choose)
    const { data } = await business.office.rpc('visits_to_bill', { p_business: business.owner }).throwOnError()
    const planOf = ({ schedule_id }: any) => plans.find(({ id }) => id === schedule_id)
    // One invoice has one customer, so only the days of that customer's plans are taken. Days
    // whose plan the scene doesn't know drop out here too, which is what lets the lookups below do
    // without a check.
    const ready = (data as any[]).filter((one) => planOf(one)?.customer === customer_id)
    if (!ready.length) return
    // Prices are read from the stored plans, because the scene holds undefined for a plan that
    // follows its estimate.
    const { data: stored } = await business.office
      .from('service_schedules')
      .select('id, price')
      .in(
        'id',
        plans.map(({ id }) => id),
      )
      .throwOnError()
    // The visit's own price comes first, then its plan's, then 0. With `??` a price of 0 stands
    // and isn't passed over. Within this step the name hides the `priceOf` above.
    const priceOf = (visit: any) => visit.price ?? stored.find(({ id }) => id === visit.schedule_id)!.price ?? 0
    const line_items = ready.map((visit) => ({
      desc: 'Visit',
      qty: 1,
      rate: priceOf(visit),
      tax: 0,
      amount: priceOf(visit),
    }))
    const p_invoice = { id: uuid(), owner: business.owner, customer_name, customer_id, issued_on: day(0), line_items }
    const write = business.office.rpc('bill_visits', { p_invoice, p_visits: ready.map(({ id }) => id) })
    // The books get the plans instead of the prices just read, so their expectation doesn't rest
    // on the lines sent to the database.
    const expected = books.forDays(
      customer_id,
      ready.map((one) => ({ id: one.id, plan: planOf(one)! })),
    )
    return press(scene, `${ready.length} days of plans`, p_invoice.id, write, expected)
  },
} satisfies Record<string, Step>

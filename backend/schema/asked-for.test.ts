/*
 * Bills the same work for new customers along different routes and checks that each route ends in
 * the same sum asked. A table pairs an expected total with its roads, and a road drives the
 * customer helper, which stores estimates, visits, projects and orders and bills them through the
 * backend's procedures. A refusal of a known kind comes back as text instead of failing the step,
 * so roads may repeat or race their steps. Afterwards the invoices that are not void are added up,
 * with their tax. Backend, firm and catalogue are shared, so only the customer keeps one road's
 * sums apart from another's.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { optionOf } from '../../src/sales/estimates/builder/row'
import { copied } from '../../src/sales/invoices/copied'
import { totalsOf } from '../../src/sales/tax'
import { convert } from '../../src/warehouse/work-orders/billing'
import { type Client, startBackend, type TestBackend } from '../../tests/backend'
import { day, firm, idOf } from '../seed/world'

// What a customer is asked for, by each way that leads there. Every step is the one that a page takes.
let backend: TestBackend
let office: Client

beforeAll(async () => {
  backend = await startBackend()
  office = backend.client('owner')
  // The expected totals rest on these rates: net work of 1,000 is asked for as 1,050, and the tax
  // in a total is that total divided by 21.
  const taxes = `update client_settings set province = 'Alberta', gst_rate = 5, pst_rate = 0 where client_id = $1`
  await backend.sql(taxes, [firm])
  await backend.sql(
    `insert into items (owner, name, unit, rate) values ($1, 'Tune-up', 'Each', 150), ($1, 'Helper', 'Hour', 90), ($1, 'Odd jobs', 'Each', 0)`,
    [firm],
  )
  // What it cost before, and is sold for no more.
  await backend.sql(
    `insert into items (id, owner, name, rate, is_active) values ('00000000-0000-4000-8000-000000000001', $1, 'Tune-up', 120, false)`,
    [firm],
  )
})
// The optional call matters when the start itself failed: the backend is then still undefined, and
// a second error here would hide the first.
afterAll(() => backend?.close())

/**
 * How an estimate departs from the plain one. The lines are net rates that replace the single
 * default line, the discount is a percentage, and the project is the id of a job that the estimate
 * names.
 */
interface Sold {
  lines?: number[]
  discount?: number
  gst?: number
  project?: string
}
type Line = { desc: string; rate: number; amount: number; qty: number; gst: boolean; pst: boolean }
/**
 * Only thenable, because the query builders are awaited directly. A failure arrives in the error
 * field unless throwOnError was asked for, and that lets a refusal be inspected.
 */
type Answer = PromiseLike<{ data: any; error: { message: string } | null }>

/** Why there may be no invoice: somebody has asked for that, or the page has to be read again. */
const REFUSED =
  /^this visit is on invoice INV-\d+ already|^This estimate has already been converted to invoice INV-\d+|^Estimate .* is billed in full|^This work order was changed/

/** A customer whom nobody has done anything for yet. Steps that bill answer the id of their invoice, or which one has billed it. */
class Customer {
  readonly id = crypto.randomUUID()
  /**
   * Part of the id makes the name distinct, so it can also serve as the name of a catalogue item
   * that belongs to one road alone.
   */
  readonly name = `Ann ${this.id.slice(0, 8)}`

  /**
   * The row is spread after the new id, so an id in the row wins in the table while the answer is
   * still the generated one. A caller that brings its own id, as for the customer row, must go on
   * using that and not the answer.
   */
  async add(table: string, row: object): Promise<string> {
    const id = crypto.randomUUID()
    await office
      .from(table as 'jobs')
      .insert({ id, ...row } as never)
      .throwOnError()
    return id
  }
  /**
   * Picks the invoice id before the call, so a success needs nothing from the reply. An error must
   * match one of the known refusals or the test fails here; its message is then returned in place
   * of an id, and callers tell the two apart by comparing or matching the text.
   */
  private async bill(step: (invoice: string) => Answer): Promise<string> {
    const id = crypto.randomUUID()
    const { error } = await step(id)
    if (error) expect(error.message).toMatch(REFUSED)
    return error?.message ?? id
  }
  private get named() {
    return { customer_id: this.id, customer_name: this.name }
  }

  /**
   * Builds the columns of an estimate through the same function as the builder page. The net
   * amount counts only where no lines are given, so a caller with lines of 600 and 400 has to keep
   * its 1,000 in step by hand.
   */
  private offered(net: number, { lines = [net], discount, gst }: Sold = {}) {
    const items = lines.map((rate, at) => {
      return { desc: `Work ${at + 1}`, description: '', qty: '1', rate: `${rate}`, gst: true, pst: false }
    })
    // The form holds text, and an empty field differs from a zero: a missing rate becomes an empty
    // string, while a rate of 0 becomes "0" and is taken as typed.
    const typed = {
      label: '',
      disc: `${discount ?? ''}`,
      gstRate: `${gst ?? ''}`,
      pstRate: '',
      ship: '',
      adj: '',
      items,
    }
    const option = optionOf(typed, 0, { province: 'Alberta', country: 'Canada', rates: { gst: 5, pst: 0 } })
    // These fields stay inside the option and are left out of the row itself; what remains is
    // spread beside the options as columns of the estimate.
    const { label, discount_pct, discount_amount, shipping, adjustment, ...first } = option
    return { options: [option] as any, ...first } as any
  }
  /**
   * Stored as already sent and with a share token, because accept looks that token up to act as
   * the customer.
   */
  async estimate(net: number, sold: Sold = {}): Promise<string> {
    const token = { share_token: crypto.randomUUID(), status: 'sent', job_id: sold.project ?? null }
    return this.add('estimates', { owner: firm, ...this.named, ...token, ...this.offered(net, sold) })
  }
  /**
   * Replaces the option and the sums with one undiscounted line. Status, token and links are not
   * part of the update, so orders and plans made from the estimate still point to it.
   */
  async reprice(estimate: string, net: number): Promise<void> {
    await office.from('estimates').update(this.offered(net)).eq('id', estimate).throwOnError()
  }
  async accept(estimate: string, byChoice = false): Promise<void> {
    const { data } = await office.from('estimates').select('share_token').eq('id', estimate).single()
    // The answer is given by a client without a role, which has nothing but the token; the office
    // only looked the token up.
    const [visitor, tok] = [backend.client(), data!.share_token!]
    const { data: isTaken } = byChoice
      ? await visitor.rpc('estimate_choose', { tok, opt: 0, p_name: 'Ann' })
      : await visitor.rpc('estimate_respond', { tok, action: 'accept', p_name: 'Ann' })
    expect(isTaken).toBe(true)
  }
  convert = (p_estimate: string) =>
    this.bill((p_invoice) => office.rpc('convert_estimate', { p_estimate, p_option: 0, p_invoice }))
  /**
   * The share is a percentage of the estimate: 30 on an estimate of 10,000 asks for 3,000 before
   * tax.
   */
  deposit = (p_estimate: string, p_pct: number) =>
    this.bill((p_invoice) => office.rpc('bill_estimate_deposit', { p_estimate, p_pct, p_invoice }))

  /** As the dialog stores it: without a price where the field is empty. */
  visit(price: number | null, estimate: string | null = null, name = 'Visit'): Promise<string> {
    // The link to the estimate is a field of its own, so a visit can carry a typed price, an
    // estimate, both or neither. The cases below depend on telling a null price from a price of 0.
    const planned = { scheduled_date: day(0), source_estimate_id: estimate }
    return this.add('jobs', { employer: firm, ...this.named, name, contract_value: price, ...planned })
  }
  billVisit = (p_job: string) => this.bill((p_invoice) => office.rpc('bill_job', { p_job, p_invoice }))

  /**
   * Lives in the same table as a visit, but has a contract value from the start and no scheduled
   * date. That is why draw and extra accept the id of either.
   */
  project(contract_value: number, progress = 0): Promise<string> {
    return this.add('jobs', { employer: firm, ...this.named, name: 'Barn', status: 'Active', contract_value, progress })
  }
  /**
   * Progress is the share of the whole reached so far, not a step: 50 and then 100 bills two
   * halves. It has to be saved first, since the call that draws carries no percentage.
   */
  async draw(p_job: string, progress: number): Promise<string> {
    await office.from('jobs').update({ progress }).eq('id', p_job).throwOnError()
    const asked = { p_job, p_issued_on: day(0), p_customer_name: this.name, p_customer: this.id }
    return this.bill((p_invoice) => office.rpc('draw_progress', { ...asked, p_invoice }))
  }
  /**
   * Goes in as pending and is approved by a second write, so that the approval is a change of
   * status on an existing row.
   */
  async extra(job_id: string, amount: number): Promise<string> {
    const id = await this.add('change_orders', {
      employer: firm,
      job_id,
      title: 'Tap',
      amount,
      status: 'pending_client',
    })
    await office.from('change_orders').update({ status: 'approved' }).eq('id', id).throwOnError()
    return id
  }
  billExtra = (p_change_order: string) =>
    this.bill((p_invoice) => office.rpc('bill_change_order', { p_change_order, p_invoice }))

  /**
   * Sends a line but no totals. The job is optional; with one, the invoice counts among what was
   * billed for that job.
   */
  byHand(rate: number, job_id: string | null = null): Promise<string> {
    const line_items = [{ desc: 'Work', qty: 1, rate, amount: rate, gst: true, pst: false }]
    return this.bill((id) =>
      office.rpc('make_invoice', { p_invoice: { id, owner: firm, ...this.named, job_id, line_items } }),
    )
  }

  /**
   * Stores a weekly plan and answers a function that completes and bills its next days. Extra
   * fields in the last argument are written on each visit, for instance a price fixed when the day
   * was done.
   */
  async plan(price: number, source_estimate_id: string, marked = {}): Promise<(days: number) => Promise<string>> {
    const weekly = { frequency: 'weekly', weekday: 0, start_date: day(-120), title: 'Lawn' }
    const plan = { employer: firm, ...this.named, ...weekly, price, source_estimate_id }
    const schedule_id = await this.add('service_schedules', plan)
    // Kept between calls, so bills of 5 and 7 days cover twelve different dates: the first call
    // takes days -103 to -75 and the second -68 to -26. Fifteen days fit before the dates would
    // reach today.
    let week = -110
    return async (days) => {
      const visits: string[] = []
      for (let done = 0; done < days; done++) {
        week += 7
        visits.push(
          await this.add('service_visits', {
            employer: firm,
            schedule_id,
            visit_date: day(week),
            status: 'done',
            ...marked,
          }),
        )
      }
      // One line for each visit, with a description and no rate, so the price has to come from the
      // plan and its estimate and not from this request.
      const line_items = visits.map(() => ({ desc: 'Lawn' }))
      const draft = { owner: firm, ...this.named, line_items }
      return this.bill((id) => office.rpc('bill_visits', { p_invoice: { id, ...draft }, p_visits: visits }))
    }
  }

  /** The crew's order of an estimate. */
  async order(p_estimate: string): Promise<string> {
    // The id is chosen here and returned without reading the reply; a failed call throws, so the
    // id stands for an order that was accepted.
    const p_order = crypto.randomUUID()
    await office.rpc('estimate_to_work_order', { p_estimate, p_option: 0, p_order }).throwOnError()
    return p_order
  }
  /** What the crew did on site, and wrote down there. */
  onSite(job_id: string, rate: number, isSigned: boolean): Promise<string> {
    // Marked as not billed and given a rate, so that it can be billed as it stands. Its order
    // names a job but no estimate, which makes it work on top of a contract.
    const line = { id: 'li_a', description: 'Valve', qty: 1, unit: null, kind: 'material', rate, billed: false }
    const signed = isSigned ? { client_name: 'Ann', client_signed_at: new Date().toISOString() } : {}
    return this.add('work_orders', { employer: firm, job_id, customer_name: this.name, line_items: [line], ...signed })
  }
  /** Bills what the office finds ticked and priced once it has made its changes. */
  async billOrder(
    id: string,
    change: (lines: any[]) => any[] | Promise<any[]> = (lines) => lines,
    most = Infinity,
  ): Promise<string> {
    const { data: order } = await office.from('work_orders').select('*').eq('id', id).single().throwOnError()
    // The change runs between reading the order and billing it, and may itself write to the
    // database. That is how a case makes the copy held here out of date.
    const lines = await change(order!.line_items as any[])
    // This is the imported function, not the method of the same name, which would need "this".
    // With a limit of 1 the first line is billed and the others are passed as left over; the
    // default of Infinity leaves none over.
    const made = convert([], lines.slice(0, most), lines.slice(most))
    // A string here says why there is nothing to bill. It goes back to the caller before any call
    // is made, and so without the check against the known refusals.
    if (typeof made === 'string') return made
    // Sends the version that was read along with the lines. If the order changed in the meantime,
    // the call is refused and the message is what the caller gets.
    return this.bill((p_invoice) =>
      office.rpc('convert_workorder_to_invoice', {
        p_wo_id: id,
        p_owner: firm,
        p_customer: this.name,
        p_customer_id: this.id,
        p_subject: 'Order',
        p_job_id: order!.job_id as string,
        p_inv_items: made.items,
        p_subtotal: made.subtotal,
        p_wo_lines: made.lines as any,
        p_status: made.status,
        p_decided_by: 'Maren',
        p_version: order!.lines_version,
        p_invoice,
      }),
    )
  }

  /** Changes an invoice as its form does. */
  async correct(id: string, change: (lines: Line[]) => Line[], discount = 0): Promise<void> {
    const { data } = await office.from('invoices').select('line_items').eq('id', id).single().throwOnError()
    const line_items = change(data!.line_items as any)
    const terms = { discount, discountType: 'amt' as const, rates: { gst: 5, pst: 0 }, shipping: 0, adjustment: 0 }
    const { sub, gst, disc, total } = totalsOf(line_items, terms)
    const sums = { sub_total: sub, gst_amount: gst, discount_amount: disc, amount: total }
    await office
      .from('invoices')
      .update({ line_items, ...sums })
      .eq('id', id)
      .throwOnError()
  }

  async copy(id: string): Promise<void> {
    const { data } = await office.from('invoices').select('*').eq('id', id).single().throwOnError()
    // The new id comes after the spread, so it replaces any id among the copied fields and the
    // original is not touched.
    await this.bill((copy) => office.rpc('make_invoice', { p_invoice: { ...copied(data), id: copy } }))
  }

  /** All that was paid for an invoice goes back to the card. Answers what the office is told of it. */
  async refund(id: string): Promise<string> {
    // The invoice leaves its first status before the payment is recorded, and the checkout row
    // takes the invoice's own id, which the two procedures below are then given.
    await office.from('invoices').update({ status: 'unpaid' }).eq('id', id).throwOnError()
    await backend.sql(`insert into card_checkouts (id, invoice_id, account) values ($1, $2::uuid, 'acct')`, [id, id])
    const steps = ['wf.record_card_payment($1, amount)', 'wf.return_card_payment($1, amount, 0)']
    // One after the other, since money can go back only after it was recorded as paid. Both take
    // the full amount from the invoice row.
    for (const step of steps) await backend.sql(`select ${step} from invoices where id = $1::uuid`, [id])
    // The newest notice of this kind is taken whatever customer it belongs to, which holds as long
    // as roads run one at a time.
    const told = `select body from notifications where title like '%Refunded to the card' order by created_at desc limit 1`
    return (await backend.sql(told))[0]!.body
  }

  invoices = async () =>
    (await office.from('invoices').select('*').eq('customer_id', this.id).throwOnError()).data!.filter(
      ({ status }) => status !== 'void',
    )
  /**
   * Rounded to whole cents because adding amounts as floating point numbers can leave a tiny
   * remainder, and the total is later compared exactly.
   */
  asked = async () => Math.round((await this.invoices()).reduce((sum, { amount }) => sum + amount, 0) * 100) / 100
  /** What an estimate has yet to ask for. */
  async left(estimate: string): Promise<number> {
    const { data } = await office.from('estimates').select('*').eq('id', estimate).single().throwOnError()
    // Includes tax. An estimate marked as invoiced has nothing left whatever its figures say;
    // otherwise what was billed is taken off, so 1,050 with 735 billed leaves 315.
    return data!.status === 'invoiced' ? 0 : data!.amount! - data!.deposit_billed!
  }
  /**
   * The invoice that the page shows for a job, or undefined when none is reported, which is also
   * the answer while a billed job has more to ask for.
   */
  async shown(job: string): Promise<string | undefined> {
    return (await office.rpc('job_invoices', { p_jobs: [job] }).throwOnError()).data[0]?.id
  }
}

type Road = (customer: Customer) => Promise<unknown>
type Step = () => Promise<unknown>
/** Two steps, in either order, and by two people at once. */
const inAnyOrder = (steps: (customer: Customer) => Promise<[Step, Step]>): Road[] => [
  ...[0, 1].map((first) => async (customer: Customer) => {
    const both = await steps(customer)
    await both[first]!()
    await both[1 - first]!()
  }),
  async (customer) => Promise.all((await steps(customer)).map((step) => step())),
]

/** A contract of 10,000, half of it drawn before something else is billed and the rest after that. */
const besideAContract = (bill: (customer: Customer, project: string) => Promise<unknown>): Road => {
  return async (customer) => {
    const project = await customer.project(10_000)
    await customer.draw(project, 50)
    await bill(customer, project)
    await customer.draw(project, 100)
  }
}

/** The ways to bill all of an estimate, and all of them at once. */
const carriedOut = (estimate: Road): Road[] => [
  async (customer) => customer.convert((await estimate(customer)) as string),
  async (customer) => customer.billVisit(await customer.visit(null, (await estimate(customer)) as string)),
  async (customer) => customer.billOrder(await customer.order((await estimate(customer)) as string)),
  async (customer) => {
    const offer = (await estimate(customer)) as string
    const [visit, order] = [await customer.visit(null, offer), await customer.order(offer)]
    // Two people each press three buttons, so six calls compete for one estimate. The losers get a
    // refusal as text, and the total must still be that of one invoice for the whole.
    const people = [1, 2].flatMap(() => [
      () => customer.convert(offer),
      () => customer.billVisit(visit),
      () => customer.billOrder(order),
    ])
    await Promise.all(people.map((press) => press()))
  },
]

/**
 * Both visits come from the same estimate of 1,000; the first is priced at 1,000, the second as
 * given, and they are billed in both orders. Together they may ask for no more than the estimate.
 */
const twice = (price: number | null): Road[] =>
  [0, 1].map((first) => async (customer) => {
    const offer = await customer.estimate(1000)
    const visits = [await customer.visit(1000, offer), await customer.visit(price, offer)]
    await customer.billVisit(visits[first]!)
    const last = await customer.billVisit(visits[1 - first]!)
    const rest = await customer.shown(visits[1 - first]!)
    expect(rest, 'the last says so').toBeDefined()
    // The second press either made the invoice that is shown or was told which one has billed the
    // visit already. Both outcomes are accepted, as long as the visit ends up with an invoice.
    if (last !== rest) expect(last).toMatch(/^this visit is on invoice INV-\d+ already/)
  })

/**
 * The amount includes tax and must come out the same for each road of the case. The text is more
 * than a title: the test looks at its ending to decide which tax to expect.
 */
const CASES: [what: string, asked: number, roads: Road[]][] = [
  [
    'a visit at 300, and an estimate of 200 that names it',
    525,
    inAnyOrder(async (customer) => {
      // Here the estimate names the visit, but the visit does not come from the estimate. They are
      // separate work, so 300 and 200 are both asked for: 500 and tax make 525.
      const visit = await customer.visit(300)
      const offer = await customer.estimate(200, { project: visit })
      await customer.accept(offer)
      return [() => customer.billVisit(visit), () => customer.convert(offer)]
    }),
  ],
  [
    'a contract of 10,000, and an estimate of 500 that names the project',
    11_025,
    [besideAContract(async (customer, project) => customer.convert(await customer.estimate(500, { project })))],
  ],
  [
    'the same with an invoice over 700 by hand',
    11_235,
    [besideAContract((customer, project) => customer.byHand(700, project))],
  ],
  [
    'the same with an order from the field over 500, signed or not',
    11_025,
    [true, false].map((isSigned) =>
      besideAContract(async (customer, project) => customer.billOrder(await customer.onSite(project, 500, isSigned))),
    ),
  ],
  [
    'a deposit on the estimate of a contract that is drawn whole',
    10_500,
    [[100], [10, 100]].map((steps) => async (customer: Customer) => {
      const project = await customer.project(10_000)
      await customer.deposit(await customer.estimate(10_000, { project }), 30)
      // The deposit is 3,000 net. Drawn at 10 %, the contract has earned only 1,000, less than was
      // already paid, so the surplus has to carry over to the draw at 100 for the sum to stay at
      // 10,000.
      for (const progress of steps) await customer.draw(project, progress)
    }),
  ],
  [
    'a deposit that a draw took off, and its estimate then',
    12_600,
    [
      async (customer) => {
        const project = await customer.project(10_000)
        const offer = await customer.estimate(2000, { project })
        await customer.deposit(offer, 50)
        // The draw takes the deposit of 1,000 off and asks for 9,000. Converting the estimate must
        // then not take it off again and asks for the full 2,000: 1,000, 9,000 and 2,000 make
        // 12,000, or 12,600 with tax.
        await customer.draw(project, 100)
        await customer.convert(offer)
      },
    ],
  ],
  [
    'an estimate of 1,000 less 10 %',
    945,
    [false, true].flatMap((byChoice) => {
      const accepted =
        (deposit = 0): Road =>
        async (customer) => {
          const offer = await customer.estimate(1000, { lines: [600, 400], discount: 10 })
          await customer.accept(offer, byChoice)
          // A deposit of 0 means that none is billed. With two ways to accept, with and without a
          // deposit, and four ways to bill, the case has sixteen roads.
          if (deposit) await customer.deposit(offer, deposit)
          return offer
        }
      return [...carriedOut(accepted()), ...carriedOut(accepted(30))]
    }),
  ],
  [
    'of the same, the first line of its work order',
    567,
    [
      async (customer) => {
        const offer = await customer.estimate(1000, { lines: [600, 400], discount: 10 })
        // The discount follows the line: 600 less 10 % is 540, or 567 with tax. The whole comes to
        // 945, so 378 is left.
        await customer.billOrder(await customer.order(offer), undefined, 1)
        expect(await customer.left(offer)).toBeCloseTo(378)
      },
    ],
  ],
  [
    'a work order that was made dearer than its estimate of 1,000',
    1260,
    [
      (lines: any[]) => [...lines, { ...lines[0], id: 'li_more', rate: 200 }],
      ([line]: any[]) => [{ ...line, rate: 1200 }],
      ([line]: any[]) => [{ ...line, qty: 1.2 }],
    ].map((change) => async (customer: Customer) => {
      const offer = await customer.estimate(1000)
      await customer.billOrder(await customer.order(offer), change)
      // Each change brings the order to 1,200 net. The extra 200 is billed, and the estimate
      // counts as used up instead of going below zero.
      expect(await customer.left(offer)).toBe(0)
    }),
  ],
  ['an estimate of 1,000 at a tax of 0', 1000, carriedOut((customer) => customer.estimate(1000, { gst: 0 }))],
  [
    'a deposit that went back to the card, and is paid with the next invoice as the office is told',
    1050,
    [
      async (customer) => {
        const offer = await customer.estimate(1000)
        const deposit = await customer.deposit(offer, 50)
        // The amount is read from the notice itself, to show that following its words gives the
        // right total. The pattern takes digits and a point only, so an amount with a thousands
        // separator would not match and the destructuring would throw.
        const [, lower] = (await customer.refund(deposit)).match(/ lower the line by \$([\d.]+)\.$/)!
        await customer.correct(deposit, ([line]) => {
          const rate = line!.rate - Number(lower)
          return [{ ...line!, rate, amount: rate }]
        })
        await customer.convert(offer)
      },
      async (customer) => {
        const offer = await customer.estimate(1000)
        const deposit = await customer.deposit(offer, 50)
        // Converted before the refund, so the deposit has already been taken off the second
        // invoice. The notice then points to the discount, and the deposit's line stays as it is.
        await customer.convert(offer)
        expect(await customer.refund(deposit), 'it was taken off already').toMatch(/under Discount\.$/)
      },
    ],
  ],
  [
    'three days of a weekly plan, after a deposit on its estimate',
    630,
    [[3], [1, 1, 1]].map((bills) => async (customer: Customer) => {
      const offer = await customer.estimate(200)
      await customer.deposit(offer, 50)
      const billDays = await customer.plan(200, offer)
      // The deposit is 100 net and the days come to 600. Taken off once, it leaves 500 for the
      // days, whether they are billed together or one by one.
      for (const days of bills) await billDays(days)
    }),
  ],
  [
    'a season that was billed ahead, and the twelve days of its plan',
    2520,
    [[12], [5, 7]].map((bills) => async (customer: Customer) => {
      const offer = await customer.estimate(2400)
      await customer.convert(offer)
      const billDays = await customer.plan(200, offer)
      // Twelve days at 200 are the 2,400 already billed, so the days add nothing to the sum, also
      // when they are split over two invoices.
      for (const days of bills) await billDays(days)
    }),
  ],
  [
    'the same, and a thirteenth day on an invoice with others',
    2730,
    [[13], [11, 2]].map((bills) => async (customer: Customer) => {
      const offer = await customer.estimate(2400)
      await customer.convert(offer)
      const billDays = await customer.plan(200, offer)
      // Split as 11 and 2, the last invoice holds one day that the season covers and one that it
      // does not. Only the latter adds 200: 2,600 net, or 2,730.
      for (const days of bills) await billDays(days)
    }),
  ],
  [
    'a copy of an invoice that took off what was billed before, be it a season, a visit or a deposit',
    5040,
    (
      [
        async (customer, offer) => {
          await customer.convert(offer)
          return (await customer.plan(200, offer))(12)
        },
        async (customer, offer) => {
          // The visit asks for 1,050 and the order for the remaining 1,470. The copy must not
          // repeat what was taken off there: it asks for the full 2,520, which brings the sum to
          // 5,040.
          await customer.billVisit(await customer.visit(1000, offer))
          return customer.billOrder(await customer.order(offer))
        },
        async (customer, offer) => {
          await customer.deposit(offer, 50)
          return customer.convert(offer)
        },
      ] as ((customer: Customer, offer: string) => Promise<string>)[]
    ).map((last) => async (customer) => customer.copy(await last(customer, await customer.estimate(2400)))),
  ],
  [
    'a day of a plan whose estimate of 200 was corrected to 150 once it was done',
    157.5,
    [
      async (customer) => {
        const offer = await customer.estimate(200)
        // The visit carries its own price of 200, and still the corrected estimate decides: 150
        // and tax make 157.50.
        const billDays = await customer.plan(200, offer, { price: 200 })
        await customer.reprice(offer, 150)
        await billDays(1)
      },
    ],
  ],
  [
    'a work order that the office had open while its estimate of 600 was corrected to 500',
    525,
    [
      async (customer) => {
        const offer = await customer.estimate(600)
        const order = await customer.order(offer)
        // The estimate is corrected after the lines were read, so this attempt holds the price of
        // 600 and must be turned down. The next call reads the order again and bills 500.
        const late = await customer.billOrder(order, async (lines) => {
          await customer.reprice(offer, 500)
          return lines
        })
        expect(late).toMatch('Reopen it')
        await customer.billOrder(order)
      },
    ],
  ],
  [
    'an estimate that is billed before its visit is planned',
    1050,
    [
      async (customer) => {
        const offer = await customer.estimate(1000)
        const invoice = await customer.convert(offer)
        const visit = await customer.visit(1000, offer)
        // The visit was planned after the invoice was made, yet it has to show that invoice and
        // refuse a second one, since both lead to the same estimate.
        expect(await customer.shown(visit)).toBe(invoice)
        expect(await customer.billVisit(visit)).toMatch(/^this visit is on invoice INV-\d+ already/)
      },
    ],
  ],
  [
    'a visit whose price of 2,930 was typed over the 1,465 of its estimate',
    3076.5,
    inAnyOrder(async (customer) => {
      const offer = await customer.estimate(1465)
      const visit = await customer.visit(2930, offer)
      // The typed price is the whole of the work, not an addition to the estimate. With the
      // estimate first, 1,465 is billed and the visit asks for the other 1,465; the sum is 2,930
      // in either order.
      return [() => customer.billVisit(visit), () => customer.convert(offer)]
    }),
  ],
  [
    'a visit whose price of 700 was typed over the 1,000 of its estimate',
    735,
    [
      async (customer) => {
        const offer = await customer.estimate(1000)
        await customer.billVisit(await customer.visit(700, offer))
        expect(await customer.left(offer)).toBeCloseTo(315)
      },
    ],
  ],
  ['two visits from one estimate of 1,000', 1050, [...twice(1000), ...twice(500), ...twice(null)]],
  [
    'a visit with a typed price of 0, whatever the catalogue says',
    0,
    [async (customer) => customer.billVisit(await customer.visit(0, null, 'Tune-up'))],
  ],
  [
    'a visit at 2,000 with a deposit of 500 by hand',
    2100,
    [
      async (customer) => {
        const visit = await customer.visit(2000)
        // An invoice by hand for the same job counts as paid in advance, so the visit asks for the
        // remaining 1,500 and not for 2,000.
        await customer.byHand(500, visit)
        await customer.billVisit(visit)
      },
    ],
  ],
  ...(
    [
      ['a discount of 500 on the first draw of 10,000', 9975, (lines) => lines, 500],
      ['a first draw whose line was lowered by 1,000', 10_500, ([line]) => [{ ...line!, rate: 4000, amount: 4000 }]],
      [
        'a line of 500 that was added to the first draw',
        11_025,
        ([line]) => [line!, { desc: 'Extra', qty: 1, rate: 500, amount: 500, gst: true, pst: false }],
      ],
    ] as [string, number, (lines: Line[]) => Line[], number?][]
  ).map(([what, asked, change, discount]): (typeof CASES)[0] => [
    what,
    asked,
    [
      async (customer) => {
        const project = await customer.project(10_000)
        // A discount is given away for good: 4,500 and then 5,000. A lowered line is caught up by
        // the last draw: 4,000 and then 6,000. An added line is no part of the contract: 5,500 and
        // then 5,000.
        await customer.correct(await customer.draw(project, 50), change, discount)
        await customer.draw(project, 100)
      },
    ],
  ]),
  [
    'a visit at 1,000 with extra work of 400',
    1470,
    [
      async (customer, visit = customer.visit(1000)) => {
        // The parameter's default is a promise that is started once, so both awaits yield the same
        // visit.
        await customer.extra(await visit, 400)
        await customer.billVisit(await visit)
      },
      ...[
        (customer: Customer, _visit: string, extra: string) => customer.billExtra(extra),
        (customer: Customer, visit: string) => customer.draw(visit, 100),
        (customer: Customer, visit: string) => customer.billVisit(visit),
      ].map((bill) => async (customer: Customer) => {
        const visit = await customer.visit(1000)
        await customer.billVisit(visit)
        const extra = await customer.extra(visit, 400)
        // Approving extra work reopens a visit that was billed in full: no invoice is shown until
        // the 400 is billed too, by any of the three ways.
        expect(await customer.shown(visit), 'there is more to ask for').toBeUndefined()
        await bill(customer, visit, extra)
        expect(await customer.shown(visit)).toBeDefined()
      }),
    ],
  ],
  [
    'a visit at 150 by the catalogue, which rises before the last of it and its extra work of 400 is billed',
    577.5,
    (
      [
        async (customer, visit) => {
          await customer.billVisit(visit)
          await customer.extra(visit, 400)
        },
        async (customer, visit) => {
          await customer.extra(visit, 400)
          await customer.draw(visit, 50)
        },
        async (customer, visit) => {
          await customer.extra(visit, 400)
          await customer.draw(visit, 100)
        },
      ] as ((customer: Customer, visit: string) => Promise<void>)[]
    ).map((begin) => async (customer) => {
      // The item takes the customer's id, so the second call updates the same row and the price
      // rises instead of a second item appearing.
      const price = (rate: number) =>
        office.from('items').upsert({ id: customer.id, owner: firm, name: customer.name, rate }).throwOnError()
      await price(150)
      const visit = await customer.visit(null, null, customer.name)
      await begin(customer, visit)
      await price(180)
      // The visit keeps the 150 it was begun at although the catalogue now says 180: 550 net with
      // the extra work. The second press must add nothing.
      for (const _press of [1, 2]) await customer.billVisit(visit)
    }),
  ],
  [
    'a visit that was priced at 500 on its draft, and extra work of 300, once somebody types the contract',
    840,
    [
      async (customer) => {
        const visit = await customer.visit(null)
        const draft = await customer.billVisit(visit)
        await customer.correct(draft, ([line]) => [{ ...line!, rate: 500, amount: 500 }])
        await customer.extra(visit, 300)
        // The typed contract stands for the whole: after 500 on the corrected draft, 300 remains,
        // so the sum is 800 and not 1,100.
        await office.from('jobs').update({ contract_value: 800 }).eq('id', visit).throwOnError()
        await customer.billVisit(visit)
      },
      async (customer) => {
        const visit = await customer.visit(null)
        const draft = await customer.billVisit(visit)
        await office.from('jobs').update({ contract_value: 800 }).eq('id', visit).throwOnError()
        await customer.correct(draft, ([line]) => [{ ...line!, rate: 800, amount: 800 }])
        await customer.billVisit(visit)
      },
    ],
  ],
  [
    'two deposits that make up an estimate of 1,000',
    1050,
    [
      async (customer) => {
        const offer = await customer.estimate(1000)
        const taxes = async () => {
          const asked = { p_owner: firm, p_from: null, p_to: null, p_today: day(0) }
          return (await office.rpc('business_report', asked as never)).data as any
        }
        // The report covers the whole firm, including what earlier cases left behind, so only the
        // difference is compared: two deposits of 500 net carry 25 of tax each.
        const before = (await taxes()).gst_collected
        for (const _half of [1, 2]) await customer.deposit(offer, 50)
        for (const { id, amount } of await customer.invoices()) {
          await office.from('invoices').update({ status: 'unpaid' }).eq('id', id)
          const payment = { p_payment: crypto.randomUUID(), p_amount: amount, p_method: 'Cheque', p_paid_on: day(0) }
          await office.rpc('record_invoice_payment', { p_invoice: id, ...payment }).throwOnError()
        }
        expect((await taxes()).gst_collected - before).toBeCloseTo(50)
        expect(await customer.left(offer)).toBe(0)
      },
    ],
  ],
  [
    'four hours on a visit that has a price in the catalogue',
    157.5,
    [
      async (customer) => {
        const visit = await customer.visit(null, null, 'Tune-up')
        const byTheHour = await customer.visit(null, null, 'Helper')
        const unpriced = await customer.visit(null, null, 'Odd jobs')
        for (const job_id of [visit, byTheHour, unpriced]) {
          // The order of these keys matters, because their values are passed as the numbered
          // parameters of the statement.
          const worked = { employer: firm, worker: idOf('crew'), job_id, clock_in: `${day(-1)}T08:00Z` }
          await backend.sql(
            `insert into time_entries (employer, worker, job_id, clock_in, clock_out) values ($1, $2, $3, $4, $4::timestamptz + interval '4 hours')`,
            Object.values(worked),
          )
        }
        const held = async () => {
          const { data } = await office.rpc('unbilled_time', { p_employer: firm })
          return [visit, byTheHour, unpriced].map((id) => (data as any[]).find(({ job_id }) => job_id === id)?.held)
        }
        // "price" marks hours held back because the visit is sold at a fixed price. A null means
        // listed but not held, as for the item sold by the hour and the one with a rate of 0.
        expect(await held()).toEqual(['price', null, null])
        for (const done of [visit, unpriced]) await customer.billVisit(done)
        // Undefined means that the job is no longer in the list: billing the fixed price settled
        // its hours. The visit without a price was billed too, but its hours stay open.
        expect(await held()).toEqual([undefined, null, null])
      },
    ],
  ],
]

test.each(CASES)('%s', async (what, asked, roads) => {
  for (const [at, road] of roads.entries()) {
    // Each road gets its own customer, so the sum below holds only what that road billed. The
    // number of the way in the message tells which road failed.
    const customer = new Customer()
    await customer.add('customers', { id: customer.id, owner: firm, name: customer.name })
    await road(customer)
    expect(await customer.asked(), `way ${at + 1}`).toBe(asked)
    const taxes = (await customer.invoices()).reduce((sum, { gst_amount }) => sum + gst_amount!, 0)
    // With a rate of 5 %, tax is one part in 21 of the total, so 1,050 holds 50. Comparing it
    // separately catches invoices whose amounts add up while a deposit's tax is counted twice.
    expect(taxes, 'each is reported once').toBeCloseTo(what.endsWith('at a tax of 0') ? 0 : asked / 21)
  }
})

test('an answer stands when the office corrects a slip in the name of its customer', async () => {
  const customer = new Customer()
  await customer.add('customers', { id: customer.id, owner: firm, name: customer.name })
  const offer = await customer.estimate(1000)
  await customer.accept(offer)
  // Only the name changes, after the customer has answered. The status, the answer and the amount
  // agreed to must survive that, and the estimate must still convert to the full 1,050.
  await office.from('estimates').update({ customer_name: 'Anne' }).eq('id', offer).throwOnError()
  const { data } = await office.from('estimates').select('status, response, response_amount').eq('id', offer).single()
  expect(data).toEqual({ status: 'accepted', response: 'accepted', response_amount: 1050 })
  await customer.convert(offer)
  expect(await customer.asked()).toBe(1050)
})

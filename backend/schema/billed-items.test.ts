/*
 * Checks on a real database that work is billed once, that it is free again when its invoice goes,
 * and that sums, taxes and deposits come out right. `KINDS` describes each billable thing by how
 * to create, bill and question it, and the parametrised tests run the same story over the whole
 * table, while later tests borrow single entries for their own cases. Callers choose the invoice
 * ids, so a test can look up or void an invoice without reading the answer. One backend serves the
 * whole file: records and business settings outlast the test that wrote them, so tests make fresh
 * records and set the rates they depend on.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Client, idOf, startBackend, type TestBackend } from '../../tests/backend'
import { firm } from '../seed/world'

let backend: TestBackend
let office: Client

beforeAll(async () => {
  backend = await startBackend()
  office = backend.client('bookkeeper')
})
// If `startBackend` fails, `backend` is still undefined here, and the `?.` keeps that first error
// from being joined by a second.
afterAll(() => backend?.close())

/**
 * `PromiseLike` covers both the promises of the async `bill` methods and the awaitable builders
 * that `rpc` returns directly.
 */
type Answer = PromiseLike<{ data: any; error: { message: string } | null }>

/** Something that can be billed: how it comes to be, which step bills it, and what it says of itself once it is billed. */
interface Kind {
  /**
   * Creates a fresh record and gives its id, so repeated calls don't compete for the same work.
   */
  record(): Promise<string>
  /**
   * The caller picks the invoice's id. A refusal has to show up in `error`, because the tests
   * count winners by its absence.
   */
  bill(record: string, invoice: string): Answer
  /** What pages read of it, as SQL about the row `$1`. */
  says: string
  /**
   * What `says` yields before billing, and again once the invoice is deleted or void; `billed` is
   * what it yields in between.
   */
  open: unknown
  billed: unknown
}

/**
 * Inserts one row past the clients' access rules and returns its id. Values travel as parameters,
 * three fields giving `$1, $2, $3`, but table and column names are pasted into the SQL, so they
 * must come from the test itself. The table needs an `id` column.
 */
const put = async (table: string, fields: Record<string, unknown>) => {
  const names = Object.keys(fields)
  const [row] = await backend.sql<{ id: string }>(
    `insert into ${table} (${names.join(', ')}) values (${names.map((_name, at) => `$${at + 1}`).join(', ')}) returning id`,
    Object.values(fields),
  )
  return row!.id
}
/**
 * `fields` is spread last, so a test can replace the employer or set `contract_value` to null.
 */
const job = (fields = {}) => put('private.jobs', { employer: firm, name: 'Pump', contract_value: 100, ...fields })
/** What a customer has agreed to: `amount` with 5 % tax. */
const accepted = (number: string, amount: number, fields = {}) => {
  // Takes the tax back out of a total that includes it: 105 - 105 / 1.05 = 5, and 210 holds 10.
  const taxes = { gst_pct: 5, gst_amount: amount - amount / 1.05 }
  return put('estimates', {
    owner: firm,
    number,
    amount,
    ...taxes,
    status: 'accepted',
    responded_at: new Date(),
    ...fields,
  })
}
/**
 * The least that an invoice needs: an id, a business and one line. The amount is before tax, so
 * 100 becomes an invoice of 105 where the rate is 5 %.
 */
const draft = (id: string, amount = 100) => ({ id, owner: firm, line_items: [{ desc: 'Work', amount, rate: amount }] })
const line = { id: 'a', description: 'Trap', qty: 1, rate: 100, kind: 'material', billed: false, invoice_id: null }

const KINDS: Record<string, Kind> = {
  shift: {
    // Each shift gets a job of its own, since `bill` finds it again among the unbilled time by
    // `job_id` alone.
    record: async () =>
      put('time_entries', {
        employer: firm,
        worker: idOf('crew'),
        job_id: await job(),
        clock_in: '2026-03-02T08:00Z',
        clock_out: '2026-03-02T10:00Z',
      }),
    async bill(record, invoice) {
      const [shift] = await backend.sql('select job_id from time_entries where id = $1', [record])
      const { data } = await office.rpc('unbilled_time', { p_employer: firm })
      const own = data.filter(({ job_id }: any) => job_id === shift!.job_id)
      // A slower caller may already find the time gone from the list. That counts as a refusal, so
      // it is given the shape of an error instead of sending `bill_work` an empty list.
      if (!own.length) return { data: null, error: { message: 'billed' } }
      const answer = await office.rpc('bill_work', { p_invoice: draft(invoice), p_time: own, p_expenses: [] })
      // An answer without data means that nothing was billed, even if it has no error. Passed on
      // as it is, the loser of a race would be counted as a second winner.
      return answer.data ? answer : { data: null, error: answer.error ?? { message: 'billed' } }
    },
    says: 'select told.billed(t) as says from time_entries t where id = $1',
    open: false,
    billed: true,
  },
  expense: {
    record: () =>
      put('expenses', { client_id: firm, vendor: 'Pipe', amount: 100, spent_on: '2026-03-01', billable: true }),
    async bill(id, invoice) {
      const p_expenses = [{ id, amount: 100 }]
      // The same reading as for shifts: no data is a refusal, with or without an error of its own.
      const answer = await office.rpc('bill_work', { p_invoice: draft(invoice), p_time: [], p_expenses })
      return answer.data ? answer : { data: null, error: answer.error ?? { message: 'billed' } }
    },
    says: 'select told.billed(e) as says from expenses e where id = $1',
    open: false,
    billed: true,
  },
  'line of a work order': {
    record: () => put('work_orders', { employer: firm, line_items: JSON.stringify([line]) }),
    async bill(record, p_invoice) {
      // The version is read before the conversion and sent along with the new lines. Two callers
      // at once can therefore both hold the same version, and still only one may get an invoice.
      const [order] = await backend.sql('select lines_version from work_orders where id = $1', [record])
      return office.rpc('convert_workorder_to_invoice', {
        p_wo_id: record,
        p_owner: firm,
        p_customer: 'Ann',
        p_customer_id: null,
        p_subject: 'Trap',
        p_job_id: null,
        p_inv_items: [{ desc: 'Trap', qty: 1, rate: 100, tax: 0, amount: 100 }],
        p_subtotal: 100,
        p_wo_lines: [{ ...line, billed: true }],
        p_status: 'fully_invoiced',
        p_decided_by: 'Maren',
        p_version: order!.lines_version,
        p_invoice,
      })
    },
    says: 'select told.status(o) as says from work_orders o where id = $1',
    open: 'pending_review',
    billed: 'fully_invoiced',
  },
  visit: {
    // The scheduled date is what sets this job apart from the one under `draw`, which has progress
    // instead.
    record: () => job({ scheduled_date: '2026-03-02' }),
    bill: (p_job, p_invoice) => office.rpc('bill_job', { p_job, p_invoice }),
    says: 'select count(*)::int as says from job_invoices(array[$1::uuid])',
    open: 0,
    billed: 1,
  },
  'service visit': {
    // A plan per visit, so that no two records share a schedule or what was paid ahead for it.
    record: async () => {
      const weekly = { employer: firm, customer_name: 'Ann', frequency: 'weekly', price: 100 }
      const plan = await put('private.service_schedules', weekly)
      return put('service_visits', { employer: firm, schedule_id: plan, visit_date: '2026-03-02', status: 'done' })
    },
    async bill(record, invoice) {
      const answer = await office.rpc('bill_visits', { p_invoice: draft(invoice), p_visits: [record] })
      return answer.data ? answer : { data: null, error: answer.error ?? { message: 'billed' } }
    },
    says: 'select told.invoiced(v) as says from service_visits v where id = $1',
    open: false,
    billed: true,
  },
  'change order': {
    record: async () => {
      const order = { employer: firm, job_id: await job(), title: 'Railing', amount: 100, status: 'pending_client' }
      const id = await put('private.change_orders', order)
      // Approval is a separate update after the insert as `pending_client`, so the order takes the
      // step from waiting to approved before anything is billed.
      await backend.sql(`update private.change_orders set status = 'approved' where id = $1`, [id])
      return id
    },
    bill: (p_change_order, p_invoice) => office.rpc('bill_change_order', { p_change_order, p_invoice }),
    says: 'select status as says from change_orders where id = $1',
    open: 'approved',
    billed: 'invoiced',
  },
  draw: {
    // With a contract of 100 and progress at 100 %, the first draw takes everything:
    // `drawn_amount` goes from 0 to 100 and leaves nothing for a second.
    record: () => job({ progress: 100 }),
    bill: (p_job, p_invoice) =>
      office.rpc('draw_progress', {
        p_job,
        p_invoice,
        p_issued_on: '2026-03-09',
        p_customer_name: 'Ann',
        p_customer: null,
      }),
    says: 'select drawn_amount::int as says from jobs where id = $1',
    open: 0,
    billed: 100,
  },
  deposit: {
    record: () => put('estimates', { owner: firm, number: 'EST-9', status: 'sent', sent_at: new Date(), amount: 100 }),
    // 60 % of 100 gives the 60 expected below. Two deposits of that size would come to 120, more
    // than the estimate itself.
    bill: (p_estimate, p_invoice) => office.rpc('bill_estimate_deposit', { p_estimate, p_pct: 60, p_invoice }),
    says: 'select told.deposit_billed(e)::int as says from estimates e where id = $1',
    open: 0,
    billed: 60,
  },
  estimate: {
    record: () => put('estimates', { owner: firm, number: 'EST-9', status: 'sent', sent_at: new Date(), amount: 100 }),
    // The estimate is converted straight from `sent`, so that is also the status it must fall back
    // to when the invoice goes, not `accepted`.
    bill: (p_estimate, p_invoice) => office.rpc('convert_estimate', { p_estimate, p_option: 0, p_invoice }),
    says: 'select status as says from estimates where id = $1',
    open: 'sent',
    billed: 'invoiced',
  },
  callback: {
    record: () => put('callbacks', { employer: firm, title: 'Drip', billable: true }),
    bill: (p_callback, p_invoice) =>
      office.rpc('bill_callback', { p_callback, p_invoice, p_line: 'Drip', p_amount: 100 }),
    says: 'select told.invoice_id(c) is not null as says from callbacks c where id = $1',
    open: false,
    billed: true,
  },
}

// Runs once per entry of `KINDS`. The record is billed three times in a row, each time by two
// callers at once, with a delete and then a void in between to free it.
test.each(Object.entries(KINDS))(
  'a %s is billed by one of two at once, and free again once its invoice is deleted or void',
  async (_name, { record: create, bill, says, open, billed }) => {
    const record = await create()
    const said = async () => (await backend.sql(says, [record]))[0]!.says
    const billOnce = async () => {
      const ids = [crypto.randomUUID(), crypto.randomUUID()]
      // Both calls start before either is awaited. `Promise.all` keeps the order of `ids`, which
      // lets the winner's position in `answers` pick its invoice id below.
      const answers = await Promise.all(ids.map((id) => bill(record, id)))
      expect(answers.filter(({ error }) => !error).length, JSON.stringify(answers)).toBe(1)
      const made = ids[answers.findIndex(({ error }) => !error)]!
      const [invoice] = await backend.sql('select due_on, number, status from invoices where id = $1', [made])
      // `expect.anything()` refuses null, so a due date has to be filled in although no caller
      // sends one.
      expect(invoice).toEqual({ due_on: expect.anything(), number: expect.stringMatching(/^INV-/), status: 'draft' })
      return made
    }
    expect(await said()).toBe(open)
    const first = await billOnce()
    expect(await said()).toBe(billed)
    await office.from('invoices').delete().eq('id', first)
    expect(await said()).toBe(open)

    const second = await billOnce()
    await office.from('invoices').update({ status: 'void' }).eq('id', second)
    expect(await said()).toBe(open)
    const third = await billOnce()
    // The second invoice is void and the third now holds the record. Deleting the void one must
    // not release what it no longer holds, or the work could be billed a fourth time.
    await office.from('invoices').delete().eq('id', second)
    expect(await said(), 'after the void invoice went').toBe(billed)
    await office.from('invoices').delete().eq('id', third)
  },
)

// Voiding gives the claim up and restoring takes it back, which works only while nobody else has
// it. A callback stands in for the other kinds here.
test('an invoice that was void stands again, unless what it asked for is on another by now', async () => {
  const { record: create, bill, says } = KINDS.callback!
  const record = await create()
  const [first, second] = [crypto.randomUUID(), crypto.randomUUID()]
  const set = (id: string, status: string) => office.from('invoices').update({ status }).eq('id', id)
  await bill(record, first)
  await set(first, 'void')
  // Nothing else was billed meanwhile, so the restored invoice must hold the callback again, not
  // merely change its status.
  await set(first, 'unpaid')
  expect(await backend.sql(says, [record])).toEqual([{ says: true }])
  await set(first, 'void')
  await bill(record, second)
  expect((await set(first, 'unpaid')).error?.message).toMatch(/is on invoice INV-\d+ by now/)
  // Leaves the claim in place but without an invoice. The work still counts as billed, and since
  // there is no number to name, the refusal is worded differently.
  await backend.sql('update billed_items set invoice_id = null where invoice_id = $1', [second])
  expect((await set(first, 'unpaid')).error?.message, 'billed without an invoice of ours').toMatch(/so it stays void/)
})

// Either side may win the race, so the test fixes only the number of refusals and their tone:
// exactly one, in words meant for people and not as a raw key or deadlock error.
test.each(Object.entries(KINDS))(
  'of two who restore the invoice of a %s and bill it again at once, one hears why not',
  async (_name, { record: create, bill }) => {
    // Which call gets ahead differs from run to run; five rounds on fresh records give both orders
    // a chance to occur.
    for (let time = 0; time < 5; time++) {
      const [record, first, second] = [await create(), crypto.randomUUID(), crypto.randomUUID()]
      const set = (status: string) => office.from('invoices').update({ status }).eq('id', first)
      await bill(record, first)
      await set('void')
      const answers = await Promise.all([set('unpaid'), bill(record, second)])
      // Mapping a missing message to an empty list drops the successful answer, so only the
      // refusals remain.
      const refused = answers.flatMap(({ error }) => error?.message ?? [])
      expect(refused).toEqual([expect.not.stringMatching(/duplicate key|deadlock/)])
      await office.from('invoices').delete().in('id', [first, second])
    }
  },
)

// Follows a contract of 10000 with extra work of 1000 and 2000 until all 13000 is billed. One
// extra is billed before the first draw, the other after it.
test('extra work that is billed on its own neither holds a draw back nor is drawn again', async () => {
  const project = await job({ contract_value: 10000, progress: 50 })
  const extra = async (amount: number) => {
    const order = { employer: firm, job_id: project, title: 'Railing', amount, status: 'pending_client' }
    const id = await put('private.change_orders', order)
    await backend.sql(`update private.change_orders set status = 'approved' where id = $1`, [id])
    return id
  }
  // Yields undefined when the draw is refused, which is how "nothing to bill" is read below.
  const draw = async () => (await KINDS.draw!.bill(project, crypto.randomUUID())).data?.amount
  const billExtra = async (id: string) => {
    const invoice = crypto.randomUUID()
    await KINDS['change order']!.bill(id, invoice)
    // `sub_total` leaves tax out, so it can be compared with the agreed amounts. With no invoice
    // made, this is NaN and the comparison fails.
    return Number((await backend.sql('select sub_total from invoices where id = $1', [invoice]))[0]?.sub_total)
  }
  const [billed, drawn] = [await extra(1000), await extra(2000)]
  expect(await billExtra(billed)).toBe(1000)
  // Half of the contract and of the extra work that it holds.
  expect(await draw()).toBe(6000)
  // The draw already took half of this extra's 2000, so billing it on its own asks for the other
  // 1000.
  expect(await billExtra(drawn)).toBe(1000)
  expect(await draw()).toBeUndefined()
  await backend.sql('update private.jobs set progress = 100 where id = $1', [project])
  // At 100 % the contract and the second extra come to 12000. The draw took 6000 and the extra's
  // own invoice 1000, which leaves 5000.
  expect(await draw()).toBe(5000)
  const [{ sum } = { sum: 0 }] = await backend.sql('select sum(sub_total)::int from invoices where job_id = $1', [
    project,
  ])
  expect(sum).toBe(13000)
})

// A visit of 100 and extra work of 50, with 5 % tax. Whichever of visit or draw comes first takes
// both parts, 150 × 1.05 = 157.5, unless the extra was billed before it: then 52.5 and 105 stand
// apart. Undefined means that no invoice was made. The names are split at the comma and looked up
// in `KINDS`, so they must match its keys.
test.each([
  ['visit, change order, draw', [157.5, undefined, undefined]],
  ['change order, draw, visit', [52.5, 105, undefined]],
  ['draw, visit, change order', [157.5, undefined, undefined]],
])('extra work makes a project of a visit, and each part of it is billed once: %s', async (order, asked) => {
  const visit = await job({ scheduled_date: '2026-03-02', progress: 100 })
  const fields = { employer: firm, job_id: visit, title: 'Railing', amount: 50, status: 'pending_client' }
  const extra = await put('private.change_orders', fields)
  await backend.sql(`update private.change_orders set status = 'approved' where id = $1`, [extra])
  const billed: (number | undefined)[] = []
  for (const kind of order.split(', ')) {
    const invoice = crypto.randomUUID()
    // A change order is billed by its own id, while visit and draw both take the id of the job.
    await KINDS[kind]!.bill(kind === 'change order' ? extra : visit, invoice)
    billed.push((await backend.sql('select amount::float from invoices where id = $1', [invoice]))[0]?.amount)
  }
  expect(billed).toEqual(asked)
})

test('a visit that was planned from an estimate asks for what its deposit left, and extra work doesn’t hide its price', async () => {
  const offer = await accepted('EST-8', 105)
  const visit = await job({ scheduled_date: '2026-03-02', source_estimate_id: offer })
  // 40 % of 105 is 42, which leaves 63 for the visit. The extra tap has its own invoice and must
  // not change that.
  await office.rpc('bill_estimate_deposit', { p_estimate: offer, p_pct: 40, p_invoice: crypto.randomUUID() })
  const order = { employer: firm, job_id: visit, title: 'Extra tap', amount: 50, status: 'approved' }
  await KINDS['change order']!.bill(await put('private.change_orders', order), crypto.randomUUID())

  const invoice = crypto.randomUUID()
  expect((await KINDS.visit!.bill(visit, invoice)).data).toMatchObject({ amount: 63 })
  const offered = () =>
    backend.sql(
      'select status, told.converted_invoice(e) as invoice, told.deposit_billed(e)::int as paid from estimates e where id = $1',
      [offer],
    )
  // Billing the visit also settles the estimate: it counts as invoiced by this very invoice, and
  // no deposit is left to take off.
  expect(await offered()).toEqual([{ status: 'invoiced', invoice, paid: 0 }])
  expect((await KINDS.estimate!.bill(offer, crypto.randomUUID())).error?.message).toContain('already been converted')
  await office.from('invoices').delete().eq('id', invoice)
  // Deleting the visit's invoice undoes both effects, so the deposit of 42 is available again for
  // the next one.
  expect(await offered()).toEqual([{ status: 'accepted', invoice: null, paid: 42 }])
})

// Options count from zero: option 1 is the one of 691, and 90 % of it is 621.9. With none chosen
// the estimate's own 31 counts, which gives 27.9.
test('deposits follow the option that the customer accepted, and no invoice ends below zero', async () => {
  const options = [{ amount: 31 }, { amount: 691 }].map((option) => ({ ...option, line_items: [] }))
  const offer = { owner: firm, number: 'EST-7', status: 'sent', amount: 31, options: JSON.stringify(options) }
  const deposit = async (chosen_option: number | null) => {
    const id = await put('estimates', { ...offer, chosen_option })
    const { data } = await office.rpc('bill_estimate_deposit', { p_estimate: id, p_pct: 90 })
    return [id, data.amount] as const
  }
  expect((await deposit(1))[1]).toBe(621.9)
  const [open, amount] = await deposit(null)
  expect(amount).toBe(27.9)
  // Lowers the price to 20 after 27.90 was asked for as a deposit. Converting would give an
  // invoice of -7.90, so it is refused with the sum of the deposits.
  await backend.sql('update estimates set options = $2, amount = 20 where id = $1', [
    open,
    JSON.stringify([{ amount: 20 }]),
  ])
  expect((await KINDS.estimate!.bill(open, crypto.randomUUID())).error?.message).toMatch(
    /^The deposits come to \$27.90/,
  )
})

test('an invoice that is written by hand keeps its number and bills the visit that it names', async () => {
  const visit = await job({ scheduled_date: '2026-03-02' })
  // `fields` overrides the draft, and each call has a new id, so a refusal of the second one can
  // only come from the repeated number.
  const make = (fields: object) =>
    office.rpc('make_invoice', { p_invoice: { ...draft(crypto.randomUUID()), ...fields } })
  expect((await make({ number: 'A-77', job_id: visit })).data).toMatchObject({ number: 'A-77', amount: 105 })
  expect((await make({ number: 'A-77' })).error?.message).toBe(
    'There is an invoice A-77 already. Enter another number.',
  )
  expect((await KINDS.visit!.bill(visit, crypto.randomUUID())).error?.message).toContain('on invoice A-77 already')
  // Extra work makes a project of it, which has nothing of the visit left to draw.
  await backend.sql(`update private.jobs set status = 'Active', progress = 100 where id = $1`, [visit])
  expect((await KINDS.draw!.bill(visit, crypto.randomUUID())).error?.message).toContain('Nothing new to bill')
  expect(
    (await backend.client('crew').rpc('make_invoice', { p_invoice: draft(crypto.randomUUID()) })).error?.code,
  ).toBe('42501')
})

// The claim follows `job_id` when an existing invoice is updated, not just when it is made.
// Otherwise the second visit could be billed twice and the first not at all.
test('an invoice that is moved to another visit bills that one, and the first is open again', async () => {
  const [first, second] = [await KINDS.visit!.record(), await KINDS.visit!.record()]
  const id = crypto.randomUUID()
  await office.rpc('make_invoice', { p_invoice: { ...draft(id), job_id: first } })
  await office.from('invoices').update({ job_id: second }).eq('id', id)
  expect((await KINDS.visit!.bill(second, crypto.randomUUID())).error?.message).toContain('already')
  expect((await KINDS.visit!.bill(first, crypto.randomUUID())).data).toMatchObject({ amount: 105 })
})

test('sums follow from lines, rates and customer, and a due date from the business’s terms', async () => {
  const exempt = await put('private.customers', { owner: firm, name: 'Parish', tax_exempt: true })
  // The second line has neither quantity nor amount, and carries an `item` beside its description.
  // Both lines are taxed, on 958 + 42.5 = 1000.5.
  const lines = [
    { desc: 'Hours', qty: 9.58, rate: 100, amount: 958, gst: true, pst: true },
    { item: 'Fuel', desc: 'For the pump', rate: 42.5, gst: true, pst: true },
  ]
  const make = async (fields: object) => {
    const invoice = {
      ...draft(crypto.randomUUID()),
      line_items: lines,
      gst_pct: 5,
      tax_2_pct: 7,
      issued_on: '2026-03-02',
      ...fields,
    }
    const { data } = await office.rpc('make_invoice', { p_invoice: invoice })
    return (await office.from('invoices').select('*').eq('id', data.id).single()).data!
  }
  const made = await make({})
  // "Net 15" are the business's own.
  expect(made).toMatchObject({
    sub_total: 1000.5,
    gst_amount: 50.03,
    tax_2_amount: 70.04,
    amount: 1120.57,
    due_on: '2026-03-17',
  })
  expect(made).toMatchObject({ tax_name: 'GST (5%)', tax_2_name: 'PST (7%)', terms: 'Net 15' })
  // Lines are stored in one shape: `item` moves to `desc`, the old `desc` becomes `description`, a
  // missing quantity counts as 1, and the amount follows from it.
  expect(made.line_items[1]).toEqual({
    desc: 'Fuel',
    description: 'For the pump',
    qty: 1,
    rate: 42.5,
    gst: true,
    pst: true,
    amount: 42.5,
  })
  // The exemption wins over the rates that the invoice itself brings, and terms given on the
  // invoice win over those of the business: 30 days from 2 March is 1 April.
  const free = { amount: 1000.5, tax_total: 0, tax_name: null, customer_name: 'Parish', due_on: '2026-04-01' }
  expect(await make({ customer_id: exempt, terms: 'Net 30' })).toMatchObject(free)
})

test('papers call each tax what its country does, and say where the customer is', async () => {
  const [business, id] = [idOf('other'), crypto.randomUUID()]
  const buyer = await put('private.customers', {
    owner: business,
    name: 'Kew',
    address: '1 Elm',
    city: 'Leeds',
    postal_code: 'LS1',
  })
  // These settings stay in the shared database after the test. The row may exist already, hence
  // the update on conflict.
  await backend.sql(
    `insert into client_settings (client_id, country, gst_rate) values ($1, 'United Kingdom', 20)
     on conflict (client_id) do update set country = excluded.country, gst_rate = 20, pst_rate = null`,
    [business],
  )
  const invoice = { id, owner: business, customer_id: buyer, line_items: [{ desc: 'Pump', rate: 100 }] }
  await backend.client('other').rpc('make_invoice', { p_invoice: invoice })
  expect(await backend.sql('select tax_name, amount::int, customer_address from invoices where id = $1', [id])).toEqual(
    [{ tax_name: 'VAT (20%)', amount: 120, customer_address: '1 Elm\nLeeds, LS1' }],
  )
})

// The page that comes second gets neither an invoice nor an error. An error object would end up in
// the list and fail the comparison.
test('a period of a template is billed once, however many pages try', async () => {
  const template = await put('recurring_invoices', {
    owner: firm,
    subject: 'Watch',
    amount: 10,
    next_run: '2026-01-31',
  })
  const period = { recurring_id: template, recurring_period: '2026-01-31', number: 'REC-1' }
  const bill = () => office.rpc('make_invoice', { p_invoice: { ...draft(crypto.randomUUID(), 10), ...period } })
  const made = (await Promise.all([bill(), bill()])).map(({ data, error }) => error ?? data?.number ?? null)
  // Sorting compares null as the text "null", and capitals come before small letters, so the
  // number is first whichever call won.
  expect(made.sort()).toEqual(['REC-1', null])
})

test('a visit in Quebec is billed with both taxes, its drives with none', async () => {
  const business = idOf('other')
  // Clears the country and rates that the previous test set for the same business, so the taxes
  // must follow from the province.
  await backend.sql(
    `insert into client_settings (client_id, province) values ($1, 'Quebec')
     on conflict (client_id) do update set province = 'Quebec', country = null, gst_rate = null, pst_rate = null`,
    [business],
  )
  const lines = [
    { desc: 'Visit', rate: 187.45 },
    { desc: 'Travel', rate: 10, gst: false },
  ]
  // Calls the function inside the database directly. `jsonb_populate_record` turns the two given
  // fields into an invoice row whose other columns are null.
  const [made] = await backend.sql(
    `select gst_amount::float, tax_2_amount::float, amount::float
     from wf.make_invoice(jsonb_populate_record(null::invoices, jsonb_build_object('owner', $1::uuid, 'line_items', $2::jsonb)))`,
    [business, JSON.stringify(lines)],
  )
  // Only the 187.45 is taxed: 5 % gives 9.37 and 9.975 % gives 18.70. `gst: false` keeps the
  // travel free of the second tax as well, and the total is 197.45 + 9.37 + 18.70 = 225.52.
  expect(made).toEqual({ gst_amount: 9.37, tax_2_amount: 18.7, amount: 225.52 })

  // With `contract_value` null the visit has no price of its own, so price and taxes both come
  // from the estimate. Without a second tax there, none is added now, although the province has
  // one.
  const planned = async (tax_2_amount: number) => {
    const offer = await put('estimates', { owner: business, amount: 105 + tax_2_amount, gst_amount: 5, tax_2_amount })
    const planned = { scheduled_date: '2026-03-02', source_estimate_id: offer, contract_value: null }
    const visit = await job({ employer: business, ...planned })
    const [bill] = await backend.sql(
      'select (wf.bill_visit(v, gen_random_uuid())).amount::float from private.jobs v where id = $1',
      [visit],
    )
    return bill!.amount
  }
  expect([await planned(0), await planned(9.98)], 'as its customer agreed').toEqual([105, 114.98])
})

// A deposit of 126, 60 % of 210, meets visits of 105 each. The first uses up 105 and asks for 0,
// the second has 21 left to take off and asks for 84, the third is billed in full.
test('what was paid ahead for a plan is taken off its first visits, once, and its estimate is billed with them', async () => {
  // Sets the rates outright, because the amounts below depend on exactly 5 % and no second tax.
  await backend.sql('update client_settings set gst_rate = 5, pst_rate = 0 where client_id = $1', [firm])
  const offer = await accepted('EST-6', 210)
  const plan = await put('private.service_schedules', {
    employer: firm,
    customer_name: 'Ann',
    frequency: 'weekly',
    price: 100,
    source_estimate_id: offer,
  })
  const deposit = crypto.randomUUID()
  await office.rpc('bill_estimate_deposit', { p_estimate: offer, p_pct: 60, p_invoice: deposit })
  const visit = async (visit_date: string) => {
    const invoice = crypto.randomUUID()
    const record = await put('service_visits', { employer: firm, schedule_id: plan, visit_date, status: 'done' })
    return [invoice, (await KINDS['service visit']!.bill(record, invoice)).data.amount] as const
  }
  const offered = async () =>
    (
      await backend.sql('select status, told.deposit_billed(e)::int as billed from estimates e where id = $1', [offer])
    )[0]
  const [first, nothing] = await visit('2026-03-02')
  // One visit covers 105 of the 210, so the estimate stays `accepted` and still reports the whole
  // deposit. Both change with the second visit, which completes the sum.
  expect([nothing, await offered()]).toEqual([0, { status: 'accepted', billed: 126 }])
  // Part of this deposit has already lowered a visit's invoice. If it could be deleted now, that
  // reduction would have no payment request behind it.
  const taken = await office.from('invoices').delete().eq('id', deposit)
  expect(taken.error?.message).toMatch(/^This deposit was taken off invoice/)
  // What somebody adds to one visit is no part of the estimate.
  await office.from('invoices').update({ amount: 50 }).eq('id', first)
  expect((await visit('2026-03-09'))[1]).toBe(84)
  expect(await offered()).toEqual({ status: 'invoiced', billed: 0 })
  expect((await visit('2026-03-16'))[1]).toBe(105)
})

test('what an estimate’s invoice asked for is taken off the work once, be it visits of a plan or a project', async () => {
  const converted = async (number: string) => {
    const offer = await accepted(number, 105)
    await KINDS.estimate!.bill(offer, crypto.randomUUID())
    return offer
  }
  // Gives the refusal's message or else the invoice's amount, so one helper serves both the draws
  // that fail and the ones that go through.
  const due = async (bill: (invoice: string) => Answer) => {
    const invoice = crypto.randomUUID()
    const { error } = await bill(invoice)
    return (
      error?.message ?? (await backend.sql('select amount::float from invoices where id = $1', [invoice]))[0]!.amount
    )
  }
  const plan = {
    employer: firm,
    customer_name: 'Ann',
    frequency: 'weekly',
    price: 100,
    source_estimate_id: await converted('EST-3'),
  }
  const schedule_id = await put('private.service_schedules', plan)
  const visit = async (visit_date: string) => {
    const record = await put('service_visits', { employer: firm, schedule_id, visit_date, status: 'done' })
    return due((invoice) => KINDS['service visit']!.bill(record, invoice))
  }
  // The converted estimate asked for 105, exactly one visit. The first is therefore free, and the
  // credit must not be given again to the later ones.
  expect(await visit('2026-03-02')).toBe(0)
  expect([await visit('2026-03-09'), await visit('2026-03-16')]).toEqual([105, 105])

  const project = await job({
    scheduled_date: '2026-03-02',
    source_estimate_id: await converted('EST-2'),
    progress: 100,
  })
  const extraWork = async () => {
    const order = { employer: firm, job_id: project, title: 'Tap', amount: 50, status: 'pending_client' }
    const id = await put('private.change_orders', order)
    await backend.sql(`update private.change_orders set status = 'approved' where id = $1`, [id])
  }
  const draw = () => due((invoice) => KINDS.draw!.bill(project, invoice))
  // The estimate's invoice covers the whole contract of 100, so even at full progress there is
  // nothing to draw until extra work is added.
  expect(await draw()).toMatch('Nothing new to bill')
  await extraWork()
  expect(await draw()).toBe(52.5)
  await extraWork()
  // Only the newest 50 with its tax: the earlier extra is on the previous draw, and the estimate's
  // credit isn't taken off again.
  expect(await draw()).toBe(52.5)
})

// The first visit has its own price of 100, the other two have none and live on what the estimate
// has left: 210 - 105 = 105 goes to the second, nothing to the third.
test('of two visits planned from an estimate each is billed again once its invoice is void', async () => {
  const offer = await accepted('EST-4', 210)
  const visits = await Promise.all(
    [100, null, null].map((contract_value) =>
      job({ scheduled_date: '2026-03-02', source_estimate_id: offer, contract_value }),
    ),
  )
  const bill = async (visit: string) => {
    const invoice = crypto.randomUUID()
    const { data, error } = await KINDS.visit!.bill(visit, invoice)
    return [invoice, error?.message ?? data.amount] as const
  }
  const [first] = await bill(visits[0]!)
  expect((await bill(visits[1]!))[1]).toBe(105)
  expect((await bill(visits[2]!))[1], 'the price is billed').toMatch('already')
  await office.from('invoices').update({ status: 'void' }).eq('id', first)
  expect((await bill(visits[0]!))[1]).toBe(105)
  // The share freed by the void invoice went back to the first visit, so the third still finds the
  // price used up.
  expect((await bill(visits[2]!))[1]).toMatch('already')
  const restored = await office.from('invoices').update({ status: 'unpaid' }).eq('id', first)
  expect(restored.error?.message).toMatch(/is on invoice INV-\d+ by now/)
})

// The draws are 500 at 50 % and, since the first is void by then, 800 at 80 %. The second thus
// includes the first's part, and both standing together would ask for it twice. Once the second is
// void as well, the first may return.
test('a draw that was void stays so once another has billed its part of the contract', async () => {
  const project = await job({ contract_value: 1000, progress: 50 })
  const [first, second] = [crypto.randomUUID(), crypto.randomUUID()]
  const set = (id: string, status: string) => office.from('invoices').update({ status }).eq('id', id)
  await KINDS.draw!.bill(project, first)
  await set(first, 'void')
  await backend.sql('update private.jobs set progress = 80 where id = $1', [project])
  await KINDS.draw!.bill(project, second)
  expect((await set(first, 'unpaid')).error?.message).toMatch(/is on invoice INV-\d+ by now/)
  await set(second, 'void')
  expect((await set(first, 'unpaid')).error).toBe(null)
})

test('an invoice by hand for a visit counts to its estimate, and hours to the projects that they were worked for', async () => {
  const offer = await accepted('EST-5', 105)
  const visit = await job({ scheduled_date: '2026-03-02', source_estimate_id: offer })
  // Written by hand and not by `bill_job`, yet naming the visit is enough to tie it to the visit's
  // estimate.
  await office.rpc('make_invoice', { p_invoice: { ...draft(crypto.randomUUID()), job_id: visit } })
  expect((await KINDS.estimate!.bill(offer, crypto.randomUUID())).error?.message).toContain('already been converted')

  const shift = await KINDS.shift!.record()
  await KINDS.shift!.bill(shift, crypto.randomUUID())
  const [worked] = await backend.sql('select job_id from time_entries where id = $1', [shift])
  const { data: board } = await office.rpc('list_projects', { p_employer: firm })
  const period = { p_from: null, p_to: null, p_today: '2026-03-02' }
  const { data: report } = await office.rpc('business_report', { p_owner: firm, ...period })
  // The invoice for the shift names no job, so the 100 can reach this project only through the
  // hours on it. It is the amount before tax, in the board and the report alike.
  const billed = board.billed.find(({ job_id }: any) => job_id === worked!.job_id)
  expect([billed?.amount, report.jobs.some(({ invoiced }: any) => invoiced === 100)]).toEqual([100, true])
})

/*
 * Checks how jobs, plans, orders and papers stay tied to the right customer while names and
 * addresses change, records are deleted or two customers share a name. Each test puts customers on
 * file, writes rows that mention them by id, by name or by both, changes the customer, and reads
 * what the rows or the bills made from them say now. The backend is shared and customers stay on
 * file, so each test uses names of its own: a further customer of the same name would change whom
 * a bare name means.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Client, idOf, startBackend, type TestBackend } from '../../tests/backend'
import { firm } from '../seed/world'

let backend: TestBackend
/**
 * Signed in as the owner, in spite of the variable's name.
 */
let office: Client

beforeAll(async () => {
  backend = await startBackend()
  office = backend.client('owner')
})
afterAll(() => backend?.close())

/**
 * Inserts a row with the rights of the signed-in client and returns it as stored, so changes made
 * by the database are visible to the test. It throws on an error, so a failed setup stops the test
 * there. The casts turn off type checking, which leaves wrong table or column names to be found by
 * the database.
 */
const add = async (table: string, fields: Record<string, unknown>) => {
  const { data, error } = await office
    .from(table as 'jobs')
    .insert(fields as never)
    .select('*')
    .single()
  if (error) throw new Error(error.message)
  return data as any
}
const customer = async (name: string, more = {}) =>
  (await add('customers', { owner: firm, name, ...more })).id as string
/**
 * The order line as the office bills it, with a price. The crew's version further down is derived
 * from it without rate and not yet billed.
 */
const work = [{ id: 'a', description: 'Trap', qty: 1, rate: 100, kind: 'material', billed: true, invoice_id: null }]

test('whoever is renamed is billed by their new name for what was written before, and stays one customer', async () => {
  // Keeps the old name through the whole test. Whatever spreads it after the renaming sends an
  // outdated name next to the right id.
  const buyer = { customer_id: await customer('Ida Marsh'), customer_name: 'Ida Marsh' }
  const visit = await add('jobs', {
    employer: firm,
    name: 'Pump',
    contract_value: 100,
    scheduled_date: '2026-03-02',
    ...buyer,
  })
  const project = await add('jobs', { employer: firm, name: 'Bath', contract_value: 100, progress: 50, ...buyer })
  const plan = await add('service_schedules', { employer: firm, frequency: 'weekly', price: 40, ...buyer })
  const done = { employer: firm, schedule_id: plan.id, visit_date: '2026-03-02', status: 'done', price: 40 }
  const service = await add('service_visits', done)
  // The crew and older pages know names alone.
  const order = await backend
    .client('crew')
    .from('work_orders')
    .insert({
      id: crypto.randomUUID(),
      employer: firm,
      created_by: idOf('crew'),
      job_id: project.id,
      customer_name: ' ida marsh',
      line_items: work.map((line) => ({ ...line, rate: null, billed: false })),
    } as never)
  expect(order.error).toBeNull()
  const claim = await add('callbacks', { employer: firm, title: 'Drips', billable: true, customer_name: 'Ida Marsh' })
  // All three were sent without an id. The database finds the customer by name, overlooking
  // capitals and outer spaces.
  const named = [
    claim,
    await add('jobs', { employer: firm, name: 'Sink', customer_name: 'Ida Marsh' }),
    await add('service_schedules', { employer: firm, frequency: 'monthly', customer_name: 'ida marsh ' }),
  ]
  expect(named.map(({ customer_id }) => customer_id)).toEqual(named.map(() => buyer.customer_id))

  await office.from('customers').update({ name: 'Ida Holt' }).eq('id', buyer.customer_id)
  const [written] = (await office.from('work_orders').select('*').eq('job_id', project.id)).data as any[]
  // The crew's order knew nothing but ` ida marsh`. It has been tied to the customer and has
  // followed the new name.
  expect(written).toMatchObject({ customer_id: buyer.customer_id, customer_name: 'Ida Holt' })

  // Copied or planned from what was written before.
  const begun = [
    await add('estimates', { owner: firm, ...buyer }),
    await add('jobs', { employer: firm, name: 'Pump again', ...buyer }),
    await add('service_schedules', { employer: firm, frequency: 'weekly', ...buyer }),
  ]
  expect(begun.map(({ customer_name }) => customer_name)).toEqual(['Ida Holt', 'Ida Holt', 'Ida Holt'])

  // Runs one way of billing and returns the id of the invoice, which is chosen here and handed in.
  // The step is compared together with the error, so a failure says which step it was. `fields` is
  // spread last and can replace `p_invoice`.
  const bill = async (step: string, fields: object) => {
    const p_invoice = crypto.randomUUID()
    const { error } = await office.rpc(step as 'bill_job', { p_invoice, ...fields } as never)
    expect([step, error]).toEqual([step, null])
    return p_invoice
  }
  const draft = {
    ...buyer,
    id: crypto.randomUUID(),
    owner: firm,
    line_items: [{ desc: 'Mowing', rate: 40, amount: 40 }],
  }
  const old = { p_customer_name: 'Ida Marsh', p_customer: buyer.customer_id }
  // Five ways to a bill, several of them given the old name on purpose. `bill_visits` takes a
  // whole draft as `p_invoice`, which replaces the id made in `bill`; so its result is only waited
  // for, and the id of the draft is used.
  const bills = [
    await bill('bill_job', { p_job: visit.id }),
    await bill('draw_progress', { p_job: project.id, p_issued_on: '2026-03-02', ...old }),
    await bill('bill_callback', { p_callback: claim.id, p_line: 'Callback', p_amount: 50 }),
    await bill('convert_workorder_to_invoice', {
      p_wo_id: written.id,
      p_owner: firm,
      p_customer: 'Ida Marsh',
      p_customer_id: buyer.customer_id,
      p_subject: 'Order',
      p_job_id: project.id,
      p_inv_items: [{ desc: 'Trap', qty: 1, rate: 100 }],
      p_subtotal: 100,
      p_wo_lines: work,
      p_status: 'fully_invoiced',
      p_decided_by: 'Office',
    }),
    (await bill('bill_visits', { p_invoice: draft, p_visits: [service.id] })) && draft.id,
  ]
  // One row per bill has to come back, each with the same customer and the new name.
  const { data: billed } = await office.from('invoices').select('customer_id, customer_name').in('id', bills)
  expect(billed).toEqual(bills.map(() => ({ ...buyer, customer_name: 'Ida Holt' })))
  // The pattern would also find a customer under the old name, had one of the outdated names put a
  // second one on file.
  expect((await office.from('customers').select('name').ilike('name', 'Ida %')).data).toEqual([{ name: 'Ida Holt' }])
})

test('the crew finds a visit under the customer’s new name, and a task under the title that somebody gave it', async () => {
  const buyer = { customer_id: await customer('Bea Quinn'), customer_name: 'Bea Quinn' }
  const plan = await add('service_schedules', { employer: firm, frequency: 'weekly', title: 'Drains', ...buyer })
  // The first title is made of the plan's title and the customer's name, the second was worded
  // freely.
  const titles = ['Drains — Bea Quinn', 'Call Bea Quinn']
  for (const [at, title] of titles.entries()) {
    await backend.sql(
      `insert into worker_tasks (employer, worker, title, status, schedule_id, visit_date) values ($1, $2, $3, 'open', $4, $5)`,
      [firm, idOf('crew'), title, plan.id, `2026-03-0${at + 2}`],
    )
  }
  await office.from('customers').update({ name: 'Bea Lee' }).eq('id', buyer.customer_id)
  const { data } = await office.from('worker_tasks').select('title').eq('schedule_id', plan.id).order('visit_date')
  // Only the title that follows the pattern changes. The other keeps the old name although it
  // contains it.
  expect(data).toEqual([{ title: 'Drains — Bea Lee' }, { title: 'Call Bea Quinn' }])
})

test('papers take over the corrected address of their customer, and keep one that was typed', async () => {
  const buyer = { owner: firm, customer_id: await customer('Ivo Pane', { email: 'ivo@pnae.test' }) }
  // The first two carry the customer's old address, once with a capital letter, and the third has
  // one of its own. That the first was already sent doesn't keep it from being corrected.
  const papers = [
    await add('invoices', { ...buyer, customer_email: 'ivo@pnae.test', status: 'sent' }),
    await add('estimates', { ...buyer, customer_email: 'Ivo@pnae.test' }),
    await add('invoices', { ...buyer, customer_email: 'accounts@pane.test' }),
  ]
  await office.from('customers').update({ email: 'ivo@pane.test' }).eq('id', buyer.customer_id)
  // The papers lie in two tables and come back in no certain order; `array_position` puts them in
  // the order of `papers`.
  const now = await backend.sql(
    `select customer_email from (select id, customer_email from invoices union all select id, customer_email from estimates) p
     where id = any ($1) order by array_position($1, id)`,
    [papers.map(({ id }) => id)],
  )
  expect(now.map(({ customer_email }) => customer_email)).toEqual([
    'ivo@pane.test',
    'ivo@pane.test',
    'accounts@pane.test',
  ])
})

test('a customer whom a paper put on file follows its address until somebody says another one in their record', async () => {
  // Chosen beforehand, because the customer's `email_from` has to name the estimate before the
  // first step creates it.
  const id = crypto.randomUUID()
  const made = await customer('Ole Rask', { email_from: id })
  const known = await customer('Ole Rask Sr')
  const paper = (fields: object) => office.from('estimates').update(fields).eq('id', id)
  const record = (fields: object) => office.from('customers').update(fields).eq('id', made)
  // Each step is paired with the address that the customer must have after it. They are functions
  // so that nothing is sent before its turn, as each result depends on the steps before. Once the
  // record itself was given an address, or had it removed, the estimate no longer changes it.
  const steps: [step: () => PromiseLike<unknown>, email: string | null][] = [
    [() => add('estimates', { id, owner: firm, customer_id: made, customer_email: 'ole@rsak.test' }), 'ole@rsak.test'],
    [() => add('invoices', { owner: firm, customer_id: made, customer_email: 'tax@rask.test' }), 'ole@rsak.test'],
    // Without an address the paper says nothing of theirs.
    [() => paper({ customer_email: null }), 'ole@rsak.test'],
    [() => paper({ customer_email: 'ole@rask.test' }), 'ole@rask.test'],
    [() => paper({ customer_id: known, customer_email: 'sr@rask.test' }), 'ole@rask.test'],
    [() => paper({ customer_id: made, customer_email: 'ole@rask.test' }), 'ole@rask.test'],
    // For an insurer who pays this one: the others still go to them.
    [() => add('invoices', { owner: firm, customer_id: made, customer_email: 'Ole@rask.test' }), 'ole@rask.test'],
    [() => paper({ customer_email: 'claims@insurer.test' }), 'ole@rask.test'],
    [() => record({ email: 'office@rask.test' }), 'office@rask.test'],
    [() => paper({ customer_email: 'ole@rask.test' }), 'office@rask.test'],
    [() => record({ email: null }), null],
    [() => paper({ customer_email: 'tax@rask.test' }), null],
  ]
  const emails = []
  for (const [step] of steps) {
    await step()
    emails.push((await office.from('customers').select('email').eq('id', made).single()).data!.email)
  }
  expect(emails).toEqual(steps.map(([, email]) => email))
  // The estimate was theirs for one step and carried an address, but it was not the paper that put
  // them on file, so their record stays without one.
  expect((await office.from('customers').select('email').eq('id', known).single()).data).toEqual({ email: null })
})

test('what was bought is billed to whom it was bought for, whatever they are called by now', async () => {
  // The first two share a name, so that name alone can't say which of them is meant.
  const [first, second, third] = [await customer('Pat Lim'), await customer('Pat Lim'), await customer('Pat Yu')]
  const bought = { client_id: firm, vendor: 'Pipes', amount: 5, spent_on: '2026-03-02', billable: true }
  const buyers = [
    { customer_id: first, customer_name: 'Pat Lim' },
    { customer_id: second, customer_name: 'Pat Lim' },
    { customer_name: 'Pat Lim' },
    { customer_name: ' pat yu' },
    { customer_name: 'Someone' },
    {},
  ]
  // The position goes into `category`, which serves below to bring the rows back into this order.
  for (const [at, buyer] of buyers.entries()) await add('expenses', { ...bought, ...buyer, category: `${at}` })
  await office.from('customers').update({ name: 'Pat Roy' }).eq('id', second)
  const { data } = await office.rpc('unbilled_materials', { p_employer: firm })
  const own = (data as any[]).filter(({ vendor }) => vendor === 'Pipes')
  own.sort((one, other) => one.category - other.category)
  // Rows with an id follow it, so the second gets the new name. The third was written when two
  // customers were called Pat Lim and stays with neither, even though the renaming leaves only
  // one. The fourth finds its customer by name in spite of the small letters.
  expect(own.map(({ customer_id, customer_name }) => [customer_id, customer_name])).toEqual([
    [first, 'Pat Lim'],
    [second, 'Pat Roy'],
    [null, 'Pat Lim'],
    [third, 'Pat Yu'],
    [null, 'Someone'],
    [null, null],
  ])
  expect((await backend.client('crew').rpc('unbilled_materials', { p_employer: firm })).data).toEqual([])
})

test('a name that two customers have means neither until somebody says which, and another name another customer', async () => {
  const [first, second] = [await customer('Kim'), await customer('Kim')]
  const claim = await add('callbacks', { employer: firm, title: 'Drips', customer_name: 'kim' })
  // No customer is chosen, and the name is kept just as it was typed.
  expect(claim).toMatchObject({ customer_id: null, customer_name: 'kim' })
  const change = async (fields: object) =>
    (await office.from('callbacks').update(fields).eq('id', claim.id).select('customer_id, customer_name').single())
      .data
  expect(await change({ customer_id: second })).toEqual({ customer_id: second, customer_name: 'Kim' })
  // From here on only the first customer is called Kim, so the name is no longer ambiguous.
  await office.from('customers').update({ name: 'Kim Osei' }).eq('id', second)
  expect(await change({ title: 'Drips again' })).toEqual({ customer_id: second, customer_name: 'Kim Osei' })
  // The name is sent without an id. It differs from that of the present customer, so the callback
  // moves to the one who bears it now.
  expect(await change({ customer_name: 'Kim' })).toEqual({ customer_id: first, customer_name: 'Kim' })
})

test('what was written for a customer whose record was deleted means nobody else who takes the name', async () => {
  const gone = await customer('Noor Vance')
  const about = { employer: firm, customer_name: 'Noor Vance', customer_id: gone }
  const visit = { name: 'Alarm panel', status: 'Active' }
  // One job is written with the customer's id and the other with the name alone; both must lose
  // their customer with the record.
  const before = [
    await add('jobs', { ...about, ...visit }),
    await add('jobs', { ...about, ...visit, customer_id: null }),
  ]
  const claim = await add('callbacks', { ...about, title: 'Beeps' })
  const warranty = await add('warranties', { ...about, item: 'Alarm panel' })
  await office.from('customers').delete().eq('id', gone)
  // Takes the freed name, in small letters and with a space, so it would match if old rows were
  // looked up by name again.
  const next = await customer('noor vance ')
  const after = await add('jobs', { ...about, ...visit, customer_id: null })
  // Sorting by time of creation gives the two older jobs first and the one written for the new
  // customer last.
  const meant = await backend.sql(
    'select (wf.customer_of(j)).id from private.jobs j where id = any ($1) order by created_at',
    [[...before, after].map(({ id }) => id)],
  )
  expect(meant).toEqual([{ id: null }, { id: null }, { id: next }])
  // With older rows of a deleted customer under this name, the bare name is not enough to decide,
  // although just one customer bears it now.
  expect(await backend.sql(`select wf.customer_meant($1, 'Noor Vance', null) as id`, [firm])).toEqual([{ id: null }])
  const { data } = await office
    .from('callbacks')
    .update({ title: 'Beeps again', customer_name: 'Noor Vance' })
    .eq('id', claim.id)
    .select()
  // Sending the same name again with another change must not tie the old callback to the new
  // customer.
  expect(data).toEqual([expect.objectContaining({ title: 'Beeps again', customer_id: null })])
  const unnamed = { ...about, customer_id: null, title: 'Beeps still' }
  // The two callbacks differ in the warranty alone. It was given to the deleted customer, so the
  // first stays without one, while the second goes to the new customer.
  expect(await add('callbacks', { ...unnamed, warranty_id: warranty.id })).toMatchObject({ customer_id: null })
  expect(await add('callbacks', unnamed)).toMatchObject({ customer_id: next })
})

test('an invoice is due by the customer’s own terms, else by those of the business, unless somebody took them off', async () => {
  // Returns the due date of an invoice issued on 2 March. `more` is spread last, so a case can
  // leave a field out or set it to null, which are different things here.
  const due = async (customer_id: string | null, more = {}) => {
    const p_invoice = { owner: firm, customer_id, issued_on: '2026-03-02', line_items: [], ...more }
    return (await office.rpc('make_invoice', { p_invoice })).data.due_on
  }
  const own = await customer('Terms', { payment_terms: 'Net 45' })
  const given = [{}, { terms: 'Net 30' }, { terms: null }, { due_on: null }, { terms: null, due_on: '2026-03-09' }]
  // The business's terms give 15 days, to 17 March. The customer's 45 days lead to 16 April, and
  // 30 days on the invoice itself to 1 April. A null for terms or date means that it was taken
  // off, so nothing is filled in; a date given outright stands even without terms.
  expect([await due(null), ...(await Promise.all(given.map((more) => due(own, more))))]).toEqual([
    '2026-03-17',
    '2026-04-16',
    '2026-04-01',
    null,
    null,
    '2026-03-09',
  ])
})

/*
 * Runs the database functions that turn work into invoices and correct what was paid on them,
 * against one backend that all tests here share. Rows pile up from test to test, so helpers create
 * fresh work and the checks look it up by job or id instead of counting whole tables. Most billing
 * tests send rival calls through `Promise.all`, accept either winner, and then repeat the winning
 * call with the same invoice id, as a client does whose answer got lost. The tests on received
 * money build an invoice with known payments, correct its total and read the invoice back together
 * with its ledger.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Time } from '../../src/books/billable-time/work'
import { type Client, idOf, startBackend, type TestBackend } from '../../tests/backend'
import { firm } from '../seed/world'

let backend: TestBackend
let office: Client

beforeAll(async () => {
  backend = await startBackend()
  office = backend.client('bookkeeper')
})
afterAll(() => backend?.close())

/**
 * Each call makes a new invoice id, so a test that wants to repeat a request has to keep the
 * object. `fields` are spread last and win over the defaults.
 */
const draft = (fields = {}) => ({
  id: crypto.randomUUID(),
  owner: firm,
  line_items: [],
  amount: 100,
  ...fields,
})

interface Bought {
  id: string
  amount: number
  tax_amount?: number
}

/** Each has a job of its own, so that its hours are a row of their own. */
async function addWork(): Promise<{ shift: string; expense: Bought; time: Time[] }> {
  // The two shifts last 3 h 20 min and 4 h 10 min, which is 7.5 hours together. The expense
  // carries no tax, and its amount is cast to float so that it can go back to `bill_work` as a
  // number.
  const [job] = await backend.sql(`insert into private.jobs (employer, name) values ($1, 'Pump') returning id`, [firm])
  const shift = await addShift(job!.id, '08:00', '11:20')
  await addShift(job!.id, '12:00', '16:10')
  const [expense] = await backend.sql(
    `insert into expenses (client_id, vendor, amount, spent_on, billable) values ($1, 'Pipe', 20, '2026-03-01', true) returning id, amount::float`,
    [firm],
  )
  return { shift, expense: expense as Bought, time: await unbilled(job!.id) }
}

/**
 * The times have no zone and take that of the database session, which is the same for both ends,
 * so the length doesn't depend on it. With `to` as null the concatenation is null as well, and the
 * shift stays open.
 */
async function addShift(job: string, from: string, to: string | null): Promise<string> {
  const [shift] = await backend.sql(
    `insert into time_entries (employer, worker, job_id, clock_in, clock_out)
     values ($1, $2, $3, ('2026-03-02 ' || $4)::timestamptz, ('2026-03-02 ' || $5)::timestamptz) returning id`,
    [firm, idOf('crew'), job, from, to],
  )
  return shift!.id
}

/**
 * The function answers for the whole firm. Filtering by job keeps the hours of other tests and of
 * the seed out of the comparison.
 */
async function unbilled(job: string): Promise<Time[]> {
  const { data } = await office.rpc('unbilled_time', { p_employer: firm })
  return data.filter(({ job_id }: Time) => job_id === job)
}

const bill = (p_invoice: object, p_time: Time[], p_expenses: Bought[], client = office) =>
  client.rpc('bill_work', { p_invoice, p_time, p_expenses })

test('hours and materials are billed once, whoever is faster, and an answer that got lost bills nothing again', async () => {
  const { shift, time, expense } = await addWork()
  expect(time).toMatchObject([{ worker: idOf('crew'), shifts: 2, hours: 7.5 }])
  // This copy has to be read before the billing, because it plays the phone that still believes
  // the shift is unbilled.
  const { data: onPhone } = await office.from('time_entries').select().eq('id', shift).single()
  const [one, other] = [draft(), draft()]
  // Only the first call carries the expense, so what the two compete for is the hours. Either may
  // win; sorting the answers makes the check independent of which one did.
  const answers = await Promise.all([bill(one, time, [expense]), bill(other, time, [])])
  expect(answers.map(({ data }) => data).sort()).toEqual([false, true])
  const written = answers[0].data ? one : other
  expect(await backend.sql('select id, status from invoices where id = any ($1)', [[one.id, other.id]])).toEqual([
    { id: written.id, status: 'draft' },
  ])
  // If `other` won, this repeat even holds an expense that its first call lacked. It is still
  // answered with true, since the invoice with that id has been written.
  expect((await bill(written, time, [expense])).data).toBe(true)
  // A phone sends the whole shift once more, as it knows it.
  const sent = await backend
    .client('crew')
    .from('time_entries')
    .upsert({ ...onPhone!, task_notes: 'Primed' })
  expect([onPhone!.billed, sent.error]).toEqual([false, null])
  // The upsert above sent `billed: false` along with the new note and got no error. Both shifts
  // must stay tied to the invoice all the same, or their hours could be billed a second time.
  const billed = { billed: true, billed_invoice: written.id }
  const shifts = office.from('time_entries').select('billed, billed_invoice').eq('job_id', time[0]!.job_id!)
  expect((await shifts).data).toEqual([billed, billed])
})

test('a draft that arrives twice at once is written once, and both are told so', async () => {
  const { time, expense } = await addWork()
  const invoice = draft()
  const answers = await Promise.all([1, 2, 3].map(() => bill(invoice, time, [expense])))
  // `data ?? error` puts the error itself into the comparison, so a failure shows what the
  // database said.
  expect(answers.map(({ data, error }) => data ?? error)).toEqual([true, true, true])
})

test('when some of it is gone or was corrected, or the number is taken, nothing is written', async () => {
  const { shift, expense, time } = await addWork()
  // Borrows the number of an invoice that the firm already has; `draft(taken)` spreads it in as
  // `number`. A taken number raises an error that people can act on, whereas work that has changed
  // is answered with a plain false.
  const [taken] = await backend.sql('select number from invoices where owner = $1 limit 1', [firm])
  expect((await bill(draft(taken), time, [])).error?.message).toContain('already. Enter another number.')
  const invoice = draft()
  // One expense of the two doesn't exist, and that refuses the hours and the real expense as well.
  // The following calls differ from the stored expense only in its amount, 19 instead of 20, or in
  // a tax that it doesn't have.
  expect((await bill(invoice, time, [expense, { ...expense, id: crypto.randomUUID() }])).data).toBe(false)
  expect((await bill(invoice, time, [{ ...expense, amount: 19 }])).data).toBe(false)
  expect((await bill(invoice, time, [{ ...expense, tax_amount: 1 }])).data, 'its price leaves the tax out').toBe(false)
  // Takes the first shift from 3 h 20 min to 2 h 20 min. `time` still claims 7.5 hours while 6.5
  // are left, so the call must fail rather than bill either figure.
  await backend.sql(`update time_entries set clock_out = clock_out - interval '1 hour' where id = $1`, [shift])
  expect((await bill(invoice, time, [expense])).data).toBe(false)
  // All refused calls used the same invoice id, so this one lookup shows that none of them left an
  // invoice behind.
  expect(await backend.sql('select id from invoices where id = $1', [invoice.id])).toEqual([])
  expect(await unbilled(time[0]!.job_id!)).toMatchObject([{ shifts: 2, hours: 6.5 }])
  for (const who of ['crew', 'other'] as const) {
    expect((await bill(draft(), time, [], backend.client(who))).error?.message, who).toContain('right to do this')
  }
})

test('a shift that ended after the hours were read waits for the next invoice', async () => {
  const { time } = await addWork()
  const job = time[0]!.job_id!
  // `time` was read before this shift existed. The two shifts it speaks of are unchanged, so the
  // billing succeeds, and the new hour stays behind as a row of its own.
  await addShift(job, '17:00', '18:00')
  expect((await bill(draft(), time, [])).data).toBe(true)
  expect(await unbilled(job)).toMatchObject([{ shifts: 1, hours: 1 }])
})

test('finished visits are billed once, by whoever comes first, and the other invoice holds what is left', async () => {
  const plan = idOf('plan to bill')
  await backend.sql(
    `insert into private.service_schedules (id, employer, customer_name, frequency) values ($1, $2, 'Reyes', 'weekly')`,
    [plan, firm],
  )
  // Three visits are done, at 10, 20.5 and 40; the fourth was skipped, and its 80 must not appear
  // on an invoice. The slices below pick visits by position, which is why the rows are inserted in
  // order of their day.
  const visits = await backend.sql<{ id: string }>(
    `insert into service_visits (employer, schedule_id, visit_date, status, price)
     select $1, $2, day, case day when '2026-05-25' then 'skipped' else 'done' end, price
     from unnest('{2026-05-04, 2026-05-11, 2026-05-18, 2026-05-25}'::date[], '{10, 20.5, 40, 80}'::numeric[]) own (day, price) order by day returning id`,
    [firm, plan],
  )
  const ids = visits.map(({ id }) => id)
  const billVisits = (invoice: object, p_visits: string[], client = office) =>
    client.rpc('bill_visits', { p_invoice: invoice, p_visits })
  // The draft gets one line per requested visit, also for visits that the function then leaves
  // out.
  const invoiceFor = (days: number) => draft({ line_items: Array.from({ length: days }, () => ({ desc: 'Visit' })) })

  const [one, other] = [invoiceFor(2), invoiceFor(3)]
  // The first two visits come to 30.50, and the caller says that 29 was shown. The mismatch stops
  // the invoice, so `one` can be used again in the race below.
  const old = await office.rpc('bill_visits', { p_invoice: one, p_visits: ids.slice(0, 2), p_shown: 29 })
  expect(old.error?.message, 'shown before the price was raised').toContain('This comes to $30.50 by now')
  const answers = await Promise.all([billVisits(one, ids.slice(0, 2)), billVisits(other, ids.slice(1))])
  const amounts = answers.map(({ data }) => data.amount)
  // Both requests want the visit at 20.5, and 5 percent is added to each sum. If `one` is first it
  // holds 30.5, which makes 32.03, and 40 is left for `other`, which makes 42. If `other` is first
  // it holds 60.5, which makes 63.53, and `one` keeps 10, which makes 10.5.
  expect([
    [32.03, 42],
    [10.5, 63.53],
  ]).toContainEqual(amounts)
  expect(new Set(answers.map(({ data }) => data.number)).size).toBe(2)
  expect(await billVisits(one, ids.slice(0, 2))).toMatchObject({ data: { id: one.id, amount: amounts[0] } })
  // Three visits are billed by now and the fourth was skipped, so a new invoice would be empty.
  // The answer is null instead of an invoice over nothing.
  expect((await billVisits(invoiceFor(4), ids)).data).toBeNull()
  for (const who of ['crew', 'other'] as const) {
    expect((await billVisits(draft(), ids, backend.client(who))).error?.message, who).toContain('right to do this')
  }
})

test('a callback is billed once, whoever is faster, and an answer that got lost bills nothing again', async () => {
  const [callback] = await backend.sql<{ id: string }>(
    `insert into callbacks (employer, title, customer_name, billable) values ($1, 'Blocked drain', 'Reyes', true) returning id`,
    [firm],
  )
  const billCallback = (p_invoice: string, p_amount = 80, client = office) =>
    client.rpc('bill_callback', { p_callback: callback!.id, p_invoice, p_line: 'Drain', p_amount })
  // 0.004 is above zero as sent but comes to 0.00 in whole cents, and must be refused like zero.
  expect((await billCallback(crypto.randomUUID(), 0.004)).error?.message).toContain('greater than zero')
  for (const who of ['crew', 'other'] as const) {
    const refused = await billCallback(crypto.randomUUID(), 80, backend.client(who))
    expect(refused.error?.message, who).toContain('right to do this')
  }

  const ids = [crypto.randomUUID(), crypto.randomUUID()]
  const answers = await Promise.all(ids.map((id) => billCallback(id)))
  // Finds the call that won; with two calls, `1 - made` is the one that lost.
  const made = answers.findIndex(({ error }) => !error)
  expect(answers[1 - made]!.error?.message).toContain('already been invoiced')
  expect((await billCallback(ids[made]!)).data).toBe(answers[made]!.data)
  // A repeat counts as the same request only with the same amount. With 95 instead of 80 it is
  // told that the callback has been invoiced, and the first invoice stays as it is.
  expect((await billCallback(ids[made]!, 95)).error?.message).toContain('already been invoiced')
  // The amount is 80 plus 5 percent, which is 84. The join also shows that the callback leads to
  // the winner's invoice.
  expect(
    await backend.sql(
      `select i.id, number, amount::float, i.status from invoices i join callbacks c on told.invoice_id(c) = i.id where i.id = any ($1)`,
      [ids],
    ),
  ).toEqual([{ id: ids[made], number: answers[made]!.data, amount: 84, status: 'draft' }])
  // The query above would hide an invoice that no callback points to, so this one counts without
  // the join.
  expect(await backend.sql('select id from invoices where id = any ($1)', [ids])).toHaveLength(1)
})

test('a visit to a job is billed once, whoever is faster, and an answer that got lost bills nothing again', async () => {
  const [job] = await backend.sql(
    `insert into private.jobs (employer, name, scheduled_date) values ($1, 'Drain', '2026-03-02') returning id`,
    [firm],
  )
  const billJob = (p_invoice: string, client = office) => client.rpc('bill_job', { p_job: job!.id, p_invoice })
  const ids = [crypto.randomUUID(), crypto.randomUUID()]
  // Runs before the race, with an id that the race uses again: a refused call must leave nothing
  // under it.
  for (const who of ['crew', 'other'] as const) {
    expect((await billJob(ids[0]!, backend.client(who))).error?.message, who).toContain('right to do this')
  }
  const answers = await Promise.all(ids.map((id) => billJob(id)))
  const made = answers.findIndex(({ error }) => !error)
  const { number } = answers[made]!.data
  expect(answers[1 - made]!.error?.message).toContain(`on invoice ${number} already`)
  expect((await billJob(ids[made]!)).data).toEqual(answers[made]!.data)
  expect(await backend.sql('select number, status from invoices where job_id = $1', [job!.id])).toEqual([
    { number, status: 'draft' },
  ])
})

async function paidInvoice(payments: number[]): Promise<string> {
  const id = crypto.randomUUID()
  await office.from('invoices').insert({ id, owner: firm, status: 'unpaid', amount: 500 })
  // The payments are recorded one after the other, not at once, because the ledger is read in the
  // order of `created_at`. Method and date differ from those of the corrections below, which shows
  // whose values the invoice ends up with.
  for (const p_amount of payments) {
    const payment = { p_payment: crypto.randomUUID(), p_amount, p_method: 'Cheque', p_paid_on: '2026-02-03' }
    await office.rpc('record_invoice_payment', { p_invoice: id, ...payment })
  }
  return id
}

/**
 * The subquery turns an invoice without payments into an empty ledger rather than null, and the
 * date is read as text so that no time zone can move it.
 */
const received = async (id: string) =>
  (
    await backend.sql(
      `select status, amount_paid::float as paid, payment_method as method, paid_on::text as on,
        array(select amount::float from invoice_payments where invoice_id = i.id order by created_at) as ledger
       from invoices i where id = $1`,
      [id],
    )
  )[0]

/**
 * Fields that a row leaves out aren't checked. A reduction is taken from the newest payment, so
 * 150 down to 120 turns 100 and 50 into 100 and 20. If the difference equals one payment, that
 * payment goes whole: 220 down to 170 drops the 50 and leaves the 70 alone. Half a cent too much
 * is rounded away, and a total of zero also clears method and date.
 */
const CORRECTIONS: [what: string, payments: number[], corrected: number, expected: object][] = [
  ['to all of it', [300], 500, { status: 'paid', paid: 500, ledger: [500] }],
  ['by half a cent', [300], 500.004, { status: 'paid', paid: 500 }],
  ['to less', [500], 250, { status: 'unpaid', paid: 250, method: 'Cash', on: '2026-02-05', ledger: [250] }],
  ['to nothing', [300], 0, { status: 'unpaid', paid: 0, method: null, on: null, ledger: [] }],
  ['of two payments', [100, 50], 120, { status: 'unpaid', paid: 120, ledger: [100, 20] }],
  ['by the cheque that bounced', [100, 50, 70], 170, { status: 'unpaid', paid: 170, ledger: [100, 70] }],
]

test.each(CORRECTIONS)('what came in is corrected %s', async (_what, payments, p_amount, expected) => {
  const id = await paidInvoice(payments)
  // A correction names the total that it started from, here the sum of the payments, so that the
  // database can notice a payment the caller hasn't seen.
  const p_before = payments.reduce((sum, amount) => sum + amount, 0)
  const how = { p_method: 'Cash', p_paid_on: '2026-02-05' }
  expect((await office.rpc('correct_received', { p_invoice: id, p_before, p_amount, ...how })).error).toBeNull()
  expect(await received(id)).toMatchObject(expected)
})

test('a correction that is sent again after a lost answer counts as saved', async () => {
  const id = await paidInvoice([100, 50])
  const correct = (how = {}) => office.rpc('correct_received', { p_invoice: id, p_before: 150, p_amount: 50, ...how })
  // The second call still says 150 although 50 is stored. It passes because the stored total is
  // already the one it asks for; another date makes it a different correction, which is refused.
  expect([(await correct()).error, (await correct()).error]).toEqual([null, null])
  expect((await correct({ p_paid_on: '2026-02-05' })).error?.message).toContain('Another payment was recorded')
  expect(await received(id)).toMatchObject({ paid: 50, ledger: [50], on: '2026-02-03' })

  // Somebody may have entered the same amount of other money.
  const other = { p_payment: crypto.randomUUID(), p_amount: 30, p_method: 'Cheque', p_paid_on: '2026-02-03' }
  await office.rpc('record_invoice_payment', { p_invoice: id, ...other })
  // The total is 80 already, as in a repeat, but it got there through a separate payment of 30.
  // Taking this for a repeat would swallow the money that the caller wanted to add.
  const more = await office.rpc('correct_received', { p_invoice: id, p_before: 50, p_amount: 80 })
  expect(more.error?.message).toContain('Another payment was recorded')
})

test('a correction undoes no payment that came in meanwhile, and takes no more than was asked for', async () => {
  const id = await paidInvoice([100, 50])
  const correct = (p_before: number, p_amount: number) =>
    office.rpc('correct_received', { p_invoice: id, p_before, p_amount, p_method: 'Cash', p_paid_on: '2026-02-05' })
  expect((await correct(100, 0)).error?.message).toContain('Another payment was recorded')
  // The invoice is over 500, so 500.01 is one cent too much. `NaN` turns into null in JSON, so the
  // last case also covers a missing amount.
  for (const amount of [500.01, -1, Number.NaN]) expect((await correct(150, amount)).error).not.toBeNull()
  expect(await received(id)).toMatchObject({ paid: 150, ledger: [100, 50] })
})

test('only who keeps the books hears of templates that are due', async () => {
  const [template] = await backend.sql(
    `insert into recurring_invoices (owner, subject, amount, next_run) values ($1, 'Watch', 10, '2026-01-31') returning id`,
    [firm],
  )
  // An error would give undefined here. The empty lists expected for the crew and the other firm
  // therefore mean a normal answer with nothing in it. A template is due from its `next_run` day
  // on, not the day before.
  const due = async (who: 'bookkeeper' | 'crew' | 'other', p_today: string) =>
    (await backend.client(who).rpc('due_recurring', { p_owner: firm, p_today })).data?.map(({ id }) => id)
  expect(await due('bookkeeper', '2026-01-31')).toEqual([template!.id])
  expect(await due('bookkeeper', '2026-01-30')).toEqual([])
  expect([await due('crew', '2026-02-01'), await due('other', '2026-02-01')]).toEqual([[], []])
})

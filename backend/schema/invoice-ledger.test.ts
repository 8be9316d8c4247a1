/*
 * Drives the database functions that record, correct, mark and return money on invoices, then
 * reads the tables back to see that status, paid sum, ledger and receipts agree. Most calls go
 * through a signed-in bookkeeper, whereas card payments, refunds and the read-backs run as SQL on
 * the backend. An rpc answers with an error instead of throwing unless throwOnError is added, so a
 * failed step that isn't checked shows up only in the state read after it. The tests share one
 * database and one firm: they make their own invoices, compare sums of the whole firm by
 * difference, and lift a lock on the books when they are done.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { totalsOf } from '../../src/sales/tax'
import { type Client, idOf, startBackend, type TestBackend } from '../../tests/backend'
import { firm } from '../seed/world'

let backend: TestBackend
let office: Client

beforeAll(async () => {
  backend = await startBackend()
  office = backend.client('bookkeeper')
})
// If the start failed, backend is still undefined, and the question mark keeps this from adding a
// second error to the first.
afterAll(() => backend?.close())

/**
 * Inserts an unpaid invoice over 100 unless fields say otherwise; they are spread last and so win.
 * A refused insert leaves data null and makes the last line throw.
 */
async function invoice(fields: Record<string, unknown> = {}): Promise<string> {
  const row = { owner: firm, number: 'INV-9', status: 'unpaid', amount: 100, amount_paid: 0, ...fields }
  const { data } = await office.from('invoices').insert(row).select('id').single()
  return data!.id
}

/**
 * Reads the stored row rather than an rpc's answer. The ledger lists the payments on record in
 * order of entry, and can add up to less than paid when an invoice was only marked as paid. The
 * casts give plain numbers and text to compare with.
 */
const stateOf = async (id: string) => {
  const [row] = await backend.sql(
    `select status, amount_paid::float as paid, payment_method as method, paid_on::text as on,
      array(select amount::float from invoice_payments where invoice_id = i.id order by created_at) as ledger,
      (select count(*)::int from sales_receipts where source_invoice_id = i.id) as receipts
     from invoices i where id = $1`,
    [id],
  )
  return row
}

/**
 * Without a payment id a call is a new payment, and with a repeated id it is the same one again.
 * The default client is looked up at the time of the call, when beforeAll has already set it.
 */
const pay = (p_invoice: string, p_amount: number, p_payment: string = crypto.randomUUID(), client = office) =>
  client.rpc('record_invoice_payment', { p_invoice, p_payment, p_amount, p_method: 'Cash', p_paid_on: '2026-02-03' })

test('an invoice is paid in parts, corrected and reversed, and gets one receipt', async () => {
  const id = await invoice()
  const [first, second] = [crypto.randomUUID(), crypto.randomUUID()]
  // Both calls run at once with one payment id, as after a double click, and the ledger must still
  // hold a single 40.
  await Promise.all([pay(id, 40, first), pay(id, 40, first)])
  expect(await stateOf(id)).toMatchObject({ status: 'unpaid', paid: 40, ledger: [40], receipts: 0 })
  // The sum is rounded to cents: 59.996 becomes 60.00, which with the 40 makes exactly 100 and
  // brings the receipt.
  await pay(id, 59.996, second)
  expect(await stateOf(id)).toMatchObject({ status: 'paid', paid: 100, method: 'Cash', on: '2026-02-03', receipts: 1 })

  const correct = (p_amount: number) =>
    office.rpc('correct_invoice_payment', { p_payment: first, p_amount, p_method: 'Cheque', p_paid_on: '2026-02-01' })
  expect((await correct(0)).error?.message).toBe('Enter an amount greater than 0.')
  // Now 30 + 60 = 90 is less than 100, so the invoice is open again. It names the method and day
  // of the corrected payment, although the other one has a later day.
  await correct(30)
  expect(await stateOf(id)).toMatchObject({ status: 'unpaid', paid: 90, method: 'Cheque', on: '2026-02-01' })
  // Amount and method are left out here, and what is left out keeps its value: the payment stays a
  // cheque over 30.
  await office.rpc('correct_invoice_payment', { p_payment: first, p_paid_on: '2026-02-02' })
  expect(await stateOf(id), 'only the day').toMatchObject({ paid: 90, method: 'Cheque', on: '2026-02-02' })
  // 130 + 60 = 190 is more than was asked for and is kept as it is. Being paid for a second time
  // adds no second receipt.
  await correct(130)
  expect(await stateOf(id)).toMatchObject({ status: 'paid', paid: 190, receipts: 1 })

  await office.rpc('remove_invoice_payment', { p_payment: first })
  expect(await stateOf(id)).toMatchObject({ status: 'unpaid', paid: 60, method: 'Cash', on: '2026-02-03' })
  // With the last payment gone, method and day are cleared as well, but the receipt row stays.
  await office.rpc('remove_invoice_payment', { p_payment: second })
  expect(await stateOf(id)).toMatchObject({
    status: 'unpaid',
    paid: 0,
    method: null,
    on: null,
    ledger: [],
    receipts: 1,
  })
  expect((await correct(30)).error?.message).toContain('no longer exists')
})

test('a payment that is sent again after a lost answer is the same one, also when it left nothing to pay', async () => {
  const id = await invoice()
  const payment = { p_payment: crypto.randomUUID(), p_amount: 100, p_method: 'Cheque', p_paid_on: '2026-02-03' }
  // p_before tells the database what the sender believed had come in so far. It stays 0 in each
  // call, as it would on a screen that hasn't been refreshed.
  const send = (p_payment = payment.p_payment) =>
    office.rpc('record_invoice_payment', { ...payment, p_payment, p_invoice: id, p_before: 0 })
  // The second call finds 100 received where p_before says 0, yet succeeds because its payment id
  // is already on record. The same money under a new id is refused.
  expect([(await send()).error, (await send()).error]).toEqual([null, null])
  expect((await send(crypto.randomUUID())).error?.message).toContain('Another payment was recorded')
  expect(await stateOf(id)).toMatchObject({ status: 'paid', paid: 100, ledger: [100], receipts: 1 })
})

test('marking as paid keeps what came in beyond the total, and a correction counts the ledger alone', async () => {
  const id = await invoice({ amount: 100, amount_paid: 0 })
  const part = crypto.randomUUID()
  await pay(id, 20, part)
  const mark = (p_invoice: string) =>
    office.rpc('mark_invoice_paid', { p_invoice, p_method: 'Debit', p_paid_on: '2026-02-04' })
  await mark(id)
  // Marking fills paid up to 100, but the missing 80 gets no ledger entry.
  expect(await stateOf(id)).toMatchObject({ status: 'paid', paid: 100, method: 'Debit', ledger: [20], receipts: 1 })
  // The correction counts the ledger anew, so the 80 that was only marked falls away and 25 is
  // left, not 105.
  await office.rpc('correct_invoice_payment', { p_payment: part, p_amount: 25, p_method: 'Cash', p_paid_on: null })
  expect(await stateOf(id)).toMatchObject({ status: 'unpaid', paid: 25 })

  // Marking must not lower what came in: 120 stays 120 on an invoice over 100.
  const overpaid = await invoice({ amount: 100, amount_paid: 120 })
  await mark(overpaid)
  expect(await stateOf(overpaid)).toMatchObject({ status: 'paid', paid: 120 })
  // An invoice over nothing can be marked as paid, but no money came in, so there is no receipt.
  const free = await invoice({ amount: 0 })
  await mark(free)
  expect(await stateOf(free)).toMatchObject({ status: 'paid', receipts: 0 })
})

test('a cheque that bounced stays away when another payment is corrected, and what pays an invoice is receipted', async () => {
  const id = await invoice()
  const first = crypto.randomUUID()
  await pay(id, 40, first)
  await pay(id, 30)
  const set = (p_before: number, p_amount: number) =>
    office.rpc('correct_received', { p_invoice: id, p_before, p_amount, p_method: 'Cheque', p_paid_on: '2026-02-05' })
  // Lowering the received sum from 70 to 40 takes the later payment of 30 out of the ledger. Were
  // it still there, the correction of the first payment below would count it again and arrive at
  // 70.
  await set(70, 40)
  const correct = (p_amount: number) =>
    office.rpc('correct_invoice_payment', { p_payment: first, p_amount, p_method: 'Cash', p_paid_on: '2026-02-01' })
  await correct(40)
  expect(await stateOf(id)).toMatchObject({ status: 'unpaid', paid: 40, ledger: [40], on: '2026-02-01', receipts: 0 })
  // A correction can also be what pays the invoice, and it then has to create the receipt just as
  // a new payment does.
  await correct(100)
  expect(await stateOf(id)).toMatchObject({ status: 'paid', paid: 100, receipts: 1 })
})

test('an invoice names the payment that stayed when a later one bounced', async () => {
  const id = await invoice()
  await pay(id, 40)
  const cheque = { p_payment: crypto.randomUUID(), p_amount: 30, p_method: 'Cheque', p_paid_on: '2026-02-20' }
  await office.rpc('record_invoice_payment', { p_invoice: id, ...cheque })
  // No method or day is sent, so the invoice has to take them from the payment that is left, the
  // cash of February 3, and not from the cheque that went away.
  await office.rpc('correct_received', { p_invoice: id, p_before: 70, p_amount: 40 })
  expect(await stateOf(id)).toMatchObject({ paid: 40, ledger: [40], method: 'Cash', on: '2026-02-03' })
})

test('of two people who enter the same cheque the second is told, and other money adds up', async () => {
  const id = await invoice({ amount: 1000 })
  // Both people still see 0 received, so p_before is out of date from the second call on.
  const enter = (p_amount: number) =>
    office.rpc('record_invoice_payment', {
      ...{ p_invoice: id, p_payment: crypto.randomUUID(), p_amount, p_method: 'Cheque', p_paid_on: '2026-02-03' },
      p_before: 0,
    })
  expect((await enter(400)).error).toBeNull()
  // Same sum, method and day as what is already there, so it is taken for the same cheque: 1000 -
  // 400 = 600 is left to pay.
  expect((await enter(400)).error?.message).toContain('$600.00 is left to pay')
  // An outdated p_before alone doesn't stop a payment. This sum differs from the one on record, so
  // it is added: 400 + 250 = 650.
  expect((await enter(250)).error).toBeNull()
  expect(await stateOf(id)).toMatchObject({ paid: 650, ledger: [400, 250] })
})

test('a receipt names the payment that stayed', async () => {
  const id = await invoice()
  const receipt = async () =>
    (
      await backend.sql('select method, received_on::text as on from sales_receipts where source_invoice_id = $1', [id])
    )[0]
  // Sums up the receipts of the whole firm, including those of other tests, so it is compared with
  // its own earlier value and not with a fixed number.
  const total = async () => (await office.rpc('received_sums', { p_owner: firm })).data.receipts
  const before = await total()
  const cheque = crypto.randomUUID()
  const record = (p_payment: string, p_method: string, p_paid_on: string) =>
    office.rpc('record_invoice_payment', { p_invoice: id, p_payment, p_amount: 100, p_method, p_paid_on })
  await record(cheque, 'Cheque', '2026-02-03')
  await office.rpc('remove_invoice_payment', { p_payment: cheque })
  // The receipt row outlives its payment, but counts nothing while no money stands behind it.
  expect(await total()).toBe(before)
  const cash = crypto.randomUUID()
  await record(cash, 'Cash', '2026-03-04')
  expect(await receipt()).toEqual({ method: 'Cash', on: '2026-03-04' })
  await office.rpc('correct_invoice_payment', {
    p_payment: cash,
    p_amount: 100,
    p_method: 'Debit',
    p_paid_on: '2026-03-05',
  })
  expect(await receipt()).toEqual({ method: 'Debit', on: '2026-03-05' })
  // Paid twice, it goes on naming the first payment, until that one turns out to be none.
  await record(cheque, 'Cheque', '2026-04-01')
  expect(await receipt()).toEqual({ method: 'Debit', on: '2026-03-05' })
  // The cheque was recorded under the id of the payment removed earlier, so a removed id can be
  // used again. With the cash gone, it is the payment left to be named.
  await office.rpc('remove_invoice_payment', { p_payment: cash })
  expect(await receipt()).toEqual({ method: 'Cheque', on: '2026-04-01' })
})

test('a receipt goes to the customer whom its invoice names by now, and counts as much as is still there', async () => {
  const { data } = await office
    .from('customers')
    .insert(['Ann', 'Bob'].map((name) => ({ owner: firm, name: `${name} Receipted` })))
    .select('id')
  const [ann, bob] = data!.map(({ id }) => id) as [string, string]
  // Answers for Ann first and Bob second, and both are asked again after each step.
  const receipts = async () =>
    (await Promise.all([ann, bob].map((p_customer) => office.rpc('customer_receipts', { p_customer })))).map(
      (answer) => answer.data,
    )
  const id = await invoice({ customer_id: ann, customer_name: 'Ann Receipted' })
  const payment = crypto.randomUUID()
  await pay(id, 100, payment)
  expect(await receipts()).toEqual([
    { count: 1, total: 100 },
    { count: 0, total: 0 },
  ])
  await office.from('invoices').update({ customer_id: bob, customer_name: 'Bob Receipted' }).eq('id', id)
  expect(await receipts()).toEqual([
    { count: 0, total: 0 },
    { count: 1, total: 100 },
  ])
  await office.rpc('remove_invoice_payment', { p_payment: payment })
  // Bob's receipt is still counted as one, but its total follows the money and drops to 0.
  expect((await receipts())[1]).toEqual({ count: 1, total: 0 })
})

// Those without the right get an answer with no rows, not an error; on an error data would be null
// and the test would throw here.
test('only who sees money gets the list of invoices', async () => {
  const listed = async (who: 'bookkeeper' | 'crew' | 'other') =>
    (await backend.client(who).rpc('list_invoices', { p_owner: firm, p_today: '2026-01-01', p_asked: {} })).data.rows
      .length > 0
  expect([await listed('bookkeeper'), await listed('crew'), await listed('other')]).toEqual([true, false, false])
})

test('drafts take no payments, and only who keeps the books records any', async () => {
  const draft = await invoice({ status: 'draft' })
  expect((await pay(draft, 10)).error?.message).toBe('Send the invoice before recording a payment.')
  const open = await invoice()
  for (const who of ['crew', 'other'] as const) {
    // Passing undefined lets pay make up a new payment id, so the refusal can't come from a
    // repeated one.
    expect((await pay(open, 10, undefined, backend.client(who))).error?.message, who).toContain('right to do this')
  }
  expect((await pay(idOf('nothing'), 10)).error?.message).toContain('no longer exists')
  expect(await stateOf(open)).toMatchObject({ paid: 0, ledger: [] })
})

test('marked unpaid, an invoice keeps what its customer paid', async () => {
  const unmark = async (id: string) => (await office.rpc('mark_invoice_unpaid', { p_invoice: id })).data
  const [byCard, marked] = [await invoice(), await invoice()]
  await pay(byCard, 100)
  // The elements are awaited from left to right, so the state is read after the unmarking.
  // Recorded payments cover the whole 100, therefore the answer is still paid.
  expect([await unmark(byCard), await stateOf(byCard)]).toMatchObject(['paid', { paid: 100, method: 'Cash' }])
  await pay(marked, 30)
  await office.rpc('mark_invoice_paid', { p_invoice: marked, p_method: 'Debit', p_paid_on: '2026-02-04' })
  // Of the 100 only 30 was recorded. The marked 70 goes, and the method returns from Debit to that
  // of the recorded payment.
  expect([await unmark(marked), await stateOf(marked)]).toMatchObject(['unpaid', { paid: 30, method: 'Cash' }])
})

test('what was marked as paid and paid by card as well is put right by the step that the office is told', async () => {
  const id = await invoice()
  await backend.sql(`insert into card_checkouts (id, invoice_id, account) values ('cs_marked', $1, 'acct')`, [id])
  await office.rpc('mark_invoice_paid', { p_invoice: id, p_method: 'Debit', p_paid_on: '2026-02-04' })
  // Marking had already filled the invoice up to 100, so these 100 from the card are surplus.
  await backend.sql(`select wf.record_card_payment('cs_marked', 100)`)
  const [told] = await backend.sql(
    `select body from notifications where recipient = $1 and title like '%paid too much%'`,
    [firm],
  )
  expect(told!.body).toContain('$100.00 came in that nobody asked for')
  expect(told!.body).toContain('press Mark unpaid')
  // Unmarking drops the marked 100 and leaves the card's 100 in the ledger, which pays the invoice
  // on its own. That is why it ends up paid.
  await office.rpc('mark_invoice_unpaid', { p_invoice: id })
  expect(await stateOf(id)).toMatchObject({ status: 'paid', paid: 100, method: 'Credit card', ledger: [100] })
})

// The columns are the case, the status and paid sum at the start, the new amount, and the status
// and number of receipts expected. An amount of 40 with 40 paid is settled and receipted, while 0
// with nothing paid stays unpaid.
test.each([
  ['a paid one raised', 'paid', 100, 120, 'unpaid', 0],
  ['a part-paid one lowered to what was paid', 'unpaid', 40, 40, 'paid', 1],
  ['a part-paid one lowered', 'unpaid', 40, 60, 'unpaid', 0],
  ['a draft', 'draft', 0, 50, 'draft', 0],
  ['one that nobody paid lowered to nothing', 'unpaid', 0, 0, 'unpaid', 0],
])(
  'after a change of the amount the status follows what is left: %s',
  async (_case, status, paid, amount, then, receipts) => {
    const id = await invoice({ status, amount_paid: paid })
    // Only the amount is sent, so a change of status or a new receipt has to come from the
    // database.
    await office.from('invoices').update({ amount }).eq('id', id)
    expect(await stateOf(id)).toMatchObject({ status: then, paid, receipts })
  },
)

// Both invoices total 0 and differ only in their lines: 200 - 200 is work with a price that was
// settled ahead, whereas a single line of 0 has no price yet.
test.each([
  ['that was paid ahead', [200, -200], 'paid'],
  ['without any price', [0], 'unpaid'],
])('nobody is late with what was paid ahead: an invoice over nothing, %s', async (_what, amounts, sent) => {
  const line_items = amounts.map((amount) => ({ desc: 'Lawn', qty: 1, rate: amount, amount }))
  const id = await invoice({ status: 'draft', amount: 0, line_items })
  const change = (row: { status?: string; amount?: number }) => office.from('invoices').update(row).eq('id', id)
  // Sent, voided and sent again: the second sending must arrive at the same status as the first.
  for (const status of ['unpaid', 'void', 'unpaid']) await change({ status })
  expect(await stateOf(id)).toMatchObject({ status: sent, receipts: 0 })
  // With 50 to pay both kinds are open, and going back to 0 must tell them apart once more.
  await change({ amount: 50 })
  expect(await stateOf(id)).toMatchObject({ status: 'unpaid' })
  await change({ amount: 0 })
  expect(await stateOf(id)).toMatchObject({ status: sent, receipts: 0 })
})

test('a receipt goes on saying what was left after its payment, and the invoice’s own follows when more was paid', async () => {
  const id = await invoice()
  const [first, second] = [crypto.randomUUID(), crypto.randomUUID()]
  // Gives, per payment, the invoice amount it was recorded against and what was left after it.
  const left = async () =>
    (
      await backend.sql(
        `select invoice_amount::float as total, balance_after::float as left from invoice_payments
         where invoice_id = $1 order by created_at`,
        [id],
      )
    ).map(({ total, left }) => [total, left])
  const receipt = async () =>
    (await backend.sql('select amount::float from sales_receipts where source_invoice_id = $1', [id]))[0]!.amount
  await pay(id, 40, first)
  await pay(id, 60, second)
  await office.from('invoices').update({ amount: 150 }).eq('id', id)
  // Raising the invoice to 150 leaves the older entries and the receipt at 100. The next payment
  // of 50 is recorded against 150 and takes the receipt there.
  expect([await left(), await receipt()]).toEqual([
    [
      [100, 60],
      [100, 0],
    ],
    100,
  ])
  await pay(id, 50)
  expect([await left(), await receipt()]).toEqual([
    [
      [100, 60],
      [100, 0],
      [150, 0],
    ],
    150,
  ])

  await office.rpc('correct_invoice_payment', {
    p_payment: second,
    p_amount: 55,
    p_method: 'Cash',
    p_paid_on: '2026-02-03',
  })
  // Balances after a corrected payment are worked out again, against the amount each was recorded
  // with: 100 - 40 - 55 = 5 and 150 - 40 - 55 - 50 = 5.
  expect(await left()).toEqual([
    [100, 60],
    [100, 5],
    [150, 5],
  ])
  await office.rpc('remove_invoice_payment', { p_payment: first })
  // Without the 40 it is 100 - 55 = 45 and 150 - 55 - 50 = 45.
  expect(await left()).toEqual([
    [100, 45],
    [150, 45],
  ])
})

/** An invoice over 100 and its taxes, paid by card but for `open`. Of that payment some goes back. */
async function refunded(back: number, fields: Record<string, unknown> = {}, open = 0, locked?: string) {
  const taxes = { sub_total: 100, gst_amount: 5, tax_2_amount: 7, amount: 112, issued_on: '2026-02-02' }
  const id = await invoice({ ...taxes, due_on: '2026-02-20', ...fields })
  // Read back because fields may have replaced the 112.
  const [{ amount }] = (await backend.sql('select amount::float from invoices where id = $1', [id])) as [any]
  // The checkout gets the invoice's own id, so one value serves to record the card payment and to
  // return it.
  await backend.sql(`insert into card_checkouts (id, invoice_id, account) values ($1, $2::uuid, 'acct')`, [id, id])
  await backend.sql('select wf.record_card_payment($1, $2)', [id, amount - open])
  // Locked only after the payment is in, so that what goes back is the first thing to meet locked
  // books.
  if (locked) await lock(locked)
  /** Answers what the office is told of it. */
  const goBack = async (sum: number, disputed = 0): Promise<string> => {
    // The sum is what has gone back altogether, not what goes back now: 56 and then 60 returns 4
    // more, and a later 0 means that the whole of it came in again.
    await backend.sql('select wf.return_card_payment($1, $2, $3)', [id, sum, disputed])
    const [told] = await backend.sql(
      'select body from notifications where recipient = $1 order by created_at desc limit 1',
      [firm],
    )
    return told?.body
  }
  return { id, goBack, told: await goBack(back) }
}

/**
 * Null lifts the lock. It holds for the firm that the tests share, so a test that sets it has to
 * lift it for those that follow.
 */
const lock = (day: string | null) =>
  backend.sql('update client_settings set lock_date = $2 where client_id = $1', [firm, day])

/** What is left of its taxes in the reports. */
const taxesOf = async (id: string) => {
  const [row] = await backend.sql(
    `select round(i.gst_amount * wf.share_of(i.amount_paid, i.amount), 2)::float as gst,
       round(i.tax_2_amount * wf.share_of(i.amount_paid, i.amount), 2)::float as pst, wf.left_to_pay(i)::float as left from invoices i where id = $1`,
    [id],
  )
  return row
}

// The discount is the returned share of the price before taxes. 56 of 112 is half, so 50 of 100.
// 50.40 of 100.80 is half of the 90 left after the older discount, so 45, entered together with
// the old 10 as 55. When all 120 goes back, the discount can't cover the untaxed shipping of 8,
// which is named separately.
test.each([
  ['a part', 56, {}, 'enter $50.00 (not %) under Discount.'],
  [
    'a part beside an older discount',
    50.4,
    { discount_amount: 10, gst_amount: 4.5, tax_2_amount: 6.3, amount: 100.8 },
    'enter $55.00 (not %) under Discount in place of $10.00.',
  ],
  [
    'all, with its shipping',
    120,
    { shipping: 8, amount: 120 },
    'enter $100.00 (not %) under Discount, and take $8.00 off its Shipping or Adjustment.',
  ],
])('what went back is taken off before taxes: %s', async (_what, back, fields, told) => {
  expect((await refunded(back, fields)).told).toContain(told)
})

test.each([
  [7, 100, 12.88],
  [9.975, 83.15, 17.51],
  [9.975, 1250.45, 19.2],
])('no cent is left of what went back in two parts: %d %% beside the GST, on %d', async (pst, rate, back) => {
  const lines = [{ qty: 1, rate, gst: true, pst: true }]
  // Uses the app's own calculation, so the saved figures are rounded just as when somebody types
  // the discount into the invoice.
  const sums = (discount: number) => {
    const terms = { discount, discountType: 'amt', rates: { gst: 5, pst }, shipping: 0, adjustment: 0 } as const
    const { sub, disc, gst, pst: second, total } = totalsOf(lines, terms)
    return { sub_total: sub, discount_amount: disc, gst_amount: gst, tax_2_amount: second, amount: total }
  }
  const { id, goBack, told } = await refunded(back, { line_items: lines, gst_pct: 5, tax_2_pct: pst, ...sums(0) })
  const follow = async (notice: string) => {
    // The pattern ends on a digit to leave out punctuation after the sum, and the comma between
    // thousands is removed because Number can't read it.
    const discount = Number(notice.match(/enter \$([\d,.]+\d)/)![1]!.replace(',', ''))
    await office.from('invoices').update(sums(discount)).eq('id', id).throwOnError()
    const { amount, ...paid } = (
      await backend.sql('select status, amount::float, amount_paid::float as paid from invoices where id = $1', [id])
    )[0] as any
    // A cent of discount may bring two of taxes with it.
    expect([paid.status, paid.paid - amount < 0.025]).toEqual(['paid', true])
  }
  await follow(told)
  // Twice the sum as a running total means that the same amount goes back again. The new notice
  // has to name a discount for both parts, since it replaces the first one.
  await follow(await goBack(back * 2))
})

test('what comes in again is told to be too much once the invoice was lowered for it', async () => {
  const { id, goBack } = await refunded(56)
  expect(await goBack(0)).toBe('$56.00 came in again.')
  await goBack(56)
  const lowered = { discount_amount: 50, gst_amount: 2.5, tax_2_amount: 3.5, amount: 56 }
  await office.from('invoices').update(lowered).eq('id', id).throwOnError()
  // The returned total falls from 56 to 16, so 40 comes in again. The invoice was lowered to 56
  // and that much was still paid, so the 40 is too much.
  expect(await goBack(16)).toContain('$40.00 is more than the invoice asks for')
})

test('an invoice in locked books keeps its figures, and nobody is asked for what went back', async () => {
  const { id, goBack, told } = await refunded(56, {}, 0, '2026-03-31')
  expect(told).toContain('press "Not owed"')
  expect(await taxesOf(id)).toEqual({ gst: 2.5, pst: 3.5, left: 56 })
  // Pressed twice to show that the second time neither fails nor lets go of more.
  for (const _press of [1, 2]) expect((await office.rpc('mark_not_owed', { p_invoice: id })).error).toBeNull()
  // The invoice counts as paid with 56, although its amount is still 112.
  expect(await stateOf(id)).toMatchObject({ status: 'paid', paid: 56 })
  expect(await taxesOf(id)).toEqual({ gst: 2.5, pst: 3.5, left: 0 })
  const sums = async () => (await office.rpc('invoice_sums', { p_owner: firm, p_today: '2026-12-31' })).data
  const before = await sums()
  // More goes back, and then all of it comes in again.
  await goBack(60)
  expect(await taxesOf(id)).toMatchObject({ left: 4 })
  // The 4 that went back after the letting go is owed again. Other tests leave unpaid invoices in
  // this sum, so only the difference is compared.
  expect((await sums()).unpaid.total - before.unpaid.total).toBeCloseTo(4)
  await goBack(0)
  expect(await stateOf(id)).toMatchObject({ status: 'paid', paid: 112 })
  await office.rpc('mark_invoice_unpaid', { p_invoice: id })
  expect(await taxesOf(id)).toEqual({ gst: 5, pst: 7, left: 0 })
  await lock(null)
})

// Of 112, 72 was paid by card and 32 went back, which leaves 40 paid. Letting go of the 32 leaves
// 40 to pay, so full payment is now 80 and not 112.
test('marked as paid, an invoice of which some isn’t owed any more receives what was open', async () => {
  const { id } = await refunded(32, {}, 40, '2026-03-31')
  await office.rpc('mark_not_owed', { p_invoice: id }).throwOnError()
  const cheque = crypto.randomUUID()
  const paid = { p_invoice: id, p_method: 'Cheque', p_paid_on: '2026-04-02' }
  await office.rpc('record_invoice_payment', { ...paid, p_payment: cheque, p_amount: 40 }).throwOnError()
  await office.rpc('remove_invoice_payment', { p_payment: cheque }).throwOnError()
  expect(await stateOf(id), 'it bounced').toMatchObject({ status: 'unpaid', paid: 40 })
  await office.rpc('mark_invoice_paid', { ...paid, p_shown: 40 }).throwOnError()
  expect(await stateOf(id)).toMatchObject({ status: 'paid', paid: 80 })
  expect(await taxesOf(id)).toMatchObject({ left: 0 })
  await lock(null)
})

// The card paid 62 of 112 and 40 went back, so 22 is paid, and only those 40 may be let go of.
// Lowered to 82, 30 of them is already gone: 82 - 22 = 60 is open, 10 is let go of, and 50 stays
// owed. Raised to 142, 120 is open and the full 40 goes, leaving 80.
test.each([
  ['lowered for it', [72], 50],
  ['lowered for a part of it', [82], 50],
  ['lowered for it, then raised for other work', [72, 102], 80],
  ['only raised for other work', [142], 80],
])('no more is let go of than is left of what went back: an invoice that was %s', async (_what, amounts, owed) => {
  const { id, goBack } = await refunded(40, {}, 50)
  for (const amount of amounts) await office.from('invoices').update({ amount }).eq('id', id).throwOnError()
  // Comes after the changes of the amount, which are meant to happen while the books are open.
  await lock('2026-03-31')
  const letGo = async () => {
    await office.rpc('mark_not_owed', { p_invoice: id }).throwOnError()
    return (await taxesOf(id))!.left
  }
  expect([await letGo(), await letGo()]).toEqual([owed, owed])
  // 46 in place of 40 is 6 more gone back, and those 6 can be let go of in turn.
  expect(await goBack(46)).toContain(`$${owed + 6}.00 of the invoice is open`)
  expect(await letGo()).toBe(owed)
  // All of it comes in again.
  await goBack(0)
  // With the full 62 paid again nothing is let go of any more, so an invoice lowered to 72 has 10
  // left to pay.
  expect((await taxesOf(id))!.left).toBe(Math.max(0, amounts.at(-1)! - 62))
  await lock(null)
})

test('what was late before some money went back is late still', async () => {
  const due = async ({ id }: { id: string }) =>
    (await backend.sql('select due_on::text as on from invoices where id = $1', [id]))[0]!.on
  // This one was paid in full before 12 went back, so it loses its due date. The next had 100 open
  // all along and keeps it.
  expect(await due(await refunded(12))).toBeNull()
  expect(await due(await refunded(12, {}, 100))).toBe('2026-02-20')
})

test.each([0, 50])(
  'a card payment of a locked day that the office took back doesn’t go back twice, after %d had',
  async (before) => {
    const { id, goBack } = await refunded(before)
    // Dated into the days that are locked next. Entries for returned money have returned_of set,
    // so the condition finds just the original payment.
    await backend.sql(
      `update invoice_payments set paid_on = '2026-03-01' where invoice_id = $1 and returned_of is null`,
      [id],
    )
    await lock('2026-03-31')
    const [payment] = await backend.sql(
      'select id from invoice_payments where invoice_id = $1 and returned_of is null',
      [id],
    )
    await office.rpc('remove_invoice_payment', { p_payment: payment!.id })
    await goBack(112)
    // The office has already taken the payment out, so the refund of 112 must not be subtracted
    // once more and push paid below 0.
    expect(await stateOf(id)).toMatchObject({ status: 'unpaid', paid: 0 })
    await lock(null)
  },
)

test('no more goes back of a payment than came in, though its cardholder disputes what was refunded', async () => {
  const { id, goBack } = await refunded(112)
  // 112 refunded and 112 disputed would make 224, but the payment was 112, so nothing is added to
  // the ledger.
  expect(await goBack(112, 112)).toContain('$112.00 of the invoice is open')
  expect(await stateOf(id)).toMatchObject({ paid: 0, ledger: [112, -112] })
  // The dispute is over and the refund stands, so the ledger must not change here either.
  await goBack(112)
  expect(await stateOf(id)).toMatchObject({ paid: 0, ledger: [112, -112] })
})

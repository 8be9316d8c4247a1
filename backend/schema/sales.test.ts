/*
 * Checks the money rules of the database by calling a running backend as different users and
 * comparing the answers. One backend is started for the whole run, and raw SQL prepares rows or
 * reads results that the role clients are not asked for. Rows and settings stay from one test to
 * the next, above all the lock date of `shop`, so tests that need open books lift the lock first.
 * Rows for a locked period have to be written before the lock is set. The clients hand errors back
 * in their answers, which is why refusals are read from `error` and not caught.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startBackend, type TestBackend } from '../../tests/backend'
import { firm, idOf, otherFirm } from '../seed/world'

let backend: TestBackend
/**
 * Filled with a profile and an owner in `beforeAll`; most tests work here so that the seeded rows
 * of `firm` don't mix with theirs.
 */
const shop = idOf('shop')

beforeAll(async () => {
  backend = await startBackend()
  // a second business of the firm's owner, without anything in it
  await backend.sql(`insert into private.profiles (id, role) values ($1, 'client')`, [shop])
  // This row ties `shop` to `firm`. The calls that the owner makes for `shop` below rely on it.
  await backend.sql('insert into owner_accounts values ($1, $2)', [firm, shop])
  await backend.sql(`insert into private.profiles (id, role, staff_role, employer) values ($1, 'staff', 'staff', $2)`, [
    idOf('member'),
    firm,
  ])
})
// The `?.` matters when `startBackend` fails: `backend` is still undefined then, and closing it
// would hide the real error behind a second one.
afterAll(() => backend?.close())

test('fifty at once take fifty different numbers, past those in use', async () => {
  // Sets the counter to 41 whether or not `shop` has a settings row yet. The empty prefix makes
  // the numbers plain digits.
  await backend.sql(
    `insert into client_settings (client_id, next_invoice_no, invoice_prefix) values ($1, 41, '')
    on conflict (client_id) do update set next_invoice_no = 41, invoice_prefix = ''`,
    [shop],
  )
  // Takes 43 in advance, in the written form the counter would give it, so the allocation has to
  // step over it.
  await backend.sql(`insert into invoices (owner, number) values ($1, '000043')`, [shop])
  const owner = backend.client('owner')
  // The calls are all started before the first answer is awaited, so they compete for the counter.
  // Awaiting them one by one would not show whether two calls can get the same number.
  const answers = await Promise.all(
    Array.from({ length: 50 }, () => owner.rpc('allocate_invoice_no', { p_owner: shop })),
  )
  // Which call gets which number is not fixed, so the numbers are sorted before they are compared.
  const taken = answers.map(({ data }) => data.n as number).sort((one, other) => one - other)
  // 41 and 42 are free, 43 is in use, and the other 48 run from 44 to 91, which makes fifty. A
  // duplicate or a gap would break the equality.
  expect(taken).toEqual([41, 42, ...Array.from({ length: 48 }, (_, at) => 44 + at)])
  expect(answers.map(({ data }) => data.number)).toContain('000091')

  // Setting the counter back to 5 must not hand out old numbers again: 92 follows 91, although
  // none of the fifty was stored as an invoice. Only the next number is checked, not the answer to
  // the update.
  await owner.from('client_settings').update({ next_invoice_no: 5 }).eq('client_id', shop)
  expect((await owner.rpc('allocate_invoice_no', { p_owner: shop })).data.n).toBe(92)
  // Estimates have a count of their own, which starts at 1 here however far the invoices have
  // come.
  expect((await owner.rpc('allocate_estimate_no', { p_owner: shop })).data).toEqual({ n: 1, number: 'EST-000001' })
  // 42501 is the PostgreSQL code for insufficient privilege. The owner gets it for a business that
  // isn't theirs, and the crew gets it even for `shop`.
  expect((await owner.rpc('allocate_invoice_no', { p_owner: otherFirm })).error?.code).toBe('42501')
  expect((await backend.client('crew').rpc('allocate_invoice_no', { p_owner: shop })).error?.code).toBe('42501')
  // The same call works for a user of `otherFirm`. The number 36 follows from the seeded rows and
  // changes with them.
  expect((await backend.client('other').rpc('allocate_invoice_no', { p_owner: otherFirm })).data).toEqual({
    n: 36,
    number: 'INV-000036',
  })
})

test('a corrected invoice takes no number that another one has', async () => {
  const owner = backend.client('owner')
  const { data } = await owner
    .from('invoices')
    .insert(['N-1', 'N-2'].map((number) => ({ owner: shop, number })))
    .select('id')
  // Both calls aim at the second row, N-2. The refused change to N-1 leaves it as it was, and N-3
  // then shows that a free number is accepted.
  const call = (number: string) => owner.from('invoices').update({ number }).eq('id', data![1]!.id)
  expect((await call('N-1')).error?.message).toBe('There is an invoice N-1 already. Enter another number.')
  expect((await call('N-3')).error).toBeNull()
})

test('locked books take no changes but payments and reminders', async () => {
  const owner = backend.client('owner')
  // Dated on the very day that is locked below, since the lock includes its last day. `later` is
  // one day after it, the first open date.
  const invoice = { owner: shop, number: 'INV-1', issued_on: '2026-01-31', amount: 100, status: 'unpaid' }
  const { data: old } = await owner.from('invoices').insert(invoice).select('*').single()
  const { data: later } = await owner
    .from('invoices')
    .insert({ ...invoice, issued_on: '2026-02-01' })
    .select('*')
    .single()
  // A draft inside the period to be locked, with an amount of 0 but 5 in taxes on the 105 billed
  // before. It shows that a locked day matters even where nothing is left to pay.
  const { data: ahead } = await owner
    .from('invoices')
    .insert({ ...invoice, status: 'draft', amount: 0, less_billed: 105, gst_amount: 5 })
    .select('id')
    .single()
  const cost = { client_id: shop, vendor: 'Fuel', amount: 9, spent_on: '2026-01-31' }
  const { data: spent } = await owner.from('expenses').insert(cost).select('*').single()
  // Set only now, because the rows above dated January 31 could not be written afterwards.
  await owner.from('client_settings').upsert({ client_id: shop, lock_date: '2026-01-31' })

  // The tries run one after another, and each refusal leaves its row unchanged for the next one.
  // An invoice may move neither out of the locked period nor into it, so both directions are
  // tried.
  const refused = [
    await owner.from('invoices').insert(invoice),
    await owner.from('invoices').update({ amount: 1 }).eq('id', old!.id),
    await owner.from('invoices').update({ issued_on: '2026-02-02' }).eq('id', old!.id),
    await owner.from('invoices').update({ issued_on: '2026-01-02' }).eq('id', later!.id),
    await owner.from('invoices').delete().eq('id', old!.id),
    await owner.from('invoices').update({ status: 'void' }).eq('id', old!.id),
    // Its taxes would count from then on.
    await owner.from('invoices').update({ status: 'unpaid' }).eq('id', ahead!.id),
    await owner.from('expenses').insert(cost),
    await owner.from('expenses').update({ amount: 1 }).eq('id', spent!.id),
    await owner.from('expenses').delete().eq('id', spent!.id),
  ]
  for (const { error } of refused) {
    expect(error?.message).toBe(
      'The books are locked up to Jan 31, 2026. Choose a later date, or ask the owner to lift the lock in Settings.',
    )
  }
  // The old invoice and expense may still change in fields that leave the locked figures alone:
  // money that came in on February 3, a reminder, the approved and billed marks. The last one
  // changes an amount, but of the invoice dated after the lock.
  const allowed = [
    await owner
      .from('invoices')
      .update({ amount_paid: 100, status: 'paid', paid_on: '2026-02-03', payment_method: 'Cash' })
      .eq('id', old!.id),
    await owner.from('invoice_payments').insert({ invoice_id: old!.id, owner: shop, amount: 100 }),
    await owner.from('invoices').update({ reminded_at: new Date().toISOString() }).eq('id', old!.id),
    await owner.from('expenses').update({ approved: true, billed: true }).eq('id', spent!.id),
    await owner.from('invoices').update({ amount: 1 }).eq('id', later!.id),
  ]
  for (const { error } of allowed) expect(error).toBeNull()
})

test('the invoice of a template whose day was locked meanwhile is written today', async () => {
  const owner = backend.client('owner')
  // Set again so that this test doesn't depend on the one before it.
  await owner.from('client_settings').upsert({ client_id: shop, lock_date: '2026-01-31' })
  const { data: template } = await owner
    .from('recurring_invoices')
    .insert({ owner: shop, subject: 'Watch', amount: 10, next_run: '2026-01-31' })
    .select('id')
    .single()
  // The first day is the last locked one, the second lies after the lock. Only the first invoice
  // has to be dated differently from its plan.
  const days = ['2026-01-31', '2026-02-28']
  for (const day of days) {
    const p_invoice = { owner: shop, recurring_id: template!.id, recurring_period: day, issued_on: day }
    // `throwOnError` ends the test at a failed call; otherwise it would show only as a missing row
    // in the query below.
    await owner.rpc('make_invoice', { p_invoice }).throwOnError()
  }
  // The period keeps the planned day in both cases and only `issued_on` moves. Today is taken from
  // `wf.today` for the owner, so the clock of the test machine plays no part.
  expect(
    await backend.sql(
      `select recurring_period::text as period, issued_on = wf.today(owner) as today, issued_on = recurring_period as planned
       from invoices where recurring_id = $1 order by recurring_period`,
      [template!.id],
    ),
  ).toEqual([
    { period: days[0], today: true, planned: false },
    { period: days[1], today: false, planned: true },
  ])
})

test('locked books keep what came in, and take a receipt from the field on a later day', async () => {
  const owner = backend.client('owner')
  const lock = (lock_date: string | null) => owner.from('client_settings').upsert({ client_id: shop, lock_date })
  // Lifts the lock left by the tests before, as the January entries below could not be made under
  // it.
  await lock(null)
  const bill = { owner: shop, amount: 100, status: 'unpaid', issued_on: '2026-01-05' }
  const { data } = await owner
    .from('invoices')
    .insert([bill, { ...bill, issued_on: '2026-02-05' }, { ...bill, issued_on: '2026-02-05' }])
    .select('id')
  // Relies on the ids coming back in the order of the inserted rows: the January invoice first,
  // then the two of February 5.
  const [paid, marked, open] = data!.map(({ id }) => id) as [string, string, string]
  const pay = (p_invoice: string, p_paid_on: string, p_payment: string = crypto.randomUUID()) =>
    owner.rpc('record_invoice_payment', { p_invoice, p_payment, p_amount: 10, p_method: 'Cash', p_paid_on })
  // Chosen here and not left to the default of `pay`, because the payment is to be deleted by its
  // id later.
  const payment = crypto.randomUUID()
  await pay(paid, '2026-01-20', payment)
  const mark = { p_invoice: marked, p_method: 'Cash', p_paid_on: '2026-01-21' }
  // With `p_shown` at 80 and 100 due, the call is refused and marks nothing. The next call leaves
  // `p_shown` out and marks the full 100 on January 21.
  const old = await owner.rpc('mark_invoice_paid', { ...mark, p_shown: 80 })
  expect(old.error?.message, 'shown before the invoice was raised').toContain('This comes to $100.00 by now')
  await owner.rpc('mark_invoice_paid', mark)
  const sale = { owner: shop, amount: 5, received_on: '2026-01-22' }
  const { data: sold } = await owner.from('sales_receipts').insert(sale).select('id').single()
  const cost = { client_id: shop, amount: 9, spent_on: '2026-01-23', approved: false }
  const { data: waiting } = await owner.from('expenses').insert(cost).select('id').single()
  await lock('2026-01-31')

  // What counts is the day the money came in, not only the day of the invoice. `marked` is dated
  // February 5, yet it can't be deleted or set to 0, because its 100 came in on January 21.
  // Approving the waiting expense is refused too, as it would then count on January 23.
  const refused = [
    await owner.from('invoice_payments').delete().eq('id', payment),
    await pay(paid, '2026-01-30'),
    await owner.from('invoices').delete().eq('id', marked),
    await owner.from('invoices').update({ amount_paid: 0 }).eq('id', marked),
    await owner.from('invoices').update({ amount_paid: 90, paid_on: '2026-01-31' }).eq('id', open),
    await owner.from('invoices').insert({ ...bill, issued_on: '2026-02-06', amount_paid: 9, paid_on: '2026-01-31' }),
    await owner.from('sales_receipts').insert(sale),
    await owner.from('sales_receipts').delete().eq('id', sold!.id),
    await owner.from('expenses').update({ approved: true }).eq('id', waiting!.id),
  ]
  // The first 34 characters reach just past the day and its comma. Comparing whole lists shows in
  // the output which of the tries was not refused.
  expect(refused.map(({ error }) => error?.message.slice(0, 34))).toEqual(
    refused.map(() => 'The books are locked up to Jan 31,'),
  )
  const later = crypto.randomUUID()
  // Raises the invoice from 100 to 130 after it was marked as paid, so 30 is open again for the
  // steps below.
  await owner.from('invoices').update({ amount: 130 }).eq('id', marked)
  // The order matters for `marked`: 10 is paid and removed again, so that marking it as paid on
  // February 3 adds 130 - 100 = 30. The expense that isn't approved may still be handed in with
  // its locked date, and the waiting one is approved by moving it to February 1 in the same
  // update.
  const allowed = [
    // What was marked before stays, whatever becomes of the payments since.
    await pay(marked, '2026-02-02', later),
    await owner.rpc('remove_invoice_payment', { p_payment: later }),
    await owner.rpc('mark_invoice_paid', { p_invoice: marked, p_method: 'Cash', p_paid_on: '2026-02-03' }),
    await pay(paid, '2026-02-01'),
    await owner.from('sales_receipts').insert({ ...sale, received_on: '2026-02-01' }),
    await owner.from('expenses').insert(cost),
    await owner.from('expenses').update({ approved: true, spent_on: '2026-02-01' }).eq('id', waiting!.id),
  ]
  for (const { error } of allowed) expect(error).toBeNull()
  // The dates are read as ISO text, so sorting by the second column is sorting by time.
  const came = await backend.sql(
    'select amount::float, received_on::text as on from wf.received where invoice_id = $1 order by 2',
    [marked],
  )
  // The 100 keeps its January day and only the rest of 30 gets the new one. A single row of 130
  // would have changed the income of the locked month.
  expect(came).toEqual([
    { amount: 100, on: '2026-01-21' },
    { amount: 30, on: '2026-02-03' },
  ])
})

// Each case names the way back, whether the cheque was marked or recorded as a payment, and the
// call that takes it back. `office` and `correct` are declared further down; that works because
// these functions run only after the whole module has been loaded.
test.each<[how: string, marked: boolean, take: (invoice: string, payment: string) => PromiseLike<unknown>]>([
  ['its payment is deleted', false, (_id, p_payment) => office().rpc('remove_invoice_payment', { p_payment })],
  ['what came in is set to 0', false, (id) => correct(id)],
  ['the invoice is marked unpaid', true, (p_invoice) => office().rpc('mark_invoice_unpaid', { p_invoice })],
  ['what was marked as paid is set to 0', true, (id) => correct(id)],
])('a cheque that bounces after its quarter was locked is taken back today, once: %s', async (_how, marked, take) => {
  const lock = (lock_date: string | null) => office().from('client_settings').upsert({ client_id: shop, lock_date })
  await lock(null)
  // 105 with 5 of tax in it, so the tax share of any sum received is that sum times 5 / 105.
  const row = { owner: shop, status: 'unpaid', issued_on: '2026-03-02', amount: 105, gst_amount: 5 }
  const { data } = await office().from('invoices').insert(row).select('id').single()
  const { id } = data!
  const p_payment = crypto.randomUUID()
  const cheque = { p_invoice: id, p_method: 'Cheque', p_paid_on: '2026-03-30' }
  // Marking the invoice creates no payment under `p_payment`, so the two cases for marked invoices
  // use only the invoice id.
  if (marked) await office().rpc('mark_invoice_paid', cheque)
  else await office().rpc('record_invoice_payment', { ...cheque, p_payment, p_amount: 105 })
  await lock('2026-03-31')
  // Presses twice, as a user might. The answers are not looked at, since the rows below show
  // whether the second press took the money back again.
  for (const _press of [1, 2]) await take(id, p_payment)
  // The tax is worked out per row from the invoice: 5 * 105 / 105 = 5, and -5 for the row that
  // takes it back. Sorting by the boolean puts the locked row, false, before the one of today.
  const income = await backend.sql(
    `select r.received_on = wf.today($2) as today, r.amount::float, i.gst_amount::float * r.amount::float / 105 as gst
     from wf.received r join invoices i on i.id = r.invoice_id where r.invoice_id = $1 order by 1`,
    [id, shop],
  )
  // The locked row stays, and one opposite row stands on today's date. A third row would mean that
  // the second press counted.
  expect(income).toEqual([
    { today: false, amount: 105, gst: 5 },
    { today: true, amount: -105, gst: -5 },
  ])
  const [invoice] = await backend.sql('select status, amount_paid::float, payment_method from invoices where id = $1', [
    id,
  ])
  expect(invoice).toEqual({ status: 'unpaid', amount_paid: 0, payment_method: null })
  // The customer pays after all.
  await office().rpc('mark_invoice_paid', { ...cheque, p_paid_on: '2026-04-20' })
  // 105 came in, 105 was taken back and 105 came in again, so the sum is 105. The new payment is
  // dated after the lock, or it would be refused.
  expect((await backend.sql('select sum(amount)::float from wf.received where invoice_id = $1', [id]))[0]!.sum).toBe(
    105,
  )
  await lock(null)
})

/**
 * A function and not a constant, because `backend` gets its value only in `beforeAll`, after this
 * line has run.
 */
const office = () => backend.client('owner')
/**
 * Sends the same `p_before` of 105 at both presses, along with the old March date. The correction
 * must still land on today.
 */
const correct = (p_invoice: string) =>
  office().rpc('correct_received', {
    p_invoice,
    p_before: 105,
    p_amount: 0,
    p_method: 'Cheque',
    p_paid_on: '2026-03-30',
  })

test('no script moves the taxes of a locked quarter', async () => {
  const lock = (lock_date: string | null) => office().from('client_settings').upsert({ client_id: shop, lock_date })
  await lock(null)
  // Two invoices share this date and tax: one with 105 to pay, and one with nothing to pay because
  // 105 was billed before.
  const row = { owner: shop, issued_on: '2026-02-10', gst_amount: 5 }
  const { data } = await office()
    .from('invoices')
    .insert([
      { ...row, status: 'unpaid', amount: 105, less_billed: 0 },
      { ...row, status: 'unpaid', amount: 0, less_billed: 105 },
    ])
    .select('id')
  const [paid, ahead] = data!.map(({ id }) => id) as [string, string]
  await office().rpc('mark_invoice_paid', { p_invoice: paid, p_method: 'Cash', p_paid_on: '2026-02-11' })
  const period = { p_owner: shop, p_from: '2026-02-01', p_to: '2026-02-28', p_today: '2026-12-31' }
  // Keeps only the two figures that must not move, so other parts of the report can't disturb the
  // comparison.
  const report = async () => {
    const { income, gst_collected } = (await office().rpc('business_report', period)).data
    return { income, gst_collected }
  }
  // Taken before the lock and the tries, as the figures to hold the later report against.
  const before = await report()
  await lock('2026-02-28')
  // Each try reaches the locked figures by a side way: cutting a receipt off from its invoice,
  // dropping what was billed before, and adding a payment with a creation time inside February.
  const tries = [
    await office().from('sales_receipts').update({ source_invoice_id: null }).eq('source_invoice_id', paid),
    await office().from('invoices').update({ less_billed: 0 }).eq('id', ahead),
    await office()
      .from('invoice_payments')
      .insert({ invoice_id: ahead, owner: shop, amount: 9, created_at: '2026-02-20T12:00:00Z' }),
  ]
  for (const { error } of tries) expect(error?.message).toContain('The books are locked up to Feb 28, 2026.')
  // This one is not expected to be refused, and its answer isn't checked. What counts is that a
  // cent marked in May leaves the report for February as it was.
  await office().from('invoices').update({ amount_paid: 0.01, marked_on: '2026-05-01' }).eq('id', ahead)
  expect(await report()).toEqual(before)
  await lock(null)
})

test('taxes that were reported with a payment stay, though their invoice is dated later', async () => {
  const owner = backend.client('owner')
  const lock = (lock_date: string | null) => owner.from('client_settings').upsert({ client_id: shop, lock_date })
  await lock(null)
  // Dated April 2, after the quarter that gets locked, so the date of the invoice alone would not
  // protect its taxes.
  const row = { owner: shop, status: 'unpaid', issued_on: '2026-04-02', amount: 105, gst_amount: 5 }
  const { data } = await owner.from('invoices').insert(row).select('id').single()
  const pay = (p_amount: number, p_paid_on: string) =>
    owner.rpc('record_invoice_payment', {
      p_invoice: data!.id,
      p_payment: crypto.randomUUID(),
      p_amount,
      p_method: 'Cash',
      p_paid_on,
    })
  // Half of the 105 comes in before the lock, and with it half of the tax, 2.50. A change to 100
  // without tax would make that 0, while 210 with 10 of tax keeps it: 52.5 * 10 / 210 = 2.50.
  await pay(52.5, '2026-03-30')
  await lock('2026-03-31')
  // Turns each answer into one string, the error message or 'changed', so refusals and successes
  // can be checked the same way.
  const change = async (fields: object) =>
    (await owner.from('invoices').update(fields).eq('id', data!.id)).error?.message ?? 'changed'
  expect(await change({ amount: 100, gst_amount: 0 })).toContain('The books are locked up to Mar 31, 2026.')
  // More of the same leaves what was paid, and its taxes, as they are.
  expect(await change({ amount: 210, gst_amount: 10 })).toBe('changed')
  // The same change that was refused above goes through once the lock is lifted, which shows that
  // the lock was the reason.
  await lock(null)
  expect(await change({ amount: 100, gst_amount: 0 })).toBe('changed')
})

test('a plain office member works with customers and sees no money', async () => {
  // Gives `firm` an expense without an order, so the empty list for the member further down means
  // that it is hidden and not that there is none.
  await backend.sql(`insert into expenses (client_id, amount, spent_on) values ($1, 5, '2026-01-01')`, [firm])
  // The cast only satisfies the type of `client`; at run time the name passed is still 'member'.
  const member = backend.client('member' as 'office')
  const { data: customer } = await member.from('customers').insert({ owner: firm, name: 'Adair' }).select('*').single()
  expect(customer?.name).toBe('Adair')
  // A delete that the member isn't allowed comes back as an empty list without an error. The
  // customer is still there and is used below.
  expect((await member.from('customers').delete().eq('id', customer!.id).select('*')).data).toEqual([])
  // The customer's own account shows what they were billed.
  const claimed = await member.from('customers').update({ portal_token: 'chosen' }).eq('id', customer!.id)
  expect(claimed.error?.code).toBe('42501')
  await backend.sql(`update customers set portal_token = 'made' where id = $1`, [customer!.id])
  // Reads the same row as two users: the member gets null where the owner sees 'made'.
  const link = (who: 'owner' | 'office') =>
    backend.client(who).from('customers').select('portal_token').eq('id', customer!.id).single()
  const seen = [await link('member' as 'office'), await link('owner')].map(({ data }) => data!.portal_token)
  expect(seen).toEqual([null, 'made'])
  for (const table of ['invoices', 'estimates', 'invoice_payments', 'sales_receipts'] as const) {
    expect((await member.from(table).select('id')).data).toEqual([])
  }
  expect((await member.from('invoices').insert({ owner: firm, amount: 1 })).error?.code).toBe('42501')
  // The filter keeps out expenses that belong to an order, which are a case of their own further
  // down.
  expect((await member.from('expenses').select('id').is('purchase_order_id', null)).data).toEqual([])
  const share = { owner: firm, doc_type: 'receipt', doc_id: idOf('some receipt'), share_token: 'chosen' }
  expect((await member.from('document_shares').insert(share)).error?.code).toBe('42501')
  // The cost of an order is posted by whoever places the order.
  const post = async (order: string, amount: number) => {
    // `idOf(order)` is the order that the cost claims to belong to. The tries below vary just this
    // and the amount.
    const cost = { client_id: firm, amount, spent_on: '2026-03-01', billable: false, purchase_order_id: idOf(order) }
    return (await member.from('expenses').insert(cost).select('id').single()).error?.code
  }
  await backend.sql(`insert into purchase_orders (id, employer, amount, status) values ($1, $2, 80, 'ordered')`, [
    idOf('order'),
    firm,
  ])
  // Refused without an order row behind it, refused with 800 for an order of 80, and accepted when
  // order and amount agree. Undefined means that no error came back.
  expect([await post('order of nobody', 80), await post('order', 800), await post('order', 80)]).toEqual([
    '42501',
    '42501',
    undefined,
  ])
})

test('the crew hands in receipts that wait for the office', async () => {
  const crew = backend.client('crew')
  const receipt = { client_id: firm, created_by: idOf('crew'), amount: 12.34, spent_on: '2026-03-01', billable: false }
  // The crew can't approve its own receipt while handing it in. The same row with `approved` set
  // to false is taken.
  expect((await crew.from('expenses').insert({ ...receipt, approved: true })).error?.code).toBe('42501')
  expect((await crew.from('expenses').insert({ ...receipt, approved: false })).error).toBeNull()
  // One row shows both that the crew can read what it handed in and that the refused try left
  // nothing behind.
  expect((await crew.from('expenses').select('amount').eq('amount', 12.34)).data).toEqual([{ amount: 12.34 }])
  // Approving afterwards is no way round either: the update reaches no row, which gives an empty
  // list and not an error.
  expect((await crew.from('expenses').update({ approved: true }).eq('amount', 12.34).select('*')).data).toEqual([])
})

test('a receipt that another replaces leaves no file behind', async () => {
  const owner = backend.client('owner')
  const [first, second] = [`${firm}/exp_1_a.pdf`, `${firm}/exp_2_b.pdf`]
  // Both files exist before the expense does, so the one missing at the end must have been removed
  // by the update.
  for (const path of [first, second]) await owner.storage.from('documents').upload(path, 'receipt')
  const cost = { client_id: firm, amount: 5, spent_on: '2026-03-01', receipt_path: first }
  const { data } = await owner.from('expenses').insert(cost).select('id').single()
  await owner.from('expenses').update({ amount: 6, receipt_path: second }).eq('id', data!.id)
  // Asks for both names, so the answer shows that the first file is gone and that the second was
  // kept.
  const left = await backend.sql('select name from storage.objects where name = any ($1)', [[first, second]])
  expect(left).toEqual([{ name: second }])
})

test('a payment belongs to an invoice of the same business', async () => {
  const [invoice] = await backend.sql('insert into invoices (owner) values ($1) returning id', [firm])
  const payment = { invoice_id: invoice!.id, owner: otherFirm, amount: 5 }
  // 23503 is the PostgreSQL code for a foreign key violation. The user may belong to `otherFirm`,
  // but the invoice and that owner don't go together, so the key itself stops the row.
  expect((await backend.client('other').from('invoice_payments').insert(payment)).error?.code).toBe('23503')
})

test('consent to texts carries its moment, and an account link stays', async () => {
  const owner = backend.client('owner')
  const { data: customer } = await owner
    .from('customers')
    .insert({ owner: firm, name: 'Bo', portal_token: 'first' })
    .select('*')
    .single()
  const change = async (values: object) =>
    await owner.from('customers').update(values).eq('id', customer!.id).select('*').single()
  // The update sends only the consent; the moment is filled in by the database and emptied again
  // when the consent is withdrawn.
  expect((await change({ sms_consent: true })).data?.sms_consent_at).toBeTruthy()
  expect((await change({ sms_consent: false })).data?.sms_consent_at).toBeNull()
  // A link that is already set can't be swapped for another. Sending null gives no error, and only
  // that is checked here, not the value that is left.
  expect((await change({ portal_token: 'second' })).error?.message).toContain('already has an account link')
  expect((await change({ portal_token: null })).error).toBeNull()
})

/*
 * Runs against a started backend to check how payments, refunds and corrections are booked on
 * invoices, and what a customer holding a link can see and send. `backend.sql` runs plain
 * statements to set rows up and look at them, while `backend.client` makes the same requests a
 * page would, signed in under a role or, without one, as a customer. Two tests take a backend of
 * their own because they change settings or empty a table. The others share one that is not reset
 * between them, so checkout ids and link tokens written out by hand must differ from test to test.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { backendForTest, startBackend, type TestBackend } from '../../tests/backend'
import { homeowner } from '../../tests/homeowners'
import { inTheirWords } from '../providers/wording'
import { tokenOf as linkTo } from '../seed/settings'
import { firm, idOf, known, otherFirm } from '../seed/world'

let backend: TestBackend

beforeAll(async () => {
  backend = await startBackend()
})
// When the start itself fails, `backend` is still undefined; the `?.` keeps that first error from
// being joined by a second one here.
afterAll(() => backend?.close())

/** An invoice of 100 dollars with a link of its own. */
async function invoice(fields: Record<string, unknown> = {}): Promise<{ id: string; token: string }> {
  // The caller's fields are spread last and win over the defaults, `share_token` too. A test that
  // passes its own token, or null, must therefore not rely on the `token` returned here.
  const token = crypto.randomUUID()
  const row = {
    owner: firm,
    number: 'INV-77',
    status: 'unpaid',
    amount: 100,
    sub_total: 100,
    share_token: token,
    ...fields,
  }
  // A refused insert leaves `data` null, so the helper throws here and not later in some unrelated
  // expectation.
  const { data } = await backend.client('owner').from('invoices').insert(row).select('id').single()
  return { id: data!.id, token }
}

/**
 * Gathers the invoice, its ledger and its receipts in one row, cast so that they compare with
 * plain numbers and date strings. `array_agg` over no rows gives null, not an empty list, which is
 * why an invoice without payments is expected to have `ledger: null`, while `count` gives 0.
 */
const stateOf = async (id: string) => {
  const [row] = await backend.sql(
    `select status, amount_paid::float, payment_method, paid_on::text,
      (select array_agg(amount::float order by created_at) from invoice_payments where invoice_id = i.id) as ledger,
      (select count(*)::int from sales_receipts where source_invoice_id = i.id) as receipts
     from invoices i where id = $1`,
    [id],
  )
  return row
}
/**
 * Each call makes up a new payment id unless it is handed one. Passing the same id twice plays the
 * part of one payment that is sent again.
 */
const pay = (id: string, amount: number, payment: string = crypto.randomUUID()) =>
  backend.sql(`select wf.record_payment($1, $2, 'Cash', '2026-02-03', payment => $3)`, [id, amount, payment])

test('payments that come in together all count, and the same one counts once', async () => {
  const { id } = await invoice({ status: 'draft' })
  const payment = crypto.randomUUID()
  // All three start before any has finished. Two carry the same id, so 20 + 30.5 = 50.5 must
  // stand, not 70.5, and the draft becomes an unpaid invoice with its first money.
  await Promise.all([pay(id, 20, payment), pay(id, 20, payment), pay(id, 30.5)])
  expect(await stateOf(id)).toMatchObject({
    status: 'unpaid',
    amount_paid: 50.5,
    payment_method: 'Cash',
    paid_on: '2026-02-03',
  })
  // 50.5 + 49.5 reaches exactly 100, which turns the invoice to paid and gives it one receipt.
  await pay(id, 49.5)
  expect(await stateOf(id)).toMatchObject({ status: 'paid', amount_paid: 100, receipts: 1 })
  // NaN needs its own case: PostgreSQL sorts it above every number, so a bare check for more than
  // 0 would let it through.
  for (const amount of [0, -1, Number.NaN]) await expect(pay(id, amount)).rejects.toThrow('greater than 0')
})

test('a checkout is recorded once, also after the office removed its payment', async () => {
  const { id } = await invoice()
  await backend.sql(`insert into card_checkouts (id, invoice_id, account) values ('cs_1', $1, 'acct')`, [id])
  const record = () => backend.sql(`select wf.record_card_payment('cs_1', 100)`)
  await Promise.all([record(), record()])
  expect(await stateOf(id)).toMatchObject({ status: 'paid', amount_paid: 100, ledger: [100], receipts: 1 })
  // This takes away the ledger row but not the checkout. The next `record` must go by the
  // checkout, since looking for an existing payment would find none and book the 100 again.
  await backend.sql('delete from invoice_payments where invoice_id = $1', [id])
  await record()
  expect(await stateOf(id)).toMatchObject({ ledger: null, receipts: 1 })
})

test('what came in altogether is corrected beside a refund, and what came by card goes last', async () => {
  const { id } = await invoice()
  await pay(id, 20)
  await backend.sql(`insert into card_checkouts (id, invoice_id, account) values ('cs_4', $1, 'acct')`, [id])
  await backend.sql(`select wf.record_card_payment('cs_4', 80)`)
  await backend.sql(`select wf.return_card_payment('cs_4', 30, 0)`)
  // `p_before` is the total the invoice shows before the correction and `p_amount` the total it
  // should show after. Here the ledger starts as 20 in cash, 80 by card and -30 refunded, which
  // makes 70.
  const correct = (p_before: number, p_amount: number) =>
    backend
      .client('owner')
      .rpc('correct_received', { p_invoice: id, p_before, p_amount, p_method: 'Cheque', p_paid_on: '2026-03-04' })
  const days = () =>
    backend.sql(
      'select amount::float, paid_on::text as on from invoice_payments where invoice_id = $1 and amount > 0',
      [id],
    )
  // The total drops by 10, and the cash gives way first: 20 becomes 10, and 10 + 80 - 30 = 60. The
  // shortened payment keeps its own day, not the one sent with the correction.
  await correct(70, 60)
  expect(await stateOf(id)).toMatchObject({ amount_paid: 60, ledger: [10, 80, -30] })
  expect(await days()).toContainEqual({ amount: 10, on: '2026-02-03' })
  // Now 45 has to go. The remaining 10 in cash is used up and its row disappears, then the card
  // payment gives the other 35: 80 - 35 = 45, and 45 - 30 = 15. The refund stays as booked.
  await correct(60, 15)
  expect(await stateOf(id)).toMatchObject({ amount_paid: 15, ledger: [45, -30] })
  // At zero nothing is left to set against the refund, so its row goes together with the payment.
  await correct(15, 0)
  expect(await stateOf(id)).toMatchObject({ amount_paid: 0, ledger: null, status: 'unpaid' })
})

test('a refund is booked once, and not at all for a payment that the office removed', async () => {
  const { id } = await invoice()
  const other = await invoice()
  const refund = (checkout: string) => backend.sql('select wf.return_card_payment($1, 40, 0)', [checkout])
  // Two invoices, each paid in full by a checkout of its own, so that one can be refunded while
  // its payment stands and the other after its payment was removed.
  for (const [checkout, bill] of [
    ['cs_2', id],
    ['cs_3', other.id],
  ] as const) {
    await backend.sql(`insert into card_checkouts (id, invoice_id, account) values ($1, $2, 'acct')`, [checkout, bill])
    await backend.sql('select wf.record_card_payment($1, 100)', [checkout])
  }
  // The repeated call must add nothing: 100 - 40 = 60, where a second booking would leave 20.
  // Being short of its amount again, the invoice returns to unpaid.
  await refund('cs_2')
  await refund('cs_2')
  expect(await stateOf(id)).toMatchObject({ status: 'unpaid', amount_paid: 60, ledger: [100, -40] })

  const [payment] = await backend.sql('select id from invoice_payments where invoice_id = $1', [other.id])
  // Without its payment, a refund booked on this invoice would bring it to -40. It must stay at 0
  // with no ledger rows.
  await backend.client('owner').rpc('remove_invoice_payment', { p_payment: payment!.id })
  await refund('cs_3')
  expect(await stateOf(other.id)).toMatchObject({ status: 'unpaid', amount_paid: 0, ledger: null })
})

test('a link opens what its page shows and nothing else', async () => {
  const customer = backend.client()
  const read = async (tok: string) => (await customer.rpc('shared_doc_public', { tok })).data
  // `salesperson`, and `cost` and `item_id` within the line, are what the business keeps to
  // itself. They are filled in here so that their absence from the page means something.
  const { token } = await invoice({
    salesperson: 'Dana',
    line_items: [{ item: 'Paint', desc: 'Two coats', qty: 2, rate: 50, amount: 100, cost: 31, item_id: 'x' }],
  })
  const { doc, ...rest } = await read(token)
  expect(rest).toMatchObject({ doc_type: 'invoice', company: { business_name: 'Bow & Elbow Plumbing and Heating' } })
  // `toEqual` and not `toMatchObject`, since the latter would overlook an extra `cost` in the
  // line.
  expect(doc.line_items).toEqual([{ item: 'Paint', desc: 'Two coats', qty: 2, rate: 50, amount: 100 }])
  // The full list of keys is pinned, sorted so that their order does not matter. Whoever adds a
  // field to the shared page has to add it here too, and so decides that customers may see it.
  expect(Object.keys(doc).sort().join(' ')).toBe(
    'adjustment amount amount_paid customer_name customer_notes discount_amount due_on files gst_amount issued_on line_items ' +
      'number pay_instructions pay_url shipping status sub_total subject takes_cards tax_2_amount tax_2_name tax_name terms_conditions',
  )
  expect(Object.keys(rest.company).sort().join(' ')).toBe(
    'accent_color address business_name city contact_email contact_phone country currency date_format gst_number logo_url postal_code province',
  )

  // A receipt is known by its share alone, and only to the business that owns it.
  const [receipt] = await backend.sql('select id, number from sales_receipts where owner = $1 limit 1', [firm])
  const share = { doc_type: 'receipt', doc_id: receipt!.id }
  await backend
    .client('owner')
    .from('document_shares')
    .insert({ ...share, owner: firm, share_token: 'own' })
  // Another business makes a share that points at the first one's receipt. The outcome of the
  // insert is not checked; what counts is that the token opens nothing below.
  await backend
    .client('other')
    .from('document_shares')
    .insert({ ...share, owner: otherFirm, share_token: 'foreign' })
  expect(await read('own')).toMatchObject({
    doc_type: 'receipt',
    doc: { number: receipt!.number, kept: expect.any(Number) },
  })
  for (const tok of ['foreign', 'wrong', '']) expect(await read(tok)).toBeNull()

  // A link was read above without being counted, so the single view comes from this call. An
  // unknown token brings no error and leaves the count alone.
  await customer.rpc('shared_doc_viewed', { tok: 'own' })
  expect((await customer.rpc('shared_doc_viewed', { tok: 'wrong' })).error).toBeNull()
  expect(await backend.sql(`select view_count from document_shares where share_token = 'own'`)).toEqual([
    { view_count: 1 },
  ])
  // 42501 is PostgreSQL's code for insufficient privilege: customers reach data through the
  // functions, not through the table.
  expect((await customer.from('card_checkouts').select('id')).error?.code).toBe('42501')
})

test('a request comes in once, with a homeowner’s code only when there is one', async () => {
  const customer = backend.client()
  const tok = linkTo('intake')
  // The homeowner code belongs to nobody, and the request must still come in, with the code stored
  // as null. The spaces around the name are there to be trimmed.
  const send = (fields: object = {}) =>
    customer.rpc('submit_quote_request', {
      tok,
      p: {
        customer_name: ' Ann ',
        email: 'ann@home.test',
        service: 'Leak',
        message: '',
        homeowner_code: 'HM999999',
        ...fields,
      },
    })
  // Whoever chose no colour for their papers wears that of their brand.
  await backend.sql(`update client_settings set accent_color = null, brand_color = '#7a1f5c' where client_id = $1`, [
    firm,
  ])
  expect((await customer.rpc('quote_intake_public', { tok })).data).toEqual({
    accent_color: '#7a1f5c',
    business_name: 'Bow & Elbow Plumbing and Heating',
    city: 'Calgary',
    province: 'Alberta',
    contact_phone: '(403) 555-0100',
    logo_url: null,
  })
  // Two equal requests at the same moment, as from a double click, must both be answered with the
  // id of the one row.
  const [first, second] = await Promise.all([send(), send()])
  expect(first!.data).toBe(second!.data)
  expect(await backend.sql('select * from quote_requests where id = $1', [first!.data])).toMatchObject([
    { owner: firm, customer_name: 'Ann', phone: null, message: null, homeowner_code: null, status: 'new' },
  ])
  expect((await send({ service: '  ' })).error?.message).toBe('Please fill in your name, email, and what you need.')
  expect((await customer.rpc('submit_quote_request', { tok: 'wrong', p: {} })).error?.message).toContain(
    'no longer open',
  )
  // The request above counts as the first, so these nine make ten, and the eleventh is turned away
  // with the phone number to call. The one refused for its blank service used up no place. Each
  // service is worded differently because an equal request would be taken for the earlier one.
  for (let more = 2; more <= 10; more++) expect((await send({ service: `Leak ${more}` })).error).toBeNull()
  expect((await send({ service: 'Leak 11' })).error?.message).toContain(
    'Please try again later, or call (403) 555-0100.',
  )
})

test('a service request waits for the office, and its own link tells how far it is', async () => {
  const customer = backend.client()
  // Some 600,000 characters, so that a photo of realistic size goes through the call and not just
  // a token few bytes.
  const photo = `data:image/jpeg;base64,${'a'.repeat(600_000)}`
  const asked = { name: 'Ann', email: 'ann@home.test', notes: 'No heat', title: 'No heat', priority: 'urgent' }
  const send = (fields: object = {}) =>
    customer.rpc('submit_service_request', { tok: linkTo('intake'), p: { ...asked, ...fields } })
  // The same request twice at once, only one of them with the photo. Both must get the same link,
  // and the row must hold the photo whichever arrived first.
  const [first, again] = await Promise.all([send(), send({ photo })])
  const req = first.data!
  expect([first.error, again.data]).toEqual([null, req])
  const rows = () => backend.sql(`select * from worker_tasks where client_email = 'ann@home.test'`)
  expect(await rows()).toMatchObject([
    {
      employer: firm,
      origin: 'client',
      status: 'triage',
      priority: 'critical',
      client_notes: 'No heat',
      photo_before: photo,
    },
  ])
  // Notes of spaces alone are refused. A photo has to be the image data itself, so a web address
  // is refused, and so is data with anything trailing after it.
  for (const fields of [{ notes: ' ' }, { photo: 'https://elsewhere.test/spy.jpg' }, { photo: `${photo}"onerror="` }]) {
    expect((await send(fields)).error?.message).toMatch(/^(Please fill in|This photo)/)
  }

  const read = async (token: string) => (await customer.rpc('service_request_status', { req: token })).data
  const known = { business_name: 'Bow & Elbow Plumbing and Heating', title: 'No heat', location: null }
  expect(await read(req)).toEqual({ ...known, stage: 'Received', completed_at: null, photo_after: null })
  await backend.sql(
    `update worker_tasks set status = 'done', done_at = '2026-02-03T10:00Z', photo_after = 'data:image/png,' where request_token = $1`,
    [req],
  )
  expect(await read(req)).toMatchObject({ stage: 'Completed', photo_after: 'data:image/png,' })
  const rung = await backend.sql(`select recipient, body from notifications where title = 'Urgent request: No heat'`)
  expect(rung).toContainEqual({ recipient: idOf('office'), body: 'Ann · No heat' })

  // What an apprentice has finished waits for a signature.
  const finish = (change: object) =>
    backend.client('crew').from('worker_tasks').update(change).eq('request_token', req).select('id')
  // The task is handed to the crew member and reopened, so that the finishing below is done by the
  // worker it belongs to.
  await backend.sql(`update worker_tasks set status = 'open', worker = $2 where request_token = $1`, [
    req,
    idOf('crew'),
  ])
  await backend.sql('update private.profiles set is_apprentice = true where id = $1', [idOf('crew')])
  // An update that row policies keep out returns no rows instead of an error, so the length of 1
  // proves that the change was stored. Naming the office in `done_by` does not stand in for a
  // signature: the customer goes on seeing work in progress until `reviewed_at` is set.
  expect((await finish({ status: 'done', done_by: idOf('office') })).data).toHaveLength(1)
  expect(await read(req)).toMatchObject({ stage: 'In progress', completed_at: null, photo_after: null })
  await backend.sql('update worker_tasks set reviewed_at = now() where request_token = $1', [req])
  expect(await read(req)).toMatchObject({ stage: 'Completed' })
  for (const guess of ['', 'wrong', linkTo('intake')]) expect(await read(guess)).toBeNull()
  // A refusal leaves `data` null and a filtered read leaves it empty; either will do, as long as
  // no task comes back.
  expect((await customer.from('worker_tasks').select('id')).data ?? []).toEqual([])
})

test('the office hears of each answer once, of money only who sees any, and no answer waits for the bell', async () => {
  // This shadows the shared backend on purpose: the test empties `notifications` and later puts a
  // constraint on it, which would disturb the other tests.
  const backend = await backendForTest()
  const customer = backend.client()
  // As plain staff the office is not told of money. Consent, a phone number and the setting
  // switched on below are all in place, so a text that is not sent was held back for another
  // reason.
  await backend.sql(
    `update private.profiles set staff_role = 'staff', sms_consent = true, phone = '+14035550144' where id = $1`,
    [idOf('office')],
  )
  await backend.sql(
    'insert into app_settings (id, sms_enabled) values (1, true) on conflict (id) do update set sms_enabled = true',
  )
  // The number and the link token are the same text, which lets one argument serve for both. The
  // single option is the one that `opt: 0` picks.
  const offer = (tok: string, customer_name = 'Ann Lee') =>
    backend.sql(
      `insert into estimates (owner, number, status, amount, options, share_token, customer_name)
       values ($1, $2, 'sent', 5, '[{"amount": 5}]', $2, $3)`,
      [firm, tok, customer_name],
    )
  for (const tok of ['EST-1', 'EST-2', 'EST-3']) await offer(tok)
  await backend.sql(
    `insert into private.change_orders (employer, job_id, title, amount, status, share_token)
     select employer, id, 'Second laundry', 5, 'pending_client', 'extra' from private.jobs where id = $1`,
    [known.project.id],
  )
  await backend.sql(`insert into card_checkouts (id, invoice_id, account) values ('cs', $1, 'acct')`, [
    known.unpaidInvoice.id,
  ])
  await homeowner(backend, 'links_home', { p_email: known.customer.email, p_business: firm })

  const ask = { name: 'Ann', email: 'ann@home.test', notes: 'No heat', title: 'No heat' }
  const quote = { customer_name: 'Ann', email: 'ann@home.test', service: 'New boiler' }
  // The id is made once, outside the step, so that repeated calls are the same request and not
  // three new ones.
  const home = {
    p_email: known.customer.email,
    p_business: firm,
    p_service: 'Yearly check',
    p_message: '',
    p_id: crypto.randomUUID(),
  }
  const tok = linkTo('intake')
  // Returns a function, so that nothing is sent until the loop below runs it, and can run it
  // again. The casts only satisfy the client's types.
  const call = (name: string, details: object) => () =>
    customer.rpc(name as 'co_sign', details as { tok: string; p_name: string })
  // Each step pairs an answer with the notice it must cause, written as title, body and link. The
  // order matters: the first five concern money and the last four are requests, and the office's
  // share is cut out by position.
  const steps: [() => PromiseLike<unknown>, string][] = [
    [call('estimate_choose', { tok: 'EST-1', opt: 0 }), 'Estimate accepted: Ann Lee | EST-1 | view-estimates'],
    [
      call('estimate_respond', { tok: 'EST-2', action: 'accept' }),
      'Estimate accepted: Ann Lee | EST-2 | view-estimates',
    ],
    [
      call('estimate_respond', { tok: 'EST-3', action: 'decline' }),
      'Estimate declined: Ann Lee | EST-3 | view-estimates',
    ],
    [
      call('co_sign', { tok: 'extra', p_name: 'Ann' }),
      `Change order signed: Second laundry | Project: ${known.project.name} | view-team-jobs`,
    ],
    [
      () => backend.sql(`select wf.record_card_payment('cs', 2196.7)`),
      'Invoice INV-000468: paid by card | $2,196.70 came in from Dana Whitford | view-invoices',
    ],
    [call('submit_quote_request', { tok, p: quote }), 'New quote request: New boiler | Ann | view-quotes'],
    [
      () => homeowner(backend, 'asks_business', home),
      'New quote request: Yearly check | Dana Whitford · 2139 7 Avenue NW | view-quotes',
    ],
    [call('submit_service_request', { tok, p: ask }), 'New service request: No heat | Ann · No heat | view-team-tasks'],
    [
      call('submit_service_request', { tok, p: { ...ask, priority: 'urgent' } }),
      'Urgent request: No heat | Ann · No heat | view-team-tasks',
    ],
  ]
  // Drops what the setup above may have rung, so that the lists compared below hold the steps
  // alone.
  await backend.sql('delete from notifications')
  // Twice at once and once afterwards, which covers both the race and the late repeat. The steps
  // themselves run one after another, so sorting by `created_at` gives the notices back in the
  // order of the list.
  for (const [step] of steps) {
    await Promise.all([step(), step()])
    await step()
  }
  const told = async (who: 'owner' | 'bookkeeper' | 'office') => {
    const notice = `select concat_ws(' | ', title, body, link) as said from notifications where recipient = $1 order by created_at`
    return (await backend.sql(notice, [idOf(who)])).map(({ said }) => said)
  }
  const all = steps.map(([, said]) => said)
  expect(await told('owner')).toEqual(all)
  expect(await told('bookkeeper')).toEqual(all)
  // Cuts off three estimates, the change order and the card payment, and leaves the four requests.
  expect(await told('office')).toEqual(all.slice(5))
  // Anybody can write requests, and texts cost money.
  expect(await backend.sql(`select body from local.outbox where kind = 'text' and recipient = '+14035550144'`)).toEqual(
    [{ body: 'Urgent request: No heat\nAnn · No heat' }],
  )

  // Makes the database refuse the notice that this estimate would cause. The customer's answer
  // must still be accepted with true, so a failing notice may not undo it.
  await backend.sql(`alter table notifications add check (title not like '%Bob')`)
  await offer('EST-4', 'Bob')
  expect((await customer.rpc('estimate_choose', { tok: 'EST-4', opt: 0 })).data).toBe(true)
})

test('what came in by card is told in the language of its reader, also where the currency has letters', async () => {
  // The currency is changed for the whole business, which is why this test has its own backend as
  // well.
  const { sql } = await backendForTest()
  await sql(`update client_settings set currency = 'CHF' where client_id = $1`, [firm])
  await sql(`insert into card_checkouts (id, invoice_id, account) values ('cs', $1, 'acct')`, [
    known.partPaidInvoice.id,
  ])
  await sql(`select wf.record_card_payment('cs', 12150)`)
  const [notice] = await sql(`select body from notifications where title like '%: paid by card'`)
  // The notice is stored once and reworded for its reader. German groups thousands with a point
  // and puts a comma before the cents, and the no-break space keeps CHF and the amount on one
  // line.
  const { body } = await inTheirWords({ kind: 'text', body: notice!.body, language: 'de' })
  expect(body).toBe('CHF\u00a012.150,00 eingegangen von Stonegate Custom Homes')
})

test('an account shows what names its customer, and nothing of a namesake or a draft', async () => {
  const owner = backend.client('owner')
  const add = async (fields: object) =>
    (
      await owner
        .from('customers')
        .insert({ owner: firm, name: 'Ann Lee', ...fields })
        .select('id')
        .single()
    ).data!.id
  // Two customers with the same name, told apart by id alone. Only the first has a portal token.
  const [ann, other] = [await add({ portal_token: 'ann' }), await add({})]
  await invoice({ customer_id: ann, number: 'HERS' })
  await invoice({ customer_id: ann, number: 'UNSHARED', share_token: null })
  // None of these may show up: her own draft, the namesake's invoice, and one that bears her name
  // without being tied to her record.
  for (const fields of [{ customer_id: ann, status: 'draft' }, { customer_id: other }, { customer_name: 'Ann Lee' }]) {
    await invoice(fields)
  }
  // Four cases for the status shown. A sent estimate past its `valid_until` reads as expired,
  // while an accepted one stays accepted despite the same date. A draft with a `sent_at` counts as
  // sent, and a draft without one is left out.
  const offer = { owner: firm, customer_id: ann, amount: 5 }
  await owner.from('estimates').insert({ ...offer, number: 'EST-A', status: 'sent', valid_until: '2026-02-04' })
  await owner.from('estimates').insert({ ...offer, number: 'EST-MAILED', status: 'draft', sent_at: '2026-02-03' })
  await owner.from('estimates').insert({ ...offer, number: 'EST-TAKEN', status: 'accepted', valid_until: '2026-02-04' })
  await owner.from('estimates').insert({ ...offer, number: 'EST-DRAFT', status: 'draft' })
  const report = { notes: 'New tap', followup_note: 'Charge more next time' }
  const done = { scheduled_date: '2026-02-03', work_done_at: '2026-02-03T17:00:00Z', report }
  // Garage has a day and is still active, so it appears both as a project and as a planned visit.
  // Bathroom has no day and is a project only, the finished tap is a visit only, and the last two
  // appear nowhere.
  for (const job of [
    { name: 'Garage', customer_id: ann, status: 'Active', scheduled_date: '2026-02-05' },
    { name: 'Bathroom', customer_id: ann },
    { name: 'Leaking tap', customer_id: ann, ...done },
    { name: 'Called off', customer_id: ann, scheduled_date: '2026-02-04', active: false },
    { name: 'Kitchen', customer_id: other },
  ]) {
    await owner.from('jobs').insert({ employer: firm, ...job })
  }
  const read = (tok: string) => backend.client().rpc('customer_account_public', { tok })
  const { data } = await read('ann')
  // Arrays must match in length and order here, so any extra invoice, estimate or job fails the
  // test. Invoices and estimates come with the last added first.
  expect(data).toMatchObject({
    customer: { name: 'Ann Lee' },
    invoices: [{ number: 'UNSHARED' }, { number: 'HERS' }],
    estimates: [
      { number: 'EST-TAKEN', status: 'accepted' },
      { number: 'EST-MAILED', status: 'sent' },
      { number: 'EST-A', status: 'expired' },
    ],
    projects: [{ name: 'Bathroom' }, { name: 'Garage' }],
    visits: [
      { day: '2026-02-05', title: 'Garage', status: 'planned' },
      { day: '2026-02-03', title: 'Leaking tap', status: 'done', notes: 'New tap', hours: '' },
    ],
  })
  // Each opens from there, also what the office has never shared.
  const [unshared] = data.invoices
  // This invoice was stored without a share token, so `pay_token` has to be a working link that
  // the account provides itself.
  expect((await backend.client().rpc('shared_doc_public', { tok: unshared.pay_token })).data.doc.number).toBe(
    'UNSHARED',
  )
  expect((await backend.client().rpc('job_progress', { tok: data.projects[0].progress_token })).data.name).toBe(
    'Bathroom',
  )
  expect([(await read('')).data, (await read('bob')).data]).toEqual([null, null])
})

// Whom it named first, and how the same customer is called then.
test.each([
  ['on file', true, [true, 'Anne']],
  ['known by name', false, [false, 'ann ']],
  ['found on file', false, [true, 'Ann']],
] as const)('what went to the wrong customer, %s, is closed to them once it names another', async (_, known, again) => {
  // The three cases run on one backend, and the mark keeps their tokens apart. `known` says
  // whether the documents carry Ann's id at first, and `again` holds the id and name they get
  // next. 'ann ' without an id still counts as her, differing just in case and a space, and so
  // does linking a bare 'Ann' to her record.
  const mark = crypto.randomUUID()
  const office = backend.client('owner')
  const add = async (table: string, row: object) =>
    (
      await office
        .from(table as 'invoices')
        .insert({ owner: firm, ...row })
        .select('id')
        .single()
    ).data!.id as string
  const [ann, bob] = [await add('customers', { name: 'Ann' }), await add('customers', { name: 'Bob' })]
  const theirs = { customer_id: known ? ann : null, customer_name: 'Ann', sent_at: '2026-02-03' }
  const offer = { ...theirs, status: 'sent', amount: 100, share_token: `offer-${mark}`, options: [{ amount: 100 }] }
  const documents = {
    invoices: (await invoice({ ...theirs, share_token: `invoice-${mark}` })).id,
    estimates: await add('estimates', offer),
    sales_receipts: await add('sales_receipts', { customer_id: theirs.customer_id, customer_name: 'Ann', amount: 5 }),
  }
  const [project] = await backend.sql(
    `insert into private.jobs (employer, name, customer_id, customer_name, progress_token) values ($1, 'Deck', $2, 'Ann', $3) returning id`,
    [firm, theirs.customer_id, `project-${mark}`],
  )
  await backend.sql(
    `insert into private.change_orders (employer, job_id, title, status, share_token) values ($1, $2, 'Rail', 'pending_client', $3)`,
    [firm, project!.id, `extra-${mark}`],
  )
  const receipt = { owner: firm, doc_type: 'receipt', doc_id: documents.sales_receipts, share_token: `receipt-${mark}` }
  await office.from('document_shares').insert(receipt)
  const customer = backend.client()
  // Accepting leaves an answer and a name on the estimate, so that there is something to be wiped
  // when the customer changes.
  await customer.rpc('estimate_respond', { tok: `offer-${mark}`, action: 'accept', p_name: 'Ann' })
  // Tries the five links together and gives true for each that still opens, in the order invoice,
  // receipt, estimate, project, change order.
  const found = async () => {
    const shown = [
      customer.rpc('shared_doc_public', { tok: `invoice-${mark}` }),
      customer.rpc('shared_doc_public', { tok: `receipt-${mark}` }),
      customer.rpc('estimate_public', { tok: `offer-${mark}` }),
      customer.rpc('job_progress', { tok: `project-${mark}` }),
      customer.rpc('co_public', { tok: `extra-${mark}` }),
    ]
    return (await Promise.all<{ data: unknown }>(shown)).map(({ data }) => data !== null)
  }
  // Renames the three documents and the project. The change order and the receipt's share are not
  // touched, so their links have to follow the project and the receipt they belong to.
  const name = async (customer_id: string | null, customer_name: string) => {
    for (const [table, id] of Object.entries(documents)) {
      await office
        .from(table as 'invoices')
        .update({ customer_id, customer_name })
        .eq('id', id)
    }
    await office.from('jobs').update({ customer_id, customer_name }).eq('id', project!.id)
  }

  // First the same customer under another spelling or with a record: no link may close over that.
  await name(again[0] ? ann : null, again[1])
  expect(await found()).toEqual([true, true, true, true, true])
  // Bob is someone else, so all five links that Ann may hold must stop working.
  await name(bob, 'Bob')
  expect(await found()).toEqual([false, false, false, false, false])
  // In SQL, `<>` with a null on either side gives null, so `linked: true` shows that both
  // documents have a token again and that the two differ. The estimate is a draft once more,
  // without Ann's answer or the day it was sent to her.
  const [answer] = await backend.sql(
    `select e.status, e.response_name, e.sent_at, e.share_token <> i.share_token as linked from estimates e, invoices i where e.id = $1 and i.id = $2`,
    [documents.estimates, documents.invoices],
  )
  expect(answer).toEqual({ status: 'draft', response_name: null, sent_at: null, linked: true })
})

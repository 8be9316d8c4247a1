/*
 * Runs card payments of one invoice against a test backend whose card provider keeps its pages in
 * `local.checkouts`. `open` asks for a payment page, `visit` pays on it, `confirm` plays the
 * customer coming back, and `paidOn` reads what the books say. Where a test sets a checkout to
 * paid by SQL, the provider has the money but the books haven't heard, so a later step has to find
 * out.
 */
import { expect, test } from 'vitest'
import { backendForTest, type TestBackend } from '../../tests/backend'
import { tokenOf as linkTo } from '../seed/settings'
import { firm, idOf } from '../seed/world'

const token = linkTo('invoice 467')

/**
 * Without `balance` the field drops out of the JSON body, and the check against what the customer
 * read is skipped.
 */
async function open(backend: TestBackend, of = token, balance?: number): Promise<Record<string, any>> {
  return (await backend.client().functions.invoke('create-checkout', { body: { token: of, balance } })).data
}
/**
 * The session is the last part of the page's address. The answer is dropped, so the tests judge by
 * the books.
 */
async function confirm(backend: TestBackend, url: string, of = token): Promise<void> {
  const session_id = url.split('/').at(-1)
  await backend.client().functions.invoke('confirm-checkout', { body: { token: of, session_id } })
}
/**
 * Redirects aren't followed, so the 303 after a good card stays visible to the test.
 */
const visit = (url: string, card: string) =>
  fetch(url, { method: 'POST', body: new URLSearchParams({ card }), redirect: 'manual' })
/**
 * `due` goes below zero when more was paid than asked. The casts make numbers of what the driver
 * would hand over as text.
 */
const paidOn = async (backend: TestBackend) =>
  (
    await backend.sql(
      'select status, (amount - amount_paid)::float as due, (select count(*)::int from invoice_payments where invoice_id = i.id) as payments from invoices i where id = $1',
      [idOf('invoice 467')],
    )
  )[0]

test('a card payment is recorded once, and only for what the provider says was paid for that invoice', async () => {
  const backend = await backendForTest()
  const { url } = await open(backend)
  // Coming back without having paid: the provider still calls the page open, so nothing is
  // recorded.
  await confirm(backend, url)
  expect((await visit(url, 'declined')).status).toBe(200)
  await confirm(backend, url)
  expect(await paidOn(backend)).toEqual({ status: 'unpaid', due: expect.any(Number), payments: 0 })

  // Paid, but the provider's own notice got lost.
  const session = url.split('/').at(-1)
  await backend.sql(`update local.checkouts set state = 'paid' where id = $1`, [session])
  const back = (await fetch(url, { redirect: 'manual' })).headers.get('location')
  expect(back).toBe(`${backend.url}/app/share.html?t=${token}&paid=1&session_id=${session}`)
  // The session is paid, but it is looked up together with the token of its invoice. The token of
  // another invoice finds no row.
  await confirm(backend, url, linkTo('invoice 466'))
  expect(await paidOn(backend)).toMatchObject({ payments: 0 })
  // Two confirmations at once and a third afterwards each find the checkout paid; the books must
  // still hold one payment.
  await Promise.all([confirm(backend, url), confirm(backend, url)])
  await confirm(backend, url)
  expect(await paidOn(backend)).toEqual({ status: 'paid', due: 0, payments: 1 })
  expect(await open(backend)).toMatchObject({ ok: false, settled: true })
})

test('an invoice is paid once, whoever presses the button at the same moment and never comes back', async () => {
  const backend = await backendForTest()
  // All three calls may find no earlier page. One insert into `card_checkouts` wins at a time; a
  // call that loses ends its own page and tries again, closing the winner's first. One page is
  // left open.
  const opened = await Promise.all([open(backend), open(backend), open(backend)])
  const paid = await Promise.all(opened.map(async ({ url }) => (await visit(url, 'good')).status))
  // Which of the three stays open is chance, hence the sorting. Nobody calls `confirm` here, so
  // the provider's notice alone has to bring the payment into the books.
  expect(paid.sort()).toEqual([303, 410, 410])
  expect(await paidOn(backend)).toEqual({ status: 'paid', due: 0, payments: 1 })
  expect(await open(backend)).toMatchObject({ settled: true })
})

test('the page asks for what is left, into the account of a business that may take cards', async () => {
  const backend = await backendForTest()
  // Leaves exactly 8.50 to pay, whatever the amount of the invoice is.
  await backend.sql('update invoices set amount_paid = amount - 8.5 where share_token = $1', [token])
  expect(await (await fetch((await open(backend)).url)).text()).toContain('Pay $8.50')
  expect(await open(backend, token, 8.5)).toMatchObject({ ok: true })
  const corrected = { ok: false, changed: true }
  expect(await open(backend, token, 9.5)).toMatchObject(corrected)
  await backend.sql('update client_settings set stripe_charges_enabled = false where client_id = $1', [firm])
  expect(await open(backend)).toEqual({ ok: false, error: 'this business doesn’t take cards here' })
  // The balance is compared before the account is looked at, so a customer with an old figure
  // hears of the change even where cards aren't taken.
  expect(await open(backend, token, 9.5)).toMatchObject(corrected)
  expect(await open(backend, 'wrong')).toEqual({ ok: false, error: 'this invoice no longer exists', settled: true })
  await backend.sql(`update invoices set status = 'void' where share_token = $1`, [token])
  // Cancelled is checked before the balance, so the answer names the cancellation although 8.50
  // was left.
  expect(await open(backend)).toEqual({ ok: false, error: 'this invoice has been cancelled', settled: true })
})

test('money that the office records closes the payment page, and who paid there all the same is told of', async () => {
  const backend = await backendForTest()
  // Each call makes up a new payment id, so two records count as two payments.
  const record = (p_amount: number) =>
    backend.client('bookkeeper').rpc('record_invoice_payment', {
      p_invoice: idOf('invoice 467'),
      p_payment: crypto.randomUUID(),
      p_amount,
      p_method: 'Cheque',
      p_paid_on: '2026-02-03',
    })
  const { url } = await open(backend)
  // A part of it is enough: the page asks for all.
  await record(10)
  // Polls because the page may close a little after the record is stored.
  await expect.poll(async () => (await fetch(url)).status).toBe(410)
  const { due } = (await paidOn(backend))!

  const later = (await open(backend)).url
  // The customer has paid the rest, but the books don't know it when the office records the same
  // sum.
  await backend.sql(`update local.checkouts set state = 'paid' where id = $1`, [later.split('/').at(-1)])
  await record(due)
  // On an invoice of 100, 10 leaves a `due` of 90. The cheque and the card then bring 90 each, so
  // 190 is paid in three payments and 90 too much is left as -90.
  await expect.poll(() => paidOn(backend)).toEqual({ status: 'paid', due: -due, payments: 3 })
  const [told] = await backend.sql(
    `select body from notifications where recipient = $1 and title like '%paid too much%'`,
    [firm],
  )
  expect(told!.body).toContain(`$${due.toFixed(2)} came in that nobody asked for`)
})

test('whoever opened the payment page of an invoice that is for somebody else can’t pay it, and what they paid is told of', async () => {
  const backend = await backendForTest()
  // Makes a new customer and moves the invoice over in one statement.
  const giveTo = (name: string) =>
    backend.sql(
      `with other as (insert into private.customers (owner, name) values ($1, $2) returning id, name)
       update invoices set customer_id = other.id, customer_name = other.name from other where invoices.id = $3`,
      [firm, name, idOf('invoice 467')],
    )
  const [{ before }] = (await backend.sql(`select share_token as before from invoices where id = $1`, [
    idOf('invoice 467'),
  ])) as [any]
  const { url } = await open(backend, before)
  await giveTo('Ann')
  await expect.poll(async () => (await fetch(url)).status).toBe(410)

  // The token is read again after the move, and the next page is opened with the one the invoice
  // has now.
  const [{ now }] = (await backend.sql(`select share_token as now from invoices where id = $1`, [
    idOf('invoice 467'),
  ])) as [any]
  const later = (await open(backend, now)).url
  await backend.sql(`update local.checkouts set state = 'paid' where id = $1`, [later.split('/').at(-1)])
  // Ann's page is already paid when the invoice goes to Bob, so there is money to report and not
  // just a page to close.
  await giveTo('Bob')
  const told = () =>
    backend.sql(`select body from notifications where recipient = $1 and title like '%wrong customer%'`, [firm])
  await expect.poll(told).toEqual([{ body: expect.stringContaining("It doesn't count as paid") }])
  // The money is told of but not booked, so Bob still owes the whole invoice.
  expect(await paidOn(backend)).toMatchObject({ status: 'unpaid', payments: 0 })
})

test('an invoice is not deleted under a customer who is paying it', async () => {
  const backend = await backendForTest()
  const { url } = await open(backend)
  // The client returns a refusal instead of throwing it, so undefined means that the deletion went
  // through.
  const remove = async () =>
    (await backend.client('owner').from('invoices').delete().eq('id', idOf('invoice 467'))).error?.message
  expect(await remove()).toMatch(/may be paying right now/)
  await visit(url, 'good')
  expect(await paidOn(backend)).toMatchObject({ status: 'paid', payments: 1 })
  expect(await remove()).toBeUndefined()

  // The news of another payment comes a day late.
  await backend.sql(
    `insert into card_checkouts (id, invoice_id, account, created_at) values ('cs_late', $1, 'acct', now() - interval '2 days')`,
    [idOf('invoice 468')],
  )
  // This checkout was begun two days ago and doesn't hold up the deletion, unlike the page opened
  // a moment ago above.
  await backend.client('owner').from('invoices').delete().eq('id', idOf('invoice 468'))
  // The same news twice must lead to a single notification.
  for (const _time of [1, 2]) await backend.sql(`select wf.record_card_payment('cs_late', 52.5)`)
  expect(
    await backend.sql(`select title, body from notifications where recipient = $1 and title like '%deleted%'`, [firm]),
  ).toEqual([
    { title: 'Invoice INV-000468: paid by card, and deleted since', body: expect.stringMatching(/^\$52\.50 came in/) },
  ])
})

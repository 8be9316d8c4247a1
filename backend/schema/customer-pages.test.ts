import { afterAll, beforeAll, expect, test } from 'vitest'
import { startBackend, type TestBackend } from '../../tests/backend'
import { firm } from '../seed/world'

let backend: TestBackend

beforeAll(async () => {
  backend = await startBackend()
})
afterAll(() => backend?.close())

/** An invoice of 100 dollars with a link of its own. */
async function invoice(fields: Record<string, unknown> = {}): Promise<{ id: string; token: string }> {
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
  const { data } = await backend.client('owner').from('invoices').insert(row).select('id').single()
  return { id: data!.id, token }
}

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
const pay = (id: string, amount: number, payment: string = crypto.randomUUID()) =>
  backend.sql(`select wf.record_payment($1, $2, 'Cash', '2026-02-03', payment => $3)`, [id, amount, payment])

test('payments that come in together all count, and the same one counts once', async () => {
  const { id } = await invoice({ status: 'draft' })
  const payment = crypto.randomUUID()
  await Promise.all([pay(id, 20, payment), pay(id, 20, payment), pay(id, 30.5)])
  expect(await stateOf(id)).toMatchObject({
    status: 'unpaid',
    amount_paid: 50.5,
    payment_method: 'Cash',
    paid_on: '2026-02-03',
  })
  await pay(id, 49.5)
  expect(await stateOf(id)).toMatchObject({ status: 'paid', amount_paid: 100, receipts: 0 })
  for (const amount of [0, -1, Number.NaN]) await expect(pay(id, amount)).rejects.toThrow('greater than 0')
})

test('a checkout is recorded once, also after the office removed its payment', async () => {
  const { id } = await invoice()
  await backend.sql(`insert into card_checkouts (id, invoice_id, account) values ('cs_1', $1, 'acct')`, [id])
  const record = () => backend.sql(`select wf.record_card_payment('cs_1', 100)`)
  await Promise.all([record(), record()])
  expect(await stateOf(id)).toMatchObject({ status: 'paid', amount_paid: 100, ledger: [100], receipts: 1 })
  await backend.sql('delete from invoice_payments where invoice_id = $1', [id])
  await record()
  expect(await stateOf(id)).toMatchObject({ ledger: null, receipts: 1 })
})

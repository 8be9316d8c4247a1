/*
 * Drives invoices of one firm through random payments, corrections, refunds, discounts and month
 * locks, and checks the books after each step. `follow` plays one invoice and returns what it
 * finally counts as received; the test adds these up and holds the sum against the business
 * report, the command center and the tax worked out from the invoice rows. The choices come from
 * one seeded generator whose state the runs share, so they must be awaited one after another for a
 * seed to give the same sequence again.
 */
import { expect, test } from 'vitest'
import { startBackend, type TestBackend } from '../../tests/backend'
import { otherFirm } from '../seed/world'

/** As many invoices as PAYMENT_RUNS says, each with steps of its own that follow from PAYMENT_SEED. */
const RUNS = Number(process.env.PAYMENT_RUNS ?? 15)
let seed = Number(process.env.PAYMENT_SEED ?? 5000)

function below(count: number): number {
  // The product stays far below 2^53, so it is exact in a JavaScript number. With the default seed
  // the first call turns 5000 into 241355000, and `below(15)` answers 5. A seed of 0 would stay 0
  // forever.
  seed = (seed * 48_271) % 2_147_483_647
  return seed % count
}

test('whatever is paid, corrected, refunded and taken back, every sum agrees and locked months stay', async () => {
  const backend = await startBackend()
  // Rows already there would enter the reports but not `paid`.
  await backend.sql('delete from invoices where owner = $1', [otherFirm])
  await backend.sql('delete from sales_receipts where owner = $1', [otherFirm])
  let paid = 0
  for (let run = 0; run < RUNS; run++) paid += await follow(backend, run)
  const period = { p_owner: otherFirm, p_from: null, p_to: null, p_today: '2026-12-31' }
  const { data } = await backend.client('other').rpc('business_report', period)
  expect(data.income).toBeCloseTo(paid)
  const summer = { p_owner: otherFirm, p_today: '2026-08-31', p_since: '2026-08-31' }
  const { data: center } = await backend.client('other').rpc('command_center', summer)
  // Dates made in `follow` run from the 10th to the 24th, so stopping at the 28th loses none of
  // them. A month missing from `collected` counts as 0.
  for (const month of ['2026-03', '2026-04', '2026-05', '2026-06', '2026-07', '2026-08']) {
    const days = { p_from: `${month}-01`, p_to: `${month}-28` }
    const { data: report } = await backend.client('other').rpc('business_report', { ...period, ...days })
    expect(center.collected[month] ?? 0).toBeCloseTo(report.income)
  }
  // Tax is due in proportion to what came in: 100 paid of 500 with 23.81 tax gives 4.76. `least`
  // stops at the full tax when a discount has left the invoice paid above its price.
  const [tax] = await backend.sql(
    'select coalesce(sum(round(gst_amount * least(amount_paid, amount) / amount, 2)), 0)::float as due from invoices where owner = $1',
    [otherFirm],
  )
  expect(data.gst_collected).toBeCloseTo(tax!.due)
  await backend.close()
}, 600_000)

/** Takes one invoice through its steps. Answers what was received for it in the end. */
async function follow({ client, sql }: TestBackend, run: number): Promise<number> {
  const office = client('other')
  // Some are paid long before their day.
  const issued_on = run % 2 ? '2026-01-01' : '2026-12-01'
  const row = { owner: otherFirm, status: 'unpaid', amount: 500, gst_amount: 23.81, issued_on }
  const id = (await office.from('invoices').insert(row).select('id').single()).data!.id
  const lock = (lock_date: string | null) =>
    sql('update client_settings set lock_date = $2 where client_id = $1', [otherFirm, lock_date])
  const standing = async () =>
    (
      await sql(
        `select status, amount::float as total, amount_paid::float as paid, not_owed::float as "notOwed", (select coalesce(sum(amount), 0)::float from wf.received where invoice_id = i.id) as came
         from invoices i where id = $1`,
        [id],
      )
    )[0]!
  /** What the reports say of the months until then. */
  const until = (day: string) =>
    sql(
      `select to_char(received_on, 'YYYY-MM') as month, sum(amount)::float, sum(gst)::float as gst from wf.income($1)
       where received_on <= $2 group by 1 having sum(amount) <> 0 or sum(gst) <> 0 order by 1`,
      [otherFirm, day],
    )

  const done: string[] = []
  let month = 1
  let locked = { day: '2025-12-31', months: await until('2025-12-31') }
  for (let step = 0; step < 14; step++) {
    const how = { p_method: 'Cash', p_paid_on: `2026-0${month}-${10 + below(15)}` }
    const payments = await sql('select id from invoice_payments where invoice_id = $1 and returned_of is null', [id])
    // `|| 1` avoids a remainder by 0, which would be NaN. With no payments the id is undefined and
    // the step runs without a target.
    const p_payment = payments[below(payments.length || 1)]?.id
    const p_amount = [33.33, 100, 250, 500][below(4)]!
    const steps: [string, () => PromiseLike<unknown>][] = [
      [
        'pay',
        () => office.rpc('record_invoice_payment', { p_invoice: id, p_payment: crypto.randomUUID(), p_amount, ...how }),
      ],
      ['remove', () => office.rpc('remove_invoice_payment', { p_payment })],
      ['correct', () => office.rpc('correct_invoice_payment', { p_payment, p_amount, ...how })],
      ['mark paid', () => office.rpc('mark_invoice_paid', { p_invoice: id, ...how })],
      ['mark unpaid', () => office.rpc('mark_invoice_unpaid', { p_invoice: id })],
      [
        'correct all',
        async () =>
          office.rpc('correct_received', { p_invoice: id, p_before: (await standing()).paid, p_amount, ...how }),
      ],
      [
        'pay by card',
        async () => {
          const checkout = `cs_${run}_${step}`
          await sql(`insert into card_checkouts (id, invoice_id, account) values ($1, $2, 'acct')`, [checkout, id])
          await sql('select wf.record_card_payment($1, 200)', [checkout])
          await sql('select wf.return_card_payment($1, $2, 0)', [checkout, [0, 50, 200][below(3)]])
        },
      ],
      [
        'card service tells',
        async () => {
          const [checkout] = await sql(
            'select id from card_checkouts where invoice_id = $1 order by created_at, id offset $2 limit 1',
            [id, below(3)],
          )
          const back = [0, 80, 200][below(3)]
          await sql('select wf.return_card_payment($1, $2, $3)', [checkout?.id, back, [0, 0, 120][below(3)]])
        },
      ],
      [
        'give a discount',
        () => {
          const amount = [500, 420, 300][below(3)]!
          return office
            .from('invoices')
            .update({ amount, gst_amount: Math.round(amount * 4.762) / 100 })
            .eq('id', id)
        },
      ],
      ['not owed', () => office.rpc('mark_not_owed', { p_invoice: id })],
      [
        'lock',
        async () => {
          const day = `2026-0${month}-28`
          await lock(day)
          // Read right after locking, these figures are what later steps may not move. The next
          // dates fall into the following month, until August: there `month` stays at 8, and steps
          // are tried with dates inside the locked month.
          locked = { day, months: await until(day) }
          month = Math.min(8, month + 1)
        },
      ],
    ]
    const [name, take] = steps[below(steps.length)]!
    done.push(`${name} ${p_amount} ${how.p_paid_on}`)
    // Office calls hand back a refusal as a value, which is ignored here: a refused step is fine
    // as long as the checks below hold.
    await take()
    const { status, total, paid, notOwed, came } = await standing()
    const story = done.join(', ')
    expect([story, came, status]).toEqual([story, paid, paid + notOwed >= total ? 'paid' : 'unpaid'])
    // After a discount from 500 to 300 with 500 paid, the limit is 500, so `not_owed` has to be 0.
    expect([story, paid >= 0 && paid + notOwed <= Math.max(total, paid)]).toEqual([story, true])
    // Another price may move the cent that rounding leaves.
    const reported = locked.months.map((month) => ({ ...month, gst: expect.closeTo(month.gst, 1) }))
    expect([story, await until(locked.day)]).toEqual([story, reported])
  }
  // The lock belongs to the firm, not to the invoice, and would otherwise meet the next run, which
  // starts in January again.
  await lock(null)
  return (await standing()).paid
}

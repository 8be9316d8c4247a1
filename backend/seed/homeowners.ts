/*
 * Sets up homeowners who recommend businesses, in two phases. `homeowners` writes the fee
 * schedule, the firm's acceptance, the referrers, their recommendations and the visits to their
 * links; `introductions` turns the jobs in SENT into ledger entries and card checkouts. The second
 * has to come later, because it names a referrer from the first and reads invoice_payments for
 * invoices that must already be there.
 */
import type { Connection } from '../database'
import { insert, table } from './insert'
import { jobNamed } from './jobs'
import { at, firm, idOf } from './world'

/** Each with the business that they told and the days, from today, on which somebody opened their link. */
const HOMEOWNERS = table(`
  code     | name            | days | told                  | note                          | opens
  HM204417 | Elise Tremayne  | 58   | Bow & Elbow           | They fixed our boiler twice.  | 16, 15, 3, 1
  HM731905 | Carla Benedetti | 21   | Foothills Fence Co.   |                               | 20
  HM518260 | Hugh Pemberton  | 4    |                       |                               |
`)

/** Jobs that the first of them sent the firm. */
const SENT = table(`
  job                       | invoice | days
  Thermostat and humidifier | 465     | 26
  Shower valve replacement  | 467     | 9
`)

/**
 * Each `max` is the next `min`, so the ranges leave no gap, and null leaves the last one open. The
 * highest fee equals the `fee_cap` below.
 */
const TIERS = [
  { min: 0, max: 500, fee: 10, reward: 4 },
  { min: 500, max: 2000, fee: 25, reward: 10 },
  { min: 2000, max: null, fee: 60, reward: 25 },
]

/** Homeowners who recommend businesses, and what that costs the firm, which has agreed to it. */
export async function homeowners(connection: Connection): Promise<void> {
  await insert(connection, 'connection_fee_schedules', [
    {
      version: 2,
      enabled: true,
      tiers: TIERS,
      fee_cap: 60,
      cashout_min: 10,
      terms_version: 'v1',
      published_at: at(-60, 9),
    },
  ])
  // The schedule's version has to match the one inserted above, and so does the one that
  // introductions writes into the ledger. The firm accepts a day after publication.
  await insert(connection, 'homeowner_connection_acceptances', [
    { client_id: firm, accepted_by: firm, accepted_at: at(-59, 12), terms_version: 'v1', fee_schedule_version: 2 },
  ])
  await insert(
    connection,
    'homeowner_referrers',
    HOMEOWNERS.map(({ code, name, days }) => ({
      id: idOf(`referrer ${name}`),
      code,
      name,
      email: `${name!.toLowerCase().replace(' ', '.')}@example.com`,
      created_at: at(-Number(days), 19, 20),
    })),
  )
  // `index` counts after the filter, so 0 is the first referrer who told somebody: logged on day
  // -58 and linked to the firm on day -57.
  await insert(
    connection,
    'homeowner_referrals',
    HOMEOWNERS.filter(({ told }) => told).map(({ name, days, told, note }, index) => ({
      referrer_id: idOf(`referrer ${name}`),
      contractor_name: told,
      note,
      logged_at: at(-Number(days), 19, 26),
      ...(index === 0 && { linked_client_id: firm, linked_at: at(1 - Number(days), 8) }),
    })),
  )
  // Makes one row per visit, so "16, 15, 3, 1" gives four. A referrer without visits has no
  // `opens` at all, and the empty list stands in for it.
  await insert(
    connection,
    'homeowner_link_opens',
    HOMEOWNERS.flatMap(({ code, opens }) =>
      (opens?.split(', ') ?? []).map((days) => ({ code, created_at: at(-Number(days), 21) })),
    ),
  )
  await connection.query(`select homeowner_wants_payouts('HM204417', 'e-transfer', 'elise.tremayne@example.com')`)
}

/** What became of the jobs that they sent: one is paid by card, and its reward is due; the other's invoice is still open. */
export async function introductions(connection: Connection): Promise<void> {
  for (const { job, invoice, days } of SENT) {
    const id = idOf(`introduction ${job}`)
    await connection.query(
      `select wf.note_acquisition('homeowner', $1, $2, referrer => $3, code => 'HM204417', job => $4, trade => 'plumbing',
         service => $5, new_customer => true, consented => true)`,
      [id, firm, idOf('referrer Elise Tremayne'), jobNamed(job!), job],
    )
    // The call above passes no date, so the entry is moved here: one of 26 days ago has 64 of its
    // 90 days left.
    await connection.query(
      `update acquisition_ledger set attributed_at = $2, expires_at = $2::timestamptz + interval '90 days', fee_schedule_version = 2, flags = '{}'
       where id = $1`,
      [id, at(-Number(days), 13)],
    )
    // Selects from the invoice's payments, so 465 gets a checkout for its card payment, while 467
    // has no payment, selects nothing and gets none.
    await connection.query(
      `insert into card_checkouts (id, invoice_id, account, payment_id, received, introduction, connection_fee, reward)
       select 'cs_' || p.id, p.invoice_id, 'acct_bowandelbow', p.id, p.amount, f.introduction, f.fee, f.reward
       from invoice_payments p, wf.fee_of_payment(p.invoice_id, p.amount) f where p.invoice_id = $1`,
      [idOf(`invoice ${invoice}`)],
    )
    await connection.query('select wf.follow_introduction($1)', [id])
  }
  // Has no condition, so it sets every reward in the table to yesterday at 9:00.
  await connection.query('update homeowner_rewards set available_at = $1', [at(-1, 9)])
}

/*
 * Seeds two other businesses next to the plumbing firm. Both get customers, invoices and payments,
 * all derived from one invoice table; only the lawn-care firm also gets settings, an employee, a
 * job, recurring rounds and logged work. Rows are linked by ids built again from the same text, so
 * the wording of those keys must agree wherever they appear. Records that others point to are
 * inserted first.
 */
import type { Connection } from '../database'
import { invoiceLines, linesOf, totalsOf } from './documents'
import { insert, table } from './insert'
import { numbered } from './settings'
import { at, day, idOf, otherFirm, secondFirm } from './world'

/** The lawn-care firm of Red Deer, and what the plumbers' owner rents out on the side. */
const INVOICES = table(`
  owner | no | customer              | days | lines                                           | paid
  other | 31 | Piper Creek Dental    | 61   | Mowing, four visits=220                         | yes
  other | 32 | Oriole Park School    | 47   | Fall clean-up=640; Leaves hauled away=85        | yes
  other | 33 | Walt Engstrom         | 33   | Hedge trimming=180                              |
  other | 34 | Piper Creek Dental    | 12   | Mowing, four visits=220                         |
  other | 35 | Nell Hatfield         | 1    | Garden bed, new edging=410                      | draft
  tools | 1  | Bow & Elbow Plumbing and Heating | 63 | Press tool, one week=400               | yes
  tools | 2  | Klassen Concrete Cutting | 24 | Core drill, three days=270                     | yes
  tools | 3  | Larkspur Infill Builders | 6 | Drain camera, two days=190                      |
`)

/**
 * Anything but 'other' falls to the second firm, so a third owner would need its own case here.
 */
const ownerOf = ({ owner }: (typeof INVOICES)[number]) => (owner === 'other' ? otherFirm : secondFirm)

export async function neighbours(connection: Connection): Promise<void> {
  // next_invoice_no has to stay above the highest number listed for this firm, which is 35.
  await insert(connection, 'client_settings', [
    {
      client_id: otherFirm,
      industry_pack: 'landscaping',
      business_name: 'Sorensen Lawn & Snow',
      address: '48 Kerrywood Drive',
      city: 'Red Deer',
      province: 'Alberta',
      country: 'Canada',
      currency: 'CAD',
      contact_email: 'bill@sorensenlawn.example',
      gst_number: '345678912 RT0001',
      next_invoice_no: 36,
    },
  ])
  // Invoices repeat customers, so the Map keeps one row per name: eight invoices give seven
  // customers. The key leaves out the owner, so a name may appear under one owner only.
  const customers = [...new Map(INVOICES.map((row) => [row.customer, row])).values()]
  // A run of characters other than a to z becomes a single dot in the e-mail, so "A & B" gives
  // "a.b".
  await insert(
    connection,
    'customers',
    customers.map((row) => ({
      id: idOf(`customer ${row.owner} ${row.customer}`),
      owner: ownerOf(row),
      name: row.customer,
      email: `${row.customer!.toLowerCase().replace(/[^a-z]+/g, '.')}@example.com`,
      created_at: at(-90, 12),
    })),
  )
  // Kept in a variable because the payments below need the computed ids, amounts and dates. Each
  // payment covers its invoice in full, hence the zero balance.
  const rows = INVOICES.map(invoice)
  await insert(connection, 'invoices', rows)
  await insert(
    connection,
    'invoice_payments',
    rows
      .filter(({ status }) => status === 'paid')
      .map(({ id, owner, amount, paid_on }) => ({
        invoice_id: id,
        owner,
        amount,
        paid_on,
        method: 'E-transfer',
        invoice_amount: amount,
        balance_after: 0,
      })),
  )
  await insert(connection, 'private.profiles', [
    { ...EMPLOYEE, role: 'worker', employer: otherFirm, managed: true, pay_rate: 24, trade: 'Landscaper' },
  ])
  const job = { id: idOf('job Piper Creek'), employer: otherFirm }
  await insert(connection, 'jobs', [
    { ...job, name: 'Piper Creek Dental, grounds', customer_name: 'Piper Creek Dental', lead_worker: EMPLOYEE.id },
  ])
  await insert(connection, 'service_schedules', ROUNDS.map(round))
  // A visit one week before the round's next one, which fits its weekly rhythm. The schedule id
  // must use the same text as round().
  await insert(connection, 'service_visits', [
    {
      employer: otherFirm,
      schedule_id: idOf('round Oriole Park School'),
      visit_date: day(-7),
      worker: EMPLOYEE.id,
      status: 'done',
      started_at: at(-7, 8, 10),
      completed_at: at(-7, 9, 35),
      price: 140,
    },
  ])
  await insert(connection, 'time_entries', [
    {
      employer: otherFirm,
      worker: EMPLOYEE.id,
      job_id: job.id,
      clock_in: at(-2, 8),
      clock_out: at(-2, 15, 30),
    },
  ])
}

/** Kyle's rounds. `next` is the day of a visit, counted from today. */
const ROUNDS = table(`
  customer           | title             | frequency | next | price | billing
  Piper Creek Dental | Grounds and walks | weekly    | 0    | 55    | monthly
  Oriole Park School | Grounds and walks | weekly    | 0    | 140   |
  Nell Hatfield      | Garden bed        | biweekly  | 2    | 65    | per_visit
`)

/**
 * Turns a ROUNDS row into a schedule. An empty billing cell must arrive as undefined, because that
 * is what switches automatic invoicing off.
 */
function round({ customer, title, frequency, next, price, billing }: (typeof ROUNDS)[number]) {
  // Weekdays count from Monday as 0, while getUTCDay counts from Sunday: Wednesday is 3, and (3 +
  // 6) % 7 gives 2. Noon in UTC keeps the server's time zone from shifting the day. The start lies
  // 56 days back, a multiple of both 7 and 14, so weekly and biweekly rounds land exactly on
  // `next`.
  return {
    id: idOf(`round ${customer}`),
    employer: otherFirm,
    customer_id: idOf(`customer other ${customer}`),
    customer_name: customer,
    title,
    worker: EMPLOYEE.id,
    frequency,
    weekday: (new Date(`${day(Number(next))}T12:00Z`).getUTCDay() + 6) % 7,
    start_date: day(Number(next) - 56),
    price,
    auto_invoice: billing !== undefined,
    bill_period: billing,
    created_at: at(-60, 9),
  }
}

/**
 * Spread into the profile row, so these field names are also column names.
 */
const EMPLOYEE = { id: idOf('kyle'), full_name: 'Kyle Benning' }

/**
 * Builds an invoice from its table row. The subject is the first line's name, so `lines` may not
 * be empty.
 */
function invoice(row: (typeof INVOICES)[number]) {
  const { owner, no, customer, days, lines, paid } = row
  const sold = linesOf(lines!)
  const totals = totalsOf(sold)
  // Invoices fall due 15 days after issue: one from 33 days ago is 18 days overdue, one from 12
  // days ago has 3 days left. A payment is dated 5 days after issue, so a paid row needs `days` of
  // at least 5 to avoid a future date.
  return {
    id: idOf(`invoice ${owner} ${no}`),
    owner: ownerOf(row),
    number: numbered('INV', no!),
    customer_id: idOf(`customer ${owner} ${customer}`),
    customer_name: customer,
    subject: sold[0]!.name,
    issued_on: day(-Number(days)),
    due_on: day(15 - Number(days)),
    line_items: invoiceLines(sold),
    ...totals,
    status: paid === 'draft' ? 'draft' : paid ? 'paid' : 'unpaid',
    ...(paid === 'yes' && { amount_paid: totals.amount, paid_on: day(5 - Number(days)), payment_method: 'E-transfer' }),
    created_at: at(-Number(days), 16),
  }
}

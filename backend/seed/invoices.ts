/*
 * Seeds invoices and what follows from them: draws billed against projects, payments, sales
 * receipts and share links. Each line of INVOICES goes through `invoice`, which works out
 * customer, dates, totals, payments and status and returns the finished row with its payments;
 * `invoices` then spreads the results over the tables. Nothing is read back from the database,
 * since ids are made from the invoice number and other rows reuse them. The computed status
 * decides the later steps, such as which invoices get a receipt or a link.
 */
import type { Connection } from '../database'
import { customerNamed } from './customers'
import { invoiceLines, linesOf, shareOf, totalsOf } from './documents'
import { insert, table } from './insert'
import { jobNamed, PROJECTS } from './jobs'
import { numbered, tokenOf } from './settings'
import { at, cents, day, firm, idOf } from './world'

/**
 * `days` counts since the issue. `paid` tells how many days later and how the money came, with the sum when it
 * wasn't all; an invoice without it is open, and "draft" has not been sent.
 */
const INVOICES = table(`
  no  | days | customer                      | subject                              | lines                                        | paid                               | job
  412 | 203  | Glenmore Court Condominium    | Annual backflow testing              | BFT×14                                       | 27 Cheque                          |
  413 | 199  | Marguerite Blais              | Hot water tank replacement           | WH40; HR×3; HAUL; PRM                        | 2 E-transfer                       |
  414 | 195  | Stonegate Custom Homes        | Show home, final fixtures            | TOI×3; BF×4; KF; HR×14                       | 31 Direct deposit                  |
  415 | 190  | Ian McCrae                    | Kitchen drain blocked                | CALL; AUG                                    | 0 Debit                            |
  416 | 186  | Riverbend Seniors' Lodge      | Boiler service, both boilers         | BSVC×2; PUMP; HR×2                           | 30 Cheque                          |
  417 | 181  | Russell Peake                 | Frost-free hose bibs                 | CALL; BIB×2; HR×2                            | 9 E-transfer                       |
  418 | 176  | Hearthline Kitchens & Baths   | Two kitchens, hook-up                | KF×2; DISP×2; HR×7                           | 28 Direct deposit                  |
  419 | 170  | Tomasz Wolak                  | Leak under the bathroom              | CALL; CAM; HR×1.5                            | 3 Credit card                      |
  420 | 165  | Northhill Residential         | Suite turnover, five units           | TOI×2; SHV×5; BF×5; HR×19                    | 33 Cheque                          |
  421 | 160  | Gail Rasmussen                | Furnace tune-up                      | TUNE                                         | 0 Debit                            |
  422 | 154  | Two Rivers Developments       | Site services for the sales office   | TOI; BF; PEX×120; HR×11; PRM                 | 41 Direct deposit                  |
  423 | 149  | Joanne Fitch                  | Gas outlet on the deck               | BBQ; GAS×18; HR×3; PRM                       | 6 E-transfer                       |
  424 | 143  | Wild Rose Laundromat          | Drain lines flushed                  | JET                                          | 25 Cheque                          |
  425 | 138  | St. Brendan's Parish Hall     | Washrooms, progress draw 1           | Washrooms, draw 1 of 2=10650                 | 29 Cheque                          | Parish hall washrooms
  426 | 133  | Nadia Petrenko                | Dripping shower                      | CALL; SHV; HR×1.5                            | 1 E-transfer                       |
  427 | 128  | Peter Van Dyk                 | Tankless heater installation         | TNK; GAS×22; HR×8; PRM; HAUL                 | 4 E-transfer 3000, 19 E-transfer   |
  428 | 124  | Prairie Lantern Property Mgmt | Emergency, burst pipe in unit 304    | CALL; AFT; CU×12; HR×4                       | 26 Direct deposit                  |
  429 | 118  | Copperfield Renovations       | Basement bathroom rough-in           | PEX×180; HR×16; APP×16; PRM                  |                                    |
  430 | 113  | Farida Rahimi                 | Thermostat                           | STAT; HR×1                                   | 0 Credit card                      |
  431 | 108  | Saffron House Restaurant      | Dishwasher line and floor drain      | CALL; CU×18; HR×5                            | 12 Cheque                          |
  432 | 104  | St. Brendan's Parish Hall     | Washrooms, progress draw 2           | Washrooms, draw 2 of 2=10650                 | 34 Cheque                          | Parish hall washrooms
  433 | 99   | Doug Kowalchuk                | Sump pump                            | SUMP; HR×2                                   | 2 E-transfer                       |
  434 | 95   | Colin Abernethy               | Three basin faucets                  | BF×3; HR×2.5                                 | 11 Cheque                          |
  435 | 91   | Riverbend Seniors' Lodge      | Backflow tests and two repairs       | BFT×6; PRV; HR×3                             | 27 Cheque                          |
  436 | 86   | Alder Court Offices           | Riser replacement, draw 1            | Riser replacement, draw 1=9800               | 30 Direct deposit                  | Riser replacement
  437 | 82   | Macleod Trail Plaza           | Hot water for the salon              | WH50×2; HR×6; HAUL×2; PRM                    | 35 Cheque 2500                     |
  438 | 78   | Amrit Dhaliwal                | Toilet and shut-offs                 | TOI; FIT; HR×1.5                             | 0 Debit                            |
  439 | 74   | Stonegate Custom Homes        | Kensington Row, draw 1               | Kensington Row, draw 1: deposit=17250        | 24 Direct deposit                  | Kensington Row townhouses
  440 | 70   | Elaine Pruitt                 | Main line cleared                    | AUG; CAM                                     | 3 E-transfer                       |
  441 | 66   | Teresa Quan                   | Humidifier                           | HUM; HR×2                                    | 13 E-transfer                      |
  442 | 62   | Sunalta Housing Co-op         | Boiler service                       | BSVC; HR×1.5                                 | 28 Cheque                          |
  443 | 58   | Tomasz Wolak                  | Repipe, first half                   | Repipe, first half=7425                      | 1 E-transfer                       | Bowness repipe
  444 | 55   | Beltline Lofts Condo Corp     | Pressure reducing valves             | PRV×6; HR×9                                  |                                    |
  445 | 52   | Ninth Avenue Brewing          | Boiler room, draw 1                  | Boiler room, draw 1=12375                    | 20 Direct deposit                  | Brewery boiler room
  446 | 49   | Lorne Baptiste                | No heat on the second floor          | DIAG; PUMP; HR×2                             | 8 E-transfer                       |
  447 | 46   | Marda Loop Dental             | Fit-out, draw 1                      | Clinic fit-out, draw 1=19300                 | 15 Direct deposit                  | Dental clinic fit-out
  448 | 43   | Linh Dao                      | Leaking hot water tank, inspection   | CALL                                         | 0 Debit                            |
  449 | 40   | Larkspur Infill Builders      | Altadore infill, draw 1              | Altadore infill, draw 1=14600                | 22 Direct deposit                  | Altadore infill
  450 | 37   | Owen Tallow                   | Kitchen faucet                       | KF; HR×1.5                                   | 5 E-transfer                       |
  451 | 34   | Tomasz Wolak                  | Repipe, second half                  | Repipe, second half=7425                     | 2 E-transfer                       | Bowness repipe
  452 | 32   | Birgit Hansen                 | Boiler service and glycol            | BSVC; HR×1                                   |                                    |
  453 | 30   | Little Otters Daycare         | Mixing valves at the basins          | FIT×4; HR×5                                  | 21 Cheque                          |
  454 | 28   | Ninth Avenue Brewing          | Boiler room, draw 2                  | Boiler room, draw 2=12375                    | 18 Direct deposit                  | Brewery boiler room
  455 | 26   | Prairie Lantern Property Mgmt | Garbage disposers, four suites       | DISP×4; HR×5                                 |                                    |
  456 | 25   | Marda Loop Dental             | Sterilizer water line                | Change order — Move the sterilizer water line=640 |                               | Dental clinic fit-out
  457 | 23   | Simone Okoro                  | Shower valve                         | SHV; HR×3                                    | 4 E-transfer 350                   |
  458 | 21   | Warren Littlechild            | Furnace replacement                  | FUR; STAT; HR×7; HAUL; PRM                   | 1 E-transfer                       |
  459 | 19   | Stonegate Custom Homes        | Kensington Row, draw 2               | Kensington Row, draw 2: rough-in=23000       | 12 Direct deposit 12000            | Kensington Row townhouses
  460 | 17   | Stefan Brenner                | Tank swap in Cochrane                | WH50; HR×3; TRIP; HAUL; PRM                  | 3 Credit card                      |
  461 | 16   | Yvonne Leclerc                | Two toilets                          | TOI×2; HR×2.5                                |                                    |
  462 | 13   | Aisha Mensah                  | Pressure reducing valve              | PRV; HR×1.5                                  | 0 E-transfer                       | Pressure reducing valve
  463 | 11   | Hearthline Kitchens & Baths   | Kitchen on Council Way               | KF; DISP; PEX×30; HR×4                       |                                    |
  464 | 10   | Doug Kowalchuk                | Sump pump replacement                | SUMP; HR×2; FIT                              | 1 E-transfer                       | Sump pump replacement
  465 | 8    | Nadia Petrenko                | Thermostat and humidifier            | STAT; HUM; HR×2                              | 2 Credit card                      | Thermostat and humidifier
  466 | 7    | Glenmore Court Condominium    | Recirculating pump, emergency        | CALL; AFT; PUMP; HR×3                        |                                    |
  467 | 6    | Harpreet Gill                 | Shower valve replacement             | CALL; SHV; HR×2                              |                                    | Shower valve replacement
  468 | 4    | Dana Whitford                 | Hot water tank replacement           | WH40; HR×3; HAUL; PRM                        |                                    |
  469 | 2    | Little Otters Daycare         | No hot water                         | CALL; FIT; HR×2                              |                                    | No hot water
  470 | 1    | Jamal Prescott                | Toilet replacement                   | TOI; CALL                                    | draft                              | Toilet replacement
  471 | 0    | Saffron House Restaurant      | Main line blocked                    | CALL; AUG                                    | draft                              | Main line blocked
`)

/** Sent invoices that their customer has not opened yet. */
const UNOPENED = ['466', '469']

/**
 * All documents are built before the first insert, so a malformed payment in INVOICES throws while
 * this function has not written anything yet. The invoices go in first because the other rows
 * carry their ids.
 */
export async function invoices(connection: Connection): Promise<void> {
  const documents = INVOICES.map(invoice)
  // Leaves out the drafts, 470 and 471, which have a number and a row but get neither a link nor a
  // receipt.
  const sent = documents.filter(({ row }) => row.status !== 'draft')
  await insert(
    connection,
    'invoices',
    documents.map(({ row }) => row),
  )
  // Records what each draw billed on its project, with the sub-total and not the taxed amount.
  // Every line that carries `bills` makes a row with the whole sub-total, which fits because a
  // draw has a single line; split into two lines, it would be counted twice.
  await insert(
    connection,
    'billed_items',
    documents.flatMap(({ row }) => {
      const { id: invoice_id, owner, sub_total: amount } = row
      // `bills` is undefined on lines that aren't draws, and the empty list makes flatMap drop
      // them.
      return row.line_items.flatMap(({ bills: record }) =>
        record ? [{ invoice_id, owner, kind: 'draw', record, amount }] : [],
      )
    }),
  )
  await insert(
    connection,
    'invoice_payments',
    documents.flatMap(({ payments }) => payments),
  )
  // Receipts follow full payment: 459 has a part payment, stays `unpaid` and gets none. The
  // counter sales have no invoice and number themselves with R- in place of RCPT-, so the two
  // kinds can't clash. Their tax is worked out on the spot: 28 gives 1.40 and a total of 29.40.
  await insert(connection, 'sales_receipts', [
    ...sent.filter(({ row }) => row.status === 'paid').map(({ row }) => receiptOf(row)),
    ...counterSales,
  ])
  // An opened link is seen at 7:40 on the day after the issue and has 1 to 3 views: 412 % 3 is 1,
  // which makes two. UNOPENED holds its numbers as text because `no` comes out of the table as a
  // string; plain numbers would never match.
  await insert(
    connection,
    'document_shares',
    sent.map(({ no, days, row }) => ({
      ...shareOf('invoice', row),
      ...(!UNOPENED.includes(no) && { viewed_at: at(1 - days, 7, 40), view_count: 1 + (Number(no) % 3) }),
    })),
  )
}

/**
 * Turns a line of INVOICES into an invoice row and its payment rows. The payments are parsed
 * first, an open sum is filled in from the total, a running balance is kept, and amount_paid and
 * status follow from that. The table counts forward from the issue, whereas the dates in here are
 * offsets from today, negative for the past.
 */
function invoice({ no, days: age, customer: name, subject, lines, paid = '', job }: (typeof INVOICES)[number]) {
  const days = Number(age)
  const customer = customerNamed(name!)
  const terms = customer.payment_terms
  // Cuts four characters off the terms, so "Net 30" leaves 30, and counts from the issue: with
  // those terms an invoice of 118 days ago is due on day 30 - 118 = -88. The customer's terms have
  // to keep that shape, since other text would give NaN.
  const due = Number(terms.slice(4)) - days
  // Read once and used twice, for the totals and for line_items, so the two can't drift apart.
  const sold = linesOf(lines!)
  const totals = totalsOf(sold)
  const draft = paid === 'draft'
  const id = idOf(`invoice ${no}`)
  // A draw is an invoice for a job in PROJECTS. The exception is 456, which bills a change order
  // on such a job: fieldWork records it under that kind, and as a draw it would be recorded a
  // second time. The test goes by the beginning of the line's text, so that wording matters.
  const isDraw = PROJECTS.some(({ name }) => name === job) && !lines!.startsWith('Change order')
  // An open invoice or a draft comes to an empty string, which splits into one empty piece. The
  // filter drops it, as the pattern below would fail on it.
  const payments = (draft ? '' : paid)
    .split(', ')
    .filter(Boolean)
    .map((payment) => {
      // Reads "4 E-transfer 3000" as 4, E-transfer and 3000. The method takes as little as it can
      // while still reaching the end, so "24 Direct deposit" keeps both words and has no sum. Sums
      // must be whole numbers, because one with cents would end up as part of the method. Text
      // that doesn't begin with a number and a space makes match return null, and the
      // destructuring throws.
      const [, later, method, amount] = payment.match(/^(\d+) (.*?)(?: (\d+))?$/)!
      // Money that came 4 days after an issue 128 days ago belongs to day -124. `later` mustn't
      // exceed `days`, or the payment would lie in the future.
      const offset = Number(later) - days
      return {
        invoice_id: id,
        owner: firm,
        amount: Number(amount ?? 0),
        method,
        paid_on: day(offset),
        recorded_by: idOf('bookkeeper'),
        created_at: at(offset, 16, 5),
      }
    })
  // A payment without a sum counts as 0 at this point, so this adds up the stated sums alone: 3000
  // for 427.
  const received = payments.reduce((sum, { amount }) => sum + amount, 0)
  // An amount of 0 is the sign for "all that is left". The first such payment is taken, so an
  // invoice can have one; a second would stay at 0.
  const rest = payments.find(({ amount }) => amount === 0)
  // Changes the object inside `payments`, so the balances below already see the sum. If 427 came
  // to 5000, say, its second payment would become 2000.
  if (rest) rest.amount = cents(totals.amount - received)
  let left = totals.amount
  // Takes the payments as they are written, so they have to be listed by date for balance_after to
  // make sense. With a total of 5000, payments of 3000 and 2000 leave 2000 and then 0. The copies
  // made here are what gets inserted, while `payments` itself lacks the balance.
  const ledger = payments.map((payment) => {
    left = cents(left - payment.amount)
    return { ...payment, invoice_amount: totals.amount, balance_after: left }
  })
  // `received` was added up before the rest was filled in, so it can't be used once there is a
  // rest. Taking the total itself, and not a new sum, also makes the comparison for the status
  // exact.
  const amount_paid = rest ? totals.amount : received
  // The last payment listed gives the invoice its method and date. Without payments it is
  // undefined, and both columns are left out.
  const last = payments.at(-1)
  // A part payment leaves the status at `unpaid`. A reminder is dated 9:00 on the seventh day
  // after the due date, and the test for more than seven days keeps it in the past: due on day
  // -88, reminded on day -81. An invoice of today takes the current time, as 15:20 may still be
  // ahead. A missing job is undefined, so job_id keeps its default, and drafts get neither sent_at
  // nor share_token.
  const row = {
    id,
    owner: firm,
    number: numbered('INV', no!),
    customer_id: customer.id,
    customer_name: customer.name,
    customer_email: customer.email,
    customer_address: customer.address,
    customer_phone: customer.phone,
    subject,
    issued_on: day(-days),
    due_on: day(due),
    terms,
    job_id: job && jobNamed(job),
    line_items: invoiceLines(sold).map((line) => ({ ...line, ...(isDraw && { bills: jobNamed(job!) }) })),
    ...totals,
    amount_paid,
    payment_method: last?.method,
    paid_on: last?.paid_on,
    status: draft ? 'draft' : amount_paid >= totals.amount ? 'paid' : 'unpaid',
    customer_notes: 'Thanks for having us. Workmanship is covered for one year.',
    trade_key: 'plumbing',
    created_at: days === 0 ? new Date().toISOString() : at(-days, 15, 20),
    ...(!draft && { sent_at: at(-days, 15, 30), share_token: tokenOf(`invoice ${no}`) }),
    ...(due < -7 && amount_paid < totals.amount && { reminded_at: at(due + 7, 9) }),
  }
  // `no` and `days` go along for the share links, which need the plain number and the age, while
  // the row has them as a formatted number and a date. The payments are those with a balance.
  return { no: no!, days, row, payments: ledger }
}

/**
 * Expects a fully paid row, so the receipt covers the whole total even where the money came in two
 * payments, as for 427; date and method are then those of the last one. Its number is derived from
 * the invoice's, which gives an invoice one receipt number. The tax figures are taken over and not
 * worked out again, so receipt and invoice agree to the cent.
 */
function receiptOf(row: ReturnType<typeof invoice>['row']) {
  return {
    owner: firm,
    customer_name: row.customer_name,
    customer_id: row.customer_id,
    amount: row.amount,
    received_on: row.paid_on,
    method: row.payment_method,
    number: `RCPT-${row.number}`,
    note: `Auto-issued for paid invoice ${row.number}`,
    source_invoice_id: row.id,
    sub_total: row.sub_total,
    gst_pct: row.gst_pct,
    gst_amount: row.gst_amount,
    pst_pct: 0,
    tax_2_amount: 0,
  }
}

/** Small things sold at the door of the shop. */
const counterSales = [
  { customer_name: 'Walk-in', days: 12, method: 'Cash', note: 'Toilet flapper and supply line', sub_total: 28 },
  { customer_name: 'Lorne Baptiste', days: 5, method: 'Debit', note: 'Furnace filters, six', sub_total: 96 },
].map(({ days, sub_total, ...sale }, index) => ({
  ...sale,
  owner: firm,
  number: `R-${1041 + index}`,
  received_on: day(-days),
  sub_total,
  gst_pct: 5,
  gst_amount: cents(sub_total * 0.05),
  amount: cents(sub_total * 1.05),
  tax_mode: 'gst_only',
}))

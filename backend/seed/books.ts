/*
 * Fills the demo's books: expenses from a fixed table and from bills that repeat over seven
 * months, templates for recurring invoices, and finished reports. Days are kept as offsets from
 * today and turned into dates while the rows are built, so the picture holds on whatever day it is
 * loaded. Both kinds of expense start from `cost`, which adds the tax and the bookkeeper, and then
 * go to `insert` in one batch. Customers and people are reached by ids that `idOf` derives from
 * names, so a name has to be spelled here as it is where its record is made.
 */
import type { Connection } from '../database'
import { insert, table } from './insert'
import { jobNamed } from './jobs'
import { at, cents, day, dice, firm, firstOfMonth, idOf, nameOf, secondFirm } from './world'

/** Bills and receipts. `by` names the crew member who handed one in; "waiting" ones have not been approved. */
const EXPENSES = table(`
  days | vendor                      | category                 | amount  | job                        | by     | note
  1    | Chinook Pipe & Supply       | Materials & Parts        | 86.42   | Kensington Row townhouses  | crew   | waiting
  2    | Bow River Fuel              | Fuel / Mileage           | 94.1    |                            | crew   | waiting
  3    | Haysboro Hardware           | Tools & Small equipment  | 41.95   | Altadore infill            | lead   | waiting
  5    | Chinook Pipe & Supply       | Materials & Parts        | 1284.3  | Kensington Row townhouses  |        | Drain fittings, second floor
  7    | Northern Hydronics          | Materials & Parts        | 6120    | Brewery boiler room        |        | Second boiler, balance
  9    | Foothills Equipment Rental  | Equipment rental         | 735     | Bridgeland fourplex        |        | Slab saw, two days
  11   | City of Calgary             | Permits & Inspections    | 145     | Altadore infill            |        |
  12   | East Calgary Landfill       | Dump / Disposal fees     | 62.5    |                            | ravi   | Old tanks
  16   | Bowline Heating Wholesale   | Materials & Parts        | 2893.8  | Dental clinic fit-out      |        | Vacuum piping
  19   | Chinook Pipe & Supply       | Materials & Parts        | 3410.55 | Altadore infill            |        | Underground
  22   | Prairie Workwear            | Uniforms & PPE           | 388.5   |                            |        | Winter gloves and two jackets
  27   | Klassen Concrete Cutting    | Subcontractors           | 1890    | Bridgeland fourplex        |        |
  33   | Northern Hydronics          | Materials & Parts        | 5460    | Brewery boiler room        |        | First boiler
  41   | Chinook Pipe & Supply       | Materials & Parts        | 4218.9  | Kensington Row townhouses  |        | Rough-in, units 1 and 2
  48   | Bowline Heating Wholesale   | Materials & Parts        | 2604    |                            |        | Tanks for stock
  55   | Chinook Pipe & Supply       | Materials & Parts        | 2180.85 | Bowness repipe             |        | PEX and manifolds
  63   | Elbow Valley Tool Rental    | Equipment rental         | 420     | Riser replacement          |        | Press tool
  72   | Meadowlark Print            | Advertising & Marketing  | 514.5   |                            |        | Van lettering
  84   | Deerfoot Auto Service       | Vehicle                  | 1168.2  |                            |        | Brakes, van 2
  97   | Chinook Pipe & Supply       | Materials & Parts        | 3875.4  | Parish hall washrooms      |        |
  118  | Haysboro Hardware           | Tools & Small equipment  | 286.4   |                            |        | Inspection camera battery
`)

/** What comes every month: on which day, and what it costs. */
const MONTHLY = table(`
  vendor                   | category            | date | amount
  Manchester Road Holdings | Office              | 1    | 2782.5
  Foothills Mutual         | Insurance           | 5    | 964
  Prairie Mobile           | Office              | 12   | 341.25
  Bow River Fuel           | Fuel / Mileage      | 20   | 1240
`)

/**
 * Each list is built completely before its insert, on the connection of the caller; nothing here
 * catches an error, so a failed insert stops the rest.
 */
export async function books(connection: Connection): Promise<void> {
  // The seven fuel bills draw one roll each, in the order of the months. A further draw in between
  // would change the amounts that come after it.
  const roll = dice(11)
  // Month 0 is the current one, so four bills over seven months make 28 rows. The date is put
  // together as text: the first eight characters of the month's first day, YYYY-MM-, and the day
  // padded to two digits, 5 becoming 05. The comparison with today further down goes by text and
  // would fail without the padding.
  const monthly = [-6, -5, -4, -3, -2, -1, 0].flatMap((month) =>
    MONTHLY.map(({ vendor, category, date, amount }) => {
      // With a roll from 0 up to 1, fuel swings between 85 and 115 percent of its listed amount:
      // 1240 becomes 1054 at a roll of 0 and stays 1240 at 0.5. The factor is applied before
      // `cost`, so the tax fits the amount that was changed.
      const fuel = category!.startsWith('Fuel')
      return {
        ...cost(cents(Number(amount) * (fuel ? 0.85 + roll() * 0.3 : 1)), category!),
        vendor,
        spent_on: `${firstOfMonth(month).slice(0, 8)}${date!.padStart(2, '0')}`,
      }
    }),
  )
  // Month 0 also yields bills dated later than today, and the filter drops them. It runs after the
  // rows are built, so the number of rolls does not depend on the day of the month.
  await insert(connection, 'expenses', [...EXPENSES.map(expense), ...monthly.filter((one) => one.spent_on <= day(0))])
  // The last template is switched off by the `active` that follows the spread; placed before it,
  // the value would be overwritten with true.
  await insert(connection, 'recurring_invoices', [
    template("Riverbend Seniors' Lodge", 'Boiler watch, monthly', 320, 'monthly', 9),
    template('Glenmore Court Condominium', 'Mechanical room inspection', 485, 'quarterly', 34),
    { ...template('Macleod Trail Plaza', 'Grease trap check', 140, 'monthly', 18), active: false },
  ])
  await insert(connection, 'reports', [
    report(firm, 'Profit and loss', -1),
    report(firm, 'Profit and loss', -2),
    report(firm, 'GST return, working papers', -3),
    report(secondFirm, 'Profit and loss', -1),
  ])
}

/** An amount paid, with the tax that lies inside it; insurance bears none. */
const cost = (amount: number, category: string) => ({
  client_id: firm,
  category,
  amount,
  tax_amount: category === 'Insurance' || category.startsWith('Permits') ? 0 : cents(amount - amount / 1.05),
  created_by: idOf('bookkeeper'),
})

/**
 * What follows `cost` overrides it: its `created_by` is the bookkeeper and gives way to whoever
 * handed the bill in. That fallback works on a missing `by`, not on empty text, since `??` lets
 * empty text through. An amount of 735 carries 35 of tax, being 700 plus 5 percent. The id is made
 * of vendor and days, so one vendor can't have two rows on the same day.
 */
function expense({ days, vendor, category, amount, job, by, note }: (typeof EXPENSES)[number]) {
  // The word in the note column is a switch here: it is replaced by a sentence naming the
  // submitter, and the row stays unapproved. Such a row needs a value in `by`. A row with `by` and
  // some other note, like the one 12 days back, is approved.
  const waiting = note === 'waiting'
  const offset = -Number(days)
  return {
    ...cost(Number(amount), category!),
    id: idOf(`expense ${vendor} ${days}`),
    vendor,
    spent_on: day(offset),
    job_id: job && jobNamed(job),
    note: waiting ? `Submitted from the field by ${nameOf(by!)}` : note,
    approved: !waiting,
    created_by: idOf(by ?? 'bookkeeper'),
    paid_by: by ? idOf(by) : null,
    created_at: at(offset, 17, 30),
    ...(vendor === 'Klassen Concrete Cutting' && {
      billable: true,
      customer_name: 'Two Rivers Developments',
      customer_id: idOf('customer Two Rivers Developments'),
    }),
  }
}

/**
 * The id hangs on the subject alone, so two templates need different subjects. The single line
 * item repeats the amount as its rate at quantity 1; both have to change together.
 */
const template = (customer_name: string, subject: string, amount: number, frequency: string, days: number) => ({
  id: idOf(`template ${subject}`),
  owner: firm,
  customer_name,
  customer_id: idOf(`customer ${customer_name}`),
  category: 'trade',
  subject,
  amount,
  gst_pct: 5,
  pst_pct: 0,
  frequency,
  next_run: day(days),
  last_created: day(days - 30),
  active: true,
  line_items: [{ desc: subject, qty: 1, rate: amount, gst: true, pst: false, amount }],
})

/**
 * A report covers one month and is dated the first of the next: -1 gives last month as YYYY-MM,
 * created on the first of this month. Owner, title and month all go into the file name, which
 * keeps apart two firms' reports with the same title and month.
 */
const report = (owner: string, title: string, month: number) => ({
  owner,
  title,
  period: firstOfMonth(month).slice(0, 7),
  file_url: `https://files.example.com/reports/${idOf(`${owner} ${title} ${month}`).slice(0, 8)}.pdf`,
  created_at: firstOfMonth(month + 1),
})

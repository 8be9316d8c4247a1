/*
 * Builds the demo's estimates from a text table, together with what follows from them: share
 * links, the billing records of converted estimates, and work orders for extra work. Each table
 * row goes through estimate(), which prices its options with the helpers from the documents
 * module. billedOn() runs the same function again to find the sums of the chosen option, so both
 * results must agree on id and amounts. The work orders are built when the module loads, and
 * estimates() writes everything in one sequence.
 */
import type { Connection } from '../database'
import { customerNamed } from './customers'
import { linesOf, shareOf, totalsOf } from './documents'
import { insert, table } from './insert'
import { jobNamed } from './jobs'
import { numbered, tokenOf } from './settings'
import { ago, at, day, firm, idOf } from './world'

/** `days` counts since the issue, `valid` from it. Several options are kept apart by slashes; `chosen` counts from 0. */
const ESTIMATES = table(`
  no  | days | valid | customer                      | subject                       | status   | chosen | invoice | options
  189 | 131  | 30    | Peter Van Dyk                 | Tankless water heater         | invoiced | 1      | 427     | Tank: WH50; HR×3; HAUL; PRM / Tankless: TNK; GAS×22; HR×8; PRM; HAUL
  190 | 122  | 30    | Colin Abernethy               | Bathroom faucets              | invoiced | 0      | 434     | Quote: BF×3; HR×2.5
  191 | 110  | 30    | Gail Rasmussen                | New boiler                    | declined |        |         | Quote: BLR; PUMP; HR×14; PRM; HAUL
  192 | 92   | 30    | Macleod Trail Plaza           | Hot water for the salon       | invoiced | 0      | 437     | Quote: WH50×2; HR×6; HAUL×2; PRM
  193 | 80   | 30    | Northhill Residential         | Repipe of the east riser      | sent     |        |         | Copper: CU×240; HR×46; PRM / PEX: PEX×260; HR×30; PRM
  194 | 71   | 30    | Amrit Dhaliwal                | Basement bathroom             | declined |        |         | Quote: PEX×90; TOI; BF; SHV; HR×22; PRM
  195 | 64   | 45    | Teresa Quan                   | Humidifier                    | invoiced | 0      | 441     | Quote: HUM; HR×2
  196 | 45   | 30    | Sunalta Housing Co-op         | Second boiler                 | sent     |        |         | Quote: BLR; PUMP×2; HR×20; PRM
  197 | 24   | 30    | Warren Littlechild            | Furnace replacement           | invoiced | 0      | 458     | Quote: FUR; STAT; HR×7; HAUL; PRM
  198 | 20   | 30    | Heather Strand                | Backwater valve               | accepted | 0      |         | Quote: BWV; HR×4; PRM
  199 | 18   | 30    | Linh Dao                      | Water heater                  | accepted | 1      |         | Same again: WH50; HR×3; HAUL; PRM / Tankless: TNK; HR×6; HAUL; PRM
  200 | 15   | 30    | Larkspur Infill Builders      | Infill on 19 Street           | sent     |        |         | Quote: PEX×620; TOI×4; BF×5; SHV×3; KF; HR×96; APP×80; PRM×2
  201 | 12   | 30    | Riverbend Seniors' Lodge      | Mixing valves, twelve suites  | accepted | 0      |         | Quote: SHV×12; HR×30
  202 | 9    | 30    | Celeste Moreau                | Gas line for a cooktop        | accepted | 0      |         | Quote: GAS×24; HR×1.5; PRM; FIT
  203 | 8    | 21    | Owen Tallow                   | Hot water tank                | viewed   |        |         | Good: WH40; HR×3; HAUL; PRM / Better: WH50; HR×3; HAUL; PRM / Best: TNK; GAS×16; HR×8; HAUL; PRM
  204 | 6    | 30    | Beltline Lofts Condo Corp     | Annual backflow testing       | sent     |        |         | Quote: BFT×11
  205 | 4    | 30    | Simone Okoro                  | Bathroom renovation           | sent     |        |         | Fixtures only: TOI; BF; SHV; HR×9 / With new piping: TOI; BF; SHV; PEX×85; HR×19; PRM
  206 | 2    | 30    | Wild Rose Laundromat          | Drain maintenance, yearly     | sent     |        |         | Twice a year: JET×2 / Every quarter: JET×4
  207 | 1    | 30    | Kay Thorburn                  | Gas outlet for the barbecue   | draft    |        |         | Quote: BBQ; GAS×12; HR×2.5; TRIP; PRM
  208 | 0    | 30    | Copperfield Renovations       | Kitchen island                | draft    |        |         | Quote: KF; DISP; PEX×40; HR×7
`)

/**
 * Needs customers, jobs and invoices to be planted before, because the rows carry their ids.
 */
export async function estimates(connection: Connection): Promise<void> {
  const rows = ESTIMATES.map(estimate)
  await insert(connection, 'estimates', rows)
  // Drafts have no sent_at and so get no link. Any status beyond "sent" implies that the customer
  // opened it, and the view is set to yesterday at 20:15. Such an estimate must therefore be at
  // least a day old, or it would be viewed before it was sent at 16:50.
  await insert(
    connection,
    'document_shares',
    rows
      .filter(({ sent_at }) => sent_at)
      .map((row) => ({
        ...shareOf('estimate', row),
        ...(row.status !== 'sent' && { viewed_at: at(-1, 20, 15), view_count: 2 }),
      })),
  )
  // billedOn() answers with a list, empty for estimates without an invoice, and flatMap drops
  // those.
  await insert(connection, 'billed_items', ESTIMATES.flatMap(billedOn))
  await insert(connection, 'work_orders', workOrders)
  // Finds the order by its title, so the text must stay the same as in the list below; with no
  // match, taking the first result apart would throw.
  const [{ id: record, line_items }] = workOrders.filter(({ title }) => title === 'Cap the old gas line')
  const line = line_items[0]!
  // Bills only the first line of that order: 2 hours at 138 make 276. The rate must be set on this
  // line, since work() stores null where none is given.
  const billed = { invoice_id: idOf('invoice 456'), owner: firm, record, line: line.id, amount: line.qty * line.rate! }
  await insert(connection, 'billed_items', [{ kind: 'order_line', ...billed }])
}

/** What an estimate was converted to. */
function billedOn(cells: Cells) {
  if (!cells.invoice) return []
  const { id, options, chosen_option } = estimate(cells)
  // The cell is text and counts from 0, so estimate 189 with "1" takes the second option,
  // Tankless. A row with an invoice needs a chosen option that exists, or this throws. `amount` on
  // the new record is the sum before tax, while `ahead` is the total including it.
  const { sub_total, gst_amount, amount } = options[Number(chosen_option)]!
  return [
    {
      invoice_id: idOf(`invoice ${cells.invoice}`),
      owner: firm,
      kind: 'estimate',
      record: id,
      estimate: id,
      amount: sub_total,
      gst: gst_amount,
      ahead: amount,
    },
  ]
}

/**
 * Turns one row of text cells into a full estimate. The result depends on the row, its customer
 * and the dates, which is why billedOn() can call it a second time.
 */
function estimate({ no, days: age, valid, customer: name, subject, status, chosen, options }: Cells) {
  const days = Number(age)
  const customer = customerNamed(name!)
  // Splits from the outside in: " / " between options, ": " after the label, then linesOf() takes
  // the "; " between goods. "Quote: BF×3; HR×2.5" becomes the label Quote with two lines of
  // quantities 3 and 2.5. A label or line text must not contain these separators itself.
  const offers = options!.split(' / ').map((option) => {
    const [label, lines] = option.split(': ')
    const sold = linesOf(lines!)
    return {
      label,
      line_items: sold.map((line) => ({
        item: line.name,
        desc: line.detail || line.name,
        qty: line.qty,
        rate: line.rate,
        gst: line.gst,
        pst: false,
        amount: line.qty * line.rate,
      })),
      ...totalsOf(sold),
    }
  })
  // The lines and sums of the first option also become those of the estimate itself, even where
  // another was chosen, as in 189. Whoever needs the accepted sums has to go through `options`, as
  // billedOn() does.
  const { label, ...first } = offers[0]!
  // An invoiced estimate was accepted before, so it carries a response too; "viewed" and "sent" do
  // not.
  const answered = ['accepted', 'declined', 'invoiced'].includes(status!)
  // Validity counts from the issue: 203 with 21 days, issued 8 days ago, ends 13 days from now,
  // and 195 with 45 - 64 ended 19 days ago. An estimate of today takes ago(1) as its creation
  // time, because 16:40 may still lie ahead. Only drafts may have 0 days, since the sending time
  // has no such exception. For a business the answer bears the name of its contact, not of the
  // firm.
  return {
    id: idOf(`estimate ${no}`),
    owner: firm,
    number: numbered('EST', no!),
    customer_id: customer.id,
    customer_name: customer.name,
    customer_email: customer.email,
    issued_on: day(-days),
    valid_until: day(Number(valid) - days),
    subject,
    customer_notes: 'Call Priya with any question, (403) 555-0100.',
    terms_conditions: 'Prices hold until the date above. Work beyond this scope is agreed in writing first.',
    options: offers,
    ...first,
    status,
    chosen_option: chosen,
    trade_key: 'plumbing',
    created_at: days === 0 ? ago(1) : at(-days, 16, 40),
    ...(status !== 'draft' && { share_token: tokenOf(`estimate ${no}`), sent_at: at(-days, 16, 50) }),
    ...(answered && {
      response: status === 'declined' ? status : 'accepted',
      response_name: `${customer.first_name} ${customer.last_name}`,
    }),
  }
}
/**
 * The cells are still text and may be blank, hence the conversions and exclamation marks above.
 */
type Cells = (typeof ESTIMATES)[number]

/**
 * Makes one line of a work order. Hours count as labour and other units as material, so 18 ft of
 * insulation is material. Without a rate it stores null, meaning not priced yet, while a rate of 0
 * would be kept. The id comes from the description, so two lines with the same words would share
 * one; orders made from an estimate replace these ids by numbered ones. It has to stand above the
 * list, which calls it as the module loads.
 */
const work = (description: string, qty: number, unit: string, rate?: number) => ({
  id: `li_${idOf(description).slice(0, 7)}`,
  description,
  qty,
  unit,
  kind: unit === 'hr' ? 'labor' : 'material',
  rate: rate ?? null,
})

/** Work that crews did beyond the plan: some of it waits for the office to price it. */
const workOrders = [
  {
    title: 'Frozen line by the loading door',
    job: 'Brewery boiler room',
    customer_name: 'Ninth Avenue Brewing',
    by: 'lena',
    days: 1,
    line_items: [work('Thaw and insulate the cold line', 2.5, 'hr'), work('Pipe insulation 3/4 in', 18, 'ft')],
    note: 'Caleb asked for it while we were there.',
    client_name: 'Caleb Stone',
  },
  {
    title: 'Temporary water for the masons',
    job: 'Kensington Row townhouses',
    customer_name: 'Stonegate Custom Homes',
    by: 'crew',
    days: 4,
    line_items: [work('Run a temporary line with a hose bib', 1.5, 'hr'), work('Hose bib', 1, 'ea')],
    client_name: 'Matt Kessler',
  },
  {
    title: 'Cap the old gas line',
    job: 'Dental clinic fit-out',
    customer_name: 'Marda Loop Dental',
    by: 'ravi',
    days: 29,
    decided_by_name: 'Priya Nair',
    decided_at: at(-25, 10, 30),
    line_items: [work('Cap and test the old gas line', 2, 'hr', 138), work('Fittings', 1, 'ea', 48)],
  },
  {
    title: 'Mixing valves',
    job: undefined,
    customer_name: "Riverbend Seniors' Lodge",
    by: 'office',
    days: 8,
    line_items: [work('Shower valve, pressure-balanced', 12, 'ea', 365), work('Labour, journeyman', 30, 'hr', 138)],
    source_estimate_id: idOf('estimate 201'),
  },
].map(({ job, by, days, line_items, ...order }) => ({
  ...order,
  id: idOf(`work order ${order.title}`),
  // One that was made from an estimate is numbered like that.
  line_items: order.source_estimate_id
    ? line_items.map((line, at) => ({ ...line, id: `li_${idOf(`work order ${order.title}`).slice(0, 8)}${at + 1}` }))
    : line_items,
  employer: firm,
  job_id: job && jobNamed(job),
  created_by: idOf(by),
  created_at: at(-days, 15, 45),
  completed_at: at(-days, 15, 30),
  ...(order.client_name && { client_signed_at: at(-days, 15, 40) }),
}))

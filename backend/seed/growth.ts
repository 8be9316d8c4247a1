/*
 * Gives the platform other contractors with a past: profiles, subscription events, referral
 * entries in the ledger, jobs, shifts, invoices and payments. CONTRACTORS drives it, and a month
 * counts as 30 days back from today. Profiles go in first, referral entries are made from rows
 * that client_referrals must already hold, and jobsOf then works out the jobs, which are split
 * into one list per table. Ids are made from the contractor's key, so the functions can name each
 * other's records without passing them along.
 */
import type { Connection } from '../database'
import { invoiceLines, linesOf, totalsOf } from './documents'
import { insert, table } from './insert'
import { numbered } from './settings'
import { at, day, dice, idOf } from './world'

/**
 * A year of other contractors. They began `since` months ago, do `pace` jobs in one, and some have `left` again. Those without an
 * owner here are among the ones that partners brought.
 */
const CONTRACTORS = table(`
  key        | business               | owner        | since | left | pace | worker          | price | work
  gutters    | Eaves & Co. Gutters    | Stan Wiebe   | 11    |      | 3    | Colin Rusk      | 340   | Gutters cleaned; Downspout replaced; Eavestrough on a garage
  decks      | Cedar & Stone Decks    | Wes Arsenault | 9    |      | 2    | Ollie Penner    | 2400  | Deck boards replaced; Stairs and railing
  windows    | Clearview Window Works | Nils Aaberg  | 6     | 4    | 2    | Jonah Frey      | 1850  | Two windows replaced; Patio door
  flooring   | Level Best Flooring    | Deepa Iyer   | 5     |      | 3    | Arun Iyer       | 2100  | Vinyl plank, main floor; Stairs carpeted
  drywall    | Tessier Drywall        | Luc Tessier  | 0     |      |      |                 |       |
  masonry    |                        |              | 11    |      | 1    | Abel Stern      | 3900  | Chimney repointed; Garden wall
  glass      |                        |              | 11    |      | 2    | Nico Ruiz       | 620   | Shower glass; Window pane replaced
  fences     |                        |              | 10    |      | 1    | Kurt Doyle      | 2800  | Cedar fence; Gate rehung
  painters   |                        |              | 9     |      | 2    | Tavi Moss       | 1150  | Two bedrooms painted; Fence stained
  irrigation |                        |              | 8     | 3    | 3    | Lars Aune       | 280   | Sprinklers opened; Valve box replaced
  electric   |                        |              | 7     |      | 5    | Marco Teles     | 980   | Panel upgrade; Pot lights in a kitchen; Charger in a garage
  boards     |                        |              | 6     |      | 2    | Jan Zielinski   | 1700  | Basement boarded; Ceiling repaired
  paving     |                        |              | 5     |      | 1    | Cole Whitehead  | 6400  | Driveway paved
  security   |                        |              | 5     | 1    | 2    | Ines Torrance   | 890   | Site watched for a week; Gate guarded
  cleaning   |                        |              | 4     |      | 6    | Lita Ramos      | 260   | Move-out cleaning; Office cleaned; Deep cleaning
  eaves      |                        |              | 4     |      | 2    | Troy Mabey      | 410   | Downspout replaced; Soffit repaired
  homecare   |                        |              | 3     |      | 4    | Joan Abernethy  | 190   | Morning visits, one week; Respite weekend
  ducts      |                        |              | 3     |      | 2    | Sal Mackie      | 1300  | Range hood vented; Ductwork for an addition
  framing    |                        |              | 3     |      | 2    | Dale Unger      | 5200  | Garage framed; Basement walls
  roofing    |                        |              | 2     |      | 2    | Pete Kowalski   | 3300  | Shingles after the hail; Flashing repaired
  panes      |                        |              | 2     |      | 3    | Omar Pillai     | 220   | Windows washed; Storefront washed
  trees      |                        |              | 1     |      | 2    | Beth Nakamura   | 740   | Poplar taken down; Stump ground
`)

/**
 * Picked by floor(roll × length), so `roll` has to stay below 1. A longer list changes the names
 * but not the number of draws, so prices and payments aren't shifted by it.
 */
const CUSTOMERS = ['Iris Novak', 'Paul Desrosiers', 'Hillcrest Property Group', 'Mei Tanaka', 'Oak & Ash Builders']

export async function growth(connection: Connection): Promise<void> {
  // Owners go in before workers, because a worker's `employer` is the owner's id. For the rows
  // without an owner that profile has to exist already.
  await insert(connection, 'private.profiles', CONTRACTORS.filter(({ owner }) => owner).map(owner))
  await insert(connection, 'private.profiles', CONTRACTORS.filter(({ worker }) => worker).map(worker))
  // The test for `pace` leaves out the contractor who began 0 months ago: he has no months, and
  // `subscription` relies on months[0] being there.
  await insert(
    connection,
    'subscription_events',
    CONTRACTORS.filter(({ owner, pace }) => owner && pace).flatMap(subscription),
  )
  // The referred client's id is passed as the entry's own id too, which is how the next statement
  // finds the entries and dates them back to their referral. It has to run second for that reason;
  // with no rows in client_referrals, both do nothing.
  await connection.query(TOLD)
  await connection.query(
    'update acquisition_ledger l set attributed_at = r.created_at from client_referrals r where l.id = r.referred_client_id',
  )
  // All contractors draw from this one `roll` in table order, four draws a job. A contractor added
  // in the middle therefore shifts the numbers for those after him.
  const roll = dice(11)
  const done = CONTRACTORS.flatMap((contractor) => jobsOf(contractor, roll))
  // The order follows the references: shifts and invoices carry a job_id, and payments an
  // invoice_id. `as const` keeps each pair a tuple, so that `name` is typed as a string and `rows`
  // as a list.
  for (const [name, rows] of [
    ['jobs', done.map(({ job }) => job)],
    ['time_entries', done.map(({ shift }) => shift)],
    ['invoices', done.map(({ invoice }) => invoice)],
    ['invoice_payments', done.flatMap(({ payments }) => payments)],
  ] as const) {
    await insert(connection, name, rows)
  }
}

/**
 * The profile is a day older than the first subscription event: `since` 11 gives day -331, and the
 * subscription starts on day -330. For the mail domain the business name loses all but letters,
 * digits and underscores, so "Eaves & Co. Gutters" becomes eavescogutters.
 */
const owner = ({ key, business, owner: full_name, since }: (typeof CONTRACTORS)[number]) => ({
  id: idOf(key!),
  role: 'client',
  full_name,
  business,
  email: `${key}@${business!.toLowerCase().replace(/\W/g, '')}.example`,
  review_status: 'approved',
  created_at: at(-1 - 30 * Number(since), 10),
})

/**
 * jobsOf builds the same `key worker` text for a job's lead and for the shift, so both change
 * together or not at all.
 */
const worker = ({ key, worker: full_name }: (typeof CONTRACTORS)[number]) => ({
  id: idOf(`${key} worker`),
  role: 'worker',
  employer: idOf(key!),
  managed: true,
  full_name,
})

/** What they pay the platform, month by month. */
function subscription({ key, since, left = '0' }: (typeof CONTRACTORS)[number]) {
  // First days of the paid months, oldest first. `since` 6 and `left` 4 give two months, on days
  // -180 and -150; the second is paid until day -120, which is where the `ended` event falls. For
  // a contractor who stayed, the last month runs until today. `since` has to exceed `left`, or the
  // list is empty.
  const months = Array.from({ length: Number(since) - Number(left) }, (_, index) => 30 * (index - Number(since)))
  const shared = { subscription: `sub_${key}`, client_id: idOf(key!), plan: 'Pro', settled: true }
  return [
    { ...shared, kind: 'started', id: `sub_${key}`, at: at(months[0]!, 11), until: at(months[0]!, 11) },
    ...months.map((begun) => ({
      ...shared,
      kind: 'paid',
      id: `in_${key}_${begun}`,
      amount: 79,
      at: at(begun, 11),
      until: at(begun + 30, 11),
    })),
    ...(left === '0' ? [] : [{ ...shared, kind: 'ended', id: `sub_${key}`, at: at(-30 * Number(left), 11) }]),
  ]
}

/** Who told another business stands in the ledger of all channels, as partners do. */
const TOLD = `select wf.note_acquisition('client_referral', referred_client_id, referred_client_id, referrer => referrer_client_id, code => code)
  from client_referrals`

/** One after the other, up to a few days ago. Every sixth customer hasn't paid, and now and then nobody clocked in. */
function jobsOf({ key, since, left = '0', pace, price, work }: (typeof CONTRACTORS)[number], roll: () => number) {
  if (!pace) return []
  const gap = 30 / Number(pace)
  // Counts the jobs that fit into the contractor's time, less 25 days. `since` 11 at 3 jobs a
  // month means a gap of 10 days and floor(305 / 10) = 30 jobs; `since` 1 at 2 a month gives
  // floor(5 / 15) = 0, so that contractor has none yet.
  const count = Math.floor((30 * (Number(since) - Number(left)) - 25) / gap)
  return Array.from({ length: count }, (_, index) => {
    // Counts back from the end, so the last job begins four days before today, or before the day
    // of leaving. With 30 jobs and a gap of 10 the first is on day -294 and the last on day -4.
    // Rounding matters where the gap isn't whole, as with 7.5 days at 4 jobs a month.
    const begun = Math.round(-4 - 30 * Number(left) - gap * (count - 1 - index))
    const employer = idOf(key!)
    const names = work!.split('; ')
    const job_id = idOf(`${key} job ${index}`)
    const customer_name = CUSTOMERS[Math.floor(roll() * CUSTOMERS.length)]
    // Adds 0 to 190 in steps of 10, so a price of 340 ends up between 340 and 530.
    const lines = linesOf(`${names[index % names.length]}=${Number(price) + 10 * Math.floor(roll() * 20)}`)
    const { amount } = totalsOf(lines)
    // Lies 3 to 27 days after the start, which is 1 to 25 days after the issue on `begun + 2`.
    const paid = begun + 3 + Math.floor(roll() * 25)
    // `roll()` has to stand before the date test: behind it, `&&` would skip the draw for late
    // payments and shift the numbers that follow. `paid < 0` keeps payments out of today and the
    // future, so a job begun on day -4 is paid just when the delay drawn above is 0.
    const isPaid = roll() > 0.17 && paid < 0
    const payment = { amount, paid_on: day(paid), method: 'E-transfer' }
    // The payment refers to the invoice by this id. On every seventh job, index 6, 13 and so on,
    // the shift below exists but has no job_id, so its hours belong to no job.
    const id = idOf(`${key} invoice ${index}`)
    return {
      job: {
        id: job_id,
        employer,
        name: names[index % names.length],
        customer_name,
        lead_worker: idOf(`${key} worker`),
        scheduled_date: day(begun + 1),
        work_done_at: at(begun + 1, 15, 40),
        created_at: at(begun, 9),
      },
      shift: {
        employer,
        worker: idOf(`${key} worker`),
        job_id: index % 7 === 6 ? undefined : job_id,
        clock_in: at(begun + 1, 8),
        clock_out: at(begun + 1, 15, 45),
        approved: true,
      },
      invoice: {
        id,
        owner: employer,
        number: numbered('INV', index + 1),
        customer_name,
        subject: names[index % names.length],
        job_id,
        issued_on: day(begun + 2),
        due_on: day(begun + 17),
        line_items: invoiceLines(lines),
        ...totalsOf(lines),
        status: isPaid ? 'paid' : 'unpaid',
        sent_at: at(begun + 2, 16),
        created_at: at(begun + 2, 15, 50),
        ...(isPaid && { amount_paid: amount, paid_on: payment.paid_on, payment_method: payment.method }),
      },
      payments: isPaid
        ? [
            {
              ...payment,
              invoice_id: id,
              owner: employer,
              invoice_amount: amount,
              balance_after: 0,
              created_at: at(paid, 17),
            },
          ]
        : [],
    }
  })
}

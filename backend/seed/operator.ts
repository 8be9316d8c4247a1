/*
 * Fills the platform operator's side of the demo database: its own settings, an audit trail,
 * recent activity, reviews, sales targets and page views. Text tables near the top and bottom are
 * parsed and reshaped once, when the module loads, and `operator` then writes them through the one
 * connection it is given. People and records appear as short text keys that `idOf` turns into ids,
 * so a key here has to be spelled as it is wherever the same record is seeded. Dates count back
 * from today.
 */
import type { Connection } from '../database'
import { insert, table } from './insert'
import { ago, at, type Demo, day, dice, firm, idOf, logins, secondFirm } from './world'

/**
 * `by` holds a key of `logins`, `record` is the exact text handed to `idOf`, and `days` is how
 * long ago the action happened. Rows of the same day must stand in the order in which they
 * happened, since their position sets the minute.
 */
const TRAIL = table(`
  by         | action          | type     | record                    | label                                    | days
  office     | created         | invoice  | invoice 468               | INV-000468                               | 4
  office     | sent            | invoice  | invoice 468               | INV-000468 to Dana Whitford              | 4
  office     | created         | invoice  | invoice 437               | INV-000437                               | 82
  office     | sent            | invoice  | invoice 437               | INV-000437 to Macleod Trail Plaza        | 82
  bookkeeper | payment_edited  | invoice  | invoice 437               | Payment on INV-000437 set to $2,500.00   | 46
  owner      | printed         | invoice  | invoice 437               | INV-000437                               | 20
  bookkeeper | created         | invoice  | invoice 459               | INV-000459                               | 19
  owner      | created         | estimate | estimate 203              | EST-000203                               | 8
  office     | sent            | estimate | estimate 203              | EST-000203 to Owen Tallow                | 8
  office     | created         | customer | customer Dana Whitford    | Dana Whitford                            | 410
  office     | updated         | customer | customer Dana Whitford    | Agreed to text messages                  | 32
  owner      | created         | project  | job Kensington Row townhouses | Kensington Row townhouses            | 86
  owner      | updated         | project  | job Kensington Row townhouses | Crew lead set to Joe Cardinal        | 85
  office     | updated         | project  | job Kensington Row townhouses | Progress 55 %                        | 2
`)

const ACTIVITY = table(`
  by         | module       | hours | description
  office     | invoices     | 20    | Invoice INV-000470 added
  bookkeeper | expenses     | 27    | Expense Chinook Pipe & Supply added
  lead       | time_entries | 31    | Shift Rough-In changed
  office     | customers    | 52    | Customer Heather Strand changed
  owner      | jobs         | 190   | Job Bridgeland fourplex added
`)

export async function operator(connection: Connection): Promise<void> {
  // The settings row may be there already, so this insert turns into an update when the id is
  // taken. The update list is built from the keys of `PLATFORM`, giving parts such as `tagline =
  // excluded.tagline`, so a new setting needs adding in one place only.
  await insert(
    connection,
    'app_settings',
    [PLATFORM],
    `on conflict (id) do update set ${Object.keys(PLATFORM)
      .map((name) => `${name} = excluded.${name}`)
      .join(', ')}`,
  )
  // The row index is added to the minute so that actions of one day keep their order: invoice 468
  // is created at 15:20 and sent at 15:21, four days back. `type` fills both `module` and
  // `target_type`.
  await insert(
    connection,
    'admin_audit',
    TRAIL.map(({ by, action, type, record, label, days }, index) => ({
      actor: idOf(by!),
      ...actor(by!),
      action,
      module: type,
      target_type: type,
      target_id: idOf(record!),
      target_label: label,
      owner: firm,
      created_at: at(-Number(days), 15, 20 + index),
    })),
  )
  await insert(
    connection,
    'tenant_activity_log',
    ACTIVITY.map(({ by, module, hours, description }) => ({
      tenant_id: firm,
      ...actor(by!),
      module,
      description,
      created_at: ago(Number(hours)),
    })),
  )
  await insert(connection, 'reviews', REVIEWS)
  await insert(connection, 'cohort_targets', COHORT)
  // Both businesses of the demo owner are listed, so the second one needs its own row here.
  await insert(
    connection,
    'growth_excluded_tenants',
    [firm, secondFirm].map((client_id) => ({ client_id, reason: 'demonstration business' })),
  )
  await insert(connection, 'global_skus', [
    { barcode: '775599000112', name: 'Dielectric union, 3/4 in', category: 'Fittings' },
    { barcode: '775599000129', name: 'Vacuum breaker, 1/2 in', category: 'Valves' },
  ])
  await insert(connection, 'webhook_events', [
    { source: 'cards', type: 'payment.succeeded', status: 'received', detail: 'INV-000465', created_at: at(-6, 14) },
    { source: 'mail', type: 'bounce', status: 'error', detail: 'Unknown mailbox', created_at: at(-3, 8) },
  ])
  // Each row draws twice from the same `roll`, first for the page and then for the day, so another
  // draw in between shifts all that follow. Sixty views are shared by 19 visitors, three or four
  // each. A roll of 0.5 gives the day 14 days ago. The same visitor can land on the same page and
  // day twice, which is why conflicts are skipped rather than raised.
  const roll = dice(5)
  await insert(
    connection,
    'page_views',
    Array.from({ length: 60 }, (_, index) => ({
      page: roll() < 0.6 ? 'marketplace-jobs' : 'marketplace-home',
      visitor: idOf(`visitor ${index % 19}`),
      day: day(-Math.floor(roll() * 28)),
    })),
    'on conflict do nothing',
  )
}

/**
 * Gives the name and role columns that the audit and activity rows both spread in. The cast hides
 * typing errors from the compiler: a `by` that isn't a key of `logins` throws here when it is
 * destructured.
 */
function actor(by: string) {
  const { full_name, role } = logins[by as Demo]
  return { actor_name: full_name, actor_role: role }
}

const PLATFORM = {
  id: 1,
  business_name: 'Wrenfold',
  tagline: 'The day’s work, from the first call to the last payment',
  primary_color: '#2a9d8f',
  sms_enabled: true,
  default_geofence_radius_meters: 500,
  budget_alert_threshold_percentage: 80,
  country: 'Canada',
  currency: 'CAD',
  contact_email: 'hello@wrenfold.example',
}

/**
 * Only approved reviews get `reviewed_at` and `reviewed_by`; for a pending one the spread of
 * `false` adds no keys. Approval falls on the morning after the review: one from 20 days ago is
 * created at 19:00 that day and approved at 9:00, 19 days ago.
 */
const REVIEWS = table(`
  name          | company                 | trade      | city       | rating | status   | days | quote
  Ana Ferreira  | Chinook Spark Electric  | Electrical | Calgary    | 5      | approved | 51   | My crew clocks in without being asked. That alone pays for it.
  Joy Bautista  | Prairie Sky Cleaning    | Cleaning   | Lethbridge | 5      | approved | 33   | The visits bill themselves and I have my Sundays back.
  Karl Brandvold | Foothills Framing      | Framing    | Cochrane   | 4      | approved | 20   | Change orders get signed before we lift a hammer now.
  Trent Oakley  | Ridgeline Roofing       | Roofing    | Airdrie    | 5      | pending  | 1    | Up and running in one evening.
`).map(({ days, ...review }) => ({
  ...review,
  featured: review.name === 'Ana Ferreira',
  created_at: at(-Number(days), 19),
  ...(review.status === 'approved' && { reviewed_at: at(1 - Number(days), 9), reviewed_by: idOf('boss') }),
}))

/**
 * `contacted` and `demo` are days ago, and a blank one is passed on as it is, because `day` would
 * otherwise be given a number made from nothing. All targets are created 300 days back, one minute
 * apart. Keep `contacted` below 300 and `demo` below `contacted`, or the contact would come before
 * the record or the demo before the contact.
 */
const COHORT = table(`
  name           | business               | trade      | city      | email                                  | source          | status | contacted | demo | note
  Ana Ferreira   | Chinook Spark Electric | Electrical | Calgary   | electric@chinooksparkelectric.example  | Rhys Delaney    | won    | 230       | 224  | Came through Rhys
  Wes Arsenault  | Cedar & Stone Decks    | Decks      | Okotoks   | decks@cedarstonedecks.example          | Supplier night  | won    | 290       | 281  |
  Deepa Iyer     | Level Best Flooring    | Flooring   | Calgary   | flooring@levelbestflooring.example     |                 | open   | 170       | 160  |
  Nils Aaberg    | Clearview Window Works | Windows    | Calgary   | windows@clearviewwindowworks.example   | Trade show      | open   | 195       | 190  | Went quiet after the summer
  Luc Tessier    | Tessier Drywall        | Drywall    | Red Deer  | drywall@tessierdrywall.example         | Deepa           | open   | 12        | 5    | Wants the phone app first
  Gus Halloran   | Halloran Plumbing      | Plumbing   | Airdrie   | gus@halloranplumbing.example           | Old colleague   | open   |           |      |
  Dee Hollings   | Hollings Appliance     | Appliance  | Okotoks   | dee@hollings.example                   | Customer        | parked | 40        |      | After the busy season
`).map(({ contacted, demo, ...target }, index) => ({
  ...target,
  region: 'Alberta',
  contacted_at: contacted && day(-Number(contacted)),
  demo_at: demo && day(-Number(demo)),
  created_at: at(-300, 9, index),
}))

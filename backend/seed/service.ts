/*
 * Seeds the service work of the firm: repeating visits and what became of them, tools and who
 * holds them, warranties and callbacks. The text tables name customers, jobs and people, and
 * `service` turns these into ids as it writes. Parents go first: schedules before visits,
 * equipment before its log, warranties before callbacks. Children make the parent's id again from
 * the same text, so renaming a row in one table means renaming it wherever it is mentioned.
 */
import type { Connection } from '../database'
import { customerNamed, pinOf } from './customers'
import { insert, table } from './insert'
import { jobNamed } from './jobs'
import { at, day, firm, idOf } from './world'

/** Repeating visits. `next` is the day of one of them, counted from today; the others follow from it. */
const PLANS = table(`
  customer                      | title                        | frequency   | next | worker | price | billing   | notes
  Saffron House Restaurant      | Grease trap and floor drains | weekly      | 0    | crew   | 165   | monthly   | Back door, before the kitchen opens at 11.
  Riverbend Seniors' Lodge      | Boiler room round            | weekly      | 0    | lena   | 120   | monthly   | Sign in at the desk. Logbook hangs by the panel.
  Wild Rose Laundromat          | Lint interceptor             | biweekly    | 1    | ravi   | 140   | per_visit | Key under the till.
  Glenmore Court Condominium    | Mechanical room inspection   | monthly     | -4   | lena   | 185   |           | Fob at the concierge.
  Little Otters Daycare         | Water temperature check      | monthly     | 4    | crew   | 75    |           | After 4 pm only, shoes off.
  Prairie Lantern Property Mgmt | Common area walk-through     | semimonthly | 2    | marc   | 210   |           |
`)

/** What became of visits in the last weeks, by the days since. */
const VISITS = table(`
  customer                      | days | status  | invoiced | notes
  Saffron House Restaurant      | 21   | done    | yes      | Trap at a third, drains flushed.
  Saffron House Restaurant      | 14   | done    |          | Trap half full. Told Reza to plan the pump-out.
  Saffron House Restaurant      | 7    | done    |          | Drains flushed. One strainer is broken.
  Riverbend Seniors' Lodge      | 21   | done    | yes      | Both boilers running, 1.4 bar.
  Riverbend Seniors' Lodge      | 14   | skipped |          |
  Riverbend Seniors' Lodge      | 7    | done    |          | Topped up glycol, 1.5 bar.
  Wild Rose Laundromat          | 13   | done    | yes      | Emptied, screens washed.
  Glenmore Court Condominium    | 4    | done    |          | Pump 2 is loud, bearing on order.
`)

/**
 * `service` is the number of days until the next service, and a negative one is overdue: the
 * analyser at -6 should have been serviced six days ago. A blank `holder`, `job` or `service`
 * leaves the matching column empty.
 */
const EQUIPMENT = table(`
  name                        | category        | identifier     | location       | status      | holder | job                        | service | cost
  Press tool with jaws        | Power tool      | BE-014         | Shop, cage 2   | in_use      | ravi   | Dental clinic fit-out      | 88      | 3850
  Drain camera, 60 m          | Instrument      | BE-009         | Van 1          | in_use      | lead   |                            | 21      | 7400
  Combustion analyser         | Instrument      | BE-021         | Van 2          | in_use      | lena   | Brewery boiler room        | -6      | 1290
  Core drill                  | Power tool      | BE-017         | Shop, cage 1   | available   |        |                            | 130     | 1650
  Pipe threader               | Heavy equipment | BE-003         | Shop           | available   |        |                            | 44      | 4200
  Gas detector, four gases    | Safety gear     | BE-030         | Van 1          | in_use      | crew   |                            | 12      | 980
  Stair dolly                 | Hand tool       | BE-011         | Shop           | available   |        |                            |         | 420
  Drain machine, large        | Heavy equipment | BE-006         | Shop           | maintenance |        |                            | 3       | 3100
  Van 2, high roof            | Vehicle         | CBX 4471       | Shop yard      | available   |        |                            | 35      | 48900
  Laser level                 | Instrument      | BE-019         | Shop, cage 2   | lost        |        |                            |         | 690
`)

/**
 * `start` counts days from today and `months` is the term. The hot water tank is chosen to run out
 * soon, about ten days from now.
 */
const WARRANTIES = table(`
  item                                | customer              | job                    | start | months | coverage
  Repipe in PEX, whole house          | Tomasz Wolak          | Bowness repipe         | -33   | 24     | Piping, fittings and labour
  Washroom piping and fixtures        | St. Brendan's Parish Hall | Parish hall washrooms | -96 | 12     | Labour; fixtures by their makers
  Tankless water heater               | Peter Van Dyk         |                        | -128  | 60     | Heat exchanger 12 years by the maker, labour 5 years
  Furnace, 96 %                       | Warren Littlechild    |                        | -21   | 120    | Parts; labour for the first year
  Hot water tank, 40 gal              | Marguerite Blais      |                        | -203  | 7      | Labour
`)

export async function service(connection: Connection): Promise<void> {
  await insert(connection, 'service_schedules', PLANS.map(plan))
  // The days in `VISITS` have to fit the rhythm of their plan, which nothing checks. The
  // laundromat is due tomorrow and every two weeks, so its last visit was 13 days ago.
  await insert(
    connection,
    'service_visits',
    VISITS.map(({ customer, days, status, notes }) => {
      // Worker and price come from the customer's plan. The lookup takes the first match and the
      // plan's id is made from the customer's name, so a customer can have one plan only. A visit
      // without a plan would throw here.
      const { worker, price } = PLANS.find((one) => one.customer === customer)!
      const offset = -Number(days)
      const { lat, lng } = pinOf(customerNamed(customer!))
      // Only a visit that was done has times and positions, both set to the customer's own pin; a
      // skipped one has neither.
      return {
        id: idOf(`visit ${customer} ${days}`),
        employer: firm,
        schedule_id: idOf(`plan ${customer}`),
        visit_date: day(offset),
        worker: idOf(worker!),
        status,
        notes,
        price,
        ...(status === 'done' && {
          started_at: at(offset, 9, 5),
          start_lat: lat,
          start_lng: lng,
          completed_at: at(offset, 9, 50),
          lat,
          lng,
        }),
      }
    }),
  )
  // Marks the visits that are already on an invoice. The ones done but not listed here are still
  // open for billing.
  const billed = VISITS.filter(({ invoiced }) => invoiced === 'yes')
  await insert(
    connection,
    'billed_items',
    billed.map(({ customer, days }) => ({ owner: firm, kind: 'visit', record: idOf(`visit ${customer} ${days}`) })),
  )
  // `holder`, `job`, `service` and `cost` are renamed or turned into ids and dates; the other
  // cells are inserted under their own names.
  await insert(
    connection,
    'equipment',
    EQUIPMENT.map(({ name, holder, job, service, cost, ...item }) => ({
      ...item,
      id: idOf(`equipment ${name}`),
      employer: firm,
      name,
      assigned_to: holder && idOf(holder),
      assigned_job: job && jobNamed(job),
      next_service: service && day(Number(service)),
      purchase_cost: cost,
      created_by: idOf('office'),
    })),
  )
  // Each piece was entered by the office 300 days ago. One with a holder also has a checkout from
  // 5 days ago, done by the holder, so that the log agrees with `assigned_to` above.
  await insert(
    connection,
    'equipment_log',
    EQUIPMENT.flatMap(({ name, holder, job }) => [
      event(name!, 'create', 300, 'office'),
      ...(holder
        ? [{ ...event(name!, 'checkout', 5, holder), worker: idOf(holder), job_id: job && jobNamed(job) }]
        : []),
    ]),
  )
  // Months become days at the average length of 30.44 and are rounded, so the expiry can be a day
  // or so off the calendar date. For the tank, 7 months make 213 days, and from -203 that gives
  // day 10.
  await insert(
    connection,
    'warranties',
    WARRANTIES.map(({ item, customer, job, start, months, coverage }) => ({
      id: idOf(`warranty ${item}`),
      employer: firm,
      item,
      customer_name: customer,
      job_id: job && jobNamed(job),
      start_date: day(Number(start)),
      expiry_date: day(Number(start) + Math.round(Number(months) * 30.44)),
      coverage,
      terms: 'Void when others work on it, or without the yearly service.',
      trade_key: 'plumbing',
      created_by: idOf('office'),
      created_at: at(Number(start), 16),
    })),
  )
  await insert(connection, 'callbacks', callbacks)
}

/**
 * Turns a row of `PLANS` into a schedule, with address and pin taken from the customer. Its id
 * must keep the form that the visits use for `schedule_id`.
 */
function plan({ customer: name, title, frequency, next, worker, price, billing, notes }: (typeof PLANS)[number]) {
  const customer = customerNamed(name!)
  // 84 days are twelve weeks, a multiple of both 7 and 14, so weekly and biweekly plans start on a
  // day of their own rhythm. With `next` at 1 the start is day -83.
  const first = Number(next) - 84
  // Noon in UTC, read back with the UTC getters, keeps weekday and date the same whatever the time
  // zone of the machine.
  const date = new Date(`${day(Number(next))}T12:00Z`)
  // Weekly and biweekly plans repeat by weekday, all others by day of the month, and the field
  // that doesn't apply is null. Weekdays count from Monday as 0: JavaScript's Sunday, 0, becomes
  // (0 + 6) % 7 = 6, and its Monday, 1, becomes 0.
  const weekly = ['weekly', 'biweekly'].includes(frequency!)
  // `billing` decides two columns: when it is undefined, the plan isn't invoiced by itself and has
  // no billing period.
  return {
    id: idOf(`plan ${name}`),
    employer: firm,
    customer_id: customer.id,
    customer_name: name,
    address: `${customer.address}, ${customer.city}`,
    ...pinOf(customer),
    title,
    notes,
    worker: idOf(worker!),
    frequency,
    weekday: weekly ? (date.getUTCDay() + 6) % 7 : null,
    day_of_month: weekly ? null : date.getUTCDate(),
    start_date: day(first),
    price,
    auto_invoice: billing !== undefined,
    bill_period: billing,
    created_at: at(first - 5, 13, 30),
  }
}

/**
 * Log entries find their equipment by name, through the same text that made its id. All fall at
 * 7:15, so two events of one piece on the same day would tie.
 */
const event = (name: string, action: string, days: number, by: string) => ({
  employer: firm,
  equipment_id: idOf(`equipment ${name}`),
  action,
  at: at(-days, 7, 15),
  by_uid: idOf(by),
})

/**
 * Built while the module loads, so `jobNamed` must already work then. Each `warranty_id` repeats
 * the `item` text of a row in `WARRANTIES` to the letter; a change there would leave the callback
 * pointing at nothing.
 */
const callbacks = [
  {
    id: idOf('callback Wolak'),
    employer: firm,
    title: 'Knocking in the wall behind the tub',
    description: 'Began after the drywall was closed. Probably a missing clip.',
    customer_name: 'Tomasz Wolak',
    warranty_id: idOf('warranty Repipe in PEX, whole house'),
    job_id: jobNamed('Bowness repipe'),
    assigned_to: idOf('crew'),
    status: 'scheduled',
    reported_on: day(-3),
    created_by: idOf('office'),
  },
  {
    id: idOf('callback Van Dyk'),
    employer: firm,
    title: 'Error 11 on the tankless heater',
    customer_name: 'Peter Van Dyk',
    warranty_id: idOf('warranty Tankless water heater'),
    assigned_to: idOf('lena'),
    status: 'resolved',
    reported_on: day(-19),
    resolution: 'Gas valve at the meter was half closed after the utility’s visit.',
    resolved_on: day(-18),
    billable: true,
    created_by: idOf('office'),
  },
]

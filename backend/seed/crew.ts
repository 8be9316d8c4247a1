/*
 * Fills the demo's record of work and pay: ten working days of shifts and one still open,
 * payments, rate cards, mileage, tickets and invites. A grid says who was where, and `fortnight`
 * turns its filled cells into shifts with times, places and approvals. `weeklyPay` then counts the
 * approved ones, so pay follows from the same shifts that are stored. `PAID_DAYS` divides the grid
 * for both, and both index the same list of working days, which keeps the dates of work, approval
 * and payment in order.
 */
import type { Connection } from '../database'
import { insert, table } from './insert'
import { jobNamed, PROJECTS, VISITS } from './jobs'
import { OFFICE_SALARY, TEAM } from './people'
import { ago, at, cents, day, dice, firm, firstOfMonth, idOf, workdays } from './world'

/** Who worked where on the last ten working days, the latest last. */
const FORTNIGHT = table(`
  lead                       | crew                       | marc                 | lena                  | ravi
  Kensington Row townhouses  | Kensington Row townhouses  | Brewery boiler room  | Brewery boiler room   | Dental clinic fit-out
  Kensington Row townhouses  | Kensington Row townhouses  | Brewery boiler room  | Brewery boiler room   | Dental clinic fit-out
  Altadore infill            | Altadore infill            | Altadore infill      | Dental clinic fit-out | Kensington Row townhouses
  Altadore infill            | Altadore infill            | Altadore infill      |                       | Kensington Row townhouses
  Kensington Row townhouses  | Kensington Row townhouses  | Brewery boiler room  | Brewery boiler room   | Dental clinic fit-out
  Bridgeland fourplex        | Kensington Row townhouses  | Brewery boiler room  | Brewery boiler room   | Bridgeland fourplex
  Bridgeland fourplex        | Altadore infill            | Altadore infill      | Brewery boiler room   | Bridgeland fourplex
  Altadore infill            | Kensington Row townhouses  | Brewery boiler room  | Dental clinic fit-out | Bridgeland fourplex
  Kensington Row townhouses  | Altadore infill            | Brewery boiler room  | Brewery boiler room   | Kensington Row townhouses
  Kensington Row townhouses  | Kensington Row townhouses  |                      | Dental clinic fit-out | Dental clinic fit-out
`)

/**
 * These are column names of the grid as well as keys for `idOf` and `TEAM`. Their order is the
 * order in which shifts draw their rolls.
 */
const CREW = ['lead', 'crew', 'marc', 'lena', 'ravi']

/** Half of the fortnight is approved and paid. */
const PAID_DAYS = 5

/**
 * The headings after the first column are stored as the levels, so a new column is a new level
 * without further code.
 */
const RATES = table(`
  trade              | Apprentice | Journeyman | Foreman | Master
  Plumber            | 29.5       | 40         | 46      | 52
  Gasfitter          | 30         | 41         | 47      | 53
  HVAC/R technician  | 31         | 43         | 48      | 54
`)

/** Tickets and when they run out, in days from today. */
const TICKETS = table(`
  worker | type                  | name                        | number       | expires
  lead   | gas_a                 | Gas A                       | GA-20418     | 610
  lead   | plumb_journeyman      | Journeyman Plumber          | RS-771204    |
  lead   | confined_space        | Confined Space Entry        | CS-5521      | 143
  crew   | whmis                 | WHMIS / GHS                 | W-90317      | 260
  crew   | first_aid             | First Aid & CPR             | FA-11862     | 19
  crew   | fall_protection       | Fall Protection             | FP-40077     | 402
  marc   | gas_a                 | Gas A                       | GA-23977     | 488
  marc   | gas_b                 | Gas B                       | GB-23978     | 488
  lena   | gas_b                 | Gas B                       | GB-31650     | 27
  lena   | hvac_journeyman       | Refrigeration & A/C Mechanic | RS-802215   |
  ravi   | plumb_journeyman      | Journeyman Plumber          | RS-819940    |
  ravi   | backflow_assembly     | Backflow Assembly Tester    | BF-7714      | -12
`)

/**
 * The shifts are needed twice, for the time entries and for the pay, so they are built once and
 * handed on.
 */
export async function crew(connection: Connection): Promise<void> {
  const shifts = fortnight()
  // The open shift is added here and not in `fortnight`, so it never reaches the count for the
  // pay.
  await insert(connection, 'time_entries', [...shifts, openShift])
  await insert(connection, 'worker_payments', [...weeklyPay(shifts), ...officePay(), paidTwice])
  // Takes the trade off each row and makes a card of every column that is left: three trades with
  // four levels give 12 cards.
  await insert(
    connection,
    'rate_cards',
    RATES.flatMap(({ trade, ...levels }) =>
      Object.entries(levels).map(([level, rate]) => ({ employer: firm, trade, level, rate })),
    ),
  )
  // The last trip has been paid back, 4 days ago; the other three are still open.
  await insert(connection, 'mileage_logs', [
    drive('crew', 1, 'Shop', 'Kensington Row townhouses', 11.4, 'To first stop'),
    drive('crew', 3, 'Kensington Row townhouses', 'Chinook Pipe & Supply', 8.7, 'Supplies run'),
    drive('crew', 6, 'Altadore infill', 'Harpreet Gill', 24.2, 'Between stops'),
    { ...drive('lead', 12, 'Shop', 'Bridgeland fourplex', 9.8, 'To site'), reimbursed_at: at(-4, 10) },
  ])
  // The same tickets feed two tables, this one by `type` and the next by `name`. A ticket without
  // an expiry keeps the field empty, and one with -12 ran out 12 days ago. An expiry of 0 would
  // work too, because the cell is text and "0" counts as true.
  await insert(
    connection,
    'specialist_endorsements',
    TICKETS.map(({ worker, type, number, expires }) => ({
      employer_id: firm,
      profile_id: idOf(worker!),
      type,
      ticket_number: number,
      expiry_date: expires && day(Number(expires)),
    })),
  )
  // The issue date lies 1095 days before the expiry, or before today if there is none: 610 days
  // left means issued 485 days ago.
  await insert(
    connection,
    'worker_certs',
    TICKETS.map(({ worker, name, number, expires }) => ({
      employer: firm,
      worker: idOf(worker!),
      name,
      number,
      expires_on: expires && day(Number(expires)),
      issued_on: day(Number(expires ?? 0) - 1095),
    })),
  )
  await insert(connection, 'worker_invites', [
    { employer: firm, email: 'kit.larsen@example.com', trade: 'Plumber', level: 'Apprentice', pay_rate: 24 },
  ])
  await insert(connection, 'staff_invites', [
    { employer: firm, email: 'dispatch@bowandelbow.example', staff_role: 'staff' },
  ])
}

/** Eight paid hours a day with half an hour for lunch, but for what the office has to look at. */
function fortnight() {
  // Each shift draws two rolls if it is approved and three if not, and an empty cell draws none.
  // Filling a cell or moving `PAID_DAYS` therefore shifts the draws of every later shift.
  const roll = dice(7)
  // One day for each row of the grid, the latest last, so that a row's index is also the index of
  // its day.
  const days = workdays(FORTNIGHT.length)
  return FORTNIGHT.flatMap((places, row) =>
    CREW.filter((person) => places[person]).map((person) => {
      const offset = days[row]!
      const approved = row < PAID_DAYS
      // Minutes since midnight: 420 to 450 in steps of ten, so work starts between 7:00 and 7:30.
      const start = 7 * 60 + Math.floor(roll() * 4) * 10
      // Up to half an hour extra, in quarters, for days not yet approved. Approved days stay at
      // 510 minutes: from 7:00 to 15:30, less the lunch, makes the 8 hours that `weeklyPay` counts
      // on.
      const late = approved ? 0 : Math.floor(roll() * 3) * 15
      // A cell that names no project makes this line throw, since there is nothing to take the
      // coordinates from.
      const { lat, lng } = PROJECTS.find(({ name }) => name === places[person])!
      // Between 6 and 55 metres from the site.
      const metres = 6 + Math.floor(roll() * 50)
      // The spread of `EXCEPTIONS` comes last because it replaces fields set above it. Its keys
      // count rows from 0 and lie among the unapproved ones, so none of them changes the pay.
      // Attesting falls at 17:00 on the last approved day, after the latest end at 16:00, and
      // approval on the next working day at 8:15.
      return {
        id: idOf(`shift ${person} ${row}`),
        employer: firm,
        worker: idOf(person),
        job_id: jobNamed(places[person]!),
        cost_category: places[person]!.startsWith('Dental') ? 'Finishing' : 'Rough-In',
        clock_in: at(offset, 0, start),
        clock_out: at(offset, 0, start + 510 + late),
        breaks: [
          { id: idOf(`break ${person} ${row}`), start_time: at(offset, 12), end_time: at(offset, 12, 30) },
        ] as object[],
        in_lat: north(Number(lat), metres),
        in_lng: Number(lng),
        out_lat: north(Number(lat), metres / 2),
        out_lng: Number(lng),
        geo_distance: metres,
        breaks_taken: true,
        injured: false,
        hours_accurate: true,
        ...(approved && {
          approved: true,
          approved_by: idOf('office'),
          approved_at: at(days[PAID_DAYS]!, 8, 15),
          attested_at: at(days[PAID_DAYS - 1]!, 17),
        }),
        ...EXCEPTIONS[`${person} ${row}`]?.(offset, Number(lat)),
      }
    }),
  )
}

/**
 * Moves a latitude north by some metres, at 111,195 metres to the degree. As the longitude stays,
 * the distance is right at any latitude. 1460 metres add about 0.01313 degrees.
 */
const north = (lat: number, metres: number) => Math.round((lat + metres / 111_195) * 1e6) / 1e6

/** By person and row of the fortnight. */
const EXCEPTIONS: Record<string, (offset: number, lat: number) => object> = {
  'ravi 8': (_, lat) => ({
    geo_flag: true,
    geo_distance: 1460,
    in_lat: north(lat, 1460),
    note: 'Off site: picked up fittings at the wholesaler first',
  }),
  'crew 7': (offset) => ({
    clock_out: at(offset, 21, 5),
    hours_accurate: false,
    flagged_review: true,
    correction_notes: 'Forgot to clock out. I left at 4:15.',
  }),
  'marc 6': () => ({ breaks: [], breaks_taken: false, task_notes: 'Worked through lunch to finish before the pour' }),
  'lena 9': () => ({ worker_added: true, note: 'Phone was flat in the morning' }),
}

/**
 * The first visit in the list has to be the emergency call and must have a crew and a name; the
 * open shift takes its worker and job from it.
 */
const call = VISITS[0]!

/** An emergency call, so that somebody is at work at whatever hour the demo is opened. */
const openShift = {
  id: idOf('open shift'),
  employer: firm,
  worker: idOf(call.crew!),
  job_id: jobNamed(call.name!),
  cost_category: 'Service/Repair',
  clock_in: ago(1.6),
  geo_distance: 21,
}

/** What the approved half of the fortnight earned, paid out since. */
function weeklyPay(shifts: ReturnType<typeof fortnight>) {
  // Must be as long as in `fortnight`, or the indexes would mean other days. The grid needs at
  // least 8 rows, as the confirmation uses index 7.
  const days = workdays(FORTNIGHT.length)
  return CREW.map((person) => {
    // Unapproved shifts have no `approved` field at all and drop out. One person has an empty cell
    // in the first half and so is paid for 4 shifts, 32 hours; the others are paid for 40.
    const worked = shifts.filter(({ worker, approved }) => approved && worker === idOf(person)).length
    return {
      id: idOf(`pay ${person}`),
      employer: firm,
      worker: idOf(person),
      amount: cents(worked * 8 * Number(TEAM.find((one) => one.person === person)!.pay_rate)),
      method: 'Direct deposit',
      paid_on: day(days[PAID_DAYS + 1]!),
      period_start: day(days[0]!),
      period_end: day(days[PAID_DAYS - 1]!),
      recorded_by: idOf('bookkeeper'),
      worker_confirmed_at: person === 'lead' ? at(days[PAID_DAYS + 2]!, 7, 5) : undefined,
    }
  })
}

/**
 * Each month is paid on the first of the next, so the latest salary is dated the first of this
 * month.
 */
const officePay = () =>
  [-5, -4, -3, -2, -1].map((month) => ({
    employer: firm,
    worker: idOf('office'),
    amount: OFFICE_SALARY,
    method: 'Direct deposit',
    paid_on: firstOfMonth(month + 1),
    note: 'Salary',
    recorded_by: idOf('owner'),
  }))

/**
 * The payment stays on record and is marked as void. The first of the last four working days is
 * directly followed by the first of the last three, so it was cancelled on the next working day.
 */
const paidTwice = {
  employer: firm,
  worker: idOf('ravi'),
  amount: 1540,
  method: 'E-transfer',
  paid_on: day(workdays(4)[0]!),
  recorded_by: idOf('bookkeeper'),
  voided: true,
  voided_at: at(workdays(3)[0]!, 9),
  voided_by: idOf('bookkeeper'),
  void_reason: 'Sent twice, the second transfer was cancelled',
}

/**
 * Days count back from today. The amount is worked out here and stored beside the distance: 11.4
 * km at 0.72 come to 8.21.
 */
const drive = (worker: string, days: number, from_label: string, to_label: string, km: number, purpose: string) => ({
  employer: firm,
  worker: idOf(worker),
  log_date: day(-days),
  from_label,
  to_label,
  km,
  purpose,
  amount: cents(km * 0.72),
})

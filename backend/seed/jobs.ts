/*
 * Turns three text tables into quote requests, jobs, job days and crew assignments for the
 * plumbing firm. Long projects and single visits land in the same jobs table but are mapped
 * separately: a project carries its own address and coordinates, while a visit takes them from its
 * customer. Dates are offsets from today, so the data stays current whenever it is seeded. Rows
 * refer to each other through ids rebuilt from names, so requests go in before the job that cites
 * one, and jobs before the days and crew that belong to them.
 */
import type { Connection } from '../database'
import { customerNamed, pinOf } from './customers'
import { insert, table } from './insert'
import { ago, at, day, firm, idOf, workday } from './world'

/** Building sites and other longer work. `start` and `target` count days from today. */
export const PROJECTS = table(`
  name                        | customer                     | address                       | lat     | lng       | lead | crew       | phase | progress | contract | hours | start | target | status    | tickets
  Kensington Row townhouses   | Stonegate Custom Homes       | 1215 Gladstone Road NW        | 51.0538 | -114.0902 | lead | crew, ravi | 3     | 55       | 86400    | 560   | -74   | 48     | Active    |
  Altadore infill             | Larkspur Infill Builders     | 4316 16 Street SW             | 51.0139 | -114.0996 | lead | crew, marc | 3     | 40       | 48750    | 310   | -39   | 63     | Active    |
  Brewery boiler room         | Ninth Avenue Brewing         | 1307 9 Avenue SE              | 51.0401 | -114.0262 | marc | lena       | 4     | 80       | 41250    | 240   | -52   | 9      | Active    | gas_b
  Bridgeland fourplex         | Two Rivers Developments      | 918 2 Avenue NE               | 51.0556 | -114.0421 | lead | ravi       | 2     | 10       | 112800   | 720   | -8    | 155    | Active    |
  Dental clinic fit-out       | Marda Loop Dental            | 2048 33 Avenue SW             | 51.0237 | -114.1103 | lena | ravi       | 4     | 70       | 38600    | 220   | -46   | 16     | Active    |
  Riser replacement           | Alder Court Offices          | 6025 11 Street SE             | 50.9968 | -114.0369 | ravi |            | 3     | 35       | 29400    | 180   | -88   | 34     | On Hold   |
  Bowness repipe              | Tomasz Wolak                 | 6308 Bowness Road NW          | 51.0862 | -114.1841 | ravi | crew       | 5     | 100      | 14850    | 96    | -58   | -33    | Completed |
  Parish hall washrooms       | St. Brendan's Parish Hall    | 4827 Centre Street N          | 51.0935 | -114.0627 | lead | ravi       | 5     | 100      | 21300    | 150   | -140  | -96    | Completed |
`)

/** Single visits; today's are listed first. `crew` is who goes. */
export const VISITS = table(`
  name                                | customer                      | day | start | end   | crew | price  | stage
  Hot water tank leaking              | Northhill Residential         | 0   | 08:00 | 11:00 | marc |        | on site
  Kitchen faucet and disposer         | Dana Whitford                 | 0   | 13:00 | 15:00 | crew | 868    | agreed
  Boiler service                      | Alder Court Offices           | 0   | 14:30 | 16:00 | lena | 289    | agreed
  Basin faucets, two bathrooms        | Yvonne Leclerc                | 1   | 09:00 | 11:30 | crew | 766    | agreed
  Gas line for a cooktop              | Celeste Moreau                | 1   | 10:00 | 13:00 | marc | 1034   |
  Tankless heater installation        | Linh Dao                      | 2   | 08:00 | 15:00 | lena | 5316   | agreed
  Backwater valve                     | Heather Strand                | 3   | 08:30 | 14:00 | ravi | 1470   |
  Drain camera inspection             | Viktor Halasz                 | 3   | 14:10 | 15:30 | ravi | 325    |
  Furnace tune-up                     | Kay Thorburn                  | 6   | 09:30 | 11:00 | lena | 244    |
  Toilet replacement                  | Jamal Prescott                | -1  | 09:00 | 10:30 | crew | 614    | done
  No hot water                        | Little Otters Daycare         | -2  | 07:30 | 10:00 | lena | 614    | done
  Main line blocked                   | Saffron House Restaurant      | -3  | 15:30 | 17:00 | ravi | 418    | done
  Shower valve replacement            | Harpreet Gill                 | -6  | 10:00 | 12:30 | crew | 770    | done
  Thermostat and humidifier           | Nadia Petrenko                | -8  | 13:00 | 15:30 | lena | 1176   | done
  Sump pump replacement               | Doug Kowalchuk                | -10 | 08:30 | 10:30 | ravi | 919    | done
  Pressure reducing valve             | Aisha Mensah                  | -13 | 14:00 | 15:30 | marc | 470    | done
`)

/**
 * Headers double as column names for the cells that jobs() passes through unchanged, such as email
 * and status. `days` is the age of the request, and a leading number in `prefers` is a day counted
 * from today, which may be negative.
 */
const REQUESTS = table(`
  name             | email                        | phone          | address                     | days | service                      | status    | homeowner_code | prefers         | message
  Tyler Osgood     | tyler.osgood@example.com     | (403) 555-0171 | 1834 Bowness Road NW        | 0    | Hot water tank replacement   | new       |                | 1 · Morning     | The tank is from 2009 and the floor around it is damp this morning. It still heats.
  Mei-Ling Chow    | meiling.chow@example.com     | (587) 555-0172 | 52 Sage Hill Way NW         | 1    | Bathroom rough-in            | new       | HM204417       | 4 · Afternoon   | Finishing the basement, want a three-piece bathroom. The drain is roughed in under the slab.
  Gerald Novak     | gerald.novak@example.com     | (403) 555-0173 | 3015 Canmore Road NW        | 3    | Gas line for a barbecue      | contacted |                | -1              | About 25 feet from the meter to the deck.
  Amanda Reyes     | accounts@beltlinelofts.example | (825) 555-0174 | 1122 15 Avenue SW         | 6    | Annual backflow testing      | quoted    |                |                 | Eleven devices, last year's reports attached to my e-mail.
  Celeste Moreau   | celeste.moreau@example.com   | (825) 555-0126 | 715 Edmonton Trail NE       | 9    | Gas line for a cooktop       | quoted    |                |                 | Switching from electric. Cabinet maker comes at the end of the month.
  Brad Siemens     | brad.siemens@example.com     | (403) 555-0176 | 14 Drake Landing, Okotoks   | 21   | Water softener               | closed    |                |                 | Looking for a price only.
`)

/**
 * The same name has to give the same id each time, because job, crew and day rows each work it out
 * for themselves. A name must therefore be unique across PROJECTS and VISITS, and renaming a row
 * means changing the places that quote it.
 */
export const jobNamed = (name: string) => idOf(`job ${name}`)

export async function jobs(connection: Connection): Promise<void> {
  // The replacer swaps only the leading number in `prefers` for a date: "1 · Morning" becomes
  // tomorrow's date followed by " · Morning", and "-1" becomes yesterday's date alone. Without a
  // preference, filter(Boolean) drops the empty part so the message does not start with a blank
  // line. A request from today is dated by ago(2), since 19:12 today may still lie ahead at the
  // time of seeding.
  await insert(
    connection,
    'quote_requests',
    REQUESTS.map(({ name, days, prefers, message, ...request }) => ({
      ...request,
      message: [prefers && `📅 Preferred: ${prefers.replace(/^-?\d+/, (offset) => day(Number(offset)))}`, message]
        .filter(Boolean)
        .join('\n'),
      id: idOf(`request ${name}`),
      owner: firm,
      customer_name: name,
      trade_key: 'plumbing',
      created_at: days === '0' ? ago(2) : at(-Number(days), 19, 12),
    })),
  )
  // Row order matters here, so projects come first and visits follow from the oldest date to the
  // latest, although the table lists today's first. Comparing as text works because day() gives
  // year-first dates. The sort is stable, so visits on one date keep their table order.
  await insert(connection, 'jobs', [
    ...PROJECTS.map(project),
    // Visits are numbered as they are written.
    ...VISITS.map(visit).sort((one, other) => one.scheduled_date.localeCompare(other.scheduled_date)),
  ])
  // Gives the tank job an earlier day besides the visit scheduled for today. Each value uses the
  // same workday(-1) offset, which keeps the date and the times together, and the times must stay
  // in order: arrived 16:10, finished 17:05, reported 17:10.
  await insert(connection, 'job_days', [
    {
      employer: firm,
      job_id: jobNamed('Hot water tank leaking'),
      scheduled_date: day(workday(-1)),
      lead_worker: idOf('marc'),
      arrived_at: at(workday(-1), 16, 10),
      work_done_at: at(workday(-1), 17, 5),
      report: { notes: 'Shut the water off and drained the tank. The new one comes tomorrow.', followup: false },
      report_at: at(workday(-1), 17, 10),
      report_by: idOf('marc'),
    },
  ])
  // Only projects get crew rows; the one person on a visit is stored as its lead worker. "crew,
  // ravi" gives two rows. An empty cell still splits into one empty string, so filter(Boolean) is
  // what keeps the riser job from getting a row for a worker with no name.
  await insert(
    connection,
    'job_crew',
    PROJECTS.flatMap(({ name, crew = '' }) =>
      crew
        .split(', ')
        .filter(Boolean)
        .map((person) => ({ employer: firm, job_id: jobNamed(name!), worker: idOf(person) })),
    ),
  )
}

/**
 * Maps one PROJECTS row to a job. Most cells go through as text; those used in arithmetic are
 * converted first.
 */
function project(row: (typeof PROJECTS)[number]) {
  // The three budget shares add up to 1, so the codes together equal the total: 560 hours split
  // into 336, 168 and 56.
  const hours = Number(row.hours)
  // Cells are text, so this compares with '100' and not the number.
  const finished = row.progress === '100'
  // A finished project is closed and its 12-month warranty starts on the target date, so a target
  // of -33 means it began 33 days ago. Creation falls 12 days before the start: -74 gives -86. An
  // empty `tickets` cell leaves the specialties undefined instead of an empty list. Being finished
  // does not make a job inactive; that is set by name for a single project.
  return {
    id: jobNamed(row.name!),
    employer: firm,
    name: row.name,
    customer_id: idOf(`customer ${row.customer}`),
    customer_name: row.customer,
    address: row.address,
    lat: row.lat,
    lng: row.lng,
    geofence_radius_m: 200,
    lead_worker: idOf(row.lead!),
    phase: row.phase,
    progress: row.progress,
    contract_value: row.contract,
    budget_hours: hours,
    budget_by_code: { 'Rough-In': hours * 0.6, Finishing: hours * 0.3, General: hours * 0.1 },
    start_date: day(Number(row.start)),
    target_completion_date: day(Number(row.target)),
    status: row.status,
    required_specialties: row.tickets?.split(', '),
    active: row.name !== 'Parish hall washrooms',
    ...(finished && { closed: true, warranty_start: day(Number(row.target)), warranty_months: 12 }),
    trade_key: 'plumbing',
    created_at: at(Number(row.start) - 12, 9, 40),
  }
}

/**
 * Maps one VISITS row to a job, adding more fields the further its stage has come. No stage means
 * scheduled only, 'agreed' adds the worker's and client's confirmations, and 'on site' and 'done'
 * add their own times on top of those.
 */
function visit(row: (typeof VISITS)[number]) {
  // The offset after workday() is used for the schedule and for the times derived from it, so they
  // move together if the day is shifted.
  const offset = workday(Number(row.day))
  const customer = customerNamed(row.customer!)
  // "14:30" becomes 14 and 30, so minutes can be added or taken away below.
  const [hour = 0, minute = 0] = row.start!.split(':').map(Number)
  const [endHour = 0, endMinute = 0] = row.end!.split(':').map(Number)
  const person = idOf(row.crew!)
  const done = row.stage === 'done'
  // Math.min(offset, 0) counts back from today for coming visits and from the visit itself for
  // past ones. Offset 3 gives created -4, acknowledged -2 and confirmed -1; offset -10 gives -14,
  // -12 and -11. So the order holds and none of these lies in the future. For a done visit at
  // 09:00 the travel time is passed as minute -25, which at() has to carry back to 08:35; an end
  // of 17:00 likewise gives 16:55.
  return {
    id: jobNamed(row.name!),
    employer: firm,
    name: row.name,
    customer_id: customer.id,
    customer_name: customer.name,
    address: `${customer.address}, ${customer.city}`,
    ...pinOf(customer),
    lead_worker: person,
    contract_value: row.price,
    scheduled_date: day(offset),
    scheduled_start_time: row.start,
    scheduled_end_time: row.end,
    trade_key: 'plumbing',
    created_at: at(Math.min(offset, 0) - 4, 11, 5),
    ...(row.stage && {
      schedule_ack_at: at(Math.min(offset, 0) - 2, 17, 20),
      schedule_ack_by: person,
      client_confirmed_at: at(Math.min(offset, 0) - 1, 9, 10),
      client_confirmed_by: idOf('office'),
    }),
    ...(row.stage === 'on site' && { en_route_at: ago(2), en_route_eta_min: 20, arrived_at: ago(1.6) }),
    ...(done && {
      en_route_at: at(offset, hour, minute - 25),
      en_route_eta_min: 20,
      arrived_at: at(offset, hour, minute + 2),
      work_done_at: at(offset, endHour, endMinute - 5),
      report: REPORTS[row.name!] ?? { notes: 'Done as agreed, tested and left clean.', followup: false },
      report_at: at(offset, endHour, endMinute),
      report_by: person,
    }),
    ...(row.name === 'Gas line for a cooktop' && { source_quote_id: idOf('request Celeste Moreau') }),
  }
}

/**
 * Keys must match the visit names exactly, as a done visit without an entry gets the standard
 * report. The constant may stand below visit() because it is read only when jobs() runs, after the
 * module has loaded.
 */
const REPORTS: Record<string, object> = {
  'Main line blocked': {
    arrival_notes: 'Floor drain in the kitchen backing up, dishwasher off.',
    notes: 'Cleared grease 14 m out with the auger and flushed with hot water. Flow is good again.',
    materials: '',
    followup: true,
    followup_note: 'The grease trap is full. Offer a cleaning every two months.',
  },
  'No hot water': {
    arrival_notes: 'Burner locked out, pilot will not hold.',
    notes: 'Replaced the thermocouple and cleaned the burner. Water at 49 degrees at the children’s basins.',
    materials: '1 thermocouple 24 in',
    followup: false,
  },
}

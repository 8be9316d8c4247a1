/*
 * Fills the tables for daily work on the jobs: tasks, change orders, permits, punch items,
 * submittals, notes and site logs. `table` turns each hand-written text table into rows of strings
 * in which an empty cell is absent; fieldWork maps those to database rows and hands them to
 * `insert`, which leaves undefined columns out. Dates are offsets in days from today, so the data
 * keeps its age whenever it is seeded. Records refer to each other by ids that idOf makes from a
 * text, so that text has to be spelled alike wherever the same record is meant.
 */
import type { Connection } from '../database'
import { insert, table } from './insert'
import { jobNamed, PROJECTS } from './jobs'
import { tokenOf } from './settings'
import { ago, at, day, firm, idOf, nameOf, workday } from './world'

/**
 * `due` counts days from today, and the done rows have negative values because their finish is set
 * to the due date. The title makes the task's id, so two rows with one title would collide. Steps
 * are parted by "; ", which therefore can't occur within a step.
 */
const TASKS = table(`
  title                                  | job                        | worker | due | priority | status      | category                  | hours | steps
  Pressure-test the second floor         | Kensington Row townhouses  | crew   | 0   | high     | open        | Rough-In / Drainage       | 2     | Cap the stubs; 100 psi for two hours; Photo of the gauge
  Hang the tub drains, units 3 and 4     | Kensington Row townhouses  | crew   | 1   | medium   | in_progress | Rough-In / Drainage       | 5     |
  Strap the riser in the party wall      | Kensington Row townhouses  | ravi   | 0   | medium   | open        | Rough-In / Drainage       | 3     |
  Lay out the in-floor loops             | Altadore infill            | marc   | 2   | medium   | open        | Rough-In / Drainage       | 6     | Mark the joists; Loops under 90 m; Photo before the pour
  Book the gas inspection                | Brewery boiler room        |        | 1   | critical | open        | General / Other           |       |
  Purge and set up the second boiler     | Brewery boiler room        | lena   | 3   | high     | open        | General / Other           | 4     |
  Set the treatment-room sinks           | Dental clinic fit-out      | ravi   | 4   | medium   | open        | Finishing / Fixtures      | 8     |
  Restock van 2                          |                            | marc   | 5   | low      | open        | General / Other           | 1     |
  Insulate the hot lines in the crawlspace | Altadore infill          | crew   | -2  | medium   | done        | Rough-In / Drainage       | 3     |
  Install the shut-offs under the sinks  | Dental clinic fit-out      | ravi   | -4  | medium   | done        | Finishing / Fixtures      | 2     |
  Cut the slab for the fourplex drains   | Bridgeland fourplex        | ravi   | -5  | high     | done        | Rough-In / Drainage       | 9     |
`)

/**
 * `days` is the age of the request. `billed` doesn't reach change_orders as a status: it stands
 * for an approved order that is on an invoice too, and becomes `approved` there plus a row in
 * billed_items.
 */
const CHANGES = table(`
  title                                  | job                        | amount | status         | days | hours | materials                        | asked
  Second laundry hook-up in unit 2       | Kensington Row townhouses  | 0      | pending_field  | 1    | 6     | Laundry box, 40 ft PEX, 2 in trap | Matt Kessler
  Heated towel rail circuit              | Altadore infill            | 1480   | pending_client | 5    | 7     | Manifold port, 60 ft PEX          | Craig Whelan
  Extra floor drain by the fermenters    | Brewery boiler room        | 2350   | approved       | 17   | 11    | Stainless drain, 3 in pipe        | Caleb Stone
  Move the sterilizer water line         | Dental clinic fit-out      | 640    | billed         | 26   | 4     |                                   | Dr. Ellen Sato
  Gold-plated drinking fountain          | Riser replacement          | 3900   | rejected       | 40   |       |                                   | Monica Stead
`)

/**
 * `issued` and `expiry` are day offsets, so -70 and 295 lie 365 days apart. The draft has neither
 * a number nor dates, and those columns stay at their defaults.
 */
const PERMITS = table(`
  job                        | type       | number        | holder | issued | expiry | status
  Kensington Row townhouses  | Plumbing   | PP-25-018834  | owner  | -70    | 295    | pulled
  Kensington Row townhouses  | Gas        | GP-25-007412  | lead   | -30    | 335    | pulled
  Brewery boiler room        | Gas        | GP-25-007190  | marc   | -48    | 12     | inspected
  Altadore infill            | Plumbing   | PP-25-019655  | owner  | -36    | 329    | pulled
  Bridgeland fourplex        | Plumbing   |               | owner  |        |        | draft
  Bowness repipe             | Plumbing   | PP-25-019020  | owner  | -57    | 308    | closed
`)

const PUNCH = table(`
  job                    | title                                      | worker | status
  Brewery boiler room    | Label the valves on the return side        | lena   | open
  Brewery boiler room    | Touch up the wall where the old flue was   | marc   | open
  Dental clinic fit-out  | Faucet in room 2 drips                     | ravi   | done
  Bowness repipe         | Close the access panel behind the tub      | crew   | done
`)

/**
 * Some words in `work` steer siteLog: "passed" marks a passed inspection and "Waiting" a delay. A
 * new entry that uses them for something else would set those flags as well.
 */
const LOGS = table(`
  job                        | days | by   | weather              | hours | work
  Kensington Row townhouses  | 1    | lead | ⛅ Cloudy / overcast | 8     | Drain stacks up to the third floor in units 3 and 4; Water lines in unit 1 strapped; Met the framer about the notched joist
  Kensington Row townhouses  | 2    | lead | ☀️ Sunny             | 8     | Set the tubs in units 1 and 2; Vents through the roof, units 1 to 3
  Kensington Row townhouses  | 5    | crew |                      | 7.5   | Ran hot and cold for the kitchens; Cleaned up the ground floor
  Altadore infill            | 3    | lead | 💨 Windy             | 8     | Underground inspected and passed; Backfilled with the excavator crew
  Brewery boiler room        | 2    | marc | ⛅ Cloudy / overcast | 8     | Second boiler hung and piped; Waiting for the flue kit
  Bridgeland fourplex        | 4    | lead | ❄️ Snow              | 8     | Trenches for the storm line; Slab cut for the two rear units
`)

/** What crews and office do on the jobs from day to day. */
export async function fieldWork(connection: Connection): Promise<void> {
  // `request` has neither job nor worker, so its columns differ from those of the other tasks;
  // insert groups rows by their columns, which lets both kinds go in one call. The constant stands
  // further down, but it is read when the function runs, after the module has loaded.
  await insert(connection, 'worker_tasks', [...TASKS.map(task), request])
  // The approved order of 17 days ago is created at 14:35 on day -17 and signed and decided at
  // 8:50 on day -16; the rejected one of 40 days ago is decided on day -38. While an order is
  // pending_field it has no share token and counts as stalled work. Its job must be in PROJECTS,
  // because the customer's name is read from there and a missing project would throw.
  await insert(
    connection,
    'change_orders',
    CHANGES.map(({ title, job, amount, status, days, hours, materials, asked }) => ({
      id: idOf(`change ${title}`),
      employer: firm,
      job_id: jobNamed(job!),
      customer_name: PROJECTS.find(({ name }) => name === job)!.customer,
      title,
      description: title,
      amount,
      status: status === 'billed' ? 'approved' : status,
      est_hours: hours,
      est_materials: materials,
      requested_by: asked,
      work_stalled: status === 'pending_field',
      created_by: idOf('lead'),
      created_at: at(-Number(days), 14, 35),
      share_token: status === 'pending_field' ? undefined : tokenOf(`change ${title}`),
      ...(['approved', 'billed'].includes(status!) && {
        signer_name: asked,
        signed_at: at(1 - Number(days), 8, 50),
        decided_at: at(1 - Number(days), 8, 50),
      }),
      ...(status === 'rejected' && { decided_at: at(2 - Number(days), 10) }),
    })),
  )
  // Ties the billed order to invoice 456, whose line carries the same 640. The invoice seed
  // doesn't count that invoice as a draw, so this row is what marks the order as billed.
  await insert(
    connection,
    'billed_items',
    CHANGES.filter(({ status }) => status === 'billed').map(({ title, amount }) => {
      // Has to be built from the same text as the order's id above, or `record` would point at
      // nothing.
      const id = idOf(`change ${title}`)
      return { invoice_id: idOf('invoice 456'), owner: firm, kind: 'change_order', record: id, amount }
    }),
  )
  // A missing `issued` is undefined and not an empty string, because table drops empty cells: `&&`
  // passes undefined on and insert leaves the date out, while `??` puts the draft's creation on
  // day -2. The others are created at 9:00 on their day of issue. An offset of "0" would still
  // count as given, being a non-empty string.
  await insert(
    connection,
    'permits',
    PERMITS.map(({ job, type, number, holder, issued, expiry, status }) => ({
      employer: firm,
      job_id: jobNamed(job!),
      permit_type: type,
      permit_number: number,
      authority: 'City of Calgary',
      pulled_by: idOf(holder!),
      issued_date: issued && day(Number(issued)),
      expiry_date: expiry && day(Number(expiry)),
      status,
      created_by: idOf('office'),
      created_at: at(Number(issued ?? -2), 9),
    })),
  )
  // Items are all noted on day -7, and the done ones are closed on day -4 by the person they were
  // assigned to. Open items leave both done columns out.
  await insert(
    connection,
    'punch_items',
    PUNCH.map(({ job, title, worker, status }) => ({
      employer: firm,
      job_id: jobNamed(job!),
      title,
      assigned_to: idOf(worker!),
      status,
      created_at: at(-7, 15, 10),
      ...(status === 'done' && { done_at: at(-4, 11), done_by: idOf(worker!) }),
    })),
  )
  // The last argument is the age in days: 45 puts created_at at 13:00 on day -45. The notes below
  // end in their age too.
  await insert(connection, 'submittals', [
    submittal('Brewery boiler room', 'Boiler data sheets', '23 52 16', 'approved', 45),
    submittal('Dental clinic fit-out', 'Vacuum pump and amalgam separator', '22 60 00', 'approved', 38),
    submittal('Kensington Row townhouses', 'Fixture schedule, revision 2', '22 40 00', 'submitted', 6),
  ])
  await insert(connection, 'project_docs', [
    note('Kensington Row townhouses', 'Gate code and parking', 'Gate 4471. Park on Gladstone, not in the lane.', 70),
    note('Brewery boiler room', 'Shut-downs', 'The brew kettle runs Tuesday and Thursday: no gas off before 3 pm.', 44),
  ])
  await insert(connection, 'site_logs', LOGS.map(siteLog))
}

/**
 * Turns a line of TASKS into a worker_tasks row. Creation lies three days before today, or before
 * the due date if that is past: due 5 gives day -3 and due -5 gives day -8, so a task is never
 * younger than its work. A title that begins with "Restock" makes the task weekly. Absent job,
 * worker or steps stay undefined and leave their columns out.
 */
function task({ title, job, worker, due, priority, status, category, hours, steps }: (typeof TASKS)[number]) {
  const offset = Number(due)
  // Done rows need a worker, who is recorded as done_by, and a due date before today. The work
  // ends at 15:30 on that day, and for anyone but `crew` the lead reviews it at 8:00 the next
  // morning: due -4 is reviewed on day -3, while due 0 would be reviewed tomorrow. The actual
  // hours repeat the budget.
  const done = status === 'done'
  return {
    id: idOf(`task ${title}`),
    employer: firm,
    title,
    job_id: job && jobNamed(job),
    worker: worker && idOf(worker),
    due_date: day(offset),
    priority,
    status,
    category,
    budget_hours: hours,
    steps: steps?.split('; ').map((t) => ({ t, d: false })),
    created_by: idOf('lead'),
    assigned_by: idOf('lead'),
    created_at: at(Math.min(offset, 0) - 3, 16, 45),
    recurrence_rule: title!.startsWith('Restock') ? 'weekly' : undefined,
    ...(done && {
      done_at: at(offset, 15, 30),
      completed_at: at(offset, 15, 30),
      done_by: idOf(worker!),
      completion_notes: 'Finished and cleaned up.',
      actual_hours: hours,
      // An apprentice's work waits for somebody's signature.
      completed_signed: worker !== 'crew',
      ...(worker !== 'crew' && { reviewed_at: at(offset + 1, 8), reviewed_by: idOf('lead') }),
    }),
  }
}

/** What a customer asked for over the public page, not yet given to anybody. */
const request = {
  id: idOf('task Noise in the pipes'),
  employer: firm,
  title: 'Noise in the pipes',
  priority: 'medium',
  category: 'Service / Repair',
  status: 'triage',
  origin: 'client',
  client_name: 'Joanne Fitch',
  client_email: 'joanne.fitch@example.com',
  client_notes: 'A bang in the wall whenever the washing machine stops filling. It began last week.',
  location: '1908 Bay Shore Road SW, Calgary',
  request_token: tokenOf('request Joanne Fitch'),
  created_at: ago(3),
}

const submittal = (job: string, title: string, spec_section: string, status: string, days: number) => ({
  employer: firm,
  job_id: jobNamed(job),
  title,
  spec_section,
  status,
  created_at: at(-days, 13),
})

const note = (job: string, title: string, text: string, days: number) => ({
  employer: firm,
  job_id: jobNamed(job),
  kind: 'note',
  title,
  note: text,
  created_at: at(-days, 8, 20),
})

/**
 * Builds a log with one labor entry per person, each with the full `hours`, so a lead and two
 * others at 8 hours come to 24 hours of labor. The work text is split at "; " and joined again
 * with line breaks.
 */
function siteLog({ job, days, by, weather, hours, work }: (typeof LOGS)[number]) {
  // People come from the project and not from LOGS, so a changed crew in PROJECTS changes the
  // labor here. A job that isn't in PROJECTS throws at this line.
  const { crew = '', lead } = PROJECTS.find(({ name }) => name === job)!
  // A log by `crew` lists nobody else in its labor and has the source `worker`; the others leave
  // the source to its default.
  const quick = by === 'crew'
  const people = quick ? ['crew'] : [lead!, ...crew.split(', ')]
  // The search minds the case, so "Waiting" needs its capital. It brings the fixed flue-kit text
  // along, which means that another waiting entry would get the same reason for its delay.
  const waiting = work!.includes('Waiting')
  return {
    employer: firm,
    job_id: jobNamed(job!),
    log_date: day(workday(-Number(days))),
    created_by: idOf(by!),
    source: quick ? 'worker' : undefined,
    weather,
    work_done: work!.split('; ').join('\n'),
    labor: people.map((person) => ({
      worker: idOf(person),
      name: nameOf(person),
      hours: Number(hours),
      task: 'Rough-In',
    })),
    inspection_passed: work!.includes('passed'),
    material_delay: waiting,
    ...(waiting && { delay_detail: 'Flue kit, promised for Thursday', delays: 'Flue kit, promised for Thursday' }),
  }
}

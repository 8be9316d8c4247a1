/*
 * Measures how much the backend has to answer for open office pages while a crew's working day is
 * written to the database. Five pages are opened on different views and left to settle. Then
 * single writes go straight to the database, and the pages' requests that follow are added up. The
 * result is the sum of request times, which `compare` takes in place of the time that passed.
 */
import { randomUUID } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page, Request } from 'playwright-core'
import { firm } from '../../backend/seed/world'
import type { Compare } from './main'
import { openStage } from './stage'

const VIEWS = ['view-overview', 'view-invoices', 'view-team-time', 'view-schedule', 'view-customers']
const CREW = 60
/** A day's work comes in so many seconds. */
const SECONDS = 30

/** Needs the built pages: `npm run build`. */
export default async function crowd(compare: Compare): Promise<void> {
  const stage = await openStage()
  const { database } = stage.context
  const { rows: people } = await database.query<{ id: string }>(
    `insert into private.profiles (role, employer, full_name, pay_rate)
     select 'worker', $1, 'Worker ' || n, 30 from generate_series(1, ${CREW}) n returning id`,
    [firm],
  )
  const pages = await Promise.all(
    VIEWS.map(async (view) => {
      const page = await stage.page('office')
      await page.goto(`${stage.url}/app/dashboard.html#${view}`)
      await page.waitForFunction((name) => document.getElementById(name)?.classList.contains('active'), view)
      return page
    }),
  )
  // The first loads have to be over, or their requests would be counted as answers to the writes.
  await Promise.all(pages.map((page) => page.waitForLoadState('networkidle')))

  // Each worker's shift id is fixed beforehand, so that the later steps find the row that the
  // first one inserts.
  const shifts = new Map(people.map(({ id }) => [id, randomUUID()]))
  const STEPS = [
    `insert into time_entries (id, employer, worker, clock_in) values ($1, '${firm}', $2, now() - interval '9 hours')`,
    `update time_entries set active_break_start = now() - interval '5 hours' where id = $1 and worker = $2`,
    `insert into worker_tasks (id, employer, worker, title, status) values ($1, '${firm}', $2, 'Tidy up', 'done')`,
    `update time_entries set clock_out = now() where id = $1 and worker = $2`,
  ]
  // Goes step by step, not worker by worker: all sixty clock in before the first break starts.
  // Four steps for 60 people make 240 writes.
  const day = STEPS.flatMap((step) =>
    people.map(
      ({ id }) =>
        () =>
          database.query(step, [shifts.get(id), id]),
    ),
  )
  // Runs a single time and without a trial run, as a second day would insert the same ids again.
  await compare('what five office pages ask for while sixty people work a day in half a minute, against once', 6, {
    once: true,
    floor: () =>
      asked(pages, () => database.query(`update jobs set notes = 'Key at the office' where employer = $1`, [firm])),
    measured: () =>
      asked(pages, async () => {
        for (const step of day) {
          await step()
          // 30,000 ms over 240 writes is a pause of 125 ms; the time of the writes themselves
          // comes on top.
          await wait((SECONDS * 1000) / day.length)
        }
      }),
  })
  await stage.close()
}

/** How long the backend took for all that the pages asked while something happened, and until they had heard of it. */
async function asked(pages: Page[], happens: () => Promise<unknown>): Promise<{ took: number }> {
  // What happened before has been read by then.
  await wait(15_000)
  let took = 0
  const add = async (request: Request) => {
    // Requests that overlap count in full: five at once of 100 ms each add 500 ms.
    const { requestStart, responseEnd } = request.timing()
    if (request.url().includes('/rest/v1/')) took += responseEnd - requestStart
  }
  for (const page of pages) page.on('requestfinished', add)
  await happens()
  await wait(15_000)
  for (const page of pages) page.off('requestfinished', add)
  return { took }
}

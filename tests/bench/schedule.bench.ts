/*
 * Times three things on the schedule of a crowded firm against the demo owner's: opening the
 * month, opening a day, and reloading the board. Both pages are opened once and stay open for all
 * comparisons, so each run has to leave its page as it found it. The month and the day are timed
 * inside the page, and the reload goes through a function that the page puts on `window`.
 */
import type { Context } from '../../backend/context'
import { otherFirm } from '../../backend/seed/world'
import type { Compare } from './main'
import { openStage } from './stage'

/** Needs the built pages: `npm run build`. */
export default async function schedule(compare: Compare): Promise<void> {
  const stage = await openStage()
  await fill(stage.context, otherFirm)
  const [few, many] = [await stage.page('owner'), await stage.page('other')]
  // Both boards must have drawn a stop before the first run, or the first press would compete with
  // the page's own loading.
  for (const page of [few, many]) {
    await page.goto(`${stage.url}/app/dashboard.html#view-schedule`)
    await page.locator('#sched-days .stop').first().waitFor()
  }
  /** From the press until it is on the screen. */
  const open = (page: typeof few, button: string, shown: string) => () =>
    page.evaluate(
      async ([pressed, wanted]) => {
        const start = performance.now()
        document.querySelector<HTMLElement>(pressed!)!.click()
        // Looks once per frame for the wanted element. The further frame after it gives the
        // browser the chance to paint what was found.
        while (!document.querySelector(wanted!)) await new Promise(requestAnimationFrame)
        await new Promise(requestAnimationFrame)
        const took = performance.now() - start
        // Closing comes after the clock was read, so it doesn't count, and the next run starts
        // from the board again.
        document.querySelector<HTMLElement>('#sched-open [data-do="close"]')!.click()
        return { took }
      },
      [button, shown],
    )
  const month = ['[data-do="month"]', '#sched-month'] as const
  const day = ['#sched-week [aria-current]', '#sched-day'] as const
  const load = (page: typeof few) => () => page.evaluate(() => window.__reloadSchedule!())
  await compare('the month of 200 plans and 5,000 visits, against six plans', 4, {
    floor: open(few, ...month),
    measured: open(many, ...month),
  })
  await compare('a day of 60 people with four visits each, against four people', 5, {
    floor: open(few, ...day),
    measured: open(many, ...day),
  })
  await compare('the board of both, against that of a small firm', 5, { floor: load(few), measured: load(many) })
  await stage.close()
}

/**
 * 200 plans with 25 days each give 5,000 visits. The days run from the 1st to the 25th, which
 * exist in any month. `1 + p % 60` spreads the plans over workers 1 to 60: plan 59 goes to worker
 * 60 and plan 60 to worker 1. Hours 8, 10, 12 and 14 give each worker four jobs today, the first
 * from 8:00 to 9:30.
 */
async function fill({ database }: Context, business: string): Promise<void> {
  await database.query(
    `with crew as (
       insert into private.profiles (role, employer, full_name)
       select 'worker', $1, 'Worker ' || n from generate_series(1, 60) n returning id),
     numbered as (select id, row_number() over () as n from crew),
     plan as (
       insert into private.service_schedules (employer, customer_name, title, address, worker, frequency, weekday, start_date)
       select $1, 'Customer ' || p, 'Cleaning', p || ' Main Street, Calgary', (select id from numbered where n = 1 + p % 60),
         'weekly', p % 7, current_date - 400 from generate_series(1, 200) p returning id, employer, worker),
     visit as (
       insert into service_visits (employer, schedule_id, visit_date, worker, status, started_at, completed_at)
       select employer, id, date_trunc('month', current_date)::date + day, worker, 'done', now(), now()
       from plan, generate_series(0, 24) day returning id)
     insert into private.jobs (employer, name, customer_name, address, lead_worker, scheduled_date, scheduled_start_time, scheduled_end_time)
     select $1, 'Visit ' || hour, 'Client ' || n, n || ' Main Street, Calgary', id, current_date, hour || ':00', hour + 1 || ':30'
     from numbered, generate_series(8, 14, 2) hour`,
    [business],
  )
  await database.query('analyze')
}

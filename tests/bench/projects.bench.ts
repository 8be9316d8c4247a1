/*
 * Times a reload of the project board in the console for a firm with 500 projects against the same
 * reload for the demo owner's firm. The large firm is filled by SQL before any page opens, so both
 * pages first load with their final data. Each timed run reloads a page that is already signed in
 * and ends when its list has drawn enough rows.
 */
import type { Context } from '../../backend/context'
import { type Demo, otherFirm } from '../../backend/seed/world'
import type { Compare } from './main'
import { openStage } from './stage'

/** Needs the built pages: `npm run build`. */
export default async function projects(compare: Compare): Promise<void> {
  const stage = await openStage()
  await fill(stage.context, otherFirm)
  // The returned function is what gets timed; the first visit happens before. Counting from zero,
  // `nth=7` is the eighth row, so a firm with fewer than eight projects would wait until the
  // timeout.
  const open = async (who: Demo) => {
    const page = await stage.page(who)
    await page.goto(`${stage.url}/app/dashboard.html#view-team-jobs`)
    return () => page.reload().then(() => page.locator('#jobs-list [data-id] >> nth=7').waitFor())
  }
  const [few, many] = [await open('owner'), await open('other')]
  await compare('opening 500 projects with their board, against eight', 2, { floor: few, measured: many })
  await stage.close()
}

async function fill({ database }: Context, business: string): Promise<void> {
  // Four workers on each of 500 projects make 2,000 places, and eleven days each make 22,000
  // shifts. Ordering by the hash of both ids mixes the crews.
  await database.query(
    `with crew as (
       insert into private.profiles (role, employer, full_name, pay_rate, bill_rate)
       select 'worker', $1, 'Worker ' || n, 30, 90 from generate_series(1, 40) n returning id),
     project as (
       insert into private.jobs (employer, name, status, phase, progress, contract_value, budget_hours)
       select $1, 'Project ' || n, 'Active', 1 + n % 5, n % 100, 20000, 200 from generate_series(1, 500) n returning id),
     place as (
       insert into job_crew (employer, job_id, worker)
       select $1, p.id, c.id from project p cross join lateral (select id from crew order by md5(p.id::text || id::text) limit 4) c returning job_id, worker)
     insert into time_entries (employer, worker, job_id, clock_in, clock_out, approved)
     select $1, worker, job_id, day + interval '14 hours', day + interval '22 hours', true
     from place, generate_series(current_date - 20, current_date - 10, interval '1 day') day`,
    [business],
  )
  await database.query('analyze')
}

/*
 * Times the team's hours, the payroll and the unbilled time of a firm with 50,000 shifts. The
 * floor for these is the bare query for the same rows, so the comparison shows what the page adds
 * to the database's work. Changing the range of days is compared with a small firm's page instead.
 * The large page moves from view to view, so the comparisons depend on their order.
 */
import type { Page } from 'playwright-core'
import type { Context } from '../../backend/context'
import { type Demo, otherFirm } from '../../backend/seed/world'
import type { Compare } from './main'
import { openStage } from './stage'

/** Needs the built pages: `npm run build`. */
export default async function team(compare: Compare): Promise<void> {
  const stage = await openStage()
  await fill(stage.context, otherFirm)
  const open = async (who: Demo) => {
    const page = await stage.page(who)
    await page.goto(`${stage.url}/app/dashboard.html#view-team-time`)
    await page.locator('#te-crew [data-id] >> nth=0').waitFor()
    return page
  }
  const [small, large] = [await open('owner'), await open('other')]

  // `row_to_json` has the database build the JSON as well, so the floor includes that work.
  const shifts = 'select row_to_json(t) from time_entries t where employer = $1 order by clock_in desc'
  await compare('opening the time of 50 people with 50,000 shifts, against the bare query for those', 1, {
    floor: () => stage.context.database.query(shifts, [otherFirm]),
    measured: () => large.evaluate(() => window.__reloadTeam?.()),
  })
  await compare('another range of days until it is drawn, against a fortnight of five people', 8, {
    floor: () => narrow(small),
    measured: () => narrow(large),
  })
  await large.evaluate(() => window.__showView?.('view-team-payroll'))
  // The first drawing of the view has to be over before the timed reloads begin.
  await large.locator('#payroll-list [data-id] >> nth=0').waitFor()
  await compare('what 50 people are owed for 50,000 shifts until it is drawn, against the bare query for those', 1, {
    floor: () => stage.context.database.query(shifts, [otherFirm]),
    measured: () => large.evaluate(() => window.__reloadTeam?.()),
  })
  await large.evaluate(() => window.__showView?.('view-billtime'))
  await large.locator('#bt-list [data-id]').first().waitFor()
  const client = { id: otherFirm }
  await compare('50,000 unbilled shifts of 50 people until they are drawn, against the bare query for those', 1, {
    floor: () => stage.context.database.query(shifts, [otherFirm]),
    measured: () => large.evaluate(async (user) => void (await window.WF.initBillTime!(user)), client),
  })
  await stage.close()
}

/**
 * Each call flips the start date between empty and 2000-01-01, so there is always a change to
 * draw, however often it runs. It ends when the list has changed and been painted.
 */
function narrow(page: Page): Promise<void> {
  return page.evaluate(async () => {
    const from = document.getElementById('date-from') as HTMLInputElement
    from.value = from.value ? '' : '2000-01-01'
    // The observer must be listening before the event is sent, or a list that is redrawn at once
    // would be missed and the wait would never end.
    const drawn = new Promise((resolve) =>
      new MutationObserver(resolve).observe(document.getElementById('te-crew')!, { childList: true }),
    )
    from.dispatchEvent(new Event('change'))
    await drawn
    await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
  })
}

/**
 * The 1,400 days up to yesterday are exactly 200 weeks, so 1,000 weekdays; times 50 workers that
 * makes 50,000 shifts on whatever day it runs. A shift from 14:00 to 22:30 less the half-hour
 * break leaves eight hours. Those of the last 14 days stay unapproved. `30 + n % 20` gives rates
 * from 30 to 49.
 */
async function fill({ database }: Context, business: string): Promise<void> {
  await database.query(
    `with crew as (
       insert into private.profiles (role, employer, full_name, pay_rate)
       select 'worker', $1, 'Worker ' || n, 30 + n % 20 from generate_series(1, 50) n returning id)
     insert into time_entries (employer, worker, clock_in, clock_out, approved, task_notes, breaks)
     select $1, id, day + interval '14 hours', day + interval '22 hours 30 minutes', day < current_date - 14, 'Roughed in the second floor',
       jsonb_build_array(jsonb_build_object('start_time', day + interval '18 hours', 'end_time', day + interval '18.5 hours'))
     from crew, generate_series(current_date - 1400, current_date - 1, interval '1 day') day where extract(isodow from day) < 6`,
    [business],
  )
  await database.query('analyze')
}

import { setTimeout as wait } from 'node:timers/promises'
import type { Page, Request } from 'playwright-core'
import { firm } from '../../backend/seed/world'
import type { Compare } from './main'
import { openStage } from './stage'

const VIEWS = ['view-overview', 'view-invoices', 'view-team-time', 'view-schedule', 'view-customers']
const CREW = 60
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
  await Promise.all(pages.map((page) => page.waitForLoadState('networkidle')))

  // All of them arrive within half a minute, which no other half minute of the day comes near.
  const arrive = (id: string) =>
    database.query(`insert into time_entries (employer, worker, clock_in) values ($1, $2, now())`, [firm, id])
  const [first, ...others] = people
  await compare('what five office pages ask for while sixty people clock in, against asking for it once', 6, {
    once: true,
    floor: () => asked(pages, () => arrive(first!.id)),
    measured: () =>
      asked(pages, async () => {
        for (const { id } of others) {
          await arrive(id)
          await wait((SECONDS * 1000) / CREW)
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
    const { requestStart, responseEnd } = request.timing()
    if (request.url().includes('/rest/v1/')) took += responseEnd - requestStart
  }
  for (const page of pages) page.on('requestfinished', add)
  await happens()
  await wait(15_000)
  for (const page of pages) page.off('requestfinished', add)
  return { took }
}

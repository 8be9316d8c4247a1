/*
 * Times two pieces of core code without a backend: the reckoning of paid hours, run directly in
 * this process, and the search of a held table, run in a browser. For the second, two pages are
 * built alike but for their number of rows, before the timing starts. Typing then goes through the
 * table's own search field, so filtering and drawing are timed together.
 */
import { chromium, type Page } from 'playwright-core'
import { findChromium } from '../../scripts/tools.mjs'
import { netHoursByDay } from '../../src/business/hours'
import { moduleServer } from '../modules'
import type { Compare } from './main'

export default async function core(compare: Compare): Promise<void> {
  // The day repeats after 90 places and the minute after 60. Place 95 starts on 6 January at 14:35
  // UTC and ends at 23:05; place 89 falls on 31 March, since `Date.UTC` carries surplus days into
  // the next months.
  const shifts = Array.from({ length: 50_000 }, (_, place) => {
    const start = Date.UTC(2026, 0, 1 + (place % 90), 14, place % 60)
    return { clock_in: new Date(start).toISOString(), clock_out: new Date(start + 8.5 * 3_600_000).toISOString() }
  })
  await compare('paid hours of 50,000 shifts by day, against reading their times', 5, {
    floor: () => shifts.reduce((sum, { clock_in, clock_out }) => sum + Date.parse(clock_out) - Date.parse(clock_in), 0),
    measured: () => shifts.map((shift) => netHoursByDay(shift, { auto_lunch: true, time_zone: 'America/Edmonton' })),
  })

  const modules = await moduleServer()
  const browser = await chromium.launch({ executablePath: findChromium() ?? undefined })
  const [short, long] = await Promise.all([listPage(200), listPage(10_000)])
  // The long list has 50 times the rows but may take only 5 times as long, which leaves little
  // room for work that grows with each row.
  await compare('typing a search over 10,000 rows until they are drawn, against 200 rows', 5, {
    floor: () => typeSearch(short),
    measured: () => typeSearch(long),
  })
  await browser.close()
  modules.close()

  async function listPage(rows: number): Promise<Page> {
    const page = await browser.newPage({ viewport: { width: 1280, height: 800 } })
    await page.goto(modules.address)
    await page.evaluate(async (count) => {
      const { heldTable } = await load('/src/core/lists/held.ts')
      // The table body has to be in the document under the id that `heldTable` is given. The
      // search field isn't in this markup; `typeSearch` relies on the table to add it.
      document.body.innerHTML = `<main class="main"><div class="panel"><table><thead></thead><tbody id="list"></tbody></table></div></main>`
      type Line = { id: string; name: string; state: string }
      const list = heldTable({
        body: 'list',
        called: 'invoices',
        columns: [
          { head: 'Number', text: ({ id }: Line) => `INV-${id}`, as: 'id' },
          { head: 'Customer', text: ({ name }: Line) => name, as: 'long' },
          { head: 'Date', text: () => '2026-03-05' },
          { head: 'Amount', text: ({ id }: Line) => `$${id}.00`, as: 'num' },
          { head: 'Status', text: ({ state }: Line) => state },
        ],
        search: 'Search…',
        empty: 'None.',
      })
      const states = ['paid', 'unpaid', 'overdue']
      // Names repeat after 997 rows and states after 3: row 1,000 is "Customer 3 Holdings" and
      // unpaid.
      list.show(
        Array.from({ length: count }, (_, place) => ({
          id: String(place),
          name: `Customer ${place % 997} Holdings`,
          state: states[place % 3]!,
        })),
      )
    }, rows)
    return page
  }
}

/** A word typed sign by sign and deleted again, each sign waited for until the browser has drawn the rows. */
function typeSearch(page: Page): Promise<void> {
  return page.evaluate(async () => {
    const input = document.querySelector<HTMLInputElement>('#list-searchbar input')!
    // Ends with an empty text, so that each round starts from the full list again.
    for (const text of ['c', 'cu', 'customer 1', 'customer 19', 'overdue', '']) {
      input.value = text
      input.dispatchEvent(new Event('input', { bubbles: true }))
      // Waits for a single frame after each text; rows drawn later than that would not be counted.
      await new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn)))
    }
  })
}

/*
 * Times the invoice list of a business with 10,000 invoices against one with 300, both in the same
 * database and each in its own page. For each business the rows are written first; then its page
 * is opened, the modules are loaded and the list is drawn once. The timed parts work on those open
 * pages: one reads the list again, the other goes through filters and searches, with a wait for
 * the drawn rows after each.
 */
import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import type { Page } from 'playwright-core'
import type { Context } from '../../backend/context'
import { type Demo, idOf } from '../../backend/seed/world'
import { BENCH, serveModules } from '../modules'
import type { Compare } from './main'
import { openStage } from './stage'

const MARKUP = readFileSync(resolve('src/sales/invoices/list.html'), 'utf8')

export default async function invoices(compare: Compare): Promise<void> {
  const stage = await openStage({ pages: 'public' })
  await serveModules(stage.server, { markup: `<main class="main">${MARKUP}</main>`, configured: true })
  const open = async (who: Demo, count: number) => {
    await fill(stage.context, idOf(who), count)
    return listOf(await stage.page(who), stage.url + BENCH, idOf(who))
  }
  const [short, long] = [await open('affiliate', 300), await open('other', 10_000)]

  await compare('reading and drawing the list of 10,000 invoices, against 300', 3, {
    floor: () => reload(short),
    measured: () => reload(long),
  })
  await compare('filtering and searching them until they are drawn, against 300', 3, {
    floor: () => narrow(short),
    measured: () => narrow(long),
  })

  await stage.close()
}

async function fill({ database }: Context, business: string, count: number): Promise<void> {
  // Clears the business's earlier invoices so that the list holds exactly `count`.
  await database.query('delete from invoices where owner = $1', [business])
  // Number 1,000 becomes an invoice for "Customer 3" over 200, issued 1,000 days ago and due 970
  // days ago; as 1,000 divides by 8, it is unpaid with nothing paid on it.
  await database.query(
    `insert into invoices (owner, number, customer_name, subject, status, issued_on, due_on, amount, amount_paid, line_items)
     select $1, 'INV-' || n, 'Customer ' || n % 997, 'Service call ' || n, case when n % 8 = 0 then 'unpaid' else 'paid' end,
       current_date - n % 1800, current_date - n % 1800 + 30, 100 + n % 900, case when n % 8 = 0 then 0 else 100 + n % 900 end,
       '[{"desc": "Service call", "qty": 1, "rate": 120}, {"desc": "Parts", "qty": 3, "rate": 45}]'
     from generate_series(1, $2) n`,
    [business, count],
  )
  await database.query('analyze invoices')
}

async function listOf(page: Page, address: string, id: string): Promise<Page> {
  await page.goto(address)
  await page.evaluate(async (business) => {
    await load('/src/business/index.ts')
    await load('/src/sales/index.ts')
    // Done before the list is first drawn, since no navigation on this page opens the view.
    document.getElementById('view-invoices')!.classList.add('active')
    await window.WF.clientInvoices!({ id: business })
  }, id)
  return page
}

const reload = (page: Page) => page.evaluate(() => window.__reloadInvoices!() as Promise<void>)

/** Each filter and each sign of a search, waited for until the browser has drawn the rows that were read. */
function narrow(page: Page): Promise<void> {
  return page.evaluate(async () => {
    const body = document.getElementById('invoices-body')!
    // Has to be called before the step whose answer it awaits. It sees only rows added to or taken
    // from the body itself, so each step must replace some, or the wait would not end.
    const changed = () => new Promise((done) => new MutationObserver(done).observe(body, { childList: true }))
    const drawn = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)))
    // The filters end with all and the searches with an empty text, so each round leaves the list
    // as it found it.
    for (const filter of ['open', 'overdue', 'paid', 'all']) {
      const answer = changed()
      window.__invSetFilter!(filter)
      await answer
      await drawn()
    }
    const input = document.querySelector<HTMLInputElement>('#invoices-body-searchbar input')!
    for (const text of ['c', 'cu', 'customer 1', 'customer 19', 'overdue', '']) {
      // Setting the value fires no event, so the observer can still be put in place before the one
      // sent below.
      input.value = text
      const answer = changed()
      input.dispatchEvent(new Event('input', { bubbles: true }))
      await answer
      await drawn()
    }
  })
}

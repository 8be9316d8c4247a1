/*
 * Times four screens of the books in a real browser page against a database filled with fixed
 * amounts of rows. The server is given one page made of the four views' markup, the tables are
 * filled, and only then is the page opened and the modules loaded into it. Customers and items are
 * timed against their procedures called from the same page, reports and payments against bare
 * queries. The comparisons share that page and run in order: the search works on the customer list
 * drawn before it.
 */
import { resolve } from 'node:path'
import type { Page } from 'playwright-core'
import type { Context } from '../../backend/context'
import { idOf } from '../../backend/seed/world'
import { expandIncludes } from '../../build/includes'
import { BENCH, serveModules } from '../modules'
import type { Compare } from './main'
import { openStage } from './stage'

const VIEWS = ['customers/list', 'items/list', 'payments/list', 'reports/reports']
const business = idOf('other')

export default async function books(compare: Compare): Promise<void> {
  const stage = await openStage({ pages: 'public' })
  // `resolve` starts from the working directory, so the run has to start in the folder that holds
  // `src`.
  const includes = VIEWS.map((view) => `<!-- include ${resolve(`src/books/${view}.html`)} -->`).join('\n')
  const markup = `<main class="main">${expandIncludes(includes, import.meta.filename)}</main>`
  await serveModules(stage.server, { markup, configured: true })
  await fill(stage.context)
  const page = await stage.page('other')
  await page.goto(stage.url + BENCH)
  await page.evaluate(async () => {
    for (const view of document.querySelectorAll('.view')) view.classList.add('active')
    await load('/src/business/index.ts')
    await load('/src/books/index.ts')
  })

  for (const [what, procedure, open] of [
    ['10,000 customers', 'list_customers', 'initClientCustomers'],
    ['5,000 items', 'list_items', 'initClientItems'],
  ] as const) {
    await compare(`reading and drawing ${what}, against reading them`, 2, {
      floor: () =>
        page.evaluate(
          async ([name, id]) =>
            void (await window.WF.supa.rpc(name, {
              p_owner: id,
              p_today: null,
              p_asked: { sort: 'by_name', up: true },
            })),
          [procedure, business] as const,
        ),
      // `void` drops the answer, so `evaluate` has nothing to carry back from the browser and no
      // such copying is timed.
      measured: () =>
        page.evaluate(async ([name, id]) => void (await window.WF[name]!({ id })), [open, business] as const),
    })
  }
  await compare('finding some of 10,000 customers and drawing them, against drawing the first', 2, {
    floor: () => search(page, ''),
    // Of the names `fill` makes, 1,111 begin with "Customer 9": 1 + 10 + 100 + 1,000, for numbers
    // of one to four digits.
    measured: () => search(page, 'customer 9'),
  })
  // `between` takes in both ends, so these are 91 days. `fill` gives day 0 to 27 invoices and each
  // of the days 1 to 90 to 28, which makes 2,547 of the 50,000.
  const quarter = `from invoices where owner = '${business}' and issued_on between current_date - 90 and current_date`
  await compare("a quarter's reports of 50,000 invoices, against reading that quarter's invoices", 2, {
    floor: () => stage.context.database.query(`select * ${quarter}`),
    measured: () => page.evaluate(async (id) => void (await window.WF.initReports!({ id })), business),
  })
  // Every eighth invoice is unpaid, which leaves 43,750 rows here; the name below rounds them.
  const paid = `select * from invoices where owner = '${business}' and amount_paid > 0`
  await compare('the latest of 44,000 payments until they are drawn, against the bare query for all', 1, {
    floor: () => stage.context.database.query(paid),
    measured: () => page.evaluate(async (id) => void (await window.WF.initPaymentsReceived!({ id })), business),
  })
  await stage.close()
}

async function fill({ database }: Context): Promise<void> {
  // Only the invoices start from nothing, so that their counts are exact; customers and items are
  // added to what is there.
  await database.query('delete from invoices where owner = $1', [business])
  await database.query(
    `insert into customers (owner, name, email, phone, city)
     select $1, 'Customer ' || n, 'c' || n || '@example.com', '555-0100', 'Calgary' from generate_series(1, 10000) n`,
    [business],
  )
  await database.query(
    `insert into items (owner, name, sku, rate, cost_price, description)
     select $1, 'Part ' || n, 'P' || n, n, n * 0.6, 'Half-inch copper' from generate_series(1, 5000) n`,
    [business],
  )
  await database.query(
    `insert into invoices (owner, number, customer_name, status, issued_on, due_on, paid_on, amount, amount_paid, gst_amount)
     select $1, 'INV-' || n, 'Customer ' || n % 997, case when n % 8 = 0 then 'unpaid' else 'paid' end, current_date - n % 1800,
       current_date - n % 1800 + 30, current_date - n % 1800 + 20, 100 + n % 900, case when n % 8 = 0 then 0 else 100 + n % 900 end, 5
     from generate_series(1, 50000) n`,
    [business],
  )
  // Gives the query planner statistics for the new rows; without them it could choose plans meant
  // for far smaller tables.
  await database.query('analyze')
}

/** Waited for until the browser has drawn the rows. */
function search(page: Page, text: string): Promise<void> {
  return page.evaluate(async (query) => {
    const input = document.querySelector<HTMLInputElement>('#cu-list-searchbar input')!
    // The observer has to stand before the event goes out, or a quick answer would be missed and
    // the wait would never end.
    const answer = new Promise((done) =>
      new MutationObserver(done).observe(document.getElementById('cu-list')!, { childList: true }),
    )
    input.value = query
    input.dispatchEvent(new Event('input', { bubbles: true }))
    await answer
    // A frame's callback runs before that frame is painted, so the timer set inside it lets the
    // painting come first.
    await new Promise((done) => requestAnimationFrame(() => setTimeout(done)))
  }, text)
}

/*
 * Times the dashboard of a business with years of records against that of a small one, both on the
 * same stage. The large business is filled before either page is opened. Each opening loads the
 * page anew and ends when a selector is visible: first the content, then the figures. The last
 * comparison calls a function on the large page as the openings before it have left it.
 */
import type { Page } from 'playwright-core'
import type { Context } from '../../backend/context'
import { idOf } from '../../backend/seed/world'
import type { Compare } from './main'
import { openStage } from './stage'

/** Needs the built pages: `npm run build`. */
export default async function console(compare: Compare): Promise<void> {
  const stage = await openStage()
  await fill(stage.context, idOf('other'))
  const [small, large] = [await stage.page('affiliate'), await stage.page('other')]
  const open = async (page: Page, shown: string) => {
    await page.goto(`${stage.url}/app/dashboard.html`)
    await page.locator(shown).waitFor()
  }

  await compare('the console of 5,000 customers, 50,000 invoices and 50,000 shifts, against an empty one', 3, {
    floor: () => open(small, '#content:not([hidden])'),
    measured: () => open(large, '#content:not([hidden])'),
  })
  await compare('the same until its figures stand there', 5, {
    // Matches only once no tile in the section is marked busy any more, so it waits for the last
    // figure.
    floor: () => open(small, '#overview-money:not(:has(.tile[aria-busy]))'),
    measured: () => open(large, '#overview-money:not(:has(.tile[aria-busy]))'),
  })
  const business = idOf('other')
  // An aim below 1 wants the screen to be faster than the query: if that takes 200 ms, the screen
  // may take 60.
  await compare('the command center of the same, against the bare query for its invoices', 0.3, {
    // `row_to_json` has the database write out each whole invoice with its line items, so the
    // floor includes that work.
    floor: () => stage.context.database.query('select row_to_json(i) from invoices i where owner = $1', [business]),
    measured: () => large.evaluate((id) => window.WF.initCommand!({ id }), business),
  })
  await stage.close()
}

/** Ten years of a busy business. */
async function fill({ database }: Context, business: string): Promise<void> {
  await database.query(
    `insert into customers (owner, name, email) select $1, 'Customer ' || n, 'c' || n || '@example.com' from generate_series(1, 5000) n`,
    [business],
  )
  await database.query(
    `insert into invoices (owner, number, customer_name, status, issued_on, due_on, amount, amount_paid, line_items)
     select $1, 'INV-' || n, 'Customer ' || n % 5000, case when n % 8 = 0 then 'unpaid' else 'paid' end,
       current_date - n % 3650, current_date - n % 3650 + 30, 100 + n % 900, case when n % 8 = 0 then 0 else 100 + n % 900 end,
       '[{"name": "Service call", "qty": 1, "rate": 120}, {"name": "Parts", "qty": 3, "rate": 45}]'
     from generate_series(1, 50000) n`,
    [business],
  )
  // Both ends of the day series count, which makes 1,250 days; with 40 workers that is 50,000
  // shifts. Those of the last 14 days, 560 in all, are left unapproved.
  await database.query(
    `with crew as (
       insert into private.profiles (role, employer, full_name) select 'worker', $1, 'Worker ' || n from generate_series(1, 40) n returning id)
     insert into time_entries (employer, worker, clock_in, clock_out, approved)
     select $1, id, day + interval '14 hours', day + interval '22 hours', day < current_date - 14
     from crew, generate_series(current_date - 1250, current_date - 1, interval '1 day') day`,
    [business],
  )
  await database.query('analyze')
}

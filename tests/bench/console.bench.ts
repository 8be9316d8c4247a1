import { cp, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, chromium, type Page } from 'playwright-core'
import type { Context } from '../../backend/context'
import { type Demo, idOf } from '../../backend/seed/world'
import { startServer } from '../../backend/server'
import { readSettings } from '../../backend/settings'
import { findChromium } from '../../scripts/tools.mjs'
import { sessionFor } from '../session'
import { preparedDatabase } from '../setup'
import type { Compare } from './main'

/** Needs the built pages: `npm run build`. */
export default async function console(compare: Compare): Promise<void> {
  const data = await mkdtemp(join(tmpdir(), 'wrenfold-bench-'))
  await cp(await preparedDatabase('bench'), join(data, 'database'), { recursive: true })
  const server = await startServer(readSettings({ PORT: '0', WRENFOLD_DATA: data }), { pages: 'dist/app' })
  const backend = { url: server.url, context: server.context as Context }
  await fill(backend.context, idOf('other'))
  const browser = await chromium.launch({ executablePath: findChromium() ?? undefined })

  const [small, large] = [await signedIn(browser, backend, 'affiliate'), await signedIn(browser, backend, 'other')]
  await compare('the console of 5,000 customers, 10,000 invoices and 50,000 shifts, against an empty one', 3, {
    floor: () => open(small, '#content:not([hidden])'),
    measured: () => open(large, '#content:not([hidden])'),
  })
  await compare('the same until its figures stand there', 5, {
    floor: () => open(small, '#overview-money:not(:has(.tile[aria-busy]))'),
    measured: () => open(large, '#overview-money:not(:has(.tile[aria-busy]))'),
  })

  await browser.close()
  await server.close()
  await rm(data, { recursive: true })

  async function open(page: Page, shown: string): Promise<void> {
    await page.goto(`${backend.url}/app/dashboard.html`)
    await page.locator(shown).waitFor()
  }
}

async function signedIn(browser: Browser, backend: { url: string; context: Context }, who: Demo): Promise<Page> {
  const context = await browser.newContext({ viewport: { width: 1280, height: 800 }, serviceWorkers: 'block' })
  await context.addInitScript(([name, value]) => localStorage.setItem(name!, value!), sessionFor(backend, who))
  return context.newPage()
}

/** Five years of a busy business. */
async function fill({ database }: Context, business: string): Promise<void> {
  await database.query(
    `insert into customers (owner, name, email) select $1, 'Customer ' || n, 'c' || n || '@example.com' from generate_series(1, 5000) n`,
    [business],
  )
  await database.query(
    `insert into invoices (owner, number, customer_name, status, issued_on, due_on, amount, amount_paid, line_items)
     select $1, 'INV-' || n, 'Customer ' || n % 5000, case when n % 8 = 0 then 'unpaid' else 'paid' end,
       current_date - n % 1800, current_date - n % 1800 + 30, 100 + n % 900, case when n % 8 = 0 then 0 else 100 + n % 900 end,
       '[{"name": "Service call", "qty": 1, "rate": 120}, {"name": "Parts", "qty": 3, "rate": 45}]'
     from generate_series(1, 10000) n`,
    [business],
  )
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

/*
 * Times the operator's pages over 2,000 businesses against the same pages over the demo data. Two
 * stages run side by side and only one is filled, so each page has to be sent to its own stage's
 * address. The views are timed from a fresh load until their first real content shows. The search
 * is timed on pages that are already open, which is why both are brought to the search view
 * between the two parts.
 */
import type { Page } from 'playwright-core'
import type { Context } from '../../backend/context'
import type { Compare } from './main'
import { openStage } from './stage'

/** Needs the built pages: `npm run build`. */
export default async function operator(compare: Compare): Promise<void> {
  const [small, large] = [await openStage(), await openStage()]
  await fill(large.context)
  const [one, all] = [await small.page('admin'), await large.page('admin')]
  const open = async (page: Page, view: string, shown: string) => {
    await page.goto(`${page === one ? small.url : large.url}/app/admin.html`)
    // The search field is awaited as the sign that the page has started, before `__showView` is
    // called on it.
    await page.locator('#asearch-input').waitFor()
    await page.evaluate((id) => window.__showView!(id), `view-${view}`)
    await page.locator(shown).first().waitFor()
  }
  const among = 'among 2,000 businesses with 500,000 invoices, against the demo'

  for (const [name, view, shown] of [
    ['clients', 'clients', '#clients-list [data-id]'],
    ['invoices', 'invoices', '#recent-invoices [data-id]'],
    ['totals', 'overview', '#k-billed:not(:text("—"))'],
  ] as const) {
    await compare(`the operator's ${name} ${among}`, 3, {
      // The selectors match loaded data, not the bare view: a row with an id, or a total that is
      // no longer a dash.
      floor: () => open(one, view, shown),
      measured: () => open(all, view, shown),
    })
  }

  for (const page of [one, all]) await open(page, 'search', '#asearch-results .note')
  await compare(`a search for what only one has, ${among}`, 3, {
    floor: () => search(one, 'Larkspur'),
    // Only invoice 249 of business 1,777 has this in its number; customers end at 25 and workers
    // at 10.
    measured: () => search(all, '1777-249'),
  })
  await small.close()
  await large.close()
}

async function search(page: Page, word: string): Promise<void> {
  // Emptied first and awaited until the note is back; otherwise the results of the round before
  // would end the last wait at once.
  await page.fill('#asearch-input', '')
  await page.locator('#asearch-results .note').waitFor()
  await page.fill('#asearch-input', word)
  await page.locator('#asearch-results li').first().waitFor()
}

/** What each write sets off would take minutes, and so would writing it into every index. */
async function fill({ database }: Context): Promise<void> {
  // One transaction holds it all: the setting and the temporary table end with it, and a failure
  // brings the dropped indexes back.
  await database.transaction(async ({ execute, query }) => {
    // `pg_get_indexdef` gives the whole statement that makes an index, so it has to be read before
    // the drop. Unique indexes stay.
    const { rows } = await query<{ name: string; made: string }>(
      `select indexrelid::regclass::text as name, pg_get_indexdef(indexrelid) as made from pg_index
       where indrelid = 'invoices'::regclass and not indisunique`,
    )
    // The replica role keeps ordinary triggers and foreign key checks from firing. The list of
    // names turns into text with commas between them, as `drop index` takes it, and needs at least
    // one name. 2,000 firms with 250 invoices each make the 500,000, and the indexes are made
    // again once these are in.
    await execute(`
      set local session_replication_role = replica;
      drop index ${rows.map(({ name }) => name)};
      create temp table firms on commit drop as select gen_random_uuid() as id, n from generate_series(1, 2000) n;
      insert into private.profiles (id, role, business, full_name, created_at)
        select id, 'client', 'Business ' || n, 'Owner ' || n, now() - n * interval '1 hour' from firms;
      insert into private.profiles (role, employer, full_name, trade, pay_rate)
        select 'worker', id, 'Worker ' || n || '-' || w, 'Plumber', 30 from firms, generate_series(1, 10) w;
      insert into private.customers (owner, name)
        select id, 'Customer ' || n || '-' || c from firms, generate_series(1, 25) c;
      insert into invoices (owner, number, customer_name, status, issued_on, due_on, amount, amount_paid)
        select id, 'INV-' || n || '-' || i, 'Customer ' || n || '-' || i % 25, case when i % 8 = 0 then 'unpaid' else 'paid' end,
          current_date - i, current_date - i + 30, 100 + i, case when i % 8 = 0 then 0 else 100 + i end
        from firms, generate_series(1, 250) i;
      ${rows.map(({ made }) => made).join(';')}`)
  })
  await database.query('analyze')
}

/*
 * Seeds the demonstration business through the owner's page, seeds it again and removes it twice,
 * comparing the number of rows in each table along the way. The count taken before the first click
 * is the yardstick: a second seeding must give the same counts as the first, and removal must lead
 * back to that count. The steps build on each other and share one backend, so their order matters.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { openPage } from '../../../tests/browser'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend?.close())

/** How many rows each table has, save the trails that nobody clears and card payments, which outlive their invoice. */
async function rows(): Promise<Record<string, number>> {
  // Only the two schemas named here are counted, which is why `auth.users` gets a check of its own
  // further down.
  const tables = await backend.sql(
    `select oid::regclass::text as name from pg_class where relkind = 'r' and relnamespace in ('public'::regnamespace, 'private'::regnamespace)
       and relname not in ('admin_audit', 'tenant_activity_log', 'card_checkouts')`,
  )
  const counts = await backend.sql(
    tables.map(({ name }) => `select '${name}' as name, count(*)::int as rows from ${name}`).join(' union all '),
  )
  return Object.fromEntries(counts.map(({ name, rows }) => [name, rows]))
}

test('the demonstration business is there once, full of work, and goes without a trace', async () => {
  // Somebody was there before, under an id that could be guessed.
  await backend.sql(
    `insert into private.profiles (id, role, business) values (md5('demonstration business')::uuid, 'client', 'Squat')`,
  )
  // Counted after the squatter was added, so removal has to leave that row alone.
  const before = await rows()
  const page = await openPage(backend, 'boss.html#view-demo', { as: 'boss' })
  const seed = async () => {
    await page.getByText('Seed demonstration data').click()
    await page.getByText('Seeded. 4 workers · 3 customers · 3 jobs ·').waitFor()
    return rows()
  }
  const seeded = await seed()
  expect(await page.locator('#demo-msg').innerText()).toMatch(
    /· \d\d shifts · 7 materials · 6 material costs · 4 invoices\.$/,
  )
  // A fresh page starts without the first message, so the wait inside `seed` is for the second
  // run.
  await page.reload()
  expect(await seed()).toEqual(seeded)

  const [{ id }] = (await backend.sql(`select id from private.profiles where business like '%(DEMO)'`)) as any
  const invoices = await backend.sql(
    `select wf.invoice_state(status, due_on, current_date) as state, count(*)::int from invoices where owner = $1 group by 1 order by 1`,
    [id],
  )
  expect(invoices).toEqual([
    { state: 'draft', count: 1 },
    { state: 'overdue', count: 1 },
    { state: 'paid', count: 2 },
  ])
  // `select from` without columns still yields one empty row per match, enough to count.
  expect(await backend.sql(`select from growth_excluded_tenants where client_id = $1`, [id])).toHaveLength(1)
  expect(await backend.sql(`select from auth.users where id = $1`, [id])).toEqual([])

  // What was done while it was shown goes as well, a card payment under way among it.
  const guest = backend.client('boss', { actFor: id })
  await guest.from('customers').insert({ owner: id, name: 'Filmed' })
  await backend.sql(
    `insert into card_checkouts (id, invoice_id, account) select 'shown', id, 'acct' from invoices where owner = $1 limit 1`,
    [id],
  )
  await page.getByText('Remove it again').click()
  await page.getByText('Demonstration tenant removed.').waitFor()
  expect(await rows()).toEqual(before)
  // Removing what is already gone has to report success too.
  await page.getByText('Remove it again').click()
  await page.getByText('Demonstration tenant removed.').waitFor()
})

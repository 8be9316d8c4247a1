/*
 * Runs the platform tab and its remote procedures against a real test backend, partly through the
 * browser and partly by calling the procedures directly. One backend serves all the tests in turn,
 * so what a test writes is still there for the next. That is why several of them compare a figure
 * before and after instead of expecting a fixed one.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm, otherFirm } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { choose, openPage } from '../../../tests/browser'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
// If the start failed, backend is still undefined, and closing it mustn't hide the real error.
afterAll(() => backend?.close())

/**
 * The newest audit entry. The tests poll for it because the page may write it after it has already
 * shown success.
 */
const trail = () => backend.sql(`select action, target_label from admin_audit order by created_at desc limit 1`)

test('an account is approved, flagged and suspended, and the menu and the figures follow', async () => {
  const [waiting] = await backend.sql(`select id, business from private.profiles where review_status = 'pending'`)
  const page = await openPage(backend, 'boss.html#view-platform', { as: 'boss' })
  const row = page.locator(`#pl-clients-list [data-id="${waiting!.id}"]`)
  const badge = page.locator('#badge-review')
  // Relies on exactly one pending account being there at the start, the one selected above.
  await expect.poll(() => badge.textContent()).toBe('1')
  await row.getByText('Approve').click()
  await row.getByText('reviewed ✓').waitFor()
  await expect.poll(() => badge.isHidden()).toBe(true)
  await choose(row, 'Flag')
  await row.getByText('⚑ flagged').waitFor()
  await expect.poll(trail).toEqual([{ action: 'review_flagged', target_label: waiting!.business }])

  const other = page.locator(`#pl-clients-list [data-id="${otherFirm}"]`)
  await choose(other, 'Suspend')
  await page.click('.dlg-ok')
  await other.getByText('suspended').waitFor()
  await expect.poll(() => page.textContent('#pl-suspended')).toBe('1')
  // Suspension doesn't make the query fail: the business simply gets no rows. Enabling it brings
  // them back, which shows that nothing was deleted.
  expect((await backend.client('other').from('invoices').select('id')).data).toEqual([])
  await choose(other, 'Enable')
  await other.getByText('suspended').waitFor({ state: 'detached' })
  expect((await backend.client('other').from('invoices').select('id')).data).not.toEqual([])
  await expectAccessible(page)
})

test('what all businesses have billed, taken and not been paid adds up', async () => {
  const boss = backend.client('boss')
  const sums = async () => {
    const { data } = await boss.rpc('platform_overview')
    return (data as unknown as { sums: (Record<string, number> & { currency: string })[] }).sums
  }
  const before = await sums()
  // Traced through: billed is 100 + 100 + 50 + 1000 = 1250. Collected takes a paid invoice at its
  // full amount at least, so 100 + 130 + 80 + 1 = 311. Outstanding counts the unpaid ones, where
  // an overpayment is set off: (50 - 80) + (1000 - 1) = 969. Drafts, void and cancelled ones add
  // nothing, not even the 7 paid on a void one.
  await backend.sql(
    `insert into invoices (owner, status, amount, amount_paid)
     select $1, status, amount, paid from (values ('paid', 100, 40), ('paid', 100, 130), ('unpaid', 50, 80), ('unpaid', 1000, 1),
       ('draft', 7000, 0), ('void', 7000, 7), ('cancelled', 7000, 0)) each (status, amount, paid)`,
    [otherFirm],
  )
  // Moves this business into a second currency, so that the answer has to keep two sums apart.
  await backend.sql(`update client_settings set currency = 'USD' where client_id = $1`, [otherFirm])
  const after = await sums()
  expect(after.map(({ currency }) => currency)).toEqual(['CAD', 'USD'])
  // Adds the currencies together just to measure the growth; it doesn't matter then which group an
  // older invoice has moved to. This needs the answer before to hold a single currency. Rounding
  // removes the noise of fractions.
  const grown = ['billed', 'collected', 'outstanding'].map((name) =>
    Math.round(after.reduce((sum, one) => sum + one[name]!, 0) - before[0]![name]!),
  )
  expect(grown).toEqual([1250, 311, 969])
})

test('a code that was scanned in vain is named once, and every scanner knows it from then on', async () => {
  await backend.client('owner').rpc('log_scan', { p_barcode: '4006381333931', p_matched: false })
  const page = await openPage(backend, 'boss.html#view-platform', { as: 'boss' })
  await page.getByRole('button', { name: 'Health' }).click()
  await page.locator('#ed-misses [data-id="4006381333931"]').getByText('+ add SKU').click()
  // The :focus in the selector is part of the test: the name field must have the focus once the
  // code has been handed over.
  await page.locator('#gsku-name:focus').fill('Press coupling, 1/2 in')
  await page.keyboard.press('Enter')
  await page.getByText('Saved ✓').waitFor()
  await page.locator('#gsku-list', { hasText: 'Press coupling' }).waitFor()
  // Typing the next entry must take away the message about the last one.
  await page.fill('#gsku-name', 'Another')
  expect(await page.getByText('Saved ✓').count()).toBe(0)
  const known = await backend.client('other').rpc('lookup_global_sku', { p_barcode: '4006381333931' })
  expect(known.data).toMatchObject({ name: 'Press coupling, 1/2 in', category: null })
  // Coming back to the tab reads it again, and a code that is now known no longer counts as a
  // miss.
  await page.getByRole('button', { name: 'Health' }).click()
  await page.getByText('No scan misses recorded.').waitFor()
})

test('a business gets another work type, and finds it when it comes back', async () => {
  const page = await openPage(backend, 'boss.html#view-platform', { as: 'boss' })
  await page.getByRole('button', { name: 'Admin tools' }).click()
  // Pressed with no business chosen, to see that this is caught with a message.
  await page.click('#vgrant-apply')
  await page.getByText('Pick a business first.').waitFor()
  await page.selectOption('#vgrant-client', firm)
  await page.selectOption('#vgrant-pack', 'cleaning')
  await page.click('#vgrant-apply')
  await page.getByText("set to Cleaning & Janitorial — they'll see it on next load.").waitFor()
  await expect.poll(trail).toMatchObject([{ action: 'set_vertical' }])
  const { data } = await backend.client('owner').from('client_settings').select('industry_pack').eq('client_id', firm)
  expect(data).toEqual([{ industry_pack: 'cleaning' }])
})

test('the owner of the platform sees what waits and whether the work behind it runs, and nobody else does', async () => {
  const applications = () => page.locator('#bh-home li', { hasText: 'Affiliate applications pending' }).locator('.pill')
  const [{ count }] = (await backend.sql(
    `select count(*)::int from affiliate_applications where status in ('new', 'pending')`,
  )) as [{ count: number }]
  // Four of these five are expected to wait: a null or empty status counts like "new" and
  // "pending", and "reviewing" doesn't.
  await backend.sql(
    `insert into affiliate_applications (full_name, status) values ('A', null), ('B', ''), ('C', 'new'), ('D', 'pending'), ('E', 'reviewing')`,
  )
  const page = await openPage(backend, 'boss.html#view-platform', { as: 'boss' })
  // The count above took in just "new" and "pending", so the 4 holds as long as no earlier row has
  // a null or empty status.
  await expect.poll(() => applications().textContent()).toBe(String(count + 4))
  await page.locator('#bh-home tr', { hasText: 'lone_worker_sweep' }).getByText('succeeded').waitFor()
  for (const who of ['admin', 'owner', undefined] as const) {
    for (const procedure of ['admin_platform_kpis', 'admin_cron_health', 'platform_activity'] as const) {
      // 42501 is PostgreSQL's code for insufficient privilege. Checking the code tells a refusal
      // from a call that failed for another reason.
      expect((await backend.client(who).rpc(procedure)).error?.code, `${who} ${procedure}`).toBe('42501')
    }
  }
})

test('only businesses that could have billed by now are counted as those that never did', async () => {
  const counted = async () => ((await backend.client('boss').rpc('admin_platform_kpis')).data as any).no_invoice_14d
  const before = await counted()
  // Adds two accounts of the same age, 20 days and thus past the 14, that differ only in
  // is_agency. The count may grow by one, not two.
  await backend.sql(`insert into private.profiles (role, business, is_agency, created_at)
    select 'client', 'Ledger & Co', is_agency, now() - interval '20 days' from unnest('{true, false}'::boolean[]) is_agency`)
  expect(await counted()).toBe(before + 1)
})

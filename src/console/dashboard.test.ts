import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Demo, firm, idOf, otherFirm } from '../../backend/seed/world'
import { startBackend, type TestBackend } from '../../tests/backend'
import { type OpenOptions, openPage } from '../../tests/browser'
import type {} from './dashboard'

let backend: TestBackend
const second = idOf('second shop')

beforeAll(async () => {
  backend = await startBackend()
  await backend.sql(`update private.profiles set is_agency = true where id = $1`, [idOf('agent')])
  await backend.sql(
    `insert into agency_relationships (bookkeeper_id, client_id, created_at) values ($1, $2, '2020-01-01'), ($1, $3, '2021-01-01')
     on conflict (bookkeeper_id, client_id) do update set created_at = excluded.created_at`,
    [idOf('agent'), firm, otherFirm],
  )
  await backend.sql(`insert into private.profiles (id, role, business) values ($1, 'client', 'Second Shop')`, [second])
  await backend.sql('insert into owner_accounts (owner_user, client_id) values ($1, $2)', [firm, second])
  await backend.sql(`update private.profiles set business = 'Holt & Daughters' where id = $1`, [firm])
  for (const business of [firm, otherFirm, second]) {
    await backend.sql(
      `insert into client_settings (client_id, industry_pack) values ($1, 'trade')
       on conflict (client_id) do update set industry_pack = 'trade', hidden_modules = null`,
      [business],
    )
  }
})
afterAll(() => backend.close())

async function openConsole(
  who: Demo,
  { as, ...options }: Omit<OpenOptions, 'as'> & { as?: string } = {},
): Promise<Page> {
  const page = await openPage(backend, `dashboard.html${as ? `?as=${as}` : ''}`, { as: who, ...options })
  await page.locator('#content:not([hidden])').waitFor()
  return page
}

const state = (page: Page) =>
  page.evaluate(() => ({
    business: window.__effTenant,
    tier: window.WF.perm?.tier,
    actor: window.__auditActorName,
    payroll: window.__canApprovePayroll,
  }))

test('an owner changes between the own businesses', async () => {
  const page = await openConsole('owner')
  expect(await page.locator('#greeting-sub').textContent()).toContain('Holt & Daughters')
  const switcher = page.getByRole('combobox', { name: 'Switch business' })
  await switcher.selectOption('Second Shop')
  await page.waitForURL(`**/dashboard.html?as=${second}*`)
  await page.locator('#content:not([hidden])').waitFor()
  expect(await state(page)).toEqual({ business: second, tier: 'owner', actor: undefined, payroll: true })
  expect(await page.locator('#greeting-sub').textContent()).toContain('Second Shop')
  await switcher.selectOption('Holt & Daughters')
  await page.waitForURL((url) => !url.search)
})

test('an owner adds a business and finds it open', async () => {
  const page = await openConsole('owner')
  await page.getByRole('combobox', { name: 'Switch business' }).selectOption('＋ Add a business…')
  const dialog = page.getByRole('dialog', { name: 'Add another business' })
  await dialog.getByLabel('Business name').fill('  ')
  await dialog.getByRole('button', { name: 'Create business' }).click()
  expect(await dialog.getByText('Enter a business name.').isVisible()).toBe(true)
  await dialog.getByLabel('Business name').fill('Harbour Cleaning')
  await dialog.getByLabel('Type of work').selectOption('cleaning')
  await dialog.getByRole('button', { name: 'Create business' }).click()
  await page.waitForURL('**/dashboard.html?as=*')
  await page.locator('#content:not([hidden])').waitFor()
  expect(await page.locator('.switcher option:checked').textContent()).toBe('Harbour Cleaning')
  expect(await page.evaluate(() => window.__clientSettings?.[window.__effTenant!]?.industry_pack)).toBe('cleaning')
})

test('an agent works for a client whom every request names, and can choose another', async () => {
  const page = await openConsole('agent')
  expect(new URL(page.url()).searchParams.get('as')).toBe(firm)
  expect(await state(page)).toMatchObject({ business: firm, tier: 'owner', actor: 'Ines Calder' })
  const banner = page.locator('.main > #managed-banner')
  expect(await banner.textContent()).toContain('2 clients linked')
  expect(await banner.locator('option').allTextContents()).toEqual([
    '🧰 My own account',
    'Holt & Daughters',
    expect.any(String),
  ])
  await banner.getByRole('combobox').selectOption('🧰 My own account')
  await page.waitForURL(`**?as=${idOf('agent')}*`)
  await page.locator('#content:not([hidden])').waitFor()
  expect(await state(page)).toMatchObject({ business: idOf('agent'), actor: undefined })
})

test('an operator stays in sight and on record', async () => {
  const page = await openConsole('boss', { as: otherFirm })
  expect(await page.locator('#managed-banner').textContent()).toContain('YOU ARE OPERATING AS')
  const trail = () =>
    backend.sql('select actor, owner from admin_audit where target_id = $1 and action = $2', [otherFirm, 'impersonate'])
  await expect.poll(trail).toEqual([{ actor: idOf('boss'), owner: otherFirm }])
})

test('a team member meets no money', async () => {
  await backend.sql(`update private.profiles set staff_role = 'staff' where id = $1`, [idOf('office')])
  const requests: string[] = []
  const page = await openPage(backend, 'worker-login.html', { as: 'office' })
  page.on('request', (request) => requests.push(request.url()))
  await page.goto(`${backend.url}/app/dashboard.html?as=${second}`)
  await page.locator('#content:not([hidden])').waitFor()
  expect(await state(page)).toMatchObject({ business: firm, tier: 'member' })
  expect(await page.locator('#greeting-sub').textContent()).toBe('Team member · Holt & Daughters')
  const menu = page.locator('.side-menu')
  expect(await menu.getByRole('link', { name: 'Crew time' }).isVisible()).toBe(true)
  for (const entry of ['Invoices', 'Estimates', 'Payroll', 'Reports'])
    expect(await menu.getByRole('link', { name: entry }).isVisible(), entry).toBe(false)
  expect(await page.locator('#balance').isVisible()).toBe(false)
  await page.waitForLoadState('networkidle')
  expect(requests.filter((url) => /rest\/v1\/(invoices|expenses|reports|recurring)/.test(url))).toEqual([])
})

test('a suspended person sees the reason and nothing else', async () => {
  await backend.sql(`update private.profiles set active = false where id = $1`, [idOf('affiliate')])
  const page = await openPage(backend, 'dashboard.html', { as: 'affiliate' })
  await page.getByRole('heading', { name: 'Account suspended' }).waitFor()
  expect(await page.locator('#content').isVisible()).toBe(false)
  await page.locator('#loading').getByRole('button', { name: 'Log out' }).click()
  await page.waitForURL('**/index.html')
})

test('who somebody is must be read, not guessed', async () => {
  const page = await openPage(backend, 'worker-login.html', { as: 'owner', expectedErrors: /503/ })
  let failures = 0
  const fail = (path: string, times: number) => {
    failures = 0
    return page.route(path, (route) =>
      failures++ < times ? route.fulfill({ status: 503, json: {} }) : route.continue(),
    )
  }
  await fail('**/rest/v1/profiles*', 2)
  await page.goto(`${backend.url}/app/dashboard.html`)
  await page.getByRole('heading', { name: 'Your account could not be loaded' }).waitFor()
  expect(await page.locator('#content').isVisible()).toBe(false)
  // Once is no reason to bother anybody.
  failures = 1
  await page.getByRole('button', { name: 'Try again' }).click()
  await page.locator('#content:not([hidden])').waitFor()
  expect(await state(page)).toMatchObject({ business: firm })
})

test('posted documents are listed and can be fetched', async () => {
  await backend.sql('delete from reports where owner = $1', [firm])
  await backend.sql(
    `insert into reports (owner, title, period, file_url, file_path) values
     ($1, 'Year-end <package>', '2025', 'https://example.com/year.pdf', null), ($1, 'Lost', '2024', null, 'gone.pdf')`,
    [firm],
  )
  const page = await openConsole('owner')
  expect(await page.locator('#report-count').textContent()).toBe('2')
  await page.getByRole('link', { name: 'Documents', exact: true }).click()
  const row = page.getByRole('row', { name: 'Year-end <package>' })
  expect(await row.getByRole('link').getAttribute('href')).toBe('https://example.com/year.pdf')
  expect(await page.getByRole('row', { name: 'Lost' }).textContent()).toContain('—')
})

/*
 * Opens the console in a browser, signed in as people of different roles, and checks what each of
 * them sees, may do and is refused. One backend serves all the tests, so rows written by one are
 * still there for the next unless it deletes them, and the order of the tests counts. Tests that
 * expect a working console start with openConsole, which waits for the content; those that need a
 * page to fail, or to be watched from its first request, use openPage directly. Rows are prepared
 * and checked through backend.sql, while state reads what the page itself believes about the
 * person and the business.
 */
import { gzipSync } from 'node:zlib'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Demo, firm, idOf, otherFirm, secondFirm } from '../../backend/seed/world'
import { expectAccessible } from '../../tests/accessibility'
import { hideMoney, startBackend, type TestBackend } from '../../tests/backend'
import { goTo, loseNextAnswer, type OpenOptions, openPage, PHONE } from '../../tests/browser'
import type {} from './dashboard'
import type {} from './overview/drill-through'

let backend: TestBackend
// The void keeps the assigned backend from becoming the hook's result, since Vitest takes a
// function returned from beforeAll as a cleanup.
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

/**
 * Two different things are called 'as' here: who is the person signed in, and the option is the id
 * of the business put into the address. openConsole('agent', { as: firm }) thus opens
 * dashboard.html?as= with the firm's id, as the agent. Without the option the page has to choose
 * the business itself.
 */
async function openConsole(
  who: Demo,
  { as, ...options }: Omit<OpenOptions, 'as'> & { as?: string } = {},
): Promise<Page> {
  const page = await openPage(backend, `dashboard.html${as ? `?as=${as}` : ''}`, { as: who, ...options })
  // The globals that state reads and the greeting are looked at once, without waiting, so the
  // tests rely on the content being shown by now.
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
  expect(await page.locator('#greeting-sub').textContent()).toContain('Bow & Elbow Plumbing and Heating')
  const switcher = page.getByRole('combobox', { name: 'Switch business' })
  await switcher.selectOption('Elbow Valley Tool Rental')
  await page.waitForURL(`**/dashboard.html?as=${secondFirm}*`)
  // Choosing a business loads a new document, and the address changes before that has filled
  // itself. Without this second wait, state could read a page that is still starting.
  await page.locator('#content:not([hidden])').waitFor()
  expect(await state(page)).toEqual({ business: secondFirm, tier: 'owner', actor: undefined, payroll: true })
  expect(await page.locator('#greeting-sub').textContent()).toContain('Elbow Valley Tool Rental')
  await switcher.selectOption('Bow & Elbow Plumbing and Heating')
  // The way back to the first business drops the query altogether instead of naming that business
  // in it.
  await page.waitForURL((url) => !url.search)
})

test('an owner adds a business and finds it open', async () => {
  const page = await openConsole('owner')
  // The kinds of work may not have loaded yet, so two are put in place for the dialog to offer.
  // Any that the page already has are kept.
  await page.evaluate(() => {
    const offers = window.WF as { INDUSTRY_PACKS?: object }
    offers.INDUSTRY_PACKS ??= { trade: { name: 'Trades' }, cleaning: { name: 'Cleaning' } }
  })
  await page.getByRole('combobox', { name: 'Switch business' }).selectOption('＋ Add a business…')
  const dialog = page.getByRole('dialog', { name: 'Add another business' })
  // Blanks alone count as no name. The dialog has to stay open after the refusal, as the next
  // steps go on in it.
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

test('a business whose answer got lost is made once, and another name doesn’t rename it', async () => {
  const page = await openConsole('owner', { expectedErrors: /Failed to load/ })
  await page.getByRole('combobox', { name: 'Switch business' }).selectOption('＋ Add a business…')
  const dialog = page.getByRole('dialog', { name: 'Add another business' })
  const create = async (name: string) => {
    await dialog.getByLabel('Business name').fill(name)
    await dialog.getByRole('button', { name: 'Create business' }).click()
  }
  // The first request does its work on the server, as the row found at the end shows, but the page
  // never hears of it.
  await loseNextAnswer(page, '**/functions/v1/owner-add-business')
  // The look-up of profiles is cut off as well, once, so the page can't find out at this point
  // whether the business was made.
  await page.route('**/rest/v1/profiles?select=id&*', (route) => route.abort(), { times: 1 })
  await create('Glenmore Roofs')
  await dialog.getByText('The connection dropped').waitFor()
  // The name differs from the first try. The page has to tell that the earlier one was saved,
  // without renaming it and without making this one yet; only the third click does that.
  await create('Glenmore Drains')
  await dialog.getByText('What you entered before was saved after all').waitFor()
  await create('Glenmore Drains')
  await page.waitForURL('**/dashboard.html?as=*')
  // Exactly two rows may exist, one for each name, although Create was clicked three times.
  // Sorting by name puts Drains first, though it was made last.
  const made = await backend.sql(`select business from private.profiles where business like 'Glenmore %' order by 1`)
  expect(made).toEqual([{ business: 'Glenmore Drains' }, { business: 'Glenmore Roofs' }])
})

test('whoever comes back by the browser’s button is where the page says, and adds a business of its own', async () => {
  // A navigation answered with 204 leaves the browser on the document it has. The page therefore
  // lives on after it has tried to leave, much as one does that the back button brings back.
  const stay = (page: Page) => page.route(/\?as=/, (route) => route.fulfill({ status: 204 }))
  const agent = await openConsole('agent', { as: firm })
  // This has to follow openConsole, because the agent's first load has ?as= in its address too and
  // would have been answered with nothing.
  await stay(agent)
  const client = agent.locator('#managed-banner select')
  await client.selectOption('Chinook Spark Electric')
  // The address still names the firm, so the list must not go on showing the client that was
  // chosen.
  expect(await client.inputValue()).toBe(firm)

  const page = await openConsole('owner')
  await stay(page)
  const add = async (name: string) => {
    await page.locator('.switcher').selectOption('＋ Add a business…')
    await page.getByRole('dialog').getByLabel('Business name').fill(name)
    await page.getByRole('button', { name: 'Create business' }).click()
    await page.getByText('Created ✓').waitFor()
    // Browsers send pageshow with persisted set when a page returns from the back/forward cache.
    // Sending it by hand makes the page take itself for one that came back.
    await page.evaluate(() => window.dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true })))
    // Options of a closed list don't count as visible, so the wait is for the new one to be in the
    // document. It also holds back the next round until the list is up to date.
    await page.locator('.switcher option', { hasText: name }).waitFor({ state: 'attached' })
  }
  await add('Elbow Drains')
  // A second round in the same document shows that nothing remembered from the first stands in for
  // the new business.
  await add('Elbow Gas')
  expect(await page.locator('.switcher option').allTextContents()).toContain('Elbow Drains')
})

test('an agent works for a client whom every request names, and can choose another', async () => {
  const shop = idOf('shop of the agent')
  await backend.sql(`insert into private.profiles (id, role, business) values ($1, 'client', 'Calder Prints')`, [shop])
  await backend.sql('insert into owner_accounts (owner_user, client_id) values ($1, $2)', [idOf('agent'), shop])
  const page = await openConsole('agent')
  // The console was opened without a business in the address, so the page has put the client there
  // itself.
  expect(new URL(page.url()).searchParams.get('as')).toBe(firm)
  expect(await state(page)).toMatchObject({ business: firm, tier: 'owner', actor: 'Ines Calder' })
  const banner = page.locator('.main > #managed-banner')
  expect(await banner.textContent()).toContain('2 clients linked')
  expect(await banner.locator('option').allTextContents()).toContain('Chinook Spark Electric')
  await banner.getByRole('combobox').selectOption('🧰 My own account')
  await page.waitForURL(`**?as=${idOf('agent')}*`)
  await page.locator('#content:not([hidden])').waitFor()
  // Nobody acts for another here, so no actor is named, unlike above.
  expect(await state(page)).toMatchObject({ business: idOf('agent'), actor: undefined })
  await banner.getByRole('combobox').selectOption('Calder Prints')
  await page.waitForURL(`**?as=${shop}*`)
  await page.locator('#content:not([hidden])').waitFor()
  expect(await banner.locator('option:checked').textContent()).toBe('Calder Prints')
})

test('somebody of an office finds the way to a client whom they are linked to, and back', async () => {
  await backend.sql('insert into agency_relationships (bookkeeper_id, client_id) values ($1, $2)', [
    idOf('office'),
    otherFirm,
  ])
  const page = await openConsole('office')
  const banner = page.locator('#managed-banner')
  await banner.getByRole('combobox').selectOption('Sorensen Lawn & Snow')
  await page.waitForURL(`**?as=${otherFirm}*`)
  await page.locator('#content:not([hidden])').waitFor()
  expect(await state(page)).toMatchObject({ business: otherFirm, actor: 'Priya Nair' })
  // That is for people of a firm.
  expect(await banner.getByText('Agent console').count()).toBe(0)
  // The same entry that led the agent to an account of their own leads somebody of an office to
  // the firm they work for.
  await banner.getByRole('combobox').selectOption('🧰 My own account')
  await page.waitForURL(`**?as=${firm}*`)
  await page.locator('#content:not([hidden])').waitFor()
  expect(await page.locator('#greeting-sub').textContent()).toBe('Team member · Bow & Elbow Plumbing and Heating')
  // The link has to go, because a later test expects this person to be a plain member of the firm.
  await backend.sql('delete from agency_relationships where bookkeeper_id = $1', [idOf('office')])
})

test('an operator stays in sight and on record', async () => {
  const page = await openConsole('boss', { as: otherFirm })
  expect(await page.locator('#managed-banner').textContent()).toContain('YOU ARE OPERATING AS')
  const trail = () =>
    backend.sql('select actor, owner from admin_audit where target_id = $1 and action = $2', [otherFirm, 'impersonate'])
  // The record may be written after the content shows, so the table is asked until it is there.
  // Comparing the whole list also rules out a second entry for the same opening.
  await expect.poll(trail).toEqual([{ actor: idOf('boss'), owner: otherFirm }])
})

test('a team member meets no money', async () => {
  await hideMoney(backend)
  const requests: string[] = []
  // Another page comes first, so that the listener below is in place before the console sends its
  // first request.
  const page = await openPage(backend, 'quote.html', { as: 'office' })
  page.on('request', (request) => requests.push(request.url()))
  // The address asks for a business that isn't theirs and a view they may not see. Both have to be
  // ignored: what opens is the overview of their own firm.
  await page.goto(`${backend.url}/app/dashboard.html?as=${secondFirm}#view-invoices`)
  await page.locator('#content:not([hidden])').waitFor()
  expect(await page.locator('.view.active').getAttribute('id')).toBe('view-overview')
  expect(await state(page)).toMatchObject({ business: firm, tier: 'member' })
  expect(await page.locator('#greeting-sub').textContent()).toBe('Team member · Bow & Elbow Plumbing and Heating')
  const menu = page.locator('.side-menu')
  const closed = menu.locator('.collapsed > .nav-head:visible')
  // A link in a folded group is invisible to anybody, which would prove nothing about permissions.
  // Each click unfolds one group, which then no longer matches, so the loop ends when none is
  // left.
  while (await closed.count()) await closed.first().click()
  expect(await menu.getByRole('link', { name: 'Crew time' }).isVisible()).toBe(true)
  for (const entry of ['Invoices', 'Estimates', 'Payroll', 'Reports'])
    expect(await menu.getByRole('link', { name: entry }).isVisible(), entry).toBe(false)
  expect(await page.locator('#balance').isVisible()).toBe(false)
  // The next checks say which requests were not sent, and that means something only once the page
  // has stopped asking.
  await page.waitForLoadState('networkidle')
  // The page's head asks for what the console opens with, and its code takes that answer.
  expect(requests.filter((url) => url.endsWith('/rpc/console_start'))).toHaveLength(1)
  expect(requests.filter((url) => /rest\/v1\/(rpc\/list_invoices|expenses|reports|recurring)/.test(url))).toEqual([])
  await menu.getByRole('link', { name: 'Settings' }).click()
  await page.getByRole('button', { name: 'Company profile', exact: true }).click()
  await page.getByText('The owner, admins and the bookkeeper keep the company profile.').waitFor()
  // For somebody without access to money, initClientSettings returns before it enables the
  // fieldset, so the button stays as the markup has it.
  expect(await page.getByRole('button', { name: 'Save company profile' }).isDisabled()).toBe(true)
  // The contents of closed views have joined the page by now.
  expect(await page.locator('[data-needs], .view > script').count()).toBe(0)
})

test('whoever keeps a client’s books for a firm decides neither about pay nor about users and crew', async () => {
  // One statement does both: the first insert hands on the id of the new member, and the second
  // links that id to the firm.
  await backend.sql(
    `with member as (insert into agency_staff (agency_user_id, user_id, email, role, status)
       values ($1, $2, 'keeps@demo.test', 'bookkeeper', 'active') returning id)
     insert into agency_staff_clients (staff_id, client_id) select id, $3 from member`,
    [idOf('agent'), idOf('affiliate'), firm],
  )
  const page = await openConsole('affiliate', { as: firm })
  expect(await state(page)).toMatchObject({ business: firm, tier: 'bookkeeper', payroll: false })
  await page.locator('#action-needed li', { hasText: 'time entries awaiting approval' }).getByText('Open →').waitFor()
  await page.locator('.side-menu').getByRole('link', { name: 'Settings' }).click()
  await page.locator('#settings-nav').getByRole('link', { name: 'Users' }).click()
  await page.getByText('Only the account owner can manage users.').waitFor()

  await goTo(page, 'Team')
  await page.locator('#workers-list tr', { hasText: 'Lena Fuchs' }).getByText('Actions').click()
  // Once this entry shows, the sheet is open, so what is absent from it below is absent on purpose
  // and not just late.
  await page.locator('.sheet').getByText('Add shift').waitFor()
  const refused = page
    .locator('.sheet, #view-team-workers, .menu-create')
    .getByText(/Archive$|Invite worker|^Team member$/)
  expect(await refused.allTextContents()).toEqual([])
})

test('a suspended person sees the reason and nothing else', async () => {
  // The account stays suspended from here on. The bookkeeper's test above signs in as the same
  // person and has to run before this one.
  await backend.sql(`update private.profiles set active = false where id = $1`, [idOf('affiliate')])
  const page = await openPage(backend, 'dashboard.html', { as: 'affiliate' })
  await page.getByRole('heading', { name: 'Account suspended' }).waitFor()
  expect(await page.locator('#content').isVisible()).toBe(false)
  await page.locator('#loading').getByRole('button', { name: 'Log out' }).click()
  await page.waitForURL('**/index.html')
})

test('an owner reads why one of their businesses is closed, and goes on in the other', async () => {
  const closed = idOf('a closed business')
  await backend.sql(
    `insert into private.profiles (id, role, business, active) values ($1, 'client', 'Holt Drains', false)`,
    [closed],
  )
  await backend.sql('insert into owner_accounts values ($1, $2)', [idOf('owner'), closed])
  const page = await openPage(backend, `dashboard.html?as=${closed}`, { as: 'owner' })
  await page.getByText('Holt Drains has been suspended.').waitFor()
  await page.getByRole('button', { name: 'Open your own business' }).click()
  await page.locator('#content').waitFor()
  // Only the link is removed, which is enough to keep the closed business away from the owner in
  // the tests that follow.
  await backend.sql('delete from owner_accounts where client_id = $1', [closed])
})

test('who somebody is must be read, not guessed', async () => {
  const page = await openPage(backend, 'quote.html', { as: 'owner', expectedErrors: /503/ })
  let failures = 0
  // Answers the first requests to a path with 503 and lets the later ones through. With times at
  // 2, the counts 0 and 1 fail and the third request passes.
  const fail = (path: string, times: number) => {
    failures = 0
    return page.route(path, (route) =>
      failures++ < times ? route.fulfill({ status: 503, json: {} }) : route.continue(),
    )
  }
  await fail('**/rest/v1/rpc/console_start', 2)
  await page.goto(`${backend.url}/app/dashboard.html`)
  await page.getByRole('heading', { name: 'Your account could not be loaded' }).waitFor()
  expect(await page.locator('#content').isVisible()).toBe(false)
  // Once is no reason to bother anybody.
  failures = 1
  // With the count set to 1, the next request still fails and the one after it succeeds. The
  // content has to appear after this single click, so the page must ask again by itself.
  await page.getByRole('button', { name: 'Try again' }).click()
  await page.locator('#content:not([hidden])').waitFor()
  expect(await state(page)).toMatchObject({ business: firm })
})

test('posted documents are listed and can be fetched', async () => {
  // The angle brackets show whether a title is drawn as text: as markup, the row could not be
  // found by that name. The second report has a path but no address.
  await backend.sql(
    `insert into reports (owner, title, period, file_url, file_path) values
     ($1, 'Year-end <package>', '2025', 'https://example.com/year.pdf', null), ($1, 'Lost', '2024', null, 'gone.pdf')`,
    [firm],
  )
  // The business may have other reports already, so the number expected comes from the table. It
  // is cast to text because it is compared with what the page displays.
  const [{ count }] = (await backend.sql('select count(*)::text from reports where owner = $1', [firm])) as [
    { count: string },
  ]
  const page = await openConsole('owner')
  await expect.poll(() => page.locator('#report-count').textContent()).toBe(count)
  await goTo(page, 'Documents')
  const row = page.getByRole('row', { name: 'Year-end <package>' })
  expect(await row.getByRole('link').getAttribute('href')).toBe('https://example.com/year.pdf')
  expect(await page.getByRole('row', { name: 'Lost' }).textContent()).toContain('—')
})

test('a tile and a panel open what they sum up, by mouse and keyboard', async () => {
  const page = await openConsole('owner')
  // The page must have defined its own function first, or it would overwrite the substitute set on
  // the next line.
  await page.waitForFunction(() => window.__invSetFilter)
  // The substitute writes the filter it is given into the title, where the test can read it from
  // outside.
  await page.evaluate(() => (window.__invSetFilter = (filter) => void (document.title = filter)))
  await page.locator('#view-overview .tile', { hasText: 'Outstanding balance' }).click()
  expect(await page.locator('.view.active').getAttribute('id')).toBe('view-invoices')
  await expect.poll(() => page.title()).toBe('open')
  await page.getByRole('link', { name: 'Overview' }).click()
  await page.locator('#topexp-card').press('Enter')
  expect(await page.locator('.view.active').getAttribute('id')).toBe('view-expenses')
})

test('a read that never ends holds up nothing else, and shows no zero', async () => {
  const page = await openPage(backend, 'quote.html', { as: 'owner' })
  // A handler that neither answers nor continues leaves the request open for ever, which is
  // different from a failure that the page could react to.
  await page.route(/rest\/v1\/.*(invoices|expenses)/, () => {})
  await page.goto(`${backend.url}/app/dashboard.html`)
  await page.getByRole('heading', { name: 'Welcome, Maren' }).waitFor({ timeout: 5000 })
  const figures = page.locator('#overview-money .tile b')
  // A figure needs at least one digit other than 0: '$0.00' fails, and so does a dash, while
  // '$120.00' passes.
  for (const figure of await figures.allTextContents()) expect(figure).toMatch(/[1-9]/)
  await goTo(page, 'Documents')
  await page.locator('#view-documents').getByText('GST return').first().waitFor()
})

test('nobody waits for ever for a connection that is lost', async () => {
  const page = await openPage(backend, 'quote.html', { as: 'owner', expectedErrors: /no answer in time/ })
  // The page's clock is replaced before the console loads, so that its timers can be run forward
  // instead of waited for.
  await page.clock.install()
  let lost = /rpc\/console_start/
  // The pattern is read anew for each request, so assigning another to lost changes which call
  // hangs without a new route.
  await page.route('**/rest/v1/**', (route) => (lost.test(route.request().url()) ? undefined : route.continue()))
  await page.goto(`${backend.url}/app/dashboard.html`)
  // Each look first moves the page's clock on by five seconds. A limit of 20 seconds in the page
  // would thus be reached after four looks, in far less real time.
  const shownInTime = (text: string) =>
    expect
      .poll(
        async () => {
          await page.clock.runFor(5000)
          return page.getByText(text).count()
        },
        { timeout: 30_000 },
      )
      .toBe(1)
  await shownInTime('Your account could not be loaded')
  // This has to happen before the click, or the second attempt would hang like the first. Now the
  // account loads and only the open work stays unanswered.
  lost = /rpc\/open_work/
  await page.getByRole('button', { name: 'Try again' }).click()
  await page.locator('#content:not([hidden])').waitFor()
  await shownInTime('Not all open work could be looked up')
})

test('little has to arrive before the first view', async () => {
  const markup = await (await fetch(`${backend.url}/app/dashboard.html`)).text()
  // Takes the scripts that the markup itself names, whether to run or to preload. Those that a
  // script asks for later don't count.
  const files = [...markup.matchAll(/(?:src|href)="(\/app\/assets\/[^"]+\.js)"/g)].map(([, path]) => path!)
  // With no match there would be nothing to measure, and the reduce below, which has no initial
  // value, would throw a less helpful error.
  expect(files.length).toBeGreaterThan(0)
  const sizes = files.map(async (path) => gzipSync(await (await fetch(backend.url + path)).arrayBuffer()).length)
  // The sizes are added up in bytes after compression and compared in KiB, so 204,800 bytes would
  // already be too much.
  expect((await Promise.all(sizes)).reduce((sum, size) => sum + size) / 1024).toBeLessThan(200)
})

// The first item of each row only completes the test's name; the second goes to openConsole as it
// is.
test.each([
  ['a desk', {}],
  ['a phone in the dark', { ...PHONE, colorScheme: 'dark' as const }],
])('the console is accessible on %s', async (_where, options) => {
  const page = await openConsole('agent', options)
  await expectAccessible(page)
})

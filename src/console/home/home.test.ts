/*
 * Drives the dashboard's overview in a real browser and holds what it shows against figures that
 * SQL reads straight from the database. One backend serves the whole file, so rows and settings
 * that a test changes are still there for the tests after it unless it puts them back. Most tests
 * begin with openHome, which returns once the panels are filled. Those about failures, races or
 * late answers put routes in front of the network to decide what the page gets and when.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Demo, day, firm, idOf, known, otherFirm } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { hideMoney, startBackend, type TestBackend } from '../../../tests/backend'
import { goTo, type OpenOptions, openPage, PHONE } from '../../../tests/browser'
import { whatMoved } from '../../../tests/moving'
import type {} from '.'

let backend: TestBackend
// The void lets the hook resolve to nothing, as Vitest takes a function returned from beforeAll
// for a teardown.
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

/** Opens the console when all panels of its overview have been filled. */
async function openHome(who: Demo = 'owner', options: OpenOptions = {}) {
  // The options are spread last, so an "as" among them would win over who.
  const page = await openPage(backend, 'dashboard.html', { as: who, ...options })
  await page.locator('#content:not([hidden])').waitFor()
  // Attached is enough here: the wait is for the mark that the list has been built, whether or not
  // the list can be seen.
  await page.locator('#action-needed[data-built]').waitFor({ state: 'attached' })
  await page.locator('#command-center [data-cc-view]').first().waitFor({ state: 'attached' })
  return page
}

/**
 * Maps the label of each tile, its first span, to its value, its first b. Tiles that are links are
 * left out, and of two tiles with the same label the later one would win. The texts are as
 * rendered, so callers compare formatted strings and not numbers.
 */
async function figures(page: Page, place: string): Promise<Record<string, string>> {
  const tiles = await page.locator(`${place} .tile:not(a)`).all()
  const texts = tiles.map(async (tile) => [
    await tile.locator('span').first().innerText(),
    await tile.locator('b').first().innerText(),
  ])
  return Object.fromEntries(await Promise.all(texts))
}

/**
 * Gives two decimals in all cases: 1234.5 becomes $1,234.50.
 */
const money = (amount: number) =>
  `$${amount.toLocaleString('en-CA', { minimumFractionDigits: 2, maximumFractionDigits: 2 })}`
/**
 * Rounds before it groups the digits: 1234.5 becomes $1,235.
 */
const whole = (amount: number) => `$${Math.round(amount).toLocaleString('en-CA')}`

test('the overview says what the books say', async () => {
  const month = `${day(0).slice(0, 7)}-01`
  // Works out each expected figure without the code under test. "Is distinct from false" also
  // counts expenses whose approval is null, so only refused or waiting ones marked false drop out.
  // Estimates are counted twice on purpose: "sent" goes by the stored status and is for the badge,
  // while "estimates" goes by the state as of today, with valid_until taken into account, and is
  // for the attention count.
  const [books] = await backend.sql(
    `select sum(amount - amount_paid) filter (where status = 'unpaid')::float as owed,
       count(*) filter (where status = 'unpaid' and due_on < $2)::int as late,
       $2 - min(due_on) filter (where status = 'unpaid' and due_on < $2) as oldest,
       coalesce(sum(amount_paid) filter (where status = 'paid' and paid_on >= $3), 0)::float as paid,
       count(*) filter (where status <> 'paid')::int as unsettled,
       (select count(*)::int from estimates where owner = $1 and status = 'sent') as sent,
       (sum(amount) + wf.sold_on_the_spot($1))::float as sales, (sum(amount_paid) + wf.sold_on_the_spot($1))::float as receipts,
       (select sum(amount)::float from expenses where client_id = $1 and approved is distinct from false) as expenses,
       (select count(*)::int from wf.stops_on($1, $2)) as jobs,
       (select count(*)::int from wf.stops_on($1, $2) where worker is null and not done) as unassigned,
       (select count(*)::int from quote_requests where owner = $1 and status = 'new') as requests,
       (select count(*)::int from estimates where owner = $1 and wf.estimate_state(status, valid_until, current_date) = 'sent') as estimates
     from invoices where owner = $1`,
    [firm, day(0), month],
  )
  const page = await openHome()
  // An exact match, so a fifth tile would fail it too. Need attention is the sum of four counts: 3
  // late invoices, 2 requests, 1 unassigned job and 4 estimates would show 10.
  expect(await figures(page, '#command-center')).toEqual({
    Outstanding: whole(books!.owed),
    'Jobs today': String(books!.jobs),
    'Need attention': String(books!.late + books!.requests + books!.unassigned + books!.estimates),
    'This month': whole(books!.paid),
  })
  // This card loads apart from the panels openHome waits for; until aria-busy is gone its figures
  // may not be there yet.
  await page.locator('#sxe-card:not([aria-busy])').waitFor()
  for (const name of ['sales', 'receipts', 'expenses'])
    expect(await page.innerText(`#sxe-${name}`)).toBe(money(books![name]))
  expect(await page.locator('#topexp-list tr').last().innerText()).toContain(money(books!.expenses))
  expect(await page.innerText('#exp-total')).toBe(money(books!.expenses))
  expect(await page.innerText('#profit-val')).toBe(money(books!.receipts - books!.expenses))
  // textContent reads a badge even when it is not rendered, where innerText would depend on its
  // visibility.
  const badges = ['invoices', 'estimates'].map((name) => page.locator(`#badge-${name}`).textContent())
  expect((await Promise.all(badges)).map(Number)).toEqual([books!.unsettled, books!.sent])
  const list = page.locator('#command-center #action-needed')
  // A locator is looked up anew at each count, so the same one serves before and after the list is
  // unfolded. The offer of alerts for this device is kept out of it.
  const overdue = page.getByText(/overdue/).filter({ visible: true, hasNotText: 'on this device' })
  // At first it names the two oldest and leaves their sum out.
  expect(await overdue.count()).toBe(2)
  await page.getByRole('button', { name: 'Show all' }).click()
  // Unfolded, the list names at most five late invoices and adds one line for their sum: 7 late
  // give 5 + 1 = 6 lines, 3 late give 4.
  expect(await overdue.count()).toBe(Math.min(books!.late, 5) + 1)
  expect(await list.innerText()).toMatch(
    new RegExp(`${books!.late} overdue invoices — .* \\(oldest ${books!.oldest}d past due\\)`),
  )
  await list.getByRole('button', { name: 'Chase →' }).click()
  expect(await page.locator('.view.active').getAttribute('id')).toBe('view-invoices')
})

test('the command center counts cash, crew and jobs as the books do', async () => {
  // Settled without a payment of its own.
  const [marked] = await backend.sql(
    `select id, amount::float from invoices where owner = $1 and status = 'unpaid' and amount_paid = 0 order by issued_on desc limit 1`,
    [firm],
  )
  // Has to come before the books are read, so that the amount owed no longer contains this
  // invoice.
  await backend
    .client('bookkeeper')
    .rpc('mark_invoice_paid', { p_invoice: marked!.id, p_method: 'Cash', p_paid_on: day(0) })
  const [books] = await backend.sql(
    `select (select sum(amount)::float from (
         select amount, paid_on from invoice_payments where owner = $1
         union all select amount, received_on from sales_receipts where owner = $1 and source_invoice_id is null) came
       where to_char(paid_on, 'YYYY-MM') = $2) as collected,
       (select sum(amount)::float from expenses where client_id = $1 and approved is distinct from false and to_char(spent_on, 'YYYY-MM') = $2) as spent,
       (select sum(amount - amount_paid)::float from invoices where owner = $1 and status = 'unpaid') as owed,
       (select sum(amount)::float from estimates where owner = $1 and status = 'sent') as quoted`,
    [firm, day(0).slice(0, 7)],
  )
  // Somebody must be clocked in for the crew member to be listed as working; the id is kept to
  // delete the entry further down.
  const [shift] = await backend.sql(
    'insert into time_entries (worker, employer, clock_in) values ($1, $2, now()) returning id',
    [idOf('crew'), firm],
  )
  const page = await openHome('bookkeeper')
  await page.getByRole('link', { name: 'Command center' }).click()
  await page.getByRole('heading', { name: 'On the clock now' }).waitFor()
  // The marked invoice has no row among the payments, so its amount is added by hand. A sum over
  // no rows is null in SQL, hence the zeros for a month without receipts or expenses.
  expect(await figures(page, '#cmd-root')).toMatchObject({
    'Collected this month': money((books!.collected ?? 0) + marked!.amount),
    'Spent this month': money(books!.spent ?? 0),
    'Money to chase': money(books!.owed),
    'Open quotes (pipeline)': money(books!.quoted),
  })
  const working = (name: string) => page.getByRole('listitem').filter({ hasText: name }).first()
  expect(await working('Marc Tremblay').innerText()).toContain('Hot water tank leaking')
  // Messages reach only those who sign in.
  expect(await working('Marc Tremblay').getByRole('button').count()).toBe(0)
  expect(await working('Sam Okafor').getByRole('button').getAttribute('data-chat-dm')).toBe(idOf('crew'))
  // Takes the open shift away again, since later tests use the same database.
  await backend.sql('delete from time_entries where id = $1', [shift!.id])
  await expectAccessible(page)
  await page.getByRole('button', { name: 'Crew time & approvals →' }).click()
  expect(await page.locator('.view.active').getAttribute('id')).toBe('view-team-time')
})

test('what can’t be read is no zero, and takes nothing else with it', async () => {
  // Starts on another page so that the routes below are in place before the dashboard sends its
  // first request.
  const page = await openPage(backend, 'quote.html', {
    as: 'owner',
    expectedErrors: /status of 500|could not be read/,
  })
  await page.route(/rest\/v1\/(invoices\?|rpc\/(sales_and_expenses|invoice_sums|open_work|command_center))/, (route) =>
    route.fulfill({ status: 500, json: { message: 'down' } }),
  )
  // Lets the real answer through and blanks only the invoices in it. The jobs and quote requests
  // in the same answer stay, which is how the test can tell a partial failure from a total one.
  await page.route(/rpc\/console_start/, async (route) => {
    const response = await route.fetch()
    const start = await response.json()
    await route.fulfill({ response, json: { ...start, today: { ...start.today, invoices: null } } })
  })
  await page.goto(`${backend.url}/app/dashboard.html`)
  const home = page.locator('#command-center')
  await home.getByText('Not everything could be loaded').waitFor()
  // A dash stands for a figure that could not be read; the jobs still come as digits.
  expect(await figures(page, '#command-center')).toMatchObject({
    Outstanding: '—',
    'This month': '—',
    'Jobs today': expect.stringMatching(/^\d+$/),
  })
  expect(await home.getByText('Quote request waiting').count()).toBe(2)
  expect(await home.getByText(/^Invoice .* overdue$/).count()).toBe(0)
  await page.locator('#topexp-list').getByText('These figures could not be loaded').waitFor()
  expect(await page.innerText('#sxe-sales')).toBe('—')
  await page.getByRole('link', { name: 'Command center' }).click()
  await page.locator('#cmd-root').getByText('These figures could not be loaded').waitFor()
  // With no figures at all there must be no tiles either, as a tile with a zero would read as a
  // fact.
  expect(await page.locator('#cmd-root .tile').count()).toBe(0)
})

test('of overlapping builds the last one stands, and the list in it keeps working', async () => {
  const page = await openHome()
  let release = () => {}
  // The promise runs its function at once, so release is the real resolver before any request can
  // wait on it.
  const released = new Promise<void>((resolve) => (release = resolve))
  await page.route(/rpc\/business_today/, async (route) => {
    // Holds back only the requests that name the other business. The build started first thereby
    // ends last, which is the order that could overwrite the newer one.
    if (route.request().postData()!.includes(otherFirm)) await released
    await route.continue()
  })
  // A handle to the element itself, not a selector: it shows later that this very list is still in
  // the document and was not replaced by a new one.
  const list = await page.locator('#action-needed').elementHandle()
  // Starts a build for the other business, then one for the right business, without a pause
  // between them. The first promise is stored on window and not returned or awaited, because it
  // can't settle until release is called and the test would hang here.
  await page.evaluate((other) => {
    const business = window.__effTenant
    window.__effTenant = other
    const overtaken = window.WF.refreshCommandCenter!()
    window.__effTenant = business
    Object.assign(window, { overtaken })
    return window.WF.refreshCommandCenter!()
  }, otherFirm)
  release()
  // The overtaken build has to be over before the check, or the check would pass merely because
  // the late answer had not arrived.
  await page.evaluate(() => (window as any).overtaken)
  expect(await page.innerText('#command-center')).toContain(known.overdueInvoice.number)
  expect(await list!.evaluate((element) => element.isConnected)).toBe(true)
  await page.getByRole('button', { name: 'Show all' }).click()
  await page.locator('#action-needed').getByRole('button', { name: 'Chase →' }).click()
  expect(await page.locator('.view.active').getAttribute('id')).toBe('view-invoices')
})

test('following up on an estimate leads to that estimate', async () => {
  const page = await openHome()
  // Exact, so that buttons whose name only contains these words are not taken.
  await page.locator('#command-center').getByRole('button', { name: 'Follow up', exact: true }).first().click()
  await page
    .getByRole('dialog', { name: /Estimate EST-/ })
    .getByText('Follow up')
    .waitFor()
})

test('“Show all” leaves nothing out, and extra work is billed where its project has it', async () => {
  // Nine approved extras, "Extra 1" to "Extra 9", make the list long enough to be folded; the last
  // of them is looked for below.
  await backend.sql(
    `insert into change_orders (employer, job_id, title, amount, status, decided_at)
     select $1, $2, 'Extra ' || n, 50, 'approved', now() - interval '90 days' from generate_series(1, 9) n`,
    [firm, known.project.id],
  )
  // Approved is false and not null, which makes this a receipt that still awaits approval.
  await backend.sql(`insert into expenses (client_id, amount, spent_on, approved) values ($1, 9, $2, false)`, [
    firm,
    day(0),
  ])
  const page = await openHome()
  const receipts = page.getByText(/receipts? from the field awaiting approval/)
  expect(await receipts.isVisible()).toBe(false)
  await page.getByRole('button', { name: 'Show all' }).click()
  await receipts.waitFor()
  await page.getByRole('listitem').filter({ hasText: 'Extra 9' }).getByRole('button', { name: 'Bill it →' }).click()
  await page.getByRole('heading', { name: known.project.name }).waitFor()
  await page.locator('#co-list tr', { hasText: 'Extra 9' }).getByRole('button', { name: 'Bill', exact: true }).waitFor()
  // The underscore in LIKE matches exactly one character, which covers the nine titles.
  await backend.sql(`delete from change_orders where title like 'Extra _'`)
})

test('whoever comes back to the overview finds it as it is now, and without a signal as it was', async () => {
  const page = await openHome('other', { expectedErrors: /Failed to load resource/ })
  const home = page.locator('#command-center')
  // Leaves for another view and returns through the menu, without reloading the page.
  const comeBack = async () => {
    await goTo(page, 'Quote requests')
    await page.getByRole('link', { name: 'Overview' }).click()
  }
  // Both rows are written after the page has loaded, so they can only show if coming back reads
  // again.
  await backend.sql(
    `insert into quote_requests (owner, customer_name, email, service) values ($1, 'Ida Marsh', 'ida@example.com', 'Hedge')`,
    [otherFirm],
  )
  await backend.sql('insert into expenses (client_id, amount, spent_on) values ($1, 4321, $2)', [otherFirm, day(0)])
  await comeBack()
  await home.getByText('Quote request waiting: Hedge').waitFor()
  await page.locator('#topexp-list').getByText('$4,321.00').first().waitFor()
  await page.route('**/rest/v1/**', (route) => route.abort())
  await comeBack()
  await home.getByText('What you see here may be out of date.').waitFor()
  // The earlier content must outlast the failed read, with the notice beside it and not in its
  // place.
  expect(await home.getByText('Quote request waiting: Hedge').count()).toBe(1)
})

test('a team member meets work, and no money', async () => {
  await hideMoney(backend)
  const page = await openHome('office')
  // Compares the labels in their order, so a money tile would fail it wherever it stood.
  expect(Object.keys(await figures(page, '#command-center'))).toEqual(['Jobs today', 'Need attention'])
  expect(await page.innerText('#command-center')).not.toMatch(/\$|Estimate|Quote EST|Invoice/)
  // The onboarding card draws nothing for an empty list of steps, since every() holds for one.
  expect(await page.locator('#onboarding-card').innerText()).toBe('')
})

test('a new business is led through its first steps and the province is asked for until it is set', async () => {
  const young = idOf('young business')
  await backend.sql(`insert into private.profiles (id, role, business) values ($1, 'client', 'Young & Co')`, [young])
  await backend.sql('insert into owner_accounts (owner_user, client_id) values ($1, $2)', [firm, young])
  // The logo alone completes the company step, as either a name or a logo will do. That is the 1
  // in "1 of n done"; n depends on which views the user has.
  await backend.sql(
    `insert into client_settings (client_id, industry_pack, logo_url) values ($1, 'trade', 'logo.png')`,
    [young],
  )
  const page = await openPage(backend, `dashboard.html?as=${young}`, { as: 'owner' })
  const steps = page.locator('#onboarding-card')
  await steps.getByText(/1 of \d done/).waitFor()
  const province = page.locator('#action-needed').getByText("Your province isn't set")
  await province.waitFor()
  expect(await page.getByText('Nothing needs you right now.').isVisible()).toBe(false)
  // Slows the settings down by 700 ms, so the button is followed before they arrive and the focus
  // still has to end up on the province.
  await page.route('**/client_settings*', async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 700))
    await route.continue()
  })
  await page.getByRole('button', { name: 'Set province →' }).click()
  await page.locator('#cset-province:focus').waitFor()
  await page.getByRole('link', { name: 'Overview' }).click()
  await backend.sql(`update client_settings set province = 'Alberta' where client_id = $1`, [young])
  // The page keeps its own copy of the settings, so the province is set there as well as in the
  // database. Push is reported as unsupported, or the offer of alerts could keep the list from
  // being empty.
  await page.evaluate((business) => {
    window.WF.pushState = () => ({ supported: false, permission: 'default' })
    window.__clientSettings![business]!.province = 'Alberta'
    return window.WF.renderActionNeeded!(business)
  }, young)
  await province.waitFor({ state: 'detached' })
  await page.getByText('Nothing needs you right now.').waitFor()
  await steps.getByRole('button', { name: 'Hide' }).click()
  await page.reload()
  // Waits until the overview has been built again, so the empty card below is not just one that
  // has had no time to fill.
  await page.locator('#action-needed[data-built]').waitFor({ state: 'attached' })
  expect(await steps.innerText()).toBe('')
})

test('alerts are offered until the device has answered', async () => {
  const page = await openHome()
  const list = page.locator('#action-needed')
  // Stands in for the browser's permission prompt: push is supported and undecided, and enabling
  // it is refused.
  await page.evaluate(() => {
    window.WF.pushState = () => ({ supported: true, permission: 'default' })
    window.WF.enablePush = async () => ({ ok: false, reason: 'denied' })
    return window.WF.renderActionNeeded!(window.__effTenant!)
  })
  await list.getByRole('button', { name: 'Turn on →' }).click()
  await page.getByText('Notifications are blocked for this site').waitFor()
  expect(await list.getByText('on this device').count()).toBe(0)
})

test('an amount in millions stays within its tile on a phone', async () => {
  const page = await openHome('owner', PHONE)
  // Measures a range around the text, because the box of an element can end at the tile while its
  // text runs on beyond it. The result is the space in pixels left between the text and the tile's
  // right edge.
  const room = await page.locator('#exp-total').evaluate(async (figure) => {
    figure.textContent = 'KSh 126,165,250.00'
    await new Promise(requestAnimationFrame)
    const text = document.createRange()
    text.selectNodeContents(figure)
    return figure.closest('.tile')!.getBoundingClientRect().right - text.getBoundingClientRect().right
  })
  expect(room).toBeGreaterThan(0)
})

test('charts take the colours of the theme', async () => {
  const page = await openHome('owner', { colorScheme: 'light' })
  const drawn = () => page.evaluate(() => document.querySelector<HTMLCanvasElement>('#sxe-chart')!.toDataURL())
  await page.locator('#sxe-chart').scrollIntoViewIfNeeded()
  // The chart is drawn some time after it scrolls into view. Polling for the size of the image
  // keeps a nearly empty canvas from being taken as the light reference.
  await expect.poll(async () => (await drawn()).length).toBeGreaterThan(5000)
  const light = await drawn()
  await page.evaluate(() => window.WF.setTheme('dark'))
  await expect.poll(drawn).not.toBe(light)
  // Also for whoever asks for less motion.
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await page.evaluate(() => window.WF.setTheme('light'))
  // Back in the light theme the image must equal the first one exactly, so any leftover dark
  // colour would show.
  await expect.poll(drawn).toBe(light)
})

test.each([
  ['a desk', {}],
  ['a phone in the dark', { ...PHONE, colorScheme: 'dark' as const }],
])('the overview is accessible on %s and doesn’t move once it shows', async (_where, options) => {
  const page = await openHome('owner', options)
  // Movement is judged after the network has gone quiet, so that panels filled by late answers
  // count too.
  await page.waitForLoadState('networkidle')
  expect(await whatMoved(page)).toEqual([])
  await expectAccessible(page)
})

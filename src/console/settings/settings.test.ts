/*
 * Drives the settings page in a browser against one running backend and compares what the page
 * says with what the database holds. `openSettings` opens the page for a chosen person, `section`
 * moves within it and `stored` reads the business's row afresh. Several tests change that row by
 * SQL while the page is open, to prove that saving one thing doesn't write back old values of
 * others. The tests share the backend and the business `firm`, so those that need a certain start
 * set it first.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { tokenOf as linkTo } from '../../../backend/seed/settings'
import { firm, idOf } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { loseNextAnswer, type OpenOptions, openPage, PHONE } from '../../../tests/browser'

let backend: TestBackend
// Started once for the whole file: what one test writes is still there for the next.
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

async function openSettings(options: OpenOptions = {}, query = ''): Promise<Page> {
  // The options come last, so a test can replace `owner` with somebody else.
  const page = await openPage(backend, `dashboard.html${query}#view-settings`, { as: 'owner', ...options })
  // `attached` is enough, because the form may lie in a section that isn't shown; its enabled
  // fieldset is the sign to go on.
  await page.locator('#pref-form fieldset:enabled').waitFor({ state: 'attached' })
  return page
}

const section = (page: Page, name: string) => page.locator('#settings-nav').getByRole('link', { name }).click()
/**
 * Asked of the database each time, so that a check never rests on what the page believes.
 */
const stored = async () => (await backend.sql('select * from client_settings where client_id = $1', [firm]))[0]!

test('any setting is found by a word, and saving it leaves all others as they are by now', async () => {
  const page = await openSettings()
  await page.getByLabel('Find a setting').fill('pigeons')
  await page.getByText('No setting is called that.').waitFor()
  // There is only the message and no option to move to; the key must not spoil the search that
  // follows.
  await page.keyboard.press('ArrowDown')
  await page.getByLabel('Find a setting').fill('payment terms')
  await page.getByRole('option', { name: 'Default payment terms' }).click()
  // `:focus` is part of the check: choosing the option has to put the cursor into the field
  // itself. The spaces around the text must be gone when it is stored.
  await page.locator('#pref-terms:focus').fill(' Net 10 ')
  await page.getByLabel('Invoice prefix').fill('')
  // Invoices are written meanwhile, and the business moves.
  await backend.sql(`update client_settings set next_invoice_no = 900, city = 'Banff' where client_id = $1`, [firm])
  await page.getByRole('button', { name: 'Save preferences' }).click()
  await page.getByText('Preferences saved ✓').waitFor()
  // The form was filled before the number became 900. Had it sent all its fields, the older number
  // would be back. The emptied prefix is stored as an empty text, not as null.
  expect(await stored()).toMatchObject({ default_terms: 'Net 10', invoice_prefix: '', next_invoice_no: 900 })
  const next = page.getByLabel('Next invoice #')
  expect(await next.inputValue()).toBe('900')
  // 12 lies below the 900 that is stored, so it isn't taken: the form says so and shows 900 again.
  await next.fill('12')
  await backend.sql(`update client_settings set date_format = 'DD/MM/YYYY' where client_id = $1`, [firm])
  await page.getByRole('button', { name: 'Save preferences' }).click()
  await page.getByText('numbering goes on as shown').waitFor()
  expect(await next.inputValue()).toBe('900')

  await page.getByLabel('Country & currency').selectOption('Ireland')
  await page.getByRole('button', { name: 'Save preferences' }).click()
  // One choice sets both country and currency, while the city and the date format that were
  // changed behind the page stay. The row is polled, since a message from an earlier save could
  // still be on the page.
  await expect.poll(stored).toMatchObject({
    country: 'Ireland',
    currency: 'EUR',
    city: 'Banff',
    date_format: 'DD/MM/YYYY',
  })
  await section(page, 'Organization profile')
  await page.getByRole('button', { name: 'Company profile' }).click()
  // This field belongs to another form, which has to follow the new country without a reload.
  await expect.poll(() => page.locator('#cset-country').inputValue()).toBe('Ireland')
})

test('whoever only chooses a primary trade runs a single one, as the form says, and hires without being asked for it', async () => {
  // Starts from a business that has chosen neither a mode nor a trade.
  await backend.sql('update client_settings set trade_mode = null, primary_trade = null where client_id = $1', [firm])
  const page = await openSettings()
  await section(page, 'Numbering & defaults')
  await page.getByLabel('Primary trade').selectOption('Plumber')
  await page.getByRole('button', { name: 'Save preferences' }).click()
  await page.getByText('Preferences saved ✓').waitFor()
  // Only the trade was picked, yet the mode is stored with it.
  expect(await stored()).toMatchObject({ trade_mode: 'single', primary_trade: 'Plumber' })
  await page.reload()
  await expect.poll(() => page.evaluate(() => window.__tradeMode)).toBe('single')
  // The form for a new worker starts with the primary trade already chosen.
  expect(await page.locator('#worker-trade').evaluate((field: HTMLSelectElement) => field.value)).toBe('Plumber')
})

test('a business that no homeowner knows yet finds its settings, too', async () => {
  const page = await openPage(backend, 'dashboard.html#view-settings', { as: 'other' })
  // Waits until the notice for an empty list is no longer hidden, though its section needn't be
  // the one on the screen.
  await page.locator('#hoc-empty:not([hidden])').waitFor({ state: 'attached' })
  await page.getByLabel('Find a setting').fill('connections')
  // Several options may bear this name, as a section and a heading in it can be called the same;
  // one is enough.
  await page.getByRole('option', { name: 'Homeowner connections' }).first().waitFor()
})

test('a logo that was chosen at this machine’s own address shows at any other that the server has', async () => {
  const page = await openSettings()
  await section(page, 'Organization profile')
  await page.getByRole('button', { name: 'Branding' }).click()
  await page.getByLabel('Logo').setInputFiles('public/static/logo-192.png')
  await page.getByRole('button', { name: 'Save branding' }).click()
  await page.getByText('Branding saved ✓').waitFor()
  // Both names lead to the same machine, but to a browser they are different origins. So the
  // invoice shows whether the logo depends on the address at which it was chosen.
  const elsewhere = backend.url.replace('localhost', '127.0.0.1')
  const invoice = await openPage(backend, `${elsewhere}/app/share.html?t=${linkTo('invoice 467')}`)
  const logo = invoice.locator('.inv-from img')
  await logo.waitFor()
  // A broken image is an element too, but its natural width is 0. The 192 of the chosen file
  // proves that the picture itself has arrived.
  await expect.poll(() => logo.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(192)
})

test('an industry and hidden modules change the menu at once, and the books are locked', async () => {
  const page = await openSettings(PHONE)
  // The arrow keys pass by General Contractor, which is saved first.
  await page.getByLabel('Your industry').evaluate((picker: HTMLSelectElement) => {
    // Both changes are sent in one go, so the second comes before the first can have been
    // answered. The last one has to win, in the message as in the database.
    for (const code of ['gc', 'cleaning']) {
      picker.value = code
      picker.dispatchEvent(new Event('change', { bubbles: true }))
    }
  })
  await page.getByText('the app now speaks “Cleaning').waitFor()
  expect((await stored()).industry_pack).toBe('cleaning')
  await section(page, 'Modules & lock')
  await page.locator('#mod-form').getByLabel('Documents').uncheck()
  // Another module is hidden after the page has read the settings. Unticking Documents must add to
  // that list, not replace it: `view-reports` and `view-documents` are both expected at the end.
  await backend.sql(`update client_settings set hidden_modules = '{view-reports}' where client_id = $1`, [firm])
  await page.getByRole('button', { name: 'Save modules' }).click()
  await page.getByText('Saved ✓ — refresh to update your menu.').waitFor()
  const entry = (view: string) => page.locator(`.side-menu li:has(> [data-view="${view}"])`)
  // The inline style is read, because on a phone the menu may be closed and its entries out of
  // sight anyway.
  expect(await entry('view-documents').getAttribute('style')).toContain('none')
  await page.getByRole('button', { name: 'Lock period' }).click()
  await expectAccessible(page, '#view-settings')
  await page.getByLabel('Lock books on or before').fill('2025-12-31')
  await page.getByRole('button', { name: 'Save lock' }).click()
  await page.getByText('Books locked on/before 2025-12-31 ✓').waitFor()
  await page.getByRole('button', { name: 'Clear lock' }).click()
  await page.getByText('Lock cleared ✓').waitFor()
  expect(await stored()).toMatchObject({ lock_date: null, hidden_modules: ['view-reports', 'view-documents'] })
})

test('lists keep what others add to them', async () => {
  // Null means that the business has no list of its own yet.
  await backend.sql(
    `update client_settings set industry_pack = 'trade', expense_categories = null where client_id = $1`,
    [firm],
  )
  const page = await openSettings()
  await section(page, 'Expense categories')
  const message = page.locator('#expcat-msg')
  const add = async (name: string) => {
    await page.getByLabel('New category').fill(name)
    await page.getByRole('button', { name: 'Add category' }).click()
  }
  await add('')
  await expect.poll(() => message.innerText()).toBe('Enter a category name.')
  await add('Fuel')
  await expect.poll(() => message.innerText()).toBe('Category added ✓')
  await backend.sql(`update client_settings set expense_categories = '{Fuel,Permits}' where client_id = $1`, [firm])
  await add('fuel')
  // Permits was added only in the database. Its row shows that adding starts from the stored list
  // and not from the one on the page.
  await page.locator('#expcat-list').getByText('Permits').waitFor()
  await add('Fuel')
  await expect.poll(() => message.innerText()).toBe('Already in the list.')
  // The page reads the settings again with each form that is saved.
  await backend.sql(
    `update client_settings set expense_categories = '{Tools,Fuel,Permits,fuel}' where client_id = $1`,
    [firm],
  )
  // `requestSubmit` sends the submit event that a plain `submit` would skip, and it needs no
  // visible button.
  await page.evaluate(() => document.querySelector<HTMLFormElement>('#look-form')!.requestSubmit())
  await page.locator('#look-msg.ok').waitFor({ state: 'attached' })
  await page.locator('#expcat-list tr', { hasText: 'Permits' }).getByRole('button').click()
  // Only Permits goes. Tools, which came from elsewhere, stays, and so does `fuel` beside `Fuel`:
  // entries that differ in case are kept apart.
  await expect.poll(async () => (await stored()).expense_categories).toEqual(['Tools', 'Fuel', 'fuel'])
  // The pickers in the expense forms follow the list without a reload.
  expect(await page.locator('#c-exp-cat option, #c-exp-category option').allTextContents()).toContain('fuel')
})

test('a tax whose answer got lost is in the list once', async () => {
  await backend.sql(`update client_settings set custom_taxes = null where client_id = $1`, [firm])
  const page = await openSettings({ expectedErrors: /Failed to load/ })
  await section(page, 'Taxes')
  const add = async () => {
    await page.locator('#tax-name').fill('Tourism levy')
    await page.locator('#tax-pct').fill('4')
    await page.locator('#tax-form .btn').click()
  }
  // Set after the page has read its settings, so that it is the saving of the tax that gets no
  // answer.
  await loseNextAnswer(page, '**/rest/v1/client_settings*')
  await add()
  await page.locator('#tax-msg.err').waitFor()
  // The same tax is entered once more, as somebody would who saw the error. It has to count as
  // added, neither refused as a duplicate nor stored twice.
  await add()
  await page.locator('#tax-msg', { hasText: 'Tax added ✓' }).waitFor()
  // Typed as text, the rate is stored as the number 4.
  expect((await stored()).custom_taxes).toEqual([{ name: 'Tourism levy', pct: 4 }])
})

test('an invited bookkeeper signs up by the mailed link and gets her part of the business', async () => {
  const page = await openSettings()
  await section(page, 'Users')
  // A domain without a dot is refused before anybody is invited.
  await page.locator('#users-form').getByLabel('Email').fill('una@books')
  await page.getByRole('button', { name: 'Invite user' }).click()
  await page.getByText('That isn’t an email address.').waitFor()
  await page.locator('#users-form').getByLabel('Email').fill('una@books.test')
  await page.getByRole('button', { name: 'Invite user' }).click()
  await page.getByText('Invited ✓ — emailed sign-up instructions to una@books.test').waitFor()
  const link = async () => {
    // The newest mail comes first, so calling this again later shows whether another has been
    // sent.
    const [mail] = await backend.sql(
      `select body from local.outbox where recipient = 'una@books.test' order by id desc limit 1`,
    )
    // In the HTML of the mail an ampersand is escaped; it must be plain again before the link can
    // be opened.
    return /href="([^"]+)"/.exec(mail!.body)![1]!.replaceAll('&amp;', '&')
  }
  // The link reached her at her address: nothing more is mailed to her.
  const mailed = await link()
  // Requests that are refused with one of these statuses are expected on her page and don't fail
  // the test.
  const hers = await openPage(backend, mailed, { expectedErrors: /status of (400|401|403)/ })
  await hers.getByText(/in the books of/).waitFor()
  expect(await hers.getByLabel('Email').inputValue()).toBe('una@books.test')
  await hers.getByLabel('Your name').fill('Una Reid')
  await hers.getByLabel(/I agree/).check()
  // Without `exact`, any other label that contains the word would match as well.
  await hers.getByLabel('Password', { exact: true }).fill('green-pipes')
  await hers.keyboard.press('Enter')
  await hers.waitForURL('**/app/dashboard.html*')
  expect(await link()).toBe(mailed)
  await hers.getByText("You're signed in as the bookkeeper for").waitFor()
  await hers.getByRole('link', { name: 'Settings' }).click()
  await section(hers, 'Users')
  await hers.getByText('Only the account owner can manage users.').waitFor()
  // She sees the section for payments but can't press its button, and the form for inviting others
  // isn't shown to her at all.
  expect(await hers.locator('#stripe-connect-btn').isDisabled()).toBe(true)
  expect(await hers.locator('#users-form').isVisible()).toBe(false)

  // The owner's page was loaded before she signed up, so it is read again to list her by name.
  await page.reload()
  await section(page, 'Users')
  const row = page.locator('#users-list tr', { hasText: 'Una Reid' })
  await row.getByRole('button', { name: 'Deactivate' }).click()
  await row.getByText('inactive').waitFor()
  // Her session has ended with it.
  await hers.reload()
  await hers.getByRole('button', { name: 'Sign in' }).waitFor()
})

test('a business names once who referred it', async () => {
  // The affiliate may have a profile from the start, so an existing one is given this code instead
  // of failing on the duplicate.
  await backend.sql(
    `insert into affiliate_profiles (user_id, code, is_active) values ($1, 'RHYS12', true)
     on conflict (user_id) do update set code = 'RHYS12', is_active = true`,
    [idOf('affiliate')],
  )
  // A code can be added only for a while after signing up, so the account is made new.
  await backend.sql('update private.profiles set created_at = now() where id = $1', [firm])
  await backend.sql('update client_settings set referred_by_code = null where client_id = $1', [firm])
  // Somebody from the office works for the same business but doesn't own it.
  const office = await openSettings({ as: 'office' })
  await section(office, 'Referrals')
  await office.getByText('Only the account owner can add a referral code.').waitFor()
  // Nor do others take part in what the business saves by referring.
  await office.getByRole('button', { name: 'Refer & save' }).waitFor({ state: 'detached' })

  const page = await openSettings()
  await section(page, 'Referrals')
  const enter = async (code: string) => {
    await page.getByLabel('Referral code').fill(code)
    await page.getByRole('button', { name: 'Save referral' }).click()
  }
  await enter('NOBODY')
  await page.getByText("That code wasn't found").waitFor()
  // Written in small letters and with a hyphen, it still has to be found as `RHYS12`.
  await enter('rhys-12')
  await page.getByText('Saved ✓ — your referrer will get credit.').waitFor()
  // After a reload the name can only come from what was stored, not from the form that was just
  // sent.
  await page.reload()
  await section(page, 'Referrals')
  await page.getByText('You were referred by RHYS12').waitFor()
})

test('an agent connects card payments for the client whose settings are open', async () => {
  await backend.sql(
    `update client_settings set stripe_account_id = null, stripe_charges_enabled = false where client_id = $1`,
    [firm],
  )
  // The agent signs in as themselves; `as` in the address names the client whose settings are
  // opened.
  const page = await openSettings({ as: 'agent' }, `?as=${firm}`)
  await section(page, 'Online payments')
  await page.getByText('Not connected').waitFor()
  await page.locator('#stripe-connect-btn').click()
  // Any page other than the dashboard will do: it shows that the button led away to the provider.
  await page.waitForURL((url) => !url.pathname.endsWith('dashboard.html'))
  // Pressing the first button there leads back with `connected` in the address, from which the
  // message below is chosen.
  await page.getByRole('button').first().click()
  await page.getByText('✓ Stripe connected — you can now take card payments.').waitFor()
  expect(await stored()).toMatchObject({ stripe_charges_enabled: true })
  const [own] = await backend.sql('select stripe_account_id from client_settings where client_id = $1', [idOf('agent')])
  // The account must land with the client, not with the agent who connected it. A missing row and
  // an empty column both count as none.
  expect(own?.stripe_account_id ?? null).toBeNull()
})

test('an export holds every record, and one that failed says so', async () => {
  const page = await openSettings({ expectedErrors: /503/ })
  await section(page, 'Data & export')
  // The wait for the download begins along with the click; begun after it, a quick download could
  // be missed.
  const [download] = await Promise.all([page.waitForEvent('download'), page.getByText('Export invoices').click()])
  const lines = (await readFile((await download.path())!, 'utf8')).split('\n')
  // Postgres counts in `bigint`, which drivers often hand over as text; the cast makes it a number
  // to calculate with.
  const [{ count }] = (await backend.sql('select count(*)::int from invoices where owner = $1', [firm])) as [
    { count: number },
  ]
  expect(lines[0]).toBe('"Number","Customer","Issued","Due","Amount","Paid","Status"')
  // One line for the headings and one for each invoice. A line break at the end would give one
  // more, empty, and fail here.
  expect(lines).toHaveLength(count + 1)
  expect(lines.some((line) => line.endsWith('"overdue"'))).toBe(true)
  // From here on only requests for customers are answered with an error, after the export of
  // invoices has already succeeded.
  await page.route('**/rest/v1/customers*', (route) => route.fulfill({ status: 503, json: { message: 'Busy' } }))
  await page.getByText('Export customers').click()
  await page.getByText('The export failed').waitFor()
})

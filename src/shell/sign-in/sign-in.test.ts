/*
 * Drives the sign-in, sign-up, reset and invitation pages in a browser against a test backend, and
 * checks what people read, where they land and what the database holds afterwards. One backend
 * serves the whole run, so what a test changes is what later ones find: the reset test gives lead
 * another password, so the test that signs lead in with PASSWORD has to come before it. Tests that
 * go through open meet a bare page in place of a console, where the address reached is the proof;
 * a few call openPage directly and get the real pages. Mails are read from the backend's outbox
 * table.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { expectAccessible } from '../../../tests/accessibility'
import { idOf, PASSWORD, startBackend, type TestBackend } from '../../../tests/backend'
import { loseNextAnswer, type OpenOptions, openPage, PHONE } from '../../../tests/browser'

let backend: TestBackend
// The void keeps the hook from handing the backend to Vitest, which looks at what beforeAll
// returns for a teardown function.
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

/** What the browser says by itself about a refused request. */
const REFUSED = /status of (4\d\d|500)/

/** A sign-in page; the consoles behind it are only addresses here. */
async function open(path: string, options: OpenOptions = {}): Promise<Page> {
  // Starting on the terms page leaves time to put the route below in place before a sign-in page
  // can send anybody on. A caller's expectedErrors replaces REFUSED rather than adding to it, so
  // such a test has to list the refused statuses again.
  const page = await openPage(backend, '/terms', { expectedErrors: REFUSED, ...options })
  // The name must be followed directly by .html: /app/worker.html gets the bare page, while
  // /app/worker-login.html still comes from the backend. The empty data: icon spares a request for
  // a favicon.
  await page.route(/\/app\/(dashboard|worker|admin|boss|agency|affiliate\w*)\.html/, (route) =>
    route.fulfill({
      contentType: 'text/html',
      body: '<!doctype html><title>Console</title><link rel="icon" href="data:,">',
    }),
  )
  await page.goto(`${backend.url}/app/${path}`)
  return page
}

/**
 * Returns right after Enter, without waiting for an answer, so the caller waits for the address or
 * message it expects. It also fills and sends the sign-up forms, whose other fields have to be
 * filled before the call.
 */
async function signIn(page: Page, email: string, password = PASSWORD): Promise<void> {
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.keyboard.press('Enter')
}

/** The address behind the button of the newest mail to somebody. */
async function mailedLink(to: string): Promise<string> {
  // Takes the highest id, so it has to be called after the page has confirmed that a mail was
  // sent; otherwise it finds an older mail or none.
  const [mail] = await backend.sql('select body from local.outbox where recipient = $1 order by id desc limit 1', [to])
  // In the mail's HTML the link's parameters are joined by &amp;amp; and have to become plain &
  // again, or the second parameter would reach the server under a wrong name.
  return /href="([^"]+verify[^"]+)"/.exec(mail!.body)![1]!.replaceAll('&amp;', '&')
}

/** Opens it, and presses the button on the page behind it. */
async function follow(page: Page, link: string): Promise<void> {
  await page.goto(link)
  await page.getByRole('main').getByRole('button').click()
}

/**
 * A page can hold several status elements, and Playwright refuses to read text from a locator that
 * matches more than one, hence the first. The locator is resolved anew at each use.
 */
const message = (page: Page) => page.getByRole('status').first()

test('a new owner signs up with a province, confirms by mail and lands in the console with it', async () => {
  // Both parameters have to outlive the sign-up and the mailed link: ref ends up in the settings
  // as RHYS7, although it is written here in small letters with a hyphen, and goto waits in the
  // tab's memory for the console.
  const page = await open('?ref=rhys-7&goto=view-tasks')
  await backend.sql(
    `insert into affiliate_profiles (user_id, code) values ($1, 'RHYS7')
     on conflict (user_id) do update set code = excluded.code, is_active = true`,
    [idOf('affiliate')],
  )
  await page.getByRole('link', { name: 'Create an account' }).click()
  await page.getByLabel('Business name').fill('Juniper Plumbing')
  await page.getByLabel('Email').fill('ana@juniper.test')
  await page.getByLabel('Password', { exact: true }).fill('green-pipes')
  const submit = page.getByRole('button', { name: 'Create account' })
  // The form is sent three times on purpose. The first is held up by the missing agreement, the
  // second by the missing province, and only the third creates the account.
  await submit.click()
  await page.getByText('Please agree to the Terms of Service and Privacy Policy to create your account.').waitFor()
  await page.getByLabel(/I agree/).check()
  await submit.click()
  await page.getByText('Please choose your province — it sets up your GST/PST').waitFor()
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('province')
  await expectAccessible(page)
  // Labels match by part of their text, and this one goes on after the bracket, as in “Province
  // (sets up your sales tax)”.
  await page.getByLabel('Province (').selectOption('AB')
  await submit.click()
  await page.getByText('Account created — check your email to confirm, then sign in.').waitFor()
  expect(await page.getByLabel('Business name').inputValue()).toBe('Juniper Plumbing')

  await follow(page, await mailedLink('ana@juniper.test'))
  await page.waitForURL('**/app/dashboard.html')
  // The bare console reads nothing from storage, so wf_goto is still there to be seen. The
  // referral code must be gone from localStorage by now, as it has been written to the account.
  expect(await page.evaluate(() => [sessionStorage.getItem('wf_goto'), localStorage.getItem('zb_ref')])).toEqual([
    'view-tasks',
    null,
  ])
  // The country needs its prefix because profiles has a column of that name, too.
  const settings = await backend.sql(
    `select business_name, s.country, currency, province, referred_by_code from client_settings s
     join profiles on id = client_id where email = 'ana@juniper.test'`,
  )
  // Comparing the whole list also proves that there is exactly one settings row. The test picks no
  // country, so Canada is the one that the form proposed.
  expect(settings).toEqual([
    {
      business_name: 'Juniper Plumbing',
      country: 'Canada',
      currency: 'CAD',
      province: 'AB',
      referred_by_code: 'RHYS7',
    },
  ])
})

// A language without a region, as in the last row, is proposed Canada and therefore asked for a
// province; en-US is asked for the country alone.
test.each([
  ['en-CA', 'Canada', ['Country (where your business is based)', 'Province (sets up your sales tax)']],
  ['en-US', 'United States', ['Country (where your business is based)']],
  ['en', 'Canada', ['Country (where your business is based)', 'Province (sets up your sales tax)']],
])('with a browser in %s the sign-up proposes %s and asks for %j', async (locale, country, asked) => {
  const page = await open('index.html', { locale })
  await page.getByRole('link', { name: 'Create an account' }).click()
  // The province field stays in the page when it isn't asked for, so the locator counts visible
  // labels only.
  const labels = page.locator('#country-field, #province-field').locator('label:visible')
  expect(await labels.allTextContents()).toEqual(asked)
  expect(await page.getByLabel('Country (').inputValue()).toBe(country)
  // Only the row for en goes on to change the country. Choosing Ireland must take the province
  // question away, which leaves the first of the two labels.
  if (locale !== 'en') return
  await page.getByLabel('Country (').selectOption('Ireland')
  expect(await labels.allTextContents()).toEqual(asked.slice(0, 1))
})

test('each person is sent to their console, and turned away at the wrong door', async () => {
  // An agent who is on a crew, too, still clocks in.
  await backend.sql('update private.profiles set is_agency = true where id = $1', [idOf('lead')])
  // Each row is a door, a person and the console they must reach. The last one shows that office
  // staff at the crew's door are sent on to the dashboard, whereas the owner is turned away there,
  // as the list further down says.
  const cases = [
    ['index.html', 'owner', 'dashboard'],
    ['index.html', 'office', 'dashboard'],
    ['index.html', 'admin', 'admin'],
    ['index.html', 'boss', 'admin'],
    ['worker-login.html', 'crew', 'worker'],
    ['worker-login.html', 'lead', 'worker'],
    ['worker-login.html', 'office', 'dashboard'],
  ] as const
  for (const [door, who, home] of cases) {
    const page = await open(door)
    await signIn(page, `${who}@demo.test`)
    await page.waitForURL(`**/app/${home}.html`)
    // The held session opens the same console at once.
    await page.goto(`${backend.url}/app/${door}`)
    // This is a second arrival: the goto above has left the console, so the same address can only
    // be reached again by the door sending the held session on.
    await page.waitForURL(`**/app/${home}.html`)
  }
  const turnedAway = [
    ['index.html', 'crew', 'This portal is for Clients only. Crew members please sign in via the Worker Portal →'],
    [
      'worker-login.html',
      'owner',
      'This portal is for Crew Members only. Clients please sign in via the Client Portal →',
    ],
  ] as const
  for (const [door, who, text] of turnedAway) {
    const page = await open(door)
    await signIn(page, `${who}@demo.test`)
    await page.getByText('This portal is for').waitFor()
    // textContent reads once and doesn't retry, so the wait above has to find the message first.
    // The full text is compared because it includes the way to the right door.
    expect(await message(page).textContent()).toBe(text)
    // supabase-js keeps its session under a key ending in auth-token. None may be left, or the
    // next visit to the door would find the refused person signed in.
    expect(await page.evaluate(() => Object.keys(localStorage).filter((key) => key.endsWith('auth-token')))).toEqual([])
  }
})

test('who signs in before the code of a slow page has arrived comes in once it has', async () => {
  const page = await open('worker-login.html')
  // The promise runs its function at once, so arrive already holds the real resolve when the next
  // statement runs; the empty function only satisfies the type.
  let arrive = () => {}
  const code = new Promise<void>((resolve) => (arrive = resolve))
  // Every script of the page waits for the same promise, so the form is visible and can be sent
  // while none of its code has run.
  await page.route('**/app/assets/*.js', async (route) => {
    await code
    await route.continue()
  })
  // Waiting for the load event would hang here, since the held scripts delay it until arrive is
  // called further down.
  await page.reload({ waitUntil: 'commit' })
  await signIn(page, 'crew@demo.test')
  // The busy mark proves that Enter was noticed before the code came. Without this wait the
  // scripts could be let go first, and the test would show an ordinary sign-in.
  await page.getByRole('button', { name: 'Sign in' }).and(page.locator('[aria-busy]')).waitFor()
  arrive()
  await page.waitForURL('**/app/worker.html')
})

// Uses openPage directly, as the real worker console has to open the view; the bare page of open
// has no view-tasks.
test('a notice that was opened while signed out leads to what it was about after the sign-in', async () => {
  const page = await openPage(backend, 'worker.html?goto=view-tasks', PHONE)
  await page.waitForURL('**/worker-login.html')
  await signIn(page, 'crew@demo.test')
  await page.locator('#view-tasks.active').waitFor()
})

// Both the as parameter and the part after # have to come through the sign-in page unchanged,
// since one names whose books they are and the other the view.
test('an agent who has to sign in first comes to the books that a notice was about', async () => {
  const page = await openPage(backend, `dashboard.html?as=${idOf('agent')}#view-invoices`)
  await page.waitForURL('**/index.html')
  await signIn(page, 'agent@demo.test')
  await page.waitForURL(`**/dashboard.html?as=${idOf('agent')}#view-invoices`)
})

test('a wrong password, an unknown address, a lost connection and a new release keep what was typed', async () => {
  const page = await open('index.html', { expectedErrors: /status of 400|ERR_INTERNET|Failed to fetch/ })
  // Both addresses get the same words, so the answer doesn't tell whether an account exists.
  for (const email of ['owner@demo.test', 'nobody@demo.test']) {
    await signIn(page, email, 'not-the-one')
    await page.getByText('Invalid login credentials').waitFor()
  }
  await page.context().setOffline(true)
  await page.getByRole('button', { name: 'Sign in' }).click()
  await page.getByText('Something went wrong. Check your connection').waitFor()
  await page.context().setOffline(false)
  // The first visit's worker takes over, then that of a new release.
  for (const _worker of ['first', 'next'])
    await page.evaluate(() => void navigator.serviceWorker.dispatchEvent(new Event('controllerchange')))
  // A reload that must not happen can't be waited for, so the test gives it 300 ms. Without the
  // pause the fields would be read before a reload could empty them.
  await page.waitForTimeout(300)
  expect(await page.getByLabel('Email').inputValue()).toBe('nobody@demo.test')
  expect(await page.getByLabel('Password', { exact: true }).inputValue()).toBe('not-the-one')
  await expectAccessible(page)
})

test('a forgotten password is reset by mail, and leads back to the page that asked', async () => {
  const expectedErrors = /status of 4|ERR_FAILED|Failed to fetch/
  const page = await open('worker-login.html', { ...PHONE, colorScheme: 'dark', expectedErrors })
  await page.getByRole('link', { name: 'Forgot password?' }).click()
  await page.getByText('Enter your email above first, then click this.').waitFor()
  await page.getByLabel('Email').fill('lead@demo.test')
  await page.getByRole('link', { name: 'Forgot password?' }).click()
  await page.getByText('Check your email for a password-reset link.').waitFor()

  // The link is kept for the second half of the test, which opens it again once it is used up.
  const link = await mailedLink('lead@demo.test')
  await follow(page, link)
  // The role is the key into RETURN_PAGES: worker leads back to worker-login.html at the end. The
  // trailing stars allow for the session that follows after #.
  await page.waitForURL('**/app/reset.html?role=worker**')
  await expectAccessible(page)
  // The link is gone from the address by now, and still counts after a reload.
  await expect.poll(() => page.getByLabel('New password').evaluate(() => window.location.hash)).toBe('')
  // After this reload the address has no access_token any more, so isOpenedFor depends on the user
  // id that nameAccount kept in the tab's memory.
  await page.reload()
  // Five characters, one fewer than change accepts, so it stops before setPassword and keeps the
  // link's right to another try.
  await page.getByLabel('New password').fill('12345')
  await page.getByRole('button', { name: 'Update password' }).click()
  await page.getByText('Use at least 6 characters.').waitFor()
  await page.getByLabel('New password').fill('steel-toes')
  // The password is stored, and the connection drops before the answer.
  await loseNextAnswer(page, '**/auth/v1/user')
  // The first press changes the password but loses the answer, so the second sends one that the
  // account already has. That must count as success, or the person would be stuck with a password
  // that works.
  await page.getByRole('button', { name: 'Update password' }).click()
  await page.getByText('Check your connection').waitFor()
  await page.getByRole('button', { name: 'Update password' }).click()
  await page.getByText('Password updated — redirecting to sign in…').waitFor()
  // The sign-in page finds the link's session and goes on to the time clock.
  const visited: string[] = []
  // The sign-in page passes the held session on quickly, so waiting for its address could miss it;
  // the listener records each stop instead. The 1500 ms pause in change leaves time to attach it.
  page.on('framenavigated', (frame) => visited.push(new URL(frame.url()).pathname))
  await page.waitForURL('**/app/worker.html')
  expect(visited).toContain('/app/worker-login.html')

  // A used link changes nobody's password, whoever is signed in here.
  await page.goto(link)
  await page.getByText('Email link is invalid or has expired').waitFor()
  // The first round shows the link's own error. The reload drops that from the address, so the
  // second round gets the general advice. Neither may change the password although lead is still
  // signed in, because change forgot wf_reset_for after its success.
  for (const said of ['Email link is invalid or has expired', 'only be chosen from the link in your email']) {
    await page.getByLabel('New password').fill('somebody-elses')
    await page.getByRole('button', { name: 'Update password' }).click()
    await page.getByText(said).waitFor()
    await page.reload()
  }
  // The proof that both attempts failed: lead still signs in with steel-toes.
  const other = await open('worker-login.html')
  await signIn(other, 'lead@demo.test', 'steel-toes')
  await other.waitForURL('**/app/worker.html')
})

test('an invited crew member creates an account and comes to the time clock', async () => {
  await backend.sql(
    `insert into worker_invites (employer, email, trade, pay_rate) values ($1, 'Kim@Crew.test', 'Plumber', 41)`,
    [idOf('owner')],
  )
  const page = await open('worker-login.html', { ...PHONE, expectedErrors: /status of 4|ERR_FAILED|Failed to fetch/ })
  await page.getByRole('link', { name: 'Create your account' }).click()
  await page.getByLabel('Your name').fill('Kim Park')
  await page.getByLabel('Country').selectOption('Czech Republic')
  await expectAccessible(page)
  // Whoever came by a mailed invitation would wait for a second mail that never comes.
  await page.route('**/auth/v1/token?*', (route) => route.abort(), { times: 1 })
  // Enter sends the sign-up form. The account is created, and the one aborted token request then
  // hits the sign-in that follows it.
  await signIn(page, 'kim@crew.test', 'green-pipes')
  await page.getByText('Account created, but the connection dropped. Choose “Sign in” below to go on.').waitFor()
  await page.getByRole('button', { name: 'Create my account' }).click()
  await page.getByText('Account created — check your email to confirm, then sign in.').waitFor()
  await follow(page, await mailedLink('kim@crew.test'))
  await page.waitForURL('**/app/worker.html')
  const [profile] = await backend.sql(
    `select role, employer, full_name, trade, country from profiles where email = 'kim@crew.test'`,
  )
  // Employer and trade come from the invitation, name and country from the form.
  expect(profile).toEqual({
    role: 'worker',
    employer: idOf('owner'),
    full_name: 'Kim Park',
    trade: 'Plumber',
    country: 'Czech Republic',
  })

  // The installed app starts at the door, also where the signal is too weak to ask who comes.
  await page.unrouteAll()
  // With the routes gone, the bare console is gone, too, so this reload brings the real time
  // clock.
  await page.reload()
  await page.locator('#view-today').waitFor()
  // A second click on the mailed link leads there, too, and says that it did nothing.
  await page.goto(await mailedLink('kim@crew.test'))
  await page.getByText('That link was used before or is too old. You are signed in already.').waitFor()
  // A handler that does nothing leaves the requests hanging, unlike abort, which fails them at
  // once. The door therefore has to send Kim on without any answer from the database.
  await page.route('**/rest/v1/**', () => {})
  await page.goto(`${backend.url}/app/worker-login.html`)
  await page.waitForURL('**/app/worker.html')
})

test('who looks for the time clock and is on no crew learns what is missing', async () => {
  const page = await openPage(backend, 'worker-login.html', { ...PHONE, as: 'other' })
  await page.getByText('Ask your employer to invite other@demo.test').waitFor()
})

// Aborting only the database's addresses lets the sign-in itself succeed, so the door knows who
// came but can't read their role.
test('a crew member whose connection drops behind the door comes to the clock', async () => {
  const page = await open('worker-login.html', { ...PHONE, expectedErrors: /ERR_FAILED/ })
  await page.route('**/rest/v1/**', (route) => route.abort())
  await signIn(page, 'crew@demo.test')
  // Accepts either console, so that a wrong turn fails at the next line with its address rather
  // than by running out of time.
  await page.waitForURL(/\/app\/(worker|dashboard)\.html/)
  expect(page.url()).toContain('/worker.html')
})

test('who is invited to an office joins it by the link, with a password or through Google', async () => {
  const invite = async (email: string) => {
    const sql = `insert into staff_invites (employer, email, staff_role) values ($1, $2, 'bookkeeper') returning id`
    return (await backend.sql(sql, [idOf('owner'), email]))[0]!.id
  }
  // Reads where a person belongs. Comparing it with bookkeeper demands one profile with both the
  // owner's id and the invited role.
  const place = (email: string) => backend.sql('select employer, staff_role from profiles where email = $1', [email])
  const bookkeeper = [{ employer: idOf('owner'), staff_role: 'bookkeeper' }]

  // A link that was passed on in another way than by our mail proves nothing about the address.
  const page = await open(`?invite=${await invite('una@books.test')}`)
  await page.getByLabel('Your name').fill('Una Reid')
  // Only the founder of a business is asked about it.
  for (const asked of ['Business name', 'Country (', 'Province ('])
    expect(await page.getByLabel(asked).isVisible()).toBe(false)
  await page.getByLabel(/I agree/).check()
  await signIn(page, 'una@books.test', 'green-pipes')
  // Holding the invitation's link isn't enough: Una has to confirm her address by mail before she
  // joins.
  await page.getByText('Account created — check your email to confirm, then sign in.').waitFor()
  await follow(page, await mailedLink('una@books.test'))
  await page.waitForURL('**/app/dashboard.html')
  expect(await place('una@books.test')).toEqual(bookkeeper)

  // No “Join” is pressed here. Agreement given on the way to Google is kept in the tab under the
  // invitation's id, and settleInvitation then answers yes by itself for a new login.
  const other = await open(`?invite=${await invite('finn@google.test')}`)
  await other.getByRole('button', { name: 'Continue with Google' }).click()
  await other.getByLabel('Email').fill('finn@google.test')
  await other.getByRole('button', { name: 'Continue' }).click()
  await other.waitForURL('**/app/dashboard.html')
  expect(await place('finn@google.test')).toEqual(bookkeeper)
})

test('Google signs a known person in, and sets up a new business', async () => {
  const page = await open('index.html')
  await page.getByRole('button', { name: 'Continue with Google' }).click()
  await page.getByText('owner@demo.test').click()
  await page.waitForURL('**/app/dashboard.html')
  const stranger = await open('index.html')
  await stranger.getByRole('button', { name: 'Continue with Google' }).click()
  await stranger.getByLabel('Email').fill('new@google.test')
  await stranger.getByRole('button', { name: 'Continue' }).click()
  await stranger.waitForURL('**/app/dashboard.html')
})

test('the phone app offers Google also where a browser could not use it', async () => {
  const page = await open('worker-login.html')
  // An init script takes effect from the next page load, so this and the route below work on the
  // goto that follows, not on the page already open.
  await page.addInitScript(() => Object.assign(window, { Capacitor: { isNativePlatform: () => true } }))
  // The real config is fetched and the two settings are appended, so they win over its own values.
  // Google is switched off for browsers, and the button must still appear.
  await page.route('**/app/config.js', async (route) => {
    const response = await route.fetch()
    const own = `Object.assign(WRENFOLD_CONFIG, { GOOGLE_SIGN_IN: false, GOOGLE_CLIENT_ID: 'wrenfold.apps' })`
    await route.fulfill({ response, body: `${await response.text()}\n${own}` })
  })
  await page.goto(`${backend.url}/app/index.html`)
  await page.getByRole('button', { name: 'Continue with Google' }).waitFor()
})

test('a held session ends only when the sign-in server says so, and an account is set up only when it surely is not', async () => {
  const page = await open('index.html')
  // Creates the login directly, without the sign-up form. Copying the owner's password hash lets
  // signIn use PASSWORD, and the metadata holds the business and country that a later set-up
  // reads.
  await backend.sql(
    `insert into auth.users (email, email_confirmed_at, encrypted_password, raw_app_meta_data, raw_user_meta_data)
     select 'lee@firm.test', now(), encrypted_password, raw_app_meta_data, '{"business": "Lee Roofing", "country": "Ireland"}'
     from auth.users where email = 'owner@demo.test'`,
  )
  await signIn(page, 'lee@firm.test')
  await page.waitForURL('**/app/dashboard.html')
  const comeBack = () => page.goto(`${backend.url}/app/index.html`)
  // STATE is declared below this function, which works because the first call comes after it.
  const state = async () => (await backend.sql(STATE))[0]
  // The left join returns the person also without settings, with nulls in their place.
  const STATE = `select role, business_name, s.currency from profiles p left join client_settings s on s.client_id = p.id
    where email = 'lee@firm.test'`
  // Together with the statement below this makes the account look as if it had never been set up,
  // while the browser still holds its session.
  await backend.sql(
    `delete from client_settings s using profiles p where p.id = s.client_id and p.email = 'lee@firm.test'`,
  )
  await backend.sql(`update private.profiles set role = null where email = 'lee@firm.test'`)
  const untouched = { role: null, business_name: null, currency: null }

  // With profiles failing, judgeSession lets the person in and sets up nothing. With
  // client_settings failing, it gets as far as provision, which returns before it writes the role.
  // Both rounds therefore reach the dashboard with the rows untouched.
  for (const table of ['profiles', 'client_settings']) {
    await page.route(`**/rest/v1/${table}?*`, (route) => route.fulfill({ status: 500, json: { message: 'down' } }))
    await comeBack()
    await page.waitForURL('**/app/dashboard.html')
    await page.unroute(`**/rest/v1/${table}?*`)
    expect(await state()).toEqual(untouched)
  }
  await comeBack()
  await page.waitForURL('**/app/dashboard.html')
  // Now both tables can be read and show nothing, so provision writes the role and takes name and
  // country from the login's metadata: Ireland gives EUR.
  expect(await state()).toEqual({ role: 'client', business_name: 'Lee Roofing', currency: 'EUR' })

  // The browser keeps its token, but the profile is missing and the sign-in server answers
  // user_not_found. That is the definite no for which judgeSession says gone.
  await backend.sql(`delete from private.profiles where email = 'lee@firm.test'`)
  await backend.sql(`delete from auth.users where email = 'lee@firm.test'`)
  await comeBack()
  await page.getByText('That account no longer exists — it was removed.').waitFor()
})

/*
 * Tests the partner pages from sign-in to sharing, mostly through a browser against a test
 * backend, and the wording of rates and link notes directly. The browser tests change rows in the
 * database and then reload or retry, so what they check is what the page reads anew. The two
 * tables at the end call `aim`, `explain` and `noteOn` without a page, with just the fields these
 * functions use.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { backendForTest, idOf, PASSWORD } from '../../tests/backend'
import { openPage } from '../../tests/browser'
import type { Clicks, Dashboard } from './dashboard'
import { noteOn } from './overview/link-activity'
import { aim, explain } from './overview/rate'

const partner = idOf('affiliate')

test('a partner signs in on any page and finds what the ledger holds', async () => {
  const backend = await backendForTest()
  // The wrong password below is answered with status 400, which would otherwise count as an
  // unexpected error.
  const page = await openPage(backend, 'affiliate-earnings.html', { expectedErrors: /status of 400/ })
  await page.getByText('Forgot / change password?').click()
  await page.getByText('Enter your email above first').waitFor()
  await page.getByLabel('Email', { exact: true }).fill('affiliate@demo.test')
  await page.getByLabel('Password', { exact: true }).fill('not this one')
  await page.getByRole('button', { name: 'Sign in' }).click()
  await page.getByText('Invalid login credentials').waitFor()
  await page.getByLabel('Password', { exact: true }).fill(PASSWORD)
  await page.keyboard.press('Enter')
  // The expected sums come from the ledger itself, already formatted like the page's amounts, so
  // the test holds no figures of its own. A commission counts as paid once it has a payout.
  const [{ unpaid, paid }] = (await backend.sql(
    `select to_char(sum(amount) filter (where payout_id is null), 'FM$9,999.00') as unpaid,
       to_char(sum(amount) filter (where payout_id is not null), 'FM$9,999.00') as paid
     from affiliate_commissions where affiliate_id = $1`,
    [partner],
  )) as [{ unpaid: string; paid: string }]
  await page.locator('#e-unpaid', { hasText: unpaid }).waitFor()
  await page.locator('#e-paid', { hasText: paid }).waitFor()

  // The next page knows them still, and keeps what they do about a client who left.
  await page.getByRole('link', { name: 'Referrals' }).click()
  // A locator is looked up anew at each use, so this one also finds the row again after the
  // log-out and the second sign-in.
  const left = page.locator('tr', { hasText: 'Meltwater Irrigation' })
  await left.getByText('Reason: Only needed it over the summer').waitFor()
  await left.getByRole('combobox').selectOption('recovered')
  // The page saves after the choice is made, so the row is polled rather than read once.
  await expect
    .poll(() =>
      backend.sql(`select winback_status from affiliate_referrals where subject_id = $1`, [idOf('irrigation')]),
    )
    .toEqual([{ winback_status: 'recovered' }])
  // Another account may not change this partner's win-back. 42501 is PostgreSQL's code for
  // insufficient privilege.
  const others = backend.client('owner')
  const taken = { p_subject_type: 'client', p_subject_id: idOf('irrigation'), p_status: 'lost' }
  expect((await others.rpc('set_winback', taken)).error?.code).toBe('42501')

  await page.getByRole('button', { name: 'Log out' }).click()
  await page.getByRole('button', { name: 'Continue with Google' }).click()
  await page.getByText('affiliate@demo.test').click()
  await left.waitFor()
}, 120_000)

test('a page becomes that of whoever signs in from another tab', async () => {
  const backend = await backendForTest()
  const page = await openPage(backend, 'affiliate-settings.html', { expectedErrors: /status of 401/ })
  const signIn = async (tab: Page, email: string) => {
    await tab.locator('#email').fill(email)
    await tab.locator('#password').fill(PASSWORD)
    await tab.keyboard.press('Enter')
  }
  await signIn(page, 'affiliate@demo.test')
  await page.getByRole('button', { name: 'Save payout method' }).waitFor()
  // A page in the same browser context shares the stored session, so this tab is signed in without
  // asking.
  const other = await page.context().newPage()
  await other.goto(page.url())
  await other.getByRole('button', { name: 'Log out' }).click()
  // The log-out in the other tab has to reach this page first. Staying on it keeps it open to take
  // up the next person's session.
  await page.getByRole('button', { name: 'Stay on this page' }).click()
  await signIn(other, 'owner@demo.test')
  await page.getByText("This account isn't an approved affiliate yet.").waitFor()
})

test('links and the buttons that share them stay locked until the agreement and the identity check are done', async () => {
  const backend = await backendForTest()
  const page = await openPage(backend, 'affiliate.html', { as: 'affiliate' })
  // Each row sets the agreement, the identity status and the banner expected, with null for no
  // banner. The first row shows that a verified identity alone unlocks nothing, and the last is
  // the only one with both conditions met.
  for (const [accepted, status, banner] of [
    [null, 'verified', /Accept your Partner Agreement to unlock/],
    ['2026-01-01', 'pending', /Identity verification required/],
    ['2026-01-01', 'submitted', /Your identity is under review/],
    ['2026-01-01', 'rejected', /did not pass/],
    ['2026-01-01', 'verified', null],
  ] as const) {
    await backend.sql('update affiliate_profiles set agreement_accepted_at = $1, kyc_status = $2 where user_id = $3', [
      accepted,
      status,
      partner,
    ])
    await page.reload()
    await page.locator('#dash-body').waitFor()
    // Counts only enabled buttons. While locked the count has to be 0, so a single button left
    // enabled fails the test; once unlocked, one is enough.
    const offered = await page.locator('#copybtn:enabled, #copybtn2:enabled, [data-send]:enabled').count()
    const shown = page.locator('#kyc-banner')
    if (banner) expect(await shown.textContent()).toMatch(banner)
    else expect(await shown.isVisible()).toBe(false)
    expect(offered > 0).toBe(banner === null)
    expect(await page.locator('#reflink').inputValue()).toMatch(banner ? /^Locked/ : /\/app\/\?ref=RHYSD$/)
  }
})

test('what couldn’t be read is said and read again, and a suspended partner sees nothing', async () => {
  const backend = await backendForTest()
  const page = await openPage(backend, 'affiliate-team.html', { as: 'affiliate', expectedErrors: /ERR_FAILED/ })
  await page.getByText('TESSAB').waitFor()
  // Breaks one request only, so that "Try again" gets through.
  await page.route('**/rpc/my_affiliate_team', (route) => route.abort(), { times: 1 })
  await page.reload()
  await page.getByText('Your team couldn’t be read.').waitFor()
  // A team that couldn't be read must not look like a team of 0.
  expect(await page.locator('#tm-total').textContent()).toBe('—')
  await page.getByRole('button', { name: 'Try again' }).click()
  await page.getByText('TESSAB').waitFor()
  await page.route('**/rpc/my_affiliate_dashboard', (route) => route.abort(), { times: 1 })
  await page.reload()
  await page.getByText('This page couldn’t be read.').waitFor()
  // The partner is suspended between the failed read and the retry, so the retry has to go by the
  // new answer and show none of the team seen earlier.
  await backend.sql('update affiliate_profiles set is_active = false where user_id = $1', [partner])
  await page.getByRole('button', { name: 'Try again' }).click()
  await page.getByText("This account isn't an approved affiliate yet.").waitFor()
  expect(await page.getByText('TESSAB').isVisible()).toBe(false)
})

/**
 * The last two rungs pay the same 40%, which makes a step that raises only the rank.
 */
const ladder = [
  { clients: 0, percent: 10, rank: 'Deckhand' },
  { clients: 3, percent: 20, rank: 'Navigator' },
  { clients: 10, percent: 40, rank: 'Admiral' },
  { clients: 25, percent: 40, rank: 'Commodore' },
]

// In turn: a step that raises the rate, one that raises only the rank, the same with a singular
// "client", and the top of the ladder.
test.each([
  [
    2,
    '1 more → Navigator 20%',
    'Land 1 more — or recruit a partner who does — to reach 20%. · Fleet: 1 yours + 1 crew = 2',
  ],
  [10, '15 more → Commodore rank', "You're at the top 40% rate. Grow your fleet by 15 more network clients to earn"],
  [24, '1 more → Commodore rank', 'by 1 more network client to earn the Commodore flag.'],
  [25, 'Commodore — top flag', "You're a Commodore — the highest rank in the fleet"],
])('with %i clients in the fleet the next step is: %s', (clients, next, text) => {
  // One client always belongs to the crew, so 2 clients read as "1 yours + 1 crew = 2".
  const dash = { ladder, network_active_clients: clients, own_active_clients: clients - 1, crew_active_clients: 1 }
  expect(String(aim(dash as Dashboard))).toContain(next)
  expect(explain(dash as Dashboard)).toContain(text)
})

// One row for each of the five answers `noteOn` can give.
test.each([
  [0, 2, 0, 'Your 2 referrals came in before click tracking started'],
  [0, 0, 0, 'No clicks recorded yet.'],
  [12, 0, 0, 'They stay tied to you for 90 days.'],
  [12, 3, 0, '3 signed up but none are paying yet.'],
  [12, 3, 1, 'Working. 1 of your 3 sign-ups are paying'],
])('%i clicks, %i sign-ups and %i paying: %s', (clicks, signups, active, note) => {
  expect(noteOn({ clicks, signups, active, window_days: 90 } as Clicks)).toContain(note)
})

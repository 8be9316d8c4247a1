/*
 * Tests the partner pages in a browser against a test backend. The first test follows one partner
 * who becomes an agent, adds clients and then loses the agent console again; each part builds on
 * the rows and the page left by the one before, so their order can't be changed. The second starts
 * the pages anew with all views in one page and sends in a partner's papers there.
 */
import { readFile } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { firm } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { backendForTest, idOf } from '../../../tests/backend'
import { openPage, PHONE } from '../../../tests/browser'

const partner = idOf('affiliate')

test('partners who keep books find their clients among their own pages, and others nothing of it', async () => {
  const backend = await backendForTest()
  const page = await openPage(backend, 'affiliate.html', {
    as: 'affiliate',
    expectedErrors: /ERR_FAILED|401/,
    ...PHONE,
  })
  // Keeps the last part of each requested address, which for a procedure is its name. Listening
  // starts after the page was opened, so the reload below is what gets recorded.
  const asked: string[] = []
  page.on('request', (request) => asked.push(request.url().split('/').at(-1)!))
  await page.reload({ waitUntil: 'networkidle' })
  expect(asked).toContain('my_affiliate_dashboard')
  // A partner without clients' books mustn't cause a request for them, not even one whose answer
  // stays hidden.
  expect(asked).not.toContain('my_agency_clients')
  const tab = page.getByRole('link', { name: 'Clients', exact: true })
  expect(await tab.count()).toBe(0)

  // Three rows make the agent: the mark on the profile, the agent account, and the link to the one
  // business they keep books for.
  await backend.sql('update private.profiles set is_agency = true where id = $1', [partner])
  await backend.sql(`insert into agency_accounts (user_id, agent_type) values ($1, 'affiliate')`, [partner])
  await backend.sql('insert into agency_relationships (bookkeeper_id, client_id) values ($1, $2)', [partner, firm])
  await page.reload()
  // Only the first request is cut off. The page has to show the failure with a dash as the figure,
  // and the press on “Try again” then gets through.
  await page.route('**/rpc/my_agency_clients', (route) => route.abort(), { times: 1 })
  await tab.click()
  await page.getByText('Your clients could not be loaded.').waitFor()
  expect(await page.locator('#agc-out').textContent()).toBe('—')
  await page.getByRole('button', { name: 'Try again' }).click()
  await page.locator(`#agc-list [data-id="${firm}"]`).waitFor()
  await expectAccessible(page)
  await page.getByRole('button', { name: 'Toggle light or dark theme' }).click()
  expect(await page.locator('html').getAttribute('data-theme')).toBe('dark')

  // On a slow server people press again.
  let sent = 0
  // The answer is held back for 700 ms, so that the second Enter in `add` falls into the time when
  // the first is still running.
  await page.route('**/functions/v1/spawn-client', async (route) => {
    sent++
    await new Promise((resolve) => setTimeout(resolve, 700))
    await route.continue()
  })
  // Sends the form with two presses and waits for the expected answer. It also waits until the
  // form is no longer busy, or the next call could have its presses ignored.
  const add = async (name: string, answer: string) => {
    await page.fill('#agc-biz', name)
    await page.fill('#agc-email', 'ida@kananaskis.example')
    await page.press('#agc-email', 'Enter')
    await page.press('#agc-email', 'Enter')
    await page.getByText(answer).waitFor()
    await page.locator('#agc-form [aria-busy]').waitFor({ state: 'detached' })
  }
  await add('Kananaskis Roofing', '✓ Kananaskis Roofing created')
  // Another business of hers doesn't become the first one, which can be invited again.
  await add('Kananaskis Gutters', 'Kananaskis Roofing is your client already, with this address.')
  // The same name in small letters counts as the same business, so this is a repeated invitation
  // and not a second client.
  await add('kananaskis roofing', '✓ kananaskis roofing created')
  // Three calls with two presses each give three requests and not six.
  expect(sent).toBe(3)
  const added = page.locator('#agc-list [data-id]', { hasText: 'Kananaskis Roofing' })
  // `hasText` ignores case, so a second row under the name in small letters would be counted too.
  await expect.poll(() => added.count()).toBe(1)
  // The two are the business linked at the start and Kananaskis Roofing. Kananaskis Gutters was
  // refused and adds nothing.
  await expect.poll(() => page.locator('#agc-count').textContent()).toBe('2')

  // From a client's books the way back leads to the list.
  await added.getByRole('link', { name: 'Open' }).click()
  await page.waitForURL(/dashboard\.html\?as=/)
  await page.goBack()
  await added.waitFor()
  await page.getByRole('link', { name: 'Overview' }).click()
  await page.getByText('Where your link stands').waitFor()
  expect(await added.isVisible()).toBe(false)

  // Without their agent console they find the way to the business that they run, or else to the clients whom they are still linked to.
  for (const [role, way, business] of [
    ['client', 'My business', partner],
    ['affiliate', 'My clients', firm],
  ] as const) {
    // Takes the agent mark away and sets the role for this round. As `client` the partner is led
    // to their own business, with their own id in the address; as `affiliate` they are led to the
    // firm, whose link from above still exists.
    await backend.sql('update private.profiles set is_agency = false, role = $2 where id = $1', [partner, role])
    await page.goto(new URL('affiliate.html', page.url()).href)
    await page.getByRole('link', { name: way }).waitFor()
    expect(await page.getByRole('link', { name: 'Agent console' }).isVisible()).toBe(false)
    await page.getByRole('link', { name: way }).click()
    await page.waitForURL(`**/dashboard.html?as=${business}*`)
  }
})

test('a page may show all views in turn, and take a partner’s papers itself', async () => {
  const backend = await backendForTest()
  await backend.sql(`update affiliate_profiles set kyc_status = 'pending' where user_id = $1`, [partner])
  // The form is taken from the verification page and fitted for this one: its message gets another
  // id, and it is shown from the start.
  const form = await readFile('src/partners/verification/form.html', 'utf8')
  const page = await openPage(backend, 'affiliate.html', { as: 'affiliate' })
  await page.waitForFunction(() => 'initAffiliatePage' in window.WF)
  // `initAffiliatePage` is published on `window.WF`, and the test can't call it before it is
  // there.
  await page.evaluate(
    (held) => {
      // The form has to be in the page before the start, so that the pages find it. No single page
      // is named in the call, which leaves all views to be shown in turn.
      document.querySelector('#acc-mount-aff')!.insertAdjacentHTML('afterend', held)
      return window.WF.initAffiliatePage!({ brand: 'Northline <b>Partners</b>' })
    },
    form.replaceAll('kyc-msg', 'k-msg').replace('novalidate hidden', 'novalidate'),
  )
  // The brand was given with markup, and finding the word inside a `b` element shows that it was
  // drawn as such.
  await page.locator('.app-bar b', { hasText: 'Partners' }).waitFor()
  for (const [name, shown] of [
    ['Team', 'Recruit a partner'],
    ['Settings', 'How you get paid'],
  ] as const) {
    await page.getByRole('link', { name, exact: true }).first().click()
    await page.getByRole('heading', { name: shown }).waitFor()
    // Counts views and links together: one active view and one current link make two. A view left
    // active after the change would raise the number.
    expect(await page.locator('.view.active, .pages [aria-current]').count()).toBe(2)
  }
  // Changing views stays within the same page, unlike the separate pages for team and settings.
  expect(new URL(page.url()).pathname).toBe('/app/affiliate.html')
  // The brand fields become enabled only once the brand was read, so this also shows that the
  // settings view loaded its data when it opened.
  await page.locator('#ab-fields:enabled').waitFor()
  await page.locator('#acc-file').waitFor({ state: 'attached' })

  // Sent while empty, the form stops at the name.
  await page.click('#k-submit')
  await page.getByText('Enter your legal full name.').waitFor()
  await page.fill('#k-name', 'Rhys Delaney')
  await page.fill('#k-dob', '1979-04-02')
  await page.fill('#k-country', 'Canada')
  // A few bytes under an image type are enough here, as the test looks at the steps of the form
  // and not at the picture.
  const paper = { name: 'paper.jpg', mimeType: 'image/jpeg', buffer: Buffer.from('photo') }
  for (const field of ['#k-id1', '#k-id2']) await page.setInputFiles(field, paper)
  await page.click('#k-submit')
  // With name, birth date, country and both papers given, the video is the one thing still asked
  // for.
  await page.getByText('Please attach your face video (straight, then left, then right).').waitFor()
  await page.setInputFiles('#k-video', { ...paper, mimeType: 'video/mp4' })
  await page.click('#k-submit')
  await page.getByText('✓ Submitted — your identity is now under review.').waitFor()
  // The status elsewhere on the page has to follow the submission without a reload.
  await page.locator('#idv-status', { hasText: 'Under review' }).waitFor()
})

/*
 * Drives the account panel in a real browser against a test backend and checks both what the page
 * says and what the database holds. One backend serves all tests, so what a test writes stays for
 * the next; the tests that write to profiles sign in as different people. Each test opens its page
 * through openPanel, which can set up intercepted requests before the panel's code is loaded.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { expectAccessible } from '../../../tests/accessibility'
import { idOf, PASSWORD, startBackend, type TestBackend } from '../../../tests/backend'
import { type OpenOptions, PHONE } from '../../../tests/browser'
import { workbench } from '../../../tests/workbench'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

const markup = `<main class="main"><section class="view active" id="view-account"><div id="acc-mount"></div></section></main>`

/**
 * The hook runs after the page is open but before the modules load, so its routes are in place for
 * the panel's first requests. The heading marks the point from which a test may act.
 */
async function openPanel(options: OpenOptions, before?: (page: Page) => Promise<unknown>): Promise<Page> {
  const page = await workbench(backend, { markup, ...options })
  await before?.(page)
  await page.evaluate(async () => {
    await load('/src/business/index.ts')
    await load('/src/shell/app-shell.ts')
    await load('/src/shell/account/index.ts')
  })
  await page.getByRole('heading', { name: 'My account' }).waitFor()
  return page
}

test('a person edits the own profile', async () => {
  const page = await openPanel({ as: 'owner' })
  await page.getByText('Account holder').waitFor()
  await page.getByLabel('Full name').fill('Maren Holt-Diaz')
  await page.getByRole('textbox', { name: 'Phone' }).fill('')
  await page.getByLabel('Date of birth').fill('1984-02-29')
  await page.getByLabel(/Text me work updates/).check()
  await page.getByRole('button', { name: 'Save profile' }).click()
  await page.getByText('Saved ✓').waitFor()
  // Read from the database and not from the page: the emptied phone has to arrive as null, and the
  // role has to stay as it was.
  const [row] = await backend.sql('select full_name, phone, dob::text, sms_consent, role from profiles where id = $1', [
    idOf('owner'),
  ])
  expect(row).toEqual({
    full_name: 'Maren Holt-Diaz',
    phone: null,
    dob: '1984-02-29',
    sms_consent: true,
    role: 'client',
  })
  // On the phone they enter their number meanwhile.
  await backend.sql(`update private.profiles set phone = '(403) 555-0142' where id = $1`, [idOf('owner')])
  // The phone box is still empty here, as it was at the last save. Only the name differs from what
  // the panel remembers, so only the name is sent and the number entered elsewhere survives.
  await page.getByLabel('Full name').fill('Maren Holt')
  await page.getByRole('button', { name: 'Save profile' }).click()
  const stored = () => backend.sql('select full_name, phone from profiles where id = $1', [idOf('owner')])
  // The line may still read "Saved ✓" from the first save, so waiting for that text could end too
  // early. The row itself is polled instead.
  await expect.poll(stored).toEqual([{ full_name: 'Maren Holt', phone: '(403) 555-0142' }])
  await expectAccessible(page)
})

test('a photo is kept and taken away again', async () => {
  const page = await openPanel({ as: 'other' })
  const picture = Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    'base64',
  )
  const choose = (name: string, mimeType: string, buffer: Buffer) =>
    page.locator('#acc-file').setInputFiles({ name, mimeType, buffer })
  // The same bytes under a text type are refused: the check goes by the type the browser reports,
  // not by the content.
  await choose('me.txt', 'text/plain', picture)
  await page.getByText('Please choose an image file.').waitFor()
  await choose('Me.PNG', 'image/png', picture)
  await page.getByText('Photo updated ✓').waitFor()
  // The width stays 0 until the picture has been fetched and decoded, so this proves that the
  // stored address really delivers it.
  await page.waitForFunction(() => document.querySelector<HTMLImageElement>('#acc-photo img')?.naturalWidth === 1)
  const kept = () => backend.sql('select avatar_url from profiles where id = $1', [idOf('other')])
  // The capitals of "Me.PNG" are gone, since the extension is put in lower case for the path.
  expect(await kept()).toEqual([{ avatar_url: expect.stringMatching(/^\/storage\/.+\.png$/) }])
  await page.getByRole('button', { name: 'Remove' }).click()
  await page.getByText('Photo removed.').waitFor()
  // Without a photo the portrait falls back to a single letter.
  expect(await page.locator('#acc-photo').textContent()).toBe('B')
  expect(await kept()).toEqual([{ avatar_url: null }])
})

test('a profile that could not be read is not offered for saving; e-mail and password stay in reach', async () => {
  const page = await openPanel(
    { as: 'office', expectedErrors: /500|Failed to fetch|FAILED/, ...PHONE },
    async (page) => {
      // Stays in force until unrouteAll below, so each attempt to read the profile fails till
      // then.
      await page.route('**/rest/v1/profiles*', (route) => route.fulfill({ status: 500, json: { message: 'down' } }))
      // The first request finds no signal at all.
      await page.route('**/auth/v1/user', (route) => route.abort(), { times: 1 })
      // Not awaited on purpose: the button appears only once the modules have loaded, and they
      // load after this hook returns. Waiting for the click here would never end.
      void page.getByRole('button', { name: 'Try again' }).click()
    },
  )
  await page.getByText('Your profile couldn’t be loaded').waitFor()
  expect(await page.getByRole('button', { name: 'Save profile' }).count()).toBe(0)
  // Seven characters, one fewer than the rule asks for. The text stays in the box and is looked
  // for again at the end.
  await page.getByLabel('New password').fill('1234567')
  await page.getByRole('button', { name: 'Change password' }).click()
  await page.getByText('Use at least 8 characters.').first().waitFor()
  // The box still holds the present address, which is refused before the password is asked for.
  // With a new address the missing password is the next obstacle, and then the request goes out.
  await page.getByRole('button', { name: 'Update email' }).click()
  await page.getByText('This is your sign-in email already.').waitFor()
  await page.getByLabel('Email').fill('priya.nair@demo.test')
  await page.getByRole('button', { name: 'Update email' }).click()
  await page.getByText('Enter your present password, too.').waitFor()
  await page.locator('#acc-email-pass').fill(PASSWORD)
  await page.getByRole('button', { name: 'Update email' }).click()
  await page.getByText('Check priya.nair@demo.test and click the confirmation link to finish.').waitFor()
  await expectAccessible(page)

  await page.unrouteAll()
  await page.getByRole('button', { name: 'Try again' }).click()
  await page.getByRole('button', { name: 'Save profile' }).waitFor()
  // Trying again redraws the profile area alone, so what was typed into the password box is still
  // there.
  expect(await page.getByLabel('New password').inputValue()).toBe('1234567')
})

test('crew members see the link that earns their employer a discount, when the employer allows it', async () => {
  // The route reads this variable when a request comes in, so assigning a new answer changes what
  // the second page gets.
  let answer = { ok: true, allowed: true, code: 'HOLT24' }
  const route = (page: Page) => page.route('**/rpc/my_employer_referral', (call) => call.fulfill({ json: answer }))
  const page = await openPanel({ as: 'crew' }, route)
  expect(await page.getByLabel('Referral link').inputValue()).toMatch(/^http:\/\/localhost:\d+\/\?ref=HOLT24$/)
  answer = { ...answer, allowed: false }
  const other = await openPanel({ as: 'crew' }, route)
  expect(await other.getByLabel('Referral link').count()).toBe(0)
})

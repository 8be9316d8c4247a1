/*
 * Plays invitations through in a browser, from the mailed link over the sign-in form to the
 * answer, and then reads the database to see where the person ended up. Invitations and archived
 * accounts are written by SQL, so a test can also change them while a page stands open. The tests
 * share one backend and run in order: what one leaves behind, the next one finds.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Demo, firm, otherFirm } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { idOf, PASSWORD, startBackend, type TestBackend } from '../../../tests/backend'
import { loseNextAnswer, openPage, PHONE } from '../../../tests/browser'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

/**
 * Console messages that a refused request or a cut connection brings about, for tests that provoke
 * them. A status of 401 or 500 fits, 503 does not.
 */
const REFUSED = /status of (4\d\d|500)|ERR_/

/**
 * Puts the invitation straight into its table, without a mail, and answers the link relative to
 * /app/. Crew get worker-login.html?invite=…, staff just ?invite=…, which opens the front door.
 * Table and column are spliced into the statement because SQL parameters can stand for values
 * only.
 */
async function invite(by: Demo, who: string, table = 'worker_invites'): Promise<string> {
  const terms = table === 'worker_invites' ? ['pay_rate', 30] : ['staff_role', 'bookkeeper']
  const sql = `insert into ${table} (employer, email, ${terms[0]}) values ($1, $2, $3) returning id`
  const [made] = await backend.sql(sql, [idOf(by), `${who}@demo.test`, terms[1]])
  return `${table === 'worker_invites' ? 'worker-login.html' : ''}?invite=${made!.id}`
}
/**
 * Switches the account off but leaves role and employer as they are.
 */
const archive = (who: string) => backend.sql('update private.profiles set active = false where id = $1', [idOf(who)])
/**
 * Answers a list of rows, so expectations hold a list of one.
 */
const placeOf = (who: string) =>
  backend.sql('select role, employer, active from private.profiles where id = $1', [idOf(who)])

/**
 * Needs a page that an invitation has opened for signing up, since it first switches the form over
 * to signing in.
 */
async function signIn(page: Page, who: string): Promise<void> {
  await page.getByText('Already have an account?').waitFor()
  await page.locator('#toggle').click()
  // The address is filled in when readInvitation has its answer, which may be later than the form
  // appears. Submitting before that would send an empty email.
  await expect.poll(() => page.getByLabel('Email').inputValue()).toBe(`${who}@demo.test`)
  await page.getByLabel('Password', { exact: true }).fill(PASSWORD)
  await page.keyboard.press('Enter')
}

test('last season’s crew comes back by the mailed link, also when the answer gets lost', async () => {
  await archive('crew')
  const link = await invite('owner', 'crew')
  const page = await openPage(backend, link, { ...PHONE, expectedErrors: REFUSED })
  await signIn(page, 'crew')
  await page.getByRole('heading', { name: 'Come back to Bow & Elbow' }).waitFor()
  await expectAccessible(page)
  // With the answer lost, the page can't know whether the person has joined. Pressing Join once
  // more has to lead to the time clock all the same.
  await loseNextAnswer(page, '**/rpc/answer_invitation')
  await page.getByRole('button', { name: 'Join' }).click()
  await page.getByText('the connection dropped').waitFor()
  await page.getByRole('button', { name: 'Join' }).click()
  await page.waitForURL('**/app/worker.html*')
  await page.getByText("You're clocked out.").first().waitFor()
  expect(await placeOf('crew')).toEqual([{ role: 'worker', employer: firm, active: true }])
  // The link has done its work, and leads to the time clock.
  await page.goto(`${backend.url}/app/${link}`)
  // The sign-in page was loaded in between, so the earlier visit to the clock can't satisfy this
  // wait.
  await page.waitForURL('**/app/worker.html*')
})

test('whoever was archived a moment ago signs in again, and comes back by the link', async () => {
  const page = await openPage(backend, 'worker-login.html', { ...PHONE, expectedErrors: REFUSED })
  await page.getByLabel('Email').fill('crew@demo.test')
  await page.getByLabel('Password', { exact: true }).fill(PASSWORD)
  await page.keyboard.press('Enter')
  await page.waitForURL('**/app/worker.html*')
  // The browser still holds the session from the sign-in above. The link is nevertheless expected
  // to show the form, not the question, hence the second sign-in.
  await archive('crew')
  await page.goto(`${backend.url}/app/${await invite('owner', 'crew')}`)
  await signIn(page, 'crew')
  // A locator looks its button up anew at each use, so it still works after the form has replaced
  // the question.
  const join = page.getByRole('button', { name: 'Join' })
  await join.waitFor()
  // Also while the question stands there.
  await backend.sql('delete from auth.sessions where user_id = $1', [idOf('crew')])
  await join.click()
  // The press without a session joined nobody: it leads back to the form, and after that the
  // question is asked again.
  await signIn(page, 'crew')
  await page.getByRole('heading', { name: 'Come back to Bow & Elbow' }).waitFor()
  await join.click()
  await page.waitForURL('**/app/worker.html*')
})

test('an owner who is invited reads why not and keeps the business, and the office is told', async () => {
  const page = await openPage(backend, await invite('other', 'owner'), { as: 'owner' })
  await page.getByRole('heading', { name: /You can't join/ }).waitFor()
  await expectAccessible(page)
  await page.getByRole('button', { name: 'Go on' }).click()
  await page.waitForURL('**/app/dashboard.html*')
  // Still a client without an employer, just as before the invitation.
  expect(await placeOf('owner')).toEqual([{ role: 'client', employer: null, active: true }])
  const office = await openPage(backend, 'dashboard.html#view-team-workers', { as: 'other' })
  await office.locator('#workers-list tr', { hasText: 'owner@demo.test' }).getByText("can't join").waitFor()
})

test('where somebody else is signed in the invitation shows its form', async () => {
  const page = await openPage(backend, await invite('owner', 'bookkeeper', 'staff_invites'), { as: 'other' })
  await page.getByText('This invitation is for bookkeeper@demo.test').waitFor()
  // Archived only now, after the form has shown whom the invitation is for, so that signing in
  // leads to the question of coming back.
  await archive('bookkeeper')
  await signIn(page, 'bookkeeper')
  await page.getByRole('button', { name: 'Join' }).click()
  await page.waitForURL('**/app/dashboard.html*')
  expect(await placeOf('bookkeeper')).toEqual([{ role: 'staff', employer: firm, active: true }])
})

test('an invitation that is withdrawn meanwhile, or said no to, changes nothing', async () => {
  await archive('lead')
  // Taken after archiving, so the comparison at the end expects an account that is still switched
  // off.
  const before = await placeOf('lead')
  const page = await openPage(backend, await invite('other', 'lead'), { ...PHONE, as: 'lead' })
  await page.getByRole('button', { name: 'Not now' }).click()
  await page.getByText('Your account is switched off').waitFor()
  // Saying no keeps the row and records the answer in it.
  expect(
    await backend.sql('select answer from worker_invites where employer = $1 and email = $2', [
      otherFirm,
      'lead@demo.test',
    ]),
  ).toEqual([{ answer: 'declined' }])
  await page.goto(`${backend.url}/app/${await invite('other', 'lead')}`)
  await page.getByText(/this login no longer opens them/).waitFor()
  // The question is already on the screen when its invitation disappears, so Join comes too late
  // and must not switch the account on.
  await backend.sql('delete from worker_invites where employer = $1', [otherFirm])
  await page.getByRole('button', { name: 'Join' }).click()
  await page.getByText('Your account is switched off').waitFor()
  expect(await placeOf('lead')).toEqual(before)
  // No invitation has this id. readInvitation then gets neither an address nor an error, and the
  // form says that the invitation is over.
  const stranger = await openPage(backend, `?invite=${idOf('withdrawn')}`)
  await stranger.getByText('This invitation was taken up or withdrawn.').waitFor()
})

test('the office invites whom it kept without the app under the record it has of them', async () => {
  const office = await openPage(backend, 'dashboard.html#view-team-workers', { as: 'owner' })
  await office.click('text=+ Invite worker')
  await office.getByLabel('On your team already?').selectOption('Marc Tremblay')
  // The rate comes from the record that was chosen; nobody typed it.
  expect(await office.inputValue('#worker-rate')).toBe('41')
  await office.fill('#worker-email', 'marc@crew.test')
  await office.click('#add-worker-form .btn')
  await office.getByText('Invited ✓').waitFor()
  const sql = `select person, trade, pay_rate from worker_invites where email = 'marc@crew.test'`
  // The row points to the existing record and takes over its trade, so joining needn't create a
  // second person.
  expect(await backend.sql(sql)).toEqual([{ person: idOf('marc'), trade: 'Gasfitter', pay_rate: '41' }])
  // A second record whose name differs only in case and spacing. The list must offer both, told
  // apart by trade and address.
  await backend.sql(
    `insert into private.profiles (id, role, employer, managed, full_name, trade, email)
     values ($1, 'worker', $2, true, 'marc  tremblay', 'Roofer', 'marc@roof.test')`,
    [idOf('namesake'), firm],
  )
  await office.reload()
  const known = office.locator('#add-worker-form [name=known] option', { hasText: /marc/i })
  // The first address is still the one on record: inviting under another one didn't overwrite it.
  // Sorting puts capitals before small letters, which fixes the order.
  await expect
    .poll(async () => (await known.allTextContents()).sort())
    .toEqual(['Marc Tremblay · Gasfitter · marc.tremblay@example.com', 'marc  tremblay · Roofer · marc@roof.test'])
})

test.each([
  ['crew', 'worker_invites', 'worker'],
  ['bookkeeper', 'staff_invites', 'dashboard'],
])('%s, who forgot the password, comes back to the invitation with a new one', async (who, table, home) => {
  await archive(who)
  const page = await openPage(backend, await invite('owner', who, table), { ...PHONE, expectedErrors: REFUSED })
  // Asks for a reset mail, opens its link and answers the button there, unpressed, so that the
  // caller can let the link expire first. The newest mail is taken, because a second round leaves
  // two in the outbox.
  const openMailed = async () => {
    await expect.poll(() => page.getByLabel('Email').inputValue()).toBe(`${who}@demo.test`)
    await page.getByRole('link', { name: 'Forgot password?' }).click()
    await page.getByText('Check your email for a password-reset link.').waitFor()
    const sql = 'select body from local.outbox where recipient = $1 order by id desc limit 1'
    const [mail] = await backend.sql(sql, [`${who}@demo.test`])
    // The mail is HTML, where an ampersand in a link is written as an entity.
    await page.goto(/href="([^"]+verify[^"]+)"/.exec(mail!.body)![1]!.replaceAll('&amp;', '&'))
    return page.getByRole('main').getByRole('button')
  }
  // The first link is too old once they press its button.
  const late = await openMailed()
  await backend.sql('delete from auth.links')
  await late.click()
  await page.getByText('Email link is invalid or has expired').waitFor()
  await page.getByRole('link', { name: 'Back to sign in' }).click()
  // The second round starts by waiting for the invited address in the form, which shows that the
  // invitation survived the failed link and the way back.
  await (await openMailed()).click()
  // From here on PASSWORD no longer opens this account, so a later test couldn't sign in with it.
  await page.getByLabel('New password').fill('steel-toes')
  await page.getByRole('button', { name: 'Update password' }).click()
  // As by the invitation's own link, nobody joins who hasn't said yes.
  await page.getByRole('heading', { name: 'Come back to Bow & Elbow' }).waitFor()
  expect(await placeOf(who)).toMatchObject([{ active: false }])
  await page.getByRole('button', { name: 'Join' }).click()
  await page.waitForURL(`**/app/${home}.html*`)
  expect(await placeOf(who)).toMatchObject([{ employer: firm, active: true }])
})

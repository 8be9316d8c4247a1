import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { otherFirm } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { idOf, PASSWORD, startBackend, type TestBackend } from '../../../tests/backend'
import { openPage } from '../../../tests/browser'

let backend: TestBackend
// Vitest takes a function returned by this hook for a cleanup. void makes sure that the hook
// returns nothing.
beforeAll(async () => void (backend = await startBackend()))
// If the start failed, backend is still undefined, and the ?. keeps a second error from covering
// the first.
afterAll(() => backend?.close())

const openAdmins = () => openPage(backend, 'boss.html#view-superadmin', { as: 'boss' })
const operator = (page: Page, name: string) => page.locator('#admins-list tr', { hasText: name })
/**
 * Gives undefined where no profile has the address, which the case 'nobody' counts on.
 */
const roleOf = async (email: string) =>
  (await backend.sql(`select role from private.profiles where email = $1`, [email]))[0]?.role
/**
 * Takes the newest mail to the address, and from it the first link that contains verify. The body
 * is HTML, so its &amp; has to become a plain & again, or the parameters after the first would
 * arrive under wrong names. Without such a mail or link this throws, and the test fails.
 */
const latestLink = async (email: string) => {
  const [mail] = await backend.sql(`select body from local.outbox where recipient = $1 order by id desc limit 1`, [
    email,
  ])
  return /href="([^"]+verify[^"]+)"/.exec(mail!.body)![1]!.replaceAll('&amp;', '&')
}

test('an invited admin chooses a password by the mailed link, and whoever signed up with their address before has no way in', async () => {
  const email = 'kim@firm.test'
  const thief = backend.client()
  await thief.auth.signUp({ email, password: 'of-the-thief' })
  // Kept before the invite goes out, because latestLink would find the newer mail afterwards.
  const old = await latestLink(email)
  const page = await openAdmins()
  await page.fill('#admin-invite-name', 'Kim Aster')
  // The spaces and the capital are there on purpose: the role has to turn up under the plain
  // address in lower case.
  await page.fill('#admin-invite-email', ' Kim@firm.test ')
  await page.getByText('Send invite').click()
  await page.getByText('Invite sent ✓').waitFor()
  await operator(page, 'Kim Aster').getByText('Admin', { exact: true }).waitFor()
  expect(await roleOf(email)).toBe('admin')

  // Even after the first link has been used, the first password must not open the account. With
  // redirect set to manual, fetch does not follow the link on to a page.
  await fetch(old, { method: 'POST', redirect: 'manual' })
  expect((await thief.auth.signInWithPassword({ email, password: 'of-the-thief' })).error).toBeTruthy()
  const guest = await openPage(backend, 'index.html')
  await guest.goto(await latestLink(email))
  await guest.getByText('Choose my password').click()
  await guest.fill('#new-pass', 'a-good-one')
  await guest.click('#reset-btn')
  await guest.waitForURL(/admin\.html/)
  await guest.locator('#who-name', { hasText: 'Kim Aster · Admin' }).waitFor()
})

// Each row has an address, the part of the answer that counts, and the role afterwards. The first
// account becomes an admin without a new login, hence invited: false. The next two are refused and
// stay super_admin and worker. The last is no address at all, and no profile comes of it.
test.each([
  ['other@demo.test', { ok: true, invited: false }, 'admin'],
  ['boss@demo.test', { ok: false }, 'super_admin'],
  ['crew@demo.test', { ok: false }, 'worker'],
  ['nobody', { ok: false }, undefined],
])('whoever has an account keeps it when %s is invited', async (email, answer, role) => {
  const { data } = await backend.client('boss').functions.invoke('invite-admin', { body: { email, name: 'New name' } })
  expect(data).toMatchObject(answer)
  expect(await roleOf(email)).toBe(role)
  // A select without columns gives one empty object for each row found, so [] means that the new
  // name was written nowhere.
  expect(await backend.sql(`select from private.profiles where full_name = 'New name'`)).toEqual([])
})

test('an admin invites nobody', async () => {
  const { data } = await backend.client('admin').functions.invoke('invite-admin', { body: { email: 'x@firm.test' } })
  expect(data).toMatchObject({ ok: false })
})

test('a business owner is promoted, and is a client again once removed', async () => {
  const page = await openAdmins()
  // exact is needed: getByText otherwise matches parts of a text in any case, and at the second
  // click it would also find 'Choose a client to promote.'
  await page.getByText('Promote', { exact: true }).click()
  await page.getByText('Choose a client to promote.').waitFor()
  await expectAccessible(page)
  await page.selectOption('#admin-add-select', { label: 'Ines Calder' })
  await page.getByText('Promote', { exact: true }).click()
  await page.getByText('Promoted to support admin ✓').waitFor()
  // The test leaves the field for the role alone, so this checks what the form gives by itself.
  expect(await roleOf('agent@demo.test')).toBe('worker_admin')
  const choice = page.locator('#admin-add-select option', { hasText: 'Ines Calder' })
  await choice.waitFor({ state: 'detached' })
  // count does not wait as a click does. It can be relied on here, because the choices are offered
  // anew only after the rows have been drawn.
  expect(await operator(page, 'Nora Finch').getByText('Remove').count()).toBe(0)
  await operator(page, 'Ines Calder').getByText('Remove').click()
  await page.click('.dlg-ok')
  await choice.waitFor({ state: 'attached' })
  expect(await roleOf('agent@demo.test')).toBe('client')
  // The page does not wait for its entries in the audit trail, so they may arrive after the role
  // has changed.
  await expect
    .poll(() => backend.sql(`select action from admin_audit where target_id = $1 order by created_at`, [idOf('agent')]))
    .toEqual([{ action: 'promote_worker_admin' }, { action: 'remove_admin' }])
})

test('an owner who comes to help with support keeps their business, with a way in for them and for others', async () => {
  await backend.sql(`update private.profiles set role = 'worker_admin' where id = $1`, [otherFirm])
  const admin = await openPage(backend, 'admin.html#view-clients', { as: 'admin' })
  const client = admin.locator(`#clients-list [data-id="${otherFirm}"]`)
  await client.getByText('Open & control →').waitFor()
  // Who runs the platform is locked out by nobody.
  await client.getByText('Actions').click()
  await admin.locator('.sheet').getByText('Team & pay').waitFor()
  // The sheet has been drawn by now, since 'Team & pay' was waited for. On an empty sheet a count
  // of 0 would prove nothing.
  expect(await admin.locator('.sheet').getByText('Lock').count()).toBe(0)

  const owner = await openPage(backend, 'admin.html', { as: 'other' })
  await owner.getByText('My own business').click()
  await owner.getByText("You're in your own business.").waitFor()
  await owner.locator('#content').getByText('Outstanding').first().waitFor()
  // The insert names nothing but the action; who acted, and for whom, is filled in by the backend.
  // In their own business the owner counts as its client, although their profile says
  // worker_admin.
  await backend.client('other', { actFor: otherFirm }).from('admin_audit').insert({ action: 'printed' })
  const trail = await backend.sql(`select actor_role, owner from admin_audit order by created_at desc limit 1`)
  expect(trail).toEqual([{ actor_role: 'client', owner: otherFirm }])
  await owner.locator('#managed-banner').getByText('Admin console').click()
  await owner.locator('#who-name', { hasText: 'Support admin' }).waitFor()
})

test('who lost the mail that confirms their address gets another', async () => {
  const email = 'lost@firm.test'
  await backend.client().auth.signUp({ email, password: PASSWORD, options: { data: { business: 'Lost & Found' } } })
  // Empties the outbox, so that the last line can prove that one mail went out in all, and none to
  // the two addresses that were refused.
  await backend.sql(`delete from local.outbox`)
  const page = await openAdmins()
  const send = async (address: string) => {
    await page.fill('#admin-confirm-email', address)
    await page.getByText('Send confirmation').click()
  }
  await send('   ')
  await page.getByText("Enter the user's email.").waitFor()
  await send('owner@demo.test')
  await page.getByText('This address is already confirmed.').waitFor()
  await send('unknown@firm.test')
  await page.getByText('There is no account with this address').waitFor()
  await send(email)
  await page.getByText(`✓ Confirmation email sent to ${email}.`).waitFor()
  // Using the new link confirms the address. The business given at sign-up has to be in the
  // profile afterwards.
  await fetch(await latestLink(email), { method: 'POST', redirect: 'manual' })
  expect(await backend.sql(`select business from private.profiles where email = $1`, [email])).toEqual([
    { business: 'Lost & Found' },
  ])
  expect(await backend.sql(`select recipient from local.outbox`)).toEqual([{ recipient: email }])
})

test('a link to choose a new password is said to be sent only where there is an account', async () => {
  const page = await openAdmins()
  const send = async (address: string) => {
    await page.fill('#admin-reset-email', address)
    await page.getByText('Send reset link').click()
  }
  await send('unknown@firm.test')
  // Looked up inside its own message, because the form for confirmations uses the same sentence.
  await page.locator('#admin-reset-msg', { hasText: 'There is no account with this address.' }).waitFor()
  await send('owner@demo.test')
  await page.getByText('✓ Reset link sent to owner@demo.test').waitFor()
})

/*
 * Takes a crew member from the office's invitation through the mailed link to the crew app, and
 * checks that the trade, level and rate chosen in the office arrive in the profile. Office and
 * phone are two pages on one backend, with local.outbox as the mailbox between them.
 */
import { expect, test } from 'vitest'
import { firm, otherFirm } from '../backend/seed/world'
import { backendForTest } from './backend'
import { openPage, PHONE } from './browser'

test('an invited crew member signs up through the mailed link and lands in the crew app', async () => {
  const backend = await backendForTest()
  const email = 'ana.ruiz@example.com'
  // Polls until the newest mail to this address matches kind, as it may not be there at once. The
  // empty string keeps the poll going while there is none.
  const mailedLink = async (kind: RegExp) => {
    const read = () =>
      backend.sql('select body from local.outbox where recipient = $1 order by id desc limit 1', [email])
    await expect.poll(async () => (await read())[0]?.body ?? '').toMatch(kind)
    return /href="([^"]+)"/.exec((await read())[0]!.body)![1]!.replaceAll('&amp;', '&')
  }

  const office = await openPage(backend, 'dashboard.html#view-team-workers', { as: 'owner' })
  await office.click('text=+ Invite worker')
  // The leading space has to be dropped on the way, since mail and profile are looked up by the
  // address without it.
  await office.fill('#worker-email', ` ${email}`)
  await office.selectOption('#worker-trade', 'Plumber')
  await office.selectOption('#worker-level', 'Journeyman')
  // Nobody types the rate: it follows from the trade and level, and must be there before the form
  // is sent.
  await expect.poll(() => office.inputValue('#worker-rate')).toBe('40')
  await office.click('#add-worker-form .btn')
  await office.getByText(`Invited ✓ — emailed sign-up instructions to ${email}`).waitFor()
  expect(await office.getAttribute('#txtinv a', 'href')).toContain(encodeURIComponent(`Sign in with ${email} here: `))

  // A later invitation of somebody else's changes nothing: the link names its own.
  await backend.client('other').from('worker_invites').insert({ employer: otherFirm, email })
  const phone = await openPage(backend, await mailedLink(/worker-login/), PHONE)
  await phone.getByText(/on the crew of/).waitFor()
  expect(await phone.getByLabel('Email').inputValue()).toBe(email)
  await phone.getByLabel('Your name').fill('Ana Ruiz')
  await phone.getByLabel('Password', { exact: true }).fill('copper-and-solder')
  await phone.click('#submit-btn')
  await phone.waitForURL('**/app/worker.html*')
  await phone.getByText("You're clocked out.").first().waitFor()
  // The array has one element, so a second profile with this address would fail the test too.
  expect(await backend.sql('select * from profiles where email = $1', [email])).toMatchObject([
    { role: 'worker', employer: firm, full_name: 'Ana Ruiz', trade: 'Plumber', level: 'Journeyman', pay_rate: '40' },
  ])

  await office.click('#view-team-workers .cat-back')
  await office.evaluate(() => window.__reloadTeam?.())
  const row = office.locator('#workers-list tr', { hasText: 'Ana Ruiz' })
  // innerText gives letters as the style shows them, possibly in capitals, hence the i flag.
  expect(await row.innerText()).toMatch(/\$40\.00\/hr\s+active/i)
})

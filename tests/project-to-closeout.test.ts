/*
 * Follows one project through the office page of its owner, the phone of the customer who signs a
 * change order, and the progress page that a token opens. The office page stays open throughout,
 * so it holds an older contract value when the customer signs; its later saves must leave the
 * signed amount in place. The figures build on each other: 20,000 and the signed 1,500 make the
 * contract, and half of it becomes the draw. Accessibility is checked on the way, each time once
 * the content is there.
 */
import { expect, test } from 'vitest'
import { firm } from '../backend/seed/world'
import { expectAccessible } from './accessibility'
import { backendForTest } from './backend'
import { openPage, PHONE } from './browser'

test('a project is made, grows by a change order that its customer signs, is drawn and closed', async () => {
  const backend = await backendForTest()
  // Reads the row anew at each call, so it gives the state at that moment.
  const stored = async () =>
    (await backend.sql('select * from jobs where employer = $1 and name = $2', [firm, 'Garage suite']))[0]!
  const office = await openPage(backend, 'dashboard.html#view-team-jobs', { as: 'owner' })
  await office.locator('#jobs-list tr', { hasText: 'Kensington Row' }).waitFor()
  await expectAccessible(office, '#view-team-jobs')

  await office.locator('.unfold label').click()
  await office.fill('#job-name', 'Garage suite')
  await office.fill('#jb-gc', 'Dana')
  // Picking the suggestion puts the full name in place of the typed "Dana"; the stored
  // customer_name at the end depends on it.
  await office.locator('.suggestions', { hasText: 'Dana Whitford' }).locator('[data-at]').first().click()
  await office.fill('#jb-contract', '20000')
  await office.selectOption('#job-worker', { label: 'Joe Cardinal' })
  await office.getByRole('button', { name: 'Add project' }).click()
  await office.getByText('Job added ✓ — notifying the crew lead').waitFor()
  const row = office.locator('#jobs-list tr', { hasText: 'Garage suite' })
  await row.locator('summary').click()
  await row.getByLabel('Add worker').selectOption({ label: 'Sam Okafor' })
  await row.getByTitle('Remove from crew').waitFor()
  await row.getByLabel('Require a ticket').selectOption({ label: 'Gas B' })
  await row.getByTitle('No qualified crew member holds this ticket').waitFor()

  await office.locator('.stages button', { hasText: 'Garage suite' }).click()
  await office.getByRole('heading', { name: 'Project — Garage suite' }).waitFor()
  await office.fill('#jd-progress', '50')
  await office.locator('#jd-stage').getByRole('button', { name: 'Save' }).click()
  await office.locator('#jd-msg', { hasText: 'Saved ✓' }).waitFor()

  await office.fill('#co-title', 'Second window')
  await office.fill('#co-amount', '1400')
  await office.getByRole('button', { name: 'Add CO' }).click()
  const change = office.locator('#co-list tr', { hasText: 'Second window' })
  await change.getByRole('button', { name: 'Client sign-link' }).click()
  const link = await office.inputValue('#dlg-link')
  await office.locator('.dlg-ok').click()
  await expectAccessible(office, '#jobdocs-panel')

  // The request that is aborted below shows up in the browser as ERR_FAILED, so that error is
  // expected.
  const customer = await openPage(backend, link, { ...PHONE, expectedErrors: /ERR_FAILED/ })
  const sign = customer.getByRole('button', { name: 'Approve & sign' })
  await sign.waitFor()
  await expectAccessible(customer)
  await customer.fill('#signer', '  ')
  await sign.tap()
  await customer.getByText('Please type your name to sign.').waitFor()
  await customer.fill('#signer', 'Dana Whitford')
  // Without an exact match the name would also fit "Approve & sign".
  const approve = customer.getByRole('button', { name: 'Approve', exact: true })
  // Only the first attempt to sign fails; the later ones reach the backend.
  await customer.route('**/rpc/co_sign', (route) => route.abort(), { times: 1 })
  await sign.tap()
  await approve.tap()
  await customer.getByText("we couldn't record your signature").waitFor()
  // The office has raised the price since the customer opened the page.
  await change.locator('[data-do=price]').fill('1500')
  // Leaving the field is what makes the browser report the new price as changed.
  await change.locator('[data-do=price]').press('Tab')
  // The new price must be stored before the customer approves, or the old 1400 would still be
  // right and the signature would go through.
  await expect
    .poll(() => backend.sql(`select from change_orders where title = 'Second window' and amount = 1500`))
    .toHaveLength(1)
  // This approval is for the 1400 that the customer has read, so it is refused, and signing starts
  // again with 1500 on show.
  await approve.tap()
  await customer.getByText('This change order was changed while you were reading it.').waitFor()
  await customer.fill('#signer', 'Dana Whitford')
  await sign.tap()
  await customer.getByText('Approve this change order for $1500.00').waitFor()
  await approve.tap()
  await customer.getByText('✓ Approved & signed by Dana Whitford. Thank you!').waitFor()

  // The office's page still holds the contract as it was: what it saves mustn't take the customer's signature back.
  await office.getByRole('button', { name: 'Draws & closeout' }).click()
  await office.fill('#jd-wmonths', '24')
  await office.locator('#jd-stage').getByRole('button', { name: 'Save' }).click()
  // 20,000 + 1,500 = 21,500, of which 50% is 10,750. Had the save put back the old contract, it
  // would say $10,000.00.
  await office.getByText('bill up to current progress (50%): $10,750.00').waitFor()
  await office.getByRole('button', { name: 'Generate draw invoice' }).click()
  await office.getByText(/Draft draw invoice INV-\d+ for \$10,750.00 created ✓/).waitFor()
  await office.getByText('billed to date $10,750.00 · bill up to current progress (50%): $0.00').waitFor()
  await office.getByRole('button', { name: 'Save & mark complete' }).click()
  await office.getByText('Project marked complete ✓').waitFor()
  expect(await stored()).toMatchObject({
    customer_name: 'Dana Whitford',
    contract_value: '21500',
    drawn_amount: '10750.00',
    progress: '50',
    warranty_months: 24,
    closed: true,
  })

  // The follower is signed in as nobody; the token in the address is all that the page gets.
  const { progress_token } = await stored()
  const follower = await openPage(backend, `progress.html?t=${progress_token}`, PHONE)
  await follower.getByRole('heading', { name: 'Garage suite' }).waitFor()
  expect(await follower.innerText('.progress')).toMatch(/Overall progress\s+50%/)
  await expectAccessible(follower)
})

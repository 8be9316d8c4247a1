/*
 * Runs the crew tickets page in a browser against a test backend, once as the owner who changes
 * things and once as somebody who may only look. Each step waits for a figure or control to show
 * the stored result before the next begins, because every change is saved and loaded again in
 * between. Some changes are made straight in the database, followed by a reload, and results that
 * the page doesn't show are read from there.
 */
import { expect, test } from 'vitest'
import { firm, idOf } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { addLooker, backendForTest } from '../../../tests/backend'
import { openPage } from '../../../tests/browser'

test('the office sets tiers and mentors, and a certificate that is added again is renewed', async () => {
  const backend = await backendForTest()
  const page = await openPage(backend, 'dashboard.html#view-compliance', { as: 'owner' })
  const of = (label: string) => page.locator('#comp-list').getByLabel(label)
  await of('Tier of Joe Cardinal').selectOption('master')
  await page.locator('#comp-summary').getByText('✓ 1').waitFor()
  await of('Tier of Sam Okafor').selectOption('apprentice')
  await of('Mentor of Sam Okafor').selectOption({ label: 'Joe Cardinal' })
  // Sam was an apprentice without a mentor until this choice, so the count has to fall back to
  // zero.
  await page.locator('#comp-summary').getByText('✓ 0').waitFor()
  await expectAccessible(page, '#view-compliance')

  // The master leaves: whoever relied on him has to find another one.
  await backend.sql('update private.profiles set active = false where id = $1', [idOf('lead')])
  // Sam's row still names Joe as mentor, but the page counts only mentors on staff: no master is
  // left, and one apprentice is alone.
  await page.reload()
  await page.locator('#comp-summary').getByText('⛔ none').waitFor()
  await page.locator('#comp-summary').getByText('⚠ 1').waitFor()
  await backend.sql('update private.profiles set active = true where id = $1', [idOf('lead')])
  await page.reload()
  await of('Tier of Sam Okafor').selectOption('journeyman')
  // Only apprentices get a mentor list, so it has to go with the new tier.
  await of('Mentor of Sam Okafor').waitFor({ state: 'detached' })

  // Typed sign by sign, as people do: the year is 0002 on its way.
  await of('Certificate of Joe Cardinal expires').focus()
  await page.keyboard.type('03152028', { delay: 100 })
  // A click elsewhere takes the focus from the field, which is what saves a typed date.
  await page.getByRole('heading', { name: 'Crew tickets' }).click()
  const expiry = () => backend.sql('select cert_expiry::text from private.profiles where id = $1', [idOf('lead')])
  await expect.poll(expiry).toEqual([{ cert_expiry: '2028-03-15' }])

  await page.getByRole('button', { name: 'Add endorsement' }).click()
  await page.locator('#comp-end-worker').selectOption(idOf('crew'))
  for (const ticket of ['A-1', 'A-2']) {
    await page.locator('#comp-end-type').selectOption({ label: 'Medical gas' })
    await page.locator('#comp-end-ticket').fill(ticket)
    await page.locator('#comp-end-save').click()
    // The field is emptied only after a save went through, so the second ticket can't overtake the
    // first. Both are of one type for one person, so a single row with A-2 must remain.
    await expect.poll(() => page.locator('#comp-end-ticket').inputValue()).toBe('')
  }
  expect(
    await backend.sql(
      `select ticket_number, is_verified from specialist_endorsements where employer_id = $1 and type = 'medical_gas'`,
      [firm],
    ),
  ).toEqual([{ ticket_number: 'A-2', is_verified: true }])
})

test('who keeps the books for an agent and has no say in pay sees tiers and certificates, and changes none', async () => {
  const backend = await backendForTest()
  await addLooker(backend)
  await backend.sql(`update agency_staff set role = 'bookkeeper' where user_id = $1`, [idOf('affiliate')])
  const page = await openPage(backend, `dashboard.html?as=${firm}#view-compliance`, { as: 'affiliate' })
  const controls = page.locator('#comp-list').getByLabel(/Joe Cardinal/)
  await controls.first().waitFor()
  // Joe has two controls, his tier and his expiry date. He is no apprentice here, so there is no
  // mentor list among them.
  expect(await controls.evaluateAll((all) => all.map((control) => control.matches(':disabled')))).toEqual([true, true])
})

/*
 * Follows one estimate from the office to the customer's phone and back: written with three
 * options, mailed, signed, then billed as a deposit and a remainder. Both pages work on the same
 * backend, and the link passes between them through the local.outbox table. The steps build on
 * each other, so a failure early on stops all that follow.
 */
import { expect, test } from 'vitest'
import { firm } from '../backend/seed/world'
import { expectAccessible } from './accessibility'
import { backendForTest } from './backend'
import { openPage, PHONE } from './browser'

const PHOTO = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

test('an estimate with three options is mailed, signed on the customer’s phone, and billed deposit first', async () => {
  const backend = await backendForTest()
  const office = await openPage(backend, 'dashboard.html#view-estimates', { as: 'owner' })
  await office.getByRole('button', { name: '+ New estimate' }).click()
  await office.fill('#eb-customer', 'Ana Ruiz')
  await office.fill('#eb-custemail', 'ana@ruiz.test')
  await office.fill('#eb-deposit', '30')
  // The form starts with one option, so the button is clicked only for places 1 and 2. Quantities
  // are 1, 2 and 3 of the same item, whose price comes from the picked suggestion: 1538.25,
  // 3076.50 and 4614.75.
  for (const [place, name] of ['Good', 'Better', 'Best'].entries()) {
    if (place) await office.click('#eb-add-opt')
    const option = office.locator('.eb-opt').nth(place)
    await option.locator('.eb-label').fill(name)
    await option.locator('.ib-d').fill('hot water tank, 40')
    await office.locator('.suggestions [data-at]').first().click()
    await option.locator('.ib-q').fill(String(place + 1))
  }
  await office.setInputFiles('#eb-photos', { name: 'tank.png', mimeType: 'image/png', buffer: PHOTO })
  // The picture has to be in the list before the reload below, which would otherwise race with its
  // upload.
  await office.locator('#eb-photo-list img[src]').waitFor()
  await expectAccessible(office)

  // Nobody pressed anything: the page kept it.
  await office.reload()
  await office.getByRole('button', { name: '+ New estimate' }).click()
  await office.click('text=Resume')
  // Totals are compared after resuming, which shows that options, quantities and prices all came
  // back from the draft.
  expect(await office.locator('.eb-total').allInnerTexts()).toEqual(['$1538.25', '$3076.50', '$4614.75'])
  await office.click('#eb-save')
  await office.getByText('Estimate saved ✓').waitFor()

  // A locator is looked up anew at each use, so row stays valid while the list is redrawn. The
  // number must be the one that a fresh backend gives to its next estimate.
  const row = office.locator('#est-list tr', { hasText: 'EST-000209' })
  const act = async (name: string) => {
    await row.getByRole('button', { name: 'Actions' }).click()
    await office.locator('.sheet').getByRole('button', { name }).click()
  }
  await act('Share link')
  await expect.poll(() => office.inputValue('#share-email')).toBe('ana@ruiz.test')
  await office.click('#share-send')
  await office.getByText('Email sent to ana@ruiz.test ✓').waitFor()
  await office.click('#share-close')

  const [mail] = await backend.sql(
    `select body from local.outbox where recipient = 'ana@ruiz.test' order by id desc limit 1`,
  )
  // In the mail the link stands in an HTML attribute, so its ampersands are escaped and must be
  // turned back before the address is opened.
  const phone = await openPage(backend, /href="([^"]+)"/.exec(mail!.body)![1]!.replaceAll('&amp;', '&'), PHONE)
  await phone.locator('#photos img').waitFor()
  await expectAccessible(phone)
  expect(await phone.evaluate(() => document.documentElement.scrollWidth <= innerWidth)).toBe(true)
  await phone.getByRole('button', { name: 'Choose Better' }).tap()
  await phone.getByText('Confirm your selection: Better ($3076.50)?').waitFor()
  await phone.fill('#signer', 'Ana Ruiz')
  // boundingBox and the mouse both count from the corner of the viewport, so offsets from the box
  // land on the canvas. Press, move and release draw one stroke as the signature.
  const pad = (await phone.locator('dialog canvas').boundingBox())!
  await phone.mouse.move(pad.x + 20, pad.y + 20)
  await phone.mouse.down()
  await phone.mouse.move(pad.x + 120, pad.y + 60)
  await phone.mouse.up()
  await phone.getByRole('button', { name: 'Confirm' }).tap()
  await phone.getByText('You selected Better.').waitFor()

  // The office sees it without lifting a finger.
  await row.getByText('chose Better').waitFor()
  await act('View')
  await office
    .locator('.signed', { hasText: /Accepted by Ana Ruiz on .+: \$3076.50/ })
    .getByRole('img')
    .waitFor()
  await office.click('text=← Back to estimates')
  await act('Bill deposit')
  // The 30 typed into the estimate is offered again here: 30 % of 3076.50 is 922.95.
  expect(await office.inputValue('#dlg-pct')).toBe('30')
  await office.click('.dlg-ok')
  await row.getByText('$922.95 deposited').waitFor()
  await act('Convert to invoice')
  await office.getByText('(Better)?').waitFor()
  // The second click must not make a second invoice. The query below expects exactly two rows, the
  // deposit of 922.95 and the remainder, 3076.50 - 922.95 = 2153.55.
  await office.dblclick('.dlg-ok')
  await row.locator('.pill', { hasText: 'invoiced' }).waitFor()
  expect(
    await backend.sql(
      `select amount::float, status from invoices where owner = $1 and customer_name = 'Ana Ruiz' order by created_at`,
      [firm],
    ),
  ).toEqual([
    { amount: 922.95, status: 'draft' },
    { amount: 2153.55, status: 'draft' },
  ])
})

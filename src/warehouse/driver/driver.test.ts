/*
 * Plays one delivery through the drivers' page in a phone-sized browser against a test backend.
 * The steps build on each other: a failed first read, picking with lost answers, dispatch, then
 * drop-off with photo and signature. At the end the same run is set back to packed to see what a
 * suspended driver can still do. The page is checked by its texts, and the stored row by stored().
 */
import { expect, test } from 'vitest'
import { idOf } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { backendForTest, PASSWORD } from '../../../tests/backend'
import { loseAnswer, loseNextAnswer, openPage, PHONE } from '../../../tests/browser'

test('a driver takes a run from the shelf to the door, and a suspended one is out', async () => {
  const backend = await backendForTest()
  const id = idOf('delivery D-0031')
  // Asking for both proofs makes the form want a photo and then a signature. The coordinates come
  // back below in the directions link, as 51.05%2C-114.09.
  await backend.sql(
    `update deliveries set proof_required = 'both', dest_lat = 51.05, dest_lng = -114.09 where id = $1`,
    [id],
  )
  // Two pieces with none picked let the count go through 0 / 2, 1 / 2 and 2 / 2.
  await backend.sql('update delivery_items set qty = 2, picked_qty = 0 where delivery_id = $1', [id])
  const stored = async () => (await backend.sql('select * from deliveries where id = $1', [id]))[0]!

  const page = await openPage(backend, 'deliveries-app.html', {
    ...PHONE,
    hearsNews: true,
    expectedErrors: /status of (400|401|403|500)|ERR_FAILED/,
  })
  await page.route('**/export/embed.html*', (route) => route.fulfill({ body: '' }))
  const reading = '**/rpc/driver_my_deliveries'
  await page.route(reading, (route) => route.fulfill({ status: 500, json: { message: 'Down' } }))
  await page.fill('#dv-email', 'crew@demo.test')
  await page.fill('#dv-pass', PASSWORD)
  await page.click('#dv-auth-form .btn')
  await page.getByText('Your runs could not be loaded.').waitFor()
  await page.unroute(reading)
  await page.getByText('Try again').click()
  await page.locator('#dv-list', { hasText: 'D-0031' }).waitFor()
  await expectAccessible(page)
  // Dispatch gives them another one meanwhile.
  const [other] = await backend.sql(
    `update deliveries given set status = 'pending', driver_staff_id = own.driver_staff_id from deliveries own
     where own.id = $1 and given.id = (select id from deliveries where id <> $1 and employer = own.employer limit 1) returning given.ref`,
    [id],
  )
  // Nothing is pressed or reloaded after the update, so the open list has to pick up the new run
  // by itself.
  await page.locator('#dv-list', { hasText: other!.ref }).waitFor()
  await page.click('#dv-list >> text=D-0031')
  await expectAccessible(page)

  const detail = page.locator('#dv-detail')
  const scan = async (code: string) => {
    await detail.getByText('Scan to pick').click()
    await page.fill('#dlg-code', code)
    await page.click('.dlg-ok')
  }
  const elbow = detail.locator('li', { hasText: 'PEX elbow' })
  // A scanned code is foreign text. The message has to show these tags as characters, not as bold
  // type.
  await scan('<b>4711</b>')
  await detail.getByText('⚠ "<b>4711</b>" is not on this manifest.').waitFor()
  await scan('062700010024')
  await elbow.getByText('1 / 2').waitFor()
  // Its answer gets lost, and it counts once.
  await loseNextAnswer(page, '**/rpc/pick_scan')
  await elbow.getByLabel('Reduce').click()
  await elbow.getByText('0 / 2').waitFor()
  // Nobody hears of the next one at all. Pressed again, it still counts once.
  let asked = 0
  // The first request loses its answer, and the question after the stored count is aborted. Both
  // uses of the route are then spent, so the next press gets through.
  await page.route('**/rpc/pick_scan', (route) => (asked++ ? route.abort() : loseAnswer(route)), { times: 2 })
  await elbow.getByLabel('Increase').click()
  await detail.getByText("Pick count wasn't saved").waitFor()
  // The first press finds 1 stored while the page shows 0, and takes over that 1 without adding to
  // it. The second press adds the other piece.
  for (const counted of ['1 / 2', '2 / 2']) {
    await elbow.getByLabel('Increase').click()
    await elbow.getByText(counted).waitFor()
  }
  await scan('062700010024')
  await detail.getByText('is already fully picked').waitFor()
  await elbow.getByText('Packed').click()

  await detail.getByText('Mark packed →').click()
  await detail.getByText('dispatch truck →').click()
  await page.locator('.dlg', { hasText: 'out of Main warehouse.' }).getByText('Continue').click()
  await detail.locator('iframe').waitFor()
  expect(await detail.getByText('Directions to site').getAttribute('href')).toContain('51.05%2C-114.09')
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(390)

  await detail.getByText('Confirm drop-off').click()
  const form = page.locator('dialog')
  const confirm = form.getByText('Confirm delivered')
  await confirm.click()
  await form.getByText('A delivery photo is required.').waitFor()
  // A piece of the page itself serves as a real PNG to upload. It is expected as a JPEG in the
  // stored row.
  const picture = await page.screenshot({ clip: { x: 0, y: 0, width: 50, height: 40 } })
  await form.locator('[type=file]').setInputFiles({ name: 'door.png', mimeType: 'image/png', buffer: picture })
  await confirm.click()
  await form.getByText('A signature is required.').waitFor()
  const pad = form.locator('canvas')
  // The mouse works in viewport coordinates, so the pad has to be in view before its box is
  // measured.
  await pad.scrollIntoViewIfNeeded()
  const { x, y } = (await pad.boundingBox())!
  await page.mouse.move(x + 40, y + 40)
  await page.mouse.down()
  await page.mouse.move(x + 120, y + 70)
  await page.mouse.up()
  await confirm.click()
  await detail.getByText('· delivered').waitFor()
  expect(await stored()).toMatchObject({
    status: 'delivered',
    proof_photo: expect.stringMatching('^data:image/jpeg'),
    proof_signature: expect.stringMatching('^data:image/png'),
  })

  // Back to packed, so that a step is left for the backend to refuse. The suspension comes after
  // the reload, while the run is already open.
  await backend.sql(`update deliveries set status = 'packed' where id = $1`, [id])
  await page.reload()
  await page.click('#dv-list >> text=D-0031')
  await backend.sql('update private.profiles set active = false where id = $1', [idOf('crew')])
  await detail.getByText('dispatch truck →').click()
  await page.getByText('Continue', { exact: true }).click()
  await page.getByRole('dialog', { name: 'You have been logged out' }).waitFor()
  expect((await stored()).status).toBe('packed')
})

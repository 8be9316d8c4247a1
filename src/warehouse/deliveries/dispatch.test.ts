/*
 * Takes one delivery through the office's pages in a real browser against a test backend, from the
 * empty form to the stored proof. The steps build on each other: the run created first is the one
 * counted, shipped short, dispatched and delivered. In between, answers are lost or reads cut off
 * on purpose to see what the page makes of it. The last check reads the stock movements from the
 * database rather than from the screen.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm, idOf } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { loseAnswer, openPage } from '../../../tests/browser'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
// The question mark matters when the backend failed to start: closing nothing would then hide the
// real error behind a second one.
afterAll(() => backend?.close())

/** A picture of one pixel. */
const PHOTO = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

test('the office creates a delivery, counts it, ships it short, sends it out and proves that it arrived', async () => {
  // The requests cut off further down make the browser log that something failed to load, so that
  // message is expected here.
  const page = await openPage(backend, 'dashboard.html#view-deliveries', {
    as: 'office',
    expectedErrors: /Failed to load/,
  })
  const view = page.locator('#view-deliveries')
  const press = (name: string | RegExp) => view.getByRole('button', { name, exact: true }).click()
  const confirm = (name: string) => page.getByRole('dialog').getByRole('button', { name, exact: true }).click()

  // Cancelled runs don't show under the active chip. That empties the list, and what appears later
  // comes from this test.
  await backend.sql(`update deliveries set status = 'cancelled'`)
  await page.reload()
  await view.getByText('No deliveries here.').waitFor()
  await view.getByRole('heading', { name: 'New delivery' }).click()
  // An option in a closed select doesn't count as visible, so the wait is for its being in the
  // page.
  await view.locator('#del-source option', { hasText: 'Main warehouse' }).waitFor({ state: 'attached' })
  await press('Create delivery')
  await view.getByText('Add at least one item with a quantity.').waitFor()
  await view.getByLabel('Material').selectOption(idOf('material Ball valve, 1/2 in'))
  await view.getByLabel('Quantity').fill('10')
  // More than one element may carry this label, and check() needs the choice, not the text field
  // for the name.
  await view.getByLabel('Customer', { exact: true }).first().check()
  await press('Create delivery')
  await view.getByText('Enter a customer name.').waitFor()
  // Of two customers with that name the one goes who was picked, not the one who has been there longer.
  await backend.sql(`insert into customers (owner, name) values ($1, 'Heather Strand')`, [firm])
  await view.locator('#del-customer').fill('heather strand')
  // Both customers of that name are offered, whatever the case typed. Which of them is second
  // doesn't matter, as the id is read from the field right after.
  await page.locator('.suggestions [role=option]').nth(1).click()
  const picked = await view.locator('#del-customer').getAttribute('data-cust-id')
  // Done after the pick, so that the picked one is the newer in any case. A lookup by name that
  // prefers the older would then end up with the wrong customer, and the query at the end would
  // find nothing.
  await backend.sql(
    `update customers set created_at = case id when $1 then now() else '2000-01-01' end where name = 'Heather Strand'`,
    [picked],
  )
  await view.locator('#del-source').selectOption({ label: 'Main warehouse' })
  await view.locator('#del-proof').selectOption('both')
  // Its answer gets lost and nothing can be read, so that it is sent again. Then the page finds out that it is stored.
  await page.route('**/rpc/create_delivery', loseAnswer, { times: 2 })
  // With the list cut off too, the page can't find out that the delivery is stored and has to
  // report the lost connection.
  await page.route('**/rpc/list_deliveries', (route) => route.abort())
  await press('Create delivery')
  await view.getByText("Couldn't create: the connection dropped").waitFor()
  await page.unroute('**/rpc/list_deliveries')
  // The form is unchanged, so the same id goes out. This answer gets lost as well, but now the
  // list can be read and the delivery is found in it.
  await press('Create delivery')
  await page.getByText('Delivery created ✓').waitFor()
  const row = view.locator('#del-list > tr', { hasText: 'Ball valve, 1/2 in ×10' })
  await row.getByRole('button').click()
  // Two sends under one id have made one delivery.
  expect(await row.count()).toBe(1)

  await press('Start picking →')
  await view.getByRole('button', { name: 'Mark packed →' }).waitFor()
  const count = view.getByLabel('Picked count for Ball valve, 1/2 in')
  // The page itself lets 999 pass, as it just asks for 0 or more; the upper bound of 10 comes back
  // from the backend.
  await count.fill('999')
  await count.press('Enter')
  await view.getByText("Picked count wasn't saved: the count must be between 0 and 10. The screen now shows").waitFor()
  expect(await count.inputValue()).toBe('0')
  // This one is refused in the page before anything is sent, yet takes the same way back to the
  // stored value.
  await count.fill('-1')
  await count.press('Tab')
  await view.getByText("Picked count wasn't saved: enter a count of 0 or more. The screen now shows").waitFor()
  // Whoever went on by keyboard finds the field as it is stored.
  expect([await count.inputValue(), await count.isEnabled()]).toEqual(['0', true])
  // Nor does the tick that they came to keep the field locked while nothing can be read.
  await page.route('**/rpc/list_deliveries', (route) => route.abort())
  await count.fill('6')
  await count.press('Tab')
  await expect.poll(() => count.isEnabled()).toBe(true)
  await page.unroute('**/rpc/list_deliveries')
  // 7 of 10 is more than nothing and less than ordered, which is what brings up the button to ship
  // short.
  await count.fill('7')
  await count.press('Tab')
  await view.getByRole('button', { name: 'Ship short: Ball valve, 1/2 in' }).waitFor()
  await expectAccessible(page, '#view-deliveries')
  await press('Ship short: Ball valve, 1/2 in')
  await page.getByLabel('Reason').fill('only 7 in stock')
  await confirm('Ship 7')
  await view.getByText('shipped short from 10: only 7 in stock').waitFor()
  await press('Mark packed →')
  await press(/Dispatch \(issue stock\)/)
  await page.getByText('This issues the picked quantities out of Main warehouse.').waitFor()
  await confirm('Continue')

  await press('Mark delivered')
  await expectAccessible(page, '.proof')
  await confirm('Confirm delivered')
  await page.getByText('A delivery photo is required.').waitFor()
  await page.getByLabel('Delivery photo').setInputFiles({ name: 'door.png', mimeType: 'image/png', buffer: PHOTO })
  await page.getByRole('img', { name: 'Delivery photo' }).waitFor()
  // A click beside the dialog must leave it open with its photo. The next press would fail if it
  // had closed.
  await page.mouse.click(5, 5)
  await confirm('Confirm delivered')
  await page.getByText('A signature is required.').waitFor()
  // The pad is drawn on with the mouse, so its place on the screen is needed for a stroke that
  // surely lies within it.
  const pad = (await page.getByRole('img', { name: 'Signature' }).boundingBox())!
  await page.mouse.move(pad.x + 40, pad.y + 40)
  await page.mouse.down()
  await page.mouse.move(pad.x + 120, pad.y + 70, { steps: 4 })
  await page.mouse.up()
  await confirm('Confirm delivered')
  await press('View proof')
  const proof = page.getByRole('dialog', { name: 'Proof of delivery' })
  await proof.getByRole('img', { name: 'Signature' }).waitFor()
  await proof.getByRole('img', { name: 'Delivery photo' }).waitFor()

  const [stored] = await backend.sql<{ moved: string }>(
    `select (select sum(delta) from stock_movements where note = 'Delivery ' || ref) as moved
     from deliveries where customer_id = $1 and status = 'delivered'`,
    [picked],
  )
  // The 7 picked have left the stock, not the 10 ordered. The sum comes back as text.
  expect(stored).toEqual({ moved: '-7' })
})

/*
 * Drives the warehouse view of the dashboard, and the worker page on a phone, through a browser,
 * and checks both what the page says and what the database holds. One backend serves all the tests
 * here, so stock that one test moves and requests it makes are still there for the next. Waiting
 * for a message is check and synchronisation in one: the step after a save relies on it. Several
 * tests lose or delay answers on purpose, to show that a repeated movement or request is stored
 * once.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { idOf, known } from '../../../backend/seed/world'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { loseAnswer, loseNextAnswer, openPage, PHONE } from '../../../tests/browser'

let backend: TestBackend
// The void drops the assigned value, so that the hook resolves to undefined: Vitest takes a
// function returned from beforeAll for a teardown.
beforeAll(async () => void (backend = await startBackend()))
// If the start failed, backend is still undefined, and the optional call keeps this hook from
// adding a second error.
afterAll(() => backend?.close())

const VALVE = 'Gas valve, 3/4 in'

/**
 * Looks inside the tab bar only, because the same words name buttons elsewhere: 'Transfer' is also
 * the button of the move form.
 */
const openTab = (page: Page, name: string) => page.locator('#wh-tabs').getByRole('button', { name }).click()
/**
 * nth counts from zero, so this is the third cell found. hasText matches a part of the row's text,
 * so if several rows contain the name, the cell comes from the first of them.
 */
const onHand = (page: Page, material: string) =>
  page.locator('#wh-list > tr', { hasText: material }).locator('td').nth(2)

/** What the database holds of a material: everywhere, and at the places by their names. */
async function held(material: string): Promise<Record<string, number>> {
  // Asks the tables themselves, whatever the page has drawn. The query starts from stock_levels,
  // so a place without a row for the material is missing from the result instead of being 0.
  const rows = await backend.sql<{ name: string; on_hand: string }>(
    `select l.name, s.on_hand from stock_levels s join stock_locations l on l.id = s.location_id
     join private.materials m on m.id = s.material_id where m.name = $1`,
    [material],
  )
  // on_hand is typed as text, so it becomes a number here for the comparisons with toEqual and
  // toBe.
  return Object.fromEntries(rows.map(({ name, on_hand }) => [name, Number(on_hand)]))
}

test('goods are received, issued to a job, counted, moved to a van and scanned', async () => {
  const page = await openPage(backend, 'dashboard.html#view-warehouse', { as: 'office' })
  await onHand(page, VALVE).getByText('19').waitFor()
  await openTab(page, 'Record movement')
  // Fills in action and quantity only. Material and job stay chosen from one save to the next,
  // which the calls below rely on. It doesn't wait for an outcome either, as each call expects its
  // own message.
  const enter = async (action: string, quantity: string) => {
    await page.locator('#wh-action').selectOption(action)
    await page.locator('#wh-qty').fill(quantity)
    await page.locator('#wh-form').getByRole('button', { name: 'Save' }).click()
  }
  await page.locator('#wh-material').selectOption({ label: `${VALVE} (ea)` })
  // No job is chosen yet, so this return has to bring up the request for one.
  await enter('return', '1')
  await page.getByText('Pick the job the material is coming back from.').waitFor()
  await enter('receive', '6')
  await page.getByText('Received ✓').waitFor()
  await page.locator('#wh-job').selectOption(known.project.id)
  await enter('issue', '4')
  await page.getByText('Issued ✓ — cost added to the job; the office reviews it under Costing.').waitFor()
  await enter('return', '1')
  await page.getByText("Returned ✓ — the job's material cost is reduced.", { exact: true }).waitFor()
  await page.locator('#wh-job').selectOption(idOf('job Boiler service'))
  await enter('return', '1')
  // Exact, because the longer message of the return before also contains these words and could end
  // the wait before this return is saved.
  await page.getByText('Returned ✓', { exact: true }).waitFor()
  // Some arrive before they are counted, and the page doesn't know of them.
  const arrived = {
    p_material: idOf(`material ${VALVE}`),
    p_location: idOf('place shop'),
    p_delta: 5,
    p_kind: 'receive',
  }
  // The client hands an error back as a value instead of throwing it, so without this check a
  // failed booking would go unnoticed and the count below would prove nothing.
  expect((await backend.client('owner').rpc('stock_move', arrived)).error).toBeNull()
  // Somebody looks elsewhere before the slow answer comes, and changes their mind about where.
  await page.route('**/rpc/stock_by_location', async (route) => {
    // Holds a reading of the stock back for half a second and then lets it through unchanged,
    // which leaves time to switch the place twice while an answer is under way.
    await wait(500)
    await route.continue()
  })
  // 20 is what was counted, not a change. A difference worked out from the page's own figure,
  // which is five too low, would leave 25 in the warehouse.
  await enter('adjust', '20')
  await page.locator('#wh-loc').selectOption({ label: 'Van 2 (vehicle)' })
  await page.locator('#wh-loc').selectOption({ label: 'Van 1 (vehicle)' })
  await page.getByText('Adjusted ✓').waitFor()
  // Two places were asked for in quick succession. The page has to end up with the one chosen
  // last, whichever answer comes when.
  await page.locator('#wh-at', { hasText: 'at Van 1' }).waitFor()
  // Handlers that are still asleep may finish first, and readings after this are no longer slowed.
  await page.unrouteAll({ behavior: 'wait' })
  // The adjustment belongs to the main warehouse, which was chosen when it was saved, and not to a
  // van chosen while it was under way.
  expect(await held(VALVE)).toEqual({ 'Main warehouse': 20, 'Van 1': 2, 'Van 2': 6 })

  await openTab(page, 'Transfer')
  await page.locator('#wh-move-material').selectOption({ label: `${VALVE} (ea)` })
  // Of the 20 in the main warehouse 15 remain, and Van 1 goes from 2 to 7, the figure that the
  // list and the sheet show below.
  await page.locator('#wh-move-qty').fill('5')
  await page.locator('#wh-move-form').getByRole('button', { name: 'Transfer' }).click()
  await page.getByText('Transferred ✓').waitFor()
  await openTab(page, 'Recent movements')
  // The newest movement is expected on top.
  await page.locator('#wh-moves > tr').first().getByText('Main warehouse → Van 1').waitFor()

  await page.locator('#wh-loc').selectOption({ label: 'Van 1 (vehicle)' })
  await openTab(page, 'Stock on hand')
  await onHand(page, VALVE).getByText('7').waitFor()
  await openTab(page, 'Record movement')
  // The code is typed in, so no camera is needed. What opens next depends on the code: an unknown
  // one can be assigned to the chosen material, a known one opens the sheet of its goods.
  const scan = async (code: string) => {
    await page.getByRole('button', { name: 'Scan barcode' }).click()
    await page.getByLabel('Barcode / code').fill(code)
    await page.getByRole('button', { name: 'Use code' }).click()
  }
  // What nothing carries yet goes on the goods that are chosen.
  await scan('4006381333931')
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByText(`Code assigned to ${VALVE}`).waitFor()
  // The same code now opens the sheet, which shows that the assignment was stored.
  await scan('4006381333931')
  const sheet = page.getByRole('dialog', { name: VALVE })
  await sheet.getByText('on hand: 7').waitFor()
  await sheet.getByLabel('Action').selectOption('adjust')
  await sheet.getByLabel('Qty').fill('3')
  await sheet.getByRole('button', { name: '✓ Confirm' }).click()
  await page.getByText('Recorded ✓').waitFor()
  // The count of 3 replaces the 7 in Van 1. The other places keep what they had: 15 after the
  // transfer, and 6.
  expect(await held(VALVE)).toEqual({ 'Main warehouse': 15, 'Van 1': 3, 'Van 2': 6 })
  // More is taken than the books know of.
  await enter('issue', '5')
  // Issuing 5 where the books hold 3 isn't refused. The stock goes to 3 - 5 = -2, and the page
  // asks for a count here and in the list.
  await page.getByText('By the books -2 are left here now: count what is there.').waitFor()
  await openTab(page, 'Stock on hand')
  await onHand(page, VALVE).getByText('to count').waitFor()
})

test('a movement whose answer gets lost counts once when it is sent again', async () => {
  const page = await openPage(backend, 'dashboard.html#view-warehouse', {
    as: 'office',
    expectedErrors: /Failed to load/,
  })
  await openTab(page, 'Record movement')
  await page.getByText('at Main warehouse').waitFor()
  await page.locator('#wh-material').selectOption(idOf('material Wax ring'))
  await page.locator('#wh-qty').fill('10')
  // Two answers to the movement get lost, and one look for the stored movement fails. At first the
  // page therefore can't tell whether it arrived and has to report a dropped connection. Both
  // routes end after their number of times, so a later save gets through.
  await page.route('**/rpc/stock_move', loseAnswer, { times: 2 })
  await page.route('**/stock_movements?select=id&*', (route) => route.abort(), { times: 1 })
  const save = page.locator('#wh-form').getByRole('button', { name: 'Save' })
  await save.click()
  await page.getByText("Couldn't save: the connection dropped").waitFor()
  // With signal again, the page finds out that it is stored.
  await save.click()
  await page.getByText('Received ✓').waitFor()
  // The ten came on top once. Booked again by the second save, they would make it 46.
  expect((await held('Wax ring'))['Main warehouse']).toBe(36)

  // Corrected before it is known to be stored, it doesn't come on top unseen.
  await page.locator('#wh-qty').fill('5')
  await loseNextAnswer(page, '**/rpc/stock_move')
  // The look for the stored movement fails once more, so the page still doesn't know about the 5
  // when the quantity is changed to 4.
  await page.route('**/stock_movements?select=id&*', (route) => route.abort(), { times: 1 })
  await save.click()
  await page.getByText("Couldn't save: the connection dropped").waitFor()
  await page.locator('#wh-qty').fill('4')
  await save.click()
  await page.getByText('what you entered before was saved after all').waitFor()
  // 36 + 5 = 41: the first entry stands, and the 4 isn't added to it, which would give 45. The
  // message leaves it to the user to put the difference right.
  expect((await held('Wax ring'))['Main warehouse']).toBe(41)
})

test('what is short comes from another place or goes to its supplier as one draft order', async () => {
  const page = await openPage(backend, 'dashboard.html#view-warehouse', { as: 'office' })
  const short = page.locator('#wh-short > tr')
  await short.filter({ hasText: 'Black iron pipe' }).getByRole('button', { name: 'Prep transfer' }).click()
  await page.getByText('Transfer prepared from the suggestion').waitFor()
  // Nobody typed this quantity: it came with the suggestion.
  expect(await page.locator('#wh-move-qty').inputValue()).toBe('16')
  // A look at what lies elsewhere leaves the form as it is.
  await page.locator('#wh-loc').selectOption({ label: 'Van 1 (vehicle)' })
  // Waits for 'attached' because the default waits for a visible element, and this text need not
  // be visible while the transfer tab is open.
  await page.locator('#wh-at', { hasText: 'at Van 1' }).waitFor({ state: 'attached' })
  await page.locator('#wh-move-form').getByRole('button', { name: 'Transfer' }).click()
  await page.getByText('Transferred ✓').waitFor()
  // Comes out at 100 only if quantity and places stayed as the suggestion had set them, although
  // another place was looked at in between.
  expect((await held('Black iron pipe, 1 in'))['Main warehouse']).toBe(100)

  await openTab(page, 'Stock on hand')
  await page.getByRole('button', { name: 'Bundle to-buy' }).click()
  await page.getByText('Create 1 draft material order from 1 low item?').waitFor()
  await page.getByRole('button', { name: 'Continue' }).click()
  // The text of the mail is percent-encoded within the link, so it is decoded before it is
  // compared.
  const mail = await page.getByRole('link', { name: 'Email Bowline Heating Wholesale' }).getAttribute('href')
  expect(decodeURIComponent(mail!)).toContain('Hot water tank, 40 gal ×1 ea\n\nAccount #: BE2207\n\nThanks.')
  // Besides offering the mail, bundling has stored the order itself, waiting for the office and
  // without a cost.
  expect(
    await backend.sql(
      `select vendor, items from purchase_orders where vendor = 'Bowline Heating Wholesale' and status = 'pending_office'`,
    ),
  ).toEqual([
    {
      vendor: 'Bowline Heating Wholesale',
      items: [{ name: 'Hot water tank, 40 gal', unit: 'ea', qty: 1, cost: null }],
    },
  ])
})

test('a photographed receipt becomes a cost of its job once the office agrees', async () => {
  const page = await openPage(backend, 'dashboard.html#view-warehouse', { as: 'office' })
  await openTab(page, 'Costing')
  const waiting = page.locator('#wh-request-list > tr')
  await waiting.first().waitFor()
  // The badge may be filled later than the rows, so it is read again until it shows more than one.
  await expect.poll(async () => Number(await page.locator('#badge-wh-costing').textContent())).toBeGreaterThan(1)
  // The wait begins before the click that opens the file chooser. Begun afterwards, it could miss
  // the event.
  const choosing = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Scan receipt → request' }).click()
  // A screenshot of the page serves as the photo, which gives a real PNG without keeping a file
  // for it.
  await (await choosing).setFiles({ name: 'receipt.png', mimeType: 'image/png', buffer: await page.screenshot() })
  const form = page.getByRole('dialog', { name: 'Receipt → cost request' })
  // Which of the two texts appears depends on the prices, so either will do. The form is sent only
  // after one of them is there.
  await form.getByText('Line-item price check').or(form.getByText('price increase')).waitFor()
  // Sent without a job on purpose: the form has to stay open and ask for one.
  await form.getByRole('button', { name: 'Create cost request' }).click()
  await form.getByText('Pick a job.').waitFor()
  await form.getByLabel('Job').selectOption(known.project.id)
  await form.getByRole('button', { name: 'Create cost request' }).click()
  const request = waiting.filter({ hasText: 'Sample Plumbing Supply' })
  // Sorting draws the rows anew, and approves nobody's doubts.
  await page.locator('#wh-all').check()
  // Everything was selected just before, and this one request is taken out again. The selection
  // has to outlive the new drawing of the rows.
  await request.getByRole('checkbox').uncheck()
  // The button to sort by cost lies outside the list of rows, so the locator climbs to the table
  // around it.
  await page.locator('#wh-request-list').locator('xpath=ancestor::table').getByRole('button', { name: 'Cost' }).click()
  expect(await request.getByRole('checkbox').isChecked()).toBe(false)
  // All but the one taken out are still selected, so sorting neither added to the selection nor
  // lost any of it.
  expect(await waiting.getByRole('checkbox', { checked: true }).count()).toBe((await waiting.count()) - 1)
  await request.getByRole('button', { name: 'Approve' }).click()
  await request.waitFor({ state: 'detached' })
  // The test never typed vendor or amount, so both come from the reading of the receipt. The cast
  // to float makes the amount comparable with a plain number.
  expect(
    await backend.sql(`select amount::float, job_id from expenses where vendor = 'Sample Plumbing Supply'`),
  ).toEqual([{ amount: 146.48, job_id: known.project.id }])

  // The number in the button's name changes with each review, so the name is matched by a pattern.
  const all = page.getByRole('button', { name: /Mark all \d+ reviewed/ })
  // Number turns an array of one match into its number: ['12'] becomes 12. Without digits the
  // match is null, which becomes 0.
  const count = async () => Number((await all.textContent())!.match(/\d+/))
  const before = await count()
  await page.locator('#wh-review-list').getByRole('button').first().click()
  // One movement reviewed by itself lowers the number by one, before the button takes all the
  // rest.
  await expect.poll(count).toBe(before - 1)
  await all.click()
  await page.getByText('Nothing waiting — every job material movement has been reviewed.').waitFor()
  await expect.poll(() => page.locator('#badge-wh-costing').textContent()).toBe('1')
})

test('a receipt whose answer got lost is one request, also when it is scanned again', async () => {
  const page = await openPage(backend, 'dashboard.html#view-warehouse', {
    as: 'office',
    expectedErrors: /ERR_FAILED|status of 403/,
  })
  await openTab(page, 'Costing')
  const form = page.getByRole('dialog', { name: 'Receipt → cost request' })
  // Ends with the click, because the calls expect different outcomes: a dropped connection, a
  // closed form or a rejected receipt.
  const scan = async () => {
    const choosing = page.waitForEvent('filechooser')
    await page.getByRole('button', { name: 'Scan receipt → request' }).click()
    await (await choosing).setFiles({ name: 'receipt.png', mimeType: 'image/png', buffer: await page.screenshot() })
    await form.getByLabel('Vendor').fill('Elbow Hardware')
    await form.getByLabel('Job').selectOption(known.project.id)
    await form.getByRole('button', { name: 'Create cost request' }).click()
  }
  await loseNextAnswer(page, '**/rpc/request_receipt_cost')
  await scan()
  await form.getByText('the connection dropped').waitFor()
  await form.getByRole('button', { name: 'Cancel' }).click()
  const request = page.locator('#wh-request-list > tr', { hasText: 'Elbow Hardware' })
  // The row appears although the form reported a failure and was cancelled: the request had been
  // stored, and only its answer was lost.
  await request.waitFor()
  await scan()
  await form.waitFor({ state: 'detached' })
  const requests = () => backend.sql(`select status from cost_requests where vendor = 'Elbow Hardware' order by status`)
  // Two scans, one row: the second was recognised as the request that had already arrived.
  expect(await requests()).toEqual([{ status: 'waiting' }])

  // Rejected before it is scanned again, it needs a request of its own.
  await loseNextAnswer(page, '**/rpc/request_receipt_cost')
  await scan()
  await form.getByText('the connection dropped').waitFor()
  await form.getByRole('button', { name: 'Cancel' }).click()
  // There are two requests by now, the one from above and the one whose answer has just been lost.
  // This rejects both.
  await backend.sql(`update cost_requests set status = 'rejected' where vendor = 'Elbow Hardware'`)
  await scan()
  // The repeated scan still belongs to the request with the lost answer. The form has to say that
  // it was rejected instead of closing as if all were well.
  await form.getByText('This receipt was rejected meanwhile').waitFor()
  await form.getByRole('button', { name: 'Cancel' }).click()
  // After that message the next scan counts as a new request, which is the third row below.
  await scan()
  await form.waitFor({ state: 'detached' })
  expect(await requests()).toEqual([{ status: 'rejected' }, { status: 'rejected' }, { status: 'waiting' }])
})

test('“Select all” is for all that is found, drawn or not, and a decision for none that a search leaves out', async () => {
  // Makes 120 requests named Osborne Supply 1 to 120 and five named Other 121 to 125. now() stays
  // the same within a statement, so the added milliseconds give each its own time.
  await backend.sql(
    `insert into cost_requests (employer, job_id, vendor, amount, created_at)
     select employer, id, case when place <= 120 then 'Osborne Supply ' else 'Other ' end || place, 10, now() + place * interval '1 ms'
     from private.jobs, generate_series(1, 125) place where id = $1`,
    [known.project.id],
  )
  const page = await openPage(backend, 'dashboard.html#view-warehouse', { as: 'office' })
  await openTab(page, 'Costing')
  const requests = page.locator('#wh-requests')
  const all = requests.getByLabel('Select all')
  const search = requests.getByRole('searchbox')
  await requests.getByText('Osborne Supply').first().waitFor()
  await search.fill('Osborne')
  await all.check()
  // Without the search the five others are found too. They aren't selected, so “Select all” must
  // no longer be ticked.
  await search.fill('')
  expect(await all.isChecked()).toBe(false)
  expect(await requests.getByLabel('Select Other 125').isChecked()).toBe(false)
  // Selected by hand outside the search, to show below that the decision passes it by.
  await requests.getByLabel('Select Other 125').check()
  await search.fill('Osborne')
  expect(await all.isChecked()).toBe(true)
  await requests.getByRole('button', { name: 'Reject selected' }).click()
  // 120 and not 121: Other 125 is selected but not among what the search finds.
  await page.getByText('Reject 120 requests? No cost will post.').waitFor()
  // Exact, because 'Reject selected' contains the word as well.
  await page.getByRole('button', { name: 'Reject', exact: true }).click()
  await requests.getByText('No matches.').waitFor()
  // With distinct, a single row means that all 120 share this status, including those that weren't
  // drawn.
  expect(
    await backend.sql(`select distinct status from cost_requests where vendor like 'Osborne%' order by status`),
  ).toEqual([{ status: 'rejected' }])
  // All five others still wait, the selected one among them.
  expect(
    await backend.sql(`select distinct status from cost_requests where vendor like 'Other %' order by status`),
  ).toEqual([{ status: 'waiting' }])
})

test('the office puts somebody on the roster, who works a shift and takes stock from their phone', async () => {
  // 409 is the HTTP status for a conflict, such as adding somebody who is already there.
  const page = await openPage(backend, 'dashboard.html#view-warehouse', { as: 'office', expectedErrors: /409/ })
  await openTab(page, 'Warehouse crew')
  const member = (name: string) => page.locator('#wh-crew > tr', { hasText: name })
  await member('Ravi Sandhu').waitFor()
  const join = async (person: string) => {
    await page.locator('#wh-person').selectOption(idOf(person))
    await page.locator('#wh-staff-form').getByRole('button', { name: 'Add', exact: true }).click()
  }
  // Somebody already on the roster has to be named in a message instead of being added twice.
  await join('crew')
  await page.getByText('Sam Okafor is already on the warehouse crew.').waitFor()
  await page.locator('#wh-home').selectOption({ label: 'Van 1 (vehicle)' })
  await join('lead')
  await page.getByText('warehouse hours count in their payroll once payroll includes warehouse time.').waitFor()

  // A second page, signed in as the new member, with a position of its own. The clock-in is judged
  // by that position further down.
  const phone = await openPage(backend, 'worker.html', {
    as: 'lead',
    expectedErrors: /status of 500|ERR_FAILED/,
    geolocation: { latitude: 51.04, longitude: -114.07 },
    permissions: ['geolocation'],
    ...PHONE,
  })
  const openClock = () => phone.locator('.botnav').getByText('Time clock').click()
  await openClock()
  const card = phone.locator('#wh-shift-card')
  await card.getByLabel('Location').waitFor()
  const reading = '**/rpc/crew_views'
  // Each of these readings fails until the route is removed, so the reload has to end in the
  // message and the button to try again.
  await phone.route(reading, (route) => route.fulfill({ status: 500, json: { message: 'Down' } }))
  await phone.reload()
  await openClock()
  await card.getByText('Your warehouse shift could not be loaded.').waitFor()
  // Removed before the next try, which would fail as well otherwise.
  await phone.unroute(reading)
  await card.getByRole('button', { name: 'Try again' }).click()
  await card.getByLabel('Location').selectOption({ label: 'Main warehouse' })
  await card.getByRole('button', { name: 'Clock in' }).click()
  await card.getByText('On shift at Main warehouse').waitFor()
  await phone.evaluate(() => window.__showView!('view-today'))
  // The panel is found by the heading inside it, as the class alone doesn't tell it from other
  // panels of the view.
  const onTheClock = phone.locator('#view-today .panel', { has: phone.getByRole('heading', { name: 'On the clock' }) })
  await onTheClock.getByText('On shift at Main warehouse').waitFor()
  await onTheClock.getByRole('button', { name: 'Go to clock' }).click()
  await card.getByRole('button', { name: 'Scan to move stock' }).click()
  await phone.getByLabel('Barcode / code').fill('062700010185')
  await phone.getByRole('button', { name: 'Use code' }).click()
  const sheet = phone.getByRole('dialog', { name: 'Move stock' })
  await sheet.getByText('Supply line, 20 in').waitFor()
  // The quantity is still empty, so the sheet has to stay open and say what is missing.
  await sheet.getByRole('button', { name: 'Save move' }).click()
  await sheet.getByText('Enter a quantity greater than zero.').waitFor()
  await sheet.getByLabel('Quantity').fill('2')
  // Nobody hears whether it arrived, so that the phone sends it again by itself.
  await loseNextAnswer(phone, '**/rpc/wh_scan_move')
  await sheet.getByRole('button', { name: 'Save move' }).click()
  // The sheet closes without an answer: the move is kept on the phone and counted as saved
  // offline.
  await sheet.waitFor({ state: 'detached' })
  await phone.getByText('1 saved offline').waitFor()
  // Fires the event that a browser sends when the network is back, which sets off the sending
  // without a real loss of connection.
  await phone.evaluate(() => void dispatchEvent(new Event('online')))
  await phone.getByText('1 saved offline').waitFor({ state: 'detached' })
  // The move was sent twice and counts once. Taken twice, it would leave 36 in the main warehouse.
  expect(await held('Supply line, 20 in')).toEqual({ 'Main warehouse': 38, 'Van 1': 7, 'Van 2': 7 })
  // Some of what a job had comes back from there.
  await card.getByRole('button', { name: 'Scan to move stock' }).click()
  await phone.getByLabel('Barcode / code').fill('062700010185')
  await phone.getByRole('button', { name: 'Use code' }).click()
  await sheet.getByLabel('Action').selectOption('receive')
  await sheet.getByLabel('Job (where it comes back from)').selectOption(known.project.id)
  await sheet.getByLabel('Quantity').fill('1')
  await sheet.getByRole('button', { name: 'Save move' }).click()
  await sheet.waitFor({ state: 'detached' })
  const latest = `select kind, job_id from stock_movements where material_id = $1 order by created_at desc limit 1`
  // The action was 'receive', but with a job named the movement is stored as a return from that
  // job.
  expect(await backend.sql(latest, [idOf('material Supply line, 20 in')])).toEqual([
    { kind: 'return', job_id: known.project.id },
  ])

  // The office's page was opened before the shift began, so it is read anew.
  await page.reload()
  await openTab(page, 'Warehouse crew')
  // The roster shows a name and the test knows only the user's id. The cast tells TypeScript that
  // there is one row; without one, taking it apart would throw.
  const [{ name }] = (await backend.sql<{ name: string }>('select name from warehouse_staff where user_id = $1', [
    idOf('lead'),
  ])) as [{ name: string }]
  // The clock-in was some kilometres from the warehouse's pin.
  await member(name).getByText('1 off-site').waitFor()
  await member(name).getByRole('button', { name: 'Clock out' }).click()
  await member(name).getByRole('button', { name: 'Clock in' }).waitFor()
  // Tomorrow the phone, whose app stayed open, mustn't say that the shift still runs.
  await phone.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await card.getByText('Not clocked in').waitFor()
})

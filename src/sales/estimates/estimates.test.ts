/*
 * Drives the office's estimate pages and the customer's estimate page in a browser, and checks
 * both what the page says and what the database then holds. Many tests open a form or a question
 * first, change the same estimate from outside through SQL or an RPC, and only then press the
 * button, so that the page acts on something outdated. One backend serves the whole run and isn't
 * reset between tests: what one test leaves in an estimate is what a later one finds, so their
 * order matters and some put their changes back.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm, idOf } from '../../../backend/seed/world'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { dropAnswer, loseAnswer, loseNextAnswer, type OpenOptions, openPage, PHONE } from '../../../tests/browser'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
// When the start fails, backend is still undefined here, and the ?. keeps a second error from
// hiding the first.
afterAll(() => backend?.close())

/**
 * Waits for the first status pill, so that the list has rows before a test looks for one. A test
 * that provokes failed requests names them in expectedErrors.
 */
async function openEstimates(options: OpenOptions = {}): Promise<Page> {
  const page = await openPage(backend, 'dashboard.html#view-estimates', { as: 'owner', ...options })
  await page.locator('#est-list .pill').first().waitFor()
  return page
}
/**
 * Reads the row afresh on each call, so a result kept from before an action can be compared with
 * one from after it. '205' stands for EST-000205; a number that doesn't exist gives undefined,
 * despite the exclamation mark.
 */
const now = async (number: string) =>
  (await backend.sql('select * from estimates where owner = $1 and number = $2', [firm, `EST-000${number}`]))[0]!
/**
 * Opens the actions of the row that has this number and presses one of them. Playwright matches a
 * name by any part of it and regardless of case, so 'deposit' is enough as long as one button
 * fits. Any question that the action asks is left to the caller.
 */
async function act(page: Page, number: string, name: string): Promise<void> {
  await page
    .locator('#est-list tr', { hasText: `EST-000${number}` })
    .getByRole('button', { name: 'Actions' })
    .click()
  await page.locator('.sheet').getByRole('button', { name }).click()
}

test('an estimate quotes only what the catalogue and its packages have, also what it learned a moment ago, and keeps its link', async () => {
  const before = await now('205')
  await backend.sql(
    `insert into items (owner, name, item_type, bundle_items) values ($1, 'Floor set', 'package', '[{"name": "Floor mat"}]')`,
    [firm],
  )
  const page = await openEstimates()
  await act(page, '205', 'Edit')
  await page.click('.dlg-ok')
  const item = page.locator('.eb-opt').last().locator('.ib-d').last()
  // The package's name is only a way in: picking the suggestion replaces it with the part it
  // holds, Floor mat. That part is in the catalogue only through the package, and the refusal
  // below still names Heated floor alone.
  await item.fill('Floor set')
  await page.locator('.suggestions [data-at]').first().click()
  expect(await item.inputValue()).toBe('Floor mat')
  await page.locator('.eb-add-line').last().click()
  await item.fill('Heated floor')
  await page.fill('#eb-subject', 'Bathroom, with a warm floor')
  await page.click('#eb-save')
  await page.getByText("These aren't in your item catalog: Heated floor. Add them under Items first").waitFor()
  // The refused save must not have stored part of the form, such as the new subject.
  expect((await now('205')).subject).toBe('Bathroom renovation')
  // From another tab.
  await backend.sql(`insert into items (owner, name, rate) values ($1, 'Heated floor', 900)`, [firm])
  // The form wasn't reloaded, so this save passes only if the catalogue is looked up again and not
  // remembered from the refusal.
  await page.click('#eb-save')
  await page.getByText('Estimate updated ✓').waitFor()
  const { subject, options, status, share_token, chosen_option } = await now('205')
  expect({ status, share_token, chosen_option }).toEqual({
    status: before.status,
    share_token: before.share_token,
    chosen_option: null,
  })
  expect([subject, options.length, options[1].line_items.at(-1).item]).toEqual([
    'Bathroom, with a warm floor',
    2,
    'Heated floor',
  ])
})

test('an item that a line adds to the catalogue keeps the rate already typed', async () => {
  const page = await openEstimates()
  await page.locator('.cat-add:visible').click()
  // The rate goes in before the name, so the line already has a price when the item is offered to
  // the catalogue. That price has to reach the new item, and must still stand in the line once the
  // dialog has closed.
  await page.fill('.ib-r', '180')
  await page.fill('.ib-d', 'Towel rail')
  await page.getByText('＋ Add “Towel rail” to catalog').click()
  await page.getByRole('button', { name: 'Save item' }).click()
  await expect
    .poll(() => backend.sql(`select rate::float from items where name = 'Towel rail'`))
    .toEqual([{ rate: 180 }])
  // The dialog has to be gone first: the stored item alone doesn't show that the page has finished
  // with the line.
  await page.getByRole('button', { name: 'Save item' }).waitFor({ state: 'detached' })
  expect(await page.inputValue('.ib-r')).toBe('180')
})

test('a lost answer and a second press leave one new estimate', async () => {
  const page = await openEstimates({ expectedErrors: /ERR_FAILED|Failed to fetch/ })
  await page.click('text=+ New estimate')
  await page.fill('#eb-customer', 'Ivy Oak')
  await page.fill('.eb-opt .ib-d', 'Labour, journeyman')
  await loseNextAnswer(page, '**/rest/v1/estimates*')
  await page.click('#eb-save')
  await page.getByText("The estimate wasn't saved because the connection dropped.").waitFor()
  // The subject is typed after the lost answer. One row with 'Fence' therefore shows that the
  // later save reached the same estimate, and that neither the retry nor the double click added
  // another.
  await page.fill('#eb-subject', 'Fence')
  await page.dblclick('#eb-save')
  await page.getByText('Estimate saved ✓').waitFor()
  expect(await backend.sql(`select subject, status from estimates where customer_name = 'Ivy Oak'`)).toEqual([
    { subject: 'Fence', status: 'draft' },
  ])
})

test('an estimate that was begun this morning offers today’s prices and taxes, and the price that somebody typed', async () => {
  const page = await openEstimates()
  await page.click('text=+ New estimate')
  await page.fill('#eb-customer', 'Ida Fern')
  // This line's rate is left to the catalogue, while the second line gets a typed 100 for the same
  // item. The two can be told apart once the catalogue's rate changes.
  await page.fill('.eb-opt .ib-d', 'Labour, journeyman')
  await page.focus('#eb-subject')
  await page.click('.eb-add-line')
  await page.locator('.eb-opt .ib-d').last().fill('Labour, journeyman')
  await page.locator('.eb-opt .ib-r').last().fill('100')
  await backend.sql(`update items set rate = 200 where owner = $1 and name = 'Labour, journeyman'`, [firm])
  await backend.sql('update client_settings set gst_rate = 7 where client_id = $1', [firm])
  const made = () => backend.sql(`select amount::float from estimates where customer_name = 'Ida Fern'`)
  await page.click('#eb-save')
  // The first line follows the catalogue to 200 and the second keeps its 100. With 7 % GST on 300
  // that makes 321.00. The first press only announces the new sum, and nothing is stored until the
  // person presses again.
  await page.getByText('this estimate comes to $321.00 now. Press Save again.').waitFor()
  expect(await made()).toEqual([])
  await page.click('#eb-save')
  await page.getByText('Estimate saved ✓').waitFor()
  expect(await made()).toEqual([{ amount: 321 }])
  // The rate belongs to the whole firm, so leaving 7 % in place would change the sums of the tests
  // that follow.
  await backend.sql('update client_settings set gst_rate = null where client_id = $1', [firm])
})

test('what another page has converted meanwhile is not converted again', async () => {
  const [one, other] = [await openEstimates(), await openEstimates({ expectedErrors: /status of 400/ })]
  // Both pages get as far as the question before either is answered. Opened one after the other,
  // the second could already have seen the invoice.
  for (const page of [one, other]) await act(page, '204', 'Convert to invoice')
  await one.click('.dlg-ok')
  await one.getByText(/Invoice INV-\d+ created ✓/).waitFor()
  await one.getByRole('button', { name: 'Open it' }).click()
  await one.getByRole('button', { name: 'Send to customer' }).waitFor()
  await other.click('.dlg-ok')
  await other.getByText(/Couldn't create invoice: This estimate has already been converted to invoice INV-/).waitFor()
})

test('an option that a colleague takes out while its question stands open is neither billed nor built as the next one', async () => {
  const page = await openEstimates({ expectedErrors: /status of 400/ })
  const { options } = await now('203')
  // Overwrites the stored options behind the page's back; the second call in each round restores
  // them, so that both actions start from the same offer.
  const offer = (some: object[]) =>
    backend.sql('update estimates set options = $2 where id = $1', [idOf('estimate 203'), JSON.stringify(some)])
  for (const action of ['Convert to invoice', 'Convert to work order']) {
    await act(page, '203', action)
    await page.getByLabel('Option', { exact: true }).selectOption('0')
    await page.click('.dlg-ok')
    await page.getByText(/^Create an? .* from EST-000203/).waitFor()
    // Taking out the first option moves the next one to place 0. The place that the person picked
    // thus still holds an option, just not theirs, and checking that something is there wouldn't
    // be enough.
    await offer(options.slice(1))
    await page.click('.dlg-ok')
    await page.getByText('The options of this estimate have changed meanwhile.').waitFor()
    await page.click('dialog[open] .dlg-cancel')
    await offer(options)
  }
  // Neither attempt may leave a trace: the estimate isn't marked as invoiced, and no option is
  // recorded as the one being worked on.
  expect(await now('203')).toMatchObject({ status: 'viewed', working_option: null })
})

test('an estimate that the office goes on with by another option meanwhile keeps its sums', async () => {
  const page = await openEstimates()
  await act(page, '206', 'Edit')
  await page.click('.dlg-ok')
  await page.locator('.eb-opt .ib-q').first().fill('3')
  const order = { p_estimate: idOf('estimate 206'), p_option: 1, p_order: crypto.randomUUID() }
  // The office goes on with the second option while the form, opened earlier, still holds a
  // changed quantity for the first.
  await backend.client('owner').rpc('estimate_to_work_order', order).throwOnError()
  // Read after the work order is made, because that is the state which the refused save has to
  // leave alone.
  const { amount } = await now('206')
  await page.click('#eb-save')
  await page.getByText('this estimate has been changed, billed or answered meanwhile').waitFor()
  expect((await now('206')).amount).toBe(amount)
})

test('a work order whose answer got lost is the same one when its dialog is opened again', async () => {
  const page = await openEstimates({ expectedErrors: /Failed to load/ })
  // Goes through the whole dialog anew each time, so nothing that lives only in an open dialog can
  // carry over from the first try to the second.
  const order = async () => {
    await act(page, '196', 'Convert to work order')
    await page.getByText(/^Create a work order from EST-000196/).waitFor()
    await page.click('.dlg-ok')
  }
  await loseNextAnswer(page, '**/rpc/estimate_to_work_order')
  // With these reads aborted as well, the page can't find out by looking that the order was made
  // after all, and has to report a failure.
  await page.route('**/rest/v1/work_orders?*', (route) => route.abort())
  await order()
  await page.getByText("Couldn't create the work order").waitFor()
  await page.click('dialog[open] .dlg-cancel')
  // The second try needs its reads back. The RPC needs no such step, since just its next answer
  // was to be lost.
  await page.unroute('**/rest/v1/work_orders?*')
  await order()
  await page.getByText('Work order created from EST-000196 ✓').waitFor()
  const made = 'select id from work_orders where source_estimate_id = $1'
  // Counts the orders by the estimate they came from, so a second one would show up even if the
  // page never mentioned it.
  expect(await backend.sql(made, [idOf('estimate 196')])).toHaveLength(1)
})

test('a deposit says what is left, and the work order of an estimate has its rates and bills none of it twice', async () => {
  const p_estimate = idOf('estimate 198')
  const owner = backend.client('owner')
  // 30 % is billed before the page opens, which leaves 70 % for the dialog to offer. Billing those
  // 70 % further down makes the estimate billed in full, and that is what the last step relies on.
  await owner.rpc('bill_estimate_deposit', { p_estimate, p_pct: 30 }).throwOnError()
  const p_order = crypto.randomUUID()
  await owner.rpc('estimate_to_work_order', { p_estimate, p_option: 0, p_order }).throwOnError()
  const page = await openEstimates({ expectedErrors: /ERR_FAILED|status of 400.*convert_workorder/ })
  await act(page, '198', 'deposit')
  await page.getByText(/ already billed · .* left\. Bill a percentage now/).waitFor()
  expect(await page.getAttribute('#dlg-pct', 'placeholder')).toBe('up to 70')
  await page.fill('#dlg-pct', '70')
  // The answer gets lost, and the page asks again by itself.
  await page.route('**/rpc/bill_estimate_deposit', dropAnswer, { times: 1 })
  await page.click('dialog[open] .dlg-ok')
  // It is the estimate's own invoice.
  await page.getByText(/^Deposit invoice INV-\d+ for .* created ✓ — review & send it from Invoices\.$/).waitFor()
  const { number, options, subject } = await now('198')
  // Changing the hash moves to the work orders within the same page. The void keeps the assigned
  // string from being returned to the test.
  await page.evaluate(() => void (location.hash = '#view-team-workorders'))
  await page.getByRole('button', { name: `Review ${subject}` }).click()
  const line = page.locator('#wo-q-items tr').first()
  // Polled because the review fills in its lines after it opens. The rate must be the one that the
  // estimate's first option quotes.
  await expect.poll(() => line.getByLabel('Rate').inputValue()).toBe(`${options[0].line_items[0].rate}`)
  await line.getByLabel('Bill this line').check()
  await page.getByRole('button', { name: 'Convert selected to invoice' }).click()
  // The work order was made from an estimate that has no share left to bill, so converting its
  // line is refused and the message points to the invoice.
  await page.getByText(`Couldn't convert: Estimate ${number} is billed in full, on invoice INV-`).waitFor()
})

test('another option than the first is billed less its deposit, and nobody reads that the customer chose it', async () => {
  const p_estimate = idOf('estimate 205')
  // Half is billed before any option is picked, and the deposit's amount is kept to work out what
  // the invoice may still ask for.
  const { data } = await backend.client('owner').rpc('bill_estimate_deposit', { p_estimate, p_pct: 50 })
  const page = await openEstimates()
  await act(page, '205', 'Convert to invoice')
  await page.getByLabel('Option', { exact: true }).selectOption('1')
  await page.click('.dlg-ok')
  await page.getByText(/^Create an invoice from EST-000205/).waitFor()
  await page.click('.dlg-ok')
  await page.getByText(/Invoice INV-\d+ created ✓/).waitFor()
  const { id, options } = await now('205')
  const [made] = await backend.sql(
    'select amount::float from invoices where id = (select told.converted_invoice(e) from estimates e where id = $1)',
    [id],
  )
  // The invoice is the second option's amount less the deposit. The comparison is approximate
  // because subtracting floating-point amounts can be off by a tiny fraction.
  expect(made!.amount).toBeCloseTo(options[1].amount - (data as any).amount)
  const row = page.locator('#est-list tr', { hasText: 'EST-000205' })
  // Waiting for the new status comes first: count() doesn't wait, and on a row not yet redrawn it
  // would give 0 whatever the page shows later.
  await row.getByText('invoiced').waitFor()
  expect(await row.getByText(/^chose /).count()).toBe(0)
})

test('what a customer accepts while the office rewrites it stays what they accepted', async () => {
  const page = await openEstimates()
  await act(page, '202', 'Edit')
  await page.click('.dlg-ok')
  await page.locator('.eb-opt .ib-r').first().fill('9999')
  const { amount } = await now('202')
  // The customer's yes arrives while the form holds an unsaved rate of 9999. The save must neither
  // replace the amount nor take the status back.
  await backend.sql(`update estimates set status = 'accepted', responded_at = now() where number = 'EST-000202'`)
  await page.click('#eb-save')
  await page.getByText('this estimate has been changed, billed or answered meanwhile').waitFor()
  expect(await now('202')).toMatchObject({ status: 'accepted', amount })

  // Nor does it go with the customer's name.
  const { customer_name } = await now('208')
  // Drops the form with its refused changes, so the second case starts from what is stored.
  await page.reload()
  await act(page, '208', 'Edit')
  // The name must have arrived in the form before it is overwritten; otherwise the stored one
  // could land on top of the typed one.
  await expect.poll(() => page.inputValue('#eb-customer')).toBe(customer_name)
  await page.fill('#eb-customer', 'Somebody Else')
  await backend.sql(`update estimates set status = 'accepted', responded_at = now() where number = 'EST-000208'`)
  await page.click('#eb-save')
  await page.getByText('this estimate has been changed, billed or answered meanwhile').waitFor()
  expect(await now('208')).toMatchObject({ status: 'accepted', customer_name })
  // Puts the estimate back to a draft, because the later tests that edit it expect the form to
  // open without a question first.
  await backend.sql(`update estimates set status = 'draft', responded_at = null where number = 'EST-000208'`)
})

test('photos that a colleague adds while others are taken off stay', async () => {
  // The width makes each picture a different string, so the stored list shows which photos stayed
  // and in what order.
  const photo = (n: number) => `data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="${n}" height="9"/>`
  const show = (...some: number[]) =>
    backend.sql(`update estimates set photos = $1 where number = 'EST-000208'`, [JSON.stringify(some.map(photo))])
  await show(1, 2)
  const page = await openEstimates()
  await act(page, '208', 'Edit')
  await page.getByRole('button', { name: 'Remove photo 1' }).click()
  // The form knows photos 1 and 2 and has taken off 1. Storing its own list would leave just 2 and
  // lose the colleague's 3, so the removal has to be applied to what is stored by then.
  await show(1, 2, 3)
  await page.click('#eb-save')
  await page.getByText('Estimate updated ✓').waitFor()
  expect((await now('208')).photos).toEqual([2, 3].map(photo))
})

test('an estimate that turns to another customer leaves the address of the one before behind', async () => {
  const page = await openEstimates()
  await act(page, '208', 'Edit')
  // Waits until the old address is in the form. Without that, the null at the end wouldn't show
  // that the change of name is what cleared it.
  await expect.poll(() => page.inputValue('#eb-custemail')).toMatch('@')
  await page.fill('#eb-customer', 'Somebody Else')
  await page.click('#eb-save')
  await page.getByText('Estimate updated ✓').waitFor()
  expect(await now('208')).toMatchObject({ customer_name: 'Somebody Else', customer_email: null })
})

test('an answer stays with the customer whose name is corrected, and goes when the office says that it is another', async () => {
  const page = await openEstimates()
  // Picks out what makes up the answer and whose it is: status, link, signature and customer. The
  // name is left out because the cases below change it on purpose.
  const signed = ({ status, share_token, response_name, customer_id, customer_email }: Record<string, unknown>) => ({
    status,
    share_token,
    response_name,
    customer_id,
    customer_email,
  })
  const before = signed(await now('199'))
  // Saves the estimate under another name and answers the question this raises with the button
  // given in whom. With isAdded the new name is first stored as a client of its own, so that it
  // belongs to a record already.
  const rename = async (name: string, whom: string, isAdded = false) => {
    await act(page, '199', 'Edit')
    await page.click('.dlg-ok')
    await expect.poll(() => page.inputValue('#eb-custemail')).toMatch('@')
    await page.fill('#eb-customer', name)
    if (isAdded) {
      await page.getByText(`＋ Add new client “${name}”`).click()
      await page.getByRole('button', { name: 'Save client' }).click()
      await page.locator('dialog[open]').waitFor({ state: 'detached' })
    }
    await page.click('#eb-save')
    await page.getByRole('heading', { name: `→ ${name} Is this the same customer?` }).waitFor()
    await page.getByRole('button', { name: whom }).click()
  }
  // Closing the question is no answer. Nothing is saved then, and an emptied name doesn't get past
  // it either: the form goes on asking who is meant.
  await rename('Lin Dao', 'Close')
  await page.fill('#eb-customer', '')
  await page.click('#eb-save')
  await page.getByText('Nothing was saved yet: say who is meant').waitFor()
  expect(signed(await now('199'))).toEqual(before)
  await page.fill('#eb-customer', 'Lin Dao')
  await page.click('#eb-save')
  await page.getByRole('button', { name: 'Same customer, name corrected' }).click()
  await page.getByText('Estimate updated ✓').waitFor()
  const corrected = await now('199')
  expect([corrected.customer_name, signed(corrected)]).toEqual(['Lin Dao', before])
  // Correcting the name on the estimate also corrects the customer's own record, which keeps its
  // id.
  expect(await backend.sql('select name from customers where id = $1', [before.customer_id])).toEqual([
    { name: 'Lin Dao' },
  ])
  await rename('Linh T. Dao', 'Same customer, name corrected', true)
  await expect.poll(async () => (await now('199')).customer_name).toBe('Linh T. Dao')
  // Although the new name has just been added as a separate client, calling it the same customer
  // keeps the estimate with the earlier record.
  expect(signed(await now('199'))).toEqual(before)
  // Their record may be gone by the time that the name is corrected.
  await backend.sql('delete from customers where id = $1', [before.customer_id])
  await rename('Linh Dao', 'Same customer, name corrected')
  await expect.poll(async () => (await now('199')).customer_name).toBe('Linh Dao')
  // With the old record deleted its id can't be expected back. The estimate must still end up with
  // some customer, and the rest of the answer must be untouched.
  expect(signed(await now('199'))).toEqual({ ...before, customer_id: expect.any(String) })

  await rename('Lina Dow', 'Another customer')
  await expect.poll(async () => (await now('199')).customer_name).toBe('Lina Dow')
  const other = await now('199')
  expect(other).toMatchObject({ status: 'draft', response_name: null, customer_email: null })
  // A new link goes with the change of customer, so the one that the earlier customer holds isn't
  // the link of this estimate any more.
  expect(other.share_token).not.toBe(before.share_token)
})

test('an estimate that turns to an exempt customer charges no tax, and turned back it does again', async () => {
  await backend.sql(`insert into customers (owner, name, tax_exempt) values ($1, 'Hill School', true)`, [firm])
  const page = await openEstimates()
  const { customer_name } = await now('200')
  // The order counts: the first round moves the estimate to the exempt customer and expects 0 %,
  // and the second moves it back and expects 5 %. The second starts from what the first stored.
  for (const [customer, rate] of [
    ['Hill School', 0],
    [customer_name, 5],
  ]) {
    // The wait is set up before the form opens, because a response that came earlier would be
    // missed. It is awaited before the name changes, so that the late answer about the old
    // customer can't be taken for the new one's.
    const learned = page.waitForResponse(/customers\?select=id%2Ctax_exempt/)
    await act(page, '200', 'Edit')
    // Once it names somebody else, nobody has it yet.
    if (rate === 0) await page.click('.dlg-ok')
    await learned
    await page.fill('#eb-customer', customer)
    await page.click('#eb-save')
    if (rate === 0) await page.getByRole('button', { name: 'Another customer' }).click()
    await expect.poll(async () => (await now('200')).options[0].gst_pct).toBe(rate)
  }
})

test('what the customer chose stays chosen when the office takes out an option before it', async () => {
  // Makes three copies of the first option, labelled Good, Better and Best, and marks place 2,
  // Best, as chosen.
  await backend.sql(
    `update estimates set status = 'accepted', chosen_option = 2, options = (select jsonb_agg(options -> 0 || jsonb_build_object('label', label))
      from unnest('{Good,Better,Best}'::text[]) label) where id = $1`,
    [idOf('estimate 207')],
  )
  const page = await openEstimates()
  await act(page, '207', 'Edit')
  await page.click('.dlg-ok')
  await page.locator('.eb-opt-del').first().click()
  await page.click('#eb-save')
  await page.getByText('Estimate updated ✓').waitFor()
  // Without Good the options move up by one, so Best is now at place 1. Keeping the old 2 would
  // point past the end of the list.
  expect(await now('207')).toMatchObject({ chosen_option: 1, options: [{ label: 'Better' }, { label: 'Best' }] })
})

test('an answer outlives what the office corrects beside the offer, and no other work or terms', async () => {
  const page = await openEstimates()
  // The subject comes first because it leaves the answer standing; the terms then need an accepted
  // estimate to show that they undo it. Turned round, the subject would meet an estimate that is
  // already back to sent.
  for (const [field, column, text, status] of [
    ['#eb-subject', 'subject', 'Second floor', 'accepted'],
    ['#eb-tc', 'terms_conditions', 'Half in advance', 'sent'],
  ] as const) {
    await act(page, '201', 'Edit')
    await page.getByText('the customer has to accept it again').waitFor()
    await page.click('.dlg-ok')
    await page.fill(field, text)
    await page.click('#eb-save')
    await expect.poll(async () => (await now('201'))[column]).toBe(text)
    expect((await now('201')).status).toBe(status)
  }
})

test('follow-ups go to those who can still answer, and to nobody without a link that works', async () => {
  await backend.sql(`update estimates set share_token = null where id = $1`, [idOf('estimate 206')])
  const page = await openEstimates({ expectedErrors: /status of 500/ })
  const sent = () =>
    backend.sql(`select recipient, body from local.outbox where subject like 'Following up%' order by id`)
  // Fails only the writes, so the list can still be read. The estimate has no link by now, and the
  // one made for the mail can't be stored.
  await page.route('**/rest/v1/estimates*', (route) =>
    route.request().method() === 'PATCH' ? route.fulfill({ status: 500, json: { message: 'full' } }) : route.continue(),
  )
  await act(page, '206', 'Follow up')
  await page.getByText("Couldn't send: the customer's link could not be saved.").waitFor()
  expect(await sent()).toEqual([])
  await page.unroute('**/rest/v1/estimates*')

  // Whoever accepts while the office types their address has nothing more to accept.
  const id = idOf('estimate 206')
  // Without an address or a customer to take one from, the page has to ask for it. That leaves a
  // question open during which the customer can answer.
  await backend.sql(`update estimates set customer_email = null, customer_id = null where id = $1`, [id])
  await act(page, '206', 'Follow up')
  await page.fill('#dlg-email', 'lee@home.test')
  await backend.sql(`update estimates set status = 'accepted', response = 'accepted' where id = $1`, [id])
  await page.click('.dlg-ok')
  await page.getByText('Nothing was sent: this estimate has been answered').waitFor()
  expect(await sent()).toEqual([])
  const reopened = `update estimates set status = 'sent', response = null, customer_email = 'lee@home.test' where id = $1`
  await backend.sql(reopened, [id])

  // A comparison with null is never true in SQL, so sent estimates without an end date aren't
  // counted here. The number is a lower bound for the mails, not their exact count.
  const [waiting] = await backend.sql(
    `select count(*)::int as count from estimates where owner = $1 and status = 'sent' and valid_until >= current_date and customer_email <> ''`,
    [firm],
  )
  const all = page.getByRole('button', { name: 'Follow up on all pending' })
  await all.click()
  await page.click('.dlg-ok')
  await page.getByText(/✓ Sent \d+ follow-ups\./).waitFor()
  const mails = await sent()
  expect(mails.length).toBeGreaterThanOrEqual(waiting!.count)
  const { share_token, sent_at, status } = await now('206')
  expect([share_token, sent_at, status]).toEqual([expect.stringMatching(/^[0-9a-f]{32}$/), expect.any(Date), 'sent'])
  // The link in the mail has to carry the token that was stored; any other would lead the customer
  // nowhere.
  expect(mails.some(({ body }) => body.includes(`estimate.html?t=${share_token}`))).toBe(true)
})

test('a customer accepts a single offer, or declines, and finds that when they return', async () => {
  const open = async (number: string) => openPage(backend, `estimate.html?t=${(await now(number)).share_token}`, PHONE)
  const accepting = await open('200')
  // Answers the first press with false in place of the backend. After that one time the route is
  // used up, so the second press really stores the answer, with the name still in its field.
  await accepting.route('**/rpc/estimate_respond', (route) => route.fulfill({ json: false }), { times: 1 })
  await accepting.fill('#signer', 'Lee')
  await accepting.getByText('✓ Accept this estimate').tap()
  await accepting.getByText("Sorry, we couldn't save that.").waitFor()
  expect(await accepting.inputValue('#signer')).toBe('Lee')
  await accepting.getByText('✓ Accept this estimate').tap()
  await accepting.getByText('Your estimate is accepted.').waitFor()
  expect(await now('200')).toMatchObject({ status: 'accepted', response_name: 'Lee' })

  const declining = await open('203')
  await declining.getByText('Decline this estimate').tap()
  // The exact match is needed because 'Decline' is also part of 'Decline this estimate'.
  await declining.getByRole('button', { name: 'Decline', exact: true }).tap()
  await declining.getByText('You declined this estimate.').waitFor()
  // After a reload the page can know the answer only from the backend, and it must offer no choice
  // again.
  await declining.reload()
  await declining.getByText('You declined this estimate.').waitFor()
  expect(await declining.locator('[data-choose]').count()).toBe(0)

  await backend.sql(`update estimates set valid_until = '2026-01-31' where id = $1`, [idOf('estimate 206')])
  const late = await open('206')
  await late.getByText('This estimate was valid until 2026-01-31.').waitFor()
  // Past its last day the estimate can still be read, but has no button left to choose, accept or
  // decline.
  expect(await late.locator('[data-choose], [data-accept], [data-decline]').count()).toBe(0)
})

test('a customer signs what they have read, and finds an answer recorded though the phone lost the reply', async () => {
  const id = idOf('estimate 206')
  // Rebuilds the estimate with two options that differ in their label alone, without an end date
  // that could have passed and without an earlier choice.
  await backend.sql(
    `update estimates set status = 'sent', valid_until = null, chosen_option = null, share_token = 'reading', deposit_pct = 10,
      options = jsonb_build_array(options -> 0, options -> 0 || '{"label": "Better"}') where id = $1`,
    [id],
  )
  const page = await openPage(backend, 'estimate.html?t=reading', { ...PHONE, expectedErrors: /ERR_FAILED/ })
  const choose = async () => {
    await page.getByRole('button', { name: 'Choose Better' }).tap()
    await page.getByRole('button', { name: 'Confirm' }).tap()
  }
  // The page must have shown the old offer before the amount changes; otherwise the customer would
  // simply read the new one and nothing would be outdated.
  await page.getByRole('button', { name: 'Choose Better' }).waitFor()
  await backend.sql(`update estimates set options = jsonb_set(options, '{1,amount}', '777') where id = $1`, [id])
  await choose()
  // The choice made on the old price isn't taken. The page shows the 777.00 instead, and the
  // customer has to choose again.
  await page.getByText('This estimate was changed while you were reading it.').waitFor()
  await page.getByText('Total $777.00').waitFor()

  // This route stays in place for every further call, so a repeated request loses its answer too.
  // The page has to learn in another way that the choice was recorded.
  await page.route('**/rpc/estimate_choose', loseAnswer)
  await choose()
  await page.getByText('You selected Better.').waitFor()
})

test('the thanks name the deposit of the option that was chosen, and a yes that came after the invoice is answered', async () => {
  // Stores an offer under a link of its own and stops at the open confirmation, so each case
  // decides what happens before the customer confirms.
  const offer = async (share_token: string) => {
    await backend.sql(
      `insert into estimates (owner, number, status, amount, deposit_pct, share_token, options)
       values ($1, $2, 'sent', 1000, 10, $2, '[{"label": "Good", "amount": 1000}, {"label": "Better", "amount": 2000}]')`,
      [firm, share_token],
    )
    const page = await openPage(backend, `estimate.html?t=${share_token}`, PHONE)
    await page.getByRole('button', { name: 'Choose Better' }).tap()
    return page
  }
  const choosing = await offer('chosen')
  await choosing.getByRole('button', { name: 'Confirm' }).tap()
  await choosing.getByText('You selected Better.').waitFor()
  // 10 % of the chosen 2000 is 200.00. Taken from the estimate's own amount of 1000 it would be
  // 100.00.
  expect(await choosing.locator('.deposit').allInnerTexts()).toEqual(['Deposit to start: $200.00'])

  const late = await offer('billed')
  const [{ id }] = (await backend.sql(`select id from estimates where share_token = 'billed'`)) as [{ id: string }]
  const bill = { p_estimate: id, p_option: 0, p_invoice: crypto.randomUUID() }
  // The office bills the first option while the customer still has the confirmation for the second
  // one open.
  expect((await backend.client('owner').rpc('convert_estimate', bill)).error).toBe(null)
  await late.getByRole('button', { name: 'Confirm' }).tap()
  await late.getByText('This estimate was invoiced while you were reading it. Please contact us.').waitFor()
})

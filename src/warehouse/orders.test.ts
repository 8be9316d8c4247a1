/*
 * Plays orders through in the browser, as the crew on a phone and as the office, and compares what
 * the pages say with what the database holds. All tests share one backend, whose orders are
 * cleared once at the start and not between tests; the later tests therefore bring a job or an
 * order of their own and look for just that. Signal is cut and restored on purpose, and some
 * changes are made straight in the database, to stand for somebody else at work or for steps that
 * aren't the matter of the test.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { day, firm, idOf, known } from '../../backend/seed/world'
import { expectAccessible } from '../../tests/accessibility'
import { startBackend, type TestBackend } from '../../tests/backend'
import { holdNext, openPage, PHONE } from '../../tests/browser'

let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend()
  // The first two tests wait for lists that say there are no orders yet and read whole tables
  // without a filter, so no order may be left over.
  await backend.sql('delete from work_orders')
  await backend.sql('delete from purchase_order_lines')
  await backend.sql('delete from purchase_orders')
})
// If the backend failed to start there is nothing to close, and a second error here would only
// cover the first.
afterAll(() => backend?.close())

const PICTURE = {
  name: 'slip.gif',
  mimeType: 'image/gif',
  buffer: Buffer.from('R0lGODlhAQABAAAAACwAAAAAAQABAAA=', 'base64'),
}
/**
 * The pages are taken offline while they run, so the browser reports failed requests that are no
 * fault of theirs.
 */
const ON_SITE = { as: 'crew', expectedErrors: /Failed to load resource|ERR_/, ...PHONE } as const

test('materials are ordered from a site without signal, changed, ordered by the office and received with their slip', async () => {
  const page = await openPage(backend, 'worker.html#view-material-order', ON_SITE)
  const list = page.locator('#mo-list')
  await list.getByText('No material orders yet.').waitFor()
  // Cut only after the empty list has come, so the page itself is loaded and everything from here
  // on is done without signal.
  await page.context().setOffline(true)
  await page.locator('#mo-new-btn').click()
  await page.locator('#mo-project-sel').selectOption(known.project.id)
  await page.locator('#mo-submit').click()
  await page.getByText('Enter a wholesaler / supplier.').waitFor()
  await page.locator('#mo-vendor').fill('Emco')
  await page.locator('#mo-items [name=name]').fill('wax ring')
  expect(await page.locator('#mo-items [name=unit]').inputValue()).toBe('ea')
  await page.locator('#mo-items [name=qty]').fill('6')
  await page.locator('#mo-items [name=cost]').fill('3.955')
  // 6 × 3.955 = 23.73.
  expect(await page.locator('#mo-total').textContent()).toBe('$23.73')
  await expectAccessible(page, '#view-material-order')
  // The Back button, or a camera that needs the phone's memory, ends the app.
  await page.context().setOffline(false)
  await page.reload()
  await list.getByText('No material orders yet.').waitFor()
  // The reload needed signal. Now it goes again, so the resumed order has to wait on the phone
  // when it is submitted.
  await page.context().setOffline(true)
  await page.locator('#mo-new-btn').click()
  await page.getByRole('button', { name: 'Resume' }).click()
  expect(await page.locator('#mo-total').textContent()).toBe('$23.73')
  await page.locator('#mo-submit').click()
  await page.getByText('Saved — syncing when online ✓').waitFor()
  await list.getByText('not sent yet').waitFor()
  // Proves that the order was really kept back and that the message didn't come from a request
  // that got through.
  expect(await backend.sql('select id from purchase_orders')).toEqual([])

  await page.context().setOffline(false)
  await list.getByText('awaiting office').waitFor()
  await page.locator('#mo-new-btn').click()
  // Once the order has reached the office its draft is gone, so a new one starts without the offer
  // to resume.
  expect(await page.getByRole('button', { name: 'Resume' }).isVisible()).toBe(false)
  await page.locator('#mo-cancel').click()
  await list.getByRole('button', { name: 'Edit: Emco' }).click()
  await page.locator('#mo-note').fill('By noon')
  await page.locator('#mo-submit').click()
  await page.getByText('Order updated ✓').waitFor()
  // The description is the summary of the items with the note behind it, joined by a dash. The
  // amount comes back as text.
  const [order] = await backend.sql('select id, job_id, amount, description, status from purchase_orders')
  expect(order).toMatchObject({
    job_id: known.project.id,
    amount: '23.73',
    description: '6 ea × wax ring — By noon',
    status: 'pending_office',
  })

  // The office orders by a direct call, without opening its page; only the crew's side is looked
  // at here.
  expect((await backend.client('office').rpc('order_purchase', { p_po: order!.id })).error).toBeNull()
  await page.reload()
  await list.getByText('ordered').waitFor()
  await page.context().setOffline(true)
  // Waited for before the click, because the chooser may open before the next line runs.
  const picker = page.waitForEvent('filechooser')
  await list.getByRole('button', { name: 'Confirm delivery: Emco' }).click()
  await (await picker).setFiles(PICTURE)
  await list.getByText('Saved — will sync').waitFor()
  await page.context().setOffline(false)
  await list.getByText('✓ received').waitFor()
  await list.getByTitle('Delivery slip on file').waitFor()
  // The new order is sent as the old one fills it in, with nothing typed.
  await list.getByRole('button', { name: 'Reorder: Emco' }).click()
  await page.getByRole('button', { name: 'Send to office' }).click()
  await page.locator('#mo-msg').getByText('Sent to the office ✓').waitFor()
  // Its lines still have to be counted to the job.
  expect(
    await backend.sql('select status, receipt_path is not null as slip from purchase_orders order by created_at'),
  ).toEqual([
    { status: 'partial', slip: true },
    { status: 'pending_office', slip: false },
  ])
})

test('extra work is logged and approved on site, priced by the office, and billed now in part and later in full', async () => {
  const page = await openPage(backend, 'worker.html#view-work-order', ON_SITE)
  await page.locator('#wo-list').getByText('No work orders yet.').waitFor()
  await page.context().setOffline(true)
  await page.locator('#wo-new-btn').click()
  await page.locator('#wo-project-sel').selectOption(known.project.id)
  await page.locator('#wo-title').fill('Unit 4B')
  await page.locator('#wo-customer').fill('Stonegate')
  await page.locator('#wo-items [name=description]').fill('Moved the drain')
  // It can't be changed once it is sent.
  await page.keyboard.press('Enter')
  // Had Enter submitted the form, there would be a message by now.
  expect(await page.locator('#wo-msg').textContent()).toBe('')
  await page.locator('#wo-add-item').click()
  await page.locator('#wo-items [name=description]').last().fill('Trap')
  await page.locator('#wo-items [name=kind]').last().selectOption('material')
  await page.setInputFiles('#wo-photo', PICTURE)
  await page.locator('#wo-photo-prev img').waitFor()
  await page.locator('#wo-client-name').fill('Matt Kessler')
  await page.locator('#wo-sig-pad').scrollIntoViewIfNeeded()
  // Measured after scrolling, since the mouse moves in coordinates of the visible page. The stroke
  // is what makes the signature.
  const pad = (await page.locator('#wo-sig-pad').boundingBox())!
  await page.mouse.move(pad.x + 20, pad.y + 40)
  await page.mouse.down()
  await page.mouse.move(pad.x + 120, pad.y + 60)
  await page.mouse.up()
  await expectAccessible(page, '#view-work-order')
  // A quantity that can't be read holds the order back, while an empty one is let through; the
  // office meets that empty quantity again below.
  const hours = page.locator('#wo-items [name=qty]').first()
  await hours.fill('1h30')
  await page.locator('#wo-submit').click()
  await page.getByText("“1h30” can't be read as a number").waitFor()
  await hours.fill('')
  await page.locator('#wo-submit').click()
  await page.getByText('Saved — syncing when online ✓').waitFor()
  await page.context().setOffline(false)
  await page.locator('#wo-list').getByText('awaiting office').waitFor()
  const [order] = await backend.sql('select photos, client_signature, client_name, client_signed_at from work_orders')
  expect(order).toEqual({
    photos: [expect.stringMatching(/^data:image/)],
    client_signature: expect.stringMatching(/^data:image\/png/),
    client_name: 'Matt Kessler',
    client_signed_at: expect.anything(),
  })

  // However much is billed since, it stays in the queue.
  await backend.sql(
    `with since as (insert into work_orders (employer, title, line_items, created_at)
       select $1, 'Billed since', '[{"id": "a"}]', now() + interval '1 hour' from generate_series(1, 100) returning id)
     insert into billed_items (owner, kind, record, line) select $1, 'order_line', id, 'a' from since`,
    [firm],
  )
  const office = await openPage(backend, 'dashboard.html#view-team-workorders', { as: 'owner', expectedErrors: /403/ })
  const message = office.locator('#wo-q-msg')
  await office.getByRole('button', { name: 'Review Unit 4B' }).click()
  // They were needed only to crowd the queue. The statements below touch or read every work order,
  // so this one has to be alone again.
  await backend.sql(`delete from work_orders where title = 'Billed since'`)
  const [drain, trap] = [office.locator('#wo-q-items tr').first(), office.locator('#wo-q-items tr').last()]
  await drain.locator('[name=rate]').fill('95')
  await drain.getByLabel('Bill this line').check()
  // Without a quantity there is one, also before it is billed.
  expect(await office.locator('#wo-q-total').textContent()).toBe('$95.00')
  await expectAccessible(office, '#view-team-workorders')
  await office.locator('#wo-q-convert').click()
  await message.getByText('created for $95.00 by Maren Holt').waitFor()
  // Polled, because the entry in the audit may be written after the message is on the page.
  await expect
    .poll(() => backend.sql(`select detail -> 'amount' as amount from admin_audit where action = 'convert_workorder'`))
    .toEqual([{ amount: 95 }])
  await office.locator('#wo-q-billed').getByText('Moved the drain').waitFor()

  // Somebody else adds a line meanwhile.
  await backend.sql(
    `update work_orders set line_items = line_items || '[{"id": "li_new", "description": "Clean-up", "kind": "labor"}]'`,
  )
  // The page still holds the order as it was before the line was added, so both billing and
  // rejecting it must be refused.
  await trap.locator('[name=rate]').fill('12.50')
  await trap.getByLabel('Bill this line').check()
  await office.locator('#wo-q-convert').click()
  await message.getByText('This work order was changed meanwhile.').waitFor()
  await office.getByRole('button', { name: 'Reject order' }).click()
  await office.getByRole('button', { name: 'Continue' }).click()
  await message.getByText("Couldn't reject it").waitFor()
  // A rejection that was refused must not stand in the audit as if it had happened.
  expect(await backend.sql(`select id from admin_audit where action = 'reject_workorder'`)).toEqual([])

  // Opening the order again from the list reads the added line, after which changes are taken
  // again.
  await office.getByRole('button', { name: 'Back to list' }).click()
  await office.getByRole('button', { name: 'Review Unit 4B' }).click()
  // `all()` in the next line doesn't wait for rows, so the second one has to be there first: the
  // trap and the added clean-up, as the drain is billed already.
  await office.locator('#wo-q-items tr').nth(1).waitFor()
  for (const row of await office.locator('#wo-q-items tr').all()) await row.locator('[name=rate]').fill('12.50')
  // The customer who signed it is billed under their corrected name.
  await office.locator('#wo-q-customer').fill('Stonegate Loft')
  await office.getByRole('button', { name: 'Save adjustments' }).click()
  await office.getByRole('button', { name: 'Same customer, name corrected' }).click()
  await message.getByText('Adjustments saved ✓').waitFor()
  await office.locator('#wo-q-all').check()
  await office.locator('#wo-q-convert').click()
  await office.locator('#wo-q-list').getByText('✓ invoiced').waitFor()
  const invoices = await backend.sql(
    `select i.id, i.amount, i.status, i.job_id, c.name from invoices i join customers c on c.id = customer_id where subject = 'Unit 4B' order by i.created_at`,
  )
  // Each invoice is its lines plus 5 %: 95.00 gives 99.75, and two lines at 12.50 make 25.00 and
  // give 26.25.
  expect(invoices).toMatchObject([
    { amount: '99.75', status: 'draft', job_id: known.project.id, name: 'Stonegate Loft' },
    { amount: '26.25', status: 'draft', name: 'Stonegate Loft' },
  ])
  // Only the number of rows matters, so the query asks for no columns.
  expect(await backend.sql(`select from customers where name like 'Stonegate%'`)).toHaveLength(2)
  const [billed] = await backend.sql(
    'select told.status(o) as status, told.line_items(o) as line_items from work_orders o',
  )
  expect(billed!.status).toBe('fully_invoiced')
  // The drain stays on the first invoice; the trap and the added line went onto the second
  // together.
  expect(billed!.line_items.map((line: any) => line.invoice_id)).toEqual([
    invoices[0]!.id,
    invoices[1]!.id,
    invoices[1]!.id,
  ])
  await page.reload()
  await page.locator('#wo-list').getByText('✓ invoiced').waitFor()
})

test('the crew adds to a work order the hours that nobody has asked the customer for', async () => {
  const job = idOf('a cellar to dig')
  await backend.sql(`insert into private.jobs (id, employer, name, lead_worker) values ($1, $2, 'Cellar', $3)`, [
    job,
    firm,
    idOf('crew'),
  ])
  // Answers what the page says after the button has done its work. `page` is declared further
  // down, which is fine as long as neither helper is called before that.
  const add = async () => {
    await page.getByRole('button', { name: 'Add my clocked hours' }).click()
    // Until then it may be what was said before.
    await page.locator('#wo-add-hours:not([aria-busy])').waitFor()
    return page.locator('#wo-msg').textContent()
  }
  // Starts from a fresh page with an empty order for the job, so hours added before and never sent
  // don't count as used.
  const begin = async () => {
    await page.reload()
    await page.locator('#wo-new-btn').click()
    await page.locator('#wo-project-sel').selectOption(job)
  }
  const page = await openPage(backend, 'worker.html#view-work-order', ON_SITE)
  await begin()
  expect(await add()).toBe('No clocked hours found on this project yet.')
  // Two approved shifts from eight to ten, on two different days: 2 h + 2 h = 4 h.
  const [[monday], [tuesday]] = await Promise.all(
    [day(-3), day(-2)].map((date) =>
      backend.sql(
        `insert into time_entries (employer, worker, job_id, clock_in, clock_out, approved)
         values ($1, $2, $3, $4::date + time '08:00', $4::date + time '10:00', true) returning id`,
        [firm, idOf('crew'), job, date],
      ),
    ),
  )
  await begin()
  expect(await add()).toMatch('Added 4 h')
  // The same hours are in the open order now, so a second click adds none. The quantities stay at
  // the empty first row and one row of 4.
  expect(await add()).toMatch('in a work order')
  expect(await page.locator('#wo-items [name=qty]').evaluateAll((all: any[]) => all.map(({ value }) => value))).toEqual(
    ['', '4'],
  )
  // They come late, when the next order is open already.
  await begin()
  // Holds the answer back until `answer` is called, so that the order it was meant for can be
  // closed first.
  const answer = await holdNext(page, '**/rpc/own_hours')
  await page.getByRole('button', { name: 'Add my clocked hours' }).click()
  await page.locator('#wo-cancel').click()
  await page.locator('#wo-new-btn').click()
  // Set up before the answer is let go, or it could pass unnoticed.
  const come = page.waitForResponse('**/rpc/own_hours')
  await answer()
  await come
  await page.locator('#wo-add-hours:not([aria-busy])').waitFor()
  // One row is the empty one of the new order: the late hours were not put into it.
  expect(await page.locator('#wo-items tr').count()).toBe(1)
  // Puts one shift on a draft invoice straight in the database. The shift's id also serves as the
  // invoice number, which keeps the two numbers apart.
  const bill = (shift: string) =>
    backend.sql(
      `with made as (insert into invoices (owner, number, status) values ($1, $2, 'draft') returning id)
       insert into billed_items (invoice_id, owner, kind, record) select id, $1, 'shift', $2::uuid from made`,
      [firm, shift],
    )
  await bill(monday!.id)
  await begin()
  // Monday's two hours are billed, so only Tuesday's are left of the four.
  expect(await add()).toMatch('Added 2 h')
  await bill(tuesday!.id)
  await begin()
  expect(await add()).toBe('Your hours on this project are in a work order or on an invoice already.')
})

test('a conversion that is sent again after a lost answer makes one invoice, and none for a member without the books', async () => {
  const line = { id: 'li_1', description: 'Trap', qty: 1, kind: 'material', rate: 12, billed: true, invoice_id: null }
  const order = idOf('an order to bill')
  await backend.sql('insert into work_orders (id, employer, line_items) values ($1, $2, $3)', [
    order,
    firm,
    JSON.stringify([{ ...line, billed: false }]),
  ])
  // The caller chooses the id of the invoice, which lets the same conversion be sent twice and be
  // known as the same.
  const conversion = {
    p_wo_id: order,
    p_owner: firm,
    p_customer: null,
    p_customer_id: null,
    p_subject: 'Sent twice',
    p_job_id: null,
    p_inv_items: [{ desc: 'Trap', qty: 1, rate: 12, tax: 0, amount: 12 }],
    p_subtotal: 12,
    p_wo_lines: [line],
    p_status: 'fully_invoiced',
    p_decided_by: 'Maren Holt',
    p_version: 0,
    p_invoice: idOf('its draft'),
  }
  // `more` replaces single values of the conversion, so each call below differs from the first in
  // just what it names.
  const bill = (who: 'owner' | 'lead' | 'other', more = {}) =>
    backend.client(who).rpc('convert_workorder_to_invoice', { ...conversion, ...more })
  // 42501 is the database's code for a missing privilege. These two come before the owner's call,
  // while the order is still unbilled, so they are refused for who asks.
  expect((await bill('lead')).error?.code).toBe('42501')
  expect((await bill('other')).error?.code).toBe('42501')
  const first = await bill('owner')
  expect(first).toMatchObject({ error: null, data: { invoice_id: conversion.p_invoice } })
  // The same conversion again gets the same answer as the first time and not an error.
  expect((await bill('owner')).data).toEqual(first.data)
  // Nobody is told that lines are billed which were ticked only after the answer got lost.
  expect((await bill('owner', { p_inv_items: [] })).error?.code).toBe('42501')
  // From a page that had read the order before, even without saying so.
  expect((await bill('owner', { p_invoice: idOf('another draft'), p_version: null })).error?.code).toBe('42501')
  // Of all the calls above, only the owner's first one left an invoice behind.
  expect(await backend.sql(`select id from invoices where subject = 'Sent twice'`)).toHaveLength(1)
})

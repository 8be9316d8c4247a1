/*
 * Runs the purchase order pages in a browser against a real test database, and checks both what
 * the page says and what the tables hold afterwards. The browser tests share one backend, emptied
 * of orders once at the start and not between tests, so each finds its own orders by id, vendor or
 * an amount used nowhere else. Several tests change a row through a second client, or lose or hold
 * an answer, while the page still shows the older state. The last two tests need neither page nor
 * database and call the price and mail functions directly.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { firm, idOf, known } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { choose, holdNext, loseNextAnswer, openPage } from '../../../tests/browser'
import { lastPaid, suggestCost } from './prices'
import { mailTo } from './supplier-mail'

let backend: TestBackend
beforeAll(async () => {
  // Orders that come with the seeded data would mix with those made here. Lines go first because
  // they point to their order through po_id.
  backend = await startBackend()
  await backend.sql('delete from purchase_order_lines')
  await backend.sql('delete from purchase_orders')
})
// If the backend fails to start, the variable is still undefined; the question mark keeps that
// first error from being followed by a second one.
afterAll(() => backend?.close())

/**
 * Puts an order straight into the table as the office, without the form. The id is made from the
 * name, so a name can be used only once in these tests, and the test can go on with the returned
 * id. What is in rest is spread last and so replaces the defaults, such as the status. A refused
 * insert fails here rather than at a later step that misses the row.
 */
async function request(name: string, items: object[], rest: object = {}): Promise<string> {
  const id = idOf(`order ${name}`)
  const row = { id, employer: firm, job_id: known.project.id, status: 'pending_office', vendor: name, items, ...rest }
  const { error } = await backend.client('office').from('purchase_orders').insert(row)
  expect(error).toBeNull()
  return id
}

test('a request is priced with what was paid last and ordered; what comes too late says so', async () => {
  await request('Emco', [{ name: 'Copper pipe', qty: 1, cost: 4.1 }], {
    status: 'ordered',
    decided_at: '2026-01-02T10:00Z',
  })
  // The vendor is empty so that the suggestion has something to fill in, and the material is
  // written in small letters to show that the price of "Copper pipe" is found all the same. At
  // $4.10 each, 10 ft come to $41.00.
  const wanted = await request('', [{ name: 'copper pipe', qty: 10, unit: 'ft', cost: null }])
  const doomed = await request('Rona', [{ name: 'Saw', qty: 1 }])
  const draft = await request('Kohler', [{ name: 'Sink', qty: 1, cost: 90 }], { status: 'draft', amount: 90 })
  const page = await openPage(backend, 'dashboard.html#view-team-materials', { as: 'office', expectedErrors: /403/ })
  const list = page.locator('#mo-q-list')
  await list.locator(`[data-id="${wanted}"]`).getByText('Review →').click()
  await page.getByRole('button', { name: 'Use $4.10' }).click()
  await expect.poll(() => page.locator('#mo-q-total').textContent()).toBe('$41.00')
  expect(await page.locator('#mo-q-vendor').inputValue()).toBe('Emco')

  // The crew needs more meanwhile.
  const changed = [{ name: 'copper pipe', qty: 20, unit: 'ft', cost: null }]
  // Changes the row behind the back of the open review. The page still holds the request for 10
  // ft, so ordering now must be refused instead of buying an amount nobody has looked at.
  await backend.client('office').from('purchase_orders').update({ items: changed }).eq('id', wanted)
  await page.locator('#mo-q-order').click()
  await page.locator('#mo-q-msg2').getByText('Somebody changed this order meanwhile.').waitFor()
  await page.getByRole('button', { name: 'Back to list' }).click()
  // Opening the request again brings the new quantity, and the price has to be taken over once
  // more because it was never stored: 20 × 4.10 = 82.00.
  await list.locator(`[data-id="${wanted}"]`).getByText('Review →').click()
  await page.getByRole('button', { name: 'Use $4.10' }).click()
  await page.locator('#mo-q-order').click()
  await page.locator('#mo-q-msg').getByText('$82.00 posted to expenses ✓').waitFor()
  await list.locator(`[data-id="${wanted}"]`).getByText('Ordered', { exact: false }).first().waitFor()
  // The whole result is compared, so a second expense for the same order would fail the test too.
  // The database hands amounts over as text.
  expect(await backend.sql('select amount, job_id from expenses where purchase_order_id = $1', [wanted])).toEqual([
    { amount: '82.00', job_id: known.project.id },
  ])

  // The list in the browser still shows Rona as pending. Its cross is labelled "Delete" but
  // rejects the request, and that update asks for the status pending_office. As the order is
  // placed by now, no row matches and the page has to say so.
  await backend.client('owner').rpc('order_purchase', { p_po: doomed })
  await list.getByRole('button', { name: 'Delete: Rona' }).click()
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByText('Nothing was changed').waitFor()
  // The draft on screen costs $90, the stored one now $900. Sending hands over the version that
  // the list was drawn with, so the tenfold order must not go out under the confirmation of the
  // small one.
  const tenfold = { items: [{ name: 'Sink', qty: 10, cost: 90 }], amount: 900 }
  await backend.client('owner').from('purchase_orders').update(tenfold).eq('id', draft)
  await list.getByRole('button', { name: 'Send: Kohler' }).click()
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.locator('#mo-q-msg').getByText("Couldn't send: Somebody changed this order meanwhile.").waitFor()
  // Sorted by status, the result does not depend on the order of the two ids: Kohler is still a
  // draft, and Rona stays ordered in spite of the attempt to reject it.
  const states = 'select status from purchase_orders where id = any ($1) order by status'
  expect(await backend.sql(states, [[doomed, draft]])).toEqual([{ status: 'draft' }, { status: 'ordered' }])
})

test('pipe is ordered from a supplier, received in two loads and straight to the job, and costed once', async () => {
  const page = await openPage(backend, 'dashboard.html#view-team-materials', {
    as: 'office',
    expectedErrors: /Failed to load/,
  })
  const list = page.locator('#mo-q-list')
  const message = page.locator('#mo-q-msg')
  await page.locator('#mo-q-new').click()
  const builder = page.getByRole('dialog', { name: 'New purchase order' })
  // An order without lines is refused with a message, and the dialog stays open to be filled in.
  await builder.locator('#pob-send').click()
  await builder.getByText('Add at least one line item.').waitFor()
  await builder.getByLabel('Supplier').selectOption({ label: 'Chinook Pipe & Supply' })
  await builder.getByLabel('Job (optional)').selectOption(known.project.id)
  // Both locators are looked up again at each use. The form has to offer at least two rows, or
  // first and last would mean the same one.
  const [pipe, tank] = [builder.locator('#pob-items tr').first(), builder.locator('#pob-items tr').last()]
  // Typed key by key, as the suggestions open while somebody writes. The wax ring is taken from
  // them, whereas the tank below is free text.
  await pipe.getByLabel('Item').pressSequentially('wax')
  await page.getByRole('option', { name: 'Wax ring' }).click()
  // The sum is 10.3 × 4 + 1 × 900 = 941.20. The broken quantity matters later: in plain floating
  // point 10.3 − 4.1 gives 6.200000000000001.
  await pipe.getByLabel('Quantity').fill('10.3')
  await pipe.getByLabel('Unit cost').fill('4')
  await tank.getByLabel('Item').fill('Custom tank')
  await tank.getByLabel('Quantity').fill('1')
  await tank.getByLabel('Unit cost').fill('900')
  await tank.getByLabel('Goes').selectOption('direct')
  expect(await builder.locator('#pob-total').textContent()).toBe('$941.20')
  await expectAccessible(page, '.po-builder')
  await builder.locator('#pob-send').click()
  await message.getByText('Ordered ✓ — cost posted to expenses.').waitFor()
  // The amount occurs in no other test, so it is enough to find the order. The inner join returns
  // a row only if the order points to its expense.
  const [order] = await backend.sql(
    'select o.id, o.status, o.po_number, o.created_by, e.amount, e.job_id from purchase_orders o join expenses e on e.id = o.expense_id where o.amount = 941.2',
  )
  expect(order).toMatchObject({
    status: 'ordered',
    created_by: idOf('office'),
    amount: '941.2',
    job_id: known.project.id,
  })

  const receipt = page.getByRole('dialog', { name: 'Receive' })
  // Used twice, before each load. It goes by the id of the order, as other rows may carry a button
  // with the same text.
  const receive = () => list.locator(`[data-id="${order!.id}"]`).getByText('Receive / confirm →').click()
  // However much comes in since, it can still be received.
  await backend.sql(
    `insert into purchase_orders (employer, vendor, status, created_at)
     select $1, 'Ordered since', 'received', now() + interval '1 hour' from generate_series(1, 101)`,
    [firm],
  )
  // The 101 orders inserted above are newer and already received, one more than the list keeps of
  // those. A common limit for all states would have pushed this open order out.
  await page.reload()
  await receive()
  await backend.sql(`delete from purchase_orders where vendor = 'Ordered since'`)
  // A first load of 4.1 out of 10.3, at 5 instead of 4. The hint speaks of one unit, +$1.00, while
  // the message after saving speaks of the load: 4.1 × 1 = $4.10.
  await receipt.getByLabel('Quantity of Wax ring now').fill('4.1')
  await receipt.getByLabel('Unit cost of Wax ring').fill('5')
  await receipt.getByText('▲ +$1.00 vs ordered (+25%)').waitFor()
  // With its quantity left empty the tank is not confirmed in this round, so the order has to stay
  // open.
  await receipt.getByLabel('Quantity of Custom tank now').fill('')
  await expectAccessible(page, '.receipt')
  // It is in, though its answer gets lost.
  await loseNextAnswer(page, '**/rpc/receive_order_line')
  await receipt.getByRole('button', { name: 'Save receipt' }).click()
  await message
    .getByText(/the order stays open for the rest\. ▲ \+\$4\.10 vs ordered \(\+25%\): correct its cost/)
    .waitFor()
  // Opened again, the dialog offers 10.3 − 4.1 = 6.2. That shows the first load was booked
  // although its answer never arrived. The click has also wiped the earlier message.
  await receive()
  expect(await receipt.getByLabel('Quantity of Wax ring now').inputValue()).toBe('6.2')
  expect(await message.textContent()).toBe('')
  // Saved with the values the dialog proposes: the remaining 6.2 wax rings and the one tank, which
  // completes the order.
  await receipt.getByRole('button', { name: 'Save receipt' }).click()
  await message.getByText('order fully received.').waitFor()
  // A load booked twice would raise the sum above 10.3. The tank went directly to the job and must
  // not count as stock, which would give 11.3.
  const moved = 'select sum(delta) as sum from stock_movements where note = $1'
  expect(await backend.sql(moved, [`PO ${order!.po_number}`])).toEqual([{ sum: '10.3' }])
})

test('an order whose answer got lost is the same one in a dialog that is opened and filled in anew', async () => {
  const page = await openPage(backend, 'dashboard.html#view-team-materials', {
    as: 'office',
    expectedErrors: /Failed to load/,
  })
  const builder = page.getByRole('dialog', { name: 'New purchase order' })
  // Fills in the same order from an empty form each time, so the second attempt cannot lean on
  // anything left in the first dialog. Its amount is 7 × 3 = 21.
  const order = async () => {
    await page.locator('#mo-q-new').click()
    await builder.getByLabel('Supplier').selectOption({ label: 'Chinook Pipe & Supply' })
    await builder.getByLabel('Item').first().fill('Street elbow')
    await builder.getByLabel('Quantity').first().fill('7')
    await builder.getByLabel('Unit cost').first().fill('3')
    await builder.locator('#pob-save').click()
  }
  // The first save reaches the database and only its answer is dropped, so the user is told of a
  // failure although the draft exists.
  await loseNextAnswer(page, '**/rest/v1/purchase_orders*')
  await order()
  await builder.getByText("Couldn't save: the connection dropped").waitFor()
  await builder.getByRole('button', { name: 'Cancel' }).click()
  await order()
  await page.locator('#mo-q-msg', { hasText: 'Saved as a draft ✓' }).waitFor()
  // A second draft or a doubled line would appear as another row. The left join also shows an
  // order that was stored without its line, with null as the name.
  const lines = await backend.sql(
    `select o.amount, l.name from purchase_orders o left join purchase_order_lines l on l.po_id = o.id where o.amount = 21`,
  )
  expect(lines).toEqual([{ amount: '21', name: 'Street elbow' }])
})

test('a draft whose answer got lost is saved again over what it said itself, and over nobody else', async () => {
  const draft = await request('Sinks', [{ name: 'Sink', qty: 1, cost: 90 }], { status: 'draft', amount: 90 })
  const page = await openPage(backend, 'dashboard.html#view-team-materials', {
    as: 'office',
    expectedErrors: /Failed to load/,
  })
  const builder = page.getByRole('dialog', { name: 'Edit purchase order' })
  const save = () => builder.locator('#pob-save').click()
  const type = (notes: string) => builder.getByLabel('Notes').fill(notes)
  const stored = async () => (await backend.sql('select notes from purchase_orders where id = $1', [draft]))[0]!.notes
  // Both rounds use the same draft. In the first, the only change since opening is the page's own
  // save, whose answer was lost, and saving again must work. In the second, the owner writes in
  // between, and saving again must be refused.
  for (const isChanged of [false, true]) {
    await page.getByRole('button', { name: 'Edit →: Sinks' }).click()
    await type('Back door')
    await loseNextAnswer(page, '**/rest/v1/purchase_orders?*')
    await save()
    await builder.getByText("Couldn't save: the connection dropped").waitFor()
    // Comes after the lost save and before the next one, so the stored row is no longer what this
    // page wrote.
    if (isChanged) await backend.client('owner').from('purchase_orders').update({ notes: 'By crane' }).eq('id', draft)
    await type('Front door')
    await save()
    if (isChanged) await builder.getByText('somebody changed, sent or deleted this order meanwhile').waitFor()
    else await page.locator('#mo-q-msg', { hasText: 'Saved as a draft ✓' }).waitFor()
    // The notes are read from the database, as a message alone would not prove whose text
    // survived.
    expect(await stored()).toBe(isChanged ? 'By crane' : 'Front door')
  }
})

test('a line that is renamed keeps what is in, and one that takes its place begins with nothing', async () => {
  const office = backend.client('office')
  const order = await request('Partly in', [
    { name: 'Valve', qty: 10, cost: 4, fulfilment: 'stock' },
    { name: 'Hose', qty: 5, cost: 7, fulfilment: 'direct' },
  ])
  await office.rpc('order_purchase', { p_po: order })
  // The casts to int make the quantities plain numbers, which otherwise come as text. Sorting by
  // place keeps the rows as the form shows them.
  const lines = () =>
    backend.sql(
      'select name, qty::int, confirmed_qty::int as come from purchase_order_lines where po_id = $1 order by place',
      [order],
    )
  const hose = 'select id from purchase_order_lines where po_id = $1 and fulfilment = $2'
  const [{ id: p_line }] = (await backend.sql(hose, [order, 'direct'])) as [{ id: string }]
  // Of the 5 hoses 2 have reached the job. This is the amount that has to stay with its line
  // through the edits below.
  await office.rpc('confirm_direct_line', { p_line, p_qty: 2 })

  const page = await openPage(backend, 'dashboard.html#view-team-materials', { as: 'office' })
  await choose(page.locator(`#mo-q-list [data-id="${order}"]`), 'View')
  const items = page.locator('#mo-q-items')
  // Polls the table because the click returns before the save is through. Each call lists all
  // lines expected, so one too many fails as well.
  const save = async (...expected: object[]) => {
    await page.getByRole('button', { name: 'Save', exact: true }).click()
    await expect.poll(lines).toEqual(expected)
  }
  // Name, quantity and cost all change at once, and the line must still be known as the same one:
  // it keeps the 2 that came.
  await items.getByLabel('Item').last().fill('Garden hose')
  await items.getByLabel('Quantity').last().fill('6')
  await items.getByLabel('Unit cost').last().fill('8')
  await save({ name: 'Valve', qty: 10, come: null }, { name: 'Garden hose', qty: 6, come: 2 })
  // Deleting a line that is partly in does not remove it. It is cut from 6 to the 2 that have
  // come, and the new reel starts without any, although it now stands in the deleted line's place
  // in the form.
  await items.getByRole('button', { name: 'Delete' }).last().click()
  await page.locator('#mo-q-panel').getByRole('button', { name: 'Add line' }).click()
  await items.getByLabel('Item').last().fill('Reel')
  await items.getByLabel('Quantity').last().fill('6')
  await save(
    { name: 'Valve', qty: 10, come: null },
    { name: 'Garden hose', qty: 2, come: 2 },
    { name: 'Reel', qty: 6, come: null },
  )
})

test('whoever rejects what was ordered reads what still stands in the books, also beside the next order', async () => {
  const items = [{ name: 'Saw', qty: 2, unit: 'ea', cost: 30 }]
  // The description repeats the item before the dash, and the review is to show only what follows
  // it. The other order's description names something that is not among its items, so that one has
  // to appear in full.
  const saw = await request('Sawmill', items, { description: '2 ea × Saw — need by 7 am', amount: 60 })
  const other = await request('Hardware', [{ name: 'Nails', qty: 1 }], { description: '5 × Screws — soon' })
  expect((await backend.client('office').rpc('order_purchase', { p_po: saw })).error).toBeNull()
  const page = await openPage(backend, 'dashboard.html#view-team-materials', { as: 'owner' })
  await choose(page.locator(`#mo-q-list [data-id="${saw}"]`), 'View')
  const meta = page.locator('#mo-q-meta')
  await meta.getByText('need by 7 am').waitFor()
  expect(await meta.textContent()).not.toContain('Saw')
  // Holds back the request that rejects the order until goOn is called. Meanwhile the next order
  // is opened, so the answer arrives beside something it does not belong to.
  const goOn = await holdNext(page, '**/rest/v1/purchase_orders?*')
  await page.getByRole('button', { name: 'Reject', exact: true }).click()
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByRole('button', { name: 'Back to list' }).click()
  await page.locator(`#mo-q-list [data-id="${other}"]`).getByText('Review →').click()
  await meta.getByText('5 × Screws — soon').waitFor()
  await goOn()
  await expect
    .poll(() => page.locator('#mo-q-msg').textContent())
    .toMatch('under Expenses it still stands with $60.00.')
  // The late answer may bring its message, $60.00 for 2 saws at 30, but it must neither close the
  // review that is open now nor change what stands in it.
  expect(await page.locator('#mo-q-vendor').inputValue()).toBe('Hardware')
  expect(await meta.isVisible()).toBe(true)
  expect(await backend.sql('select status from purchase_orders where id = $1', [saw])).toEqual([{ status: 'rejected' }])
})

test('a project takes no purchase order below 0, of which nobody could get rid', async () => {
  const page = await openPage(backend, 'dashboard.html#view-team-jobs', { as: 'owner' })
  await page.locator('.stages button', { hasText: known.project.name }).click()
  await page.getByRole('button', { name: 'Submittals & POs' }).click()
  await page.fill('#po-vendor', 'Below')
  const ordered = () => backend.sql(`select amount from purchase_orders where vendor = 'Below'`)
  // The negative amount must be refused and leave no row, as the single result at the end proves.
  // The second amount has a decimal comma and is stored as 12.5.
  for (const amount of ['-50', '12,50']) {
    await page.fill('#po-amount', amount)
    await page.getByRole('button', { name: 'Add PO' }).click()
    if (amount === '-50') await page.getByText('Enter 0 or more in place of -50.').waitFor()
  }
  await expect.poll(ordered).toEqual([{ amount: '12.5' }])
})

test('the office keeps the list of materials, and what is short of its level is asked for', async () => {
  const page = await openPage(backend, 'dashboard.html#view-team-materials', { as: 'office' })
  const list = page.locator('#mat-list')
  await page.getByRole('heading', { name: 'Material list' }).click()
  await page.locator('#mat-name').fill('Zip ties')
  await page.locator('#mat-unit').fill('bag')
  await page.locator('#mat-form').getByRole('button', { name: 'Add' }).click()
  await page.locator('#mat-filter').fill('zip')
  const level = list.getByLabel('Reorder Zip ties at')
  // Keeps the save of the 3 waiting while a 5 is typed into the same field. When the answer comes,
  // it must not put the 3 back over what was typed.
  const save = await holdNext(page, '**/rest/v1/materials*')
  await level.fill('3')
  await level.press('Enter')
  await level.fill('5')
  await save()
  // Leaving the field saves the 5, but only after the first save is done, so the two cannot
  // overtake each other.
  await page.waitForFunction(() => !document.querySelector('#mat-list [aria-busy]'))
  await level.blur()
  await expect
    .poll(() => backend.sql(`select unit, reorder_level from materials where name = 'Zip ties'`))
    .toEqual([{ unit: 'bag', reorder_level: '5' }])
  // The queue opens the low stock part only once for a business, so the new level shows there
  // after a reload.
  await page.reload()
  await page.locator('#mo-low').getByText('below reorder').waitFor()
  await page.locator('#mo-low').getByRole('button').last().click()
  await page.locator('#mo-low').getByText('✓ queued').waitFor()
  await page.locator('#mo-q-list [data-id]', { hasText: 'pending' }).first().waitFor()
  await expectAccessible(page, '#view-team-materials')
})

test('what was paid last is found by name, by part of it and by a long word in common', () => {
  const order = (vendor: string, day: string, items: object[]) => {
    return { vendor, items, created_at: `2026-01-${day}T08:00:00+00:00`, decided_at: null }
  }
  // Emco's order was raised on 2 January but decided on 1 February, and the later date counts. It
  // therefore beats Rona's of 9 January, whose name differs only in spaces and capitals. The tee
  // at cost 0 leaves no price.
  const prices = lastPaid([
    { ...order('Emco', '02', [{ name: 'Copper pipe 1/2', cost: 3.8 }]), decided_at: '2026-02-01T08:00:00+00:00' },
    order('Rona', '09', [{ name: ' copper PIPE 1/2', cost: 9 }]),
    order('Rona', '08', [{ name: 'PVC tee', cost: 0 }]),
  ])
  // The second name is part of a known one, and the third shares the word "copper"; "1/2" is too
  // short to count. The tee finds nothing, and an empty name is not searched for.
  const found = ['Copper pipe 1/2', 'copper pipe', '1/2 copper elbow', 'pvc tee', ''].map(
    (name) => suggestCost(prices, name)?.cost,
  )
  expect(found).toEqual([3.8, 3.8, 3.8, undefined, undefined])
})

test('a supplier reads what to deliver in the mail', () => {
  vi.stubGlobal('window', {})
  // The elbow has neither quantity, unit nor cost, so its line in the mail is the bare name,
  // without "×" or a price.
  const items = [
    { name: 'Pipe', qty: 3, unit: 'ea', cost: 2 },
    { name: 'Elbow', qty: null, unit: null, cost: null },
  ]
  const supplier = { id: '', name: 'Emco', email: 'orders+us@emco.example', phone: null, account_number: null }
  const mail = mailTo({ po_number: 'PO-7', items, amount: 6, expected_date: null } as any, supplier)
  // In a mailto link a plus sign is just a plus, so spaces have to be written as %20 and the plus
  // in the address as %2B.
  expect(mail).toMatch('mailto:orders%2Bus%40emco.example?subject=Purchase%20order%20PO-7&')
  expect(decodeURIComponent(mail.split('&body=')[1]!)).toBe(
    'Hi Emco,\n\nPlease supply the following against PO PO-7:\n\nPipe ×3 ea @ $2.00\nElbow\n\nTotal: $6.00\n\nThanks.',
  )
})

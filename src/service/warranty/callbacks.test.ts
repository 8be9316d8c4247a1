/*
 * Drives the office's and the crew's pages in a browser against one backend that both tests share,
 * and checks with SQL what ended up in the database. The first test follows a job from its
 * warranty through two callbacks, one fixed on a phone without a network and one billed; its steps
 * build on one another, down to the customer being deleted near the end. The second inserts its
 * own records and answers the question that comes up when a customer's name is changed. Locators
 * are looked up anew at each use, so the same ones serve after redraws and a reload.
 */
import type { Locator } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm, idOf } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { choose, openPage, PHONE } from '../../../tests/browser'

let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend()
})
// The backend is undefined here when it failed to start, and closing it regardless would add a
// second failure to the real one.
afterAll(() => backend?.close())

test('a finished job gets its warranty, and what the customer comes back with is fixed on a phone or billed once', async () => {
  const office = await openPage(backend, 'dashboard.html#view-warranty', { as: 'owner' })
  const view = office.locator('#view-warranty')
  const dialog = office.locator('dialog[open]')
  await view.locator('#warr-list li', { hasText: 'Repipe in PEX' }).waitFor()

  const [job] = await backend.sql(`select id, name, customer_name from private.jobs where name = 'Altadore infill'`)
  // Not awaited yet: the promise settles once the dialog has closed, and the lines below have to
  // fill that dialog first. Awaiting it here would block the test.
  const made = office.evaluate((site) => window.WF.warrantyForJob!(site as { id: string }, window.__effTenant), job)
  // One month on from January 31 is the 31st of February. February 2026 has 28 days, so that runs
  // over by three into March 3, the date awaited in the list.
  await dialog.getByLabel('Coverage start').fill('2026-01-31')
  await dialog.getByLabel('Term (months)').fill('1')
  await dialog.getByLabel("What's covered").fill('Leaks <of any kind>\nLabour')
  await dialog.getByRole('button', { name: 'Create warranty' }).click()
  await made
  const warranty = view.locator('#warr-list li', { hasText: 'Altadore infill' })
  await warranty.getByText('Mar 3, 2026').waitFor()
  // The term goes back to the job as well, where the next warranty dialog for it would start from.
  expect(await backend.sql('select warranty_months from private.jobs where id = $1', [job!.id])).toEqual([
    { warranty_months: 1 },
  ])
  // Listening starts before the click, as a popup that opens before anybody waits for it would be
  // missed.
  const opened = office.waitForEvent('popup')
  await choose(warranty, 'Certificate')
  const paper = await opened
  // The angle brackets have to arrive as text. Taken for markup, they would vanish from the paper
  // and this wait would time out.
  await paper.getByText('Leaks <of any kind>').waitFor()
  await paper.getByText('Customer acknowledgement').waitFor()
  await paper.close()

  // The page still shows the old name of its customer, who mustn't become another one by it.
  await backend.sql(
    `update customers set name = 'Renamed meanwhile' where id = (select customer_id from private.jobs where id = $1)`,
    [job!.id],
  )
  await warranty.getByRole('button', { name: 'Log callback' }).click()
  await dialog.getByLabel('Issue').fill('Tap drips again')
  await dialog.getByLabel('Assign crew').selectOption(idOf('crew'))
  await dialog.getByRole('button', { name: 'Log it' }).click()
  const covered = view.locator('#cb-list li', { hasText: 'Tap drips again' })
  await covered.getByText('Under warranty: Altadore infill').waitFor()
  await covered.getByText('Renamed meanwhile').waitFor()
  // Nobody in the customer list bears the name that the page still showed, so logging didn't
  // create a customer from it.
  expect(
    await backend.sql('select name from customers where owner = $1 and name = $2', [firm, job!.customer_name]),
  ).toEqual([])

  // Going offline below makes the page's requests fail, and the browser reports that; these are
  // the messages to expect.
  const expectedErrors = /Failed to load resource|ERR_/
  const phone = await openPage(backend, 'worker.html#view-my-callbacks', { as: 'crew', ...PHONE, expectedErrors })
  const given = phone.locator('#view-my-callbacks li', { hasText: 'Tap drips again' })
  await given.getByText('Covered — no charge to the customer').waitFor()
  // In a basement.
  await phone.context().setOffline(true)
  // Both changes are made without a network. The pill and the finished list have to follow from
  // what waits on the phone, since nothing can be fetched.
  await given.getByRole('button', { name: 'Start work' }).click()
  await given.getByText('In progress').waitFor()
  await given.getByRole('button', { name: 'Mark fixed' }).click()
  await phone.locator('dialog[open]').getByLabel('What did you do?').fill('New cartridge')
  await phone.locator('dialog[open] .dlg-ok').click()
  const finished = phone
    .locator('section', { hasText: 'Recently finished' })
    .locator('li', { hasText: 'New cartridge' })
  await finished.getByText('Saved — will sync').waitFor()
  await expectAccessible(phone, '#view-my-callbacks')
  await phone.context().setOffline(false)
  // The note goes once nothing is waiting any more, so the checks on the backend below don't run
  // too early.
  await finished.getByText('Saved — will sync').waitFor({ state: 'detached' })
  // Told again after a lost answer it is the same; anything else comes too late.
  const tell = (resolution: string) =>
    backend.client('crew').from('callbacks').update({ resolution }).eq('title', 'Tap drips again').select('status')
  expect((await tell('New cartridge')).data).toEqual([{ status: 'resolved' }])
  expect((await tell('Nothing')).error?.message).toBe('This callback has been finished meanwhile.')

  await view.getByRole('button', { name: 'Log callback' }).click()
  await dialog.getByLabel('Issue').fill('Blocked by a toy')
  await dialog.getByLabel('Charge').selectOption('billable')
  await dialog.getByRole('button', { name: 'Log it' }).click()
  const billable = view.locator('#cb-list li', { hasText: 'Blocked by a toy' })
  await billable.getByRole('button', { name: 'Bill it' }).click()
  // 0.004 is above zero as typed but nothing once rounded to cents, so it has to be refused like a
  // zero.
  await dialog.getByLabel('Amount').fill('0.004')
  await dialog.getByRole('button', { name: 'Create draft invoice' }).click()
  await dialog.getByText('Enter an amount greater than zero.').waitFor()
  await dialog.getByLabel('Amount').fill('120.5')
  await dialog.getByRole('button', { name: 'Create draft invoice' }).click()
  await billable.getByText('Invoiced').waitFor()
  // count() answers at once and doesn't wait, so it is asked after the pill has appeared; earlier
  // it could still find the old button.
  expect(await billable.getByRole('button', { name: 'Bill it' }).count()).toBe(0)
  await view.getByRole('button', { name: 'Resolved' }).click()
  await covered.getByText('New cartridge').waitFor()

  // Somebody else has the name of a deleted customer by now. Whoever corrects what was theirs gives it to nobody.
  await backend.sql(`update callbacks set reported_on = current_date - 9`)
  // The callbacks were just dated nine days back because their form passes reported_on on as the
  // time of writing. The customer inserted next is thereby younger than they are, and sharing a
  // name mustn't link them.
  await backend.sql(`delete from customers where name = 'Renamed meanwhile'`)
  await backend.sql(`insert into customers (owner, name) values ($1, 'Renamed meanwhile')`, [firm])
  await office.reload()
  // Edits another field after merely clicking into the customer's. The name stays as it was, so
  // saving mustn't link the record to the new bearer of that name.
  const correct = async (card: Locator, field: string) => {
    await choose(card, 'Edit')
    await dialog.getByLabel('Customer').click()
    await dialog.getByLabel(field).fill('Corrected')
    // By then a name that was typed would have been looked up.
    await office.waitForTimeout(800)
    await dialog.getByRole('button', { name: 'Save' }).click()
    await card.getByText('Corrected').waitFor()
  }
  await correct(warranty, 'Terms / exclusions')
  await view.locator('#cb-tab').click()
  await view.getByRole('button', { name: 'Resolved' }).click()
  await correct(covered, 'Details')
  const theirs = `select customer_name, customer_id from`
  // The name of the table is part of the comparison so that a failure tells which one it was.
  for (const table of ['callbacks', 'warranties']) {
    const kept = await backend.sql(`${theirs} ${table} where customer_name = 'Renamed meanwhile'`)
    expect([table, kept]).toEqual([table, [{ customer_name: 'Renamed meanwhile', customer_id: null }]])
  }
})

test('a corrected name on a warranty or a callback stays with its customer, unless the office says that it is another', async () => {
  const [customer] = await backend.sql(`insert into customers (owner, name) values ($1, 'Jon Smyth') returning id`, [
    firm,
  ])
  const named = { employer: firm, customer_id: customer!.id, customer_name: 'Jon Smyth' }
  const owner = backend.client('owner')
  await owner
    .from('warranties')
    .insert({ ...named, item: 'Misspelt boiler' })
    .throwOnError()
  await owner
    .from('callbacks')
    .insert({ ...named, title: 'Misspelt drip' })
    .throwOnError()
  const office = await openPage(backend, 'dashboard.html#view-warranty', { as: 'owner' })
  const dialog = office.locator('dialog[open]')
  // Types a new name over a linked customer, presses Save and stops at the question that this
  // raises. The record is saved after answer has picked a button, not before.
  const rename = async (card: Locator, name: string) => {
    await choose(card, 'Edit')
    await dialog.getByLabel('Customer').fill(name)
    await dialog.getByRole('button', { name: 'Save' }).click()
    await office.getByRole('heading', { name: `→ ${name} Is this the same customer?` }).waitFor()
  }
  const answer = (whom: string) => office.getByRole('button', { name: whom }).click()
  // Tells for both records the name they show and whether they still belong to the customer
  // inserted above. The pattern matches Jon Smyth, Jon Smith and John Smith alike, so the count
  // reveals a customer that was added.
  const who = () =>
    backend.sql(
      `select w.customer_name as warranty, w.customer_id = $1 as known, c.customer_name as callback, c.customer_id = $1 as also_known,
        (select count(*)::int from customers where name like 'J%n Sm%th') as customers
      from warranties w, callbacks c where item = 'Misspelt boiler' and title = 'Misspelt drip'`,
      [customer!.id],
    )

  const warranty = office.locator('#warr-list li', { hasText: 'Misspelt boiler' })
  await rename(warranty, 'Jon Smith')
  // Closing the question leaves it unanswered: the form stays open with its message, and Save can
  // be pressed a second time.
  await answer('Close')
  await dialog.getByText('Nothing was saved yet').waitFor()
  await dialog.getByRole('button', { name: 'Save' }).click()
  await answer('Same customer, name corrected')
  await warranty.getByText('Jon Smith').waitFor()
  // Just the warranty was edited, yet the callback shows the corrected name too, because it
  // belongs to the same customer. There is still one of them.
  expect(await who()).toEqual([
    { warranty: 'Jon Smith', known: true, callback: 'Jon Smith', also_known: true, customers: 1 },
  ])

  await office.locator('#cb-tab').click()
  const callback = office.locator('#cb-list li', { hasText: 'Misspelt drip' })
  await rename(callback, 'John Smith')
  await answer('Another customer')
  await callback.getByText('John Smith').waitFor()
  // This time the callback alone moves to a customer of its own, so the count goes from 1 to 2 and
  // the warranty keeps its name and its customer.
  expect(await who()).toEqual([
    { warranty: 'Jon Smith', known: true, callback: 'John Smith', also_known: false, customers: 2 },
  ])
})

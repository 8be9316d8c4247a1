/*
 * Drives the admin console in a real browser against a test backend and checks the outcome twice
 * over, on the page and by SQL or a client signed in as somebody else. Nearly all tests share one
 * backend, so rows and settings that one test changes are still there for those below it; whoever
 * adds a test has to pick its own names or put things back. Requests are intercepted where a test
 * needs a lost, refused or late answer. Checks that something is absent come after a wait for
 * something that is present, because counting elements does not wait by itself.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { firm, known, otherFirm } from '../../backend/seed/world'
import { expectAccessible } from '../../tests/accessibility'
import { backendForTest, idOf, PASSWORD, startBackend, type TestBackend } from '../../tests/backend'
import { choose, loseNextAnswer, openPage } from '../../tests/browser'
import { outside } from '../../tests/outside'

/**
 * Set once before the tests and used by the helpers below through this variable. The test about
 * texting declares its own under the same name, because it needs other settings.
 */
let backend: TestBackend
// The void drops the assigned value, so the hook returns nothing; Vitest would take a returned
// function for a teardown.
beforeAll(async () => void (backend = await startBackend()))
// The question mark matters when starting failed: the variable is then unset, and closing must not
// add a second error to the first.
afterAll(() => backend?.close())

/**
 * The newest audit entry as a list of at most one row. Callers poll it, since the page may show
 * its result before the entry is written. As toMatchObject compares the length of lists too, an
 * empty log does not pass.
 */
const trail = () => backend.sql(`select action, target_label, detail from admin_audit order by created_at desc limit 1`)
/**
 * Switches the view within the loaded page, without a new navigation. The page must have set up
 * its __showView by then, which is why callers first wait for something on it. The name is handed
 * over as an argument because the function runs in the browser and can't see this scope.
 */
const goTo = (page: Page, view: string) => page.evaluate((name) => window.__showView!(name), `view-${view}`)

test('an admin finds a customer by a word and works in that business until they leave it', async () => {
  // The name holds both wildcards of SQL's LIKE, a percent sign and an underscore, and the search
  // below is in other letter case.
  await backend.sql(`insert into customers (owner, name) values ($1, '50% Off_Road')`, [firm])
  const page = await openPage(backend, 'admin.html', { as: 'admin' })
  await page.fill('#asearch-input', '50% off_')
  await page.locator('#asearch-results li').first().waitFor()
  await expectAccessible(page)
  await page.locator('#asearch-results li', { hasText: '50% Off_Road' }).getByText('Open account ↗').click()
  await page.getByText('YOU ARE OPERATING AS BOW & ELBOW').waitFor()
  await page.getByText('← Leave their account').click()
  // Nobody suspends those who run the platform.
  await page.fill('#asearch-input', 'nora finch')
  // Waiting for this row first gives the count on the next line its meaning: before the results
  // are in, it would be 0 in any case.
  await page.locator('#asearch-results li', { hasText: 'super_admin' }).waitFor()
  expect(await page.locator('#asearch-results').getByText('Suspend').count()).toBe(0)
  // The signs are characters here, and stand for no others.
  await page.fill('#asearch-input', '%_%')
  // Taken as a pattern, these three signs would match any text that isn't empty. Taken as
  // characters they occur nowhere, not even in the customer added above, where the percent sign
  // and the underscore stand apart.
  await page.getByText('No matches for "%_%".').waitFor()
  await expectAccessible(page)
})

test('an admin gets into a business by one of its people, and back there when their session ended elsewhere', async () => {
  // Opened without an account, so the page leads to the login first. The refusals that follow are
  // part of the test and are declared here as expected errors.
  const page = await openPage(backend, 'admin.html#view-clients', { expectedErrors: /status of (400|401|403)/ })
  // Waits for the login page before filling it in, as each caller gets there by a redirect or a
  // click that may still be under way.
  const signIn = async () => {
    await page.waitForURL('**/index.html')
    await page.getByLabel('Email').fill('admin@demo.test')
    await page.getByLabel('Password', { exact: true }).fill(PASSWORD)
    await page.keyboard.press('Enter')
  }
  const logInAgain = async () => {
    // Ends the session on the server alone. The browser still holds its login and learns of the
    // end when the next view asks for data.
    await backend.sql('delete from auth.sessions where user_id = $1', [idOf('admin')])
    await goTo(page, 'customers')
    await page.getByRole('button', { name: 'Log in' }).click()
    await signIn()
    // The login has to lead back to the view that was open when the session turned out to be over,
    // not to the start of the console.
    await page.waitForURL(/#view-customers$/)
  }
  await signIn()
  await page.locator(`#clients-list [data-id="${firm}"]`).waitFor()
  await logInAgain()
  await page.goto(`${backend.url}/app/dashboard.html?as=${idOf('office')}`)
  // The address named an office user, yet it ends up with the id of the business: one of its
  // people is enough to get in.
  await page.waitForURL(`**/dashboard.html?as=${firm}*`)
  await page.locator('#content').getByText('Outstanding').first().waitFor()
  // The same helper works here because the dashboard has a view of this name too. The banner
  // checked next shows that the admin is back in the business, not in an account of their own.
  await logInAgain()
  await page.getByText('YOU ARE OPERATING AS BOW & ELBOW').waitFor()
  await page.goto(`${backend.url}/app/dashboard.html?as=${idOf('nobody')}`)
  await page.getByText('There is no such business').waitFor()
})

test('a payment that an admin records stands in the business’s own payments, and in the audit log', async () => {
  // Takes the latest unpaid invoice of the business, so the test does not depend on a certain
  // number.
  const [invoice] = await backend.sql(
    `select id, number, amount::float - amount_paid::float as owed from invoices where owner = $1 and status = 'unpaid' order by issued_on desc limit 1`,
    [firm],
  )
  const page = await openPage(backend, 'admin.html', { as: 'admin' })
  await page.locator('#asearch-input').waitFor()
  await goTo(page, 'invoices')
  const row = page.locator(`#recent-invoices [data-id="${invoice!.id}"]`)
  await row.getByText('Record payment').click()
  // Typed with a decimal comma: 12,50 has to be stored as 12.5, not as 1250.
  await page.fill('#dlg-amount', '12,50')
  await page.click('.dlg-ok')
  // Looks for this amount on this invoice. Expecting exactly one row also shows that the payment
  // was not stored twice.
  const payments = () =>
    backend.sql(`select amount::float from invoice_payments where invoice_id = $1 and amount = 12.5`, [invoice!.id])
  await expect.poll(payments).toEqual([{ amount: 12.5 }])
  await expect
    .poll(trail)
    .toMatchObject([{ action: 'record_payment', target_label: invoice!.number, detail: { amount: 12.5 } }])
  await choose(row, 'Mark paid')
  await page.click('.dlg-ok')
  await row.getByText('paid', { exact: true }).waitFor()
  await expect.poll(trail).toMatchObject([{ action: 'mark_paid' }])
  // What was recorded by mistake is taken back there, too.
  await choose(row, 'View')
  // Taking a payment back leaves part of the invoice open again, so the detail has to offer to
  // record a payment once more.
  await page.getByTitle('Remove this payment').first().click()
  await page.click('.dlg-ok')
  await page.locator('#inv-detail').getByText('Record payment').waitFor()
  await page.getByText('← Back to invoices').click()
  const draft = page.locator(`#recent-invoices [data-id="${known.draftInvoice.id}"]`)
  await choose(draft, 'Share link')
  await page.fill('#share-email', 'dana@whitford.test')
  await page.getByText('Send from Wrenfold').click()
  // The invoice was a draft. Sending its link by email counts as sending the invoice, and its
  // state has to follow without a reload.
  await draft.getByText('unpaid').waitFor()
})

test('what an admin does with an invoice in a customer’s profile is on record, and its copy opens in their own list', async () => {
  // Customer and invoice are made here for the second business, so the amounts are known: of 80, a
  // payment of 30 leaves 50, which marking it paid then settles.
  const [customer] = await backend.sql(`insert into customers (owner, name) values ($1, 'Ida Marsh') returning id`, [
    otherFirm,
  ])
  await backend.sql(
    `insert into invoices (owner, number, customer_id, customer_name, status, amount, issued_on) values ($1, 'IDA-1', $2, 'Ida Marsh', 'draft', 80, current_date)`,
    [otherFirm, customer!.id],
  )
  const page = await openPage(backend, 'admin.html#view-customers', { as: 'admin' })
  await page.selectOption('#acu-client', otherFirm)
  await page.locator(`#acu-list [data-id="${customer!.id}"]`).getByText('View').click()
  const invoice = page.locator('#cust-detail-panel tr', { hasText: 'IDA-1' })
  await choose(invoice, 'Mark sent')
  await page.getByRole('button', { name: 'Mark sent' }).click()
  // The dialog that follows once the invoice is marked as sent. It is left open while the log is
  // checked, and declined afterwards.
  const offer = page.getByRole('dialog', { name: /^Sent ✓/ })
  await offer.waitFor()
  // Whoever closes the page now has sent it all the same.
  await expect.poll(trail).toMatchObject([{ action: 'send_invoice', target_label: 'IDA-1' }])
  await offer.getByText('Not now').click()
  await invoice.getByText('unpaid').waitFor()
  await choose(invoice, 'Record payment')
  await page.fill('#dlg-amount', '30')
  await page.click('.dlg-ok')
  await expect.poll(trail).toMatchObject([{ action: 'record_payment', detail: { amount: 30 } }])
  await choose(invoice, 'Mark paid')
  await page.click('.dlg-ok')
  await expect.poll(trail).toMatchObject([{ action: 'mark_paid' }])
  await invoice.getByText('paid', { exact: true }).waitFor()

  await invoice.getByRole('button', { name: /^Actions/ }).click()
  // The invoice is paid by now, and a paid one is not to be edited. The count is followed by a
  // click on another entry of the same sheet, so the sheet was there.
  expect(await page.locator('.sheet').getByText('Edit').count()).toBe(0)
  await page.getByText('Copy as new draft').click()
  await page.click('.dlg-ok')
  await page.getByText('Open it').click()
  const copy = page.locator('#inv-detail')
  // That it can be marked as sent shows that the copy is a draft, although the invoice it came
  // from is paid.
  await copy.getByText('Mark sent').waitFor()
  // The copy opens in place of the list, so the list must be hidden while the detail shows.
  expect(await page.locator('#recent-invoices').isVisible()).toBe(false)
  await copy.getByText('Share').click()
  await page.getByRole('button', { name: 'Done' }).click()
  // After a detail was opened from elsewhere, the form for a new invoice still has to come up.
  await goTo(page, 'new-invoice')
  await page.locator('#ib-customer').waitFor()
})

test('a locked owner is out at once on every open page, while their people work on', async () => {
  // The owner's page is open and logged in before the lock is set, as the test is about pages that
  // are open already.
  const owner = await openPage(backend, 'index.html', { expectedErrors: /status of (400|401|403)/ })
  const signIn = async () => {
    await owner.waitForURL('**/index.html')
    await owner.getByLabel('Email').fill('owner@demo.test')
    await owner.getByLabel('Password', { exact: true }).fill(PASSWORD)
    await owner.keyboard.press('Enter')
  }
  const isIn = () => owner.locator('#content').getByText('Outstanding').first().waitFor()
  await signIn()
  await isIn()
  const page = await openPage(backend, 'admin.html#view-clients', { as: 'admin' })
  const row = page.locator(`#clients-list [data-id="${firm}"]`)
  await choose(row, 'Lock')
  await page.click('.dlg-ok')
  await row.getByText('locked').waitFor()
  // Makes the open page ask the server for something. The refusal of that request is what brings
  // up the dialog.
  await owner.evaluate(() => window.__reloadInvoices!())
  await owner.getByRole('dialog', { name: 'You have been logged out' }).getByRole('button', { name: 'Log in' }).click()
  await signIn()
  await owner.getByText('Account suspended').waitFor()
  // The office user asks the server directly and still gets a row: the lock is on the owner's
  // account and not on the business's data.
  expect((await backend.client('office').from('invoices').select('id').limit(1)).data).toHaveLength(1)
  await choose(row, 'Unlock')
  await row.getByText('locked').waitFor({ state: 'detached' })
  // No login this time: a reload is enough once the account is unlocked, because the browser kept
  // the session of the login above.
  await owner.reload()
  await isIn()
  await expect.poll(trail).toMatchObject([{ action: 'unlock' }])
})

test('a client’s team, projects, tasks, safety and pay are looked after in place, and then those of another', async () => {
  await backend.sql(`update client_settings set payroll_warehouse_from = current_date - 90 where client_id = $1`, [
    firm,
  ])
  // Takes the worker off the warehouse shifts, so that the warning about hours that are not
  // assigned has a reason to appear.
  await backend.sql(`update warehouse_shifts set person_id = null where employer = $1`, [firm])
  const page = await openPage(backend, 'admin.html#view-clients', { as: 'admin' })
  const manage = (client: string) => choose(page.locator(`#clients-list [data-id="${client}"]`), 'Team & pay')
  await manage(firm)
  // Each of these lists has to show the same worker of the first client, which proves that all
  // four were filled before the switch to the other client is tested.
  for (const list of ['m-workers', 'm-payroll-list', 'm-time', 'wt-list']) {
    await page.locator(`#${list} tr[data-id]`, { hasText: 'Sam Okafor' }).first().waitFor()
  }
  await page.locator('#si-list [data-id]').first().waitFor()
  for (const told of ['warehouse hours are not assigned to a payroll worker', 'Labor cost:', 'awaiting confirmation']) {
    await page.locator('#m-pay').getByText(told).first().waitFor()
  }
  // What is decided about the client's pay stands on the client's own record.
  await page.locator('#wh-pay-exc [data-do="exclude"]').first().click()
  await page.fill('#dlg-reason', 'Paid in cash')
  await page.click('.dlg-ok')
  // The owner column tells whose record an entry is on. Though the admin made the decision, it has
  // to be the client's id.
  const decided = () => backend.sql(`select owner from admin_audit where action = 'warehouse_exception'`)
  await expect.poll(decided).toEqual([{ owner: firm }])
  // A message from outside their team would be refused.
  await page.locator('#m-workers tr', { hasText: 'Sam Okafor' }).getByText('Actions').click()
  await page.locator('.sheet').getByText('Add shift').waitFor()
  expect(await page.locator('.sheet').getByText('Message').count()).toBe(0)
  // Closes the sheet, which would otherwise lie over the next row to click.
  await page.keyboard.press('Escape')
  await page.locator('#m-jobs-list tr', { hasText: 'Kensington Row townhouses' }).getByText('Actions').click()
  await page.getByText('Open project').click()
  await page.locator('#co-list tr[data-id]').first().waitFor()
  await expectAccessible(page)

  await manage(otherFirm)
  await page.fill('#m-job-name', 'Front lawn')
  await page.fill('#m-job-budget', '12,5')
  await page.getByText('Add job').click()
  await page.locator('#m-jobs-list tr', { hasText: 'Front lawn' }).waitFor()
  // Polled, since parts of the panel may load one after the other. It passes once the first
  // client's worker, project and pay warning are all gone from the text.
  await expect.poll(() => page.innerText('#manage-panel')).not.toMatch(/Sam Okafor|Kensington|not assigned/)
  expect(await backend.sql(`select employer, budget_hours::float, status from jobs where name = 'Front lawn'`)).toEqual(
    [{ employer: otherFirm, budget_hours: 12.5, status: 'Active' }],
  )
})

test('what was typed, chosen, looked for and answered for one client is gone once the next one is opened', async () => {
  // Without a row of settings the second client falls back on what applies by default, so nothing
  // stored can hide values left over from the first.
  await backend.sql(`delete from client_settings where client_id = $1`, [otherFirm])
  await backend.sql(
    `insert into rate_cards (employer, trade, level, rate) values ($1, 'General Contractor (all trades)', 'Journeyman', 34)`,
    [firm],
  )
  const [job] = await backend.sql(`select id from jobs where employer = $1 and name like 'Kensington%'`, [firm])
  const page = await openPage(backend, 'admin.html#view-clients', { as: 'admin', expectedErrors: /Failed to load/ })
  const manage = (client: string) => choose(page.locator(`#clients-list [data-id="${client}"]`), 'Team & pay')
  const panel = page.locator('#manage-panel')
  const another = panel.getByText('From another day…')
  // What the fields of the panel hold, with the empty ones dropped, so an empty list means that
  // nothing is filled in. Checkboxes and two date fields are left out of the comparison.
  const entries = () =>
    panel
      .locator('#m-clocked, #m-team, #m-projects > .panel, #team-tasks, #m-safety')
      .locator('input:not([type=checkbox], #m-date-from, #si-date), #si-job, textarea')
      .evaluateAll((fields) => fields.map((field) => (field as HTMLInputElement).value).filter(Boolean))
  await manage(firm)
  await page.locator('#ot-enabled:enabled').click()
  await another.waitFor()
  // Waits for the option to exist rather than to be visible, as the options of a closed select
  // don't count as visible.
  await page.locator(`#si-job option[value="${job!.id}"]`).waitFor({ state: 'attached' })
  await page.selectOption('#si-job', job!.id)
  for (const field of ['m-job-name', 'm-email', 'wt-task', 'si-title', 'si-hazards'])
    await page.fill(`#${field}`, 'Sam')
  await page.fill('#m-date-to', '2026-03-02')
  await page.locator('#jobs-filterbar').getByText('Completed').click()
  // Whether this one is stored nobody knows yet.
  await loseNextAnswer(page, '**/rest/v1/jobs*')
  await page.getByText('Add job').click()
  await page.locator('#m-job-msg.err').waitFor()
  await page.locator('#m-clocked [type=search]').fill('Sam')

  // Nobody works for the one while the page names the other.
  await page.route('**/rest/v1/client_settings*', (route) => route.abort())
  // The second client's settings can't be read now. The panel must stay hidden instead of showing
  // the first client's people under another name.
  await manage(otherFirm)
  await page.getByText("That didn't work").waitFor()
  expect(await panel.isVisible()).toBe(false)
  await page.unrouteAll()
  await manage(otherFirm)
  await page.locator('#ot-enabled:enabled').waitFor()
  expect(await entries()).toEqual([])
  expect(await another.count()).toBe(0)
  await page.fill('#m-job-name', 'Porch')
  await page.getByText('Add job').click()
  await page.locator('#m-jobs-list tr', { hasText: 'Porch' }).waitFor()
  // The job whose answer was lost had been stored for the first client. Exactly one row means that
  // adding a job for the second client did not send it again.
  expect(await backend.sql(`select name from jobs where employer = $1 and name = 'Sam'`, [firm])).toHaveLength(1)

  // The answer about the one may come when the other is open.
  let answer = () => {}
  // Holds back an answer until the test lets it go: the promise hands its resolve function to the
  // variable, and calling that releases the request.
  const waits = new Promise<void>((resolve) => (answer = resolve))
  await page.route('**/rest/v1/client_settings*', async (route) => {
    // Holds only the saving. Reading the settings uses the same address and has to pass, or the
    // next client could not be opened.
    if (route.request().method() === 'POST') await waits
    await route.fallback()
  })
  await page.locator('#ot-enabled').click()
  await manage(firm)
  await page.locator('#ot-enabled:enabled').waitFor()
  // Listens before the answer is released; afterwards the response could have come and gone
  // unnoticed.
  const stored = page.waitForResponse((response) => response.request().method() === 'POST')
  answer()
  await stored
  await page.waitForLoadState('networkidle')
  // The late answer was about the other client, so no message about it may appear beside the
  // settings of this one. The rate below is this client's own, as stored at the start.
  expect(await page.innerText('#ot-msg')).toBe('')
  expect(await page.inputValue('#m-rate-Journeyman')).toBe('34')
})

test('nothing is asked or told of one client’s people once another client is open', async () => {
  const page = await openPage(backend, 'admin.html#view-clients', { as: 'admin' })
  const manage = (client: string) => choose(page.locator(`#clients-list [data-id="${client}"]`), 'Team & pay')
  const sam = page.locator('#m-payroll-list tr', { hasText: 'Sam Okafor' })
  const invite = async () => {
    await page.fill('#m-email', 'newhand@example.com')
    await page.getByRole('button', { name: 'Invite worker' }).click()
  }
  // Pairs of a request to hold back and the action that causes it. The first two lead to a dialog,
  // the third to an offer after the invitation.
  for (const [read, press] of [
    [/time_entries\?.*approved=eq.false/, () => page.click('#m-csv-btn-bulkappr')],
    [/list_paid_time/, () => choose(sam, 'Record payment')],
    [/send-invitation/, invite],
  ] as const) {
    await manage(firm)
    await sam.waitFor()
    // The panel's own loading must be over before the route is set, since the route catches one
    // request and that has to be the one the action causes.
    await page.waitForLoadState('networkidle')
    let answer = () => {}
    const waits = new Promise<void>((resolve) => (answer = resolve))
    await page.route(read, (route) => waits.then(() => route.fallback()), { times: 1 })
    const asked = page.waitForRequest(read)
    await press()
    await asked
    await manage(otherFirm)
    await page.locator('#manage-title', { hasText: 'Sorensen' }).waitFor()
    const answered = page.waitForResponse(read)
    answer()
    await answered
    // That nothing appears can't be waited for, so the page gets a second in which a dialog could
    // open. The pattern given to the check names the case that failed.
    await page.waitForTimeout(1000)
    expect(await page.locator('.dlg:visible, #txtinv').count(), String(read)).toBe(0)
  }
})

test('an admin keeps the materials that their own orders choose from', async () => {
  const page = await openPage(backend, 'admin.html#view-team-materials', { as: 'admin' })
  await page.getByText('Material list').click()
  // Seen before the first material is added, so the list is known to have been loaded and empty.
  await page.getByText('No materials yet').waitFor()
  await page.fill('#mat-name', 'Copper elbow')
  await page.locator('#mat-form').getByRole('button', { name: 'Add' }).click()
  await page.locator('#mat-list', { hasText: 'Copper elbow' }).waitFor()
})

test('who helps with support does what support needs and nothing else', async () => {
  const become = (role: string) =>
    backend.sql(`update private.profiles set role = $2 where id = $1`, [idOf('admin'), role])
  await become('worker_admin')
  // Also runs when the test fails. The role lives in the shared backend, and the tests below open
  // pages as this admin again.
  onTestFinished(() => void become('admin'))
  const support = backend.client('admin')
  const locked = await support.from('profiles').update({ active: false }).eq('id', firm).select('id')
  expect(locked.error?.message).toMatch(/right to change/)
  // Rows that may not be read are left out without an error, so the result is an empty list. The
  // sums on the next line are refused outright, with the PostgreSQL code for insufficient
  // privilege.
  expect((await support.from('admin_audit').select('id')).data).toEqual([])
  expect((await support.rpc('platform_invoice_sums', { p_today: '2026-12-24' })).error?.code).toBe('42501')
  expect((await support.from('app_settings').update({ tagline: 'Ours' }).eq('id', 1).select('id')).data).toEqual([])
  const found = await support.rpc('search_platform', { p_text: 'Nora Finch', p_today: '2026-12-24' })
  // The first test finds this same person as an admin. To support, the search must not show them.
  expect(found.data.accounts).toEqual([])
  // Nor do they get there by acting for somebody who may.
  const boss = idOf('boss')
  // Puts an entry on the other person's own record, so that the empty list below comes from a
  // refusal and not from an empty log.
  await backend.client('boss').from('admin_audit').insert({ action: 'lock', target_type: 'client', owner: boss })
  const asBoss = backend.client('admin', { actFor: boss })
  expect((await asBoss.from('admin_audit').select('id')).data).toEqual([])
  expect((await asBoss.from('profiles').update({ business: 'Mine' }).eq('id', boss).select('id')).data).toEqual([])
  // Acting for somebody shows their name, but the email stays null.
  expect((await asBoss.from('profiles').select('full_name, email').eq('id', boss)).data).toEqual([
    { full_name: 'Nora Finch', email: null },
  ])
  // Asks for the audit log by its address, not by the menu. The list of clients waited for next is
  // where support ends up instead.
  const page = await openPage(backend, 'admin.html#view-audit', { as: 'admin' })
  const client = page.locator(`#clients-list [data-id="${firm}"]`)
  await client.getByText('Open & control →').waitFor()
  expect(await page.locator('.side-menu [data-view]:visible').allInnerTexts()).not.toContain('Audit log')
  await client.getByText('Actions').click()
  await page.locator('.sheet').getByText('Team & pay').waitFor()
  expect(await page.locator('.sheet').getByText('Lock').count()).toBe(0)
})

test('what businesses bill in different currencies is not added together', async () => {
  // Stays in place for the tests below. The two businesses now bill in different currencies.
  await backend.sql(`update client_settings set currency = 'EUR' where client_id = $1`, [otherFirm])
  // Drafts and what was voided or cancelled don't count as billed, so they are left out of the
  // expected sum as well.
  const [billed] = await backend.sql(
    `select sum(amount)::float from invoices where owner = $1 and status not in ('draft', 'void', 'cancelled')`,
    [otherFirm],
  )
  const page = await openPage(backend, 'admin.html', { as: 'admin' })
  await page.locator('#asearch-input').waitFor()
  await goTo(page, 'overview')
  // Written as the tile shows it: 1234.5 becomes €1,234.50.
  const euros = `€${billed!.sum.toLocaleString('en-CA', { minimumFractionDigits: 2 })}`
  await page
    .locator('.tile', { has: page.locator('#k-billed') })
    .getByText(`CAD + ${euros} EUR`)
    .waitFor()
  await goTo(page, 'invoices')
  await page.selectOption('#filter-client', otherFirm)
  // Polled, because the list may still show the rows from before the choice. The amounts have to
  // carry the currency of the business chosen.
  await expect.poll(() => page.locator('#recent-invoices [data-id] .num').first().innerText()).toMatch(/^€/)
})

test('the platform’s settings are saved whole, and not over what could not be read', async () => {
  const page = await openPage(backend, 'admin.html', { as: 'admin', expectedErrors: /Failed to load resource/ })
  await page.locator('#asearch-input').waitFor()
  // Makes reading the settings fail. The form must then be disabled, since saving it would put
  // blanks over what is stored.
  await page.route(/rest\/v1\/app_settings/, (route) => route.abort())
  await goTo(page, 'payments')
  await page.getByText("can't be changed now").waitFor()
  expect(await page.isDisabled('#pay-url')).toBe(true)
  await page.unroute(/rest\/v1\/app_settings/)
  await goTo(page, 'settings')
  await page.fill('#sys-radius', '-5')
  await page.locator('#sys-form .btn').click()
  await page.getByText('Enter 20 or more in place of -5.').waitFor()
  await page.fill('#sys-radius', '300')
  // Left empty on purpose: 80 is what has to be stored at the end, not 0 or null.
  await page.fill('#sys-threshold', '')
  await page.fill('#sys-banner', 'Back at noon')
  // Somebody else switches texting on meanwhile.
  await backend.sql('update app_settings set sms_enabled = true')
  await page.getByText('Enable system-wide announcement banner').click()
  await page.locator('#sys-form .btn').click()
  await page.locator('#global-system-banner', { hasText: 'Back at noon' }).waitFor()
  expect(
    await backend.sql(
      'select business_name, default_geofence_radius_meters::int as radius, budget_alert_threshold_percentage::int as threshold, sms_enabled from app_settings',
    ),
  ).toEqual([{ business_name: 'Wrenfold', radius: 300, threshold: 80, sms_enabled: true }])
  // Has the name and type of a picture but holds plain text, so only an attempt to show it can
  // tell. Nothing may be stored then, which the null below proves.
  const logo = { name: 'logo.png', mimeType: 'image/png', buffer: Buffer.from('no picture') }
  await page.setInputFiles('#set-logo', logo)
  await page.locator('#set-form .btn').click()
  await page.getByText("This file can't be shown as a picture.").waitFor()
  const kept = () => backend.sql('select logo_url from app_settings')
  expect(await kept()).toEqual([{ logo_url: null }])
  await page.setInputFiles('#set-logo', 'public/static/logo-192.png')
  await page.locator('#set-form .btn').click()
  // The server may get another address.
  await expect.poll(kept).toEqual([{ logo_url: expect.stringMatching(/^\/storage\/.+logo-192\.png$/) }])
})

test('a document that an admin files is opened by its business, and a link only when it leads onto the web', async () => {
  const page = await openPage(backend, 'admin.html#view-new-doc', { as: 'admin' })
  await page.selectOption('#rep-client', otherFirm)
  await page.fill('#rep-title', 'Year end')
  await page.fill('#rep-url', 'javascript:alert(1)')
  await page.getByText('Add document').click()
  await page.getByText('The link has to begin with https://.').waitFor()
  // The link is emptied because a file takes its place. The brackets and the space in the file's
  // name are there to be replaced when it is stored.
  await page.fill('#rep-url', '')
  const file = { name: 'year (end).pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.4') }
  await page.setInputFiles('#rep-file', file)
  await page.getByText('Add document').click()
  await page.locator('#doc-list tr', { hasText: 'Year end' }).waitFor()
  // Written straight to the table, past the form's check, as an entry might be that was stored in
  // another way. The list itself has to leave such a link out.
  await backend.sql(`insert into reports (owner, title, file_url) values ($1, 'Old link', 'javascript:alert(1)')`, [
    otherFirm,
  ])
  const owner = await openPage(backend, 'dashboard.html#view-documents', { as: 'other' })
  const row = (title: string) => owner.locator('#docs-body tr', { hasText: title })
  const address = await row('Year end').locator('a').getAttribute('href')
  // A folder named by an id, then digits and the cleaned name: in "year (end).pdf" the space and
  // both brackets each become an underscore, which gives year__end_.pdf.
  expect(decodeURIComponent(address!)).toMatch(/\/documents\/[-\da-f]{36}\/\d+_year__end_\.pdf/)
  // Fetched by the test and not by the page, so no login goes along; the address alone has to be
  // enough.
  expect(await (await fetch(address!)).text()).toBe('%PDF-1.4')
  expect(await row('Old link').locator('a').count()).toBe(0)
})

test('workers invited one after the other come to the same business', async () => {
  const page = await openPage(backend, 'admin.html#view-workers', { as: 'admin' })
  // Chosen once for both invitations. The form may empty the email after the first, but has to
  // keep the business.
  await page.selectOption('#aw-employer', otherFirm)
  for (const email of ['one@crew.test', 'two@crew.test']) {
    await page.fill('#aw-email', email)
    await page.getByRole('button', { name: 'Invite worker' }).click()
    // The message must name this very address, so the second round can't take the first one's
    // message for its own.
    await page.locator('#aw-msg', { hasText: email }).waitFor()
  }
  // With distinct, two invitations to the same business give one row; a second business or none
  // would add another.
  expect(await backend.sql(`select distinct employer from worker_invites where email like '%@crew.test'`)).toEqual([
    { employer: otherFirm },
  ])
  const withdraw = page.locator('#aw-list tr', { hasText: 'one@crew.test' }).getByRole('button', { name: 'Delete' })
  await withdraw.waitFor()
  // The button has to be in sight at the width of a phone as well as at a middling one, where a
  // table may be laid out differently.
  for (const width of [390, 800]) {
    await page.setViewportSize({ width, height: 800 })
    expect(await withdraw.isVisible(), `beside its state at ${width} pixels`).toBe(true)
  }
})

test('a message is offered only to those who have a place to read it', async () => {
  const page = await openPage(backend, 'admin.html#view-support', { as: 'admin' })
  const offered = page.locator('#msgc-client option')
  await page.locator('#msgc-client').waitFor()
  const texts = (await offered.allTextContents()).join()
  expect(texts).toContain('Bow & Elbow')
  // A mark like the one accountLabel in accounts.ts puts behind the name of whoever has another
  // role than client.
  expect(texts).not.toContain('(staff)')
  await page.selectOption('#msgc-client', firm)
  await page.fill('#msgc-subject', 'Your year end')
  await page.fill('#msgc-body', 'It is due.')
  await page.getByRole('button', { name: 'Send to client' }).click()
  await page.getByText('Message sent to client ✓').waitFor()
  // Read as the office user, although the message was sent to the id of the business: its people
  // see it, too.
  const read = await backend.client('office').from('messages').select('body').eq('subject', 'Your year end')
  expect(read.data).toEqual([{ body: 'It is due.' }])
  for (const who of ['owner', 'office'] as const) {
    const { data } = await backend
      .client(who)
      .from('notifications')
      .select('title, body, link')
      .eq('link', 'view-support')
    expect(data).toEqual([{ title: 'Message from Wrenfold', body: 'Your year end', link: 'view-support' }])
  }
  // Nobody has answered there yet, so the reply is for all of them.
  const office = backend.client('office')
  const { data: thread } = await office.from('messages').select('id').eq('subject', 'Your year end').single()
  const reply = { message_id: thread!.id, author_id: idOf('office'), body: 'It is done.' }
  expect((await office.from('message_replies').insert(reply)).error).toBeNull()
  // No admin has replied in this thread, so there is nobody in particular to tell, and both who
  // run the platform are told.
  for (const who of ['admin', 'boss'] as const) {
    const { data } = await backend.client(who).from('notifications').select('title, link').eq('body', 'Your year end')
    expect(data).toEqual([
      { title: 'Reply from Bow & Elbow Plumbing and Heating', link: '/app/admin.html#view-support' },
    ])
  }
  // However much it writes, that rings once, until somebody has answered.
  const rung = async () =>
    (await backend.client('admin').from('notifications').select('id').eq('body', 'Your year end')).data?.length
  // Adds a reply straight to the table. Its from_admin says which side is speaking, and
  // throwOnError keeps a refused one from passing for silence.
  const write = (who: 'admin' | 'office', from_admin: boolean) =>
    backend
      .client(who)
      .from('message_replies')
      .insert({ ...reply, author_id: idOf(who), from_admin })
      .throwOnError()
  // The reply sent above has rung already, so this one adds nothing and the count stays at 1.
  await write('office', false)
  expect(await rung()).toBe(1)
  await write('admin', true)
  await write('office', false)
  await write('office', false)
  // The admin's answer starts a new round: the next reply from the office rings, the one after it
  // does not, which makes 1 + 1 = 2.
  expect(await rung()).toBe(2)
})

test('a test text says whether it went out', async () => {
  let answer: [number, object] = [401, { code: 20003, message: 'Authenticate' }]
  const twilio = await outside(() => answer)
  // Gets the account and the sender's number but no token, so the first attempt has to fail before
  // Twilio is even connected.
  const backend = await backendForTest({
    TWILIO_URL: twilio.url,
    TWILIO_ACCOUNT_SID: 'AC1',
    TWILIO_FROM: '+16045550100',
  })
  const page = await openPage(backend, 'admin.html#view-settings', { as: 'boss' })
  const token = page.locator('[data-secret="TWILIO_AUTH_TOKEN"]')
  // Sends one test text and waits for the given result. As the message stays from one attempt to
  // the next, each call expects another text.
  const says = async (text: string) => {
    await page.getByText('Send test SMS').click()
    await page.fill('#dlg-number', '+16045551234')
    await page.click('.dlg-ok')
    await page.locator('#sms-test-msg', { hasText: text }).waitFor()
  }
  await says('Failed: Twilio isn’t connected')
  await token.getByText('Set', { exact: true }).click()
  await token.locator('input').fill('wrong')
  await token.getByText('Save').click()
  await token.getByText('Configured ✓').waitFor()
  // The reason and the code come from the service's own reply, so the admin can tell a wrong token
  // from a missing one.
  await says('Failed: Authenticate (Twilio code 20003)')
  answer = [201, { sid: 'SM1' }]
  await says('Sent ✓ (Twilio id SM1)')
})

test('only the people who run the platform get in', async () => {
  const page = await openPage(backend, 'admin.html', { as: 'owner' })
  await page.getByText('This area is for admins only.').waitFor()
  // At the width of a phone, whoever is turned away still needs a way to log out.
  await page.setViewportSize({ width: 390, height: 800 })
  await page.locator('#loading').getByText('Log out').click()
  await page.waitForURL('**/index.html')
  // Keeping the page closed is not enough: the search itself has to refuse a business owner who
  // calls it directly.
  const { error } = await backend.client('owner').rpc('search_platform', { p_text: 'bow', p_today: '2026-12-24' })
  expect(error?.message).toBe('This is for the people who run the platform.')
})

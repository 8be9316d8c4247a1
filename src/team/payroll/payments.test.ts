/*
 * Drives the payroll pages in a real browser against one backend that all the tests share. They
 * run in order and build on each other's rows: the setup leaves a single shift worth $160.00, and
 * several tests count on it. Some act on the page and look into the database, others change the
 * database behind an open page and wait for it to notice. Whatever a test changes beyond that has
 * to be put back, or a later one starts from other figures.
 */
import { readFile } from 'node:fs/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { crewWithoutLogin, firm, idOf } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { payAlways, startBackend, type TestBackend } from '../../../tests/backend'
import { loseAnswer, openPage, PHONE } from '../../../tests/browser'

let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend()
  // Hours and payments that are there from the start would add to the sums below.
  for (const table of ['time_entries', 'worker_payments']) await backend.sql(`delete from ${table}`)
  // Without overtime and lunch, eight hours at 20 come to a plain 160.
  await backend.sql(`update client_settings set ot_enabled = false, auto_lunch = false where client_id = $1`, [firm])
  await payAlways(backend, { pay_rate: 20 }, idOf('crew'))
  await backend.sql(
    `insert into time_entries (employer, worker, clock_in, clock_out) values ($1, $2, '2026-03-02T15:00Z', '2026-03-02T23:00Z')`,
    [firm, idOf('crew')],
  )
})
afterAll(() => backend.close())

test('a payment settles what is owed once, though its answer got lost, and counts until it is voided', async () => {
  const page = await openPage(backend, 'dashboard.html#view-team-payroll', {
    as: 'owner',
    expectedErrors: /Failed to load/,
    ...PHONE,
  })
  const sam = page.locator('#payroll-list tr', { hasText: 'Sam Okafor' })
  await expectAccessible(page, '#view-team-payroll')
  // Only calls about payments are met. The first save gets no proper answer, and the second one,
  // after `unroute`, does. The single row further down shows that both together recorded one
  // payment.
  await page.route('**/rest/v1/worker_payments*', loseAnswer)
  await sam.getByText('Actions').click()
  await page.locator('.sheet').getByText('Record payment').click()
  expect(await page.inputValue('#dlg-amount')).toBe('160.00')
  const save = page.getByRole('button', { name: 'Save payment' })
  await save.click()
  await page.getByText('it counts only once').waitFor()
  await page.unroute('**/rest/v1/worker_payments*')
  await save.click()
  // The last number cell of the row holds what is owed. `waitFor` is the check itself: it fails if
  // the amount doesn't turn up in time.
  const owed = (amount: string) => sam.locator('td.num', { hasText: amount }).last().waitFor()
  await owed('$0.00')
  const payments = () => backend.sql('select amount, voided, void_reason, recorded_by from worker_payments')
  // The database hands amounts over as text, hence '160' in quotes. The owner's own id is that of
  // the firm.
  expect(await payments()).toEqual([{ amount: '160', voided: false, void_reason: null, recorded_by: firm }])

  await page.getByRole('button', { name: 'Payment history' }).click()
  await page.locator('#payhist-list [data-do]').click()
  await page.locator('.sheet').getByText('Void payment').click()
  // Tried without a reason first: the dialog has to stay open and say so.
  await page.getByRole('button', { name: 'Void payment' }).click()
  await page.getByText('Reason is required.').waitFor()
  await page.fill('#dlg-reason', 'Paid in cash')
  await page.getByRole('button', { name: 'Void payment' }).click()
  // `exact` keeps longer texts that merely contain the word from matching.
  await page.locator('#payhist-list').getByText('voided', { exact: true }).waitFor()
  // Waiting begins before the click, as the download could otherwise start unheard.
  const exported = page.waitForEvent('download')
  await page.locator('#paycsv-btn').click()
  // `[\s\S]*` runs across line breaks, so the heading and the value may stand in different rows of
  // the file.
  expect(await readFile(await (await exported).path(), 'utf8')).toMatch(/"Status"[\s\S]*"voided"/)
  await page.getByRole('button', { name: 'Payroll', exact: true }).click()
  // Once voided, the payment no longer settles anything and the whole 160 is owed again.
  await sam.locator('td > .owed', { hasText: '$160.00' }).waitFor()
  expect(await payments()).toMatchObject([{ voided: true, void_reason: 'Paid in cash' }])
})

test('what is deducted is settled with the payment, in the office and on the phone, until it is voided', async () => {
  // The voided payment of the test before would turn up in the list of rows compared below.
  await backend.sql('delete from worker_payments')
  const lines = [{ label: 'Dues', kind: 'flat', sign: -1, value: 40 }]
  await backend.sql('update private.profiles set pay_adjustments = $2 where id = $1', [
    idOf('crew'),
    JSON.stringify(lines),
  ])
  const page = await openPage(backend, 'dashboard.html#view-team-payroll', { as: 'owner' })
  const sam = page.locator('#payroll-list tr', { hasText: 'Sam Okafor' })
  // Records one payment through the dialog and first compares what it proposes. Only the amount is
  // typed in, so the stored deduction shows that it follows the amount. Waiting until the field is
  // gone keeps the next payment from meeting the old dialog.
  const pay = async (proposed: string[], amount: string) => {
    await sam.getByText('Actions').click()
    await page.locator('.sheet').getByText('Record payment').click()
    expect([await page.inputValue('#dlg-amount'), await page.inputValue('#dlg-deducted')]).toEqual(proposed)
    await page.fill('#dlg-amount', amount)
    await page.getByRole('button', { name: 'Save payment' }).click()
    await page.locator('#dlg-amount').waitFor({ state: 'detached' })
  }
  // Of 160 earned, 40 is dues and 120 is paid out. Paying 90 takes three quarters of that, and so
  // 40 × 90 / 120 = 30 of the dues. This settles 120 and leaves 30 to pay and 10 to deduct.
  await pay(['120.00', '40.00'], '90')
  await pay(['30.00', '10.00'], '30')
  await sam.locator('td.num', { hasText: '$0.00' }).last().waitFor()
  await sam.getByText('Deducted $40.00').waitFor()
  // Sorted by amount, so that the order in which they were recorded doesn't matter.
  expect(await backend.sql('select amount, deducted from worker_payments order by amount')).toEqual([
    { amount: '30', deducted: '10' },
    { amount: '90', deducted: '30' },
  ])

  const phone = await openPage(backend, 'worker.html#view-pay', { as: 'crew', ...PHONE })
  const owed = (amount: string) =>
    phone.locator('#pay-summary .tile', { hasText: 'Still owed' }).getByText(amount).waitFor()
  await owed('$0.00')
  // Voided in the database, past the page, which is why the phone has to reload. The 120 paid and
  // the 40 deducted both come back, 160 in all.
  await backend.sql('update worker_payments set voided = true')
  await phone.reload()
  await owed('$160.00')
  // The tests that follow reckon without dues.
  await backend.sql('update private.profiles set pay_adjustments = null where id = $1', [idOf('crew')])
})

test('a payment begins with what is owed by then, and hears of what changes while it is being entered', async () => {
  await backend.sql('delete from worker_payments')
  // Doubles the one shift, so 320 is owed. The returned id is that of the copy, which is deleted
  // again below.
  const [again] = await backend.sql(
    'insert into time_entries (employer, worker, clock_in, clock_out) select employer, worker, clock_in, clock_out from time_entries returning id',
  )
  const page = await openPage(backend, 'dashboard.html#view-team-payroll', { as: 'owner' })
  const sam = page.locator('#payroll-list tr', { hasText: 'Sam Okafor' })
  await sam.locator('td > .owed', { hasText: '$320.00' }).waitFor()
  // A colleague deletes the shift that stands there twice, and then pays.
  await backend.sql('delete from time_entries where id = $1', [again!.id])
  await sam.getByText('Actions').click()
  await page.locator('.sheet').getByText('Record payment').click()
  // The list was read when 320 was owed, so 160 here shows that the dialog asks for the figures
  // again when it opens.
  expect(await page.inputValue('#dlg-amount')).toBe('160.00')
  // Arrives while the dialog is open with 160 in it. Saving must be refused, as only 160 − 100 =
  // 60 is owed by now.
  await backend.sql('insert into worker_payments (employer, worker, amount) values ($1, $2, 100)', [firm, idOf('crew')])
  await page.getByRole('button', { name: 'Save payment' }).click()
  await page.getByText('they are owed $60.00 now').waitFor()
  // The second change under the same open dialog: the amount owed is settled by now, but the dues
  // would alter what is paid out.
  const dues = JSON.stringify([{ label: 'Dues', kind: 'flat', sign: -1, value: 40 }])
  await backend.sql('update private.profiles set pay_adjustments = $2 where id = $1', [idOf('crew'), dues])
  await page.getByRole('button', { name: 'Save payment' }).click()
  await page.getByText('Their pay adjustments have changed meanwhile').waitFor()
  // Taken back before the dialog closes, so that neither the 60 below nor the later tests are
  // reckoned with dues.
  await backend.sql('update private.profiles set pay_adjustments = null where id = $1', [idOf('crew')])
  await page.getByRole('button', { name: 'Cancel' }).click()
  await sam.locator('td > .owed', { hasText: '$60.00' }).waitFor()
  // The colleague's payment is the only one, so neither of the refused saves wrote anything.
  expect(await backend.sql('select amount from worker_payments')).toHaveLength(1)
})

test('who may not run payroll only looks at payments', async () => {
  await backend.sql(`insert into worker_payments (employer, worker, amount) values ($1, $2, 5)`, [
    firm,
    crewWithoutLogin.lena.id,
  ])
  const page = await openPage(backend, 'dashboard.html#view-team-payroll', { as: 'owner' })
  await page.getByRole('button', { name: 'Payment history' }).click()
  const actions = page.locator('#payhist-list tr', { hasText: 'Lena Fuchs' }).getByText('Actions')
  await actions.waitFor()
  // The right is taken away after the page has loaded, so the sheet has to ask for it at the
  // moment it opens.
  await page.evaluate(() => void (window.__canApprovePayroll = false))
  await actions.click()
  await page.locator('.sheet').waitFor()
  // Compares the complete list in its order, so an entry for voiding or for requesting money back
  // would fail the test.
  expect(await page.locator('.sheet button').allTextContents()).toEqual([
    'Close',
    '🧾 View pay stub',
    '🖨️ Print / Save PDF',
    '📧 Email pay stub',
    '🕓 Activity',
  ])
})

// Covers three cases: Sam signs in himself, Lena has no login, and Marc's record is kept by the
// office but carries the address of a login. The request is offered for the first and the last.
test('only whoever signs in is asked for money back, as nobody else can say that it came', async () => {
  await backend.sql('delete from worker_payments')
  const { lena, marc } = crewWithoutLogin
  // What the office kept of Marc belongs to a login by now.
  await backend.sql(`update private.profiles set email = 'Crew@demo.test' where id = $1`, [marc.id])
  // `unnest` makes a row of each id, which gives everybody one payment of 5.
  await backend.sql('insert into worker_payments (employer, worker, amount) select $1, unnest($2::uuid[]), 5', [
    firm,
    [idOf('crew'), lena.id, marc.id],
  ])
  const page = await openPage(backend, 'dashboard.html#view-team-payroll', { as: 'owner' })
  await page.getByRole('button', { name: 'Payment history' }).click()
  const offers = async (name: string) => {
    await page.locator('#payhist-list tr', { hasText: name }).getByText('Actions').click()
    // `count` doesn't wait, so a 0 could also mean that the sheet isn't there yet. The entry for
    // voiding shows that it is.
    await page.locator('.sheet').getByText('Void payment').waitFor()
    const count = await page.locator('.sheet').getByText('Request money back').count()
    // Closes the sheet, so that the next person's is the only one open.
    await page.keyboard.press('Escape')
    return count
  }
  expect([await offers('Sam Okafor'), await offers(lena.full_name), await offers(marc.full_name)]).toEqual([1, 0, 1])
  // Leaves no payments behind, as the last test expects the full 160 to be owed or earned again.
  await backend.sql('delete from worker_payments')
  await backend.sql('update private.profiles set email = null where id = $1', [marc.id])
})

test('overtime and lunch decide what is earned from their day on', async () => {
  // The rules hold by the day, so the time zone is fixed to keep the shift on March 2 wherever the
  // test runs.
  const page = await openPage(backend, 'dashboard.html#view-team-payroll', { as: 'owner', timezoneId: 'UTC' })
  const sam = page.locator('#payroll-list tr', { hasText: 'Sam Okafor' })
  await sam.getByText('$160.00').first().waitFor()
  await page.getByRole('button', { name: 'Settings' }).click()
  await page.fill('#ot-reg', '6')
  await page.check('#ot-enabled')
  // Moves the start of the rule last saved back to the day of the shift, and waits until the page
  // confirms it.
  const since = async (line: string) => {
    await page.locator(line).getByText('From another day…').click()
    await page.fill('#dlg-day', '2026-03-02')
    await page.getByRole('button', { name: 'Save', exact: true }).click()
    await page.locator(line, { hasText: 'It holds from Mar 2, 2026 on.' }).waitFor()
  }
  await page.locator('#ot-msg', { hasText: 'It holds from today on.' }).waitFor()
  await page.getByRole('button', { name: 'Payroll', exact: true }).click()
  // A rule that holds from today leaves the earlier shift alone, so it still earns 160.
  await sam.getByText('$160.00').first().waitFor()
  await page.getByRole('button', { name: 'Settings' }).click()
  await since('#ot-msg')
  await page.getByRole('button', { name: 'Payroll', exact: true }).click()
  // Six regular hours make 120, and two at one and a half times the rate make 60.
  await sam.getByText('$180.00').first().waitFor()
  await page.evaluate(() => window.__showView?.('view-team-time'))
  await page.check('#auto-lunch')
  await page.locator('#auto-lunch-msg', { hasText: 'Saved ✓' }).waitFor()
  // The lunch holds from today at first, so the shift keeps its eight hours until `since` moves
  // the rule back.
  expect(await page.innerText('#team-hours')).toBe('8.00')
  await since('#auto-lunch-msg')
  expect(await page.innerText('#team-hours')).toBe('7.50')
  await page.evaluate(() => window.__showView?.('view-team-payroll'))
  // Half an hour of lunch comes off the overtime: 6 × 20 + 1.5 × 30 = 165.
  await sam.getByText('$165.00').first().waitFor()
  expect(
    await backend.sql('select ot_enabled, ot_daily_reg, auto_lunch from client_settings where client_id = $1', [firm]),
  ).toEqual([{ ot_enabled: true, ot_daily_reg: '6', auto_lunch: true }])
  await page.getByRole('button', { name: 'Settings' }).click()
  await page.uncheck('#ot-enabled')
  await page.locator('#ot-msg', { hasText: 'It holds from today on.' }).waitFor()
  await page.getByRole('button', { name: 'Payroll', exact: true }).click()
  // Overtime is switched off from today only, so the shift of March 2 is still split by the rule
  // of its own day.
  await sam.getByText('6.00 reg · 1.50 OT').waitFor()
  // Somebody else in the office takes it back.
  await backend.sql(
    'update client_settings set ot_enabled = false, auto_lunch = false, earlier_rules = null where client_id = $1',
    [firm],
  )
  // The page doesn't learn of the change in the database by itself here, so it is told to read the
  // team again.
  await page.evaluate(() => window.__reloadTeam?.())
  await sam.getByText('$160.00').first().waitFor()
})

test('rules of pay that could not be read can’t be changed until they are', async () => {
  await backend.sql('update client_settings set ot_enabled = true, ot_daily_reg = 7.5 where client_id = $1', [firm])
  const page = await openPage(backend, 'dashboard.html', { as: 'owner', expectedErrors: /Failed to load/ })
  // The page has to be up before the settings are cut off, since only the reading for payroll is
  // meant to fail.
  await page.waitForFunction(() => window.__showView)
  await page.route('**/rest/v1/client_settings*', (route) => route.abort())
  await page.evaluate(() => window.__showView!('view-team-payroll'))
  await page.getByRole('button', { name: 'Settings', exact: true }).click()
  await page.getByText('could not be loaded.', { exact: false }).first().waitFor()
  const controls = page.locator('#ot-panel, #labor-panel').locator('input, select')
  // `:disabled` also matches a control that is disabled through its fieldset, which its own
  // `disabled` property wouldn't tell.
  expect(await controls.evaluateAll((all) => all.filter((control) => !control.matches(':disabled')).length)).toBe(0)
  await page.unrouteAll()
  await page.locator('#view-team-payroll [data-read-again]').click()
  await page.locator('#ot-enabled:enabled:checked').waitFor()
  // A colleague changes another rule meanwhile.
  await backend.sql('update client_settings set ot_daily_reg = 7 where client_id = $1', [firm])
  // The page read 7.5 and the database holds 7 by now. Saving the switch must not write the old
  // hours back, and the field has to show the colleague's 7 afterwards.
  await page.uncheck('#ot-enabled')
  await page.locator('#ot-msg', { hasText: 'Saved ✓' }).waitFor()
  expect(await page.inputValue('#ot-reg')).toBe('7')
  expect(
    await backend.sql('select ot_enabled, ot_daily_reg from client_settings where client_id = $1', [firm]),
  ).toEqual([{ ot_enabled: false, ot_daily_reg: '7' }])
  // Removes what the changes left of earlier rules, so that the next test reckons by the present
  // ones alone.
  await backend.sql('update client_settings set earlier_rules = null where client_id = $1', [firm])
})

test('who comes back to payroll after a while sees what was worked meanwhile', async () => {
  const page = await openPage(backend, 'dashboard.html#view-team-payroll', { as: 'owner' })
  const sam = page.locator('#payroll-list tr', { hasText: 'Sam Okafor' })
  await sam.getByText('$160.00').first().waitFor()
  // One more hour at 20, which makes 180 of the 160 that the page shows.
  await backend.sql(
    `insert into time_entries (employer, worker, clock_in, clock_out) values ($1, $2, '2026-03-03T15:00Z', '2026-03-03T16:00Z')`,
    [firm, idOf('crew')],
  )
  // Puts the clock six minutes ahead and tells the page that its visibility changed, as if
  // somebody came back to it. The old `now` is taken out first, because the new one would
  // otherwise call itself without end.
  await page.evaluate(() => {
    const { now } = Date
    Date.now = () => now() + 6 * 60_000
    document.dispatchEvent(new Event('visibilitychange'))
  })
  await sam.getByText('$180.00').first().waitFor()
})

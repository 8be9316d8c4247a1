/*
 * Drives the worker's timesheet in a phone-sized browser against a started backend, from the
 * figures of a period through disputing, signing and exporting to what shows without a connection.
 * One backend serves all tests, and rows written by one are still there for the next, so a test
 * that needs exact sums first deletes the shifts of its worker. Shifts are placed in last month
 * relative to the current date, which keeps that period complete whenever the tests run. Zones are
 * set to UTC on both sides so that days and clock times agree.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm, idOf, known } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { payAlways, startBackend, type TestBackend } from '../../../tests/backend'
import { openPage, PHONE } from '../../../tests/browser'

let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend()
  // The seeded shifts have to go, as the tests below count shifts and hours exactly.
  await backend.sql('delete from time_entries where worker = $1', [idOf('crew')])
  await payAlways(backend, { pay_cadence: 'monthly', pay_rate: 20 }, idOf('crew'))
  await backend.sql('update private.jobs set lead_worker = null where lead_worker = $1', [idOf('crew')])
  // These limits decide the split expected below: up to 8 hours a day are regular, from 8 to 12
  // overtime, and beyond 12 double. Without the automatic lunch no time is deducted from the long
  // shifts.
  await backend.sql(
    `update client_settings set ot_enabled = true, ot_daily_reg = 8, ot_daily_double = 12, auto_lunch = false, time_zone = 'UTC' where client_id = $1`,
    [firm],
  )
})
// The backend is undefined when its start failed, and then there is nothing to close.
afterAll(() => backend?.close())

/** Forty days of work in the last two months are more than the phone keeps. */
const LAST_MONTH = `date_trunc('month', now()) - interval '1 month'`

/**
 * The options come last, so a test can replace the user or any other default, as the one for the
 * crew lead does.
 */
async function openTimesheet(options: Parameters<typeof openPage>[2] = {}): Promise<Page> {
  return openPage(backend, 'worker.html#view-timesheet', { as: 'crew', ...PHONE, timezoneId: 'UTC', ...options })
}
const tile = (page: Page, name: string) =>
  page.locator('#mt-totals .tile', { hasText: name }).locator('b').textContent()

test('a period adds up from all its shifts, is disputed, completed, signed and exported', async () => {
  // Twenty days with two shifts of half an hour make 40 shifts and 20 hours, one hour a day and
  // thus all regular.
  await backend.sql(
    `insert into time_entries (employer, worker, job_id, clock_in, clock_out)
     select $1, $2, $3, start, start + interval '30 minutes'
     from generate_series(1, 20) day, generate_series(8, 9) hour,
       lateral (select ${LAST_MONTH} + make_interval(days => day, hours => hour) as start) s`,
    [firm, idOf('crew'), known.project.id],
  )
  // One shift of 13 hours on the 23rd, a day without others, splits into 8 regular, 4 overtime and
  // 1 double.
  await backend.sql(
    `insert into time_entries (employer, worker, clock_in, clock_out) select $1, $2, start, start + interval '13 hours'
     from (select ${LAST_MONTH} + interval '22 days 6 hours' as start) s`,
    [firm, idOf('crew')],
  )
  const page = await openTimesheet()
  await page.locator('#mt-period').selectOption('last')
  // The 40 short shifts and the long one. Waiting for the button also makes sure that the chosen
  // period is drawn before the tiles are read.
  await page.getByRole('button', { name: 'Sign & attest 41 shifts' }).waitFor()
  // 20 + 13 hours are 33, of which 28 are regular. At a rate of 20 that is 28 × 20 + 4 × 30 + 1 ×
  // 40 = 720.
  expect(await Promise.all(['Period hours', 'Reg', 'Est. gross', 'Shifts'].map((name) => tile(page, name)))).toEqual([
    '33.00',
    '28.00 / 4.00 / 1.00',
    '$720.00',
    '41',
  ])
  const hours = page.locator('#mt-totals .tile b').first()
  const size = await hours.evaluate((figure) => Number.parseFloat(getComputedStyle(figure).fontSize))
  // The figures share a row with the long text of the split, which must not shrink them below 16
  // pixels.
  expect(size, 'beside the longer text of their kinds').toBeGreaterThanOrEqual(16)
  await expectAccessible(page)

  await page.getByRole('button', { name: 'fix' }).first().click()
  const dispute = page.getByRole('dialog', { name: 'Request a correction' })
  // Sent empty at first: the dialog has to ask for a note and stay open, so that the same one can
  // be filled in afterwards.
  await dispute.getByRole('button', { name: 'Send to office' }).click()
  await dispute.getByText("Describe what's wrong.").waitFor()
  await dispute.getByRole('textbox').fill('I left at noon')
  await expectAccessible(page, '#mt-corr-modal')
  await dispute.getByRole('button', { name: 'Send to office' }).click()
  await page.getByText('fix requested').waitFor()

  await page.getByRole('button', { name: 'Add a missed shift' }).click()
  const missed = page.getByRole('dialog', { name: 'Add a missed shift' })
  // The 25th of last month, later than the other shifts, which puts the added one at the top of
  // the list and of the export.
  const [{ day }] = (await backend.sql(
    `select to_char(${LAST_MONTH} + interval '24 days', 'YYYY-MM-DD') as day`,
  )) as any
  await missed.getByLabel('Date').fill(day)
  await missed.getByLabel('Start').fill('07:00')
  await missed.getByLabel('Finish').fill('09:15')
  // From 07:00 to 09:15 are two hours and a quarter.
  await missed.getByText('≈ 2.25 h').waitFor()
  await missed.getByLabel("Why wasn't it clocked?").fill('Phone died')
  await missed.getByRole('button', { name: 'Send to office' }).click()
  await page.locator('#mt-totals .tile b', { hasText: '42' }).waitFor()
  // The count of shifts has gone to 42, but the 2.25 hours are left out of the sum. The disputed
  // shift does stay in it.
  expect(await tile(page, 'Period hours'), 'nothing counts before it is approved').toBe('33.00')
  await page.getByText('It counts toward your pay once the office approves it.').waitFor()

  // Of the 42 shifts the disputed and the added one are flagged and can't be signed, which leaves
  // 40.
  await page.getByRole('button', { name: 'Sign & attest 40 shifts' }).click()
  await page.getByLabel('Your full name').fill('Sam Okafor')
  await page.getByRole('button', { name: 'Sign & attest', exact: true }).click()
  await page.getByText("You've attested this period (40 shifts).").waitFor()
  await page.getByText('2 flagged shifts are excluded').waitFor()

  // Listening starts together with the click; begun afterwards, it could miss the download.
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('button', { name: 'Export period' }).click(),
  ])
  const lines = (await readFile(await download.path(), 'utf8')).split('\n')
  // One head line and 42 shifts, with no empty line at the end.
  expect(lines).toHaveLength(43)
  // The first shift below the head is the newest, the one added by hand, hence flagged and without
  // GPS.
  expect(lines[1]).toMatch(/^"[^"]+","7:00 a\.m\.","9:15 a\.m\.","2\.25","","","flagged","no GPS"$/)
})

test('without the backend the timesheet says what it doesn’t know', async () => {
  const page = await openTimesheet({ expectedErrors: /Failed to load resource/ })
  // A first load with the connection intact lets the phone keep the shifts that the next step
  // falls back on.
  await page.locator('#timesheet tr').first().waitFor()
  // Only data requests are cut off; the page and its scripts still load.
  await page.route('**/rest/v1/**', (route) => route.abort())
  await page.reload()
  await page.getByText('you see what this phone remembers').waitFor()
  // With the kept copies gone as well, neither backend nor phone can supply hours. Other entries
  // in the storage stay.
  await page.evaluate(() => {
    for (const key of Object.keys(localStorage)) if (key.startsWith('zb_cache_')) localStorage.removeItem(key)
  })
  await page.reload()
  await page.getByText('Your shifts could not be loaded').waitFor()
  // A dash, not 0.00: unknown hours must not look like a period without work.
  expect([await tile(page, 'Period hours'), await page.locator('#week-hours').textContent()]).toEqual(['—', '—'])
  await page.unroute('**/rest/v1/**')
  // The button has to recover by itself, without another reload of the page.
  await page.getByRole('button', { name: 'Try again' }).click()
  await page.getByText('Your shifts could not be loaded').waitFor({ state: 'detached' })
  expect(await tile(page, 'Period hours')).not.toBe('—')
})

test('a crew lead corrects the own shift until it is approved', async () => {
  await backend.sql(`delete from time_entries where worker = $1`, [idOf('lead')])
  // A closed shift that ended just now, so it lies in the current period, which is shown without
  // choosing another.
  await backend.sql(
    `insert into time_entries (employer, worker, clock_in, clock_out) values ($1, $2, now() - interval '3 minutes', now())`,
    [firm, idOf('lead')],
  )
  const page = await openTimesheet({ as: 'lead' })
  await page.locator('#timesheet').getByRole('button', { name: 'Edit' }).click()
  const dialog = page.getByRole('dialog', { name: 'Edit time card' })
  await dialog.getByLabel('Cost code').fill('Travel')
  await dialog.getByLabel('Reason for this change').fill('Parts run')
  await dialog.getByRole('button', { name: 'Save changes' }).click()
  // The reason typed above comes back in the note beneath the shift, and so proves that the change
  // was stored and read again.
  await page.getByText(/Office adjusted .*Parts run/).waitFor()
  expect(await page.locator('#timesheet').textContent()).toContain('Travel')
  // Approval is written straight to the database, in place of an office that would do it.
  await backend.sql('update time_entries set approved = true where worker = $1', [idOf('lead')])
  await page.reload()
  await page.locator('#timesheet').getByText('approved').waitFor()
  expect(await page.locator('#timesheet').getByRole('button', { name: 'Edit' }).count(), 'it would be refused').toBe(0)
})

test('hours in the warehouse count with the others of their day, as in the office', async () => {
  // The 42 shifts of the first test would otherwise add to the sums of this period.
  await backend.sql('delete from time_entries where worker = $1', [idOf('crew')])
  await backend.sql(`update client_settings set payroll_warehouse_from = '2026-01-01' where client_id = $1`, [firm])
  // Three hours in the warehouse from 07:00 on the 10th of last month; the next insert puts seven
  // hours from 11:00 on the same day.
  await backend.sql(
    `insert into warehouse_shifts (employer, staff_id, person_id, clock_in, clock_out)
     select $1, id, user_id, start, start + interval '3 hours'
     from warehouse_staff, (select ${LAST_MONTH} + interval '9 days 7 hours' as start) s where user_id = $2`,
    [firm, idOf('crew')],
  )
  await backend.sql(
    `insert into time_entries (employer, worker, clock_in, clock_out, attested_at) select $1, $2, start, start + interval '7 hours', now()
     from (select ${LAST_MONTH} + interval '9 days 11 hours' as start) s`,
    [firm, idOf('crew')],
  )
  const page = await openTimesheet({ expectedErrors: /ERR_INTERNET_DISCONNECTED/ })
  await page.locator('#mt-period').selectOption('last')
  await page.locator('#timesheet tr', { hasText: 'Warehouse' }).getByText('3.00').waitFor()
  // Neither shift passes 8 hours alone, but the day has 10: 8 regular and 2 overtime, so 8 × 20 +
  // 2 × 30 = 220. Counted apart they would give 200.
  expect(await Promise.all(['Period hours', 'Reg', 'Est. gross'].map((name) => tile(page, name)))).toEqual([
    '10.00',
    '8.00 / 2.00 / 0.00',
    '$220.00',
  ])
  // It names the employer without signal, too.
  await page.context().setOffline(true)
  // The popup is awaited from before the click, since it may open at once.
  const [record] = await Promise.all([
    page.waitForEvent('popup'),
    page.getByRole('button', { name: 'Pay stub' }).click(),
  ])
  await record.getByText('Pay stub & work record — Bow & Elbow Plumbing and Heating').waitFor()
  await record.locator('tr', { hasText: 'Estimated gross' }).getByText('$220.00').waitFor()
  await record.getByText('I affirm the hours below are accurate').waitFor()
})

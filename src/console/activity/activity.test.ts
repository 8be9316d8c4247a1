/*
 * Checks the activity history from its wording helpers up to the dialog in a browser. The first
 * tests call the functions of `entry` directly; the last one fills the audit table, opens the
 * history through its button, and then makes the same reading fail.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { workbench } from '../../../tests/workbench'
import type {} from '.'
import { actionLabel, actionTone, detailText, readTrigger } from './entry'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

// Tones go by fragments, not whole words: "unvoid" contains "void" and is `bad`, "mark_unpaid"
// contains "paid" and is `ok`. "constructor" is a property that plain objects inherit, so it shows
// that a label isn't taken from there.
test.each([
  ['unvoid', 'Un-voided payment', 'bad'],
  ['mark_unpaid', 'Marked unpaid', 'ok'],
  ['send_invoice', 'Emailed invoice', 'info'],
  ['moved_to_shelf', 'Moved To Shelf', ''],
  ['constructor', 'Constructor', ''],
  [null, 'Action', ''],
])('the action %s', (action, label, tone) => {
  expect([actionLabel(action), actionTone(action)]).toEqual([label, tone])
})

test('named values of a detail are told one by one, and a label keeps its colons', () => {
  expect(detailText({ amount: 120, paid_on: '2026-03-05', note: null })).toBe('amount 120, paid on 2026-03-05')
  expect(readTrigger('invoice:7:Invoice: INV:7')).toEqual(['invoice', '7', 'Invoice: INV:7'])
  expect(readTrigger('invoice')).toEqual(['invoice', '', ''])
})

test('a record tells who did what, the latest first', async () => {
  // One more row than the 200 that are shown, each a minute older than the last: "visit 1" is the
  // newest of them, "visit 201" the oldest.
  await backend.sql(
    `insert into admin_audit (owner, module, target_id, action, detail, actor_name, actor_role, created_at)
     select $1, 'job', 'r1', 'viewed', to_jsonb('visit ' || n), null, null, now() - n * interval '1 minute' from generate_series(1, 201) n`,
    [firm],
  )
  const page = await workbench(backend, { as: 'owner', expectedErrors: /status of 500/ })
  await page.evaluate(async () => {
    await load('/src/business/index.ts')
    await load('/src/shell/app-shell.ts')
    await load('/src/console/activity/index.ts')
    // The markup in the detail must come out as plain text, and the quotes and the colon in the
    // button's label must survive both the attribute and `readTrigger`.
    await window.WF.logAudit('job', 'paid', 'r1', null, '<b>cash</b>')
    document.body.innerHTML += String(window.WF.activityBtn!('job', 'r1', 'Job "A": roof'))
  })
  const dialog = page.getByRole('dialog', { name: 'Activity history' })
  await page.getByRole('button', { name: 'Activity' }).click()
  const entries = dialog.getByRole('listitem')
  await entries.first().waitFor()
  expect(await dialog.getByText('who did what').innerText()).toBe('Job "A": roof · job — who did what, and when.')
  expect(await entries.count()).toBe(200)
  // The payment was logged just now, so it stands before "visit 1", whose missing actor shows as a
  // dash.
  expect(await entries.first().innerText()).toMatch(/^Recorded payment — <b>cash<\/b>\s+Maren Holt Owner/)
  expect(await entries.nth(1).innerText()).toMatch(/^Viewed — visit 1\s+—\s/)
  await expectAccessible(page)
  await page.keyboard.press('Escape')
  await dialog.waitFor({ state: 'detached' })

  // The history is read again at each opening, so failing the request from here on is enough to
  // reach the error text.
  await page.route('**/admin_audit*', (route) => route.fulfill({ status: 500, json: { message: 'down' } }))
  await page.getByRole('button', { name: 'Activity' }).click()
  await dialog.getByText('The history could not be loaded.').waitFor()
})

/*
 * Drives the office pages and the crew's phone page in a browser against one test backend, and
 * reads the tables with SQL to see what was really stored. The first test follows a repeating task
 * through completion offline, review and reopening; the second a customer's request through
 * dispatch to an apprentice; the third a request whose worker is no longer active. The tests share
 * the backend and the same crew account, so the later two first empty the task table, and each
 * sets the profile flags it depends on.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { day, firm, idOf, known } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { choose, loseAnswer, loseNextAnswer, openPage, PHONE } from '../../../tests/browser'

let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend()
  await backend.sql('delete from worker_tasks')
  // Whether the crew member is an apprentice decides how work ends: here it goes straight to
  // review, while the second test sets the flag and gets a sign-off instead.
  await backend.sql('update private.profiles set is_apprentice = false where id = $1', [idOf('crew')])
})
// When the backend failed to start there is nothing to close, and the optional call keeps that
// first error from being joined by another.
afterAll(() => backend?.close())

/**
 * One tiny picture serves twice: as the file uploaded from the phone, and as a data URL for the
 * photo a customer reported.
 */
const PICTURE = {
  name: 'valve.gif',
  mimeType: 'image/gif',
  buffer: Buffer.from('R0lGODlhAQABAAAAACwAAAAAAQABAAA=', 'base64'),
}

/**
 * The options come last in the spread, so a test can override the phone's defaults.
 */
const phoneOf = (options = {}): Promise<Page> =>
  openPage(backend, 'worker.html#view-tasks', { as: 'crew', ...PHONE, ...options })

test('a task goes from the office to a phone and back, and the next of a repeating one comes once', async () => {
  // The offline spell and the lost answers below make requests fail on purpose, so both pages are
  // opened with this pattern.
  const expectedErrors = /Failed to load resource|ERR_/
  const office = await openPage(backend, 'dashboard.html#view-team-tasks', { as: 'office', expectedErrors })
  await office.getByText('No tasks yet. Assign one above.').waitFor()
  await office.locator('#wt-worker').selectOption(idOf('crew'))
  await office.locator('#wt-task').fill('Change the filters')
  // The days of the whole chain follow from this one: a weekly task due on day -2 is next due on
  // -2 + 7 = 5, and after that on 5 + 7 = 12.
  await office.locator('#wt-due').fill(day(-2))
  await office.getByRole('button', { name: 'Assign', exact: true }).click()
  const given = office.locator('#wt-list tr', { hasText: 'Change the filters' })
  await given.getByText('to do').waitFor()
  const bell = 'select link from notifications where recipient = $1 and body = $2'
  expect(await backend.sql(bell, [idOf('crew'), 'Change the filters'])).toEqual([{ link: 'view-tasks' }])
  await expectAccessible(office, '#view-team-tasks')
  await choose(given, 'Edit')
  await office.locator('#dlg-priority').selectOption('high')
  await office.locator('.dlg-ok').click()
  await given.getByText('High').waitFor()
  // Crew leads say which tasks repeat.
  await backend.sql(
    `update worker_tasks set recurrence_rule = 'weekly', steps = '[{"t": "Shut the valve", "d": false}]'`,
  )

  const phone = await phoneOf({ expectedErrors })
  await phone.getByText('1 task overdue — clear these first').waitFor()
  await phone.getByRole('button', { name: 'Complete Change the filters' }).click()
  await phone.getByLabel('Shut the valve').check()
  await phone.setInputFiles('#wtc-after', PICTURE)
  await phone.getByRole('button', { name: 'Use this photo' }).click()
  await phone.locator('#wtc-notes').fill('All four')
  const complete = phone.locator('#wtc-complete')
  // The first click comes before the code box is ticked and has to be refused with a message; the
  // form stays open with its photo and notes.
  await complete.click()
  await phone.getByText("Tick 'completed up to code' to finish.").waitFor()
  await phone.getByLabel('Work completed up to code standards').check()
  // From here the phone has no connection. Completing must still close the dialog and show the
  // task as done, marked as waiting, until the connection returns and the row turns to awaiting
  // review.
  await phone.context().setOffline(true)
  await complete.click()
  await phone.getByText('Saved on this phone').waitFor()
  await phone.locator('#wtc-modal').waitFor({ state: 'hidden' })
  const done = phone.locator('#tasks-list li.done', { hasText: 'Change the filters' })
  await done.getByText('Saved — will sync').waitFor()
  await phone.context().setOffline(false)
  await done.getByText('awaiting review').waitFor()

  // Saved again, it makes no second successor.
  await phone.getByRole('button', { name: 'Open Change the filters' }).click()
  // The stored photo has to be back in the preview before the second save, which is therefore made
  // on a fully loaded form.
  await expect.poll(() => phone.locator('#wtc-aprev').getAttribute('src')).toMatch(/^data:image/)
  await complete.click()
  await phone.getByText('Changes saved ✓').waitFor()
  const stored = await backend.sql(
    `select status, due_date::text, recurrence_rule, steps, completion_notes, photo_after is not null as photo from worker_tasks order by created_at`,
  )
  // The rule has moved from the finished task to its successor, so saving the finished one again
  // finds nothing to repeat. The successor starts with its step unticked and without notes or
  // photo.
  expect(stored).toEqual([
    {
      status: 'done',
      due_date: day(-2),
      recurrence_rule: null,
      steps: [{ t: 'Shut the valve', d: true }],
      completion_notes: 'All four',
      photo: true,
    },
    {
      status: 'open',
      due_date: day(5),
      recurrence_rule: 'weekly',
      steps: [{ t: 'Shut the valve', d: false }],
      completion_notes: null,
      photo: false,
    },
  ])

  await office.reload()
  await office.locator('#wt-list').getByRole('button', { name: 'Review' }).click()
  await office.getByText('What the worker did').waitFor()
  await office.getByRole('button', { name: 'Mark reviewed' }).click()
  await office.locator('#wt-list').getByText('Reviewed by Priya Nair').waitFor()
  await office.locator('#wt-list').getByRole('button', { name: 'Review' }).click()
  // The first attempt to reopen ends in a dropped connection. The same steps are then repeated in
  // the dialog, and have to go through and close it.
  await loseNextAnswer(office, /worker_tasks/)
  const reopen = async () => {
    await office.getByRole('button', { name: 'Reopen task' }).click()
    await office.getByRole('button', { name: 'Continue' }).click()
  }
  await reopen()
  await office.getByText('the connection dropped').waitFor()
  await reopen()
  await office.locator('dialog[open]').waitFor({ state: 'detached' })
  // Two are to do now: the reopened task and its successor.
  await expect.poll(() => office.locator('#wt-list').getByText('to do').count()).toBe(2)
  // No row may keep a done_at, so the empty result shows that reopening cleared it.
  expect(await backend.sql(`select reviewed_at, photo_after from worker_tasks where done_at is not null`)).toEqual([])

  // What the office ends goes on, too, though the answer gets lost.
  await office.route('**/rest/v1/worker_tasks*', (route) =>
    route.request().method() === 'PATCH' ? loseAnswer(route) : route.fallback(),
  )
  // Ending the weekly task, due on day 5, adds a third row. Only one open row carries the rule
  // afterwards, due on day 12, so the lost answer led to no double.
  await office.locator('#wt-list tr').first().getByRole('button', { name: 'Done' }).click()
  await expect.poll(() => office.locator('#wt-list tr').count()).toBe(3)
  expect(await backend.sql(`select due_date::text, status from worker_tasks where recurrence_rule = 'weekly'`)).toEqual(
    [{ due_date: day(12), status: 'open' }],
  )
  // A review is of what was done until then.
  await backend.sql(`update worker_tasks set reviewed_at = now() where status = 'done'`)
  await choose(office.locator('#wt-list .done'), 'Reopen')
  // Matches a task that is still done or still carries a review; reopening has to clear both, so
  // the poll waits for no rows.
  const reviewed = `select title from worker_tasks where status = 'done' or reviewed_at is not null`
  await expect.poll(() => backend.sql(reviewed)).toEqual([])
})

test('a customer asks for something, the office sends an apprentice, and the work waits for a signature', async () => {
  await backend.sql('delete from worker_tasks')
  await backend.sql('update private.profiles set is_apprentice = true where id = $1', [idOf('crew')])
  // The status triage is what lets the request be dispatched: the dialog's update only touches
  // rows that still have it.
  await backend.sql(
    `insert into worker_tasks (employer, title, status, origin, priority, client_name, client_notes, photo_before)
     values ($1, 'No hot water', 'triage', 'client', 'critical', 'Joanne Fitch', 'Since Monday', $2)`,
    [firm, `data:image/gif;base64,${PICTURE.buffer.toString('base64')}`],
  )
  const office = await openPage(backend, 'trade-app.html', { as: 'office', expectedErrors: /worker_tasks/ })
  const openTasks = () => office.getByRole('button', { name: 'Tasks', exact: true }).click()
  await openTasks()
  await office.getByAltText('Reported photo').first().waitFor()
  await office.getByRole('button', { name: 'Triage & dispatch' }).click()
  const dispatch = office.getByRole('button', { name: 'Dispatch to worker phone' })
  // Neither a worker nor a project is chosen yet, so the form answers with a message and sends
  // nothing.
  await dispatch.click()
  await office.getByText('Assign a crew member, or at least a project for the foreman.').waitFor()
  // With a project alone the update leaves the status out, so the request stays in triage and can
  // be opened for dispatch again below.
  await office.locator('#ct-job').selectOption(known.project.id)
  await office.locator('#ct-budget').fill('2.5')
  await expectAccessible(office, '#ct-modal')
  await dispatch.click()
  await office.getByText('Routed to project — foreman can dispatch ✓').waitFor()
  await office.locator('#ct-modal').waitFor({ state: 'hidden' })

  await office.getByRole('button', { name: 'Triage & dispatch' }).click()
  await office.locator('#ct-worker').selectOption(idOf('crew'))
  await office.locator('#ct-spec').selectOption('medical_gas')
  // The ticket check reads another table, so the pattern spares it and hits the update itself.
  await loseNextAnswer(office, /worker_tasks/)
  // The warning comes up in both rounds, as the worker has no verified ticket. If the first update
  // was stored, the second matches no row in triage; the task is then compared with what was
  // entered, and being equal it counts as dispatched.
  for (const expected of ['the connection dropped', "Dispatched to worker's phone ✓"]) {
    await dispatch.click()
    await office.getByText('Regulatory match warning').waitFor()
    await office.getByRole('button', { name: 'Continue' }).click()
    await office.getByText(expected).waitFor()
  }

  const phone = await phoneOf()
  await phone.getByRole('button', { name: 'Open No hot water' }).click()
  await phone.getByAltText('Reported issue').waitFor()
  expect(await phone.locator('#wtc-sign').isVisible()).toBe(false)
  await expectAccessible(phone, '#wtc-modal')
  // A tap on a notice opens another view below; nothing entered is lost, and the page isn't held by a dialog out of sight.
  await phone.evaluate(() => window.__showView!('view-my-gear'))
  await phone.getByRole('button', { name: 'Submit for journeyman sign-off' }).click()
  await phone.getByText('Submitted for sign-off ✓').waitFor()

  await office.reload()
  await openTasks()
  await office.locator('#clt-list').getByText('awaiting sign-off').waitFor()
  // The project and the hours from the first dispatch survive the second, because the form is
  // filled from the task. The category was never picked here, but it is written with each dispatch
  // whether or not it changed.
  expect(await backend.sql('select job_id, budget_hours, completed_signed, category from worker_tasks')).toEqual([
    { job_id: known.project.id, budget_hours: '2.5', completed_signed: false, category: 'Service / Repair' },
  ])
})

test('a request that was given to somebody who left goes to somebody else', async () => {
  await backend.sql('delete from worker_tasks')
  // The two lawn tasks differ only in their day, so the list has to show the dates for them to be
  // told apart.
  await backend.sql(
    `insert into worker_tasks (employer, title, status, origin, worker, due_date) values
       ($1, 'Dripping tap', 'open', 'client', $2, null), ($1, 'Lawn', 'open', null, $2, '2031-05-04'), ($1, 'Lawn', 'open', null, $2, '2031-05-11')`,
    [firm, idOf('crew')],
  )
  // Deactivating the worker after the tasks were given leaves them assigned to somebody archived.
  await backend.sql('update private.profiles set active = false where id = $1', [idOf('crew')])
  const office = await openPage(backend, 'trade-app.html', { as: 'office' })
  await office.getByRole('button', { name: 'Tasks', exact: true }).click()
  const dates = office.locator('#wt-list').getByText(/due /)
  await expect.poll(async () => new Set(await dates.allTextContents()).size).toBe(2)
  const request = office.locator('#clt-list li', { hasText: 'Dripping tap' })
  await request.getByText('archived').waitFor()
  await request.getByRole('button', { name: 'Edit' }).click()
  await office.getByLabel('Assigned to').selectOption(idOf('lead'))
  await office.getByRole('button', { name: 'Save changes' }).click()
  // The mark goes once the new worker is saved, so the table is read only after that.
  await request.getByText('archived').waitFor({ state: 'detached' })
  expect(await backend.sql(`select worker from worker_tasks where origin = 'client'`)).toEqual([
    { worker: idOf('lead') },
  ])
  // The backend is shared by the whole run, so the account is made active again.
  await backend.sql('update private.profiles set active = true where id = $1', [idOf('crew')])
})

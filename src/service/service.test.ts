/*
 * Plays recurring services and the schedule through in browser pages and compares the outcome with
 * what the database holds. All tests share one backend and run in order, so rows that one leaves
 * behind can be what a later one starts from. Changes by colleagues or the crew are mostly made by
 * SQL between two clicks, which leaves the open page with an older state on purpose. Days are
 * given as offsets from today through `day`. Since pages save and redraw in their own time,
 * results are awaited or polled before anything is counted.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { day, firm, idOf, known } from '../../backend/seed/world'
import { expectAccessible } from '../../tests/accessibility'
import { addLooker, keepDays, startBackend, type TestBackend } from '../../tests/backend'
import { choose, loseNextAnswer, openPage, PHONE } from '../../tests/browser'
import { weekdayOf } from '../business/visits/dates'
import { fmtDate } from '../core/format'

let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend()
  await keepDays(backend)
  // Visits go before the plans they point to by `schedule_id`. Jobs from today on lose their date
  // and requests are closed, so that the board begins without seeded work ahead.
  await backend.sql('delete from service_visits')
  await backend.sql('delete from private.service_schedules')
  await backend.sql('update private.jobs set scheduled_date = null where scheduled_date >= $1', [day(0)])
  await backend.sql(`update quote_requests set status = 'closed'`)
})
// `backend` is still unset if starting it failed, hence the `?.`.
afterAll(() => backend?.close())

// Follows one plan from its form to the invoice. On the way a save loses its answer, a colleague
// changes the same visit, and two people bill the same work. Each of these must leave one record
// and one invoice.
test('a weekly plan makes its visits, and what was done is billed once', async () => {
  const page = await openPage(backend, 'dashboard.html#view-services', {
    as: 'owner',
    expectedErrors: /service_visits/,
  })
  const view = page.locator('#view-services')
  const tab = (name: string) => view.getByRole('tab', { name }).click()
  await view.getByText('No recurring services yet').waitFor()
  await view.getByRole('button', { name: 'New recurring service' }).click()
  await view.getByLabel('Customer').fill('Reyes')
  await view.getByLabel('Service', { exact: true }).fill('Weekly cleaning')
  await view.locator('#svc-worker').selectOption(idOf('crew'))
  // The weekday of tomorrow makes day(1) the first visit and day(8) the second; the steps below
  // count on both.
  await view.getByLabel('Day of week').selectOption(String(weekdayOf(day(1))))
  await view.getByLabel('Price / visit').fill('80.50')
  await expectAccessible(page, '#view-services')
  await view.getByRole('button', { name: 'Add service' }).click()
  await view.locator('#svc-plans tr', { hasText: 'Reyes' }).getByText('$80.50').waitFor()

  await tab('Upcoming visits')
  // A locator is looked up anew at each use, so this means whichever row is first at that moment,
  // not the row found now.
  const first = view.locator('#svc-visits tr').first()
  // The table holds only visits that differ from their plan or have progressed, so an empty result
  // means that everything goes as planned.
  const record = () =>
    backend.sql('select moved_to::text, worker, status, price::float from service_visits order by visit_date')
  // Takes the first row that is still scheduled, so a finished visit is passed over. It waits for
  // the dialog to go, because the next step would otherwise meet the dialog that is still saving.
  const move = async (to: string) => {
    await view.locator('#svc-visits tr', { hasText: 'scheduled' }).first().getByRole('button', { name: 'Edit' }).click()
    await page.locator('dialog[open]').getByLabel('Visit date').fill(to)
    await page.getByRole('button', { name: 'Save' }).click()
    await page.locator('dialog[open]').waitFor({ state: 'detached' })
  }
  // An answer that gets lost is nobody else's doing.
  await loseNextAnswer(page, /service_visits/)
  await first.getByRole('button', { name: 'Edit' }).click()
  await page.locator('dialog[open]').getByLabel('Visit date').fill(day(2))
  await page.getByRole('button', { name: 'Save' }).click()
  await page.getByText('the connection dropped').waitFor()
  // Saving again has to pass as the user's own change, not as a conflict with a colleague, and
  // must not leave a second record.
  await page.getByRole('button', { name: 'Save' }).click()
  await first.getByText('moved from').waitFor()
  expect(await record()).toEqual([{ moved_to: day(2), worker: idOf('crew'), status: 'planned', price: null }])
  // Whom a colleague sends meanwhile still goes.
  const send = (who: 'crew' | 'lena') => backend.sql('update service_visits set worker = $1', [idOf(who)])
  // The page still believes that the visit belongs to the first person, while the row now names
  // another. Saving must be refused and both the date and the new person kept.
  await send('lena')
  await first.getByRole('button', { name: 'Edit' }).click()
  await page.locator('dialog[open]').getByLabel('Visit date').fill(day(1))
  await page.getByRole('button', { name: 'Save' }).click()
  await page.getByText("Couldn't save: somebody has changed this visit meanwhile").waitFor()
  expect(await record()).toEqual([{ moved_to: day(2), worker: idOf('lena'), status: 'planned', price: null }])
  // With the first person back, the stored row matches what the page knows, and the move below can
  // go through.
  await send('crew')
  await page.getByRole('button', { name: 'Cancel' }).click()
  await move(day(1))
  await first.getByText('moved from').waitFor({ state: 'detached' })
  // Back on the planned day with the planned person, nothing differs from the plan any more, so
  // the record itself is gone.
  expect(await record()).toEqual([])
  const finish = async (visit: number) => {
    await view.locator('#svc-visits tr').nth(visit).getByRole('button', { name: 'Mark done' }).click()
    await view.locator('#svc-visits tr').nth(visit).getByText('✓ done').waitFor()
  }
  await finish(0)
  // Undoing puts the visit back to scheduled, and it can then be finished a second time.
  await page.locator('.toast').last().getByRole('button', { name: 'Undo' }).click()
  await view.locator('#svc-visits tr').first().getByText('scheduled').waitFor()
  await finish(0)
  // The first row is done, so this moves the second visit, from day(8) to day(9).
  await move(day(9))
  await finish(1)

  // Both pages show the amount before either of them bills: two visits at 80.50 make 161.00. The
  // second one thus acts on a list that is out of date.
  const colleague = await openPage(backend, 'dashboard.html#view-services', { as: 'bookkeeper' })
  for (const somebody of [page, colleague]) {
    await somebody.getByRole('tab', { name: 'Ready to bill' }).click()
    await somebody.locator('#svc-bills', { hasText: '$161.00' }).waitFor()
  }
  // A third page loads while the visits are done but not billed. Its Undo button stays on the
  // screen and is pressed only after the invoice exists.
  const late = await openPage(backend, 'dashboard.html#view-services', { as: 'office' })
  await late.getByRole('tab', { name: 'Upcoming visits' }).click()
  await late.locator('#svc-visits tr', { hasText: '✓ done' }).first().waitFor()
  const bill = (somebody: Page) => somebody.getByRole('button', { name: 'Create invoice' }).click()
  await bill(page)
  // The invoice comes to 161.00 × 1.05 = 169.05.
  await page.getByText(/Draft invoice INV-\d{6} for \$169.05 created/).waitFor()
  await bill(colleague)
  // The second attempt is turned down although the button was still there, and the query below
  // finds a single invoice.
  await colleague.getByText('These visits have been billed by now').waitFor()
  // Once a visit has been billed, an undo from a page that doesn't know it yet is refused.
  await late.getByRole('button', { name: 'Undo' }).first().click()
  await late.getByText("Couldn't undo: somebody has changed this visit").waitFor()
  // Opening the pages repeatedly must not add the same task again: the crew has one, for the first
  // visit.
  const tasks = await backend.sql(
    `select worker, due_date::text from worker_tasks where title = 'Weekly cleaning — Reyes'`,
  )
  expect(tasks, 'the crew’s tasks after many loads').toEqual([{ worker: idOf('crew'), due_date: day(1) }])
  const invoices = await backend.sql(
    `select amount::float, jsonb_path_query_array(line_items, '$[*].desc') as lines, status from invoices
     where customer_id = (select id from customers where name = 'Reyes')`,
  )
  // The lines name the days on which the visits took place, so the moved one appears as day(9) and
  // not as day(8).
  const lines = [day(1), day(9)].map((date) => `Weekly cleaning — ${fmtDate(date)}`)
  expect(invoices).toEqual([{ amount: 169.05, lines, status: 'draft' }])

  // What was paid ahead comes off.
  const [offer] = await backend.sql<{ id: string }>(
    `insert into estimates (owner, number, amount, sub_total) values ($1, 'EST-AHEAD', 500, 500) returning id`,
    [firm],
  )
  // Four per cent of 500 is 20. The visit costs 80.50, which leaves the 60.50 expected below.
  const deposit = { p_estimate: offer!.id, p_pct: 4 }
  await backend.client('bookkeeper').rpc('bill_estimate_deposit', deposit).throwOnError()
  // One statement ties the plan to the estimate and adds a finished visit a week ago, so there is
  // something new to bill that the deposit can be taken from.
  await backend.sql(
    `with plan as (update private.service_schedules set source_estimate_id = $1 where customer_name = 'Reyes' returning *)
     insert into service_visits (employer, schedule_id, visit_date, status) select employer, id, $2::date, 'done' from plan`,
    [offer!.id, day(-7)],
  )
  await page.reload()
  await tab('Ready to bill')
  await view.locator('#svc-bills tr', { hasText: 'Reyes' }).waitFor()
  await bill(page)
  await page.getByText(/Draft invoice INV-\d{6} for \$60\.50 created/).waitFor()
  // Without this the next test would find three finished visits instead of two.
  await backend.sql('delete from service_visits where visit_date = $1', [day(-7)])
})

// Opening the list can itself create invoices when a plan is set to bill automatically. This
// checks who and what sets that off: not somebody who may only look, not a plan that has ended,
// but the owner with an active plan.
test('whoever may only look bills nothing by opening the plans, and is offered no invoice; a plan that has ended bills nothing by itself', async () => {
  await addLooker(backend)
  // Forgetting what was billed makes the two finished visits of the test before billable again,
  // hence the 161.00 below.
  await backend.sql(`delete from billed_items where kind = 'visit'`)
  // From here on every plan bills each visit by itself as soon as somebody who may do so opens the
  // list.
  await backend.sql(`update private.service_schedules set auto_invoice = true, bill_period = 'per_visit'`)
  await backend.sql('update private.jobs set scheduled_date = $1 where id = $2', [day(0), known.visit.id])
  const page = await openPage(backend, `dashboard.html?as=${firm}#view-services`, {
    as: 'affiliate',
    expectedErrors: /bill_job/,
  })
  await page.getByRole('tab', { name: 'Ready to bill' }).click()
  await page.locator('#svc-bills', { hasText: '$161.00' }).waitFor()
  await page.evaluate(() => window.__showView!('view-schedule'))
  const job = page.locator(`#sched-days [data-id="${known.visit.id}"]`)
  // Counting doesn't wait. Without the job on the board first, a count of 0 would also hold for a
  // page that has not loaded.
  await job.waitFor()
  expect(await job.getByRole('button', { name: 'Invoice' }).count()).toBe(0)

  // Asks the database as the owner, so the number doesn't depend on which page is open or what it
  // shows.
  const unbilled = async () => (await backend.client('owner').rpc('visits_to_bill', { p_business: firm })).data?.length
  expect(await unbilled()).toBe(2)
  // The owner may bill, so only the ended plan can keep the number at 2 now.
  await backend.sql(`update private.service_schedules set active = false`)
  const owner = await openPage(backend, 'dashboard.html#view-services', { as: 'owner' })
  await owner.getByRole('tab', { name: 'Ready to bill' }).click()
  await owner.locator('#svc-bills', { hasText: '$161.00' }).waitFor()
  expect(await unbilled()).toBe(2)
  await backend.sql(`update private.service_schedules set active = true`)
  await owner.reload()
  // Billing follows the loading of the page, so the number is polled until both visits are gone
  // from it.
  await expect.poll(unbilled).toBe(0)
})

// Choosing a client fills in phone and address. A second choice must replace both, except where
// somebody has typed a value of their own.
test('another client replaces what the one before had brought into the form of a visit', async () => {
  const page = await openPage(backend, 'dashboard.html#view-schedule', { as: 'owner' })
  await page.getByRole('button', { name: 'New visit' }).click()
  const [phone, address] = [page.getByLabel('Client phone'), page.locator('#dlg-address')]
  // Within this test the name hides the imported `choose`. It waits for the street because the
  // address arrives only after the option has been clicked.
  const choose = async (name: string, street: string) => {
    await page.locator('#dlg-customer').fill(name)
    await page.getByRole('option', { name }).first().click()
    await expect.poll(() => address.inputValue()).toContain(street)
  }
  await choose('Dana Whitford', '2139 7 Avenue')
  await choose('Yvonne Leclerc', '1129 Colborne')
  expect(await phone.inputValue()).toBe('(587) 555-0120')
  // A number typed by hand survives the next choice, while the address still changes with the
  // client.
  await phone.fill('403 555 0199')
  await choose('Dana Whitford', '2139 7 Avenue')
  expect(await phone.inputValue()).toBe('403 555 0199')

  await page.keyboard.press('Escape')
  // The form for recurring services has fields of its own and must fill the address in the same
  // way.
  await page.evaluate(() => window.__showView!('view-services'))
  await page.getByRole('button', { name: 'New recurring service' }).click()
  await page.locator('#svc-customer').fill('Yvonne Leclerc')
  await page.getByRole('option', { name: 'Yvonne Leclerc' }).first().click()
  await expect.poll(() => page.locator('#svc-addr').inputValue()).toContain('1129 Colborne')
})

// Takes work through the whole board: dragged to a day, scheduled by dialog, handed to another
// person, unscheduled, cancelled, archived, restored and deleted. The steps build on each other,
// so the order can't be changed freely.
test('the dispatcher puts work on days and people, by hand and by dialog', async () => {
  await backend.sql('delete from private.service_schedules')
  const [here, there] = ['Bowness repipe', 'Altadore infill'].map((name) => idOf(`job ${name}`)) as [string, string]
  // `active = id = any (...)` sets the flag to the result of the comparison: the two jobs become
  // active and the others of the firm inactive.
  await backend.sql(`update private.jobs set active = id = any ($1), closed = false where employer = $2`, [
    [here, there],
    firm,
  ])
  // The message has the form that `parseBooking` reads: its first line gives day and time of day,
  // and "Ring twice" is left as the detail.
  await backend.sql(
    `insert into quote_requests (owner, customer_name, email, service, message) values ($1, 'Ines Duarte', 'ines@example.com', 'Leaking tap', $2)`,
    [firm, `📅 Preferred: ${day(2)} · Morning\nRing twice`],
  )
  // A worker on leave, who must not turn up among the free people of the day further down.
  await backend.sql(
    `insert into private.profiles (id, role, employer, full_name, managed, active, employment_status)
     values (gen_random_uuid(), 'worker', $1, 'Otto On the Beach', true, true, 'On Leave')`,
    [firm],
  )
  const page = await openPage(backend, 'dashboard.html#view-schedule', { as: 'office' })
  const board = page.locator('#view-schedule')
  const dialog = page.locator('dialog[open]')
  const cell = (offset: number) => page.locator(`#sched-week [data-day="${day(offset)}"]`)
  // Reads day, time and person straight from the table, to tell a real change from one that is
  // only drawn.
  const placed = async (id: string) =>
    (
      await backend.sql(
        'select scheduled_date::text as on, scheduled_start_time as at, lead_worker as by from private.jobs where id = $1',
        [id],
      )
    )[0]
  await expectAccessible(page, '#view-schedule')

  // The person is read before the drag, since dropping a job on a day must change the day alone.
  const lead = (await placed(here))!.by
  await board.locator(`#sched-tray [data-id="${here}"]`).hover()
  await page.mouse.down()
  await cell(1).hover()
  // The second hover makes another mouse move over the same cell before the button is let go.
  await cell(1).hover({ position: { x: 20, y: 20 } })
  await page.mouse.up()
  await board.locator(`#sched-days [data-id="${here}"]`).waitFor()
  expect(await placed(here)).toEqual({ on: day(1), at: null, by: lead })

  await board.locator(`#sched-tray [data-id="${there}"]`).getByRole('button', { name: 'Schedule' }).click()
  // Same day and same person as the job dragged before. That one has no time and so may fall on
  // any, which is why 09:00 already makes both of them double-booked.
  await dialog.getByLabel('Date').fill(day(1))
  await dialog.getByLabel('Start time').fill('09:00')
  await dialog.getByLabel('Assign to crew').selectOption(lead)
  await page.getByRole('button', { name: 'Schedule it' }).click()
  await page.getByText('has 1 other visit(s) on').waitFor()
  await board.locator(`#sched-days [data-id="${here}"]`).getByText('double-booked').waitFor()

  await cell(1).click()
  const rounds = page.locator('#sched-day .rounds')
  expect(await rounds.locator('.free').textContent()).not.toContain('On the Beach')
  // From one line to another within the day: the person changes, while the day and 09:00 stay.
  await rounds.locator(`[data-id="${there}"]`).hover()
  await page.mouse.down()
  const other = rounds.locator(`[data-drop="@${idOf('lena')}"]`)
  await other.hover()
  await other.hover({ position: { x: 4, y: 4 } })
  await page.mouse.up()
  await rounds.locator(`li[data-drop="@${idOf('lena')}"] [data-id="${there}"]`).waitFor()
  expect(await placed(there)).toEqual({ on: day(1), at: '09:00', by: idOf('lena') })
  await expectAccessible(page, '#view-schedule')
  await page.locator('#sched-day').getByRole('button', { name: 'Close' }).click()

  await page.getByRole('button', { name: 'Month', exact: true }).click()
  // If tomorrow is the first of a month, it lies outside the month that opens, so the view has to
  // go one further.
  if (day(1).endsWith('-01')) await page.getByRole('button', { name: 'Next month' }).click()
  await page.locator(`#sched-month [data-day="${day(1)}"]`, { hasText: '2 stops' }).waitFor()
  await page.locator('#sched-month').getByRole('button', { name: 'Close' }).click()

  const booking = board.locator('.stop', { hasText: 'Ines Duarte' })
  await booking.getByText('Ring twice').waitFor()
  await booking.getByRole('button', { name: 'Assign & schedule' }).click()
  await dialog.getByLabel('Assign to crew').selectOption(idOf('crew'))
  // No date is entered here: the job lands on day(2), the day the customer preferred.
  await page.getByRole('button', { name: 'Schedule job' }).click()
  const job = board.locator(`[data-drop="${day(2)}"] .stop`, { hasText: 'Leaking tap' })
  await job.getByText('not seen').waitFor()
  // Assigning by dialog also tells the person, with the service and the customer's name as the
  // text.
  expect(await backend.sql('select body from notifications where recipient = $1', [idOf('crew')])).toContainEqual({
    body: 'Leaking tap · Ines Duarte',
  })
  await choose(job, 'Unschedule')
  await page.getByRole('button', { name: 'Continue' }).click()
  await board.locator('#sched-tray', { hasText: 'Leaking tap' }).waitFor()
  // With its job back in the tray, the request is open again and counts as contacted, not as new.
  await expect.poll(() => booking.getByLabel('Status of').inputValue()).toBe('contacted')
  // Scheduled anew, it keeps its person.
  await booking.getByRole('button', { name: 'Assign & schedule' }).click()
  await expect.poll(() => dialog.getByLabel('Assign to crew').inputValue()).toBe(idOf('crew'))
  await dialog.getByRole('button', { name: 'Cancel' }).click()

  // Nobody calls off a whole project, or the day before with this one.
  expect(await board.locator(`#sched-tray [data-id="${here}"], #sched-days [data-id="${here}"]`).count()).toBe(1)
  const twoDays = idOf('two days')
  // A job that was arrived at, finished and reported today. Moved to tomorrow below, it has a
  // finished day behind it and a planned one ahead.
  await backend.sql(
    `insert into private.jobs (id, employer, name, scheduled_date, arrived_at, work_done_at, report_at) values ($1, $2, 'Two days', $3, now(), now(), now())`,
    [twoDays, firm, day(0)],
  )
  await page.evaluate(() => window.__reloadSchedule!())
  const both = board.locator(`#sched-days [data-id="${twoDays}"]`)
  // Opens the sheet of actions, joins its labels into one string and closes it again, so that a
  // single pattern can say what is offered and what isn't.
  const offers = async (stop: typeof both) => {
    await stop.getByRole('button', { name: 'Actions' }).click()
    const offered = await page.locator('.sheet [data-action]').allTextContents()
    await page.locator('.sheet').getByRole('button', { name: 'Close' }).click()
    return offered.join()
  }
  // What was done leaves no schedule.
  expect(await offers(both)).toMatch(/^(?!.*Unschedule).*Arrival note only/)
  await backend.sql('update private.jobs set scheduled_date = $2 where id = $1', [twoDays, day(1)])
  await page.evaluate(() => window.__reloadSchedule!())
  for (const stop of [both, board.locator(`#sched-days [data-id="${here}"]`)]) {
    // Both may leave their day, but neither offers "Cancel" after that.
    expect(await offers(stop)).toMatch(/Unschedule(?!.*Cancel)/)
  }
  await backend.sql('update private.jobs set active = false where id = $1', [twoDays])
  await page.evaluate(() => window.__reloadSchedule!())

  // Called off by the customer.
  const gone = board.locator('#sched-tray .stop', { hasText: 'Leaking tap' })
  const standing = () => backend.sql(`select active from private.jobs where name = 'Leaking tap'`)
  await gone.getByRole('button', { name: 'Cancel' }).click()
  // The crew was faster.
  const finish = (at: string | null) =>
    backend.sql(`update private.jobs set work_done_at = $1 where name = 'Leaking tap'`, [at])
  // The sheet must be open before the job is finished behind its back, so that the answer is given
  // on an older state.
  await page.locator('.sheet').waitFor()
  await finish(new Date().toISOString())
  await page.locator('.sheet').getByRole('button', { name: 'Archive' }).click()
  await page.getByText('This visit is finished by now').click()
  // Archiving was refused, so the finished visit is still active.
  expect(await standing()).toEqual([{ active: true }])
  // The job is unfinished again, and the same two clicks now go through.
  await finish(null)
  await gone.getByRole('button', { name: 'Cancel' }).click()
  await page.locator('.sheet').getByRole('button', { name: 'Archive' }).click()
  await gone.waitFor({ state: 'detached' })
  expect(await standing()).toEqual([{ active: false }])
  // The request that the visit came from leaves the board together with it.
  expect(await booking.count()).toBe(0)
  // Undo brings the visit back to the tray, where it can be cancelled once more.
  await page.locator('.toast').last().getByRole('button', { name: 'Undo' }).click()
  await gone.getByRole('button', { name: 'Cancel' }).click()
  await page.locator('.sheet').getByRole('button', { name: 'Archive' }).click()
  await gone.waitFor({ state: 'detached' })
  // Weeks later they want it after all.
  await backend.sql(
    `insert into private.jobs (employer, name, scheduled_date, active) select $1, 'Long ago', $2, false from generate_series(1, 60)`,
    [firm, day(-400)],
  )
  await page.getByRole('button', { name: 'Archived visits' }).click()
  const archive = board.locator('#sched-archive .stop')
  // Sixty old jobs and the cancelled visit are more than one page of the archive: 50 come first,
  // and the next load takes the count past 60.
  await expect.poll(() => archive.count()).toBe(50)
  await page.getByRole('button', { name: 'Show older ones' }).click()
  await expect.poll(() => archive.count()).toBeGreaterThan(60)
  const archived = archive.filter({ hasText: 'Leaking tap' })
  await expectAccessible(page, '#view-schedule')
  // Restoring moves the visit from the archive to the tray; the two waits make sure that it isn't
  // in both.
  await archived.getByRole('button', { name: 'Restore' }).click()
  await gone.waitFor()
  await archived.waitFor({ state: 'detached' })
  await gone.getByRole('button', { name: 'Cancel' }).click()
  await page.locator('.sheet').getByRole('button', { name: 'Archive' }).click()
  await archived.getByRole('button', { name: 'Delete' }).click()
  await dialog.getByRole('button', { name: 'Delete' }).click()
  await archived.waitFor({ state: 'detached' })
  // Deleting removes the row itself, whereas archiving had only set `active` to false.
  expect(await standing()).toEqual([])
})

// A project and the request behind it share their fate: archiving one closes the other, and
// scheduling the request opens the project again.
test('what a project was asked for by is settled with it, and either brings back the other', async () => {
  const id = idOf('job Bowness repipe')
  // One statement creates the request and ties the project to it, because the new id is known only
  // inside it.
  await backend.sql(
    `with asked as (insert into quote_requests (owner, customer_name, email, service, status)
       values ($1, 'Rosa Lind', 'rosa@example.com', 'Repipe', 'quoted') returning id)
     update private.jobs set source_quote_id = asked.id, active = true, closed = true, scheduled_date = $3 from asked where jobs.id = $2`,
    [firm, id, day(-5)],
  )
  const status = async () =>
    (await backend.sql(`select status from quote_requests where customer_name = 'Rosa Lind'`))[0]!.status
  const page = await openPage(backend, 'dashboard.html#view-team-jobs', { as: 'office' })
  const project = page.locator('#view-team-jobs tr', { hasText: 'Bowness repipe' })
  await choose(project, 'Archive')
  await expect.poll(status).toBe('closed')
  await choose(project, 'Restore')
  // Restoring gives back the status from before the archiving, 'quoted', rather than making the
  // request new.
  await expect.poll(status).toBe('quoted')
  await choose(project, 'Archive')
  await expect.poll(status).toBe('closed')

  // A status of 'contacted' puts the closed request back on the board while its project is still
  // archived.
  await backend.sql(`update quote_requests set status = 'contacted' where customer_name = 'Rosa Lind'`)
  await page.goto(`${backend.url}/app/dashboard.html#view-schedule`)
  const booking = page.locator('#view-schedule .stop', { hasText: 'Rosa Lind' })
  await booking.getByRole('button', { name: 'Assign & schedule' }).click()
  await page.getByRole('button', { name: 'Schedule job' }).click()
  // The stop carries the project's own id, so scheduling took up the old job instead of making
  // another.
  await page.locator(`#sched-days [data-drop="${day(0)}"] [data-id="${id}"]`).waitFor()
  await booking.waitFor({ state: 'detached' })
  expect(await status()).toBe('quoted')
  // Cuts the tie to the request and returns `closed` in the same step, which shows that the
  // project is open again.
  const settled = 'update private.jobs set source_quote_id = null where id = $1 returning closed'
  expect(await backend.sql(settled, [id]), 'under way again').toEqual([{ closed: false }])
})

// Work of past days that is neither done nor skipped gathers in a list of its own. It leaves that
// list by single buttons, by undoing and redoing, or all at once.
test('what nobody has settled stays on the board until somebody does', async () => {
  await backend.sql('update private.jobs set open_since = current_date where employer = $1', [firm])
  // The start date falls on the plan's own weekday three days ago, so each plan has one visit in
  // the past and its next on day(4).
  const plan = `insert into private.service_schedules (employer, customer_name, title, worker, frequency, weekday, start_date, open_since, price)
    values ($1, $2, 'Round', $3, 'weekly', $4, $5, $5, 50) returning id`
  for (const name of ['Left one', 'Left two', 'Left three', 'Left four']) {
    await backend.sql(plan, [firm, name, idOf('crew'), weekdayOf(day(-3)), day(-3)])
  }
  await backend.sql(
    `insert into private.jobs (employer, name, customer_name, scheduled_date, scheduled_start_time) values ($1, 'Tap', 'Left five', $2, '09:00')`,
    [firm, day(-2)],
  )
  const page = await openPage(backend, 'dashboard.html#view-schedule', { as: 'office' })
  const left = page.locator('#sched-past .stop', { hasText: 'Left ' })
  // "Skip" sits in the menu and goes through `choose`, the other buttons are on the card itself.
  const press = (name: string, button: string) =>
    button === 'Skip'
      ? choose(left.filter({ hasText: name }), button)
      : left.filter({ hasText: name }).getByRole('button', { name: button }).click()
  // Four visits from plans and one single job.
  await expect.poll(() => left.count()).toBe(5)
  await expectAccessible(page, '#view-schedule')
  await page.getByRole('button', { name: 'Clear all' }).waitFor()
  await press('Left one', 'Mark done')
  await expect.poll(() => left.count()).toBe(4)
  const undo = () => page.locator('.toast').last().getByRole('button', { name: 'Undo' }).click()
  // Once with a job and once with a planned visit, as they are stored differently: act, undo, then
  // act again for good.
  for (const [name, button] of [
    ['Left five', 'Mark done'],
    ['Left two', 'Skip'],
  ] as const) {
    const before = await left.count()
    await press(name, button)
    await expect.poll(() => left.count()).toBe(before - 1)
    await undo()
    await expect.poll(() => left.count()).toBe(before)
    // The toast about the undoing is clicked away before the same button is pressed again.
    await page.locator('.toast').last().click()
    await press(name, button)
    await expect.poll(() => left.count()).toBe(before - 1)
  }
  // Of the five, one was done at first and two in the loop, which leaves "Left three" and "Left
  // four".
  await expect.poll(() => left.count()).toBe(2)
  // "Left five" is a job and has no row here. The skipped visit keeps the plan's price just like
  // the finished one.
  expect(
    await backend.sql(`select status, visit_date::text as day, v.price::float from service_visits v join private.service_schedules s on s.id = schedule_id
      where s.customer_name like 'Left %' order by status`),
  ).toEqual([
    { status: 'done', day: day(-3), price: 50 },
    { status: 'skipped', day: day(-3), price: 50 },
  ])
  await backend.client('office').rpc('settle_left_visits', { p_business: firm })
  await page.reload()
  // The next visit of the plan shows that the board has loaded; only then does a count of 0 for
  // the past mean something.
  await page.locator('#sched-days .stop', { hasText: 'Left three' }).first().waitFor()
  expect(await left.count()).toBe(0)

  // What a customer has on an invoice is taken back there.
  await backend.sql(
    `with visit as (insert into service_visits (employer, schedule_id, visit_date, status)
       select employer, id, $1, 'done' from private.service_schedules where customer_name in ('Left one', 'Left two') returning *)
     insert into billed_items (owner, kind, record)
     select visit.employer, 'visit', visit.id from visit join private.service_schedules s on s.id = schedule_id where customer_name = 'Left one'`,
    [day(4)],
  )
  await page.reload()
  // Both plans have a finished visit on day(4), but only that of "Left one" is among the billed
  // items. That alone decides whether the sheet offers an undo.
  const ahead = (name: string) => page.locator(`#sched-days [data-drop="${day(4)}"] .stop`, { hasText: name })
  const undone = async (name: string) => {
    await ahead(name).getByRole('button', { name: 'Actions' }).click()
    const offered = await page.locator('.sheet button').allTextContents()
    await page.keyboard.press('Escape')
    return offered.some((label) => label.includes('Undo'))
  }
  expect(await undone('Left two')).toBe(true)
  expect(await undone('Left one')).toBe(false)

  const employ = (active: boolean) =>
    backend.sql('update private.profiles set active = $2 where id = $1', [idOf('crew'), active])
  // The plans still name a person who no longer works here, and both the schedule and the list of
  // plans have to say so.
  await employ(false)
  await page.reload()
  await page.locator('#sched-days .stop', { hasText: 'Left three' }).getByText('archived').first().waitFor()
  await page.goto(`${backend.url}/app/dashboard.html#view-services`)
  await page.locator('#svc-plans tr', { hasText: 'Left three' }).getByText('archived').waitFor()
  // Later tests assign work to the same person.
  await employ(true)
})

// A job and a visit from a plan take the same path here: on site, done, and back to on site.
test('where the crew is on site, the office marks the work as done next, and can take that back', async () => {
  const site = known.visit.id
  await backend.sql('update private.jobs set active = true, scheduled_date = $2, arrived_at = now() where id = $1', [
    site,
    day(0),
  ])
  // Creates the plan and a visit of today that has already been started, as if the crew had begun
  // it on their own device.
  const plan = `with plan as (insert into private.service_schedules (employer, customer_name, worker, frequency, weekday, start_date)
      values ($1, 'Begun', $2, 'weekly', $3, $4) returning *)
    insert into service_visits (employer, schedule_id, visit_date, worker, status, started_at) select employer, id, start_date, worker, 'started', now() from plan`
  await backend.sql(plan, [firm, idOf('crew'), weekdayOf(day(0)), day(0)])
  const page = await openPage(backend, 'dashboard.html#view-schedule', { as: 'office' })
  const today = page.locator(`#sched-days [data-drop="${day(0)}"]`)
  for (const stop of [today.locator(`[data-id="${site}"]`), today.locator('.stop', { hasText: 'Begun' })]) {
    await stop.getByText('On site').waitFor()
    await stop.getByRole('button', { name: 'Mark done' }).click()
    await stop.getByText(/^(✓ )?Done/).waitFor()
    await page.locator('.toast').last().getByRole('button', { name: 'Undo' }).click()
    // Undoing returns to "On site" and not to the planned state, so the arrival is kept.
    await stop.getByText('On site').waitFor()
  }
})

test('today is the day where the business works, whatever zone a device is in', async () => {
  const zone = (name: string) =>
    backend.sql('update client_settings set time_zone = $2 where client_id = $1', [firm, name])
  // More than a day lies between the two.
  await zone('Pacific/Pago_Pago')
  const elsewhere = { timezoneId: 'Pacific/Kiritimati' }
  // The expected day comes from the database, which knows the zone of the business, and not from
  // the clock of the test.
  const [{ today }] = (await backend.sql('select wf.today($1)::text as today', [firm])) as [{ today: string }]
  const board = await openPage(backend, 'dashboard.html#view-schedule', { as: 'office', ...elsewhere })
  await board.locator(`#sched-week [data-day="${today}"][aria-current]`).waitFor()
  const phone = await openPage(backend, 'worker.html#view-schedule', { as: 'crew', ...PHONE, ...elsewhere })
  await phone.locator('#sched-root h2', { hasText: `Today — ${fmtDate(today)}` }).waitFor()
  // The zone was changed above, so this is called again before later tests count their days.
  await keepDays(backend)
})

// A job that goes on has one finished day and one planned day on the board. The finished one keeps
// its own report and can't be moved; the planned one can be dragged and unscheduled.
test('a day that was done stays on the schedule while the job goes on on another one', async () => {
  const id = idOf('job Bowness repipe')
  await backend.sql('update private.jobs set active = id = $1, closed = false where employer = $2', [id, firm])
  await backend.sql(
    'update private.jobs set scheduled_date = $2, arrived_at = null, work_done_at = now(), lead_worker = $3 where id = $1',
    [id, day(0), idOf('crew')],
  )
  // The new date is saved as a user of the office would do it, after the work of today was marked
  // as done.
  await backend
    .client('office')
    .from('jobs')
    .update({ scheduled_date: day(1) })
    .eq('id', id)
  const page = await openPage(backend, 'dashboard.html#view-schedule', { as: 'office' })
  const on = (offset: number) => page.locator(`#sched-days [data-drop="${day(offset)}"] .stop`, { hasText: 'Bowness' })
  await on(0).getByText('Done').waitFor()
  // The finished day offers its document and nothing else, and has no `data-drag` to be taken up
  // by.
  expect(await on(0).getByRole('button').allTextContents()).toEqual([expect.stringMatching(/^V-/)])
  expect(await on(0).getAttribute('data-drag')).toBeNull()
  await on(0).getByRole('button').click()
  const sheet = page.locator('dialog[open]')
  await sheet.getByText('Bowness repipe').first().waitFor()
  await sheet.getByRole('button', { name: 'Adjust the report' }).click()
  await sheet.getByLabel('Work performed').fill('Risers replaced')
  await sheet.getByRole('button', { name: 'Save changes' }).click()
  await sheet.locator('dd', { hasText: 'Risers replaced' }).waitFor()
  // The corrected report belongs to the finished day. The job, which is still ahead, has none yet.
  expect(await backend.sql('select report from private.jobs where id = $1', [id])).toEqual([{ report: null }])
  await sheet.getByRole('button', { name: 'Close' }).first().click()

  await page.getByRole('button', { name: 'Month', exact: true }).click()
  await page.locator(`#sched-month [data-day="${day(0)}"]`, { hasText: '1 ✓' }).click()
  await page.locator('#sched-day .rounds .chip.done', { hasText: 'Tomasz Wolak' }).waitFor()
  await expectAccessible(page, '#view-schedule')

  // The job itself goes where it is dragged.
  await page.locator('#sched-day').getByRole('button', { name: 'Close' }).click()
  await on(1).hover({ position: { x: 15, y: 15 } })
  await page.mouse.down()
  const cell = page.locator(`#sched-week [data-day="${day(2)}"]`)
  await cell.hover()
  await cell.hover({ position: { x: 20, y: 20 } })
  await page.mouse.up()
  await on(2).getByText('not seen').waitFor()
  // Dragging moved the planned day from day(1) to day(2) and left the finished one where it was.
  expect(await on(0).count()).toBe(1)

  // Nobody goes a second time after all: what was done is no open request again.
  const asked = `with asked as (insert into quote_requests (owner, customer_name, email, service, status) values ($1, 'Tomasz Wolak', 't@wolak.test', 'Repipe', 'quoted') returning id)
    update private.jobs set source_quote_id = asked.id from asked where jobs.id = $2`
  // The request is tied to the job only now, so that unscheduling has one that it could wrongly
  // reopen.
  await backend.sql(asked, [firm, id])
  await choose(on(2), 'Unschedule')
  await page.getByRole('button', { name: 'Continue' }).click()
  await on(2).waitFor({ state: 'detached' })
  // With no further day planned, the finished day gets the actions that it lacked while the job
  // went on.
  await on(0).getByRole('button', { name: 'Actions' }).waitFor()
  const request = `select status from quote_requests where customer_name = 'Tomasz Wolak'`
  // Unscheduling made the request 'contacted' in the dispatcher's test, but there nothing had been
  // done yet.
  expect(await backend.sql(request)).toEqual([{ status: 'quoted' }])
})

// The crew arrived today, and then the job was given a new date. The visit of today has to be
// finished without touching the one of tomorrow.
test('the office says that somebody has finished who was at a visit when it was moved on', async () => {
  const id = idOf('job Riser replacement')
  await backend.sql(
    `update private.jobs set active = true, closed = false, scheduled_date = $2, lead_worker = $3, arrived_at = now(), work_done_at = null where id = $1`,
    [id, day(0), idOf('crew')],
  )
  // The date changes in a statement of its own, after the arrival is stored, so that the day being
  // left already has one.
  await backend.sql('update private.jobs set scheduled_date = $2 where id = $1', [id, day(1)])
  const page = await openPage(backend, 'dashboard.html#view-schedule', { as: 'office' })
  const there = page.locator(`#sched-days [data-drop="${day(0)}"] .stop`, { hasText: 'Riser replacement' })
  await there.getByText('On site since').waitFor()
  await there.getByRole('button', { name: 'Mark done' }).click()
  await there.getByText('Done').waitFor()
  // Marking the earlier day as done leaves the planned one as it was.
  await page.locator(`#sched-days [data-id="${id}"]`).getByText('not seen').waitFor()
  // The next test uses the same job and expects it without a day behind it.
  await backend.sql('delete from job_days where job_id = $1', [id])
})

test('on a phone a finger that rests on a visit takes it along', async () => {
  const id = idOf('job Riser replacement')
  await backend.sql('update private.jobs set active = true, scheduled_date = $2 where id = $1', [id, day(0)])
  const page = await openPage(backend, 'dashboard.html#view-schedule', { as: 'owner', ...PHONE })
  const card = page.locator(`#sched-days [data-id="${id}"]`)
  const cell = page.locator(`#sched-week [data-day="${day(4)}"]`)
  // Touches are sent through the browser's own protocol, so that holding, moving and lifting a
  // finger can be separate steps.
  const touch = await page.context().newCDPSession(page)
  const at = async (place: typeof card) => {
    await place.scrollIntoViewIfNeeded()
    const { x, y } = (await place.boundingBox())!
    return [{ x: x + 15, y: y + 15 }]
  }
  // Nothing is taken up from a board that is drawn anew just then: a finger tries again.
  const takeUp = async () => {
    try {
      await touch.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: await at(card) })
      await page.locator('.carried').waitFor({ timeout: 2000 })
      return true
    } catch {
      await touch.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] }).catch(() => {})
      return false
    }
  }
  await expect.poll(takeUp).toBe(true)
  // The board is read again meanwhile.
  const read = page.waitForResponse(/schedule_between/)
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await (await read).finished()
  // Half a second lets the answer be drawn, so that what follows shows whether the carried card
  // outlives a new board.
  await wait(500)
  // A finger is never quite still.
  const over = async () => {
    await touch.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: await at(cell) })
    return page.locator('[data-over]').count()
  }
  // Exactly one place may be marked as the target.
  await expect.poll(over).toBe(1)
  await touch.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await page.locator(`#sched-days [data-drop="${day(4)}"] [data-id="${id}"]`).waitFor()
})

// Finished but unbilled work of earlier days waits in a panel of its own and must not raise the
// number of what is past due.
test('a visit that was done on an earlier day is billed from the schedule, where it isn’t past due', async () => {
  const page = await openPage(backend, 'dashboard.html#view-schedule', { as: 'owner' })
  const pastDue = page.locator('#sched-figures .tile', { hasText: 'Past due' }).locator('b')
  // Waits for a digit, since the figure taken as the starting point below would otherwise be read
  // from an empty tile.
  await expect.poll(() => pastDue.innerText()).toMatch(/\d/)
  const before = await pastDue.innerText()
  await backend.sql(
    `insert into private.jobs (employer, name, customer_name, scheduled_date, work_done_at, contract_value)
     values ($1, 'Valve', 'Done two days ago', $2, now(), 90), ($1, 'Valve', 'Done yesterday', $3, now(), 90)`,
    [firm, day(-2), day(-1)],
  )
  await page.evaluate(() => window.__reloadSchedule!())
  const waiting = page.locator('#sched-tray .panel', { hasText: 'Done on earlier days — on no invoice' })
  const done = waiting.locator('.stop', { hasText: /Done (yesterday|two days ago)/ })
  // The more recent of the two comes first, which is also the one billed below.
  await done.first().getByText('Done yesterday').waitFor()
  expect([await done.count(), await pastDue.innerText()]).toEqual([2, before])
  await expectAccessible(page, '#view-schedule')
  // Somebody may have billed it by hand, on an invoice that doesn't name it.
  await backend.sql(
    `with known as (insert into customers (owner, name) values ($1, 'Done yesterday') returning id),
       served as (update private.jobs set customer_id = (select id from known) where customer_name = 'Done yesterday')
     insert into invoices (owner, number, customer_id, amount, issued_on) select $1, 'BY-HAND', id, 94.5, $2 from known`,
    [firm, day(0)],
  )
  const invoice = done.first().getByRole('button', { name: '→ Invoice' })
  await invoice.click()
  const question = page.getByRole('dialog', { name: 'Create an invoice for this visit?' })
  // The invoice made by hand names no job, so the page can't tell whether it covers this visit. It
  // lists number and amount and leaves the decision to the user.
  await question.getByText('Invoices to this customer since then that name no job: BY-HAND ($94.50).').waitFor()
  // Cancelling the question keeps the visit in the panel, so the same button can be pressed again.
  await question.getByRole('button', { name: 'Cancel' }).click()
  await invoice.click()
  await question.getByRole('button', { name: 'Create invoice' }).click()
  await page
    .getByRole('dialog', { name: /^Draft .+ created and auto-filled/ })
    .getByRole('button', { name: 'Cancel' })
    .click()
  // The draft was created before the last dialog opened. Cancelling that one therefore doesn't
  // bring the visit back.
  await expect.poll(() => done.count()).toBe(1)
})

// Covers three states in which "done" is taken back: with an invoice, with its draft deleted, and
// after the crew has added to the visit.
test('taking back that a visit was done leaves its invoice, and whatever the crew has done since', async () => {
  await backend.sql(
    `insert into private.service_schedules (employer, customer_name, frequency, weekday, start_date, price, auto_invoice, bill_period)
     values ($1, 'Billed at once', 'weekly', $2, $3, 80, true, 'per_visit')`,
    [firm, weekdayOf(day(0)), day(0)],
  )
  // The left join keeps a visit that is on no invoice, with `billed` as 0, instead of dropping it
  // from the result.
  const stored = () =>
    backend.sql(
      `select v.status, v.notes, count(b.*)::int as billed from service_visits v join private.service_schedules s on s.id = schedule_id
       left join billed_items b on b.record = v.id where s.customer_name = 'Billed at once' group by v.id`,
    )
  const page = await openPage(backend, 'dashboard.html#view-services', { as: 'owner' })
  await page.getByRole('tab', { name: 'Upcoming visits' }).click()
  const visit = page.locator('#svc-visits tr', { hasText: 'Billed at once' }).first()
  const finish = async () => {
    await visit.getByRole('button', { name: 'Mark done' }).click()
    await visit.getByText('✓ done').waitFor()
  }
  const undo = () => page.locator('.toast').getByRole('button', { name: 'Undo' }).last().click()
  await finish()
  await undo()
  await page.getByText('It has been billed: its invoice stays.').waitFor()
  await visit.getByText('scheduled').waitFor()
  // The visit is planned again, but its record stays, because the billed item points to it.
  expect(await stored()).toEqual([{ status: 'planned', notes: null, billed: 1 }])

  // Its draft is deleted while it is open, and the next one before it is: what is done anew is billed all the same.
  const deleteDraft = () =>
    backend.client('owner').from('invoices').delete().eq('customer_name', 'Billed at once').throwOnError()
  await deleteDraft()
  await finish()
  // Finishing it again bills it anew, although the draft of the first time was deleted in between.
  expect(await stored()).toEqual([{ status: 'done', notes: null, billed: 1 }])
  await deleteDraft()
  await undo()
  await visit.getByText('scheduled').waitFor()
  // This time the draft was gone before the undo, so nothing billed is left.
  expect(await stored()).toEqual([{ status: 'planned', notes: null, billed: 0 }])

  await backend.sql(`update service_visits set status = 'started', started_at = now() where visit_date = $1`, [day(0)])
  // The page has to know that the visit was started, or finishing it would already meet a changed
  // row.
  await page.reload()
  await page.getByRole('tab', { name: 'Upcoming visits' }).click()
  await finish()
  // The crew's note arrives after the office has marked the visit as done but before it presses
  // Undo. The undo must then be refused, or the note would be lost.
  await backend.sql(`update service_visits set completed_at = now(), notes = 'Mown' where visit_date = $1`, [day(0)])
  await undo()
  await page.getByText('somebody else was faster').waitFor()
  expect(await stored()).toEqual([{ status: 'done', notes: 'Mown', billed: 1 }])
})

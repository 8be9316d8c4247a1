/*
 * Drives the worker's page in a real browser against one running backend, and checks both what the
 * page shows and what the database holds afterwards. The tests share that backend, so rows an
 * earlier test inserts or changes are still there for a later one, unless it removes them. Lost
 * signal is played either by aborting chosen requests or by taking the browser offline; a reload
 * then shows what the phone kept by itself. Calls to flushSync stand where a test sends the
 * waiting work at a moment of its own choosing.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { day, firm, firstOfMonth, idOf, known } from '../../../backend/seed/world'
import { keepDays, startBackend, type TestBackend } from '../../../tests/backend'
import { loseNextAnswer, type OpenOptions, openPage, PHONE } from '../../../tests/browser'

let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend()
  await keepDays(backend)
  await backend.sql(
    `update client_settings set industry_pack = 'cleaning', worker_can_invoice = true where client_id = $1`,
    [firm],
  )
  // The first test counts the drafts of this job and expects exactly one, so an invoice that is
  // already there would spoil the count.
  await backend.sql('delete from invoices where job_id = $1', [known.visit.id])
  await backend.sql('update customers set sms_consent = true')
  // The printed record in the first test takes its "Plumbing — Leak repair" from these two
  // columns. The inner select may find one row at most, or Postgres refuses the update.
  await backend.sql(
    `update private.jobs j set (trade_key, trade_service_id) = (select trade_key, id from trade_services where label_en = 'Leak repair')
     where id = $1`,
    [known.visit.id],
  )
})
// If the start fails, backend is still undefined here; the question mark keeps that first error
// from being joined by a second one.
afterAll(() => backend?.close())

/**
 * The position is only a starting point. The first test moves it by 0.04 degrees north and 0.07
 * west, some 6 to 7 km, so that there is a drive to log.
 */
const options: OpenOptions = {
  as: 'crew',
  permissions: ['geolocation'],
  geolocation: { latitude: 51.03, longitude: -114.05 },
  ...PHONE,
}
/**
 * It goes in as a GIF, yet the round below expects a JPEG data URL in the database, so the page
 * has to convert what it is given.
 */
const photo = {
  name: 'sink.gif',
  mimeType: 'image/gif',
  buffer: Buffer.from('R0lGODlhAQABAAAAACwAAAAAAQABAAA=', 'base64'),
}

test('a job is done stage by stage, its report survives a failure, and the office gets the draft', async () => {
  const page = await openPage(backend, 'worker.html#view-schedule', {
    ...options,
    expectedErrors: /Failed to load resource/,
  })
  const card = page.locator(`#sched-root [data-id="${known.visit.id}"]`)
  // A locator is looked up anew at each use, so this one constant serves whichever dialog is open
  // at the time.
  const dialog = page.locator('dialog[open]')
  const press = (name: string) => card.getByRole('button', { name }).click()
  await press('On my way')
  await page.locator('.toast', { hasText: 'Customer texted' }).waitFor()
  // The phone has to move between leaving and arriving, and before the second press, since the
  // question about the drive follows from that press.
  await page.context().setGeolocation({ latitude: 51.07, longitude: -114.12 })
  await press("I've arrived")
  await dialog.getByText('Log this drive?').waitFor()
  await dialog.getByRole('button', { name: 'Continue' }).click()
  await dialog.getByLabel('Condition on arrival').fill('sink is full')
  await dialog.getByRole('button', { name: 'Tidy my note' }).click()
  // The tidied text arrives some time after the click, so the field is asked repeatedly until
  // "sink is full" has become "Sink is full."
  await expect.poll(() => dialog.getByLabel('Condition on arrival').inputValue()).toBe('Sink is full.')
  // Without signal it is filed on the phone, which knows so when the app opens anew.
  const unheard = /rpc\/(worker_visit_report|crew_start)/
  await page.route(unheard, (route) => route.abort())
  await dialog.getByRole('button', { name: 'Save & start' }).click()
  // Both calls are aborted by now, so "started" can't rest on an answer from them; after the
  // reload below it has to come from what the phone stored.
  await card.getByRole('button', { name: 'started' }).waitFor()
  await page.reload()
  await card.getByRole('button', { name: 'started' }).waitFor()
  // A route is taken off again by the pattern it was set with, which is why the pattern has a
  // name.
  await page.unroute(unheard)
  await page.evaluate(() => window.WF.flushSync())

  await press('Done — wrap up')
  await dialog.getByLabel('What was done').fill('New faucet')
  // This time just the report is cut off. The rest of the backend can be reached, and the card
  // must still say that something is waiting, before and after a reload.
  await page.route('**/rpc/worker_visit_report', (route) => route.abort())
  await dialog.getByRole('button', { name: 'Save report' }).click()
  await card.getByText('Saved — will sync').waitFor()
  await page.reload()
  await card.getByText('Saved — will sync').waitFor()
  await card.getByRole('button', { name: 'My report' }).waitFor()
  await page.unroute('**/rpc/worker_visit_report')
  // The backend takes it, and its answer is lost.
  await loseNextAnswer(page, '**/rpc/worker_visit_report')
  await page.evaluate(() => window.WF.flushSync())
  // The first flush reaches the backend but never hears back, so the phone can't know that the
  // report was filed. The second one has to settle it without harm: the label goes, and the query
  // at the end still finds one drive and the same report.
  await page.evaluate(() => window.WF.flushSync())
  await card.getByText('Saved — will sync').waitFor({ state: 'detached' })
  await press('Invoice → office')
  await card.getByText('sent to office').waitFor()
  // The name of the trade is loaded separately and may not be there yet. Printing sooner could
  // give a record without "Plumbing".
  await page.waitForFunction(() => window.WF.workType?.line('plumbing') === 'Plumbing')
  await card.locator('[data-do="record"]').click()
  // The wait for the popup has to begin before the click is over, or a window that opens at once
  // would be missed.
  const [paper] = await Promise.all([page.waitForEvent('popup'), dialog.getByText('Print record').click()])
  await paper.getByText('Plumbing — Leak repair').waitFor()

  // In SQL a comparison with a missing time gives null, not true. So in_order being true also
  // proves that departure, arrival and end were all recorded, though two of the stages were first
  // filed on the phone.
  expect(
    await backend.sql(
      `select report, en_route_at <= arrived_at and arrived_at <= work_done_at as in_order,
        (select count(*)::int from mileage_logs where job_id = j.id) as drives,
        (select count(*)::int from invoices where job_id = j.id and status = 'draft') as drafts
      from private.jobs j where id = $1`,
      [known.visit.id],
    ),
  ).toEqual([{ report: { arrival_notes: 'Sink is full.', notes: 'New faucet' }, in_order: true, drives: 1, drafts: 1 }])
})

// Here the whole browser goes offline, instead of single calls being aborted. Start, ticks, note,
// photo and finish pile up on the phone, and no flushSync is called: coming back online has to be
// enough to send them.
test('a round is done without signal, and arrives in the order it was done', async () => {
  const page = await openPage(backend, 'worker.html#view-visits', {
    ...options,
    expectedErrors: /Failed to load resource/,
  })
  const stop = page.locator('#wv-root .visit', { hasText: 'Saffron House' }).first()
  await stop.getByText('At the door: Back door').waitFor()
  await page.context().setOffline(true)
  await stop.getByRole('button', { name: 'Start visit' }).click()
  await stop.getByText('Saved — will sync').waitFor()
  await stop.getByLabel('Bins emptied').check()
  await stop.getByLabel('Dusting').check()
  await stop.getByLabel('What did you do?').fill('Trap emptied')
  await stop.getByLabel('Completed photo').setInputFiles(photo)
  await page.getByRole('button', { name: 'Use original' }).click()
  await stop.getByRole('button', { name: 'Finish visit' }).click()
  // Two boxes were ticked above, out of a checklist of seven.
  await stop.getByText('2/7').waitFor()
  await stop.getByRole('button', { name: 'Undo' }).waitFor()

  await page.context().setOffline(false)
  // The label goes away once nothing is waiting any more. Reading the database before that could
  // find a visit that is started but not finished.
  await stop.getByText('Saved — will sync').waitFor({ state: 'detached' })
  // The hour keeps older visits of the same plan out of the result. The column pictured has three
  // outcomes: null without a photo, true for a JPEG kept in the row as a data URL, and false for a
  // photo noted in some other form. The JSON path lists the labels of the ticked items in the
  // order of the checklist.
  const visits = () =>
    backend.sql(
      `select status, started_at <= completed_at as in_order, notes, photo like 'data:image/jpeg%' as pictured, price,
        jsonb_path_query_array(checklist, '$[*] ? (@.d == true).t') as ticked
      from service_visits where schedule_id = $1 and completed_at > now() - interval '1 hour'`,
      [idOf('plan Saffron House Restaurant')],
    )
  expect(await visits()).toEqual([
    {
      status: 'done',
      in_order: true,
      notes: 'Trap emptied',
      pictured: true,
      price: null,
      ticked: ['Bins emptied & relined', 'Dusting completed'],
    },
  ])
  // Undo has to work on the server too: afterwards no visit completed within the hour may be left,
  // so that the second round below starts from nothing.
  await stop.getByRole('button', { name: 'Undo' }).click()
  await page.getByRole('dialog', { name: 'to Saffron House' }).getByRole('button', { name: 'Undo the visit' }).click()
  await stop.getByRole('button', { name: 'Start visit' }).waitFor()
  expect(await visits()).toEqual([])

  // The app is closed while a photo is on its way.
  await page.route('**/storage/v1/object/**', () => {})
  // The route above neither answers nor aborts, so an upload hangs for as long as the page lives.
  // An abort would be a failure the page could react to; this is a photo that never arrives.
  await stop.getByRole('button', { name: 'Start visit' }).click()
  await stop.getByLabel('Completed photo').setInputFiles(photo)
  await page.getByRole('button', { name: 'Use original' }).click()
  await stop.getByRole('button', { name: 'Finish visit' }).click()
  await stop.getByRole('button', { name: 'Undo' }).waitFor()
  // The visit counts as done although its photo is still under way: null means that the row has no
  // photo yet.
  expect(await visits()).toMatchObject([{ status: 'done', pictured: null }])
  await page.unroute('**/storage/v1/object/**')
  // The reload drops the hanging upload. What follows can succeed only if the phone kept the photo
  // and sends it again by itself.
  await page.reload()
  // False is the good outcome here: the row has a photo, and it isn't a data URL. Null would mean
  // that the photo was lost with the closed page.
  await expect.poll(visits).toMatchObject([{ status: 'done', pictured: false }])
})

test('a new release waits for the photos of a visit that are on no record yet', async () => {
  const page = await openPage(backend, 'worker.html#view-visits', options)
  // The filter asks for a visit that can still be skipped, because skipping is what lets go of the
  // photo at the end.
  const stop = page.locator('#wv-root .visit', { has: page.getByRole('button', { name: 'Skip' }) }).first()
  await stop.getByLabel('Before photo').setInputFiles(photo)
  // The preview shows that the page has taken the photo in. Without this wait the events below
  // could come before there is anything to protect.
  await stop.getByAltText('The photo you took').waitFor()
  let reloads = 0
  // A navigation request counts as 1 and any other as 0, so the sum stays at 0 as long as the page
  // isn't loaded again.
  page.on('request', (request) => void (reloads += Number(request.isNavigationRequest())))
  // The device's first worker takes over, then that of a new release.
  for (const _worker of [1, 2]) {
    // The event is dispatched by hand, so no second release has to be installed for the test.
    await page.evaluate(() => void navigator.serviceWorker.dispatchEvent(new Event('controllerchange')))
  }
  // No event tells that a reload did not happen. Some time has to pass before a count of zero says
  // anything.
  await page.waitForTimeout(3500)
  expect(reloads).toBe(0)
  // Listening starts before the click, as the reload may follow at once. Skipping the visit leaves
  // no photo to wait for, and the reload that was held back has to come now.
  const reloaded = page.waitForEvent('load')
  await stop.getByRole('button', { name: 'Skip' }).click()
  await reloaded
})

test('what the office plans meanwhile is there when the phone is taken out again', async () => {
  const page = await openPage(backend, 'worker.html#view-schedule', options)
  await page.locator('#sched-root').getByText('Your job sites').waitFor()
  // From here on the page's time is in the hands of the test, so ten minutes pass in an instant;
  // "10:00" is read as minutes and seconds.
  await page.clock.install()
  // Before the visit is planned: it may be another day by then.
  await page.clock.fastForward('10:00')
  // The date is asked of the page, not of the test's own clock, so the job surely falls on the day
  // that the page calls today.
  await backend.sql(
    `insert into private.jobs (employer, name, lead_worker, scheduled_date) values ($1, 'Burst pipe', $2, $3)`,
    [firm, idOf('crew'), await page.evaluate(() => window.WF._ymd())],
  )
  // Nothing is reloaded: the page is merely told that its visibility changed, and has to fetch the
  // new job because of that. The job has no hour, hence "Any time".
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await page.locator('#sched-root .visit', { hasText: 'Burst pipe' }).getByText('Any time').waitFor()
})

test('the month shows what was left behind, and its reports are finished there', async () => {
  const page = await openPage(backend, 'worker.html#view-schedule', options)
  const month = page.locator('#wk-month')
  // The second time the phone knows it all before it asks.
  for (const time of ['first', 'second']) {
    // The first pass ends with a reload, so the second opens the month with whatever the first one
    // left on the phone, and must show its days just the same.
    await page.getByRole('button', { name: 'Month view' }).click()
    await month.locator('[data-day]').first().waitFor()
    if (time === 'first') await page.reload()
  }
  // Work that is done but has no report is what makes the card offer "Finish report". It is dated
  // to the first of the month, which the month view shows whatever today is.
  const [{ id }] = (await backend.sql(
    `insert into private.jobs (employer, name, lead_worker, scheduled_date, work_done_at) values ($1, 'Toilet seat', $2, $3, now()) returning id`,
    [firm, idOf('crew'), firstOfMonth(0)],
  )) as [{ id: string }]
  await page.reload()
  await page.getByRole('button', { name: 'Month view' }).click()
  await month.locator(`[data-day="${firstOfMonth(0)}"]`).click()
  const job = month.locator(`[data-id="${id}"]`)
  await job.getByRole('button', { name: 'Finish report' }).click()
  await page.getByLabel('extras used').fill('Wax ring')
  await page.getByRole('button', { name: 'Save report' }).click()
  // The button changes its name once the report is in, which shows that the month was drawn again
  // after saving.
  await job.getByRole('button', { name: 'My report' }).waitFor()
})

// The job is finished today and then moved to tomorrow, so one id stands for two days. Today's
// report must reach the row in job_days, while the job itself, now tomorrow's visit, stays without
// one.
test('whoever was there reports of their day also once the next one is planned, with and without signal', async () => {
  const [{ id }] = (await backend.sql(
    `insert into private.jobs (employer, name, lead_worker, scheduled_date, work_done_at) values ($1, 'Two bathrooms', $2, $3, now()) returning id`,
    [firm, idOf('crew'), day(0)],
  )) as [{ id: string }]
  await backend.sql('update private.jobs set scheduled_date = $2 where id = $1', [id, day(1)])
  const page = await openPage(backend, 'worker.html#view-schedule', {
    ...options,
    expectedErrors: /Failed to load resource/,
  })
  // The id alone would match the cards of both days; data-day picks the one of today.
  const card = page.locator(`#sched-root [data-id="${id}"][data-day="${day(0)}"]`)
  await card.getByRole('button', { name: 'Finish report' }).click()
  await page.getByLabel('What was done').fill('Tiled the first')
  // Nothing has been saved at this point, so the text found after the reload comes from a draft on
  // the phone.
  await page.reload()
  await card.getByRole('button', { name: 'Finish report' }).click()
  expect(await page.getByLabel('What was done').inputValue(), 'typed before the app was closed').toBe('Tiled the first')
  await page.getByRole('button', { name: 'Save report' }).click()
  await page.route('**/rpc/worker_visit_report', (route) => route.abort())
  await card.getByRole('button', { name: 'My report' }).click()
  await page.getByLabel('extras used').fill('Grout')
  await page.getByRole('button', { name: 'Save report' }).click()
  // The dialog has to be gone before the card is pressed again, or the next steps could read the
  // field of the old one and prove nothing.
  await page.locator('dialog[open]').waitFor({ state: 'detached' })
  // The office can be read, and doesn't have it yet.
  for (const app of ['still open', 'opened again']) {
    // Only the filing of reports is cut off. The server still answers with the report that lacks
    // "Grout", and the unsent one on the phone has to win over it, in the open page and after a
    // reload.
    if (app === 'opened again') await page.reload()
    await card.getByRole('button', { name: 'My report' }).click()
    expect(await page.getByLabel('extras used').inputValue(), app).toBe('Grout')
    await page.getByRole('button', { name: 'Cancel' }).click()
  }
  // Today's report must not use up tomorrow's visit, which still begins with its first stage.
  await page.locator(`#sched-root [data-id="${id}"]`).getByRole('button', { name: 'On my way' }).waitFor()
  await page.unroute('**/rpc/worker_visit_report')
  await page.evaluate(() => window.WF.flushSync())
  // The join gives both places side by side: next is the report on the job, the other one belongs
  // to the finished day. What was typed under "extras used" is stored as materials.
  const reports = () =>
    backend.sql(
      'select j.report as next, d.report from private.jobs j join job_days d on job_id = j.id where j.id = $1',
      [id],
    )
  await expect.poll(reports).toEqual([{ next: null, report: { notes: 'Tiled the first', materials: 'Grout' } }])
})

test('what was written at the end of a day is kept for that day when the work goes on on another one', async () => {
  // Somebody arrived yesterday and never finished, so the card of that day still offers to wrap
  // up.
  const [{ id }] = (await backend.sql(
    `insert into private.jobs (employer, name, lead_worker, scheduled_date, arrived_at) values ($1, 'Three bathrooms', $2, $3, now() - interval '1 day') returning id`,
    [firm, idOf('crew'), day(-1)],
  )) as [{ id: string }]
  const page = await openPage(backend, 'worker.html#view-schedule', options)
  const cards = page.locator(`#sched-root [data-id="${id}"]`)
  await cards.getByRole('button', { name: 'Done — wrap up' }).click()
  // The text is typed but not saved. The draft has to stay tied to yesterday, though the job
  // carries today's date when the page opens again.
  await page.getByLabel('What was done').fill('Tiled the first')
  // The phone closes the app, and the office plans today.
  await backend.sql('update private.jobs set scheduled_date = $2 where id = $1', [id, day(0)])
  await page.reload()
  await page
    .locator(`#sched-root [data-id="${id}"][data-day="${day(-1)}"]`)
    .getByRole('button', { name: 'Finish report' })
    .click()
  expect(await page.getByLabel('What was done').inputValue()).toBe('Tiled the first')
})

test('whoever forgot to finish yesterday has today’s visit before them, and ends that day with its report or without one', async () => {
  // One statement sets up both days: the job itself is planned for today, and a row in job_days
  // says that the same person arrived yesterday and hasn't finished.
  const [{ id }] = (await backend.sql(
    `with visit as (insert into private.jobs (employer, name, lead_worker, scheduled_date) values ($1, 'Long drain', $2, $3) returning *)
     insert into job_days (employer, job_id, scheduled_date, lead_worker, arrived_at) select employer, id, $4, lead_worker, now() - interval '1 day' from visit
     returning job_id as id`,
    [firm, idOf('crew'), day(0), day(-1)],
  )) as [{ id: string }]
  const page = await openPage(backend, 'worker.html#view-schedule', options)
  const cards = page.locator(`#sched-root [data-id="${id}"]`)
  // Order matters here: today's card has to come first, and the unfinished day last.
  await cards.first().getByRole('button', { name: 'On my way' }).waitFor()
  await cards.last().getByRole('button', { name: 'Finish report' }).click()
  await page.getByText('visit is still marked done').waitFor()
  // Cancelling leaves out the report but not the end of the day, as the dialog has just said. The
  // query then has to find yesterday done and today untouched.
  await page.getByRole('button', { name: 'Cancel' }).click()
  const done = () =>
    backend.sql(
      `select j.work_done_at is not null as today, d.work_done_at is not null as yesterday
       from private.jobs j join job_days d on job_id = j.id where j.id = $1`,
      [id],
    )
  await expect.poll(done).toEqual([{ today: false, yesterday: true }])
})

test('a visit that was given to a colleague is still finished by whoever is there, each with a report of their own', async () => {
  const [{ id }] = (await backend.sql(
    `insert into private.jobs (employer, name, lead_worker, scheduled_date, arrived_at) values ($1, 'Burst pipe', $2, $3, now()) returning id`,
    [firm, idOf('crew'), day(0)],
  )) as [{ id: string }]
  // The crew member has arrived before the job goes to the lead. A colleague's note is then put on
  // the job, where a form that mixed the two up would find it.
  await backend.sql('update private.jobs set lead_worker = $2 where id = $1', [id, idOf('lead')])
  await backend.sql(
    `update private.jobs set report = '{"notes": "Brought the parts"}', report_at = now() where id = $1`,
    [id],
  )
  const page = await openPage(backend, 'worker.html#view-schedule', options)
  const card = page.locator(`#sched-root [data-id="${id}"]`)
  await card.getByRole('button', { name: 'Done — wrap up' }).click()
  // The field must be empty: showing "Brought the parts" would let one person overwrite the words
  // of another.
  expect(await page.getByLabel('What was done').inputValue()).toBe('')
  await page.getByLabel('What was done').fill('Shut the water off')
  await page.getByRole('button', { name: 'Save report' }).click()
  await card.getByRole('button', { name: 'My report' }).click()
  expect(await page.getByLabel('What was done').inputValue()).toBe('Shut the water off')
  // The job belongs to the lead now, so it keeps the lead's report and stays open. The crew
  // member's report and end of work must not show up in these columns.
  expect(await backend.sql('select report, work_done_at from private.jobs where id = $1', [id])).toEqual([
    { report: { notes: 'Brought the parts' }, work_done_at: null },
  ])
})

test('whoever comes knows what the customer wrote who asked for the visit, also without signal', async () => {
  // The job gets a customer name other than the one in the request, to show which of them is
  // displayed. The angle brackets in name and message have to come out as plain text, not as
  // markup.
  await backend.sql(
    `with asked as (insert into quote_requests (owner, customer_name, email, service, message)
       values ($1, 'Ann Roy', 'ann@home.test', 'Faucet', $2) returning id)
     update private.jobs set source_quote_id = asked.id, customer_name = 'Ann <Lee>' from asked where jobs.id = $3`,
    [firm, '📅 Preferred: 2030-05-04 · Morning\nGate code <b>4471</b>\nDog in the yard', known.visit.id],
  )
  // The phone takes it along before anybody looks at the schedule.
  const page = await openPage(backend, 'worker.html', { ...options, expectedErrors: /Failed to load/ })
  // It looks through whatever localStorage holds, under any key, so it serves both to see the
  // message arrive and to see it gone after logging out.
  const onPhone = () => page.evaluate(() => Object.values(localStorage).join().includes('Dog in the yard'))
  await expect.poll(onPhone).toBe(true)
  await page.route('**/rest/v1/**', (route) => route.abort())
  // The pattern replaces the part from # on, or matches the empty end and appends there if there
  // is none. Going to the same address with another # doesn't load the page anew, so the reload is
  // needed as well.
  await page.goto(page.url().replace(/#.*|$/, '#view-schedule'))
  await page.reload()
  const papers = page.locator(`#sched-root [data-id="${known.visit.id}"] details`)
  await papers.getByText('Project documents').click()
  // The first line is the name on the job, not "Ann Roy" from the request. The date 2030-05-04 is
  // written out as May 4, 2030, and the tags stand there as they were typed.
  expect(await papers.locator('p').innerText()).toBe(
    'Ann <Lee>\n📅 Preferred: May 4, 2030 · Morning\nGate code <b>4471</b>\nDog in the yard',
  )

  await page.locator('#menu-toggle').click()
  await page.getByRole('button', { name: 'Log out' }).click()
  await page.waitForURL('**/app/index.html')
  // After logging out, nothing the customer wrote may stay behind on the phone.
  expect(await onPhone()).toBe(false)
})

test('the crew has the notes and files that the office keeps with their jobs, the notes also without signal', async () => {
  const file_path = `${firm}/job_${known.project.id}/1_plan.gif`
  const office = backend.client('office')
  await office.storage.from('project-docs').upload(file_path, photo.buffer, { contentType: photo.mimeType })
  // The row names the file by the path it was uploaded to. The brackets in its name check that the
  // button shows them literally.
  const file = { employer: firm, job_id: known.project.id, kind: 'file', file_path, file_name: 'Plan <2>.gif' }
  await office.from('project_docs').insert(file).throwOnError()
  const page = await openPage(backend, 'worker.html#view-schedule', { ...options, expectedErrors: /Failed to load/ })
  const card = page.locator('#sched-root .visit', { hasText: known.project.name })
  await card.getByText('Project documents').click()
  const opened = page.waitForEvent('popup')
  await card.getByRole('button', { name: 'Plan <2>.gif' }).click()
  await (await opened).locator('img').waitFor()
  await page.route('**/rest/v1/**', (route) => route.abort())
  // As on a phone that had no room for a copy.
  const copy = await page.evaluate(async () => {
    // The stored papers are taken out and handed back to the test, and the schedule is drawn again
    // without them. Since the data calls are aborted too, the note has to survive without that
    // copy.
    const [key, text] = Object.entries(localStorage).find(([key]) => key.includes('papers'))!
    localStorage.removeItem(key)
    await window.WF.renderSchedule!()
    return [key, text] as const
  })
  await card.getByText('Gate 4471').waitFor()
  // The copy goes back in, because the page after the reload has nothing else to read the notes
  // from.
  await page.evaluate(([key, text]) => localStorage.setItem(key, text), copy)
  await page.reload()
  await card.getByText('Project documents').click()
  await card.getByText('Gate 4471').waitFor()

  // Where they take more room than the phone has, it still knows the jobs.
  await backend.sql(`update project_docs set note = repeat('Minutes ', 700000) where job_id = $1 and kind = 'note'`, [
    known.project.id,
  ])
  // The note now has 8 × 700,000 = 5,600,000 characters, more than the roughly 5.2 million that
  // localStorage holds in Chromium. The new phase tells a fresh copy of the jobs from an old one:
  // "Phase 4" without signal proves that the jobs were stored although the papers didn't fit.
  await backend.sql(`update private.jobs set phase = 4 where id = $1`, [known.project.id])
  await page.unroute('**/rest/v1/**')
  await page.reload()
  await card.getByText('Phase 4').waitFor()
  await page.route('**/rest/v1/**', (route) => route.abort())
  await page.reload()
  await card.getByText('Phase 4').waitFor()

  // Nor do they stay in its way, once they have filled it.
  await backend.sql(`update project_docs set note = repeat('Minutes ', 300000) where job_id = $1 and kind = 'note'`, [
    known.project.id,
  ])
  await page.unroute('**/rest/v1/**')
  await page.reload()
  // The length is undefined while there is no copy, and the poll goes on. The note now has 8 ×
  // 300,000 = 2,400,000 characters, which fits, so more than two million means that the new papers
  // are stored.
  const papers = () =>
    page.evaluate(() => Object.entries(localStorage).find(([key]) => key.includes('papers'))?.[1].length)
  await expect.poll(papers).toBeGreaterThan(2_000_000)
  await page.evaluate(() => {
    // Sizes are halved from 4,000,000 down to about 1,950. Whatever doesn't fit throws and is
    // skipped, so at the end there is room for some two thousand characters at most.
    for (let size = 4_000_000; size > 1000; size /= 2) {
      try {
        localStorage.setItem(`filler ${size}`, 'A'.repeat(size))
      } catch {}
    }
  })
  // Fifty more projects make the list of jobs longer than the little room that is left. The new
  // phase can be kept only if something else gives way.
  await backend.sql(
    `insert into private.jobs (employer, name) select $1, 'Another project ' || n from generate_series(1, 50) n`,
    [firm],
  )
  await backend.sql(`update private.jobs set phase = 5 where id = $1`, [known.project.id])
  await page.reload()
  await card.getByText('Phase 5').waitFor()
  await page.route('**/rest/v1/**', (route) => route.abort())
  await page.reload()
  // Seen without the data calls, "Phase 5" shows that the larger list was stored in spite of the
  // full storage.
  await card.getByText('Phase 5').waitFor()
})

test('the schedule has its tasks without signal, however many photos customers sent', async () => {
  // Four photos of 1,900,000 characters make 7,600,000, more than localStorage takes. The tasks
  // can be kept for later only if their photos don't have to go in with them.
  await backend.sql(
    `insert into worker_tasks (employer, title, status, origin, worker, due_date, photo_before)
     select $1, 'Request ' || n, 'open', 'client', $2, current_date + 1, 'data:image/jpeg;base64,' || repeat('A', 1900000) from generate_series(1, 4) n`,
    [firm, idOf('crew')],
  )
  const page = await openPage(backend, 'worker.html#view-schedule', { ...options, expectedErrors: /Failed to load/ })
  await page.locator('#sched-root').getByText('Request 4').waitFor()
  await page.route('**/rest/v1/**', (route) => route.abort())
  await page.reload()
  await page.locator('#sched-root').getByText('Request 4').waitFor()
  // The backend is shared by the tests, so these heavy rows are removed again.
  await backend.sql(`delete from worker_tasks where title like 'Request %'`)
})

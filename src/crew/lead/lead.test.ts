/*
 * Drives the crew lead's views in a browser against a test backend and checks the stored rows as
 * well as what the page shows. The tests share one backend and run in order, so rows that one
 * leaves are there for the next, and some clear a table or restore a job for that reason. Several
 * hold, refuse or lose a request on purpose, to see what the forms do with late and failed
 * answers. Two work without a page and ask the backend directly as different people, for rules
 * that have to hold whatever the interface offers.
 */
import type { Route } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { crewWithoutLogin, firm, idOf, known } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { loseNextAnswer, openPage, PHONE, tellTime } from '../../../tests/browser'

let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend()
  // Later expectations compare change_orders and site_logs as whole tables, so rows that are
  // already there have to go first.
  await backend.sql('delete from punch_items')
  await backend.sql('delete from change_orders')
  await backend.sql('delete from site_logs')
  await backend.sql(`insert into punch_items (employer, job_id, title) values ($1, $2, 'Caulk the tub')`, [
    firm,
    known.project.id,
  ])
  // A client's request that has no worker yet. The first test gives it one and expects its status
  // to go from triage to open.
  await backend.sql(
    `insert into worker_tasks (employer, job_id, title, status, origin, priority) values ($1, $2, 'No hot water', 'triage', 'client', 'critical')`,
    [firm, known.project.id],
  )
})
// The backend is undefined if its start failed, and the cleanup shouldn't add an error of its own.
afterAll(() => backend?.close())

test('a crew lead runs the crew from a phone', async () => {
  const page = await openPage(backend, 'worker.html#view-crew', { as: 'lead', ...PHONE })
  const list = page.locator('#crew-list')
  const ok = () => page.locator('.dlg-ok').click()
  // Bound to the known job, so that the same name under another job can't match.
  const member = (name: string) => list.locator(`[data-job="${known.project.id}"]`, { hasText: name })
  await member('Sam Okafor').waitFor()
  await expectAccessible(page, '#view-crew')

  // Takes the first such button on the page and so counts on the known job coming first, as Lena
  // is awaited there.
  await list.getByRole('button', { name: 'Add crew member' }).first().click()
  await page.selectOption('#dlg-worker', crewWithoutLogin.lena.id)
  await ok()
  await member('Lena Fuchs').getByRole('button', { name: 'Task for' }).click()
  await page.getByLabel('Task name').fill('Test the boiler')
  // The empty line and the stray spaces are deliberate: two steps, "Gauge on" and "Purge", are
  // expected in the record.
  await page.getByLabel('Field steps').fill('Gauge on\n\n Purge ')
  await page.getByRole('button', { name: 'Dispatch task' }).click()
  await page.getByText('Task dispatched to Lena Fuchs').waitFor()
  // The dialog closes itself shortly after the success message. Until then it lies over the list
  // that is used next.
  await page.locator('#qt-modal').waitFor({ state: 'hidden' })

  await page.getByLabel('Crew member for No hot water').selectOption(idOf('crew'))
  await page.getByRole('button', { name: 'Dispatch to phone' }).click()
  // The heading goes once no request is left to hand out.
  await page.getByText('Pending client requests').waitFor({ state: 'detached' })
  // Marking the work done isn't the end of it: the lead then opens its record and verifies it, and
  // the row has to say so.
  await list.getByRole('button', { name: 'Mark done: Caulk the tub' }).click()
  await list.getByRole('button', { name: 'Record of Caulk the tub' }).click()
  await page.getByRole('button', { name: 'Verify — done right' }).click()
  await list.locator('tr', { hasText: 'Caulk the tub' }).getByText('verified').waitFor()

  await member('Lena Fuchs').getByTitle('Remove from this job').click()
  await ok()
  await member('Lena Fuchs').waitFor({ state: 'detached' })

  // The phone lies on the table while the crew goes home.
  await backend.sql(
    `insert into time_entries (employer, worker, clock_in, clock_out, task_notes)
     values ($1, $2, now() - interval '8 hours', now(), 'Hung the last door')`,
    [firm, idOf('crew')],
  )
  // The entry went straight into the database, so the page knows nothing of it. Coming back online
  // has to make it read again without a reload.
  await page.evaluate(() => void window.dispatchEvent(new Event('online')))
  await page.locator('#crew-list .strip', { hasText: /to approve/ }).waitFor()
  await page.evaluate(() => window.__showView?.('view-crewtime'))
  await page.locator('#crewtime-list').getByText('Hung the last door').waitFor()

  const tasks = await backend.sql(
    `select title, worker, status, steps, created_by from worker_tasks where title in ('Test the boiler', 'No hot water') order by title`,
  )
  // Lena was taken off the job after she got her task, and the task is still hers. The order is
  // that of the titles, so the client's request comes first.
  expect(tasks).toMatchObject([
    { title: 'No hot water', worker: idOf('crew'), status: 'open' },
    {
      worker: crewWithoutLogin.lena.id,
      created_by: idOf('lead'),
      steps: [
        { t: 'Gauge on', d: false },
        { t: 'Purge', d: false },
      ],
    },
  ])
})

test('a daily report is filed once, though its change request took a second try', async () => {
  const page = await openPage(backend, 'worker.html#view-logs', {
    as: 'lead',
    expectedErrors: /Failed to load resource/,
    ...PHONE,
  })
  // Begun in the evening and sent the next morning.
  await tellTime(page, new Date(Date.now() - 24 * 3_600_000).toISOString())
  // Has the page start under the clock that was just set.
  await page.reload()
  await page.getByRole('button', { name: 'New daily log', exact: true }).click()
  await page.selectOption('#dr-project-sel', known.project.id)
  await page.locator('#dr-labor [name="hours"]').first().fill('7.5')
  // The empty line between the two is expected to be gone from the stored report.
  await page.locator('#dr-work').fill('Hung the drains\n\nTested them')
  const photo = Buffer.from('R0lGODlhAQABAAAAACwAAAAAAQABAAA=', 'base64')
  // The space in the name matters: the stored path has to end in wall_1.gif.
  await page.setInputFiles('#dr-photos', { name: 'wall 1.gif', mimeType: 'image/gif', buffer: photo })
  await page.getByLabel('Client change request?').check()
  await page.getByLabel('What extra work was requested?').fill('Move the sink')
  await expectAccessible(page, '#view-logs')
  // Only the sending is refused. Reading change requests goes on working, so the failure is
  // confined to the one step.
  await page.route('**/rest/v1/change_orders*', (route) =>
    route.request().method() === 'POST'
      ? route.fulfill({ status: 500, json: { message: 'out of order' } })
      : route.continue(),
  )
  await page.getByRole('button', { name: 'Submit report' }).click()
  // The report itself is stored by now. What follows may send the change request only, or the
  // report would be there twice.
  await page.getByText("Report submitted, but the change request didn't file (out of order)").waitFor()
  await page.unroute('**/rest/v1/change_orders*')
  await page.getByRole('button', { name: 'Send the change request again' }).click()
  const logs = (text: string) => page.locator('#logs-list [data-of]', { hasText: text })
  await logs('Hung the drains').waitFor()

  // The page's clock is a day behind that of the database. A date taken from the page gives
  // days_ago 1; one set while storing would give 0.
  const reports = await backend.sql(
    'select wf.today(employer) - log_date as days_ago, job_id, work_done, labor, photos, change_request from site_logs',
  )
  // Compares the whole table, so a second copy of the report would fail here too. The hours typed
  // as "7.5" come back as a number.
  expect(reports).toEqual([
    {
      days_ago: 1,
      job_id: known.project.id,
      work_done: 'Hung the drains\nTested them',
      labor: [expect.objectContaining({ hours: 7.5, task: 'Layout' })],
      photos: [expect.stringMatching(new RegExp(`^${firm}/job_${known.project.id}/log_\\d+_\\d+_wall_1.gif$`))],
      change_request: true,
    },
  ])
  // The refused first try must leave nothing behind: one request, with the typed text as its
  // title.
  expect(await backend.sql('select title, status, created_by from change_orders')).toEqual([
    { title: 'Move the sink', status: 'pending_field', created_by: idOf('lead') },
  ])

  const filter = page.getByLabel(`Filter ${known.project.name}`)
  // count() doesn't wait, so this has meaning only because the report was seen in the list before.
  // One report alone gets no filter.
  expect(await filter.count()).toBe(0)
  // Copies employer, job and author from the single report there is, which makes exactly one more.
  await backend.sql(
    "insert into site_logs (employer, job_id, created_by, work_done) select employer, job_id, created_by, 'Closed the roof' from site_logs",
  )
  await page.reload()
  // The filter is there now that the job has two reports. "roof" occurs in the new one only, so
  // the other has to disappear.
  await filter.fill('roof')
  await logs('Hung the drains').waitFor({ state: 'hidden' })
})

test('a daily report that is changed after a lost answer still goes out, and its change request with it', async () => {
  const page = await openPage(backend, 'worker.html#view-logs', { as: 'lead', expectedErrors: /site_logs/, ...PHONE })
  await page.getByRole('button', { name: 'New daily log', exact: true }).click()
  await page.selectOption('#dr-project-sel', known.project.id)
  await page.locator('#dr-work').fill('Poured the slab')
  await page.getByLabel('Client change request?').check()
  await page.getByLabel('What extra work was requested?').fill('Second drain')
  // The report reaches the database, but the page never hears of it and can't tell whether it was
  // stored.
  await loseNextAnswer(page, /site_logs/)
  const submit = page.getByRole('button', { name: 'Submit report' })
  await submit.click()
  await page.getByText('the connection dropped').waitFor()
  // The changed text makes this more than a repetition of the first try.
  await page.locator('#dr-work').fill('Poured the slab and cured it')
  await submit.click()
  await page.getByText('Report submitted ✓').waitFor()
  const stored = await backend.sql(`select work_done from site_logs where work_done like 'Poured%' order by work_done`)
  // Both versions are kept. Had the second been taken for the first one sent again, the correction
  // would be lost without a word.
  expect(stored.map(({ work_done }) => work_done)).toEqual(['Poured the slab', 'Poured the slab and cured it'])
  // The change request goes with the try that was answered, and there is one of it despite two
  // submits.
  expect(await backend.sql(`select title from change_orders where title = 'Second drain'`)).toHaveLength(1)
})

test('a report whose photos take their time stays what it was when it was sent, and none is lost', async () => {
  // The last expectation compares the whole table, so the reports of the earlier tests have to go.
  await backend.sql('delete from site_logs')
  const expectedErrors = /Failed to load resource/
  const page = await openPage(backend, 'worker.html#view-logs', { as: 'lead', expectedErrors, ...PHONE })
  const write = async (work: string) => {
    await page.getByRole('button', { name: 'New daily log', exact: true }).click()
    await page.locator('#dr-work').fill(work)
  }
  await write('Poured the slab')
  const photo = Buffer.from('R0lGODlhAQABAAAAACwAAAAAAQABAAA=', 'base64')
  await page.setInputFiles('#dr-photos', { name: 'slab.gif', mimeType: 'image/gif', buffer: photo })
  // Submits, waits until the matching request is under way, and cancels the form while that
  // request hangs. The caller gets the route and decides how it ends. The route is set up before
  // the click, as the request could otherwise slip through.
  const leaveWhileSending = async (what: string) => {
    const held = new Promise<Route>((resolve) => page.route(what, resolve, { times: 1 }))
    await page.getByRole('button', { name: 'Submit report' }).click()
    const request = await held
    await page.locator('#dr-cancel').click()
    return request
  }
  // The first report is held at its photo, before its own row is written.
  const upload = await leaveWhileSending('**/storage/v1/object/project-docs/**')
  // A second report is begun in the same form while the first still waits for its upload.
  await write('Framed the walls')
  await upload.continue()
  // The form belongs to the second report by now, so the success of the first is told in a toast.
  await page.locator('.toast', { hasText: 'Report submitted ✓' }).waitFor()

  // This time the report's own row is held, and then refused after the form was left.
  const refused = await leaveWhileSending('**/rest/v1/site_logs*')
  await refused.fulfill({ status: 500, json: { message: 'out of order' } })
  await page.locator('#dr-msg', { hasText: "Couldn't submit: out of order" }).waitFor()
  // The refused report is back in the form with its text, so it can be sent again without typing.
  expect(await page.inputValue('#dr-work')).toBe('Framed the walls')
  await page.getByRole('button', { name: 'Submit report' }).click()
  await page.locator('#logs-list [data-of]', { hasText: 'Framed the walls' }).waitFor()
  // The cardinality of a null array is null, which tells a report without photos from one with a
  // photo. The slab's photo must not turn up with the walls.
  const reports = await backend.sql('select work_done, cardinality(photos) as photos from site_logs order by work_done')
  expect(reports).toEqual([
    { work_done: 'Framed the walls', photos: null },
    { work_done: 'Poured the slab', photos: 1 },
  ])
})

test('a change request that is sent without one of its photos is sent, and its button rests until the next one', async () => {
  const page = await openPage(backend, 'worker.html#view-changes', {
    as: 'lead',
    expectedErrors: /Failed to load/,
    ...PHONE,
  })
  const begin = () => page.getByRole('button', { name: 'New change request', exact: true }).click()
  await begin()
  // Name and scope are the two fields that the form insists on.
  await page.locator('#cr-by').fill('Mrs Hill')
  await page.locator('#cr-scope').fill('Move the stove')
  const photo = Buffer.from('R0lGODlhAQABAAAAACwAAAAAAQABAAA=', 'base64')
  await page.setInputFiles('#cr-photos', { name: 'stove.gif', mimeType: 'image/gif', buffer: photo })
  // Fails one upload only; the request itself goes through.
  await page.route('**/storage/v1/object/project-docs/**', (route) => route.abort(), { times: 1 })
  await page.locator('#cr-send').click()
  await page.locator('#cr-msg', { hasText: "1 photo wasn't sent" }).waitFor()
  // The request is stored although the message is a warning, so a second press must not be
  // possible.
  expect(await page.locator('#cr-send').isDisabled()).toBe(true)
  await page.locator('#cr-cancel').click()
  // Opens a new request before the form would have closed by itself, and the button has to work
  // again.
  await begin()
  expect(await page.locator('#cr-send').isEnabled()).toBe(true)
})

test('a report that is being written stays with its site, though the office closes it meanwhile', async () => {
  const site = known.project.id
  // Leaves the lead with a job to choose when the known one is closed, so the form could wrongly
  // move over to it.
  await backend.sql('insert into private.jobs (employer, name, lead_worker) values ($1, $2, $3)', [
    firm,
    'Another site',
    idOf('lead'),
  ])
  const page = await openPage(backend, 'worker.html#view-logs', { as: 'lead', hearsNews: true, ...PHONE })
  await page.getByRole('button', { name: 'New daily log', exact: true }).click()
  await page.selectOption('#dr-project-sel', site)
  await page.locator('#dr-work').fill('Swept up')
  await page.locator('#dr-work').blur()
  await backend.sql('update private.jobs set active = false where id = $1', [site])
  const listed = () => page.locator('#logs-list').textContent()
  // Shows that the page has heard of the closing before the report is sent. Without this wait the
  // test could pass without having tried anything.
  await expect.poll(listed, { timeout: 30_000 }).not.toContain(known.project.name)
  await page.getByRole('button', { name: 'Submit report' }).click()
  const stored = () => backend.sql(`select job_id from site_logs where work_done = 'Swept up'`)
  // The report has to carry the job chosen at the start, which by now is closed.
  await expect.poll(stored, { timeout: 15_000 }).toEqual([{ job_id: site }])
  // The tests that follow use the known job again.
  await backend.sql('update private.jobs set active = true where id = $1', [site])
  await backend.sql(`delete from private.jobs where name = 'Another site'`)
})

test('a lead of hundreds of visits asks for them in addresses that any server takes', async () => {
  // Makes 250 jobs with one client request each. Request number n is n days old, so number 250 is
  // the oldest.
  await backend.sql(
    `with visits as (insert into private.jobs (employer, name, lead_worker)
       select $1, 'Visit ' || no, $2 from generate_series(1, 250) no returning id)
     insert into worker_tasks (employer, job_id, title, status, origin, created_at)
     select $1, id, 'Water under the sink ' || row_number() over (), 'triage', 'client', now() - interval '1 day' * row_number() over ()
     from visits`,
    [firm, idOf('lead')],
  )
  // Starts on another page so that the listener is in place before the crew view sends its first
  // request.
  const page = await openPage(backend, 'quote.html', { as: 'lead', ...PHONE })
  const lengths: number[] = []
  page.on('request', (request) => lengths.push(request.url().length))
  await page.goto(`${backend.url}/app/worker.html#view-crew`)
  // Seeing the oldest request shows that the reading wasn't cut short.
  await page.getByText('Water under the sink 250').first().waitFor()
  // One address with 250 ids of 36 characters would come to 9000 before anything else is added, so
  // the ids have to be spread over several requests.
  expect(Math.max(...lengths)).toBeLessThan(8000)
  await backend.sql(`delete from private.jobs where name like 'Visit %'`)
})

test('only the lead of a job changes its crew, and only with people of the same employer', async () => {
  // Asks as the given person for somebody to be added to the known job, past any button of the
  // app.
  const add = (who: 'lead' | 'crew' | 'other', p_worker: string) =>
    backend.client(who).rpc('lead_add_crew', { p_job: known.project.id, p_worker })
  expect((await add('lead', crewWithoutLogin.marc.id)).error).toBeNull()
  // The first two cases have the wrong person asking, the next two have the lead naming somebody
  // who may not join, and the last is a removal by a crew member.
  for (const refused of [
    add('crew', crewWithoutLogin.lena.id),
    add('other', crewWithoutLogin.lena.id),
    add('lead', idOf('other')),
    add('lead', idOf('office')),
    backend.client('crew').rpc('lead_remove_crew', { p_job: known.project.id, p_worker: crewWithoutLogin.marc.id }),
  ]) {
    // 42501 is the PostgreSQL code for insufficient privilege, so a failure of another kind
    // doesn't pass as a refusal.
    expect((await refused).error?.code).toBe('42501')
  }
  // Whoever leads no crew gets an empty roster and not an error.
  expect((await backend.client('office').rpc('lead_roster')).data).toEqual([])
})

test('a lead who verifies all work at once passes over the own, under whatever record the office keeps it', async () => {
  // A second worker record with the lead's email address but an id of its own, so comparing ids
  // alone wouldn't find it.
  const twin = idOf('twin of the lead')
  await backend.sql(
    `insert into private.profiles (id, role, employer, managed, email) values ($1, 'worker', $2, true, 'lead@demo.test')`,
    [twin, firm],
  )
  // unnest makes one finished task for each of the two workers.
  const done = await backend.sql<{ id: string }>(
    `insert into worker_tasks (employer, job_id, worker, title, status) select $1, $2, unnest($3::uuid[]), 'Done', 'done' returning id`,
    [firm, known.project.id, [idOf('crew'), twin]],
  )
  const ids = done.map(({ id }) => id)
  const verified = backend
    .client('lead')
    .from('worker_tasks')
    .update({ reviewed_by: idOf('lead') })
    .in('id', ids)
  // One update names both tasks. It succeeds and answers with the crew member's alone: the lead's
  // own is passed over and doesn't make the whole update fail.
  expect(await verified.select('worker')).toMatchObject({ error: null, data: [{ worker: idOf('crew') }] })
})

test('who becomes the lead of a job while the app is open sees what waits there, and runs its briefings', async () => {
  const page = await openPage(backend, 'worker.html#view-safety', { as: 'crew', hearsNews: true, ...PHONE })
  // Waits until the view is filled, so that the change of lead really comes while the app is open.
  await page.locator('#safety-list [data-id]').first().waitFor()
  // Only builds the update; it is sent when it is awaited below.
  const led = backend
    .client('owner')
    .from('jobs')
    .update({ lead_worker: idOf('crew') })
  await led.eq('id', known.project.id)
  await page.getByRole('button', { name: 'New toolbox talk / checklist' }).click()
  // allTextContents doesn't wait, so the job has to be among the choices as soon as the form is
  // open.
  expect(await page.locator('#ws-job option').allTextContents()).toContain(known.project.name)
  // The time view is never opened here. Its badge alone has to show a number other than 0, and
  // polling gives the count time to arrive.
  await expect.poll(() => page.locator('#badge-crewtime').textContent()).toMatch(/[1-9]/)
})

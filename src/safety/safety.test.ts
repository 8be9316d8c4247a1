/*
 * Drives the safety pages in a browser against a test backend, with the office and the crew in
 * pages of their own. The tests follow papers from posting to signature, cut or bend the network
 * on the way, and then compare what the page shows with what the database holds. They share one
 * backend, so rows and settings that one test writes are still there for the next. Each test
 * therefore finds its paper by a title or text of its own.
 */
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm, idOf, known } from '../../backend/seed/world'
import { startBackend, type TestBackend } from '../../tests/backend'
import { openPage, PHONE, tellTime } from '../../tests/browser'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend?.close())

/**
 * Console noise that a page may make while its requests are cut off or refused on purpose. Pages
 * opened with it don't count these as failures.
 */
const LOST = /Failed to (load resource|fetch)|ERR_INTERNET_DISCONNECTED/

/**
 * Expects a paper to be open with its pad on the page. The mouse works in viewport coordinates, so
 * the pad is scrolled into view before it is measured. The stroke runs from 20,20 to 90,60 inside
 * the pad, and the button is pressed only after the mouse is let go.
 */
async function sign(page: Page): Promise<void> {
  const pad = page.locator('#paper-pad')
  await pad.scrollIntoViewIfNeeded()
  const { x, y } = (await pad.boundingBox())!
  await page.mouse.move(x + 20, y + 20)
  await page.mouse.down()
  await page.mouse.move(x + 90, y + 60)
  await page.mouse.up()
  await page.getByRole('button', { name: 'Sign off' }).click()
}

/**
 * Looks at direct child rows of the list only, and matches the text anywhere within a row.
 */
const rowOf = (page: Page, list: string, text: string): Locator => page.locator(`#${list} > tr`, { hasText: text })

test('the office’s toolbox talk is read and signed without signal, and its sheet tells who worked without signing', async () => {
  const office = await openPage(backend, 'dashboard.html#view-team-safety', { as: 'office' })
  await office.locator('[data-tab="talks"]').click()
  await office.getByRole('button', { name: 'New toolbox talk / checklist' }).click()
  // Posted without a title first, to see that the form asks for one instead of saving.
  await office.locator('#si-post').click()
  await office.getByText('Enter a topic / title.').waitFor()
  await office.locator('#si-title').fill('Ice on the ramp')
  await office.locator('#si-job').selectOption(known.project.id)
  await office.getByLabel('Steel-toe boots').check()
  await office.locator('#si-post').click()
  await rowOf(office, 'si-list', 'Ice on the ramp').waitFor()
  // One minute past midnight, so the shifts fall on today however early the test runs.
  const today = new Date()
  today.setHours(0, 1)
  // Puts two people on the talk's job today. One of them signs below, and the other has to turn up
  // as the one who didn't.
  await backend.sql(
    `insert into time_entries (employer, worker, job_id, clock_in, clock_out) select $1, unnest($2::uuid[]), $3, $4, $4`,
    [firm, [idOf('crew'), idOf('ravi')], known.project.id, today],
  )

  const phone = await openPage(backend, 'worker.html#view-safety', { as: 'crew', expectedErrors: LOST, ...PHONE })
  const talk = rowOf(phone, 'safety-list', 'Ice on the ramp')
  await talk.getByText('Not read yet').waitFor()
  // Remembered instead of assumed, because other papers may be waiting too. Only the drop by one
  // is checked later.
  const waiting = Number(await phone.locator('#badge-safety').textContent())
  // Cut off before the talk is opened, so reading, confirming and signing all have to work from
  // what the phone holds.
  await phone.context().setOffline(true)
  await talk.getByRole('button').click()
  await phone.getByRole('button', { name: 'I have read this form' }).click()
  await phone.getByLabel('I confirm I have the required PPE on site: Steel-toe boots').check()
  // What lies on the phone waits for no answer.
  const stored = '**/rest/v1/safety_ack?select=*'
  // This handler neither answers nor aborts, so a request for the stored signatures hangs. The
  // signed state and the drawing can then show only if the page doesn't wait for it.
  await phone.route(stored, () => {})
  await sign(phone)
  await phone.getByText('You have read and signed this').waitFor()
  await phone.getByAltText('Your signature').waitFor()
  await phone.unroute(stored)
  await phone.getByRole('button', { name: 'Close' }).click()
  await talk.getByText('✓ Signed').waitFor()
  expect(Number(await phone.locator('#badge-safety').textContent())).toBe(waiting - 1)
  const signatures = () =>
    backend.sql(
      `select worker, read_at < signed_at as "readFirst", ppe_confirmed, signature like 'data:image/png%' as drawn
       from safety_ack join safety_items on id = safety_item where title = 'Ice on the ramp'`,
    )
  // Nothing may have reached the database yet. This proves that the signed state seen above came
  // from the phone alone.
  expect(await signatures()).toEqual([])
  await phone.context().setOffline(false)
  // Sending starts by itself at some point after the signal is back, so the query is repeated for
  // up to a minute. The single row also shows that the signature arrived once, after the reading,
  // and with its PNG drawing.
  await expect
    .poll(signatures, { timeout: 60_000 })
    .toEqual([{ worker: idOf('crew'), readFirst: true, ppe_confirmed: true, drawn: true }])

  await office.reload()
  await office.locator('[data-tab="talks"]').click()
  const posted = rowOf(office, 'si-list', 'Ice on the ramp')
  await posted.getByText('Unsigned briefing: Ravi Sandhu').waitFor()
  await posted.getByRole('button', { name: 'Signatures' }).click()
  const sheet = office.getByRole('dialog', { name: 'Ice on the ramp' })
  await sheet.getByRole('img', { name: 'Signature of Sam Okafor' }).waitFor()
  await sheet.getByText('Worked that day without signing: Ravi Sandhu').waitFor()
  // Listened for before the click, since a popup that opens at once would otherwise be missed.
  const opening = office.waitForEvent('popup')
  await sheet.getByRole('button', { name: 'Open record' }).click()
  await (await opening).getByText('Crew sign-off (1)').waitFor()
})

test('a signature takes the time that the office knows, whatever the phone’s clock says', async () => {
  await backend.sql(`insert into safety_items (employer, title, topic_date) values ($1, 'Ladders', current_date)`, [
    firm,
  ])
  // Another page is opened first, so that the time is set before the worker's page loads and reads
  // it.
  const phone = await openPage(backend, '/terms', { as: 'crew', ...PHONE })
  // Five days of 86,400,000 ms each, so 432,000,000 ms behind the clock of the machine that runs
  // the test.
  const rightTime = Date.now() - 5 * 86_400_000
  await tellTime(phone, new Date(rightTime).toISOString())
  await phone.goto(`${backend.url}/app/worker.html#view-safety`)
  await phone.getByText("This phone's clock is").waitFor({ state: 'attached' })
  await rowOf(phone, 'safety-list', 'Ladders').getByRole('button').click()
  await phone.getByRole('button', { name: 'I have read this form' }).click()
  await sign(phone)
  await phone.getByText('You have read and signed this').waitFor()
  const [signed] = await backend.sql(
    `select read_at, signed_at from safety_ack join safety_items on id = safety_item where title = 'Ladders'`,
  )
  // Both times have to lie within ten minutes of the told time. Taken from the machine's clock,
  // they would be five days out.
  for (const at of [signed!.read_at, signed!.signed_at]) expect(Math.abs(at - rightTime)).toBeLessThan(600_000)
})

test('a signature that the database refuses doesn’t show as given, and one that it took does', async () => {
  const phone = await openPage(backend, 'worker.html#view-safety', { as: 'crew', expectedErrors: LOST, ...PHONE })
  const talk = rowOf(phone, 'safety-list', 'Trenches')
  await talk.getByRole('button').click()
  await phone.getByRole('button', { name: 'I have read this form' }).click()
  await phone.locator('#paper-ppe').check()
  // Set only after the paper was marked as read, and only for POST, so the signature is refused
  // while reads still get through.
  await phone.route('**/rest/v1/safety_ack*', (route) =>
    route.request().method() === 'POST'
      ? route.fulfill({ status: 403, json: { code: '42501', message: 'not yours to sign' } })
      : route.continue(),
  )
  await sign(phone)
  await phone.getByText("Couldn't sign: not yours to sign").waitFor()
  await phone.getByRole('button', { name: 'Close' }).click()
  // The refusal must leave the reading in place and the signature open.
  await talk.getByText('Read — signature pending').waitFor()

  await phone.unroute('**/rest/v1/safety_ack*')
  // The other way round: the write goes through and each read fails. The paper has to show as
  // signed on the strength of the accepted write alone.
  await phone.route('**/rest/v1/safety_ack*', (route) =>
    route.request().method() === 'GET' ? route.abort() : route.continue(),
  )
  await talk.getByRole('button').click()
  // Ticked again because the paper was closed and opened anew.
  await phone.locator('#paper-ppe').check()
  await sign(phone)
  await phone.getByText('You have read and signed this').waitFor()
})

test('a lead assesses the hazards, and submits them once everybody has signed who uses the app', async () => {
  // Each visit is a job, and no address has room for all of them.
  await backend.sql(
    `insert into private.jobs (employer, name, lead_worker, work_done_at) select $1, 'Visit', $2, now() from generate_series(1, 250)`,
    [firm, idOf('lead')],
  )
  // The position is fixed and allowed in advance, so that the assessment can record it. The
  // latitude is compared at the end.
  const lead = await openPage(backend, 'worker.html#view-flha', {
    as: 'lead',
    geolocation: { latitude: 51.04, longitude: -114.07 },
    permissions: ['geolocation'],
    ...PHONE,
  })
  let longest = 0
  // Only measures the addresses and lets each request go on. With 250 jobs, their ids alone would
  // take 250 × 36 = 9000 characters, more than the 8000 allowed below, so a request that names
  // them all fails the test.
  await lead.route('**/rest/v1/flha*', (route) => {
    longest = Math.max(longest, route.request().url().length)
    return route.continue()
  })
  // Loads the page once more now that the route is in place, so that its first requests are
  // measured too.
  await lead.reload()
  await lead.getByRole('button', { name: 'New FLHA' }).click()
  await lead.locator('#flha-job').selectOption(known.project.id)
  // What plumbers meet first stands on top.
  await lead.locator('#flha-risk-wrap label:first-child [value="confined_space"]').waitFor()
  await lead.locator('#flha-risk-wrap [value="hot_work"]').check()
  await lead.locator('#flha-controls').fill('Extinguisher at hand')
  await lead.locator('#flha-post').click()
  const assessment = (page: Page) => rowOf(page, 'flha-list', 'Hot work').first()
  await assessment(lead).getByText('0/2 signed').waitFor()
  await assessment(lead).getByRole('button').click()
  await lead.getByRole('link', { name: 'GPS location' }).waitFor()
  await lead.getByRole('button', { name: 'I have read this assessment' }).click()
  await sign(lead)
  // With two people to sign and one signature given, the button names what is missing instead of
  // offering to submit.
  await lead.getByRole('button', { name: 'Needs 1 more signature' }).waitFor()
  expect(longest).toBeLessThan(8000)

  const crew = await openPage(backend, 'worker.html#view-flha', { as: 'crew', ...PHONE })
  await assessment(crew).getByRole('button').click()
  await crew.getByRole('button', { name: 'I have read this assessment' }).click()
  await sign(crew)
  await crew.getByText('You have read and signed this').waitFor()
  // Checked after the signature shows, so the count is taken from a page that has caught up.
  // Everybody has signed by now, and still only the lead may submit.
  expect(await crew.getByRole('button', { name: 'Submit to office' }).count()).toBe(0)

  // The lead's page was drawn before the second signature, so it is loaded again to learn of it.
  await lead.reload()
  await assessment(lead).getByRole('button').click()
  await lead.getByRole('button', { name: 'Submit to office' }).click()
  await lead.getByRole('button', { name: 'Continue' }).click()
  await assessment(lead).getByText('✓ Submitted').waitFor({ state: 'attached' })
  expect(
    await backend.sql(
      `select status, risks, gps_lat::float, submitted_by from flha where control_measures = 'Extinguisher at hand'`,
    ),
  ).toEqual([{ status: 'submitted', risks: ['hot_work'], gps_lat: 51.04, submitted_by: idOf('lead') }])
})

test('a general check names a site of the person’s own round, however many others there are', async () => {
  // Changes the firm for the whole backend, so a test added after this one would find it in the
  // cleaning trade.
  await backend.sql(`update client_settings set industry_pack = 'cleaning' where client_id = $1`, [firm])
  // Takes everybody off their rounds, so the first look finds nobody with a site of their own.
  await backend.sql(`update private.service_schedules set worker = null where employer = $1`, [firm])
  await backend.sql(
    `insert into private.service_schedules (employer, customer_name, frequency) select $1, 'A ' || n, 'weekly' from generate_series(1, 1001) n`,
    [firm],
  )
  const offered = async () => {
    const phone = await openPage(backend, 'worker.html#view-flha', { as: 'crew', ...PHONE })
    // Entry 0 is the prompt, so entry 1 is the first real site. It only has to be attached,
    // because options in a closed list don't count as visible.
    await phone.locator('#flha-site option').nth(1).waitFor({ state: 'attached' })
    return phone.locator('#flha-site option').allTextContents()
  }
  // The prompt and 1001 sites make at least 1002 entries. A list cut off at 1000 sites would have
  // 1001 and fail.
  expect((await offered()).length).toBeGreaterThan(1001)
  await backend.sql(
    `insert into private.service_schedules (employer, customer_name, frequency, worker) values ($1, 'Zoe Hart', 'weekly', $2)`,
    [firm, idOf('crew')],
  )
  // One site of the person's own is enough to push out all the others, so just the prompt and that
  // site remain.
  expect(await offered()).toEqual(['— Which site? —', 'Zoe Hart'])
})

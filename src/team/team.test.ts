/*
 * Drives the team's views in a browser and compares what the office sees with the rows in the
 * database. One backend serves all the tests, so what one leaves behind is there for the next; the
 * shifts they file lie on different dates, and a changed setting is put back. `shiftOf` files a
 * shift under an id made from a name, and `shift` reads one back. Intercepted requests fail, wait
 * or lose their answer at a chosen moment. Times are stored in UTC, and tests that read clock
 * times fix the page to Edmonton, seven hours behind in winter.
 */
import { readFile } from 'node:fs/promises'
import type { Page, Route } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { insert } from '../../backend/seed/insert'
import { crewWithoutLogin, firm, known, otherFirm } from '../../backend/seed/world'
import { expectAccessible } from '../../tests/accessibility'
import { hideMoney, idOf, startBackend, type TestBackend } from '../../tests/backend'
import { loseNextAnswer, type OpenOptions, openPage, PHONE } from '../../tests/browser'
import { workbench } from '../../tests/workbench'
import type {} from '.'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

const { lena } = crewWithoutLogin

async function open(view: string, options: OpenOptions = {}): Promise<Page> {
  const page = await openPage(backend, `dashboard.html#${view}`, { as: 'owner', ...options })
  // A `data-nohit` row only stands in for an empty list. The view counts as open once a real row
  // is there, so this can't be used for a view without any.
  await page.locator(`#${view} tbody tr:not([data-nohit]) >> nth=0`).waitFor()
  return page
}

const toast = (page: Page) => page.locator('.toast').last()

/**
 * `hours` runs from clock-in to clock-out, with no break taken off: 18 hours from 14:00Z end at
 * 08:00Z the next day. `more` may replace the clock-in, and the end is reckoned from the replaced
 * one. The name has to be new within this file, as the same name gives the same id.
 */
async function shiftOf(worker: string, name: string, hours: number, more = {}): Promise<string> {
  const row = { id: idOf(name), employer: firm, worker, clock_in: '2026-03-02T14:00Z', ...more }
  const out = new Date(Date.parse(row.clock_in) + hours * 3_600_000).toISOString()
  await insert(backend.context.database, 'time_entries', [{ ...row, clock_out: out }])
  return row.id
}
const shift = async (id: string) => (await backend.sql('select * from time_entries where id = $1', [id]))[0]!

test('the office approves shifts one by one, a long one with a reason, and never one it could not check', async () => {
  const long = await shiftOf(lena.id, 'a night shift', 18, { correction_notes: 'Pour ran late', flagged_review: true })
  const page = await open('view-team-time', PHONE)
  await page.locator('#te-crew tr', { hasText: 'Lena Fuchs' }).click()
  const row = page.locator('#time-list tr', { hasText: 'Worker asked to fix: Pour ran late' })
  await expectAccessible(page, '#view-team-time')

  // The page reads the shift again before it approves. An empty answer means that it couldn't be
  // checked, and then nothing may be approved.
  await page.route('**/rest/v1/time_entries?select=clock_in*', (route) => route.fulfill({ status: 200, body: '[]' }))
  await row.getByText('Approve').click()
  await toast(page).filter({ hasText: "wasn't approved" }).click()
  await page.unroute('**/rest/v1/time_entries?select=clock_in*')

  // A crew lead has corrected it meanwhile, and then the end of a break arrives.
  const rest = `jsonb_build_array(jsonb_build_object('start_time', clock_in, 'end_time', clock_in + interval '45 minutes'))`
  // Cutting an hour leaves 17, shown as 16.50 because half an hour of lunch comes off by itself. A
  // recorded break of 45 minutes comes off in its place: 17 − 0.75 = 16.25.
  for (const [change, hours] of [
    [`clock_out = clock_out - interval '1 hour'`, '16.50'],
    [`breaks = ${rest}`, '16.25'],
  ] as const) {
    await backend.sql(`update time_entries set ${change} where id = $1`, [long])
    await row.getByText('Approve').click()
    await toast(page).filter({ hasText: 'These hours have changed' }).click()
    // The refused approval has to bring the new hours into the row. Waiting for them also makes
    // sure that the next click starts from what is stored now.
    await row.getByText(hours).waitFor()
  }

  // The row is up to date at last, so the questions follow: first the fix that the worker asked
  // for, then the length of the shift.
  await row.getByText('Approve').click()
  const question = page.getByRole('dialog', { name: 'Approve this shift as it is?' })
  await question.getByText('a fix was asked for: “Pour ran late”').waitFor()
  await question.getByRole('button', { name: 'Approve' }).click()
  // The warning goes by the time between clock-in and clock-out, 17.0 hours, not by the 16.25 that
  // are paid.
  await page.getByText('⚠ Long shift — 17.0 h').waitFor()
  await page.click('text=Approve anyway')
  await page.getByText('Reason for approving a 17.0-hour shift is required.').waitFor()
  // An approval without its reason must not have reached the database.
  expect(await shift(long)).toMatchObject({ approved: false })
  await page.fill('#dlg-reason', ' night pour ')
  // Of thousands of shifts one has changed.
  await page.route('**/rpc/list_time_entries', (route) => route.abort())
  // With the list cut off, the row can only show the approval if the page reads this one shift by
  // itself.
  await page.click('text=Approve anyway')
  await page
    .locator('#time-list tr', { hasText: '✔ Approved 17.0h shift — night pour' })
    .getByText('by Maren Holt')
    .waitFor()
  // The approval answers the request, so the flag goes, but the worker's words stay and the
  // trimmed reason is added behind them. The owner's id is that of the firm, hence `firm` as the
  // approver.
  expect(await shift(long)).toMatchObject({
    approved: true,
    approved_by: firm,
    flagged_review: false,
    correction_notes: 'Pour ran late · ✔ Approved 17.0h shift — night pour',
  })
})

test('a correction answers what the worker asked for and keeps the job', async () => {
  // The job is read before the correction, to be compared with what the row holds afterwards.
  const { id, job_id } = await shift(known.longShift.id)
  const page = await open('view-team-time', { timezoneId: 'America/Edmonton' })
  await page.locator('#te-crew tr', { hasText: 'Sam Okafor' }).click()
  const row = page.locator('#time-list tr', { hasText: 'Worker asked to fix: Forgot to clock out. I left at 4:15.' })
  await row.getByText('Edit').click()
  // Keeps the date of the clock-in and replaces the rest: `2026-03-02T07:00` would become
  // `2026-03-02T16:15`. The 4:15 that the worker named is local time, which is why the page's time
  // zone is fixed.
  await page.fill('#dlg-out', (await page.inputValue('#dlg-in')).replace(/T.+/, 'T16:15'))
  await page.fill('#dlg-reason', 'Left at 4:15')
  await page.click('text=Save changes')
  await page.locator('#time-list tr', { hasText: /Adjusted by Maren Holt .*: Left at 4:15/ }).waitFor()
  // A correction settles the worker's request but doesn't approve the shift. That remains a step
  // of its own.
  expect(await shift(id)).toMatchObject({ job_id, flagged_review: false, approved: false, edited_by: firm })
})

test('the office sees which hours are signed, and by whom', async () => {
  await shiftOf(lena.id, 'signed', 8, {
    clock_in: '2026-02-12T14:00Z',
    attested_at: '2026-02-13T18:00Z',
    attest_signature: 'Attested by L. Fuchs',
  })
  const page = await open('view-team-time')
  await page.fill('#date-from', '2026-02-12')
  await page.fill('#date-to', '2026-02-12')
  await page.locator('#te-crew tr', { hasText: 'Lena Fuchs' }).click()
  const row = page.locator('#time-list tr', { hasText: 'signed by the worker · Feb 13, 2026' })
  await row.getByText('Edit').click()
  // The stored signature begins with “Attested by”. The dialog shows only the name that follows.
  await page.getByRole('dialog').getByText('Signed by the worker: L. Fuchs').waitFor()
})

test('the office sees what a break took, and says when one was over that nobody ended', async () => {
  const at = (time: string) => `2026-02-19T${time}Z`
  const day = { clock_in: at('14:00'), flagged_review: true }
  // 8.4 hours from 14:00Z end at 22:24Z, exactly when this break does. It takes 4.4 hours, so 4.00
  // are left.
  const slept = await shiftOf(lena.id, 'forgot the break', 8.4, {
    ...day,
    breaks: [{ id: idOf('long break'), start_time: at('18:00'), end_time: at('22:24') }],
  })
  // This break was begun and has no end, so there is no length to take off and all 8.40 hours
  // count.
  const left = await shiftOf(lena.id, 'left on a break', 8.4, {
    ...day,
    clock_in: '2026-02-20T14:00Z',
    active_break_start: '2026-02-20T18:00Z',
  })
  // The shift ends at 18:00Z and its break begins at 19:00Z, after the clock-out, so the break has
  // nothing to shorten.
  const gone = await shiftOf(lena.id, 'went on elsewhere', 4, {
    clock_in: '2026-02-18T14:00Z',
    punched_until: '2026-02-18T22:00Z',
    breaks: [{ id: idOf('later break'), start_time: '2026-02-18T19:00Z', end_time: '2026-02-18T19:30Z' }],
  })
  // Without the automatic lunch, the hours below show only what the recorded breaks take.
  await backend.sql('update client_settings set auto_lunch = false where client_id = $1', [firm])
  const page = await open('view-team-time', { timezoneId: 'America/Edmonton' })
  await page.fill('#date-from', '2026-02-18')
  await page.fill('#date-to', '2026-02-20')
  await page.locator('#te-crew tr', { hasText: 'Lena Fuchs' }).click()
  const elsewhere = page.locator(`#time-list tr[data-id="${gone}"]`)
  // The dots after the times match whatever space the browser puts there, which may be a narrow
  // one that doesn't break.
  await elsewhere.getByText(/Its break from 12:00.p\.m\. to 12:30.p\.m\. takes no time off/).waitFor()
  for (const [id, hours, remark, day] of [
    [slept, '4.00− 4.40 break', /On a break from 11:00.a\.m\. until the clock-out/, '2026-02-19'],
    [left, '8.40', /Break from 11:00.a\.m\. never ended: no time comes off/, '2026-02-20'],
  ] as const) {
    const row = page.locator(`#time-list tr[data-id="${id}"]`)
    await row.getByText(remark).waitFor()
    expect(await row.locator('[data-label="Hours"]').textContent()).toBe(hours)
    await row.getByText('Edit').click()
    await page.getByLabel('Reason for this change').fill('Back at 11:30')
    // The break began at 11:00, so 10:30 has to be refused. The dialog stays open and keeps the
    // reason already given.
    await page.getByLabel('End of the break').fill(`${day}T10:30`)
    await page.click('text=Save changes')
    await page.getByText("The break can't end before it began").waitFor()
    await page.getByLabel('End of the break').fill(`${day}T11:30`)
    await page.click('text=Save changes')
    // Half an hour from 11:00 to 11:30 comes off: 8.40 − 0.50 = 7.90, the same for both shifts.
    await row.getByText('7.90').waitFor()
    await row.getByText(remark).waitFor({ state: 'detached' })
    // 11:30 in Edmonton is 18:30Z. The break that was still open has become a recorded one, so its
    // start no longer stands in `active_break_start`.
    expect(await shift(id)).toMatchObject({ active_break_start: null, breaks: [{ end_time: `${day}T18:30:00.000Z` }] })
  }
  // The tests below share this backend and count on half an hour of lunch coming off.
  await backend.sql('update client_settings set auto_lunch = true where client_id = $1', [firm])
})

test('a whole period is approved and exported', async () => {
  // Four cases for one approval: an ordinary shift, one that the worker added, one too long to
  // approve in bulk, and one on the day after the period.
  await shiftOf(lena.id, 'first', 8, { clock_in: '2026-02-02T14:00Z' })
  await shiftOf(idOf('crew'), 'second', 9, { clock_in: '2026-02-03T14:00Z', worker_added: true, flagged_review: true })
  await shiftOf(lena.id, 'too long', 20, { clock_in: '2026-02-04T14:00Z' })
  await shiftOf(lena.id, 'later', 8, { clock_in: '2026-02-05T14:00Z' })
  const page = await open('view-team-time', { timezoneId: 'America/Edmonton' })
  await page.fill('#date-from', '2026-02-02')
  await page.fill('#date-to', '2026-02-04')
  // 7.50 and 19.50 make the 27.00 below, each with half an hour of lunch off. The 8.50 of the
  // added shift are still missing from it.
  await page.getByText('2 crew logged time in this range').waitFor()
  // What somebody added for themselves counts once it is approved.
  expect(await page.innerText('#team-hours')).toBe('27.00')
  await page.click('text=Bulk approve period')
  await page.getByText('Approve 2 time entries?').waitFor()
  await page.getByText('⚠ 1 shift over 16 h were SKIPPED — review those individually.').waitFor()
  await page.getByText('Lena Fuchs: 1 shift, 7.50 h').waitFor()
  await page.click('.dlg-ok')
  // The approved 8.50 have joined the 27.00. The long shift counts in both sums although it was
  // skipped.
  await expect.poll(() => page.innerText('#team-hours')).toBe('35.50')
  const approved = await backend.sql(
    `select id from time_entries where employer = $1 and approved and clock_in between '2026-02-01' and '2026-02-10' order by clock_in`,
    [firm],
  )
  // The query reaches beyond the period, so it would also find the shift of February 5 if that had
  // been approved by mistake.
  expect(approved.map(({ id }) => id)).toEqual([idOf('first'), idOf('second')])

  await page.locator('#te-crew tr', { hasText: 'Sam Okafor' }).click()
  // The wait for the download starts together with the click, or a quick download could be over
  // before anybody listens.
  const [download] = await Promise.all([page.waitForEvent('download'), page.click('#csv-btn')])
  expect(download.suggestedFilename()).toBe('wrenfold-timesheet.csv')
  // The browser's narrow spaces in the times are made plain ones first. Nine hours less lunch are
  // 8.50, and at 29.5 they cost 250.75. Only the person whose shifts are open is exported.
  expect((await readFile(await download.path(), 'utf8')).replaceAll('\u202f', ' ')).toBe(
    `"Worker","Date","Clock in","Clock out","Hours","Rate","Cost","Job","Lat","Lng"
"Sam Okafor","Feb 3, 2026","7:00 a.m.","4:00 p.m.","8.50","29.5","250.75","","",""`,
  )
})

test('more shifts are approved at once than the backend takes in one go', async () => {
  // One shift every ten minutes makes 144 a day. Over 35 days, with both ends included, that is 35
  // × 144 + 1 = 5041. Each lasts a minute, so none overlaps the next.
  await backend.sql(
    `insert into time_entries (employer, worker, clock_in, clock_out)
     select $1, $2, began, began + interval '1 minute' from generate_series(timestamptz '2025-05-01Z', '2025-06-05Z', '10 minutes') began`,
    [firm, lena.id],
  )
  const page = await open('view-team-time')
  // The range has a day to spare at either end, so the page's time zone can't cut off the first or
  // the last shifts.
  await page.fill('#date-from', '2025-04-30')
  await page.fill('#date-to', '2025-06-06')
  await page.getByText('1 crew logged time in this range').waitFor()
  await page.click('text=Bulk approve period')
  await page.getByText('Approve 5041 time entries?').waitFor()
  await page.click('.dlg-ok')
  await toast(page).filter({ hasText: '5041 time entries approved ✓' }).waitFor()
  // Takes away these thousands again for the tests that follow. The other shifts filed in this
  // file begin later than that.
  await backend.sql(`delete from time_entries where clock_in < '2025-06-06'`)
})

test('hours that can’t be read are a message, not a zero', async () => {
  const page = await openPage(backend, 'dashboard.html#view-overview', { as: 'owner', expectedErrors: /status of 500/ })
  // Only the shifts fail, but `readTeam` needs all its parts, so the whole team counts as unread
  // and every view below has to say so.
  await page.route('**/rest/v1/rpc/list_time_entries', (route) => route.fulfill({ status: 500, body: '{}' }))
  await page.locator('#content:not([hidden])').waitFor()
  const message = 'Hours and pay rates could not be loaded, so no figures are shown. Reload to try again.'
  // The last value is the text of all the totals in a view run together: none for the workers, one
  // dash for payroll, four for the time entries. A 0 among them would pass for a real figure.
  for (const [view, list, figures] of [
    ['workers', 'workers-list', ''],
    ['payroll', 'payroll-list', '—'],
    ['time', 'te-crew', '————'],
  ]) {
    await page.evaluate((id) => window.__showView?.(id), `view-team-${view}`)
    await page.locator(`#${list}`).getByText(message).waitFor()
    const totals = page.locator(`#view-team-${view} .cards b, #view-team-${view} header b`)
    expect((await totals.allTextContents()).join('')).toBe(figures)
  }
  await page.unroute('**/rest/v1/rpc/list_time_entries')
  // The button has to read the team again by itself, without the page being reloaded.
  await page.locator('#view-team-time').getByRole('button', { name: 'Try again' }).click()
  await page.locator('#te-crew tr', { hasText: 'Sam Okafor' }).waitFor()
})

test('the office enters a shift that nobody clocked', async () => {
  const page = await open('view-team-time', { timezoneId: 'America/Edmonton' })
  await page.click('text=+ Log time manually')
  await page.selectOption('#mt-worker', { label: 'Lena Fuchs' })
  // Answers with whatever message stands in the line first, which may be an earlier or a passing
  // one. Where a save has to be complete, the tests wait for its own words instead.
  const add = async (start: string, end: string) => {
    await page.fill('#mt-start', start)
    await page.fill('#mt-end', end)
    await page.click('text=Add time entry')
    return page.locator('#mt-msg:not(:empty)').innerText()
  }
  // The date is still missing here.
  expect(await add('08:00', '16:30')).toBe('Date, start and end are required.')
  await page.fill('#mt-date', '2026-01-12')
  // An end before the start is refused, not taken for a shift past midnight.
  expect(await add('22:00', '06:00')).toBe('End time must be after start time.')
  await add('08:00', '16:30')
  await page.getByText('Time entry added ✓ (8.50 h)').waitFor()
  // 08:00 in Edmonton is 15:00Z, and 16:30 is 23:30Z.
  const added = await backend.sql(`select * from time_entries where clock_in = '2026-01-12T15:00Z'`)
  expect(added).toMatchObject([
    { worker: lena.id, employer: firm, clock_out: new Date('2026-01-12T23:30Z'), note: null, approved: false },
  ])

  // The next one is typed while this one is still on its way.
  await page.selectOption('#mt-worker', { label: 'Lena Fuchs' })
  await page.fill('#mt-date', '2026-01-13')
  // Hands over the first request without answering it, so the save hangs until `continue` is
  // called. `times: 1` lets later requests through.
  const held = new Promise<Route>((resolve) => page.route('**/rest/v1/time_entries*', resolve, { times: 1 }))
  await add('08:00', '10:00')
  const request = await held
  await page.fill('#mt-date', '2026-01-14')
  // Enter is pressed while the first save is still held. In the end the 13th and the 14th must be
  // there once each, and the date typed meanwhile must have survived the end of that save.
  await page.press('#mt-date', 'Enter')
  await request.continue()
  await page.getByText('Time entry added ✓ (2.00 h)').waitFor()
  await page.click('text=Add time entry')
  const dates = `select clock_in::date::text as day from time_entries where clock_out - clock_in = interval '2 hours'
    and clock_in between '2026-01-13' and '2026-01-15' order by clock_in`
  await expect.poll(() => backend.sql(dates)).toEqual([{ day: '2026-01-13' }, { day: '2026-01-14' }])
})

test('the next shift doesn’t take the place of one whose answer got lost', async () => {
  const page = await open('view-team-time', { timezoneId: 'America/Edmonton', expectedErrors: /ERR_FAILED/ })
  const enter = async (worker: string) => {
    await page.click('text=+ Log time manually')
    await page.selectOption('#mt-worker', { label: worker })
    for (const [field, value] of Object.entries({ date: '2026-01-19', start: '08:00', end: '11:00' })) {
      await page.fill(`#mt-${field}`, value)
    }
    await page.click('text=Add time entry')
  }
  // The backend stores the shift, but the page never hears of it and has to report a dropped
  // connection.
  await loseNextAnswer(page, '**/rest/v1/time_entries*')
  await enter('Lena Fuchs')
  await page.getByText("The shift wasn't saved: the connection dropped").waitFor()
  await page.click('#view-team-time .cat-back')
  // Another person with the very same hours. The page first has to say that the earlier shift was
  // saved, and the new one goes out with the next click.
  await enter('Sam Okafor')
  await page.getByText('what you entered before was saved after all').waitFor()
  await page.click('text=Add time entry')
  await page.getByText('Time entry added ✓ (3.00 h)').waitFor()
  const shifts = await backend.sql(
    `select full_name from time_entries join private.profiles p on p.id = worker where clock_in = '2026-01-19T15:00Z' order by 1`,
  )
  // Lena's shift was stored although its answer got lost, and Sam's stands beside it instead of
  // replacing it.
  expect(shifts).toEqual([{ full_name: 'Lena Fuchs' }, { full_name: 'Sam Okafor' }])
})

test('office people who see no money enter shifts and see nothing else', async () => {
  await hideMoney(backend)
  const page = await openPage(backend, 'dashboard.html#view-team-time', { as: 'office' })
  // Options in a closed select don't count as visible, so the wait is only for the option to
  // exist.
  await page.locator('#mt-worker option', { hasText: 'Lena Fuchs' }).waitFor({ state: 'attached' })
  // Takes each visible direct child of the view, so a list or a total that should be hidden would
  // show up as a further entry.
  expect(await page.locator('#view-team-time > :visible').allInnerTexts()).toEqual([
    'Time entries',
    expect.stringMatching(/^Log time manually/),
  ])
})

test('people come with and without the app, step back and return', async () => {
  const page = await open('view-team-workers')
  const rows = (name: string) => page.locator('#workers-list tr', { hasText: name })
  await expectAccessible(page, '#view-team-workers')
  await rows('kit.larsen@example.com').getByTitle('Delete').click()
  await page.click('.dlg-ok')
  await rows('kit.larsen').waitFor({ state: 'detached' })

  await page.click('text=+ Invite worker')
  await page.click('text=Add crew member (no app)')
  await page.fill('#dlg-name', 'Ada Moss')
  // A negative rate is refused and the dialog stays open. An empty one is accepted, as a person
  // can be added without a rate.
  await page.fill('#dlg-rate', '-3')
  await page.click('.dlg-ok')
  await page.getByText('Pay rate must be a positive number.').waitFor()
  await page.fill('#dlg-rate', '')
  await page.click('.dlg-ok')
  await page.locator('dialog[open]').waitFor({ state: 'detached' })
  await page.getByText('Ada Moss added ✓').waitFor()
  await page.click('#view-team-workers .cat-back')
  await rows('Ada Moss').getByText('Actions').click()
  await page.click('.sheet >> text=Archive')
  await rows('Ada Moss').getByText('archived').waitFor()
  await rows('Ada Moss').getByText('Actions').click()
  // The whole menu is compared: somebody archived is offered the way back and no second archiving.
  expect(await page.locator('.sheet button').allTextContents()).toEqual([
    'Close',
    '👤 Details',
    '💬 Message',
    '♻️ Restore',
  ])
})

test('an operator who opens one client after another acts for the latest', async () => {
  // A page with ids of its own, which are handed to `manageTeam` by name. It has no button for
  // approving in bulk.
  const markup = `<section class="view active"><table><tbody id="m-workers"></tbody></table><div><form id="m-invite-form"><input id="m-email">
    <select id="m-trade"></select><select id="m-level"></select><input id="m-rate"><button class="btn">Invite</button></form></div>
    <button id="m-csv-btn" class="mini">Export CSV</button><table><tbody id="m-time"></tbody></table></section>`
  const page = await workbench(backend, { as: 'admin', markup })
  await page.evaluate(
    async ([one, other]) => {
      await load('/src/business/index.ts')
      await load('/src/team/index.ts')
      const ids = {
        workers: 'm-workers',
        time: 'm-time',
        csvBtn: 'm-csv-btn',
        inviteForm: 'm-invite-form',
        email: 'm-email',
        trade: 'm-trade',
        level: 'm-level',
        rate: 'm-rate',
      }
      // The first client's hours are many and may arrive last.
      const first = window.WF.manageTeam!(one!, ids)
      // The second client is opened while the first is still loading. Waiting for the first
      // afterwards gives its late answer the chance to do harm before anything is checked.
      await window.WF.manageTeam!(other!, ids)
      await first
    },
    [firm, otherFirm],
  )
  expect(await page.locator('#m-workers b').allInnerTexts()).toEqual(['Kyle Benning'])
  expect(await page.innerText('#m-time')).not.toContain('Okafor')
  // The team's code adds this button itself, and opening two clients must not leave two of them.
  expect(await page.locator('#m-csv-btn-bulkappr').count()).toBe(1)
  await page.fill('#m-email', 'pat@example.com')
  await page.click('#m-invite-form .btn')
  await page.locator('#m-workers').getByText('pat@example.com').waitFor()
  // The form was wired while clients changed, so the stored row shows for whom it really acts.
  expect(await backend.sql(`select employer from worker_invites where email = 'pat@example.com'`)).toEqual([
    { employer: otherFirm },
  ])
  // `in` also finds a property that is undefined, so this asks that the page has no such function
  // at all.
  expect(await page.evaluate(() => '__reloadTeam' in window)).toBe(false)
})

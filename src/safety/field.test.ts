/*
 * Plays the safety work of a crew member's phone and the office's dashboard against one real
 * backend: incidents, lone-worker timers, certificates, receipts and drives. The tests share that
 * backend and its database, so those that count rows or read a whole table empty it first. What a
 * page shows is checked through the browser, and what the database must hold or refuse through SQL
 * and through clients signed in as crew or owner. Many steps break or lose a request on purpose,
 * to see that nothing is stored twice and no failure passes for an empty list.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { raiseAlarms } from '../../backend/lone-workers'
import { firm, idOf } from '../../backend/seed/world'
import { expectAccessible } from '../../tests/accessibility'
import { startBackend, type TestBackend } from '../../tests/backend'
import { loseNextAnswer, openPage, PHONE, tellTime } from '../../tests/browser'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
// The question mark matters when startBackend failed: there is nothing to close then, and a second
// error would hide the first.
afterAll(() => backend?.close())

/**
 * Handed to the file input from memory, so the test needs no picture on disk.
 */
const picture = {
  name: 'ladder.gif',
  mimeType: 'image/gif',
  buffer: Buffer.from('R0lGODlhAQABAAAAACwAAAAAAQABAAA=', 'base64'),
}
/**
 * What the browser logs when a request fails. The pages below get it as an expected error because
 * their requests are made to fail.
 */
const FAILING = /Failed to load resource/

test('a close call is reported with a photo, answered by the office, and its answer comes back', async () => {
  const office = await openPage(backend, 'dashboard.html#view-team-safety', { as: 'office', expectedErrors: FAILING })
  // The register has to be loaded once before the office leaves it; otherwise the return further
  // down would be a first load and prove nothing about refreshing.
  await office.locator('#incident-list [data-id]').first().waitFor()
  // Changing the hash switches the view without loading the page anew.
  const goTo = (view: string) => office.evaluate((hash) => void (location.hash = hash), view)
  await goTo('#view-overview')
  const phone = await openPage(backend, 'worker.html#view-safety', { as: 'crew', expectedErrors: FAILING, ...PHONE })
  await phone.getByRole('button', { name: 'Report an injury, hazard or near-miss' }).click()
  await phone.locator('#dlg-what').fill('Ladder slipped')
  // The spaces are meant to be there: the report must come back as "Location: roof".
  await phone.locator('#dlg-where').fill(' roof ')
  await phone.locator('#dlg-photo').setInputFiles(picture)
  // Answers in place of the backend, so this first attempt stores nothing. Its message has to
  // reach the person who reports.
  await phone.route('**/rest/v1/incidents*', (route) =>
    route.fulfill({ status: 500, json: { message: 'out of order' } }),
  )
  await phone.getByRole('button', { name: 'Send to office' }).click()
  await phone.getByText("Couldn't send the report: out of order").waitFor()
  await phone.unroute('**/rest/v1/incidents*')
  // The fields are not filled again: the second press has to send what the failed one left in the
  // dialog, photo included.
  await phone.getByRole('button', { name: 'Send to office' }).click()
  const report = phone.locator('#nm-mine li', { hasText: 'Ladder slipped · Location: roof' })
  await report.getByText('under review by the office').waitFor()
  // Exactly one row may exist after the two presses. The photo is compared by the beginning of its
  // path only, as the rest differs from run to run.
  expect(
    await backend.sql(`select kind, category, severity, status, photo like 'project-docs:incidents/%' as stored
      from incidents where description like 'Ladder slipped%'`),
  ).toEqual([{ kind: 'near_miss', category: 'near_miss', severity: 'near_miss', status: 'open', stored: true }])
  // Others may be told as well; the firm and the office must be among them.
  expect(
    await backend.sql(`select recipient from notifications where title like 'Near-miss reported by Sam%'`),
  ).toEqual(expect.arrayContaining([{ recipient: firm }, { recipient: idOf('office') }]))

  await expectAccessible(phone, '#view-safety')

  // Whoever comes back to the register finds what was reported since.
  await goTo('#view-team-safety')
  const entry = office.locator('#incident-list tr', { hasText: 'Ladder slipped' })
  await entry.getByRole('button', { name: 'photo' }).waitFor()
  await entry.getByRole('button', { name: 'Action & resolve' }).click()
  await office.locator('#dlg-action').fill('Rubber feet on all ladders')
  await office.locator('#dlg-status').selectOption('resolved')
  await office.locator('.dlg-ok').click()
  await entry.getByRole('button', { name: 'Update action' }).waitFor()
  await office.getByRole('button', { name: 'Log an incident' }).click()
  await office.locator('#inc-desc').fill('Cut on a pipe end')
  await office.locator('#inc-sev').selectOption('medical')
  // It is logged, though its answer gets lost.
  await loseNextAnswer(office, '**/rest/v1/incidents*')
  // The dialog gets no confirmation here, yet the row must turn up in the register.
  await office.locator('#inc-save').click()
  await office.locator('#incident-list tr', { hasText: 'Cut on a pipe end' }).getByText('Medical').waitFor()
  await expectAccessible(office, '#view-team-safety')
  // The phone still shows the report as it was before the office answered, so it has to read it
  // again.
  await phone.reload()
  await report.getByText('Office actioned: Rubber feet on all ladders').waitFor()
})

test('whoever works alone and doesn’t check in raises the alarm, and a list that can’t be read says so', async () => {
  // The queries below read safety_checkins without naming a worker, and reloadAt takes the first
  // row it gets, so no older timer may be left.
  await backend.sql('delete from safety_checkins')
  await backend.sql('update app_settings set sms_enabled = true')
  // With a number on file and texts switched on, each alarm is expected as a mail and as a text.
  await backend.sql(`update private.profiles set phone = '403-555-0111' where id = $1`, [firm])
  const phone = await openPage(backend, 'worker.html#view-safety', { as: 'crew', expectedErrors: FAILING, ...PHONE })
  // A busy machine may take a minute for what these pages do at once, so their time stands still. Set while the page
  // compares it with the office's, it would seem to be years off.
  await phone.clock.setFixedTime(Date.now())
  await phone.reload()
  // Puts a page at so many minutes from the deadline and loads it again. The minutes are counted
  // from the stored due_at: for a timer of 30 minutes, -30 is the moment of its start and 5 is
  // five minutes overdue. The same moment goes to tellTime and to the page's clock, so that the
  // two agree.
  const reloadAt = async (page: Page, minutes: number) => {
    const [timer] = await backend.sql('select due_at from safety_checkins')
    const now = new Date(timer!.due_at.getTime() + minutes * 60_000)
    await tellTime(page, now.toISOString())
    await page.clock.setFixedTime(now)
    await page.reload()
  }
  await phone.locator('#ck-interval').selectOption('30')
  await phone.getByRole('button', { name: 'Start check-in' }).click()
  await phone.locator('#ck-body').getByText('30 min (').waitFor()

  const office = await openPage(backend, 'dashboard.html#view-team-safety', { as: 'owner', expectedErrors: FAILING })
  const alone = office.locator('#ox-checkins')
  await reloadAt(office, -30)
  await alone.getByText('next in 30 min').waitFor()
  // A page that is a minute old shows them overdue though they have checked in.
  const taken = { taken_at: new Date().toISOString(), taken_by: firm }
  const take = backend.client('owner').from('safety_checkins').update(taken).eq('employer', firm)
  // The timer isn't due yet, so the update finds no row to change. That shows as an empty list and
  // not as an error.
  expect((await take.select('id')).data).toEqual([])
  // As it was stored before.
  await backend.sql(`update safety_checkins set due_at = now() - interval '5 minutes', taken_at = now()`)
  // Looks at the firm's own notifications, one for each time the alarm was raised.
  const rung = () =>
    backend.sql(`select link from notifications where recipient = $1 and title = 'Sam Okafor has not checked in'`, [
      firm,
    ])
  // Moves the last alarm six minutes into the past instead of waiting for them to go by.
  const later = `update safety_checkins set alarmed_at = alarmed_at - interval '6 minutes'`
  await raiseAlarms(backend.context)
  // The second call comes right after the first and must not ring again; once six minutes have
  // passed, the next one does.
  await raiseAlarms(backend.context)
  expect(await rung()).toEqual([{ link: 'view-team-safety' }])
  await backend.sql(later)
  await raiseAlarms(backend.context)
  expect(await rung()).toHaveLength(2)
  // Two alarms by two ways make two mails and two texts. The cast gives a plain integer to compare
  // with.
  const sent = await backend.sql(
    `select kind, count(*)::int as times from local.outbox where recipient in ('owner@demo.test', '403-555-0111') group by kind order by kind`,
  )
  expect(sent).toEqual([
    { kind: 'mail', times: 2 },
    { kind: 'text', times: 2 },
  ])
  await reloadAt(office, 5)
  await alone.getByText('OVERDUE 5 min — call them').waitFor()
  await alone.getByRole('button', { name: 'I’m on it' }).click()
  await alone.getByText('Maren Holt is on it since').waitFor()
  // Again six minutes pass, as before the second alarm, but now somebody is on it and the number
  // has to stay at two.
  await backend.sql(later)
  await raiseAlarms(backend.context)
  expect(await rung(), 'once somebody has taken it on').toHaveLength(2)

  await reloadAt(phone, 5)
  await phone.getByText("Overdue by 5 min — tap I'm OK now").waitFor()
  // Whoever looks at the phone again finds that the office doesn't know it yet.
  await phone.route('**/rest/v1/safety_checkins?id=*', (route) => route.abort(), { times: 1 })
  await phone.getByRole('button', { name: "I'm OK" }).click()
  await phone.getByText("Couldn't check in: the connection dropped.").waitFor()
  // Marks what is drawn now and then pretends that the phone was picked up again. When the marked
  // element is gone, the timer has been drawn anew, and the warning about the failed check-in must
  // have survived that.
  await phone.evaluate(() => {
    document.querySelector('#ck-body > *')!.id = 'before'
    document.dispatchEvent(new Event('visibilitychange'))
  })
  await phone.locator('#before').waitFor({ state: 'detached' })
  await phone.getByText("Couldn't check in: the connection dropped.").waitFor()
  await phone.getByRole('button', { name: "I'm OK" }).click()
  await phone.locator('#ck-body').getByText('30 min (').waitFor()
  // Checked in the database too, since the page could show a new deadline that was never stored.
  expect(await backend.sql(`select status, due_at > now() as later from safety_checkins`)).toEqual([
    { status: 'active', later: true },
  ])
  // On a second phone it would run out unseen.
  const second = { employer: firm, worker: idOf('crew'), interval_min: 45, due_at: new Date().toISOString() }
  expect((await backend.client('crew').from('safety_checkins').insert(second)).error).toBe(null)
  // Starting the second timer ends the first, so a worker is left with one that is active.
  expect(await backend.sql('select status from safety_checkins order by started_at')).toEqual([
    { status: 'ended' },
    { status: 'active' },
  ])
  // The phone still shows the first timer, which has ended. Its press has to lead to the one that
  // runs, hence 45 minutes.
  await phone.getByRole('button', { name: "I'm OK" }).click()
  await phone.locator('#ck-body').getByText('45 min (').waitFor()

  await office.reload()
  await alone.getByRole('button', { name: 'End timer' }).waitFor()
  const deadline = () => backend.sql(`select due_at from safety_checkins where status = 'active'`)
  // The deadline as the office has it on its screen, kept to notice when the phone moves it.
  const shown = await deadline()
  await phone.clock.setFixedTime(Date.now())
  await phone.getByRole('button', { name: "I'm OK" }).click()
  // The office may press only after the check-in has been stored. Pressing earlier would end the
  // timer rightfully, and the refusal below would not come.
  await expect.poll(deadline).not.toEqual(shown)
  await alone.getByRole('button', { name: 'End timer' }).click()
  await office.getByRole('button', { name: 'They are safe' }).click()
  // The office decided on a deadline that no longer holds. Ending the timer now would cut off
  // somebody who has just checked in.
  await office.getByText('somebody else was faster').waitFor()
  // A phone that was lost can't end its timer.
  await office.reload()
  await alone.getByRole('button', { name: 'End timer' }).click()
  await office.getByRole('button', { name: 'They are safe' }).click()
  await alone.getByText('Nobody is on a lone-worker timer').waitFor()
  // The phone hasn't heard that the office ended its timer. It must say so, or the worker would
  // believe to be watched over.
  await phone.getByRole('button', { name: "I'm OK" }).click()
  await phone.getByText('This timer was ended meanwhile').waitFor()
  const timers = '**/rest/v1/safety_checkins*'
  // It runs though its answer got lost, and the one after it is another.
  await loseNextAnswer(phone, timers)
  await phone.getByRole('button', { name: 'Start check-in' }).click()
  await phone.getByRole('button', { name: 'End shift / stop timer' }).click()
  await phone.locator('#ck-interval').selectOption('45')
  await phone.getByRole('button', { name: 'Start check-in' }).click()
  await phone.locator('#ck-body').getByText('45 min (').waitFor()

  // From here on each request of this page for timers fails, and the reload makes it start without
  // anything it held in memory.
  const lose = async (page: Page) => {
    await page.route(timers, (route) => route.fulfill({ status: 500, json: { message: 'out of order' } }))
    await page.reload()
  }
  await lose(phone)
  // The phone knows until when, also without signal.
  await phone.locator('#ck-body').getByText('45 min (').waitFor()
  // Ending the timer needs the backend again. Only after that does the next loss find a phone
  // without a running timer.
  await phone.unroute(timers)
  await phone.getByRole('button', { name: 'End shift / stop timer' }).click()
  await phone.getByRole('button', { name: 'Start check-in' }).waitFor()
  await lose(phone)
  await lose(office)
  await alone.getByText('Who works alone could not be loaded.').waitFor()
  // An unread list must not look like an empty one, or nobody would go and look for the person.
  expect(await alone.getByText('Nobody is on a lone-worker timer').count()).toBe(0)
  await phone.getByText('Your check-in timer could not be loaded.').waitFor()
  // Without knowing whether a timer runs already, the phone must not offer to start one.
  expect(await phone.getByRole('button', { name: 'Start check-in' }).count()).toBe(0)
})

test('a certificate and a receipt from the phone reach the office, which alone approves', async () => {
  const phone = await openPage(backend, 'worker.html#view-account', { as: 'crew', expectedErrors: FAILING, ...PHONE })
  await phone.getByRole('button', { name: 'Add a certificate' }).click()
  await phone.locator('#dlg-name').fill('Crane signals')
  // Twenty days ahead in UTC. The test looks for "d left" without a number, so a date that shifts
  // by one around midnight doesn't matter.
  const soon = new Date(Date.now() + 20 * 86_400_000).toISOString().slice(0, 10)
  await phone.locator('#dlg-expires').fill(soon)
  await phone.locator('.dlg-ok').click()
  await phone.locator('#fx-cert-list li', { hasText: 'Crane signals' }).getByText('d left').waitFor()
  await expectAccessible(phone, '#view-account')
  await phone.getByRole('button', { name: 'Submit a receipt' }).click()
  // An amount of zero is turned down in the dialog, which stays open for the correction.
  await phone.locator('#dlg-amount').fill('0')
  await phone.locator('#dlg-vendor').fill('Hardware store')
  await phone.locator('.dlg-ok').click()
  await phone.getByText('Enter the amount.').waitFor()
  // A third decimal tests the rounding: 12.345 has to be stored as 12.35.
  await phone.locator('#dlg-amount').fill('12.345')
  await loseNextAnswer(phone, '**/rest/v1/expenses*')
  await phone.locator('.dlg-ok').click()
  await phone.getByText("Couldn't submit: the connection dropped").waitFor()
  // Cancelling must not hide that the receipt arrived: it is in the list as pending although the
  // dialog spoke of a lost connection.
  await phone.locator('dialog[open] .dlg-cancel').click()
  await phone.locator('#fx-rc-list li', { hasText: 'Hardware store' }).getByText('pending').waitFor()
  const { data } = await backend
    .client('owner')
    .from('expenses')
    .select('amount, approved')
    .eq('vendor', 'Hardware store')
  // One row only, and not approved.
  expect(data).toEqual([{ amount: 12.35, approved: false }])
  const crew = backend.client('crew')
  const own = { client_id: firm, created_by: idOf('crew'), amount: 5, spent_on: soon, approved: true }
  // 42501 is PostgreSQL's code for insufficient privilege: a receipt can't be handed in as
  // approved already.
  expect((await crew.from('expenses').insert(own)).error?.code).toBe('42501')
  await crew.from('expenses').update({ approved: true }).eq('vendor', 'Hardware store')
  // Asks the database itself, because an update that row rules keep away from a row can end
  // without an error.
  expect(await backend.sql(`select approved from expenses where vendor = 'Hardware store'`)).toEqual([
    { approved: false },
  ])

  const office = await openPage(backend, 'dashboard.html#view-team-safety', { as: 'office' })
  await office.locator('#ox-cert-list tr', { hasText: 'Crane signals' }).getByText('d left').waitFor()
})

test('the kilometres of a drive are those between its addresses, also once one was corrected', async () => {
  const phone = await openPage(backend, 'worker.html#view-visits', { as: 'crew', expectedErrors: FAILING, ...PHONE })
  await phone.getByRole('button', { name: 'Log a drive' }).click()
  const [to, km] = [phone.locator('#dlg-to'), phone.locator('#dlg-km')]
  // Holds back the first answer of the route service until the test calls answer, which by then is
  // the resolve function of the promise below.
  let answer = () => {}
  const late = new Promise<void>((resolve) => (answer = resolve))
  await phone.route('**/v1/routing*', (route) => late.then(() => route.continue()), { times: 1 })
  // Listening starts before the field is left. Begun later, it could miss a request that is
  // already out.
  const asked = phone.waitForRequest('**/v1/routing*')
  await phone.locator('#dlg-from').fill('24 Alder Row, Calgary')
  await to.fill('12 Pembina Highway, Winnipeg')
  await to.blur()
  // Makes sure the question about Winnipeg is under way before the address changes to Vancouver.
  await asked
  await to.fill('48 Kingsway, Vancouver')
  await to.blur()
  // The outdated answer is let go after the newer address was entered. The field must end with the
  // distance to Vancouver, 872.4.
  answer()
  await expect.poll(() => km.inputValue()).toBe('872.4')
  await to.fill('12 Nowhere Street')
  await to.blur()
  // An address that can't be found empties the field, so the kilometres of the previous one don't
  // stay beside it.
  await expect.poll(() => km.inputValue()).toBe('')

  // The first entry has arrived, and the office would pay for it.
  await km.fill('120')
  await loseNextAnswer(phone, '**/rest/v1/mileage_logs*')
  await phone.locator('.dlg-ok').click()
  await phone.getByText("Couldn't save: the connection dropped").waitFor()
  await km.fill('12')
  // Pressed twice, because a refusal that holds only once would let the second press store 12 km
  // beside the 120 already there. The dialog stays open each time.
  for (const press of [1, 2]) {
    await phone.locator('.dlg-ok').click()
    await phone.getByText("Couldn't save: what you entered first has arrived").waitFor()
    expect(await phone.locator('#dlg-km').count(), `after press ${press}`).toBe(1)
  }
  await phone.locator('dialog[open] .dlg-cancel').click()
  const drives = phone.locator('#fx-mi-list').getByText('120.0 km')
  await drives.waitFor()

  // The way back is as long.
  await phone.getByRole('button', { name: 'Log a drive' }).click()
  await phone.locator('#dlg-from').fill('24 Alder Row, Calgary')
  await phone.locator('#dlg-to').fill('12 Nowhere Street')
  await km.fill('120')
  await phone.locator('.dlg-ok').click()
  // Both drives have the same addresses and kilometres, yet they are two. Guarding against
  // repeated sending must not swallow a new entry that looks the same.
  await expect.poll(() => drives.count()).toBe(2)
})

test('what a drive is worth is the database’s to say, and each is paid back once', async () => {
  await backend.sql('delete from mileage_logs')
  const crew = backend.client('crew')
  const drive = { employer: firm, worker: idOf('crew'), log_date: '2026-05-04', km: 10 }
  // The amount, the day of repayment and the job are all sent along, and none of them may be kept:
  // 10 km become 7.20, with the other two null.
  const forged = { ...drive, amount: 900, reimbursed_at: '2026-05-05', job_id: idOf('job Altadore infill') }
  const { data } = await crew.from('mileage_logs').insert(forged).select('amount, reimbursed_at, job_id')
  expect(data).toEqual([{ amount: 7.2, reimbursed_at: null, job_id: null }])
  // 23514 is PostgreSQL's code for a violated check constraint.
  expect((await crew.from('mileage_logs').insert({ ...drive, km: -1 })).error?.code).toBe('23514')
  const owner = backend.client('owner')
  const setRate = (mileage_rate: number | null) =>
    owner.from('client_settings').update({ mileage_rate }).eq('client_id', firm)
  await setRate(null)
  await crew.from('mileage_logs').insert({ ...drive, km: 5 })
  await setRate(0.6)
  // The 5 km were logged while no rate was set and get their worth when it comes, 5 × 0.6 = 3. The
  // 10 km keep the 7.20 they had at the earlier rate.
  expect(await backend.sql('select amount::float from mileage_logs order by km')).toEqual([
    { amount: 3 },
    { amount: 7.2 },
  ])
  await backend.sql('delete from mileage_logs where km = 5')
  expect((await owner.rpc('mileage_owing')).data).toEqual([
    { worker: idOf('crew'), name: 'Sam Okafor', km: 10, amount: 7.2 },
  ])
  // Without p_amount whatever is owed gets settled; with it the sum has to match what is owed at
  // that moment.
  const settle = (who: 'owner' | 'crew', p_amount?: number) =>
    backend.client(who).rpc('mark_mileage_reimbursed', { p_worker: idOf('crew'), p_amount })
  expect((await settle('crew')).error?.code).toBe('42501')
  // Somebody was paid for fewer drives than are logged by now.
  expect((await settle('owner', 3.6)).error?.message).toContain('has changed meanwhile')
  // Two presses at the same time: one settles the drive, the other finds nothing left. Sorted,
  // since either may come first.
  const settled = await Promise.all([settle('owner'), settle('owner')])
  expect(settled.map(({ data }) => (data as { drives: number }).drives).sort()).toEqual([0, 1])
  // Logged again it would be owed again.
  expect((await crew.from('mileage_logs').delete().eq('worker', idOf('crew')).select('id')).data).toEqual([])
})

test('an approved receipt is owed to whoever paid it, until the office has paid it back', async () => {
  await backend.sql('delete from expenses')
  const [crew, owner] = [backend.client('crew'), backend.client('owner')]
  const receipt = { client_id: firm, amount: 41.5, spent_on: '2026-05-04', billable: false }
  // Comes with a day of repayment, which must not stick: once approved, the receipt is still owed.
  const handedIn = { ...receipt, created_by: idOf('crew'), approved: false, reimbursed_at: '2026-05-05' }
  expect((await crew.from('expenses').insert(handedIn)).error).toBeNull()
  await owner.from('expenses').insert(receipt)
  const owing = async () => (await owner.rpc('receipts_owing')).data
  // Nothing is owed before the approval.
  expect(await owing()).toEqual([])
  await owner.from('expenses').update({ approved: true }).eq('created_by', idOf('crew'))
  expect(await owing()).toEqual([{ worker: idOf('crew'), name: 'Sam Okafor', receipts: 1, amount: 41.5 }])
  // Gives back the message of a refusal or else the result, so that both can be compared in one
  // line.
  const settle = async (who: 'owner' | 'crew', p_amount: number) => {
    const { data, error } = await backend
      .client(who)
      .rpc('mark_receipts_reimbursed', { p_worker: idOf('crew'), p_amount })
    return error?.message ?? data
  }
  expect(await settle('crew', 41.5)).toContain('right')
  // The office saw 20 while 41.50 is owed, so nothing is paid and the next call still finds the
  // full sum.
  expect(await settle('owner', 20)).toContain('has changed meanwhile')
  expect(await settle('owner', 41.5)).toEqual({ receipts: 1, amount: 41.5 })
  expect(await owing()).toEqual([])
  // Once paid back, a receipt can't grow: the difference between 41.50 and 60 would never have
  // been handed out.
  const dearer = await owner.from('expenses').update({ amount: 60 }).eq('created_by', idOf('crew'))
  expect(dearer.error?.message).toContain('paid back')
})

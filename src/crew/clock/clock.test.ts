/*
 * Plays a worker's days at the clock in browser pages against a test backend, and compares what
 * the screen says with the rows in time_entries. The tests share one backend and one worker, whose
 * shifts are deleted before each test. The screen runs ahead of the database, so a test waits for
 * "Synced to office" or polls before it relies on a row. Bad connections, second devices, wrong
 * clocks and changes by the office are played with aborted or held requests, offline mode, further
 * pages, a shifted time and direct SQL.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import { day, firm, idOf, known } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { keepDays, startBackend, type TestBackend } from '../../../tests/backend'
import { holdNext, loseAnswer, openPage, PHONE, tellTime } from '../../../tests/browser'

let backend: TestBackend
// The void keeps the backend from becoming the hook's return value, which Vitest would take for a
// teardown if it were a function.
beforeAll(async () => void (backend = await startBackend()))
// This runs before a test and not after it. A shift that is still being sent when a test ends
// could arrive after the deletion, so a test should see its punches synced before it finishes.
beforeEach(() => backend.sql('delete from time_entries where worker = $1', [idOf('crew')]))
// If the start failed there is no backend to close, and the question mark keeps that first error
// from being buried under a second one.
afterAll(() => backend?.close())

/**
 * Where the phone is unless a test says otherwise. The townhouses are 0 m from here, so clocking
 * in there needs no reason.
 */
const SITE = { latitude: 51.0538, longitude: -114.0902 }
/** Two and a half kilometres to the north. */
const AWAY = { latitude: 51.0763, longitude: -114.0902 }
/**
 * What the browser logs when requests fail. Tests that cut the connection pass it as expected
 * errors.
 */
const LOST = /Failed to (fetch|load resource)|ERR_INTERNET_DISCONNECTED|fetch the script/
/**
 * It lies 0.0399 degrees of latitude further south, about 4.4 km, and a little to the west: 4.5 km
 * from SITE in all, which is the distance that the switch dialog names.
 */
const altadore = { id: idOf('job Altadore infill'), place: { latitude: 51.0139, longitude: -114.0996 } }

/**
 * The options come last and so win over the defaults, such as an empty list of permissions for a
 * phone that can't be located. A second call stands for a second device with its own storage and
 * connection; a second page of the same phone has to come from page.context().
 */
async function openClock(options: Parameters<typeof openPage>[2] = {}): Promise<Page> {
  const page = await openPage(backend, 'worker.html', {
    as: 'crew',
    ...PHONE,
    permissions: ['geolocation'],
    geolocation: SITE,
    reducedMotion: 'reduce',
    ...options,
  })
  // The app opens on another view. A reload leads back there, which is why tests call showClock()
  // again after it.
  await showClock(page)
  return page
}

const showClock = (page: Page) => page.locator('.botnav').getByRole('button', { name: 'Time clock' }).click()

/** The phone takes a new position instead of the one it has just had. */
async function goTo(page: Page, place: typeof SITE): Promise<void> {
  await page.context().setGeolocation(place)
  // It resolves on success alone, so without the permission for the position this would wait until
  // the test times out.
  await page.evaluate(() => new Promise((resolve) => navigator.geolocation.getCurrentPosition(resolve)))
}

/**
 * Sorted by their start, so the first row is the shift before a switch and the second the one
 * after it.
 */
const shifts = () => backend.sql('select * from time_entries where worker = $1 order by clock_in', [idOf('crew')])
/**
 * The text is part of the locator, so this waits until the status reads that way instead of
 * checking what it says right now.
 */
const status = (page: Page, text: string | RegExp) => page.locator('#clock-status', { hasText: text }).waitFor()

// The plain day with a good connection. It also holds the two rules that other tests build on: a
// double tap makes one shift, and a switch ends one shift and begins the next without a gap.
test('a day on two jobs, with a break', async () => {
  const page = await openClock()
  await page.locator('#job-select').selectOption(known.project.id)
  await page.locator('#cost-cat').selectOption('Rough-In')
  await page.getByText('On site (0 m)').waitFor()
  // The second click comes while the first is still at work, and __clockBusy swallows it. If it
  // got through, the list at the end would have a row too many.
  await page.locator('#clock-btn').dblclick()
  await status(page, /On the clock since .* · Kensington Row townhouses · Rough-In · 0\.00 h/)
  await page.getByText('Synced to office').waitFor()
  await expectAccessible(page)

  await page.getByRole('button', { name: 'Start break' }).click()
  await page.getByText('On break since').waitFor()
  await page.getByRole('button', { name: 'End break' }).click()
  // The button is back once the break is over, so the switch that follows meets no open break.
  await page.getByRole('button', { name: 'Start break' }).waitFor()

  await page.getByRole('button', { name: 'Switch job' }).click()
  await page.getByLabel('New job / project').selectOption(altadore.id)
  // The phone is still at the first site. Distance blocks a switch, while at the clock-in it only
  // asks for a reason.
  await page.getByText('away — blocked here').waitFor()
  await page.getByRole('button', { name: 'Switch', exact: true }).click()
  await page.getByText("⛔ You're 4.5 km from that site — move closer to switch.").waitFor()
  // The dialog stays open while the phone moves, so the next try has to work with the new position
  // and not with the one that was refused.
  await goTo(page, altadore.place)
  await page.getByRole('button', { name: 'Switch', exact: true }).click()
  await status(page, 'Altadore infill')

  await page.locator('#onclock-out').click()
  await expectAccessible(page, '#clockout-modal')
  await page.getByLabel('Hours logged are 100% accurate?').check()
  await page.getByLabel('What did you accomplish').fill('Hung the boiler')
  await page.getByRole('button', { name: 'Confirm & clock out' }).click()
  await status(page, "You're clocked out.")
  // Clocking out offers a daily report, which is turned down here.
  await page.getByRole('button', { name: 'Not now' }).click()

  // An array in toMatchObject has to have the same length too, so this also proves that there are
  // exactly two shifts.
  await expect.poll(shifts).toMatchObject([
    {
      employer: firm,
      job_id: known.project.id,
      cost_category: 'Rough-In',
      geo_distance: '0',
      geo_flag: false,
      task_notes: 'Switched job',
      breaks: [{ start_time: expect.any(String), end_time: expect.any(String) }],
      active_break_start: null,
    },
    { job_id: altadore.id, task_notes: 'Hung the boiler', flagged_review: false },
  ])
  const [first, second] = await shifts()
  // The second shift starts where the first one ends; fewer than five seconds may lie between
  // them.
  expect(second!.clock_in.getTime() - first!.clock_out.getTime()).toBeLessThan(5000)
})

// Clocking out and switching both wait for the position. Someone may cancel during that wait, and
// the late end of the search must then change nothing.
test('who thinks better of it while the phone looks for itself stays on the clock, and on the job', async () => {
  const page = await openClock()
  await page.locator('#clock-btn').click()
  await page.getByText('Synced to office').waitFor()
  // From here on the page's searches for a position hang until the test calls giveUp(), which lets
  // them fail. That way the cancelling surely falls into the wait.
  await page.evaluate(() => {
    const looking: (() => unknown)[] = []
    const giveUp = () => {
      // Splice empties the list before the callbacks run, so each is called once, and a search
      // that one of them starts waits for the next giveUp().
      for (const end of looking.splice(0)) end()
    }
    navigator.geolocation.getCurrentPosition = (_found, failed) =>
      void looking.push(() => failed?.({} as GeolocationPositionError))
    // Functions made inside evaluate() are gone for the test afterwards, so this one is put on
    // window for later calls.
    Object.assign(window, { giveUp })
  })
  const giveUp = () => page.evaluate(() => (window as unknown as { giveUp(): void }).giveUp())
  await page.locator('#clock-btn').click()
  await page.getByRole('button', { name: 'Confirm & clock out' }).click()
  await page.getByRole('button', { name: 'Stay clocked in' }).click()
  // The search ends after the person has changed their mind. A clock-out that went on regardless
  // would end the shift now.
  await giveUp()
  // The same for the switch: it waits for the position, is cancelled, and hears of the failed
  // search too late.
  await page.getByRole('button', { name: 'Switch job' }).click()
  await page.getByRole('button', { name: 'Switch', exact: true }).click()
  await page.locator('#sw-cancel').click()
  await giveUp()
  // A break can be taken only in a running shift. Waiting for it to sync also gives a wrong
  // clock-out or switch the time to show up in the table.
  await page.getByRole('button', { name: 'Start break' }).click()
  await page.getByText('On break since').waitFor()
  await page.getByText('Synced to office').waitFor()
  expect(await shifts()).toMatchObject([{ clock_out: null, job_id: known.project.id }])
})

// The day of the first test again, but everything stays on the phone until the signal returns.
// Each reload throws away the page's memory, so what the clock shows afterwards must come from the
// phone's storage.
test('the same without signal, closing the app in between', async () => {
  const page = await openClock({ serviceWorkers: 'allow', expectedErrors: LOST })
  // Without a service worker in charge of the page, a reload without signal would find no app.
  await page.waitForFunction(() => navigator.serviceWorker.controller?.state === 'activated')
  await page.context().setOffline(true)
  // By the next morning the session has run out, and without signal it can't be renewed.
  const expire = (expires_at: number) =>
    page.evaluate((at) => {
      // The session is found by the ending of its key. Only its expiry is changed, the rest is
      // written back as it was.
      const [name, session] = Object.entries(localStorage).find(([key]) => key.endsWith('-auth-token'))!
      localStorage.setItem(name, JSON.stringify({ ...JSON.parse(session), expires_at: at }))
    }, expires_at)
  // Expiry is counted in seconds since 1970, so 1 is long past.
  await expire(1)
  const reopen = async () => {
    await page.reload()
    await showClock(page)
  }
  // The first reopening comes before any punch: the app has to open with a session that has run
  // out, and without signal.
  await reopen()
  await page.locator('#job-select').selectOption(known.project.id)
  await page.locator('#clock-btn').click()
  await status(page, 'On the clock since')
  await page.getByText("Saved on this device — will sync when you're back online").waitFor()
  await reopen()
  await status(page, 'Kensington Row townhouses')
  await page.getByRole('button', { name: 'Start break' }).click()
  await page.getByText('On break since').waitFor()
  await reopen()
  await page.getByRole('button', { name: 'End break' }).click()
  await page.getByRole('button', { name: 'Start break' }).waitFor()

  await page.context().setGeolocation(altadore.place)
  await page.getByRole('button', { name: 'Switch job' }).click()
  await page.getByLabel('New job / project').selectOption(altadore.id)
  await page.getByRole('button', { name: 'Switch', exact: true }).click()
  await status(page, 'Altadore infill')
  // Now an ended shift, its break and a running one all wait on the phone, and the clock must open
  // on the running one.
  await reopen()
  await page.locator('#clock-btn').click()
  await page.getByRole('button', { name: 'Confirm & clock out' }).click()
  await status(page, "You're clocked out.")
  await reopen()
  await status(page, "You're clocked out.")
  // The phone takes a moment to find what waits on it.
  await page.locator('#sync-badge').waitFor()
  // The whole day is still on the phone. If a row were here, the test wouldn't have been without
  // signal.
  expect(await shifts()).toEqual([])

  // The session is good for another hour before the signal returns, so the sending starts with a
  // valid sign-in.
  await expire(Date.now() / 1000 + 3600)
  await page.context().setOffline(false)
  // The badge goes once nothing waits any more, so the rows can be read without polling.
  await page.locator('#sync-badge').waitFor({ state: 'detached' })
  expect(await shifts()).toMatchObject([
    { job_id: known.project.id, clock_out: expect.any(Date), breaks: [{ end_time: expect.any(String) }] },
    { job_id: altadore.id, clock_out: expect.any(Date), flagged_review: true },
  ])
  // What the phone kept of the day must not bring a shift back to life after the office has
  // received its end.
  await reopen()
  await status(page, "You're clocked out.")
})

// Pages of one phone share its storage. The first page is closed in the middle of sending a
// switch, and the other one has to find the switch there and bring it to the office.
test('two pages of one phone share one shift, and an app that is closed while it switches jobs opens on the new one', async () => {
  const page = await openClock({ expectedErrors: LOST })
  // Made from the same context, so it sees the same storage, unlike a second openClock().
  const other = await page.context().newPage()
  await other.goto(page.url())
  await showClock(other)
  await page.bringToFront()
  await page.locator('#job-select').selectOption(known.project.id)
  await page.locator('#clock-btn').click()
  // The other page wasn't reloaded; it has to notice the shift that the first one stored.
  await status(other, 'Kensington Row townhouses')
  await page.getByText('Synced to office').waitFor()

  await goTo(page, altadore.place)
  await page.getByRole('button', { name: 'Switch job' }).click()
  await page.getByLabel('New job / project').selectOption(altadore.id)
  // The wait is set up before the click, or the request could be gone before anybody listens.
  const sending = page.waitForRequest(/v1\/time_entries/)
  // The handler neither continues nor aborts, so the request hangs and the page hears no answer
  // before it is closed.
  await page.route('**/rest/v1/time_entries*', () => {})
  await page.getByRole('button', { name: 'Switch', exact: true }).click()
  await sending
  await page.close()
  // The route belonged to the closed page alone, so the requests of this one reach the backend.
  await other.reload()
  await showClock(other)
  await status(other, 'Altadore infill')
  // Both halves of the switch have arrived: the old shift with its end, and one new shift that
  // runs.
  await expect.poll(shifts).toMatchObject([
    { job_id: known.project.id, clock_out: expect.any(Date), task_notes: 'Switched job' },
    { job_id: altadore.id, clock_out: null },
  ])
})

// A switch writes more than once to the phone's database. If it stopped halfway, somebody would be
// on no job or on two, so the test breaks it off after no write, after one and after two.
test('a phone that goes off while it stores a job switch has stored all of it or nothing', async () => {
  const off = 'The phone is off.'
  // Without a position there is no distance that could block the switch, though the phone hasn't
  // moved.
  const page = await openClock({ permissions: [], expectedErrors: new RegExp(`${LOST.source}|${off}`) })
  await page.locator('#job-select').selectOption(known.project.id)
  await page.locator('#clock-btn').click()
  await page.getByText('Synced to office').waitFor()
  const punches = '**/rest/v1/time_entries*'
  // The first number is how many writes still succeed, the second the job that must show after the
  // restart. With 0 or 1 the switch is gone as a whole; with 2 it is kept. The successful round
  // comes last, so each round starts on the first job.
  for (const [room, job] of [
    [0, known.project.name],
    [1, known.project.name],
    [2, 'Altadore infill'],
  ] as const) {
    // Nothing gets out to the office, so what survives the restart can come only from the phone's
    // disk.
    await page.route(punches, (route) => route.abort())
    // What isn't on the disk by then is gone, and nobody hears of it.
    const goesOff = room < 2 && page.waitForEvent('pageerror')
    // The values are passed in as an argument, because code inside evaluate() runs in the page and
    // can't see the test's variables.
    await page.evaluate(
      ([writes, message]) => {
        const { put } = IDBObjectStore.prototype
        let left = writes
        IDBObjectStore.prototype.put = function (...args) {
          // The count is read before it goes down. With 1, the first put sees 1 and goes through,
          // the second sees 0 and throws. After that the count is -1, which is true again, so this
          // breaks a single write.
          if (left--) return put.apply(this, args)
          // Without these handlers the page isn't told that the transaction failed, just as a
          // phone that goes off wouldn't tell it.
          this.transaction.onabort = this.transaction.onerror = null
          throw new Error(message)
        }
      },
      [room, off] as const,
    )
    await page.getByRole('button', { name: 'Switch job' }).click()
    await page.getByLabel('New job / project').selectOption(altadore.id)
    await page.getByRole('button', { name: 'Switch', exact: true }).click()
    if (goesOff) await goesOff
    else await status(page, 'Altadore infill')
    // The connection is back before the restart, so a switch that was kept gets sent. The reload
    // also brings back the real put.
    await page.unroute(punches)
    await page.reload()
    await showClock(page)
    await status(page, job)
    await page.getByText('Synced to office').waitFor()
    // The screen alone could be right by chance; the office must have one shift after a lost
    // switch and two after a kept one.
    expect(await shifts()).toHaveLength(room < 2 ? 1 : 2)
  }
  const [first, second] = await shifts()
  expect(first).toMatchObject({ job_id: known.project.id, task_notes: 'Switched job' })
  // The new shift begins at the very moment at which the old one ended, to the millisecond, as the
  // two were stored together.
  expect(second).toMatchObject({ job_id: altadore.id, clock_in: first!.clock_out, clock_out: null })
})

// Two devices with storage of their own can learn of each other only through the office. The
// second one has to join the running shift instead of starting another.
test('a phone and a tablet of one person make one shift with all its breaks', async () => {
  const phone = await openClock()
  const tablet = await openClock({ expectedErrors: LOST })
  // It misses what happens.
  const hours = /time_entries/
  // Its requests about shifts fail while the phone clocks in, so the tablet still believes that
  // nobody is on the clock.
  await tablet.route(hours, (route) => route.abort())
  await phone.locator('#clock-btn').click()
  await phone.getByText('Synced to office').waitFor()
  // The connection returns just before the tap, so isOnElsewhere() can find the phone's shift at
  // the last moment.
  await tablet.unroute(hours)
  await tablet.locator('#clock-btn').click()
  await tablet.locator('.toast', { hasText: 'you clocked in on another phone or tablet' }).waitFor()
  // The tablet works on the shift that it has just taken over, so the break must land in the
  // phone's row.
  await tablet.getByRole('button', { name: 'Start break' }).click()
  await tablet.getByRole('button', { name: 'End break' }).click()
  await tablet.getByRole('button', { name: 'Start break' }).waitFor()
  await expect.poll(shifts).toMatchObject([{ breaks: [{ end_time: expect.any(String) }] }])

  // The break was made on the tablet. The phone's clock-out must leave it in the row and not put a
  // list of its own in its place.
  await phone.locator('#clock-btn').click()
  await phone.getByRole('button', { name: 'Confirm & clock out' }).click()
  await status(phone, "You're clocked out.")
  expect(await shifts()).toMatchObject([{ clock_out: expect.any(Date), breaks: [{ end_time: expect.any(String) }] }])
})

// The tablet still has the first job on its screen when it clocks out, but that shift ended long
// ago with a switch on the phone. Its late clock-out must neither lengthen the old shift nor
// silently end the new one.
test('whoever clocks out on a phone that missed a job switch is told that the next shift runs, and the office asks about both', async () => {
  const [phone, tablet] = [await openClock(), await openClock({ expectedErrors: LOST })]
  await phone.locator('#clock-btn').click()
  await phone.getByText('Synced to office').waitFor()
  // The tablet learns of the first shift here and then loses its signal, so the switch is the one
  // thing that it misses.
  await tablet.reload()
  await showClock(tablet)
  await status(tablet, known.project.name)
  await tablet.context().setOffline(true)
  await goTo(phone, altadore.place)
  await phone.getByRole('button', { name: 'Switch job' }).click()
  await phone.getByLabel('New job / project').selectOption(altadore.id)
  await phone.getByRole('button', { name: 'Switch', exact: true }).click()
  await status(phone, 'Altadore infill')
  await expect.poll(shifts).toHaveLength(2)
  // An hour seems to have passed since the switch, so the tablet's clock-out clearly contradicts
  // the end that is stored. The running shift has no end, and taking an hour from null leaves
  // null.
  await backend.sql(
    `update time_entries set clock_in = clock_in - interval '1 hour', clock_out = clock_out - interval '1 hour'`,
  )
  await tablet.locator('#clock-btn').click()
  await tablet.getByRole('button', { name: 'Confirm & clock out' }).click()
  await status(tablet, "You're clocked out.")
  // The waiting clock-out is sent now and meets a shift that already has an end.
  await tablet.context().setOffline(false)
  await tablet.locator('.toast', { hasText: 'you clocked in on another phone or tablet' }).waitFor()
  // The status goes from clocked out to the running job, so the person sees that they still have
  // to end it.
  await status(tablet, 'Altadore infill')
  // The first shift keeps its note from the switch, the second still runs, and both are marked, as
  // nobody but the office can tell which end was meant.
  expect(await shifts()).toMatchObject([
    { clock_out: expect.any(Date), task_notes: 'Switched job', flagged_review: true },
    { clock_out: null, flagged_review: true },
  ])
  await tablet.locator('#clock-btn').click()
  await tablet.getByLabel('What did you accomplish').fill('Set the boiler')
  await tablet.getByRole('button', { name: 'Confirm & clock out' }).click()
  await status(tablet, "You're clocked out.")
  // Its clock was right all along.
  expect((await shifts())[1]).toMatchObject({ task_notes: expect.not.stringContaining('clock was wrong') })
})

// Switching an account off ends its shift. When that was a mistake, the shift has to go on as if
// nothing had happened, but the office gets to look at it.
test('who was archived by mistake is still on the clock once that is taken back', async () => {
  const page = await openClock()
  await page.locator('#clock-btn').click()
  await page.getByText('Synced to office').waitFor()
  const activate = (active: boolean) =>
    backend.sql('update private.profiles set active = $2 where id = $1', [idOf('crew'), active])
  await activate(false)
  // Read without polling: the shift has its end by the time the update returns.
  expect(await shifts()).toMatchObject([{ clock_out: expect.any(Date) }])
  // They open the app once more before the office hears of it.
  await page.reload({ waitUntil: 'networkidle' })
  await page.getByText('Your account is switched off').waitFor()
  await activate(true)
  await page.reload()
  await showClock(page)
  await status(page, 'On the clock since')
  // The end that came from the archiving is gone, and the same row runs again; a second one would
  // make the list too long.
  await expect.poll(shifts).toMatchObject([{ clock_out: null, flagged_review: true }])
  await page.locator('#clock-btn').click()
  await page.getByLabel('What did you accomplish').fill('Worked on')
  await page.getByRole('button', { name: 'Confirm & clock out' }).click()
  await status(page, "You're clocked out.")
  // The day's open tasks are named after it.
  await expect
    .poll(shifts)
    .toMatchObject([{ clock_out: expect.any(Date), task_notes: expect.stringMatching(/^Worked on/) }])
})

// The shift has only just begun by the right time, but the phone's own clock makes it thirteen
// hours old. Going by that clock, the phone would end it at the limit of twelve hours.
test('a phone whose clock is wrong says so, and takes no running shift for a forgotten one', async () => {
  const page = await openClock({ permissions: [] })
  const began = new Date(Date.now() - 13 * 3_600_000).toISOString()
  // The page is told that it is thirteen hours earlier than its own clock says, and the shift
  // begins at that same moment.
  await tellTime(page, began)
  await backend.sql('insert into time_entries (employer, worker, clock_in) values ($1, $2, $3)', [
    firm,
    idOf('crew'),
    began,
  ])
  await page.reload()
  // The clock's view isn't open yet after the reload, so the warning can be in the page without
  // being visible.
  await page.getByText("This phone's clock is 13 h ahead").waitFor({ state: 'attached' })
  await showClock(page)
  await status(page, 'On the clock since')
  expect(await shifts()).toMatchObject([{ clock_out: null }])
  await page.getByRole('button', { name: 'Switch job' }).click()
  // No other job is chosen and the phone has no position; what counts is that the switch makes a
  // second shift under the wrong clock.
  await page.getByRole('button', { name: 'Switch', exact: true }).click()
  await page.locator('#switch-modal').waitFor({ state: 'hidden' })
  await page.locator('#clock-btn').click()
  await page.getByLabel('Hours logged are 100% accurate?').check()
  await page.getByRole('button', { name: 'Confirm & clock out' }).click()
  await status(page, "You're clocked out.")
  const note = expect.stringContaining("The phone's clock was wrong")
  const doubted = { clock_out: expect.any(Date), flagged_review: true, task_notes: note }
  // Both shifts are marked and carry the note, the one that the switch ended as well as the one
  // that was clocked out, although the hours were confirmed as accurate.
  await expect.poll(shifts).toMatchObject([doubted, doubted])
})

// Without kept facts and without an answer, the app has to say what it lacks instead of showing
// empty lists and zeros as if they were true.
test('who opens the app for the first time on a bad connection is told what is missing', async () => {
  const page = await openClock({ expectedErrors: LOST })
  await page.evaluate(() => {
    // Object.keys() gives a list of its own, so removing entries on the way skips none.
    for (const key of Object.keys(localStorage)) if (key.startsWith('wf_crew_facts')) localStorage.removeItem(key)
  })
  await page.route('**/rpc/crew_start', (route) => route.abort())
  await page.reload()
  await showClock(page)
  await page.getByText('Your jobs and your pay could not be loaded').waitFor()
  // A dash and not a zero: pay that isn't known must not look like pay that wasn't earned.
  expect(await page.textContent('#week-earn')).toBe('—')
  await page.unroute('**/rpc/crew_start')
  await page.getByRole('button', { name: 'Load again' }).click()
  // The jobs come without a reload. Options of a closed select aren't visible, so it is enough
  // that this one is in the page.
  await page.locator('#job-select option', { hasText: known.project.name }).waitFor({ state: 'attached' })
})

// Guards the start of the app on slow connections: few requests, and no part of the data asked for
// twice.
test('the app opens with one answer, and asks nothing twice', async () => {
  // Another page of the site comes first, so the listener is in place before the app sends its
  // first request.
  const page = await openPage(backend, '/terms', { as: 'crew', ...PHONE })
  const asked: string[] = []
  page.on('request', (request) => {
    // Addresses outside the REST interface have nothing after the split and are left out. The body
    // is noted too, because the parts that are asked for stand there.
    const [, question] = request.url().split('/rest/v1/')
    if (question) asked.push(`${question} ${request.postData()}`)
  })
  await page.goto(`${backend.url}/app/worker.html`)
  // A badge with a number from 1 to 9 shows that its answer has arrived and been used, so the
  // requests behind it are on the list by now.
  await page.locator('#badge-tasks', { hasText: /[1-9]/ }).waitFor({ state: 'attached' })
  await page.locator('#ntf-badge', { hasText: /[1-9]/ }).waitFor()
  const parts = asked.flatMap((question) => JSON.parse(/"p_parts":(\[.*?\])/.exec(question)?.[1] ?? '[]'))
  // Sorted, the list equals its own set only if no part occurs twice. Requests that name no parts
  // add an empty list.
  expect(parts.toSorted()).toEqual([...new Set(parts)].toSorted())
  // Cut at the first question mark or space, a request such as "notifications?select=id null"
  // becomes "notifications". Apart from crew_views exactly three names may remain, once each and
  // in whatever order they were sent.
  expect(
    asked.filter((question) => !question.startsWith('rpc/crew_views')).map((question) => question.split(/[? ]/)[0]),
  ).toEqual(
    expect.toSatisfy((names: string[]) => names.toSorted().join() === 'notifications,rpc/chat_start,rpc/crew_start'),
  )
})

// With so many jobs the choice becomes a field to search in. What was found there has to survive
// new data and a reload, though it isn't among the person's own jobs.
test('of hundreds of jobs the own ones are offered first, and any other is found', async () => {
  // The jobs are between one and two years old, a day apart, so none of them is put first for
  // being new.
  await backend.sql(
    `insert into jobs (employer, name, active, created_at)
     select $1, 'Street ' || n, true, now() - interval '1 year' - n * interval '1 day' from generate_series(1, 300) n`,
    [firm],
  )
  // This also runs when the test fails. The shifts go first, because one of them points to a job
  // that is deleted after them.
  onTestFinished(async () => {
    await backend.sql('delete from time_entries where worker = $1', [idOf('crew')])
    await backend.sql(`delete from jobs where name like 'Street %'`)
  })
  const page = await openClock()
  const field = page.getByRole('combobox', { name: 'Job / project' })
  await field.click()
  expect(await page.getByRole('listbox', { name: 'Jobs' }).getByRole('option').first().innerText()).toContain(
    known.project.name,
  )
  // Written in small letters on purpose: the search has to find "Street 287" all the same.
  await field.fill('street 287')
  await page.getByRole('option', { name: 'Street 287' }).click()
  // What is read anew leaves the choice alone.
  await page.evaluate(() => window.WF.worker!.learn())
  await page.locator('#clock-btn').click()
  await status(page, 'Street 287')
  // The reloaded page has to find the name of a job again that isn't one of the person's own.
  await page.reload()
  await showClock(page)
  await status(page, 'Street 287')
  await page.getByText('Synced to office').waitFor()
})

// At the clock-in distance is no obstacle, but it needs a reason, and without one no shift may
// come about.
test('away from the site the office is told why', async () => {
  const page = await openClock({ geolocation: AWAY })
  await page.locator('#job-select').selectOption(known.project.id)
  await page.getByText("2.5 km away — you'll be asked for a reason").waitFor()
  await page.locator('#clock-btn').click()
  // Playwright looks for the name as a part of the title, so the pin in front of it doesn't
  // matter.
  const ask = page.getByRole('dialog', { name: "You're away from the jobsite" })
  await ask.getByText('about 2.5 km from Kensington Row townhouses (site limit 200 m)').waitFor()
  // First without a reason: the dialog stays open and nothing is stored.
  await ask.getByRole('button', { name: 'Clock in off-site' }).click()
  await ask.getByText('is required.').waitFor()
  expect(await shifts()).toEqual([])
  await ask.getByRole('textbox').fill('Fetching fittings ')
  await ask.getByRole('button', { name: 'Clock in off-site' }).click()
  await page.getByText('Synced to office').waitFor()
  // 0.0225 degrees of latitude, at about 111.2 km each, make 2502 m, shown as 2.5 km. The space
  // that was typed after the reason is cut off.
  expect(await shifts()).toMatchObject([
    { geo_flag: true, geo_distance: '2502', note: '📍 Off-site clock-in (2.5 km from site): Fetching fittings' },
  ])
})

// Goes through the gates one after another. A signed paper lets the same clock-in go on to the
// next gate, a cancelled one ends it, and a missing ticket can't be settled on the phone at all.
test('today’s briefing and assessment are signed at the clock-in, which then goes on; without the job’s tickets it ends', async () => {
  const [talk, assessment, boiler] = [idOf('talk today'), idOf('flha today'), idOf('job Brewery boiler room')]
  // The date comes from the business's own day, as the phone further down is in a time zone that
  // may already be in the next one.
  await backend.sql(
    `insert into safety_items (id, employer, title, topic_date, ppe)
     values ($1, $2, 'Ice on the ramp', wf.today($2), array['Steel-toe boots'])`,
    [talk, firm],
  )
  await backend.sql(
    `insert into flha (id, employer, job_id, assessment_date, created_by, risks)
     values ($1, $2, $3, wf.today($2), $4, array['confined_space'])`,
    [assessment, firm, boiler, idOf('marc')],
  )
  // There it is tomorrow already, but not where the business works.
  const page = await openClock({ timezoneId: 'Pacific/Kiritimati' })
  const sign = async (pad: Locator) => {
    // The mouse is moved by coordinates in the window, so the box has to be in view before it is
    // measured.
    await pad.scrollIntoViewIfNeeded()
    const { x, y } = (await pad.boundingBox())!
    await page.mouse.move(x + 20, y + 20)
    await page.mouse.down()
    await page.mouse.move(x + 90, y + 60)
    await page.mouse.up()
  }
  await page.locator('#job-select').selectOption(boiler)
  await page.locator('#clock-btn').click()
  const briefing = page.getByRole('dialog', { name: 'Safety Briefing' })
  await briefing.getByRole('heading', { name: 'Ice on the ramp' }).waitFor()
  await expectAccessible(page, '#paper-modal')
  // Signed off too early twice: first the equipment is missing, then the signature. Each message
  // names the one thing to do next.
  await briefing.getByRole('button', { name: 'Sign off' }).click()
  await briefing.getByText('Please confirm you have the required PPE before signing.').waitFor()
  await briefing.getByLabel('I confirm I have the required PPE on site: Steel-toe boots').check()
  await briefing.getByRole('button', { name: 'Sign off' }).click()
  await briefing.getByText('Please draw your signature in the box first.').waitFor()
  await sign(briefing.getByRole('img'))
  await briefing.getByRole('button', { name: 'Sign off' }).click()

  // Nobody has tapped the clock again: signing the briefing took the clock-in on to the next
  // paper.
  const hazards = page.getByRole('dialog', { name: 'Field Level Hazard Assessment' })
  await hazards.getByText('Confined space').waitFor()
  // Cancelling leaves no shift, but the briefing stays signed, so the next tap opens the
  // assessment straight away.
  await hazards.getByRole('button', { name: 'Cancel' }).click()
  await status(page, "You're clocked out.")
  await page.locator('#clock-btn').click()
  await sign(hazards.getByRole('img'))
  await hazards.getByRole('button', { name: 'Sign off' }).click()

  // With both papers signed the ticket is what remains. This stop has no paper to open, so its
  // message is shown and the attempt ends.
  await page.locator('.toast', { hasText: '• Gas B — not on file' }).click()
  expect(await shifts()).toEqual([])
  // The assessment and the tickets belong to the job, so without a job nothing holds the clock-in
  // back.
  await page.locator('#job-select').selectOption('')
  await page.locator('#clock-btn').click()
  await status(page, 'On the clock since')
  // Or the next test finds them on the clock.
  await page.getByText('Synced to office').waitFor()
  // The database checks how the picture begins, which saves comparing a whole drawing.
  expect(
    await backend.sql(
      `select signature like 'data:image/png%' as drawn, ppe_confirmed from safety_ack where safety_item = $1 and signed_at is not null`,
      [talk],
    ),
  ).toEqual([{ drawn: true, ppe_confirmed: true }])
})

// The phone has shown a running shift by the time the refusal comes, first after a wait without
// signal and then right at the tap. Both times the person must be able to clock in again, with
// their choice of job left as it was.
test('a clock-in that the office’s system refuses later locks nobody out', async () => {
  const page = await openClock({ expectedErrors: LOST })
  await page.context().setOffline(true)
  // No job is a choice as well. It is the one that gets lost most easily, as an empty value looks
  // like none.
  await page.locator('#job-select').selectOption('')
  await page.locator('#cost-cat').selectOption('Underground')
  await page.locator('#clock-btn').click()
  await status(page, 'On the clock since')
  // Not valid spares the rows that are already there and checks new ones. Is distinct from also
  // lets rows without a category pass.
  await backend.sql(
    `alter table time_entries add constraint no_tunnels check (cost_category is distinct from 'Underground') not valid`,
  )
  onTestFinished(() => void backend.sql('alter table time_entries drop constraint no_tunnels'))
  await page.context().setOffline(false)
  await page.locator('.toast', { hasText: "didn't take your clock-in" }).waitFor()
  await status(page, "You're clocked out.")
  await page.getByRole('button', { name: '1 saved-offline entry was refused' }).waitFor()
  const chosen = () => page.locator('#job-select').inputValue()
  expect(await chosen()).toBe('')
  const refresh = () => page.evaluate(() => window.WF.worker!.refresh())
  // The next request about shifts is held until goOn() is called, so there is time between the tap
  // and the refusal.
  const goOn = await holdNext(page, '**/time_entries*')
  await page.locator('#clock-btn').click()
  await status(page, 'On the clock since')
  // Others' work goes on meanwhile.
  await refresh()
  await goOn()
  await page.getByRole('dialog', { name: "Couldn't clock you in" }).getByRole('button', { name: 'OK' }).click()
  // After the refusal holdJob() has put the choice back, and fresh data must not replace it with a
  // suggestion.
  await refresh()
  expect(await chosen()).toBe('')
  // With a category that is allowed the same button works, so neither refusal has left anything
  // behind that blocks it.
  await page.locator('#cost-cat').selectOption('General')
  await page.locator('#clock-btn').click()
  await page.getByText('Synced to office').waitFor()
  await expect.poll(shifts).toMatchObject([{ cost_category: 'General', clock_out: null }])
})

// The office acts in the very moment in which the break is on its way. The phone has to believe
// the refusal and stop showing a running shift.
test('a break in a shift that the office has ended and settled is refused, and the clock shows its end', async () => {
  const page = await openClock({ expectedErrors: /403/ })
  await page.locator('#clock-btn').click()
  await page.getByText('Synced to office').waitFor()
  // The shift is ended and approved before the request goes on, so the page can't have known of it
  // when it sent the break.
  await page.route('**/rest/v1/time_entries*', async (route) => {
    await backend.sql('update time_entries set clock_out = now(), approved = true where worker = $1', [idOf('crew')])
    await route.continue()
  })
  await page.getByRole('button', { name: 'Start break' }).click()
  await page.locator('.toast', { hasText: "Couldn't update your break: The office has already settled this" }).waitFor()
  await status(page, "You're clocked out.")
})

// A shift can be missing at the office for two reasons, and the phone has to tell them apart: a
// restored backup, after which it helps out with its own copy, and a deletion, which it must
// respect.
test('shifts that an older backup lost are sent again, those that the office deleted are not', async () => {
  // This shift wasn't made on the phone. It comes back later all the same, because the phone keeps
  // what it has learned from the office as well.
  await backend.sql(
    `insert into time_entries (employer, worker, clock_in, clock_out) values ($1, $2, now() - interval '6 hours', now() - interval '2 hours')`,
    [firm, idOf('crew')],
  )
  const page = await openClock()
  await page.locator('#clock-btn').click()
  await status(page, 'On the clock since')
  await page.getByText('Synced to office').waitFor()
  const before = (await shifts()).map(({ id }) => id)
  expect(before).toHaveLength(2)
  await backend.sql('delete from time_entries where id = any ($1)', [before])
  // The office's record of deletions is emptied too. Without it the rows look as if they had never
  // been deleted, as after a return to an older backup.
  await backend.sql('delete from wf.deleted_shifts')
  await page.reload()
  // The ids are the same and in the same order, so the shifts were restored and not made anew.
  await expect.poll(async () => (await shifts()).map(({ id }) => id)).toEqual(before)
  await showClock(page)
  await status(page, 'On the clock since')
  await page.getByText('Synced to office').waitFor()
  // By then it knows from the office, too, that they are there.
  await page.waitForLoadState('networkidle')

  // The same deletion, but its record stays this time, and so the phone says what happened instead
  // of sending the shifts again.
  await backend.sql('delete from time_entries where id = any ($1)', [before])
  await page.reload()
  await page.getByText('The office deleted the shift that you began at').waitFor()
  expect(await shifts()).toEqual([])
})

// Logging out could leave punches behind on the phone. If the connection is there, they go out
// first.
test('what still waits on the phone is sent before its owner logs out', async () => {
  const page = await openClock({ expectedErrors: /Failed to load resource/ })
  // Matches an address that ends with the table's name or goes on with on_conflict. Other queries
  // on the table pass, so only the saving fails.
  const saving = /rest\/v1\/time_entries(\?on_conflict.*)?$/
  await page.route(saving, (route) => route.abort())
  await page.locator('#job-select').selectOption('')
  await page.locator('#clock-btn').click()
  await page.getByText('1 saved offline').waitFor()
  expect(await shifts()).toEqual([])
  // The connection is free again before the logout, and the logout itself has to be what sends the
  // shift.
  await page.unroute(saving)
  await page.locator('#menu-toggle').click()
  // On another device the person may be on the clock.
  const ended = page.waitForRequest('**/auth/v1/logout?scope=local')
  await page.getByRole('button', { name: 'Log out' }).click()
  await page.waitForURL('**/app/index.html')
  await ended
  // Read at once and without polling: the shift has arrived before the phone has left the app.
  expect(await shifts()).toHaveLength(1)
})

// Here the punches can't be sent. A person who logs out gets to choose; one whose session simply
// ends can't be asked and must at least be told.
test('whoever logs out with punches on the phone, or is signed out, is told that the office doesn’t have them', async () => {
  const page = await openClock({ expectedErrors: LOST })
  await page.route('**/rest/v1/time_entries*', (route) => route.abort())
  await page.locator('#clock-btn').click()
  await page.getByText('1 saved offline').waitFor()
  await page.locator('#menu-toggle').click()
  await page.getByRole('button', { name: 'Log out' }).click()
  const warning = page.getByRole('dialog', { name: '1 entry has not reached the office yet' })
  await warning.getByRole('button', { name: 'Stay logged in' }).click()
  await warning.waitFor({ state: 'detached' })
  // Ends the session past the menu and its question, as it happens when a sign-in ceases to be
  // valid.
  await page.evaluate(() => window.WF.supa.auth.signOut({ scope: 'local' }))
  await page.getByText("doesn't reach the office until you sign in again").waitFor()
  // The page stays where it is. If it moved on to the sign-in, the message would be gone before
  // anybody had read it.
  expect(new URL(page.url()).pathname).toBe('/app/worker.html')
})

// Without a session there is nothing to show at the clock. The way to the sign-in has to work from
// what the service worker holds, or the browser's own error page would appear.
test('a phone without signal and sign-in opens the crew’s sign-in page', async () => {
  const page = await openPage(backend, 'worker-login.html', { ...PHONE, serviceWorkers: 'allow', expectedErrors: LOST })
  await page.waitForFunction(() => navigator.serviceWorker.controller?.state === 'activated')
  await page.context().setOffline(true)
  await page.goto(new URL('worker.html', page.url()).href)
  await page.waitForURL('**/app/worker-login.html')
  await page.getByRole('heading', { name: 'Worker sign in' }).waitFor()
})

// The end is set at twelve hours after the start, whenever the app is opened again: after thirteen
// hours the shift still counts 43,200,000 ms and not an hour more.
test('a forgotten shift ends after twelve hours and goes to the office', async () => {
  await backend.sql(
    `insert into time_entries (employer, worker, clock_in) values ($1, $2, now() - interval '13 hours')`,
    [firm, idOf('crew')],
  )
  const page = await openClock()
  await page.locator('.toast', { hasText: 'automatically closed at 12 hours' }).waitFor()
  await status(page, "You're clocked out.")
  const [shift] = await shifts()
  expect([shift!.clock_out - shift!.clock_in, shift!.flagged_review]).toEqual([12 * 3_600_000, true])
})

// The person ends this shift themselves, but far beyond the limit. That happens without signal, so
// the mark for the office has to survive the wait on the phone.
test('a forgotten shift that is ended without signal goes to the office too', async () => {
  const page = await openClock({ expectedErrors: LOST })
  await page.locator('#clock-btn').click()
  await page.getByText('Synced to office').waitFor()
  await page.context().setOffline(true)
  // Only the page's clock jumps fifteen hours ahead; the backend keeps the real time.
  await page.clock.setFixedTime(Date.now() + 15 * 3_600_000)
  await page.locator('#clock-btn').click()
  await page.getByLabel('Hours logged are 100% accurate?').check()
  await page.getByRole('button', { name: 'Confirm & clock out' }).click()
  await status(page, "You're clocked out.")
  // The clock is put right before the signal returns, so the sending isn't mistaken for that of a
  // phone with a wrong clock.
  await page.clock.setFixedTime(Date.now())
  await page.context().setOffline(false)
  // The person has confirmed the hours, and the shift is marked nevertheless.
  await expect.poll(shifts).toMatchObject([{ clock_out: expect.any(Date), hours_accurate: true, flagged_review: true }])
})

// The questions at the clock-out take time, and the shift may change under them. What the person
// says must still arrive, above all an injury, while the end that was set meanwhile stays.
test('whoever is hurt is heard, though their shift has ended while they answered the questions, and its hours stay', async () => {
  onTestFinished(() => void backend.sql(`delete from notifications where title like 'Injury at%'`))
  const page = await openClock({ expectedErrors: /403/ })
  const refresh = () => page.evaluate(() => window.WF.worker!.refresh())
  // Two ways to lose the shift while answering: the office ends it after 3 hours, or its start
  // turns out to lie 20 hours back, so that the limit cuts it to 12.
  for (const [meanwhile, hours] of [
    [`set clock_out = clock_in + interval '3 hours', edited_at = now(), task_notes = 'Site closed'`, 3],
    [`set clock_in = now() - interval '20 hours'`, 12],
  ] as const) {
    await backend.sql('delete from time_entries where worker = $1', [idOf('crew')])
    await backend.sql(
      `insert into time_entries (employer, worker, clock_in) values ($1, $2, now() - interval '4 hours')`,
      [firm, idOf('crew')],
    )
    await refresh()
    await status(page, 'On the clock since')
    await page.locator('#clock-btn').click()
    await backend.sql(`update time_entries ${meanwhile} where worker = $1`, [idOf('crew')])
    // The page learns of the end while the questions are open, and they must stay there to be
    // answered.
    await refresh()
    await page.getByLabel('Were you injured').check()
    await page.getByLabel('What did you accomplish').fill('Cut my hand')
    await page.getByRole('button', { name: 'Confirm & clock out' }).click()
    // The message of the first round may still be there in the second, so the last one is taken.
    await page.locator('.toast', { hasText: 'reported an injury' }).last().click()
    const [shift] = await shifts()
    expect(shift).toMatchObject({
      injured: true,
      flagged_review: true,
      task_notes: expect.stringContaining('Cut my hand'),
    })
    // The late answer adds the injury and the words but no time: 3 hours are 10,800,000 ms, and it
    // is 12 hours in the second round.
    expect(shift!.clock_out - shift!.clock_in).toBe(hours * 3_600_000)
    await page.getByRole('button', { name: 'Not now' }).click()
  }

  // It has ended at its limit on another phone, and this page hasn't heard of it.
  await backend.sql('delete from time_entries where worker = $1', [idOf('crew')])
  // Four seconds before the limit. The questions open while the shift still runs, and after the
  // wait of five seconds the limit has passed.
  await backend.sql(
    `insert into time_entries (employer, worker, clock_in) values ($1, $2, now() - interval '11:59:56')`,
    [firm, idOf('crew')],
  )
  await refresh()
  await page.locator('#clock-btn').click()
  await page.getByLabel('What did you accomplish').fill('Cut my hand')
  await wait(5000)
  // The page isn't refreshed after this, so it sends its clock-out for a shift that it believes to
  // be running.
  await backend.sql(`update time_entries set clock_out = clock_in + interval '12 hours' where worker = $1`, [
    idOf('crew'),
  ])
  await page.getByRole('button', { name: 'Confirm & clock out' }).click()
  await page.getByRole('button', { name: 'Not now' }).click()
  const [limited] = await shifts()
  // The hours stop at the limit, and the words are added all the same.
  expect([limited!.clock_out - limited!.clock_in, limited!.task_notes]).toEqual([
    12 * 3_600_000,
    expect.stringContaining('Cut my hand'),
  ])

  await page.locator('#clock-btn').click()
  await status(page, 'On the clock since')
  await page.getByText('Synced to office').waitFor()
  await page.locator('#clock-btn').click()
  // A deleted shift has no row that could take the answers. The dialog has to say so itself
  // instead of pretending that they were saved.
  await backend.sql('delete from time_entries where worker = $1', [idOf('crew')])
  await page.getByLabel('What did you accomplish').fill('Cut my hand')
  await page.getByRole('button', { name: 'Confirm & clock out' }).click()
  await expect.poll(() => page.innerText('#co-msg')).toBe('The office has deleted this shift.')
})

// One clock-out has a lot to carry: tasks, an injury, an open break and the distance. The daily
// report after it then has to survive a closed app, a failed sending and a lost answer without
// being lost or filed twice.
test('the end of a shift tells the office about injuries, tasks and the day', async () => {
  await backend.sql('delete from worker_tasks where worker = $1', [idOf('crew')])
  await backend.sql(
    `insert into worker_tasks (employer, worker, job_id, title) select $1, $2, $3, unnest(array['Hang the drains', 'Test the risers'])`,
    [firm, idOf('crew'), known.project.id],
  )
  // Due in a week, so it must not appear among the tasks that are carried over.
  await backend.sql(
    `insert into worker_tasks (employer, worker, job_id, title, due_date) values ($1, $2, $3, 'Next week', current_date + 7)`,
    [firm, idOf('crew'), known.project.id],
  )
  // The break has been open for an hour, and the clock-out has to close it.
  await backend.sql(
    `insert into time_entries (employer, worker, job_id, clock_in, active_break_start)
     values ($1, $2, $3, now() - interval '3 hours', now() - interval '1 hour')`,
    [firm, idOf('crew'), known.project.id],
  )
  // The phone is away from the site. A clock-out isn't stopped by that, but the distance goes into
  // the note.
  const page = await openClock({ geolocation: AWAY, expectedErrors: LOST })
  await page.locator('#clock-btn').click()
  await page.locator('#co-tasks').getByLabel('Hang the drains').check()
  await page.getByLabel('Were you injured').check()
  await page.getByLabel('What did you accomplish').fill('Slipped on the ramp')
  await page.getByRole('button', { name: 'Confirm & clock out' }).click()
  await page.locator('.toast', { hasText: 'reported an injury' }).waitFor()
  const [shift] = await shifts()
  // The note is put together from what was typed, the task left unticked and the distance. Next
  // week's task is missing from it, as it should be.
  expect(shift).toMatchObject({
    injured: true,
    flagged_review: true,
    task_notes: 'Slipped on the ramp · ⏳ Carried over: Test the risers · 📍 Clocked out ~2.5 km from site',
    active_break_start: null,
  })
  const rung = await backend.sql(`select body from notifications where recipient = $1 and title like 'Injury at%'`, [
    idOf('office'),
  ])
  expect(rung).toEqual([{ body: expect.stringContaining('Slipped on the ramp') }])
  // The break ends at the same millisecond as the shift, so it can't reach beyond it.
  expect(Date.parse(shift!.breaks[0].end_time)).toBe(shift!.clock_out.getTime())
  // Polled, because the tick is stored apart from the shift and may come a little later.
  await expect
    .poll(() => backend.sql('select title from worker_tasks where worker = $1 and done_at is not null', [idOf('crew')]))
    .toEqual([{ title: 'Hang the drains' }])

  await page.getByRole('button', { name: 'Yes, file one' }).click()
  await page.getByLabel('What did you do today?').fill('Hung the drains')
  // The phone needs room and closes the app.
  await page.reload()
  await showClock(page)
  await page.getByRole('button', { name: 'Daily report' }).click()
  // What was typed had been kept before the report was sent, or the reload would have taken it.
  expect(await page.getByLabel('What did you do today?').inputValue()).toBe('Hung the drains')
  await page.getByRole('button', { name: 'Submit report' }).click()
  // Set up only now, as the report is sent after the last question and not with the button before
  // it.
  await page.route('**/site_logs*', (route) => route.abort())
  await page.getByRole('button', { name: 'Skip' }).click()
  await page.locator('.toast', { hasText: "Couldn't file the report" }).waitFor()
  // What was typed is still there for the next try, and for no other project.
  await page.unroute('**/site_logs*')
  // A shift on another job makes the report start there, and the words kept for the first job must
  // not slip into it.
  await backend.sql('insert into time_entries (employer, worker, job_id, clock_in) values ($1, $2, $3, now())', [
    firm,
    idOf('crew'),
    known.visit.id,
  ])
  await page.reload()
  await showClock(page)
  await status(page, 'On the clock')
  await page.getByRole('button', { name: 'Daily report' }).click()
  const words = page.getByLabel('What did you do today?')
  expect([await words.inputValue(), await page.locator('#dlg-job').inputValue()]).toEqual(['', known.visit.id])
  await page.getByRole('button', { name: 'Cancel' }).click()
  // With that shift gone the report belongs to the first job again, where the kept words are
  // waiting.
  await backend.sql('delete from time_entries where job_id = $1', [known.visit.id])
  await page.reload({ waitUntil: 'networkidle' })
  await showClock(page)
  const file = async () => {
    await page.getByRole('button', { name: 'Daily report' }).click()
    await page.getByRole('button', { name: 'Submit report' }).click()
    await page.getByRole('button', { name: 'Skip' }).click()
  }
  // It is filed once, though its answer gets lost and the phone closes the app.
  await page.route('**/site_logs*', loseAnswer)
  await file()
  await page.locator('.toast', { hasText: "Couldn't file the report" }).last().waitFor()
  await page.unroute('**/site_logs*')
  await page.reload()
  await showClock(page)
  // The second try sends the same report again, and the phone has even forgotten the first one
  // through the reload.
  await file()
  await page.locator('.toast', { hasText: '✓ Daily report filed — thanks!' }).waitFor()
  // toEqual allows exactly one row, so the second sending was recognised as the same report.
  expect(
    await backend.sql(
      `select job_id, work_done, labor from site_logs where source = 'worker' and work_done = 'Hung the drains'`,
    ),
  ).toEqual([
    {
      job_id: known.project.id,
      work_done: 'Hung the drains',
      labor: [{ worker: idOf('crew'), name: 'Sam Okafor', hours: 0 }],
    },
  ])
})

// Someone who belongs to no crew has visits instead of a steady job. The app has to propose the
// right place at each point: today's visit, then the next one, and for the report the last place
// of work.
test('whoever goes to visits alone clocks in at today’s, goes on to the next one, and reports of where they were last', async () => {
  await keepDays(backend)
  // Taken off the crews, so no steady job comes before the visits.
  await backend.sql('delete from job_crew where worker = $1', [idOf('crew')])
  const page = await openClock()
  const chosen = (select: string) => page.locator(`${select} option:checked`).getAttribute('label')
  expect(await chosen('#job-select')).toBe('Kitchen faucet and disposer')
  await page.locator('#clock-btn').click()
  // The phone is at SITE, away from the visit, so the clock-in asks for a reason.
  await page.getByLabel('Reason for clocking in').fill('Parked down the block')
  await page.getByRole('button', { name: 'Clock in off-site' }).click()
  await page.getByRole('button', { name: 'Switch job' }).click()
  expect(await chosen('#sw-job')).toBe('Basin faucets, two bathrooms')
  await page.getByText('Synced to office').waitFor()
  // The shift is ended and moved to the townhouses, which makes them the last place of work though
  // the phone clocked in elsewhere.
  await backend.sql('update time_entries set clock_out = now(), job_id = $2 where worker = $1', [
    idOf('crew'),
    known.project.id,
  ])
  await page.reload({ waitUntil: 'networkidle' })
  await showClock(page)
  await page.getByRole('button', { name: 'Daily report' }).click()
  expect(await chosen('#dlg-job')).toBe(known.project.name)
})

// The proposal follows the person and not just the calendar: a visit that they are travelling to
// or working at goes before the one that is next in the plan.
test('the clock shows where somebody is, and the next visit once they leave one that is done, also without signal', async () => {
  await keepDays(backend)
  await backend.sql('delete from job_crew where worker = $1', [idOf('crew')])
  const next = 'Basin faucets, two bathrooms'
  // Moved to today, so it is what the clock proposes before anybody sets out.
  await backend.sql('update private.jobs set scheduled_date = $2 where name = $1', [next, day(0)])
  const page = await openClock({ expectedErrors: LOST, hearsNews: true })
  const shown = () => page.locator('#job-select option:checked').getAttribute('label')
  expect(await shown()).toBe(next)
  await page.evaluate(() => window.__showView!('view-schedule'))
  const card = page.locator(`#sched-root [data-id="${known.visit.id}"]`)
  // Setting out is enough to change the proposal; no shift has begun yet.
  await card.getByRole('button', { name: 'On my way' }).click()
  await card.getByRole('button', { name: "I've arrived" }).waitFor()
  await showClock(page)
  expect(await shown()).toBe(known.visit.name)
  await page.locator('#clock-btn').click()
  await page.getByLabel('Reason for clocking in').fill('Parked down the block')
  await page.getByRole('button', { name: 'Clock in off-site' }).click()
  await status(page, known.visit.name)
  await backend.sql('update private.jobs set work_done_at = now() where id = $1', [known.visit.id])
  await page.evaluate(() => window.__showView!('view-schedule'))
  // The page takes this for a returning signal and asks for news, which saves waiting for it to
  // look by itself.
  await page.evaluate(() => void window.dispatchEvent(new Event('online')))
  await card.filter({ hasText: 'Done' }).waitFor()
  // The visit is done, but the person is still on the clock there, so the choice must not jump
  // ahead of them.
  expect(await shown()).toBe(known.visit.name)
  // From here on the phone must work out the next visit from what it already knows.
  await page.context().setOffline(true)
  await page.locator('#onclock-out').click()
  await page.getByRole('button', { name: 'Confirm & clock out' }).click()
  await expect.poll(shown).toBe(next)
})

// After a clock-out the last job stays chosen, so that a person can go on after lunch with one
// tap. New jobs that come in from the office must not move that choice.
test('whoever clocks out can go on where they were, whatever the page learns meanwhile', async () => {
  const begun = 'insert into time_entries (employer, worker, job_id, clock_in) values ($1, $2, $3, now())'
  await backend.sql(begun, [firm, idOf('crew'), altadore.id])
  const page = await openClock({ hearsNews: true })
  await status(page, 'Altadore infill')
  await page.locator('#onclock-out').click()
  await page.getByRole('button', { name: 'Confirm & clock out' }).click()
  await status(page, "You're clocked out.")
  // A job that nobody has chosen, added so that the page has something new to learn.
  await backend.sql(`insert into jobs (employer, name, status) values ($1, 'Aldridge kitchen', 'Active')`, [firm])
  const choice = page.locator('#job-select')
  // The page finds the new job by itself, which may take a while, hence the long wait.
  await choice.filter({ hasText: 'Aldridge kitchen' }).waitFor({ state: 'attached', timeout: 40_000 })
  expect(await choice.inputValue()).toBe(altadore.id)
  await page.reload()
  await showClock(page)
  // The reload drops the choice from the page, so now it has to come from the last shift or from
  // what the phone has kept.
  expect(await choice.inputValue()).toBe(altadore.id)
})

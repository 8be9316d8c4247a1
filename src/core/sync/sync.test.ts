/*
 * Drives the whole path of a write in browser pages against a test backend: saved through
 * `qUpsert`, kept in IndexedDB, sent by a replay, then settled or refused. A line between page and
 * backend can be cut, mended or made to hold an answer, and it records the writes that reach it.
 * The tests compare that record with the rows in the database and the writes still on the device.
 * Pages of one context share storage and session, which is how a second tab, a closed app and the
 * next person are played.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { type Demo, firm } from '../../../backend/seed/world'
import { idOf, tokenOf } from '../../../tests/backend'
import { PHONE } from '../../../tests/browser'
import { type Line, lineForTest } from '../../../tests/line'
import { workbench } from '../../../tests/workbench'

const OPTIONS = { ...PHONE, as: 'crew', expectedErrors: /Failed to load resource|ERR_/ } as const
const QUEUED = { error: null, queued: true }

test('what is done without signal survives the closed app and arrives in order, each once, with two pages open', async () => {
  const line = await lineForTest()
  const first = await open(line)
  const context = first.context()
  await context.setOffline(true)
  const breaks = [{ id: 'b1', start_time: '2026-03-02T18:00:00Z', end_time: '2026-03-02T18:30:00Z' }]
  // The three states of monday have one id and so must arrive in this order; tuesday is a row of
  // its own.
  const day = [
    shift('monday'),
    shift('monday', { breaks }),
    shift('monday', { breaks, clock_out: '2026-03-02T22:00:00+00:00' }),
    shift('tuesday'),
  ]
  for (const row of day) expect(await save(first, row)).toEqual(QUEUED)
  expect(await first.textContent('#sync-badge')).toBe('⏳ 4 saved offline — will sync when online')
  expect(line.written('time_entries')).toEqual([])

  // Cut before the signal returns, so that the first page's own replay fails and all four writes
  // still wait when two other pages open.
  line.cut()
  await context.setOffline(false)
  const pages = [await openAnother(first), await openAnother(first)]
  await first.close()
  for (const page of pages) await expect.poll(() => page.textContent('#sync-badge')).toContain('4 saved offline')
  line.mend()
  // Both pages replay the same records at once. Each row has one sender at a time, who first looks
  // whether the write still waits, so neither repeats what the other has sent.
  await Promise.all(pages.map((page) => call(page, 'flushSync')))
  // A page whose first try met the cut line may go on with another row in the meantime.
  const sent = line.written('time_entries')
  // Split by row, because order is promised within a row and not between rows.
  const [monday, tuesday] = [idOf('monday'), idOf('tuesday')].map((row) => sent.filter(({ id }) => id === row))
  expect([...monday!, ...tuesday!]).toEqual(day)
  for (const page of pages) await expect.poll(() => page.locator('#sync-badge').count()).toBe(0)
  expect(await shifts(line)).toEqual([
    { id: idOf('monday'), clock_out: '2026-03-02T22:00:00+00:00', breaks },
    { id: idOf('tuesday'), clock_out: null, breaks: [] },
  ])
})

// State n has n breaks, so the number of breaks tells which state arrived. The page isn't wired,
// so that sending starts where the test asks for it.
test('a lost answer or a page closed in the middle of sending may repeat a write but reorders none', async () => {
  const line = await lineForTest()
  const page = await open(line, false)
  await page.context().setOffline(true)
  const breaks = [16, 17, 18, 19].map((hour) => ({
    start_time: `2026-03-02T${hour}:00:00Z`,
    end_time: `2026-03-02T${hour}:10:00Z`,
  }))
  const states = [1, 2, 3, 4].map((count) => shift('monday', { breaks: breaks.slice(0, count) }))
  for (const row of states) await save(page, row)

  // Browsers repeat a request by themselves, too.
  const arrived = () => [...new Set(line.written('time_entries').map(({ breaks }) => breaks.length))]
  // Repeats are allowed, steps back are not: 1, 1, 2, 3, 3, 4 passes, while 1, 3, 2 fails.
  const inOrder = () =>
    line.written('time_entries').every(({ breaks }, at, all) => breaks.length >= (all[at - 1]?.breaks.length ?? 0))
  // The first state arrives but isn't confirmed, so the replay holds its row and keeps states two
  // to four back.
  line.onWrite = ({ breaks }) => breaks.length === 1 || (breaks.length === 3 && new Promise(() => {}))
  await page.context().setOffline(false)
  await call(page, 'flushSync')
  // The row's newer states wait for the one that nobody confirmed.
  expect(arrived()).toEqual([1])
  line.onWrite = ({ breaks }) => breaks.length === 3 && new Promise(() => {})
  // Not awaited, since the third state gets no answer. The page is closed during this call, and
  // the catch swallows the error that follows.
  void call(page, 'flushSync').catch(() => {})
  await expect.poll(arrived).toEqual([1, 2, 3])
  const next = await openAnother(page, false)
  await page.close()
  line.onWrite = undefined
  // Wiring starts a replay at once. The third state was never settled, so it is still in the store
  // and is sent again before the fourth.
  await call(next, 'wireOfflineSync')
  await expect.poll(() => call(next, 'ZBQ.count')).toBe(0)
  expect(arrived()).toEqual([1, 2, 3, 4])
  expect(inOrder()).toBe(true)
  expect((await shifts(line))[0]!.breaks).toHaveLength(4)
})

test('a write is safe on the device before it is sent, and nobody waits long for a connection that says nothing', async () => {
  const line = await lineForTest()
  const page = await open(line)
  // With the page's clock in the test's hands, ten seconds pass at once.
  await page.clock.install()
  line.onWrite = () => new Promise(() => {})
  const answer = save(page, shift('monday'))
  // The request must be under way before the clock moves, or the time would pass before the save
  // waits for its answer.
  await expect.poll(() => line.written('time_entries').length).toBe(1)
  // Delivery itself has 120 seconds of patience, so the person gets the answer while the request
  // is still open.
  await page.clock.fastForward(10_000)
  expect(await answer).toEqual(QUEUED)
  // This page closes without an answer. That the next page can send tuesday shows that it was
  // stored before it was sent.
  void save(page, shift('tuesday')).catch(() => {})
  await expect.poll(() => line.written('time_entries').length).toBe(2)
  const next = await openAnother(page, false)
  await page.close()
  line.onWrite = undefined
  await call(next, 'wireOfflineSync')
  await expect.poll(() => call(next, 'ZBQ.count')).toBe(0)
  expect(await shifts(line)).toHaveLength(2)
})

test('a new write goes behind older ones of its row and past the others', async () => {
  const line = await lineForTest()
  const page = await open(line)
  line.cut()
  expect(await save(page, shift('monday'))).toEqual(QUEUED)
  line.mend()
  let answer = () => {}
  // Holds monday's request until `answer` is called; false then lets it through. Other rows pass
  // freely.
  line.onWrite = ({ id }) => id === idOf('monday') && new Promise((go) => (answer = () => go(false)))
  void call(page, 'flushSync').catch(() => {})
  await expect.poll(() => line.written('time_entries').length).toBe(1)
  // The line works, but an older state of monday is still on its way, so this one is queued
  // instead of overtaking it.
  expect(await save(page, shift('monday', { clock_out: '2026-03-02T22:00:00+00:00' }))).toEqual(QUEUED)
  expect(await save(page, shift('tuesday'))).toEqual({ error: null, online: true })
  // Lifted before the answer is given, or the second state of monday would be held as well.
  line.onWrite = undefined
  answer()
  await expect.poll(() => call(page, 'ZBQ.count')).toBe(0)
  // The replay reads the store again after its first round, so it also sends the state that was
  // queued while it ran.
  expect(line.written('time_entries').map(({ id, clock_out }) => [id, Boolean(clock_out)])).toEqual([
    [idOf('monday'), false],
    [idOf('tuesday'), false],
    [idOf('monday'), true],
  ])
})

test('a refused write is told at once, or kept and shown when it was made without signal', async () => {
  const line = await lineForTest()
  const page = await open(line)
  // No timestamp, so the database answers 22007, which belongs to class 22 and is final.
  const wrong = shift('monday', { clock_in: 'this morning' })
  const answer = await save(page, wrong)
  expect(answer).toMatchObject({ refused: true, error: { code: '22007' } })
  expect(await call(page, 'ZBQ.count')).toBe(0)

  await page.context().setOffline(true)
  // Nobody can be told of the refusal yet, so the write is stored and later marked instead of
  // removed.
  await save(page, wrong)
  await save(page, shift('tuesday'))
  await page.context().setOffline(false)
  await expect
    .poll(() => page.locator('#sync-refused').textContent())
    .toBe('⚠ 1 saved-offline entry was refused — tap to see why')
  // A refused write doesn't hold up the others: tuesday is sent in spite of it.
  expect((await shifts(line)).map(({ id }) => id)).toEqual([idOf('tuesday')])
  await page.click('#sync-refused')
  expect(await page.textContent('.dlg .note')).toContain(` — ${answer.error.message}\n\nThey did NOT reach`)
  await page.click('text=Keep for now')
  // A marked write is no longer due, so the replay neither sends nor drops it. It isn't merged
  // into reads either, as it no longer waits.
  await call(page, 'flushSync')
  expect(await call(page, 'ZBQ.count')).toBe(1)
  expect(await call(page, 'mergeQueuedAcks', [], 'time_entries')).toEqual([])
  await page.click('#sync-refused')
  await page.click('text=Remove from this phone')
  await expect.poll(() => page.locator('#sync-refused').count()).toBe(0)
  expect(await call(page, 'ZBQ.count')).toBe(0)
})

test('of rows that belong together none is written after one that was refused', async () => {
  const line = await lineForTest()
  const page = await open(line)
  // The callback is made inside the page, because functions can't be handed over to it.
  const saveBoth = (rows: object[]) =>
    page.evaluate((both) => window.WF.qUpsertAll('time_entries', both, 'id', () => {}), rows)
  const tuesday = shift('tuesday')
  const refused = { refused: true, error: expect.anything() }
  // Tuesday is valid by itself but is refused along with monday, and neither is stored or written.
  expect(await saveBoth([shift('monday', { clock_in: 'this morning' }), tuesday])).toMatchObject([refused, refused])
  expect([await call(page, 'ZBQ.count'), await shifts(line)]).toEqual([0, []])
  expect(await saveBoth([shift('monday'), tuesday])).toEqual(Array(2).fill({ error: null, online: true }))

  line.cut()
  expect(await saveBoth([shift('monday', { note: 'Late' }), tuesday])).toEqual([QUEUED, QUEUED])
  line.mend()
  await call(page, 'flushSync')
  await expect.poll(() => call(page, 'ZBQ.count')).toBe(0)
  // Where the line comes back between the two, the second one is there first.
  const late = line.written('time_entries').slice(-2)
  // Looks at the last two writes in either order, as these are separate rows.
  expect(late).toEqual(expect.arrayContaining([shift('monday', { note: 'Late' }), tuesday]))
})

test('what a failing server or a switched-off account didn’t take is sent as soon as it can be, while the app stays open', async () => {
  const line = await lineForTest()
  const page = await open(line)
  await page.clock.install()
  line.cut()
  expect(await save(page, shift('monday'))).toEqual(QUEUED)
  line.mend()
  // Twenty seconds is the first pause. The browser never went offline here, so no event starts the
  // replay, only the timer.
  await page.clock.fastForward(20_000)
  await expect.poll(() => call(page, 'ZBQ.count')).toBe(0)

  const switchTo = (active: boolean) =>
    line.backend.sql('update private.profiles set active = $2 where id = $1', [idOf('crew'), active])
  // This policy looks only at the worker's id and would let a switched-off account write. Without
  // it the backend's other policies decide.
  await line.backend.sql(`drop policy "Test crew" on time_entries`)
  await switchTo(false)
  // The database refuses, but the profile is not active, so the write waits instead of being
  // marked as refused.
  expect(await save(page, shift('tuesday'))).toEqual(QUEUED)
  // A change that finds no row counts as taken back, which is a refusal too; the switched-off
  // account turns it into waiting as well.
  const change = { id: idOf('monday'), note: 'Took the van' }
  expect(await call(page, 'qChange', 'time_entries', change)).toEqual(QUEUED)
  await switchTo(true)
  // Longer than the first pause of 20 seconds and the doubled one of 40.
  await page.clock.fastForward(60_000)
  await expect.poll(() => call(page, 'ZBQ.count')).toBe(0)
  expect(await shifts(line)).toHaveLength(2)
})

test('the next person on the same phone neither sends nor loses what the first one did', async () => {
  const line = await lineForTest()
  const page = await open(line)
  await page.context().setOffline(true)
  await save(page, shift('monday'))
  // Only the stored session changes. The open page isn't loaded again and still belongs to the
  // crew member.
  await signIn(line, page, 'lead')
  // The page of the first person is still open and still theirs.
  await save(page, shift('monday', { clock_out: '2026-03-02T22:00:00+00:00' }))
  await page.context().setOffline(false)

  const next = await openAnother(page)
  // Another person's waiting writes don't put this one behind, so it is sent directly.
  expect(await save(next, shift('leads', { worker: idOf('lead') }))).toEqual({ error: null, online: true })
  await call(next, 'flushSync')
  // The badges count neither as waiting nor as refused what belongs to somebody else.
  expect(await next.locator('#sync-badges > *').count()).toBe(0)
  expect(line.written('time_entries').map(({ id }) => id)).toEqual([idOf('leads')])

  await signIn(line, page, 'crew')
  await call(await openAnother(page), 'flushSync')
  await expect.poll(() => call(page, 'ZBQ.count')).toBe(0)
  // Both states of monday arrive once their maker is signed in again, after the lead's shift.
  expect(line.written('time_entries').map(({ id }) => id)).toEqual([idOf('leads'), idOf('monday'), idOf('monday')])
})

test('a session that has run out, though not by a clock that is behind, is renewed and costs no punch', async () => {
  const line = await lineForTest()
  const page = await open(line)
  let renewals = 0
  // Stands in for the sign-in service: it counts the renewals and hands out a token that the
  // backend accepts.
  await page.route('**/auth/v1/token?*', (route) => {
    renewals++
    const session = { access_token: tokenOf(line.backend.context, 'crew'), refresh_token: 'next', expires_in: 3600 }
    const headers = { 'access-control-allow-origin': '*', 'access-control-allow-headers': '*' }
    return route.fulfill({ headers, json: { ...session, token_type: 'bearer', user: { id: idOf('crew') } } })
  })
  // Only the token is replaced. The stored expiry stays as it was, so the page learns from the
  // backend's answer that the session is over.
  await keepSession(page, { access_token: 'outdated' })
  expect(await save(page, shift('monday'))).toEqual({ error: null, online: true })
  expect(await shifts(line)).toHaveLength(1)

  await keepSession(page, { access_token: 'outdated' })
  // The token is bad again and no second renewal is made. An unknown sender is no refusal, so the
  // punch waits on the device.
  expect(await save(page, shift('tuesday'))).toEqual(QUEUED)
  expect(renewals).toBe(1)
})

test('a device without room says so and keeps the order', async () => {
  const line = await lineForTest()
  const page = await open(line)
  // The quota is set through the DevTools protocol, which Playwright offers for Chromium only.
  const tools = await page.context().newCDPSession(page)
  const { origin } = new URL(page.url())
  await tools.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1_000_000 })
  await page.context().setOffline(true)
  await save(page, shift('monday'))
  // 2.5 million characters against a quota of 1,000,000 bytes: monday fits, this doesn't.
  const tuesday = shift('tuesday', { note: 'long '.repeat(500_000) })
  // With neither signal nor room the write is nowhere, so the save must report an error instead of
  // calling it queued.
  expect(await save(page, tuesday)).toEqual({ error: { message: expect.stringContaining('was not saved') } })
  expect(await call(page, 'ZBQ.count')).toBe(1)
  await page.context().setOffline(false)
  await expect.poll(() => call(page, 'ZBQ.count')).toBe(0)
  // With a connection the full device is no obstacle: nothing older of this row waits, so the
  // write goes straight to the backend.
  expect(await save(page, tuesday)).toEqual({ error: null, online: true })
  expect(line.written('time_entries').map(({ id }) => id)).toEqual([idOf('monday'), idOf('tuesday')])
})

/**
 * The same name gives the same id, so two calls with 'monday' are two states of one row. `more`
 * adds columns or replaces the defaults.
 */
const shift = (name: string, more: Record<string, unknown> = {}) => ({
  id: idOf(name),
  worker: idOf('crew'),
  employer: firm,
  clock_in: '2026-03-02T14:00:00+00:00',
  ...more,
})

/** A page of the crew app, as far as it matters here. */
async function open(line: Line, wire = true): Promise<Page> {
  // Lets signed-in people read and write the rows that name them as worker, the lead as well as
  // the crew.
  const own = 'worker = (select auth.uid())'
  await line.backend.sql(`create policy "Test crew" on time_entries using (${own}) with check (${own})`)
  return begin(await workbench(line.backend, OPTIONS), wire)
}

/**
 * A new page in the same context shares its IndexedDB, its session and its offline state.
 */
async function openAnother(beside: Page, wire = true): Promise<Page> {
  const page = await beside.context().newPage()
  await page.goto(beside.url())
  return begin(page, wire)
}

async function begin(page: Page, wire = true): Promise<Page> {
  await page.evaluate(async () => {
    await load('/src/business/index.ts')
    await load('/src/core/sync/index.ts')
  })
  // Wiring replays at once and again when the signal returns; tests that must choose the moment
  // leave it out.
  if (wire) await call(page, 'wireOfflineSync')
  return page
}

function call(page: Page, member: string, ...args: unknown[]): Promise<any> {
  // Walks a dotted path: 'ZBQ.count' goes from `WF` to `ZBQ` to `count`. The function is called
  // without its holder, so it can't rely on `this`.
  return page.evaluate(
    ([path, values]) => path.split('.').reduce((holder, name) => holder[name], (window as any).WF)(...values),
    [member, args] as const,
  )
}

function save(page: Page, row: object): Promise<any> {
  return call(page, 'qUpsert', 'time_entries', row, 'id')
}

function signIn(line: Line, page: Page, who: Demo): Promise<void> {
  return keepSession(page, { access_token: tokenOf(line.backend.context, who), user: { id: idOf(who) } })
}

/**
 * Merges at the top level only: fields that aren't named, such as the refresh token, stay as they
 * were.
 */
function keepSession(page: Page, change: object): Promise<void> {
  return page.evaluate((changed) => {
    const key = Object.keys(localStorage).find((name) => name.endsWith('-auth-token'))!
    localStorage.setItem(key, JSON.stringify({ ...JSON.parse(localStorage.getItem(key)!), ...changed }))
  }, change)
}

/**
 * Asks the database directly, past the page and the line. The rows come in the order monday,
 * tuesday; one that was never written is missing from the list.
 */
function shifts(line: Line) {
  const made = ['monday', 'tuesday'].map(idOf)
  return line.backend
    .sql(`select to_jsonb(t) as row from time_entries t where id = any ($1) order by array_position($1, id)`, [made])
    .then((rows) => rows.map(({ row }) => ({ id: row.id, clock_out: row.clock_out, breaks: row.breaks })))
}

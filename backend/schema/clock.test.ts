/*
 * Checks what the database makes of working hours that phones, tablets, leads and the office write
 * to the same rows of `time_entries`. `shift` puts a row in place with plain SQL, the clients then
 * act as one of the people, and `stored` reads what became of it. Ids come from names through
 * `idOf`, so using a name again means the same shift. Some tests build on shifts that earlier ones
 * left behind, while others first delete all shifts of the crew member, since overlapping hours
 * raise flags of their own. Recurring themes are late or repeated messages, ends that contradict
 * each other, and decisions of the office that must stand.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startBackend, type TestBackend } from '../../tests/backend'
import { firm, idOf, known } from '../seed/world'

let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend()
  // The tests compare whole lists and look for overlaps, so the seeded shifts of this person have
  // to go first.
  await backend.sql('delete from time_entries where worker = $1', [idOf('crew')])
})
afterAll(() => backend?.close())

/**
 * Inserts past the clients, so a test can start from states that a phone couldn't write itself.
 * `more` is spread last and may replace any column, the worker included. The column names go into
 * the statement as text, joined by commas, so they must come from the test code.
 */
async function shift(name: string, from: string, to: string | null, more: Record<string, unknown> = {}) {
  const row = { id: idOf(name), employer: firm, worker: idOf('crew'), clock_in: from, clock_out: to, ...more }
  const keys = Object.keys(row)
  await backend.sql(
    `insert into time_entries (${keys}) values (${keys.map((_, place) => `$${place + 1}`)})`,
    Object.values(row),
  )
  return row.id
}

const shifts = async (asked = {}) =>
  ((await backend.client('crew').rpc('my_time_entries', asked)).data ?? []) as Record<string, any>[]
/**
 * For a deleted shift this is undefined at run time, whatever the type says; one test below relies
 * on that.
 */
const stored = async (id: string) => (await backend.sql('select * from time_entries where id = $1', [id]))[0]!

test('a person’s hours are those of every profile that the employer keeps of them', async () => {
  const [made, former] = ['Sam before the app', 'Sam’s lost login'].map(idOf)
  // Neither profile is the login that asks. They belong to the same person through the email,
  // which matches although one copy has a leading space and a capital letter.
  await backend.sql(
    `insert into private.profiles (id, role, employer, managed, email)
     values ($1, 'worker', $3, true, ' Crew@demo.test'), ($2, 'worker', $3, false, 'crew@demo.test')`,
    [made, former, firm],
  )
  await shift('lost login', '2026-02-01T15:00Z', '2026-02-01T23:00Z', { worker: former! })
  await shift('on paper', '2026-02-02T15:00Z', '2026-02-02T23:00Z', { worker: made! })
  await shift('by phone', '2026-02-03T15:00Z', '2026-02-03T23:00Z')
  await shift('forgotten', '2026-01-05T15:00Z', null)
  const names = ['by phone', 'on paper', 'lost login', 'forgotten'].map(idOf)
  expect((await shifts()).map(({ id }) => id)).toEqual(names)
  // The forgotten shift is from January and still comes back, because it never ended. A start date
  // hides finished shifts only.
  expect((await shifts({ p_since: '2026-02-03' })).map(({ id }) => id)).toEqual([names[0], names[3]])
  expect((await backend.client('other').rpc('my_time_entries')).data).toEqual([])
})

test('a signature covers the closed shifts of those local days that nobody disputes', async () => {
  // In Calgary the first began on the last evening of the period, the second after it.
  await shift('evening', '2026-03-16T05:30Z', '2026-03-16T08:00Z')
  await shift('after midnight', '2026-03-16T06:30Z', '2026-03-16T08:00Z')
  await shift('disputed', '2026-03-10T15:00Z', '2026-03-10T23:00Z', { flagged_review: true })
  await shift('approved', '2026-03-11T15:00Z', '2026-03-11T23:00Z', { approved: true })
  const period = { p_from: '2026-03-09', p_to: '2026-03-15', p_sig: 'Attested by Sam Okafor' }
  const crew = backend.client('crew')
  expect((await crew.rpc('worker_attest_period', period)).data).toBe(1)
  expect((await crew.rpc('worker_attest_period', period)).data).toBe(0)
  expect(await stored(idOf('evening'))).toMatchObject({
    attested_at: expect.any(Date),
    attest_signature: 'Attested by Sam Okafor',
  })
  // A phone elsewhere means the same days, unless nobody knows where the business is.
  const inTokyo = { ...period, p_from: '2026-03-17', p_to: '2026-03-17', p_zone: 'Asia/Tokyo' }
  // Null clears province and zone together, because the zone could otherwise still follow from the
  // province.
  const zone = (time_zone: string | null) =>
    backend.sql('update client_settings set province = $2, time_zone = $3 where client_id = $1', [
      firm,
      time_zone && 'Alberta',
      time_zone,
    ])
  await shift('in the morning', '2026-03-16T17:00Z', '2026-03-16T18:00Z')
  expect((await crew.rpc('worker_attest_period', inTokyo)).data).toBe(0)
  await zone(null)
  expect((await crew.rpc('worker_attest_period', inTokyo)).data).toBe(1)
  // Puts the zone back, as the checks below and later tests count in local days again.
  await zone('America/Edmonton')
  const restUntil = (time: string) => [{ start_time: '2026-03-12T17:00Z', end_time: `2026-03-12T${time}Z` }]
  const breaks = JSON.stringify(restUntil('17:30'))
  await shift('corrected', '2026-03-12T15:00Z', '2026-03-12T19:00Z', { breaks })
  // `p_shown` holds the shifts as the worker saw them, and one that has changed since isn't
  // signed. The stored end is 19:00 with a break until 17:30, so a shown end of 23:00 or a break
  // until 19:00 signs nothing. The shown times are spelled differently from the inserted ones, so
  // they have to be compared as moments and not as text.
  const signShown = async (clock_out: string, breaks: object[]) => {
    const shown = { id: idOf('corrected'), clock_in: '2026-03-12T15:00:00+00:00', clock_out, breaks }
    return (await crew.rpc('worker_attest_period', { ...period, p_shown: [shown] as any })).data
  }
  expect(await signShown('2026-03-12T23:00:00+00:00', restUntil('17:30')), 'before the office corrected its end').toBe(
    0,
  )
  expect(await signShown('2026-03-12T19:00:00+00:00', restUntil('19:00')), 'and that of the break').toBe(0)
  expect(await signShown('2026-03-12T19:00:00+00:00', restUntil('17:30'))).toBe(1)
  expect((await crew.rpc('worker_attest_period', { ...period, p_sig: ' ' })).error?.message).toMatch(/full name/)
})

test('a correction is asked for once a shift is over and until it is settled', async () => {
  const ask = async (id: string, note = 'I left at four') =>
    (await backend.client('crew').rpc('worker_flag_correction', { p_id: id, p_note: note })).error?.message
  const open = await shift('wrong', '2026-04-06T15:00Z', '2026-04-07T01:00Z')
  expect(await ask(open, ' ')).toBe("Describe what's wrong.")
  expect(await ask(open)).toBeUndefined()
  expect(await stored(open)).toMatchObject({ flagged_review: true, correction_notes: 'I left at four' })
  const settled = /can't be sent back/
  // These two shifts come from the previous test: one was approved, the other signed. Either
  // settles the hours, so no correction can be asked for any more.
  expect(await ask(idOf('approved'))).toMatch(settled)
  expect(await ask(idOf('evening'))).toMatch(settled)
  expect(await ask(known.offSiteShift.id)).toMatch(settled)
})

test('a missed shift waits for the office', async () => {
  const add = async (from: string, to: string, more = {}) =>
    backend
      .client('crew')
      .rpc('worker_add_missed_shift', { p_clock_in: from, p_clock_out: to, p_reason: 'Phone died', ...more })
  const { data, error } = await add('2026-05-04T13:00Z', '2026-05-04T21:00Z', { p_job: known.project.id, p_cost: null })
  expect(error).toBeNull()
  // Hours that somebody adds afterwards are marked as such and flagged, so they don't pass as
  // punched ones.
  expect(await stored(data as string)).toMatchObject({
    employer: firm,
    job_id: known.project.id,
    approved: false,
    flagged_review: true,
    worker_added: true,
    correction_notes: 'Phone died',
  })
  // The same times count as the same shift: its id comes back instead of a complaint about an
  // overlap. The repeat replaces the whole request, so the new reason is stored and the job, which
  // it doesn't name, is gone.
  const again = await add('2026-05-04T13:00Z', '2026-05-04T21:00Z', { p_reason: 'My phone died' })
  expect(again, 'sent again after a lost answer').toMatchObject({ data, error: null })
  expect(await stored(data as string)).toMatchObject({ correction_notes: 'My phone died', job_id: null })
  const tomorrow = new Date(Date.now() + 86_400_000).toISOString()
  // Each row breaks one rule: it overlaps the shift added above, has no length, lasts 25 hours,
  // ends in the future, gives a blank reason, or names a job that the employer doesn't have.
  for (const [from, to, reason, more = {}] of [
    ['2026-05-04T20:00Z', '2026-05-04T22:00Z', /already have a shift/],
    ['2026-05-05T13:00Z', '2026-05-05T13:00Z', /must be after/],
    ['2026-05-05T13:00Z', '2026-05-06T14:00Z', /24 hours/],
    [new Date().toISOString(), tomorrow, /isn't over/],
    ['2026-05-05T13:00Z', '2026-05-05T15:00Z', /quick reason/, { p_reason: ' ' }],
    ['2026-05-05T13:00Z', '2026-05-05T15:00Z', /employer's/, { p_job: idOf('job of nobody') }],
  ] as const) {
    expect((await add(from, to, more)).error?.message).toMatch(reason)
  }
  const ago = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString()
  // This shift has no end yet, so it must be taken to cover the time from three hours ago until
  // now, and the hour in between can't be added. It is deleted afterwards so that no open shift
  // stays behind.
  await shift('running', ago(3), null)
  expect((await add(ago(2), ago(1))).error?.message, 'on the clock by then').toMatch(/already have a shift/)
  await backend.sql('delete from time_entries where id = $1', [idOf('running')])
  const owner = backend.client('owner').rpc('worker_add_missed_shift', {
    p_clock_in: '2026-05-05T13:00Z',
    p_clock_out: '2026-05-05T15:00Z',
    p_reason: 'Me too',
  })
  expect((await owner).error?.message).toMatch(/Only crew members/)
})

test('a phone that never learned its owner’s employer still clocks in', async () => {
  // The employer is null in both messages. The database has to fill it in from the worker, for the
  // clock-in as well as for the later upsert of the same row.
  const punch = { id: idOf('first day'), worker: idOf('crew'), employer: null, clock_in: '2026-06-01T13:00Z' }
  const save = (row: object) =>
    backend
      .client('crew')
      .from('time_entries')
      .upsert(row as any, { onConflict: 'id' })
  expect((await save(punch)).error).toBeNull()
  expect((await save({ ...punch, clock_out: '2026-06-01T21:00Z' })).error).toBeNull()
  expect(await stored(punch.id)).toMatchObject({ employer: firm, clock_out: new Date('2026-06-01T21:00Z') })
})

test('a phone whose clock is wrong neither adds hours nor loses a shift', async () => {
  const soon = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString()
  const punch = async (name: string, clock_in: string, clock_out: string | null = null) => {
    const row = { id: idOf(name), worker: idOf('crew'), employer: firm, clock_in, clock_out, flagged_review: false }
    expect((await backend.client('crew').from('time_entries').upsert(row, { onConflict: 'id' })).error).toBeNull()
    return stored(row.id)
  }
  // A start in the future is pulled back to the present. Ten seconds of tolerance cover the time
  // that the calls take.
  const began = await punch('an hour ahead', soon(60))
  expect(Math.abs(began.clock_in - Date.now())).toBeLessThan(10_000)
  // The phone repeats its wrong start and adds an end four hours later. The stored start stays,
  // and the end is limited to now, so almost no time is counted and the flag tells the office why.
  const ended = await punch('an hour ahead', soon(60), soon(300))
  expect(ended.clock_out - ended.clock_in).toBeLessThan(10_000)
  expect(ended, 'hours that were cut off may have been worked').toMatchObject({
    clock_in: began.clock_in,
    flagged_review: true,
  })
  // Here the end lies before the start, by half an hour, which also has to be looked at.
  expect(await punch('set back', soon(-60), soon(-90))).toMatchObject({ flagged_review: true })
  // To a phone that is a day ahead, a shift that has just begun looks forgotten.
  const { id, clock_in } = await punch('a day ahead', soon(24 * 60))
  // What a device would send to close a shift twelve hours after its start. The shift began a
  // moment ago, so the update must match no row and still give no error, for the worker and for
  // the lead alike.
  const clock_out = new Date(clock_in.getTime() + 12 * 3_600_000).toISOString()
  for (const who of ['crew', 'lead'] as const) {
    const shift = backend.client(who).from('time_entries').update({ clock_out, flagged_review: true }).eq('id', id)
    expect(await shift.select('id')).toMatchObject({ data: [], error: null })
  }
  // The flag is set by hand, and the punch below sends `flagged_review: false`. A phone must not
  // be able to clear it that way.
  await backend.sql('update time_entries set flagged_review = true where id = $1', [id])
  expect(await punch('a day ahead', clock_in, soon(0))).toMatchObject({ flagged_review: true })
  // A start in 1970 would make a shift of decades. It is moved to the end, which leaves a shift
  // without length and a flag.
  const restarted = await punch('after an empty battery', '1970-01-01T00:05Z', soon(-5))
  expect(restarted).toMatchObject({ clock_in: restarted.clock_out, flagged_review: true })
})

test('the office looks at both jobs where a phone whose clock is behind went on in the one that its tablet had left', async () => {
  const at = (time: string) => `${new Date(Date.now() - 86_400_000).toISOString().slice(0, 10)}T${time}Z`
  const shift = { id: idOf('left'), employer: firm, worker: idOf('crew'), clock_in: at('08:00'), flagged_review: false }
  // It was one o'clock.
  const rested = { ...shift, flagged_review: true, breaks: [{ start_time: at('10:00'), end_time: at('10:30') }] }
  const left = { ...shift, clock_out: at('12:00') }
  const next = { ...shift, id: idOf('next'), clock_in: at('12:00') }
  // The three lists are orders of arrival. Without the break of the slow phone nothing is in
  // doubt; with it both jobs get the flag, whether the break arrives after the tablet has closed
  // the first job or before.
  for (const [rows, doubted] of [
    [[shift, left, next], false],
    [[shift, left, next, rested], true],
    [[shift, rested, left, next], true],
  ] as const) {
    await backend.sql('delete from time_entries where worker = $1', [idOf('crew')])
    // The same ids come back in each round. The database remembers deleted shifts and refuses to
    // take them from a phone again, so that memory has to be cleared too.
    await backend.sql('delete from wf.deleted_shifts')
    for (const row of rows) await backend.client('crew').from('time_entries').upsert(row).throwOnError()
    const [one, other] = [await stored(left.id), await stored(next.id)]
    expect([one.flagged_review, other.flagged_review]).toEqual([doubted, doubted])
  }
})

test('the office looks at hours that two devices of a person counted twice', async () => {
  await backend.sql('delete from time_entries where worker = $1', [idOf('crew')])
  const crew = backend.client('crew')
  const yesterday = new Date(Date.now() - 86_400_000).toISOString().slice(0, 10)
  // Each punch sends `flagged_review: false`, so a true in the answer was set by the database.
  const punch = async (name: string, from: string, to: string | null) => {
    const [clock_in, clock_out] = [`${yesterday}T${from}Z`, to && `${yesterday}T${to}Z`]
    const row = { id: idOf(name), employer: firm, worker: idOf('crew'), clock_in, clock_out }
    await crew.from('time_entries').upsert({ ...row, flagged_review: false }, { onConflict: 'id' })
    return (await stored(row.id)).flagged_review
  }
  // Two running shifts raise no flag yet, because neither has hours to count. As soon as the
  // tablet's ends, it overlaps the one on the phone.
  expect(await punch('on the phone', '15:00', null)).toBe(false)
  expect(await punch('on the tablet', '15:02', null)).toBe(false)
  expect(await punch('on the tablet', '15:02', '19:00')).toBe(true)
  expect(await punch('on the phone', '15:00', '19:05')).toBe(true)
  // Starts at 19:05, the very moment at which the shift on the phone ended. Touching is not
  // overlapping, or each change of jobs would be flagged.
  expect(await punch('the next job', '19:05', '22:00')).toBe(false)
})

test('the office looks at hours that were punched and logged by hand', async () => {
  const day = '2026-08-03'
  await shift('punched', `${day}T13:00Z`, `${day}T21:00Z`)
  const office = backend.client('office')
  const log = async (name: string, from: string, to: string) => {
    const row = {
      id: idOf(name),
      employer: firm,
      worker: idOf('crew'),
      clock_in: `${day}T${from}Z`,
      clock_out: `${day}T${to}Z`,
    }
    expect((await office.from('time_entries').insert(row)).error).toBeNull()
    return (await stored(row.id)).flagged_review
  }
  // 14:00 to 20:00 lies within the punched shift from 13:00 to 21:00, while the second one only
  // begins where that ends.
  expect([await log('by hand', '14:00', '20:00'), await log('after it', '21:00', '23:00')]).toEqual([true, false])
  // An overlap concerns both shifts, so the punched one is listed too. Both sides are sorted
  // because the order of the answer doesn't matter here.
  const { data } = await office.rpc('list_doubled', { p_ids: ['punched', 'by hand', 'after it'].map(idOf) })
  expect(data?.toSorted()).toEqual([idOf('punched'), idOf('by hand')].toSorted())
  // The overlap is still there, but the office has decided about it. Its update must not raise the
  // flag again.
  await office.from('time_entries').update({ approved: true, flagged_review: false }).eq('id', idOf('by hand'))
  expect(await stored(idOf('by hand'))).toMatchObject({ approved: true, flagged_review: false })
})

test('the office looks at a break that nobody ended before the clock-out', async () => {
  const day = new Date(Date.now() - 86_400_000).toISOString().slice(0, 10)
  const send = async (name: string, rested: [from: string, to: string]) => {
    const breaks = [
      { id: idOf(`break of ${name}`), start_time: `${day}T${rested[0]}Z`, end_time: `${day}T${rested[1]}Z` },
    ]
    const row = {
      id: idOf(name),
      employer: firm,
      worker: idOf('crew'),
      clock_in: `${day}T01:00Z`,
      flagged_review: false,
    }
    // All three cases use the same hours, so a shift left over from the last one would be flagged
    // as counted twice and spoil the result.
    await backend.sql('delete from time_entries where worker = $1', [idOf('crew')])
    const punch = { ...row, clock_out: `${day}T09:00Z`, breaks }
    expect((await backend.client('crew').from('time_entries').upsert(punch, { onConflict: 'id' })).error).toBeNull()
    return (await stored(row.id)).flagged_review
  }
  // The second and the third break both end with the shift. Forty minutes before leaving are
  // believable, but four hours suggest that nobody ended the break.
  expect([
    await send('lunch', ['05:00', '05:30']),
    await send('gone early', ['08:20', '09:00']),
    await send('forgotten break', ['05:00', '09:00']),
  ]).toEqual([false, false, true])
})

test('the office no longer looks at a shift whose real end arrives late, unless something else is to explain', async () => {
  const day = new Date(Date.now() - 86_400_000).toISOString().slice(0, 10)
  const at = (time: string) => `${day}T${time}Z`
  const crew = backend.client('crew')
  const rest = (end_time: string) => [{ start_time: at('05:00'), end_time: at(end_time) }]
  const openShift = { id: '', employer: firm, worker: idOf('crew'), clock_in: at('01:00'), flagged_review: false }
  // Without a `clock_out` in the message, the upsert leaves the stored end as it is and corrects
  // the break alone.
  const endOfBreak = { breaks: rest('05:30'), active_break_start: null }
  const forgotBreak = { breaks: rest('09:00'), clock_out: at('09:00') }
  // Plays the steps on one shift and notes the flag after each. An object is a message from the
  // phone, laid over the running shift; a function does something else with the id. The first,
  // empty step clocks in, and its flag is dropped from the answer.
  const flags = async (name: string, steps: (object | ((id: string) => PromiseLike<unknown>))[]) => {
    await backend.sql('delete from time_entries where worker = $1', [idOf('crew')])
    const told: boolean[] = []
    for (const step of [{}, ...steps]) {
      const row = { ...openShift, id: idOf(name), ...step }
      if (typeof step === 'function') await step(row.id)
      else expect((await crew.from('time_entries').upsert(row, { onConflict: 'id' })).error).toBeNull()
      told.push((await stored(row.id)).flagged_review)
    }
    return told.slice(1)
  }
  // Closes the shift twelve hours after its start and raises the flag, as a device does with a
  // shift that seems forgotten. Such an end is assumed, so a real one may replace it and take the
  // flag along.
  const close = (id: string) =>
    crew
      .from('time_entries')
      .update({ clock_out: at('13:00'), flagged_review: true })
      .eq('id', id)
  const askForFix = (p_id: string) => crew.rpc('worker_flag_correction', { p_id, p_note: 'I left at eight' })

  // Both orders end without a flag: the break until 09:00 is only a guess once its end at 05:30 is
  // known, also when the guess arrives later.
  expect(await flags('break ended late', [forgotBreak, endOfBreak])).toEqual([true, false])
  expect(await flags('break ended before', [endOfBreak, forgotBreak])).toEqual([false, false])
  // The coffee break started and was never ended, while lunch is complete. The clock-out therefore
  // leaves something open, until the end of the coffee break arrives as well.
  const coffee = { start_time: at('03:00'), end_time: at('03:30') }
  expect(
    await flags('break never ended before the next', [
      { active_break_start: coffee.start_time },
      { ...endOfBreak, clock_out: at('09:00') },
      { breaks: [coffee] },
    ]),
  ).toEqual([false, true, false])
  expect(await flags('closed by itself', [close, { clock_out: at('09:00') }])).toEqual([true, false])
  // Two reasons for the flag follow each other: the real end settles the first but brings a break
  // of four hours, and only the end of that break settles the second.
  expect(await flags('closed on a break', [close, forgotBreak, endOfBreak])).toEqual([true, true, false])
  // From here on something remains that the late end doesn't explain: a request by the worker, an
  // injury, or a flag that was there before the shift was closed. Clearing it would hide that from
  // the office.
  expect(await flags('asked for', [forgotBreak, askForFix, endOfBreak])).toEqual([true, true, true])
  const hurt = { injured: true, flagged_review: true }
  expect(await flags('hurt', [{ ...forgotBreak, ...hurt }, endOfBreak])).toEqual([true, true])
  expect(await flags('hurt by a later word', [forgotBreak, { ...forgotBreak, ...hurt }, endOfBreak])).toEqual([
    true,
    true,
    true,
  ])
  expect(await flags('by a wrong clock', [{ flagged_review: true }, close, { clock_out: at('09:00') }])).toEqual([
    true,
    true,
    true,
  ])
})

test('a shift that a phone sends weeks later waits for the office, one of the last days counts', async () => {
  const send = async (days: number) => {
    const began = Date.now() - days * 86_400_000
    const row = { id: idOf(`${days} days ago`), employer: firm, worker: idOf('crew'), flagged_review: false }
    const [clock_in, clock_out] = [began, began + 3_600_000].map((at) => new Date(at).toISOString())
    const { error } = await backend
      .client('crew')
      .from('time_entries')
      .upsert({ ...row, clock_in: clock_in!, clock_out })
    expect(error).toBeNull()
    // Whether the hours count is decided in `wf.worked`, apart from the row itself, so the answer
    // joins both.
    const [counted] = await backend.sql('select counts from wf.worked($1) where clock_in = $2', [firm, clock_in])
    return { ...(await stored(row.id)), ...counted }
  }
  expect(await send(3)).toMatchObject({ worker_added: false, flagged_review: false, counts: true })
  expect(await send(20)).toMatchObject({
    worker_added: true,
    flagged_review: true,
    counts: false,
    correction_notes: 'It reached the office 20 days later.',
  })
  // A lead corrects the own hours, and makes none of weeks ago out of today's.
  const at = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString()
  // The shift is created with today's hours and then moved back by about three weeks. It has to be
  // treated like one that arrives late, and the lead can't take the flag off with the second
  // update.
  const id = idOf('moved back')
  const own = backend.client('lead').from('time_entries')
  await own.insert({ id, employer: firm, worker: idOf('lead'), clock_in: at(3), clock_out: at(2) })
  await own.update({ clock_in: at(500), clock_out: at(492), edited_at: at(0) }).eq('id', id)
  await own.update({ flagged_review: false, edited_at: at(0) }).eq('id', id)
  expect(await stored(id)).toMatchObject({ worker_added: true, flagged_review: true })
})

test('breaks that two devices of a person punched are all in the shift, each once', async () => {
  const hour = (at: string | Date) => new Date(at).getUTCHours()
  // Sends one message and describes the stored breaks by their UTC hours, with `since` for one
  // that still runs. A break without an `end_time` shows as `NaN`, because no date can be made of
  // undefined.
  const save = async (name: string, active_break_start: string | null, breaks: object[], more = {}) => {
    const shift = { id: idOf(name), employer: firm, worker: idOf('crew'), clock_in: '2026-04-08T13:00Z' }
    const punch = { ...shift, active_break_start, breaks: breaks as any, ...more }
    expect((await backend.client('crew').from('time_entries').upsert(punch, { onConflict: 'id' })).error).toBeNull()
    const row = await stored(shift.id)
    const over = row.breaks.map((one: any) => `${hour(one.start_time)}–${hour(one.end_time)}`)
    return [...over, row.active_break_start && `since ${hour(row.active_break_start)}`].filter(Boolean).join(', ')
  }
  const coffee = { start_time: '2026-04-08T15:00:00.000Z', end_time: '2026-04-08T16:00:00.000Z' }
  // The start is written in another format than the other times, so the breaks have to be
  // recognised by the moment and not by the text.
  const lunch = { start_time: '2026-04-08T17:00:00.5+00:00', end_time: '2026-04-08T18:00:00.000Z' }
  const later = { ...coffee, end_time: '2026-04-08T20:00:00.000Z' }
  expect(await save('shared', coffee.start_time, [])).toBe('since 15')
  // An empty message means that the device knows of no break, not that the break is over. Only an
  // entry with an end closes it, and after that a device that still shows it as running can't open
  // it again.
  expect(await save('shared', null, []), 'from a device that has never heard of it').toBe('since 15')
  expect(await save('shared', null, [coffee])).toBe('15–16')
  expect(await save('shared', coffee.start_time, []), 'from one that takes it for running').toBe('15–16')
  expect(await save('shared', null, [lunch])).toBe('15–16, 17–18')
  // The same break arrives with two ends, 16:00 and 20:00. The earlier one stays, because a later
  // one only shows that a device took the break for running.
  expect(await save('shared', null, [later], { clock_out: later.end_time })).toBe('15–16, 17–18')

  await save('left on a break', coffee.start_time, [])
  // The clock-out at 17:00 ends the running break for want of anything better. The real end at
  // 16:00 is earlier and replaces it.
  expect(await save('left on a break', null, [], { clock_out: '2026-04-08T17:00Z' })).toBe('15–17')
  expect(await save('left on a break', null, [coffee]), 'ended in time, by a phone without signal').toBe('15–16')

  // The phone still shows the coffee break when lunch is over, of which only the tablet knows.
  const punches: [string | null, object[]][] = [
    [null, [coffee]],
    [lunch.start_time, []],
    [null, [{ ...coffee, end_time: lunch.end_time }]],
  ]
  // All six orders of the three messages must give the same breaks. In the order 201 the coffee
  // break first seems to last from 15 to 18, and has to be divided when its real end and the start
  // of lunch arrive. Each order gets a shift of its own through the name.
  for (const order of ['012', '021', '102', '120', '201', '210']) {
    let breaks = ''
    for (const at of order) breaks = await save(`in the order ${order}`, ...punches[Number(at)]!)
    expect(breaks, order).toBe('15–16, 17–18')
  }

  await save('never ended', coffee.start_time, [])
  expect(await save('never ended', null, [lunch]), 'nobody knows when the first was over').toBe('15–NaN, 17–18')
  expect(await save('never ended', null, [coffee])).toBe('15–16, 17–18')
})

test('a shift ends once, whatever a second device still shows', async () => {
  const { clock_in, ...rest } = {
    id: idOf('ended'),
    employer: firm,
    worker: idOf('crew'),
    clock_in: '2026-04-13T13:00Z',
  }
  // Gives the end, the note, the injury and the number of breaks after each message. The default
  // is an empty list of breaks, which must not remove the lunch that the first device sent.
  const end = async (clock_out: string, more = {}) => {
    const row = { ...rest, clock_in, clock_out, breaks: [], flagged_review: false, ...more }
    await backend.client('crew').from('time_entries').upsert(row, { onConflict: 'id' })
    const { clock_out: ended, task_notes, injured, breaks } = await stored(rest.id)
    return [ended.toISOString().slice(11, 16), task_notes, injured, breaks.length]
  }
  const lunch = [{ start_time: '2026-04-13T17:00Z', end_time: '2026-04-13T17:30Z' }]
  expect(await end('2026-04-13T21:00Z', { breaks: lunch, task_notes: 'Hung the boiler' })).toEqual([
    '21:00',
    'Hung the boiler',
    null,
    1,
  ])
  const again = ['21:00', 'Hung the boiler · Cut my hand', true, 1]
  // The second device ends the shift at 23:30, but 21:00 stands. Its words are added behind the
  // first note and the injury is kept, so only the later end is ignored.
  expect(await end('2026-04-13T23:30Z', { task_notes: 'Cut my hand', injured: true })).toEqual(again)
  // The same words again are not added twice, while the answer about the hours, which is new, is
  // stored.
  expect(await end('2026-04-13T23:30Z', { task_notes: 'Cut my hand', hours_accurate: false })).toEqual(again)
  expect(await stored(rest.id)).toMatchObject({ hours_accurate: false })
  // The first end may arrive last, from a phone without signal.
  expect(await end('2026-04-13T20:00Z', { task_notes: 'Hung the boiler' })).toEqual(['20:00', ...again.slice(1)])

  // This shift has a flag and ends exactly twelve hours after its start, as one does that was
  // closed by itself. Here the later end wins, since the stored one was never punched.
  const forgotten = await shift('forgotten again', '2026-04-14T13:00Z', '2026-04-15T01:00Z', { flagged_review: true })
  const late = { id: forgotten, employer: firm, worker: idOf('crew'), clock_in: '2026-04-14T13:00Z' }
  await backend
    .client('crew')
    .from('time_entries')
    .upsert({ ...late, clock_out: '2026-04-15T02:00Z' })
  expect(await stored(forgotten)).toMatchObject({ clock_out: new Date('2026-04-15T02:00Z') })
})

test('an injury and the words of somebody arrive after the office has settled their shift, and its hours stand', async () => {
  // The test counts notifications about injuries, so those of earlier tests have to go.
  await backend.sql('delete from notifications')
  await backend.sql('delete from time_entries where worker = $1', [idOf('crew')])
  const day = new Date(Date.now() - 86_400_000).toISOString().slice(0, 10)
  const at = (time: string) => `${day}T${time}Z`
  // The phone's end is 09:10 unless a case says otherwise, while the office has settled on 09:00.
  // Each message therefore also tries to change the hours.
  const send = async (id: string, more: object) => {
    const row = { id, employer: firm, worker: idOf('crew'), clock_in: at('01:00'), clock_out: at('09:10'), ...more }
    return (await backend.client('crew').from('time_entries').upsert(row, { onConflict: 'id' })).error?.code
  }
  const settled = '✏️ Adjusted by Maren Holt: Site closed'
  const hurt = {
    injured: true,
    hours_accurate: true,
    flagged_review: true,
    task_notes: 'Hung the boiler · Cut my hand',
  }
  for (const approved of [false, true]) {
    const name = `settled${approved ? ' and approved' : ''}`
    const corrected = { task_notes: settled, edited_at: at('09:30'), approved }
    const id = await shift(name, at('01:00'), at('09:00'), corrected)
    // The end of the office stands, its reason comes first in the note, and the words of the
    // worker follow. An approval survives an injury; without one the shift is flagged instead.
    const heard = {
      clock_out: new Date(at('09:00')),
      injured: true,
      approved,
      flagged_review: !approved,
      task_notes: `${settled} · Hung the boiler · Cut my hand`,
    }
    // Its answer got lost the first time.
    for (const sent of [hurt, hurt]) expect(await send(id, sent), name).toBeUndefined()
    expect(await stored(id), name).toMatchObject(heard)
    // `injured: false` doesn't take back an injury that was reported. Of the note only the part
    // that is new gets added.
    expect(await send(id, { ...hurt, injured: false, task_notes: 'Cut my hand · It bleeds' })).toBeUndefined()
    expect(await stored(id)).toMatchObject({ ...heard, task_notes: `${heard.task_notes} · It bleeds` })
    // What they said comes first, and the office knows its own reason.
    const rung = `with heard as (delete from notifications where title like 'Injury at clock-out%' returning recipient, body)
      select body from heard where recipient = $1`
    const body = 'Hung the boiler · Cut my hand · Call them, and file the incident.'
    // The injury was sent three times, and the office hears of it once. The query deletes what it
    // reads, for all recipients, so the next check starts from nothing.
    expect(await backend.sql(rung, [idOf('office')])).toEqual([{ body }])
    // Here the injury comes with the insert of a finished shift, from a phone that had no signal
    // all day. It has to ring just as one that arrives through an update.
    const offline = {
      id: idOf(`${name}, told at once`),
      worker: idOf('crew'),
      employer: firm,
      clock_in: at('11:00'),
      clock_out: at('12:00'),
    }
    await backend
      .client('crew')
      .from('time_entries')
      .insert({ ...offline, ...hurt })
      .throwOnError()
    expect(await backend.sql(rung, [idOf('office')])).toEqual([{ body }])

    // Whoever says nothing hears that it came too late.
    const rest = { breaks: [{ start_time: at('05:00'), end_time: at('05:30') }], clock_out: at('09:00') }
    // None of these carries words of the worker: no note, a note about switching jobs, or just a
    // break. They are refused with 42501, the Postgres code for insufficient privilege, instead of
    // being dropped without a word.
    for (const more of [
      { injured: false, task_notes: null },
      { injured: false, task_notes: 'Switched job · ⏰' },
      rest,
    ]) {
      expect(await send(id, more), JSON.stringify(more)).toBe('42501')
    }
    await backend.sql('delete from time_entries where id = $1', [id])
  }
})

test('whoever went on after the office had ended their shift is heard once, and its hours stand', async () => {
  const hours = (count: number) => new Date(Date.now() + count * 3_600_000)
  const office = backend.client('office')
  const id = idOf('ended by the office')
  const send = (clock_out: Date, task_notes: string | null) => {
    const row = { id, employer: firm, worker: idOf('crew'), clock_in: hours(-9).toISOString(), task_notes }
    return backend
      .client('crew')
      .from('time_entries')
      .upsert({ ...row, clock_out: clock_out.toISOString() })
  }
  const looked = async () => {
    const { clock_out, punched_until, flagged_review, approved } = await stored(id)
    return [clock_out, punched_until, flagged_review, approved]
  }
  // Puts back the same shift, which began nine hours ago and was edited by the office three hours
  // ago, so that each case starts without traces of the last.
  const settle = async (out: Date, approved = true, more = {}) => {
    await backend.sql('delete from time_entries where worker = $1', [idOf('crew')])
    await shift('ended by the office', hours(-9).toISOString(), out.toISOString(), {
      edited_at: hours(-3).toISOString(),
      approved,
      ...more,
    })
  }
  const [three, six] = [hours(-4), hours(-1)]
  for (const approved of [false, true]) {
    await settle(three, approved)
    // A later end alone can't reopen what the office has settled. With a note it is accepted: the
    // end stays, the later time goes to `punched_until`, and the shift loses its approval and gets
    // the flag.
    expect((await send(six, null)).error?.code).toBe('42501')
    expect(await looked()).toEqual([three, null, false, approved])
    expect((await send(six, 'Hung the boiler')).error).toBeNull()
    expect(await looked()).toEqual([three, six, true, false])
  }

  // Sent again it takes no approval off, whether the office left the end or put it right.
  for (const change of [{}, { clock_out: hours(-2).toISOString(), edited_at: hours(0).toISOString() }]) {
    await office.from('time_entries').update(change).eq('id', id)
    await office.rpc('approve_time_entries', { p_ids: [id] }).throwOnError()
    const seen = await looked()
    expect((await send(six, 'Hung the boiler')).error).toBeNull()
    expect(await looked()).toEqual(seen)
    expect(seen[3]).toBe(true)
  }

  // Nobody worked later than now, phones differ by minutes, and one that was cut off has no end to go by.
  await settle(three)
  // The message claims an end five hours from now. What is kept as `punched_until` may not lie
  // after the present.
  await send(hours(5), 'From a phone whose clock is ahead')
  expect(((await looked())[1] as Date).getTime()).toBeLessThanOrEqual(Date.now())
  await settle(three)
  // Fourteen minutes past the end of the office is too little to matter, so nothing is noted and
  // the approval stays.
  await send(new Date(three.getTime() + 14 * 60_000), 'Hung the boiler')
  expect(await looked()).toEqual([three, null, false, true])
  await settle(three, true, { cut_off: three })
  await send(six, 'Hung the boiler')
  expect(await looked()).toEqual([three, null, false, true])

  // Another shift has that time: it was approved, and stays so.
  await settle(three)
  // Covers exactly the time between the end of the office and that of the phone. Those hours are
  // already counted, so neither shift may lose its approval.
  const next = await shift('the one after', three.toISOString(), six.toISOString(), { approved: true })
  await send(six, 'Hung the boiler')
  expect([await looked(), (await stored(next)).approved]).toEqual([[three, null, false, true], true])
})

test('why the office has changed a running shift stays beside what its worker says at the end', async () => {
  const reason = '✏️ Adjusted by Maren Holt: Began at the shop'
  const id = await shift('changed while it ran', '2026-04-15T13:00Z', null, {
    task_notes: reason,
    edited_at: '2026-04-15T14:00Z',
  })
  const end = {
    id,
    employer: firm,
    worker: idOf('crew'),
    clock_in: '2026-04-15T13:00Z',
    clock_out: '2026-04-15T21:00Z',
  }
  // The phone knows nothing of the reason that the office wrote and sends its own note. The
  // database joins the two where a plain upsert would overwrite the first.
  const punch = { ...end, task_notes: 'Hung the boiler', injured: false }
  await backend.client('crew').from('time_entries').upsert(punch, { onConflict: 'id' }).throwOnError()
  expect(await stored(id)).toMatchObject({ task_notes: `${reason} · Hung the boiler`, injured: false })

  // Whoever says nothing sends it again, because the answer got lost, and the office has approved it by then.
  const silent = await shift('changed, and nothing said', '2026-04-22T13:00Z', null, {
    task_notes: reason,
    edited_at: '2026-04-22T14:00Z',
  })
  const last = {
    id: silent,
    employer: firm,
    worker: idOf('crew'),
    clock_in: '2026-04-22T13:00Z',
    clock_out: '2026-04-22T21:00Z',
    task_notes: null,
  }
  // The first round ends the shift, which is then approved. The second sends the same message to
  // an approved shift, and `throwOnError` demands that this is accepted as well.
  for (const approved of [true, true]) {
    await backend.client('crew').from('time_entries').upsert(last, { onConflict: 'id' }).throwOnError()
    await backend.sql('update time_entries set approved = $2 where id = $1', [silent, approved])
  }
  expect(await stored(silent)).toMatchObject({ task_notes: reason, approved: true })
})

test('what somebody says of a shift late leaves the next one as it was approved', async () => {
  const [first, next] = [
    await shift('first part', '2026-04-23T13:00Z', '2026-04-23T17:00Z', { edited_at: '2026-04-23T18:00Z' }),
    await shift('second part', '2026-04-23T17:00Z', '2026-04-23T21:00Z', { approved: true }),
  ]
  // The end at 21:05 reaches over the whole second part. The words put a flag on the first part,
  // but the approved one after it isn't touched.
  const said = {
    id: first,
    employer: firm,
    worker: idOf('crew'),
    clock_in: '2026-04-23T13:00Z',
    clock_out: '2026-04-23T21:05Z',
  }
  await backend
    .client('crew')
    .from('time_entries')
    .upsert({ ...said, task_notes: 'Cut my hand' }, { onConflict: 'id' })
    .throwOnError()
  expect([(await stored(first)).flagged_review, (await stored(next)).approved]).toEqual([true, true])
})

test('whoever clocks out ends the break that runs; left running it takes nothing off, until its real end arrives', async () => {
  await backend.sql('delete from time_entries where worker = $1', [idOf('crew')])
  // A lunch that is deducted by itself would change the hours below, which should depend on the
  // punched breaks alone.
  await backend.sql('update client_settings set auto_lunch = false where client_id = $1', [firm])
  const day = new Date(Date.now() - 86_400_000).toISOString().slice(0, 10)
  const at = (time: string) => `${day}T${time}Z`
  const began = (name: string) =>
    shift(name, at('01:00'), null, { active_break_start: at('05:00'), edited_at: at('02:00') })
  // Reads the hours that would be paid. The shift is deleted only once no break runs in it any
  // more, so it survives the first reading in the loop below and is gone after the second, before
  // the next case uses the same hours.
  const paid = async (id: string) => {
    const [{ hours }] = (await backend.sql(
      'select hours from time_entries t join wf.worked($2) w on w.worker = t.worker and w.clock_in = t.clock_in where id = $1',
      [id, firm],
    )) as [{ hours: number }]
    const { approved, flagged_review } = await stored(id)
    await backend.sql('delete from time_entries where id = $1 and active_break_start is null', [id])
    return [hours, approved, flagged_review]
  }
  const phone = (id: string, more: object) => {
    const punch = { id, employer: firm, worker: idOf('crew'), clock_in: at('01:00'), ...more }
    return backend.client('crew').from('time_entries').upsert(punch, { onConflict: 'id' })
  }
  const lunch = { breaks: [{ start_time: at('05:00'), end_time: at('05:30') }], active_break_start: null }

  const onTablet = await began('ended on a device that knows of no break')
  expect((await phone(onTablet, { breaks: [], clock_out: at('09:00') })).error).toBeNull()
  // The shift lasts eight hours, and the break since 05:00 is ended by the clock-out at 09:00.
  // That leaves four hours, and a flag because the break may have been shorter.
  expect(await paid(onTablet)).toEqual([4, false, true])

  const change = (who: 'office' | 'crew' | 'lead', more: object) => (id: string) =>
    backend.client(who).from('time_entries').update(more).eq('id', id)
  const limit = { clock_out: at('13:00'), flagged_review: true }
  const office = change('office', { clock_out: at('09:00'), edited_at: new Date().toISOString() })
  // Archiving ends the running shift, twelve hours after its start at most. The person is made
  // active again at once, so that the phone can send the end of the break afterwards.
  const archive = async () => {
    for (const active of [false, true]) {
      await backend.sql('update private.profiles set active = $2 where id = $1', [idOf('crew'), active])
    }
  }
  const approve = (id: string) => backend.client('office').rpc('approve_time_entries', { p_ids: [id] })
  const sign = () =>
    backend.client('crew').rpc('worker_attest_period', { p_from: '2020-01-01', p_to: day, p_sig: 'Sam Okafor' })
  // Each row gives the hours while the break is still open and the state after its end has
  // arrived. An open break takes nothing off: 8 hours, then 7.5 once the half hour is known, or 12
  // and 11.5 at the limit. If the shift was approved, the change of hours takes the approval off
  // and raises the flag.
  for (const [how, steps, hours, after] of [
    ['by the office', [office], 8, [7.5, false, false]],
    ['at the limit', [change('crew', limit)], 12, [11.5, false, true]],
    ['at the limit, by the lead', [change('lead', limit)], 12, [11.5, false, true]],
    ['by archiving', [archive], 12, [11.5, false, true]],
    ['and signed', [office, sign], 8, [7.5, false, false]],
    ['and approved', [office, approve], 8, [7.5, false, true]],
  ] as const) {
    const id = await began(`ended ${how}`)
    // A step may give no answer at all, as archiving does, so this only rules out an answer with
    // an error.
    for (const step of steps) expect(await step(id), how).not.toMatchObject({ error: expect.anything() })
    expect((await paid(id))[0], how).toBe(hours)
    expect((await phone(id, lunch)).error, how).toBeNull()
    expect(await paid(id), how).toEqual(after)
  }

  // Whoever clocks out or ends the break after the office had ended the shift doesn't say when the break was over.
  const late = await began('ended by both')
  await office(late)
  // This break ends at 10:00, an hour after the office had ended the shift, so its end can't be
  // right. The lunch above ended within the shift, which is why it was accepted.
  const rest = { breaks: [{ start_time: at('05:00'), end_time: at('10:00') }], active_break_start: null }
  for (const more of [rest, { ...rest, clock_out: at('10:00') }]) {
    expect((await phone(late, more)).error?.code).toBe('42501')
  }
  // An injury is heard all the same, however often it is sent, and also from a page that knows of the end.
  const hurt = { injured: true, task_notes: 'Cut my hand' }
  for (const more of [{ ...rest, clock_out: at('10:00') }, { ...rest, clock_out: at('10:00') }, {}]) {
    expect((await phone(late, { ...more, ...hurt })).error).toBeNull()
  }
  // The injury and the note are stored, but the break sent with them is not: it still counts as
  // running, and the paid hours stay at eight.
  expect(await stored(late)).toMatchObject({ ...hurt, breaks: [], active_break_start: new Date(at('05:00')) })
  expect((await paid(late))[0]).toBe(8)
})

test('a shift that the office opens again waits for its end, and for an approval', async () => {
  const id = await shift('opened again', '2026-04-16T13:00Z', '2026-04-16T17:00Z', { approved: true })
  const office = backend.client('office').from('time_entries')
  // Without an end there is nothing to approve, so the approval goes together with the end. The
  // punch below may then set a new end, although the office has edited this shift.
  expect((await office.update({ clock_out: null, edited_at: '2026-04-17T00:00Z' }).eq('id', id)).error).toBeNull()
  expect(await stored(id)).toMatchObject({ approved: false, approved_at: null })
  const punch = {
    id,
    employer: firm,
    worker: idOf('crew'),
    clock_in: '2026-04-16T13:00Z',
    clock_out: '2026-04-16T21:00Z',
  }
  expect((await backend.client('crew').from('time_entries').upsert(punch, { onConflict: 'id' })).error).toBeNull()
  expect(await stored(id)).toMatchObject({ clock_out: new Date(punch.clock_out) })
})

test('hours are approved as they were seen', async () => {
  const id = await shift('looked at', '2026-04-17T13:00Z', '2026-04-17T21:00Z')
  const [seen] = (await backend.client('office').from('time_entries').select('*').eq('id', id)).data!
  // Sends the whole row as the office saw it. The answer is the number of shifts approved, and
  // zero means that the row has changed since.
  const approve = async (shown: object) =>
    (await backend.client('office').rpc('approve_time_entries', { p_shown: [shown] })).data
  for (const change of [
    { clock_out: '2026-04-17T20:00Z' },
    { flagged_review: true, correction_notes: 'I left at four' },
  ]) {
    // The placeholders begin at `$2`, as `$1` is the id. `seen` is never read again, so it is out
    // of date for both changes.
    await backend.sql(
      `update time_entries set ${Object.keys(change).map((key, at) => `${key} = $${at + 2}`)} where id = $1`,
      [id, ...Object.values(change)],
    )
    expect(await approve(seen!)).toBe(0)
  }
  const [now] = (await backend.client('office').from('time_entries').select('*').eq('id', id)).data!
  // With a fresh copy the approval works, even though the shift is flagged: the office has seen
  // the flag.
  expect(await approve(now!)).toBe(1)
})

test('a change of hours takes the signature off, and nothing else does', async () => {
  const signed = { attested_at: '2026-04-21T08:00Z', attest_signature: 'Attested by Sam Okafor' }
  const id = await shift('signed', '2026-04-20T13:00Z', '2026-04-20T21:00Z', signed)
  const office = async (change: object) => {
    expect((await backend.client('office').from('time_entries').update(change).eq('id', id)).error).toBeNull()
    return stored(id)
  }
  // Sends the end that is already stored, together with the approval. Naming a column isn't a
  // change, so the signature stays.
  expect(await office({ approved: true, clock_out: '2026-04-20T21:00Z' })).toMatchObject({ unsigned_at: null })
  for (const change of [
    { clock_in: '2026-04-20T14:00Z' },
    { clock_out: '2026-04-20T20:00Z' },
    { breaks: [{ start_time: '2026-04-20T16:00Z', end_time: '2026-04-20T17:00Z' }] },
  ]) {
    // The change before has removed the signature, so it is put back each time; otherwise the
    // second and third change would prove nothing.
    await backend.sql(
      'update time_entries set attested_at = $2, attest_signature = $3, unsigned_at = null where id = $1',
      [id, ...Object.values(signed)],
    )
    expect(await office(change)).toMatchObject({
      attested_at: null,
      attest_signature: null,
      unsigned_at: expect.any(Date),
    })
  }
})

test('hours on a job that was deleted meanwhile are saved without it', async () => {
  const row = { id: idOf('lost job'), employer: firm, worker: idOf('crew'), clock_in: '2026-04-27T13:00Z' }
  const punch = { ...row, job_id: idOf('deleted while offline') }
  const { error } = await backend.client('crew').from('time_entries').upsert(punch, { onConflict: 'id' })
  expect(error).toBeNull()
  expect(await stored(row.id)).toMatchObject({ job_id: null })
  // The office gets the foreign key error 23503 for the same job, as somebody there can choose
  // another. For the phone the hours matter more than the job.
  expect(
    (
      await backend
        .client('office')
        .from('time_entries')
        .insert({ ...punch, id: idOf('by office') })
    ).error?.code,
  ).toBe('23503')
})

test('a phone whose answer got lost brings no shift back that the office has deleted since', async () => {
  const punch = { id: idOf('doubled'), employer: firm, worker: idOf('crew'), clock_in: '2026-04-28T13:00Z' }
  const send = () => backend.client('crew').from('time_entries').upsert(punch, { onConflict: 'id' })
  expect((await send()).error).toBeNull()
  await backend.client('office').from('time_entries').delete().eq('id', punch.id)
  // The upsert would simply insert the row again, because the id is free. The database has to
  // remember the deletion to tell this from a new shift.
  expect((await send()).error?.message).toBe('The office has deleted this shift.')
  expect(await stored(punch.id)).toBeUndefined()
})

test('a lead corrects the own shift and never approves it', async () => {
  const id = await shift('of lead', '2026-07-06T13:00Z', '2026-07-06T21:00Z', { worker: idOf('lead') })
  const change = (row: object) => backend.client('lead').from('time_entries').update(row).eq('id', id)
  // Each correction also asks for an approval, which must be ignored. The second one shows that
  // leads may correct again after an edit of their own.
  const correct = (clock_in: string) => change({ clock_in, edited_at: new Date().toISOString(), approved: true })
  expect((await correct('2026-07-06T12:30Z')).error).toBeNull()
  expect((await correct('2026-07-06T12:00Z')).error).toBeNull()
  expect(await stored(id)).toMatchObject({
    clock_in: new Date('2026-07-06T12:00Z'),
    edited_by: idOf('lead'),
    approved: false,
  })
  // What the phone still held of the shift comes too late.
  expect((await change({ clock_out: '2026-07-06T23:00Z' })).error?.code).toBe('42501')
  // So does a correction after the office has made one.
  await backend.sql('update time_entries set edited_by = $2, edited_at = now() where id = $1', [id, idOf('office')])
  // This one has the form of a correction, but the last edit is by the office now, and that
  // outranks the lead.
  const late = {
    clock_out: '2026-07-06T23:00Z',
    edited_at: new Date().toISOString(),
    task_notes: '✏️ Adjusted: Late call',
  }
  expect((await change(late)).error?.code).toBe('42501')
})

test('people see and confirm what they were paid, and nobody else’s', async () => {
  const payments = [
    { id: idOf('paid'), worker: idOf('crew'), amount: 100 },
    { id: idOf('voided'), worker: idOf('crew'), amount: 50, voided: true, void_reason: 'Typed twice' },
    { id: idOf('asked back'), worker: idOf('crew'), amount: 20, return_requested_at: '2026-03-02' },
    { id: idOf('of the lead'), worker: idOf('lead'), amount: 30 },
  ]
  await backend.sql('delete from worker_payments')
  for (const payment of payments) {
    // `employer` goes first among the keys and `firm` first among the values; the two lists have
    // to keep the same order.
    const keys = ['employer', ...Object.keys(payment)]
    await backend.sql(`insert into worker_payments (${keys}) values (${keys.map((_, place) => `$${place + 1}`)})`, [
      firm,
      ...Object.values(payment),
    ])
  }
  const crew = backend.client('crew')
  const { data } = await crew.rpc('my_worker_payments')
  // The default sort compares as text, which puts 100 before 20. The voided payment is listed too,
  // but the reason that the office noted for it stays hidden.
  expect((data as any[]).map(({ amount }) => amount).sort()).toEqual([100, 20, 50])
  expect(JSON.stringify(data)).not.toContain('Typed twice')
  const { data: listed } = await backend.client('office').rpc('list_worker_payments', { p_employer: firm })
  const newestFirst = ['of the lead', 'asked back', 'voided', 'paid']
  // Turns the ids back into names, so that a wrong order is readable. The payments were inserted
  // one by one, in the opposite order.
  expect((listed as any[]).map(({ id }) => newestFirst.find((name) => idOf(name) === id))).toEqual(newestFirst)

  const confirm = async (what: 'payment' | 'return', name: string) =>
    (await crew.rpc(`worker_confirm_${what}`, { p_id: idOf(name) })).error?.message ?? 'confirmed'
  expect(await confirm('payment', 'paid')).toBe('confirmed')
  expect(await confirm('payment', 'voided')).toMatch(/taken this payment back/)
  // A payment to somebody else gets the same answer as a voided one, so the message doesn't reveal
  // that it exists.
  expect(await confirm('payment', 'of the lead')).toMatch(/taken this payment back/)
  expect(await confirm('return', 'asked back')).toBe('confirmed')
  expect(await confirm('return', 'paid')).toMatch(/asked for this payment back/)

  const office = backend.client('office').from('worker_payments')
  const rewrite = async (columns: object, name = 'paid') =>
    (await office.update(columns).eq('id', idOf(name))).error?.message
  // Once a payment is confirmed, neither its amount nor the confirmation can be altered. Voiding
  // remains possible, since it leaves the payment visible.
  expect(await rewrite({ amount: 10 })).toMatch(/can't be rewritten/)
  expect(await rewrite({ worker_confirmed_at: null })).toMatch(/can't be rewritten/)
  expect(await rewrite({ voided: true, void_reason: 'Typed twice' })).toBeUndefined()
  // Their page still shows the request as open.
  const withdrawn = { return_requested_at: null, return_confirmed_at: null }
  expect(await rewrite(withdrawn, 'asked back')).toMatch(/Only the worker can say/)
})

test('the running shift of somebody who is archived ends, to be looked at and paid', async () => {
  const hours = (ago: number) => new Date(Date.now() - ago * 3_600_000).toISOString()
  const [running, forgotten] = [await shift('last day', hours(3), null), await shift('never ended', hours(60), null)]
  const archived = backend.client('office').from('profiles').update({ active: false }).eq('id', idOf('crew'))
  expect(await archived.select('active')).toMatchObject({ data: [{ active: false }] })
  const length = async (id: string) => {
    const { clock_in, clock_out, flagged_review } = await stored(id)
    return [Math.round((clock_out - clock_in) / 3_600_000), flagged_review]
  }
  // The shift of three hours ends now. The one from 60 hours ago can't have lasted that long and
  // is cut at twelve hours; both are flagged.
  expect([await length(running), await length(forgotten)]).toEqual([
    [3, true],
    [12, true],
  ])

  // Archived by mistake, at work without signal: what the phone says later holds.
  const phone = (clock_out: string) => {
    const punch = { id: running, employer: firm, worker: idOf('crew'), clock_in: hours(3), clock_out }
    return backend.client('crew').from('time_entries').upsert(punch, { onConflict: 'id' })
  }
  await backend.client('office').from('profiles').update({ active: true }).eq('id', idOf('crew'))
  // Moves the end and `cut_off` together, as if the archiving had happened an hour ago. The shift
  // is two hours long then, so the phone's end of now makes a visible difference.
  await backend.sql(
    `update time_entries set clock_out = clock_out - interval '1 hour', cut_off = cut_off - interval '1 hour' where id = $1`,
    [running],
  )
  expect((await phone(hours(0))).error).toBeNull()
  // The end from archiving was only assumed, so the later one from the phone replaces it and the
  // length is three hours again. The flag stays.
  expect(await length(running)).toEqual([3, true])
  expect((await phone(hours(1))).error).toBeNull()
  // Both ends came from the phone this time, and the earlier one counts, which brings the shift
  // back to two hours.
  expect(await length(running), 'the first end of a person stays').toEqual([2, true])
})

/*
 * Checks which shift counts as running when the phone's copy, the backend and the queue of punches
 * disagree. Each situation is turned into the arguments of openShiftOf by one helper, which first
 * lays the punches over the backend's shifts. The verdict tells the open shift, why the phone's
 * copy is to be dropped, which shifts are overdue and whether the open one must be sent again.
 */
import { expect, test } from 'vitest'
import { type Punch, type Shift, withPunches } from '../shift'
import { openShiftOf } from './open-shift'

/**
 * A fixed moment that is also handed over as now, so the limits can be tested to the second.
 */
const NOW = Date.parse('2026-03-02T18:00Z')
const ago = (hours: number) => new Date(NOW - hours * 3_600_000).toISOString()
/**
 * Only a missing end leaves the shift open. An end of 0 hours ago is a real one, made at this very
 * moment, and one case below relies on it.
 */
const shift = (id: string, from: number, to?: number): Shift => ({
  id,
  clock_in: ago(from),
  clock_out: to === undefined ? null : ago(to),
})
const cutOff = (id: string, from: number, to: number): Shift => ({ ...shift(id, from, to), cut_off: ago(to) })
const waits = (payload: Shift): Punch => ({ payload })
const refused = (payload: Shift): Punch => ({ payload, rejected: { message: 'No', code: '42501', at: 0 } })

/**
 * Whatever a case leaves out means online, answered by the backend, and nothing kept, read or
 * queued.
 */
interface Case {
  kept?: Shift | null
  backend?: Shift[]
  punches?: Punch[]
  offline?: boolean
  /** The backend didn't answer, so its shifts are the phone's copy. */
  stale?: boolean
  earlier?: Shift[]
  employer?: string
}

/**
 * Punches go in twice: merged into the shifts, and as they are, so that waiting and refused ones
 * can still be told apart.
 */
function judge({ kept = null, backend = [], punches = [], offline, stale, earlier = [], employer }: Case) {
  const shifts = withPunches(backend, punches)
  return openShiftOf({ kept, shifts, fresh: !stale, earlier, punches, online: !offline, now: NOW, employer })
}

// The columns are the situation, the id of the open shift, the reason to drop the phone's copy and
// the ids of overdue shifts. A shift of exactly 12 hours still runs, while 12.02 hours, some 72
// seconds more, is overdue. That needs a fresh answer and nothing of the shift waiting in the
// queue: offline, the 13 hour shift stays open.
test.each<[string, Case, open: string | null, drop?: string, overdue?: string[]]>([
  ['nothing anywhere', {}, null],
  ['on the clock on another phone', { backend: [shift('a', 2)] }, 'a'],
  ['the same without signal, as last read', { backend: [shift('a', 2)], offline: true, stale: true }, 'a'],
  ['the phone’s copy wins', { kept: shift('b', 1), backend: [shift('a', 2)] }, 'b'],
  ['made without signal', { kept: shift('a', 3), punches: [waits(shift('a', 3))], offline: true, stale: true }, 'a'],
  ['back online, not sent yet', { kept: shift('a', 3), punches: [waits(shift('a', 3))] }, 'a'],
  ['back online, sent to nobody knows where', { kept: shift('a', 3) }, 'a'],
  ['only the queue survived', { punches: [waits(shift('a', 3))], offline: true, stale: true }, 'a'],
  ['ended by the office', { kept: shift('a', 3), backend: [shift('a', 3, 1)] }, null, 'ended'],
  ['cut off by an archiving that was taken back', { kept: shift('a', 3), backend: [cutOff('a', 3, 1)] }, 'a'],
  [
    'cut off, and approved so',
    { kept: shift('a', 3), backend: [{ ...cutOff('a', 3, 1), approved: true }] },
    null,
    'ended',
  ],
  ['cut off days ago', { kept: shift('a', 50), backend: [cutOff('a', 50, 48)] }, null, 'ended'],
  ['deleted by the office', { kept: shift('a', 3), earlier: [shift('a', 3)] }, null, 'deleted'],
  [
    'of the last employer',
    { kept: { ...shift('a', 3), employer: 'old' }, earlier: [shift('a', 3)], employer: 'new' },
    null,
    'left',
  ],
  ['not heard of since', { kept: shift('a', 3), earlier: [shift('a', 3)], stale: true }, 'a'],
  ['ended here, the end not sent yet', { backend: [shift('a', 3)], punches: [waits(shift('a', 3, 1))] }, null],
  [
    'the app died as it ended',
    { kept: shift('a', 3), punches: [waits(shift('a', 3, 0))], offline: true },
    null,
    'ended',
  ],
  ['the clock-in was refused', { kept: shift('a', 3), punches: [refused(shift('a', 3))] }, null, 'refused'],
  [
    'refused, noticed without signal',
    { kept: shift('a', 3), punches: [refused(shift('a', 3))], offline: true, stale: true },
    null,
    'refused',
  ],
  [
    'refused, but open elsewhere',
    { kept: shift('b', 3), backend: [shift('a', 2)], punches: [refused(shift('b', 3))] },
    'a',
    'refused',
  ],
  [
    'only a break was refused',
    { kept: shift('a', 3), backend: [shift('a', 3)], punches: [refused(shift('a', 3))] },
    'a',
  ],
  ['the end was refused', { backend: [shift('a', 3)], punches: [refused(shift('a', 3, 1))] }, null],
  ['twelve hours to the second', { backend: [shift('a', 12)] }, 'a'],
  ['forgotten', { backend: [shift('a', 12.02)] }, null, undefined, ['a']],
  ['forgotten, kept here too', { kept: shift('a', 13), backend: [shift('a', 13)] }, null, 'overdue', ['a']],
  ['forgotten yesterday, at work again', { backend: [shift('b', 1), shift('a', 25)] }, 'b', undefined, ['a']],
  ['forgotten without signal', { kept: shift('a', 13), backend: [shift('a', 13)], offline: true, stale: true }, 'a'],
  ['long, but its end waits here', { backend: [shift('a', 13)], punches: [waits(shift('a', 13, 4))] }, null],
  ['long, and nothing of it sent yet', { kept: shift('a', 13), punches: [waits(shift('a', 13))] }, 'a'],
  ['long, and the backend doesn’t answer', { backend: [shift('a', 13)], stale: true }, null],
])('%s', (_, situation, open, drop, overdue = []) => {
  const verdict = judge(situation)
  expect([verdict.open?.id ?? null, verdict.drop, verdict.overdue.map(({ id }) => id)]).toEqual([open, drop, overdue])
})

test('a shift that only the phone’s own copy knows as running is sent again', () => {
  const kept = shift('a', 3)
  // In order: the backend answered and doesn't have it; it didn't answer, so nothing can be
  // concluded; the clock-in still waits in the queue; the backend has it running; the backend has
  // it cut off. Only the first and the last need sending.
  const situations: Case[] = [
    { kept },
    { kept, stale: true },
    { kept, punches: [waits(kept)] },
    { kept, backend: [kept] },
    { kept, backend: [cutOff('a', 3, 1)] },
  ]
  expect(situations.map((situation) => judge(situation).unsent)).toEqual([true, false, false, false, true])
})

test('the office puts the start right, the phone knows the breaks', () => {
  const kept = { ...shift('a', 2), job_id: 'old', active_break_start: ago(1) }
  const corrected = { ...shift('a', 3), job_id: 'new', active_break_start: null }
  // Start and job come from the backend, the running break from the phone, although the backend
  // says there is none.
  expect(judge({ kept, backend: [corrected] }).open).toMatchObject({
    clock_in: ago(3),
    job_id: 'new',
    active_break_start: ago(1),
  })
})

test('a break that was ended on one phone is over on the other, whichever that had shown', () => {
  const rest = (from: number, to: number) => ({ start_time: ago(from), end_time: ago(to) })
  const breaksOn = (kept: Partial<Shift>, known: Partial<Shift>) =>
    judge({ kept: { ...shift('a', 8), ...kept }, backend: [{ ...shift('a', 8), ...known }] }).open
  // The phone shows a break running since 6.9 hours ago. That start lies within the ended break
  // from 7 to 6 hours ago, so it is the same break and is over.
  expect(breaksOn({ active_break_start: ago(6.9) }, { breaks: [rest(7, 6)] })).toMatchObject({
    breaks: [rest(7, 6)],
    active_break_start: null,
  })
  // The other way round: the phone has one break from 7 to 2 hours ago, the backend one from 7 to
  // 6 and another running since 3. The first keeps its end at 6, and the running one is closed at
  // 2, where the phone's break ended.
  expect(breaksOn({ breaks: [rest(7, 2)] }, { breaks: [rest(7, 6)], active_break_start: ago(3) })).toMatchObject({
    breaks: [rest(7, 6), rest(3, 2)],
    active_break_start: null,
  })
})

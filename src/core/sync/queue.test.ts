/*
 * Checks the queue's pure decisions on hand-made records, with no store, page or backend: which
 * errors are final, which writes share a row, where a new write stands, what a replay sends and
 * whose a write is. The tables of cases vary one default record, so each case shows just the
 * fields that decide it.
 */
import { expect, test } from 'vitest'
import { due, isRefusal, maker, placeOf, type QueuedWrite, rowOf } from './queue'

/**
 * `more` replaces whole fields: a payload given there loses the default `id` and `worker`.
 */
const write = (id: string, more: Partial<QueuedWrite> = {}): QueuedWrite => ({
  id,
  table: 'time_entries',
  payload: { id: 'shift', worker: 'sam' },
  conflict: 'id',
  ts: 1000,
  user: 'sam',
  ...more,
})
const rejected = { message: 'No', code: '23503', at: 1 }

// The class decides, not the length: 40001 and 57014 have five signs too, yet may succeed later.
// The number 23503 fails because a code must be a string.
test.each([
  ['22P02', true],
  ['23503', true],
  ['42501', true],
  ['P0001', true],
  ['PGRST204', false],
  ['PGRST301', false],
  ['40001', false],
  ['57014', false],
  ['429', false],
  ['', false],
  [undefined, false],
  [23503, false],
])('an error with the code %s is a refusal: %s', (code, refusal) => {
  expect(isRefusal({ message: '', code })).toBe(refusal)
})

// Key values are compared as text, so 1 and '1' are one row. Without a key the write's own id
// stands in, and 'a' and 'b' differ.
test.each<[string, Partial<QueuedWrite>, Partial<QueuedWrite>, boolean]>([
  ['two states of one shift', { payload: { id: 1, breaks: [] } }, { payload: { id: '1' } }, true],
  ['two shifts', { payload: { id: 1 } }, { payload: { id: 2 } }, false],
  ['two tables', {}, { table: 'work_orders' }, false],
  [
    'one visit, however it is spelled',
    { conflict: 'schedule_id,visit_date', payload: { schedule_id: 's', visit_date: 'd', status: 'started' } },
    { conflict: 'schedule_id, visit_date', payload: { visit_date: 'd', schedule_id: 's', status: 'done' } },
    true,
  ],
  ['the key column by itself and left out', { conflict: undefined }, {}, true],
  ['rows that have no key yet', { payload: {} }, { payload: {} }, false],
])('%s', (_case, one, other, same) => {
  expect(rowOf(write('a', one)) === rowOf(write('b', other))).toBe(same)
})

// Now is 5000. A record at 1000 would give 1001, so the clock wins; one at 9000 gives 9001.
test.each<[string, QueuedWrite[], { ts: number; behind: boolean }]>([
  ['goes first when nothing waits', [], { ts: 5000, behind: false }],
  ['goes behind an older state of its row', [write('a')], { ts: 5000, behind: true }],
  ['passes other rows', [write('a', { payload: { id: 'other' } })], { ts: 5000, behind: false }],
  ['passes what was refused', [write('a', { rejected })], { ts: 5000, behind: false }],
  [
    'does not wait for somebody who may never sign in again',
    [write('a', { user: 'joe' })],
    { ts: 5000, behind: false },
  ],
  ['stays behind after the clock was set back', [write('a', { ts: 9000 })], { ts: 9001, behind: true }],
])('a new write %s', (_case, records, place) => {
  expect(placeOf(write('new'), records, 5000)).toEqual(place)
})

test('a replay sends what waits for the person, oldest first', () => {
  const records = [
    write('late', { ts: 30 }),
    write('refused', { ts: 5, rejected }),
    write("joe's", { ts: 6, user: 'joe' }),
    write('tried', { ts: 8 }),
    write('early', { ts: 10 }),
    write("nobody's", { ts: 20, user: undefined }),
  ]
  // The set holds what this replay has already tried, so 'tried' is left out though it still
  // waits.
  const ids = (person?: string) => due(records, person, new Set(['tried'])).map(({ id }) => id)
  expect(ids('sam')).toEqual(['early', "nobody's", 'late'])
  expect(ids('joe')).toEqual(["joe's", "nobody's"])
  expect(ids()).toEqual(["nobody's"])
})

// Without `does`, the payload decides: if it names the person the page was opened for, the write
// is theirs.
test.each([
  ['the person signed in', { worker: 'sam' }, 'sam', 'sam', 'sam'],
  ['the worker whose page stayed open while somebody else signed in', { worker: 'sam' }, 'sam', 'joe', 'sam'],
  ['the next person on a page that was never loaded again', { worker: 'joe' }, 'sam', 'joe', 'joe'],
  ['the last person, after signing out elsewhere', { job: 1 }, 'sam', undefined, 'sam'],
  ['nobody known', {}, undefined, undefined, undefined],
])('a write belongs to %s', (_case, payload, openedFor, signedIn, expected) => {
  expect(maker({ payload }, openedFor, signedIn)).toBe(expected)
})

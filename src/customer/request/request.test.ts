/*
 * Checks the title that a request gets from its issue, the notes with the wished time above them,
 * and that a time alone leaves the notes empty.
 */
import { expect, test } from 'vitest'
import { requestOf } from './request'

const typed = { name: ' Ann ', email: 'ann@home.test', location: '', priority: 'low', issue: '', date: '', time: '' }

// Sixty characters stay whole; 61 become 57 and an ellipsis. Each flame is one character though
// two units of a string, so 56 letters and five flames count as 61.
test.each([
  ['x'.repeat(60), 'x'.repeat(60)],
  ['x'.repeat(61), `${'x'.repeat(57)}…`],
  [`${'x'.repeat(56)}🔥🔥🔥🔥🔥`, `${'x'.repeat(56)}🔥…`],
])('a request of the issue %s is called %s, whenever it suits', (issue, title) => {
  const request = requestOf({ ...typed, issue: ` ${issue}\n`, date: '2026-05-04', time: 'Evening' }, '')
  expect(request).toMatchObject({ title, notes: `📅 Preferred: 2026-05-04 · Evening\n${issue}`, photo: null })
})

test('a wished time alone is no request', () => {
  expect(requestOf({ ...typed, issue: ' ', time: 'Morning' }, '').notes).toBe('')
})

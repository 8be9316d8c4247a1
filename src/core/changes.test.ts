/*
 * Checks how `mergedList` joins two people's changes to one list. In the first case `a` was taken
 * off here, `theirs` came from a colleague and `mine` is new, which leaves b, theirs and mine.
 */
import { expect, test } from 'vitest'
import { mergedList } from './changes'

test.each([
  {
    what: 'a colleague’s entry stays',
    now: ['a', 'b', 'theirs'],
    before: ['a', 'b'],
    entered: ['b', 'mine'],
    all: 'b theirs mine',
  },
  { what: 'what a colleague took off stays off', now: ['b'], before: ['a', 'b'], entered: ['a', 'b', 'c'], all: 'b c' },
  { what: 'what both added stands once', now: ['a', 'c'], before: ['a'], entered: ['a', 'c'], all: 'a c' },
  { what: 'what was suggested and never stored is added', now: [], before: [], entered: ['a'], all: 'a' },
])('$what', ({ now, before, entered, all }) => {
  expect(mergedList(now, before, entered).join(' ')).toBe(all)
})

test('records are the same by what they say, in whatever order', () => {
  const [stored, typed] = [
    { url: 'x', name: 'y' },
    { name: 'y', url: 'x' },
  ]
  // A second entry here would mean that the order of the keys had counted.
  expect(mergedList([stored], [stored], [typed])).toEqual([stored])
})

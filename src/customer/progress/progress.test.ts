/*
 * Checks that odd phases and shares are drawn into range, and that a missing share follows from
 * the stage: stage 3 gives (3 - 1) / 4, so 50, while a given 0 stays 0.
 */
import { expect, test } from 'vitest'
import { standOf } from './progress'

test.each([
  [{ phase: 0 }, { stage: 1, done: 0 }],
  [{ phase: 'soon' }, { stage: 1, done: 0 }],
  [{ phase: 9 }, { stage: 5, done: 100 }],
  [
    { phase: 3, progress: 40 },
    { stage: 3, done: 40 },
  ],
  [
    { phase: 3, progress: 0 },
    { stage: 3, done: 0 },
  ],
  [
    { phase: 3, progress: null },
    { stage: 3, done: 50 },
  ],
  [
    { phase: 2, progress: 130 },
    { stage: 2, done: 100 },
  ],
  [
    { phase: 2, progress: -10 },
    { stage: 2, done: 0 },
  ],
])('%j stands at %j', (project, stand) => {
  expect(standOf(project)).toEqual(stand)
})

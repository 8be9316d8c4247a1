/*
 * Pins the wording of hoursLines at its limits: 33 of 40 hours is 82.5%, which rounds to 83% and
 * counts as near, while exactly 100% is already over.
 */
import { expect, test } from 'vitest'
import { hoursLines, type JobCost } from './report'

const lines = (job: Partial<JobCost>) =>
  hoursLines({ hours: 0, budget: 0, hours_by_code: {}, budget_by_code: {}, ...job } as JobCost).map(({ text }) => text)

test('hours are told against their budget', () => {
  expect(lines({ hours: 33, budget: 40 })).toEqual(['⚠️ 33.00 / 40.00 h (83%) — nearing budget'])
  expect(lines({ hours: 40, budget: 40 })).toEqual(['🔴 40.00 / 40.00 h (100%) — OVER budget'])
  expect(lines({ budget: 40 })).toEqual(['⏱️ 0.00 / 40.00 h (0%)'])
  // The code trim has neither hours nor a budget, so it gets no line.
  expect(
    lines({ hours: 7.5, hours_by_code: { rough: 7.5, trim: 0 }, budget_by_code: { finish: 8, rough: 8 } }),
  ).toEqual(['⏱️ 7.50 h logged', 'finish: 0.00/8.00 h (0%)', 'rough: 7.50/8.00 h (94%) ⚠️'])
})

/*
 * Checks budgetsUsed at the edges of its threshold and with separate budgets for kinds of work.
 */
import { expect, test } from 'vitest'
import { budgetsUsed } from './budget-use'

const job = { id: 'kitchen', name: 'Kitchen', budget_hours: 10, budget_by_code: null }
const worked = (hours: number, code: string | null = null) => ({
  job_id: 'kitchen',
  worker: 'sam',
  code,
  hours,
})

// The percent is rounded before it is compared: 7.9 hours are 79% and stay out, while 9.96 are
// 99.6%, become 100 and count as over.
test.each([
  [7.9, undefined],
  [8, { percent: 80, over: false }],
  [9.96, { percent: 100, over: true }],
])('%s of 10 hours', (hours, use) => {
  const [found] = budgetsUsed([job], [worked(hours)], 80)
  expect(found && { percent: found.percent, over: found.over }).toEqual(use)
})

test('kinds of work have budgets of their own', () => {
  // The job itself has 25 of 100 hours used and stays out; General drops out for its budget of
  // zero.
  const budgeted = { ...job, budget_hours: 100, budget_by_code: { 'Rough-In': 4, Finishing: 2, General: 0 } }
  const uses = budgetsUsed(
    [budgeted],
    [worked(4, 'Rough-In'), worked(3, 'Finishing'), worked(9, 'General'), worked(9)],
    80,
  )
  expect(uses.map(({ name, percent }) => `${name} ${percent}`)).toEqual([
    'Kitchen · Finishing 150',
    'Kitchen · Rough-In 100',
  ])
})

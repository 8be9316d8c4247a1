import { expect, test } from 'vitest'
import { budgetsUsed } from './budget-use'

const job = { id: 'kitchen', name: 'Kitchen', budget_hours: 10, budget_by_code: null }
const shift = (hours: number, cost_category: string | null = null) => ({
  job_id: 'kitchen',
  clock_in: '2026-03-05T08:00:00Z',
  clock_out: new Date(Date.parse('2026-03-05T08:00:00Z') + hours * 3_600_000).toISOString(),
  cost_category,
})

test.each([
  [7.9, undefined],
  [8, { percent: 80, over: false }],
  [9.96, { percent: 100, over: true }],
])('%s of 10 hours', (hours, use) => {
  const [found] = budgetsUsed([job], [shift(hours)], 80)
  expect(found && { percent: found.percent, over: found.over }).toEqual(use)
})

test('kinds of work have budgets of their own', () => {
  const budgeted = { ...job, budget_hours: 100, budget_by_code: { 'Rough-In': 4, Finishing: 2, General: 0 } }
  const uses = budgetsUsed([budgeted], [shift(4, 'Rough-In'), shift(3, 'Finishing'), shift(9, 'General'), shift(9)], 80)
  expect(uses.map(({ name, percent }) => `${name} ${percent}`)).toEqual([
    'Kitchen · Finishing 150',
    'Kitchen · Rough-In 100',
  ])
})

import { expect, test } from 'vitest'
import { type Books, bestAndWorst, cockpitFigures, delta } from './cockpit-figures'

/** A Sunday: its week began on the Monday six days earlier. */
const NOW = new Date(2026, 2, 15, 18)
const empty: Books = {
  cash: { months: {}, outstanding: 0, overdue: { total: 0, count: 0 } },
  expenses: [],
  estimates: [],
  shifts: [],
  jobs: [],
  profits: [],
  people: [],
}
const sam = { id: 'sam', pay_rate: 30, full_name: 'Sam', business: null }

function shift(day: number, hour: number, hours: number, job_id: string | null = null) {
  const start = new Date(2026, 2, day, hour)
  const end = hours ? new Date(Number(start) + hours * 3_600_000).toISOString() : null
  return { worker: 'sam', job_id, clock_in: start.toISOString(), clock_out: end, geo_flag: null }
}

test('this month stands beside the last, and beside five before it', () => {
  const months = { '2026-03': 12, '2026-02': 40, '2025-09': 9 }
  const { current, previous, trend } = cockpitFigures({ ...empty, cash: { ...empty.cash, months } }, NOW)
  expect([current.collected, previous.collected]).toEqual([12, 40])
  expect(trend.map(({ month, collected }) => `${month} ${collected}`)).toEqual([
    '2025-10 0',
    '2025-11 0',
    '2025-12 0',
    '2026-01 0',
    '2026-02 40',
    '2026-03 12',
  ])
})

test('the week begins on Monday, and a long day costs more', () => {
  const shifts = [shift(8, 19, 4), shift(9, 0, 8.04), shift(10, 6, 13), shift(14, 7, 0), shift(15, 17, 0)]
  const rules = { ot_enabled: true }
  const { week, overtime, working } = cockpitFigures({ ...empty, shifts, people: [sam], rules }, NOW)
  expect(week.hours).toBeCloseTo(21.04)
  expect(week.cost).toBeCloseTo(631.2)
  expect(overtime).toEqual([{ name: 'Sam', over: expect.closeTo(5.04), premium: expect.closeTo(90.6) }])
  expect(working.map(({ hours }) => hours)).toEqual([35, 1])
  expect(cockpitFigures({ ...empty, shifts: [shift(9, 8, 8.04)], rules }, NOW).overtime).toEqual([])
  const added = { ...shift(9, 8, 8), worker_added: true }
  expect(cockpitFigures({ ...empty, shifts: [added], people: [sam] }, NOW).week).toEqual({ hours: 0, cost: 0 })
})

test('a job shows what is left after labour and materials, and the worst one beside the best', () => {
  const job = (name: string, invoiced: number, labour = 0, materials = 0) => ({ name, invoiced, labour, materials })
  const profits = [job('b', 99), job('c', 98), job('d', 97), job('e', 96), job('a', 100, 0, 20), job('idle', 0)]
  const { margins } = cockpitFigures({ ...empty, profits: [...profits, job('loss', 0, 60)] }, NOW)
  expect(margins.map(({ name, margin }) => `${name} ${margin}`)).toEqual([
    'b 99',
    'c 98',
    'd 97',
    'e 96',
    'a 80',
    'loss -60',
  ])
  expect(bestAndWorst(margins).losing?.name).toBe('loss')
  expect(bestAndWorst(margins.slice(2)).losing).toBeUndefined()
})

test.each([
  [120, 100, true, '▲ 20% vs last month', 'ok'],
  [120, 100, false, '▲ 20% vs last month', 'bad'],
  [-50, -100, true, '▲ 50% vs last month', 'ok'],
  [5, 0, true, '▲ 100% vs last month', 'ok'],
  [-5, 0, true, '— flat vs last month', 'muted'],
  [100.4, 100, true, '— flat vs last month', 'muted'],
])('%s after %s', (current, previous, upIsGood, text, tone) => {
  expect(delta(current, previous, upIsGood)).toEqual({ text, tone })
})

/*
 * Checks cockpitFigures at a fixed moment, so that months, the week and running shifts come out
 * the same on any day, and delta with its signs, zeros and rounding.
 */
import { expect, test } from 'vitest'
import { type Books, cockpitFigures, delta } from './cockpit-figures'

/** A Sunday: its week began on the Monday six days earlier. */
const NOW = new Date(2026, 2, 15, 18)
const empty: Books = {
  collected: {},
  spent: {},
  owed: { total: 0, late: 0, late_count: 0 },
  quotes: { total: 0, count: 0 },
  jobs: [],
  shifts: [],
  people: [],
}
const sam = { id: 'sam', pay_rate: 30, full_name: 'Sam', business: null }

/**
 * Zero hours leave the shift running, with no clock_out.
 */
function shift(day: number, hour: number, hours: number) {
  const start = new Date(2026, 2, day, hour)
  const end = hours ? new Date(Number(start) + hours * 3_600_000).toISOString() : null
  return { worker: 'sam', job: null, clock_in: start.toISOString(), clock_out: end, geo_flag: null }
}

test('this month stands beside the last, and beside five before it', () => {
  // September lies outside the six months of the trend and must not appear. February's net is 40
  // less 50.
  const collected = { '2026-03': 12, '2026-02': 40, '2025-09': 9 }
  const { current, previous, trend } = cockpitFigures({ ...empty, collected, spent: { '2026-02': 50 } }, NOW)
  expect([current.collected, current.net, previous.collected, previous.net]).toEqual([12, 12, 40, -10])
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
  // The shift on the 8th falls before Monday the 9th, and the two still running add no hours, so
  // the week has 8.04 + 13.
  const shifts = [shift(8, 19, 4), shift(9, 0, 8.04), shift(10, 6, 13), shift(14, 7, 0), shift(15, 17, 0)]
  const rules = { ot_enabled: true }
  const { week, overtime, working } = cockpitFigures({ ...empty, shifts, people: [sam], rules }, NOW)
  expect(week.hours).toBeCloseTo(21.04)
  expect(week.cost).toBeCloseTo(631.2)
  // Beyond eight hours come 0.04 and 4 at half a rate extra, beyond twelve comes 1 at a full rate
  // extra: (4.04 × 0.5 + 1) × 30 = 90.6.
  expect(overtime).toEqual([{ name: 'Sam', over: expect.closeTo(5.04), premium: expect.closeTo(90.6) }])
  expect(working.map(({ hours }) => hours)).toEqual([35, 1])
  // An excess of 0.04 hours is below the 0.05 that overtime must pass to be listed.
  expect(cockpitFigures({ ...empty, shifts: [shift(9, 8, 8.04)], rules }, NOW).overtime).toEqual([])
  const added = { ...shift(9, 8, 8), worker_added: true }
  expect(cockpitFigures({ ...empty, shifts: [added], people: [sam] }, NOW).week).toEqual({ hours: 0, cost: 0 })
})

// Division is by the size of the earlier figure, so a loss shrinking from 100 to 50 is a rise of
// 50%. After zero, a gain counts as 100% and a loss as flat.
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

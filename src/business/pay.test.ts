import { expect, test, vi } from 'vitest'
import { money2 } from '../core/money'
import * as pay from './pay'
import { payPeriodRange, periodOf, periodsAccrued, thisWeek, todayOf } from './pay-period'

vi.stubEnv('TZ', 'America/Edmonton')

const grossPay = (...paid: Parameters<typeof pay.grossPay>) => money2(pay.grossPay(...paid))
const noon = (date: string) => new Date(`${date}T12:00`)

test.each([
  ['weekly, a Sunday', 'weekly', '2024-03-10', ['2024-03-04', '2024-03-10'], ['2024-02-26', '2024-03-03']],
  ['an unknown word', 'Weekly?', '2024-03-11', ['2024-03-11', '2024-03-17'], ['2024-03-04', '2024-03-10']],
  [
    'biweekly, a week behind the anchor',
    'biweekly',
    '2024-01-08',
    ['2024-01-01', '2024-01-14'],
    ['2023-12-18', '2023-12-31'],
  ],
  ['biweekly, the next period', 'biweekly', '2024-01-15', ['2024-01-15', '2024-01-28'], ['2024-01-01', '2024-01-14']],
  ['biweekly in summer', 'biweekly', '2024-07-01', ['2024-07-01', '2024-07-14'], ['2024-06-17', '2024-06-30']],
  [
    'biweekly as clocks go forward',
    'biweekly',
    '2024-03-11',
    ['2024-03-11', '2024-03-24'],
    ['2024-02-26', '2024-03-10'],
  ],
  ['biweekly before the anchor', 'biweekly', '2023-12-25', ['2023-12-18', '2023-12-31'], ['2023-12-04', '2023-12-17']],
  ['semimonthly on the 15th', 'semimonthly', '2024-01-15', ['2024-01-01', '2024-01-15'], ['2023-12-16', '2023-12-31']],
  ['semimonthly on the 16th', 'semimonthly', '2024-02-16', ['2024-02-16', '2024-02-29'], ['2024-02-01', '2024-02-15']],
  ['monthly in January', 'monthly', '2025-01-31', ['2025-01-01', '2025-01-31'], ['2024-12-01', '2024-12-31']],
])('pay period: %s', (_, cadence, today, current, previous) => {
  const days = (which: string) => {
    const { from, to, firstDay, lastDay } = payPeriodRange(cadence, which, null, noon(today))
    expect([from, to]).toEqual([new Date(`${firstDay}T00:00`), new Date(`${lastDay}T23:59:59.999`)])
    return [firstDay, lastDay]
  }
  expect([days('this'), days('last')]).toEqual([current, previous])
})

test.each([
  ['monthly', '2024-01-31', '2024-02-01', 2],
  ['monthly', '2024-03-01', '2024-03-01', 1],
  ['semimonthly', '2024-01-20', '2024-02-03', 2],
  ['semimonthly', '2024-01-01', '2024-02-16', 4],
  ['weekly', '2024-05-01', '2024-05-07', 1],
  ['weekly', '2024-05-01', '2024-05-08', 2],
  ['biweekly', '2024-05-01', '2024-05-15', 2],
  ['weekly', '2024-06-01', '2024-05-08', 1],
  ['weekly', 'soon', '2024-05-08', 1],
  ['monthly', null, '2024-05-08', 1],
])('%s periods since %s on %s: %i', (cadence, start, today, periods) => {
  expect(periodsAccrued(start, cadence, null, noon(today))).toBe(periods)
})

test.each([
  [{ pay_type: 'Salary', salary_amount: 52000, salary_basis: 'annual' }, ['weekly', true, 1000, 25]],
  [{ pay_type: 'salary', salary_amount: '4000', pay_cadence: 'Biweekly' }, ['biweekly', true, 1846.15, 23.08]],
  [{ pay_type: 'Salary', salary_amount: 4000, pay_cadence: 'semimonthly' }, ['semimonthly', true, 2000, 23.08]],
  [{ pay_type: 'Salary', salary_amount: 0, pay_rate: 31 }, ['weekly', false, 0, 31]],
  [{ pay_type: 'Hourly', salary_amount: 'much', pay_rate: '29.50', pay_cadence: 'yearly' }, ['weekly', false, 0, 29.5]],
  [null, ['weekly', false, 0, 0]],
])('terms %j', (terms, expected) => {
  expect([pay.cadenceOf(terms), pay.isSalary(terms), pay.perPeriodPay(terms), pay.effHourly(terms)]).toEqual(expected)
})

const shift = (from: string, to: string | null, more = {}) => ({
  clock_in: new Date(from).toISOString(),
  clock_out: to && new Date(to).toISOString(),
  ...more,
})
const OVERTIME = { ot_enabled: true }

test.each([
  ['one long day', [shift('2024-05-06T06:00', '2024-05-06T19:00')], OVERTIME, [8, 4, 1], 320],
  [
    'two shifts make one day',
    [shift('2024-05-06T06:00', '2024-05-06T12:00'), shift('2024-05-06T12:00', '2024-05-06T16:00')],
    OVERTIME,
    [8, 2, 0],
    220,
  ],
  [
    'a night is two days',
    [shift('2024-05-06T22:00', '2024-05-07T06:00'), shift('2024-05-07T15:00', '2024-05-07T18:00')],
    OVERTIME,
    [10, 1, 0],
    230,
  ],
  ['the night when clocks go forward', [shift('2024-03-09T22:00', '2024-03-10T06:00')], OVERTIME, [7, 0, 0], 140],
  [
    'limits of their own, lunch off first',
    [shift('2024-05-06T06:00', '2024-05-06T17:00')],
    { ...OVERTIME, auto_lunch: true, ot_daily_reg: 7.5, ot_daily_double: 10 },
    [7.5, 2.5, 0.5],
    245,
  ],
  [
    'limits left at 0',
    [shift('2024-05-06T06:00', '2024-05-06T19:00')],
    { ...OVERTIME, ot_daily_reg: 0, ot_daily_double: 0 },
    [8, 4, 1],
    320,
  ],
  ['no overtime', [shift('2024-05-06T06:00', '2024-05-06T19:00')], { ot_daily_reg: 8 }, [13, 0, 0], 260],
  ['not yet over', [shift('2024-05-06T06:00', null)], OVERTIME, [0, 0, 0], 0],
  ['added afterwards', [shift('2024-05-06T06:00', '2024-05-06T10:00', { worker_added: true })], OVERTIME, [0, 0, 0], 0],
  [
    'added and approved',
    [shift('2024-05-06T06:00', '2024-05-06T10:00', { worker_added: true, approved: true })],
    OVERTIME,
    [4, 0, 0],
    80,
  ],
])('hours and pay: %s', (_, shifts, rules, split, gross) => {
  const hours = pay.paidHours(shifts, rules)
  expect([hours.regular, hours.overtime, hours.double].map((part) => Math.round(part * 1000) / 1000)).toEqual(split)
  expect(grossPay(hours, 20)).toBe(gross)
})

test('a night shift over the end of a period keeps its overtime, in the period that began with it', () => {
  const shifts = [
    shift('2024-05-13T08:00', '2024-05-13T16:00'),
    shift('2024-05-12T22:00', '2024-05-13T06:00'),
    shift('2024-05-06T08:00', '2024-05-06T17:00'),
  ]
  const [before, after] = [
    ['2024-05-06', '2024-05-12'],
    ['2024-05-13', '2024-05-19'],
  ].map(([first, last]) => pay.paidHours(shifts, OVERTIME, periodOf(first!, last!, null)))
  expect([before, after]).toEqual([
    { regular: 16, overtime: 1, double: 0 },
    { regular: 2, overtime: 4, double: 2 },
  ])
  expect(pay.sumHours([before!, after!])).toEqual(pay.paidHours(shifts, OVERTIME))
})

test('the week runs from Monday and counts a running shift, not one that waits for approval', () => {
  const sunday = new Date('2026-03-08T16:00')
  const shifts = [
    shift('2026-03-08T15:00', null),
    shift('2026-03-04T07:00', '2026-03-04T15:30', {
      breaks: [{ start_time: '2026-03-04T12:00', end_time: '2026-03-04T12:30' }],
    }),
    shift('2026-03-03T07:00', '2026-03-03T15:00', { worker_added: true }),
    shift('2026-03-01T07:00', '2026-03-01T15:00'),
  ]
  const week = thisWeek(null, sunday)
  expect(pay.hoursIn(week, shifts, {}, sunday)).toBe(9)
  expect(pay.hoursIn(todayOf(null, sunday), shifts, {}, sunday)).toBe(1)
  expect(grossPay(pay.paidHours(shifts, {}, week), 20)).toBe(160)
})

test('the same shifts pay the same on every device', () => {
  const shifts = [shift('2024-05-06T14:00', '2024-05-07T00:30'), shift('2024-05-07T06:00', '2024-05-07T14:30')]
  const rules = { ...OVERTIME, time_zone: 'America/Toronto' }
  const payOn = (device: string) => {
    vi.stubEnv('TZ', device)
    return grossPay(pay.paidHours(shifts, rules), 20)
  }
  const paid = ['America/Toronto', 'America/Vancouver', 'Asia/Tokyo'].map(payOn)
  vi.stubEnv('TZ', 'America/Edmonton')
  expect(paid).toEqual([410, 410, 410])
})

test('what was voided or given back is not paid', () => {
  const payment = { amount: 100, deducted: 25, voided: false, return_confirmed_at: null }
  const returned = { ...payment, return_confirmed_at: '2024-05-06T14:00Z' }
  expect(pay.paidToDate([payment, { ...payment, voided: true }, returned])).toEqual({ paid: 100, deducted: 25 })
})

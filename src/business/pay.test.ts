import { expect, test, vi } from 'vitest'
import { today10 } from '../core/format'
import * as pay from './pay'

vi.stubEnv('TZ', 'America/Edmonton')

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
    const { from, to } = pay.payPeriodRange(cadence, which, noon(today))
    expect([from.toTimeString().slice(0, 8), to.toTimeString().slice(0, 8), to.getMilliseconds()]).toEqual([
      '00:00:00',
      '23:59:59',
      999,
    ])
    return [today10(from), today10(to)]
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
  expect(pay.periodsAccrued(start, cadence, noon(today))).toBe(periods)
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
  expect(pay.grossPay(hours, 20)).toBe(gross)
})

test('pay is rounded once, over all shifts', () => {
  // A third of an hour at 10.00 is 3.33; three of them are ten dollars.
  const days = ['06', '07', '08'].map((day) => shift(`2024-05-${day}T08:00`, `2024-05-${day}T08:20`))
  expect(pay.grossPay(pay.paidHours(days), '10')).toBe(10)
})

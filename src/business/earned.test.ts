/*
 * Pins what earnedToDate and earnedIn pay when terms change midway. People are put together from
 * `salary` and `wage` plus the days on which earlier terms ended, and several tests share the same
 * three shifts. Wages follow the day of a shift, while a salary begins and ends with a pay period,
 * so a change may count later than its date.
 */
import { expect, test, vi } from 'vitest'
import { earnedIn, earnedToDate } from './earned'
import { periodOf } from './pay-period'
import type { Paid } from './terms'

// Shift times without an offset are read in this zone, wherever the tests run.
vi.stubEnv('TZ', 'America/Edmonton')

/**
 * Takes whole hours, at most 16: a later end is no valid time, and `toISOString` would throw.
 */
const shift = (day: string, hours = 8) => ({
  clock_in: new Date(`${day}T08:00`).toISOString(),
  clock_out: new Date(`${day}T${String(8 + hours).padStart(2, '0')}:00`).toISOString(),
})
const salary = (salary_amount: number, pay_cadence = 'monthly') => ({ pay_type: 'Salary', salary_amount, pay_cadence })
const wage = (pay_rate: number) => ({ pay_type: 'Hourly', pay_rate })
/**
 * The second shift falls on the day of a raise, which already has the new wage: 8 × 20 before it,
 * 8 × 30 from it on.
 */
const shifts = [shift('2024-06-03'), shift('2024-06-10'), shift('2024-07-02')]

// A monthly 4000 from January 15 to March 1 touches three months, hence 12000. In the last row the
// two weeks from June 1 are worth 4000 × 12 / 26 = 1846.15 and cover June 10, so only July 2 adds
// 8 × 20.
test.each<[string, Paid, string, number]>([
  [
    'a salary ends with the day on which somebody leaves',
    { ...salary(4000), hire_date: '2024-01-15', left_on: '2024-03-01' },
    '2024-06-20',
    12000,
  ],
  // Nine weeks to the day, and the clocks went forward meanwhile.
  [
    'weeks are counted from the day of hire',
    { ...salary(4000, 'weekly'), hire_date: '2024-01-15', left_on: '2024-03-18' },
    '2024-06-20',
    9230.8,
  ],
  [
    'a raise of wages',
    { ...wage(30), earlier_pay: [{ ...wage(20), until: '2024-06-10' }] },
    '2024-07-05',
    160 + 240 + 240,
  ],
  [
    'a raise of a salary owes nothing at once',
    { ...salary(4800), hire_date: '2024-01-15', earlier_pay: [{ ...salary(4000), until: '2024-06-10' }] },
    '2024-06-10',
    24000,
  ],
  [
    'it comes with the next month',
    { ...salary(4800), hire_date: '2024-01-15', earlier_pay: [{ ...salary(4000), until: '2024-06-10' }] },
    '2024-07-01',
    28800,
  ],
  [
    'two changes within a month',
    {
      ...salary(5000),
      hire_date: '2024-06-01',
      earlier_pay: [
        { ...salary(4000), until: '2024-06-10' },
        { ...salary(9000), until: '2024-06-12' },
      ],
    },
    '2024-07-31',
    9000,
  ],
  // Fourteen halves of a month until August, however often they are paid.
  ...(['2024-06-10', '2024-06-20', '2024-07-31'] as const).map((today, at): [string, Paid, string, number] => [
    `paid by the month instead of the half, on ${today}`,
    {
      ...salary(4000),
      hire_date: '2024-01-01',
      earlier_pay: [{ ...salary(4000, 'semimonthly'), until: '2024-06-10' }],
    },
    today,
    [22_000, 24_000, 28_000][at]!,
  ]),
  [
    'weeks end with the one that has begun, and a month counts for the days that are left',
    { ...salary(4000), hire_date: '2024-01-01', earlier_pay: [{ ...salary(4000, 'weekly'), until: '2024-06-06' }] },
    '2024-06-30',
    // 23 weeks until Sunday, June 9
    923.08 * 23 + 2800,
  ],
  [
    'wages turned into a salary go on until it begins',
    { ...salary(4000), hire_date: '2010-01-01', earlier_pay: [{ ...wage(20), until: '2024-06-05' }] },
    '2024-06-20',
    320,
  ],
  [
    'and end there',
    { ...salary(4000), hire_date: '2010-01-01', earlier_pay: [{ ...wage(20), until: '2024-06-05' }] },
    '2024-07-05',
    4320,
  ],
  [
    'a salary turned into wages',
    { ...wage(20), hire_date: '2024-06-01', earlier_pay: [{ ...salary(4000, 'biweekly'), until: '2024-06-05' }] },
    '2024-07-05',
    2006.15,
  ],
])('%s', (_, person, today, earned) => {
  // Noon keeps `now` on the named day. Where today comes before the July shift, a salary covers
  // that shift, so it adds nothing.
  expect(earnedToDate(person, shifts, null, new Date(`${today}T12:00`)).earned).toBe(earned)
})

test('hours keep the terms and the rules under which they were worked', () => {
  const person = {
    ...wage(30),
    overtime_eligible: false,
    earlier_pay: [{ ...wage(28), until: '2024-07-01' }],
    other_pay: [{ record: 'before', ...wage(20), left_on: '2024-06-12' }],
  }
  const rules = { ot_enabled: true, auto_lunch: true, earlier_rules: [{ ot_enabled: true, until: '2024-06-11' }] }
  // `worked_as` or `worker` puts a shift under the other record. Ten hours without lunch taken off
  // count as 8 + 2 × 1.5 = 11, at 20 that is 220; with it 9.5 hours remain.
  const worked = [
    { ...shift('2024-06-03', 10), worked_as: 'before' },
    { ...shift('2024-06-10', 10), worker: 'before' },
    { ...shift('2024-06-12', 10), worked_as: 'before' },
    shift('2024-06-12', 1),
    shift('2024-07-02', 10),
  ]
  // Lunch comes off since June 11. The hour beside the ten of June 12 is one of a long day. Overtime is everybody's.
  const earned = 220 + 220 + (8 + 1.5 * 1.5) * 20 + 1.5 * 28 + (8 + 1.5 * 1.5) * 30
  expect(earnedToDate(person, worked, rules).earned).toBe(earned)
})

test('pay is rounded once, over all shifts and terms', () => {
  // A third of an hour at 10.00 is 3.33; three of them are ten dollars.
  const thirds = ['2024-06-03', '2024-06-10', '2024-07-02'].map((day) => ({
    clock_in: `${day}T14:00Z`,
    clock_out: `${day}T14:20Z`,
  }))
  // The rate is 10 on both sides of June 10, so the split must not change the sum; rounding each
  // shift would give 9.99.
  const person = { ...wage(10), earlier_pay: [{ ...wage(10), pay_cadence: 'monthly', until: '2024-06-10' }] }
  expect(earnedToDate(person, thirds).earned).toBe(10)
  expect(earnedIn(periodOf('2024-06-01', '2024-07-31', null), person, thirds).amount).toBe(10)
})

test('a pay period is worth what was agreed then', () => {
  const person = {
    ...salary(4000),
    earlier_pay: [
      { ...wage(20), until: '2024-06-10' },
      { ...wage(30), until: '2024-06-20' },
    ],
  }
  const [june, july] = [periodOf('2024-06-01', '2024-06-30', null), periodOf('2024-07-01', '2024-07-31', null)]
  // The terms are those of the period's first day, though June 10 is paid at 30. The monthly
  // salary waits for July 1.
  expect(earnedIn(june, person, shifts)).toMatchObject({ amount: 160 + 240, terms: { pay_rate: 20 } })
  expect(earnedIn(july, person, shifts)).toMatchObject({ amount: 4000, terms: { pay_type: 'Salary' } })
})

/*
 * Checks cost, revenue and margin of the crew's work with balances put together by hand, so that
 * no shifts are needed.
 */
import { expect, test } from 'vitest'
import { effHourly } from '../../business/pay'
import type { Person } from '../team'
import { economicsOf } from './economics'
import type { Balance } from './figures'

/**
 * All hours are regular, and the cost is their number times the hourly rate.
 */
const balance = (person: Partial<Person>, regular: number) =>
  ({
    person: { active: true, ...person },
    paidHours: { regular, overtime: 0, double: 0 },
    cost: regular * effHourly(person),
  }) as Balance

// A margin of 26 is 350 / 1350, rounded. A bill rate of 0 counts as a rate, not as a missing one:
// 10 × 50 + 10 × 0 = 500. The salary of 52000 comes to 25 an hour, so ten hours cost 250.
test.each<[string, Balance[], number | null, object]>([
  [
    'by the markup where nobody has a bill rate',
    [balance({ pay_rate: 25 }, 40)],
    1.35,
    { cost: 1000, revenue: 1350, margin: 26 },
  ],
  ['at cost without a markup', [balance({ pay_rate: 25 }, 40)], null, { cost: 1000, revenue: 1000, margin: 0 }],
  [
    'by the own bill rate, a free helper included',
    [balance({ pay_rate: 20, bill_rate: 50 }, 10), balance({ pay_rate: 20, bill_rate: 0 }, 10)],
    2,
    { cost: 400, revenue: 500, margin: 20 },
  ],
  [
    'by the hour of a salary, without those who left',
    [
      balance({ pay_type: 'Salary', salary_amount: 52000, salary_basis: 'annual' }, 10),
      balance({ pay_rate: 99, active: false }, 10),
    ],
    2,
    { cost: 250, revenue: 500, margin: 50 },
  ],
])('the crew’s work is billed %s', (_, balances, markup, expected) => {
  expect(economicsOf(balances, markup)).toEqual(expected)
})

/*
 * Checks the balance of a single worker, and the rows made of it, against shifts, payments and
 * rules given by each case. A helper puts a whole ledger around them, so a case names just what
 * differs from an active worker at 20 an hour.
 */
import { expect, test } from 'vitest'
import type { PayRules } from '../../business/pay'
import { nobody, type Payment, type Person, type Shift } from '../team'
import { balances, payrollRows } from './figures'

/**
 * Months count from 0, so 2 is March. An hour past 23 runs into the next day: hour 30 of day 2 is
 * 6:00 on day 3.
 */
const at = (day: number, hour: number) => new Date(2026, 2, day, hour).toISOString()
const worked = (day: number, from: number, to: number, details: Partial<Shift> = {}) =>
  ({ worker: 'sam', clock_in: at(day, from), clock_out: at(day, to), ...details }) as Shift
/**
 * Thirteen hours in a day split into 8, 4 and 1, which pays 160 + 120 + 40 = 320.
 */
const OVERTIME = { ot_enabled: true, ot_daily_reg: 8, ot_daily_double: 12 }

interface Case {
  person?: Partial<Person>
  shifts?: Shift[]
  pays?: Partial<Payment>[]
  rules?: PayRules
}

const balance = ({ person, shifts = [], pays = [], rules }: Case) =>
  balances(
    {
      ...nobody,
      workers: [{ id: 'sam', active: true, pay_rate: 20, ...person } as Person],
      allTes: shifts,
      pays: pays.map((pay) => ({ worker: 'sam', voided: false, ...pay }) as Payment),
      nameOf: new Map([['sam', 'Okafor, Sam']]),
    },
    rules,
  )

// Ten hours within one day have two of overtime, 160 + 60 = 220, while ten hours of a night over
// two days stay regular.
test.each<[string, Case, (string | number)[]]>([
  ['all hours at one rate', { shifts: [worked(2, 7, 20)] }, ['13.00', '0.00', '0.00', '13.00', '260.00']],
  [
    'a day in three parts',
    { shifts: [worked(2, 7, 20)], rules: OVERTIME },
    ['8.00', '4.00', '1.00', '13.00', '320.00'],
  ],
  [
    'two shifts of one day',
    { shifts: [worked(2, 13, 18), worked(2, 7, 12)], rules: OVERTIME },
    ['8.00', '2.00', '0.00', '10.00', '220.00'],
  ],
  [
    'a night over two days',
    { shifts: [worked(2, 20, 30)], rules: OVERTIME },
    ['10.00', '0.00', '0.00', '10.00', '200.00'],
  ],
  [
    'nothing for a shift that nobody approved of',
    { shifts: [worked(2, 7, 15, { worker_added: true })] },
    ['0.00', '0.00', '0.00', '0.00', '0.00'],
  ],
  [
    'a salary, whatever the hours',
    {
      person: { pay_type: 'Salary', salary_amount: 4000, pay_cadence: 'monthly', hire_date: '2999-01-01' },
      shifts: [worked(2, 7, 15)],
    },
    ['', '', '', '8.00', '4000.00'],
  ],
])('pay is %s', (_name, given, [...hours]) => {
  // Nothing is paid in these cases, so what is owed equals what was earned. Row 0 holds the
  // headings.
  const earned = hours.at(-1)
  expect(payrollRows(balance(given))[1]).toEqual(['Okafor, Sam', ...hours, '0.00', earned])
})

test('what is owed leaves out voided payments, and those who left with nothing open', () => {
  const shifts = [worked(2, 7, 15)]
  // Undefined means that the person isn't listed at all.
  const owing = (person: Partial<Person>, ...pays: Partial<Payment>[]) => balance({ person, shifts, pays })[0]?.owing
  expect(owing({}, { amount: 100 }, { amount: 500, voided: true })).toBe(60)
  expect(owing({}, { amount: 170.5 })).toBe(-10.5)
  // One cent of the 160 is still open and keeps somebody who left on the list. Paid in full, they
  // drop out.
  expect(owing({ active: false }, { amount: 159.99 })).toBe(0.01)
  expect(owing({ active: false }, { amount: 100.1 }, { amount: 59.9 })).toBeUndefined()
})

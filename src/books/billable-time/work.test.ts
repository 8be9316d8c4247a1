import { expect, test, vi } from 'vitest'
import { billRate, invoiceOf, labourIn, type Material, type Worker } from './work'

const person = (id: string, fields: Partial<Worker> = {}) => ({ id, full_name: id, ...fields }) as Worker

test.each([
  ['an override counts for everybody', { bill_rate: 95 }, 80, 1, 80],
  ['the own rate', { bill_rate: 95, pay_rate: 30 }, 0, 1.5, 95],
  ['the pay with the markup', { bill_rate: 0, pay_rate: 30 }, 0, 1.5, 45],
  ['the pay alone', { pay_rate: 30 }, 0, 1, 30],
  ['nobody has said', {}, 0, 1.5, 0],
])('%s', (_what, fields, override, markup, rate) => {
  expect(billRate(person('Sam', fields), override, markup)).toBe(rate)
})

const shift = (id: string, worker: string, job_id: string | null, from: string, to: string) => ({
  id,
  worker,
  job_id,
  clock_in: `2026-03-02T${from}:00Z`,
  clock_out: `2026-03-02T${to}:00Z`,
})

test('what somebody did for a project is one row, and time without a project comes last', () => {
  const rows = labourIn({
    crew: [person('Sam'), person('Ann')],
    markup: 1,
    materials: [],
    jobs: [{ id: 'b', name: 'Barn' }],
    shifts: [
      shift('1', 'Sam', null, '06:00', '07:00'),
      shift('2', 'Sam', 'b', '08:00', '11:20'),
      shift('3', 'Ann', 'b', '08:00', '09:00'),
      shift('4', 'Sam', 'b', '12:00', '16:10'),
      shift('5', 'gone', 'old', '12:00', '13:00'),
    ],
  })
  expect(rows.map(({ name, jobName, shifts, hours }) => [name, jobName, shifts.join(), hours])).toEqual([
    ['Worker', undefined, '5', 1],
    ['Ann', 'Barn', '3', 1],
    ['Sam', 'Barn', '2,4', 7.5],
    ['Sam', undefined, '1', 1],
  ])
})

test('both taxes are charged on hours and materials before tax', () => {
  vi.stubGlobal('window', {})
  const labour = { key: '', name: 'Sam', job: 'b', jobName: 'Barn', shifts: [], hours: 9.5801, rate: 100 }
  const material = { vendor: '', category: 'Fuel', amount: 42.5 } as Material
  const pst = { pct: 7, name: 'PST BC (7%)' }
  expect(invoiceOf([labour], [material], { pct: 5, name: 'GST (5%)' }, pst)).toMatchObject({
    line_items: [
      { desc: 'Labor — Sam · Barn (9.58 h @ $100.00/hr)', qty: 9.58, rate: 100, amount: 958 },
      { desc: 'Materials — supply (Fuel)', qty: 1, rate: 42.5, amount: 42.5 },
    ],
    sub_total: 1000.5,
    gst_amount: 50.03,
    tax_2_amount: 70.04,
    tax_2_name: 'PST BC (7%)',
    amount: 1120.57,
  })
  expect(invoiceOf([], [material], { pct: 0, name: 'No tax' }, { pct: 0, name: 'No 2nd tax' })).toMatchObject({
    tax_name: 'No tax',
    tax_2_name: null,
    amount: 42.5,
  })
})

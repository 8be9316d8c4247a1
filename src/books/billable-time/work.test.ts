/*
 * Checks the rules of work.ts on plain objects, without a page or a database: which rate counts,
 * how rows are sorted and grouped, and what the lines of an invoice say and come to.
 */
import { expect, test, vi } from 'vitest'
import { billRate, byCustomer, invoiceOf, labourIn, type Material, priceOf, type Worker } from './work'

/**
 * The cast lets a case name only the fields it is about; the others are undefined, as if nobody
 * had filled them in.
 */
const person = (id: string, fields: Partial<Worker> = {}) => ({ id, full_name: id, ...fields }) as Worker

// After the fields come override, markup and the expected rate. A bill_rate of 0 counts as none,
// so the third case falls back to the pay: 30 × 1.5 = 45.
test.each([
  ['an override counts for everybody', { bill_rate: 95 }, 80, 1, 80],
  ['the own rate', { bill_rate: 95, pay_rate: 30 }, 0, 1.5, 95],
  ['the pay with the markup', { bill_rate: 0, pay_rate: 30 }, 0, 1.5, 45],
  ['the pay alone', { pay_rate: 30 }, 0, 1, 30],
  ['nobody has said', {}, 0, 1.5, 0],
])('%s', (_what, fields, override, markup, rate) => {
  expect(billRate(person('Sam', fields), override, markup)).toBe(rate)
})

const time = (worker: string, job_id: string | null, hours = 1) => ({ worker, job_id, hours, newest: '', shifts: 1 })

test('projects come by name with their people, and time without a project last', () => {
  // The last entry has a worker and a project that are not in the lists. It is called Worker, and
  // its missing project name sorts as empty text before Barn, while time with no job_id at all
  // still goes last.
  const rows = labourIn({
    crew: [person('Sam'), person('Ann')],
    markup: 1,
    materials: [],
    jobs: [{ id: 'b', name: 'Barn' }],
    time: [time('Sam', null), time('Sam', 'b'), time('Ann', 'b'), time('gone', 'old')],
  })
  expect(rows.map(({ name, jobName }) => [name, jobName])).toEqual([
    ['Worker', undefined],
    ['Ann', 'Barn'],
    ['Sam', 'Barn'],
    ['Sam', undefined],
  ])
})

test('materials come by customer, of whom two may have one name, and those for nobody last', () => {
  const bought = (id: string, customer_name: string | null, customer_id: string | null = null) =>
    ({ id, customer_id, customer_name }) as Material
  // A customer_id groups by itself, a bare name by its trimmed lower case: c and g meet under
  // "kim", b and f under "first", and d stays alone.
  const materials = [
    bought('a', null),
    bought('b', 'Kim', 'first'),
    bought('c', 'kim'),
    bought('d', 'Kim', 'second'),
    bought('e', 'Ann'),
    bought('f', 'Kim', 'first'),
    bought('g', 'Kim '),
  ]
  expect(byCustomer(materials).map(([name, own]) => [name, own.map(({ id }) => id).join('')])).toEqual([
    ['Ann', 'e'],
    ['kim', 'cg'],
    ['Kim', 'bf'],
    ['Kim', 'd'],
    ['', 'a'],
  ])
})

test('hours and materials are lines with the taxes that were chosen', () => {
  vi.stubGlobal('window', {})
  // The hours are rounded before they are multiplied: 9.5801 becomes 9.58, and 9.58 × 100 is 958,
  // where the unrounded hours would give 958.01.
  const labour = { key: '', name: 'Sam', jobName: 'Barn', time: time('Sam', 'b', 9.5801), rate: 100 }
  const material = { vendor: '', category: 'Fuel', price: 42.5 } as Material
  const none = { pct: 0, name: 'No 2nd tax' }
  expect(invoiceOf([labour], [material], { pct: 5, name: 'GST (5%)' }, none)).toMatchObject({
    line_items: [
      { desc: 'Labor — Sam · Barn (9.58 h @ $100.00/hr)', qty: 9.58, rate: 100, gst: true, pst: false, amount: 958 },
      { desc: 'Materials — supply (Fuel)', qty: 1, rate: 42.5, gst: true, pst: false, amount: 42.5 },
    ],
    gst_pct: 5,
    tax_2_name: null,
  })
})

// Of 105 with 5 tax in it, 100 is billed where the tax comes back, otherwise all 105.
test('materials are billed without the tax that the business gets back', () => {
  const bought = { amount: 105, tax_amount: 5 }
  expect([priceOf(bought, true), priceOf(bought, false)]).toEqual([100, 105])
})

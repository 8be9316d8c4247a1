import { expect, test } from 'vitest'
import { type Records, takeStock } from './attention'

const TODAY = '2026-03-15'
type Invoice = NonNullable<Records['invoices']>[number]

function invoice(facts: Partial<Invoice>): Invoice {
  const plain = { number: 'INV-1', customer_name: 'Ida', status: 'unpaid', amount: 100, amount_paid: 0 }
  return { ...plain, due_on: null, paid_on: null, ...facts }
}

test.each<[string, Partial<Invoice>, object]>([
  ['due today is not late', { due_on: TODAY }, { outstanding: 100, unpaid: 1, need: 0 }],
  ['due yesterday is', { due_on: '2026-03-14' }, { outstanding: 100, unpaid: 1, need: 1 }],
  ['overpaid takes nothing off the others', { amount_paid: 150 }, { outstanding: 0, unpaid: 1 }],
  ['void is owed by nobody', { status: 'void', due_on: '2026-01-01' }, { outstanding: 0, unpaid: 0, need: 0 }],
  ['paid on the first', { status: 'paid', amount_paid: 90, paid_on: '2026-03-01' }, { paidThisMonth: 90, unpaid: 0 }],
  ['paid without a sum', { status: 'paid', paid_on: '2026-03-02' }, { paidThisMonth: 100 }],
  ['paid last month', { status: 'paid', amount_paid: 100, paid_on: '2026-02-28' }, { paidThisMonth: 0 }],
  ['paid who knows when', { status: 'paid', amount_paid: 100 }, { paidThisMonth: 0 }],
])('an invoice %s', (_case, facts, stock) => {
  expect(takeStock({ invoices: [invoice(facts)], jobs: [] }, TODAY)).toMatchObject(stock)
})

test('all that waits counts, and the first five of each kind are named', () => {
  const request = { service: 'Panel upgrade', customer_name: 'R. Fontaine', created_at: '2026-03-14T12:00:00Z' }
  const { need, entries } = takeStock(
    { invoices: Array(7).fill(invoice({ amount: 1234.5, due_on: '2026-03-01' })), requests: [request, request] },
    TODAY,
  )
  expect([need, entries.map(({ further }) => Number(further)).join('')]).toEqual([9, '0011100'])
  expect(entries[0]).toMatchObject({
    urgent: true,
    title: 'Invoice INV-1 overdue',
    detail: ['Ida', '$1,235', 'due 2026-03-01'],
    view: 'view-invoices',
    action: 'Open',
  })
})

test('what could not be read is no zero', () => {
  const job = { name: 'Hot tub', customer_name: 'Priya', lead_worker: null }
  const stock = takeStock({ jobs: [job] }, TODAY)
  expect(stock).toMatchObject({ outstanding: undefined, unpaid: undefined, paidThisMonth: undefined, need: 1, jobs: 1 })
  expect(takeStock({ invoices: [] }, TODAY)).toMatchObject({ jobs: undefined, unassigned: undefined, outstanding: 0 })
})

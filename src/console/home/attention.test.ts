/*
 * Checks how takeStock sums what waits for the owner and turns it into entries, both with lists at
 * hand and with parts that are null or absent.
 */
import { expect, test } from 'vitest'
import { takeStock } from './attention'

const counts = { outstanding: 0, unpaid: 0, paid_this_month: 0, owed: 0, owing: 0, received: 0 }

test('all that waits counts, and the first of each kind are named', () => {
  const request = { service: 'Panel upgrade', customer_name: 'R. Fontaine', created_at: '2026-03-14T12:00:00Z' }
  const invoice = { number: 'INV-1', customer_name: 'Ida', balance: 1234.5, due_on: '2026-03-01' }
  const { need, entries } = takeStock({
    invoices: { ...counts, late: 7, first: Array(5).fill(invoice) },
    requests: { count: 2, first: [request, request] },
  })
  // Seven late invoices and two requests make nine, though only five invoices are listed. Places
  // count from zero within each kind, so the invoices give 00111 and the requests start again with
  // 00.
  expect([need, entries.map(({ further }) => Number(further)).join('')]).toEqual([9, '0011100'])
  expect(entries[0]).toMatchObject({
    urgent: true,
    title: 'Invoice INV-1 overdue',
    detail: ['Ida', '$1,235', expect.stringMatching(/^due .*Mar.* 2026$/)],
    view: 'view-invoices',
    action: 'Open',
  })
})

test('what could not be read is no zero', () => {
  const stock = takeStock({
    invoices: null,
    jobs: { count: 1, unassigned: 1, first: [{ name: 'Hot tub', customer_name: 'Priya' }] },
  })
  // Null invoices add nothing to need, so the one unassigned job makes it 1, while their sums stay
  // undefined instead of 0.
  expect(stock).toMatchObject({ outstanding: undefined, unpaid: undefined, paidThisMonth: undefined, need: 1, jobs: 1 })
  const unread = takeStock({ invoices: { ...counts, late: 0, first: [] }, jobs: null })
  expect(unread).toMatchObject({ jobs: undefined, unassigned: undefined, outstanding: 0 })
})

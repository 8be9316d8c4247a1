/*
 * Checks the sums, the statement and the website address of a customer's account on small made-up
 * records, without a database or a page.
 */
import { expect, test } from 'vitest'
import { leftToPay } from '../../business/owed'
import { type Estimate, statementOf, sumsOf, websiteAddress } from './account'

const invoice = (status: string, amount: number, amount_paid = 0) => ({ status, amount, amount_paid, due_on: null })

test('drafts and cancelled invoices count nowhere, and a paid one leaves nothing to pay', () => {
  // Billed is 300 + 50 and paid is 100 + 40. The paid invoice leaves 0 although only 40 of its 50
  // came in: its status decides.
  const all = [invoice('draft', 1000), invoice('unpaid', 300, 100), invoice('paid', 50, 40), invoice('void', 70)]
  expect(sumsOf(all)).toEqual({ billed: 350, paid: 140, out: 200 })
  expect(all.map(leftToPay)).toEqual([0, 200, 0, 0])
})

test('a statement tells the price that the customer chose', () => {
  // chosen_option counts from 0, so 1 means the second option, 691.
  const estimate = { amount: 31, options: [{ amount: 31 }, { amount: 691 }], chosen_option: 1 } as Estimate
  const { ests } = statementOf({ invoices: [], estimates: [estimate], jobNames: new Map() })
  expect(ests[0]!.amount).toBe(691)
})

test.each([
  [' bow.example ', 'https://bow.example'],
  ['HTTP://bow.example/a', 'HTTP://bow.example/a'],
  ['javascript:alert(1)', null],
  ['ask Dana', null],
  [null, null],
])('a website written as %s', (written, address) => expect(websiteAddress(written)).toBe(address))

/*
 * Checks the customer's account page through the text it produces, without a browser: how the sums
 * treat settled invoices, which way to pay each one offers, and what an empty account says.
 */
import { expect, test } from 'vitest'
import { accountView } from './account'

/**
 * Fills in an empty account around what a test gives, then replaces tags by spaces and joins the
 * gaps, so that the tests compare words and not markup.
 */
const textOf = (account: Partial<Parameters<typeof accountView>[0]>) =>
  accountView({ company: null, customer: {}, invoices: [], estimates: [], ...account })
    .text.replace(/<[^>]+>/g, ' ')
    .replace(/\s+/g, ' ')

test('what is called paid adds nothing to what is outstanding, and what is open can be paid in one way', () => {
  // Billed are 100 + 100 + 50 + 30 = 280, paid 40 + 99.996, shown as 140.00. The first two count
  // as settled, one by its status and one with less than a cent open, which leaves 50 + 30 = 80
  // outstanding.
  const invoices = [
    { number: '1', status: 'paid', amount: 100, amount_paid: 40 },
    { number: '2', status: 'unpaid', amount: 100, amount_paid: 99.996, due_on: '2020-01-01' },
    { number: '3', status: 'unpaid', amount: 50, due_on: '2020-01-01', pay_token: 'a&b' },
    { number: '4', status: 'unpaid', amount: 30, pay_url: 'javascript:alert(1)' },
  ]
  const text = textOf({ invoices })
  expect(text).toContain('Total billed $280.00 Paid $140.00 Outstanding $80.00')
  expect(text).toMatch(
    /2 — 2020-01-01 \$100.00 paid — 3 — 2020-01-01 \$50.00 overdue Pay \$50.00 4 .* unpaid contact us/,
  )
  expect(accountView({ company: null, customer: {}, invoices, estimates: [] }).text).toContain('share.html?t=a%26b')
})

test('an account without anything says so', () => {
  expect(textOf({ customer: { name: '<i>' } })).toMatch(
    /&lt;i&gt; .* No invoices yet. .* No estimates yet. Secure account/,
  )
  expect(textOf({ estimates: [{ number: 'E', share_token: 't' }] })).toMatch(/E — \$0.00 sent Review &amp; approve →/)
})

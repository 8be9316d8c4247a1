/*
 * Checks which actions `offersFor` gives for a status, due date and amount, and in which order and
 * groups.
 */
import { expect, test } from 'vitest'
import { offersFor } from './offers'

test.each([
  ['draft', null, 100, 'view copy edit share send | del'],
  ['unpaid', null, 100, 'view copy edit share | charge recpay remind markpaid | textinv textremind | del'],
  ['unpaid', '2020-01-01', 100, 'view copy edit share | charge recpay remind markpaid | textinv textremind | del'],
  ['paid', '2020-01-01', 100, 'view copy edit share | textinv unpay | del'],
  ['paid', '2020-01-01', 0, 'view copy edit share | textinv | del'],
  ['void', null, 100, 'view copy edit share | charge recpay markpaid | textinv | del'],
])('an invoice that is "%s", due on %s and over %d offers: %s', (status, due_on, amount, offers) => {
  // Labels are dropped and groups joined by a bar, so a group left empty would show: a draft has
  // two groups, not four.
  const groups = offersFor({ status, due_on, amount }).map((group) => group.map(([action]) => action).join(' '))
  expect(groups.join(' | ')).toBe(offers)
})

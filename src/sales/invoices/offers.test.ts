import { expect, test } from 'vitest'
import { offersFor } from './offers'

test.each([
  ['draft', null, 'view copy edit share send | del'],
  ['unpaid', null, 'view copy edit share | charge recpay remind markpaid | textinv textremind | del'],
  ['unpaid', '2020-01-01', 'view copy edit share | charge recpay remind markpaid | textinv textremind | del'],
  ['paid', '2020-01-01', 'view copy edit share | textinv unpay | del'],
  ['void', null, 'view copy edit share | charge recpay markpaid | textinv | del'],
])('an invoice that is "%s" and due on %s offers: %s', (status, due_on, offers) => {
  const groups = offersFor({ status, due_on }).map((group) => group.map(([action]) => action).join(' '))
  expect(groups.join(' | ')).toBe(offers)
})

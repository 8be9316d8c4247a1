/*
 * Names each contact twice, as a person and as a business: where one name is missing the other
 * stands in, and with neither it is empty.
 */
import { expect, test } from 'vitest'
import { displayNameFor } from './display-name'

test.each([
  [['Ana', 'Ruiz', 'Ruiz Dental'], 'Ana Ruiz', 'Ruiz Dental'],
  [['Ana', null, null], 'Ana', 'Ana'],
  [[null, null, 'Ruiz Dental'], 'Ruiz Dental', 'Ruiz Dental'],
  [[null, null, null], '', ''],
])('%j', ([first, last, company], person, business) => {
  const contact = { first: first!, last: last!, company: company! }
  expect([displayNameFor(contact, true), displayNameFor(contact, false)]).toEqual([person, business])
})

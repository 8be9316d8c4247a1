/*
 * Checks which actions an estimate offers by status and validity, with spaces between actions and
 * bars between groups.
 */
import { expect, test } from 'vitest'
import { offersFor } from './offers'

// The two 'sent' cases differ only in a date long past, which takes away just 'follow'.
test.each([
  ['draft', null, 'view copy edit share | deposit convert order | remove'],
  ['sent', null, 'view copy edit share follow | deposit convert order | remove'],
  ['sent', '2020-01-01', 'view copy edit share | deposit convert order | remove'],
  ['accepted', null, 'view copy edit share | deposit convert order | remove'],
  ['invoiced', null, 'view copy share | remove'],
])('an estimate that is "%s" and valid until %s offers: %s', (status, valid_until, offers) => {
  const groups = offersFor({ status, valid_until }).map((group) => group.map(([action]) => action).join(' '))
  expect(groups.join(' | ')).toBe(offers)
})

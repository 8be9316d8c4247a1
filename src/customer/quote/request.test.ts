/*
 * Checks how the typed fields become a request: they are trimmed, the wished time goes above the
 * details, and the referral code is cleaned.
 */
import { expect, test } from 'vitest'
import { requestOf } from './request'

const typed = {
  customer_name: ' Ann ',
  email: 'ann@home.test ',
  phone: '',
  address: '',
  service: 'Leak',
  details: '',
  date: '',
  time: '',
}

test.each([
  [
    { date: '2026-05-04', time: 'Morning', details: '\nDog in the yard\nGate code 12 \n' },
    '📅 Preferred: 2026-05-04 · Morning\nDog in the yard\nGate code 12',
  ],
  [{ time: 'As soon as possible' }, '📅 Preferred: As soon as possible'],
  [{ date: '2026-05-04' }, '📅 Preferred: 2026-05-04'],
  [{ details: ' Dog ' }, 'Dog'],
  [{}, ''],
])('the wished time stands in the first line of the message: %o', (fields, message) => {
  // With null as referrer the cleaned code is empty, and spreading an empty string adds no key.
  expect(requestOf({ ...typed, ...fields }, null)).toEqual({
    customer_name: 'Ann',
    email: 'ann@home.test',
    phone: '',
    address: '',
    service: 'Leak',
    message,
  })
})

// Small letters become capitals and other signs drop out. What is left is cut at 30, so 40 letters
// lose ten.
test.each([
  ['hm-000123', 'HM000123'],
  ['--', undefined],
  ['a'.repeat(40), 'A'.repeat(30)],
])('a referral code %s goes along as %s', (given, sent) => {
  expect(requestOf(typed, given).homeowner_code).toBe(sent)
})

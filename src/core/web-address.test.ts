/*
 * Checks that callAddress keeps the number's digits and leading plus but drops any extension.
 */
import { expect, test } from 'vitest'
import { callAddress } from './web-address'

test.each([
  ['(403) 555-0123', 'tel:4035550123'],
  ['+1 403.555.0123 ext 5', 'tel:+14035550123'],
  ['Tel. 403 555 0123, x12', 'tel:4035550123'],
  ['403 555 0123 #7', 'tel:4035550123'],
])('%s calls %s', (phone, address) => expect(callAddress(phone)).toBe(address))

test('a number with a long text behind it holds nobody up', () => {
  const started = performance.now()
  // The 2 after the line break must go too: the cut runs across lines.
  expect(callAddress(`1${'a'.repeat(200_000)}\n2`)).toBe('tel:1')
  expect(performance.now() - started).toBeLessThan(2000)
})

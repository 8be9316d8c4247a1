/*
 * Checks the rules by which an estimate's status, price range and chosen option are shown, with
 * plain objects in place of stored rows and a fixed day in place of today.
 */
import { expect, test, vi } from 'vitest'
import { shownStatus } from '../../business/estimate-status'
import { chosenIn, isPending, priceRange } from './estimate'

// The last valid day still counts: valid until the 2nd is pending on the 2nd. A past date turns
// sent and draft into expired, but leaves accepted and viewed alone.
test.each([
  [null, null, 'draft', false],
  ['sent', '2026-03-02', 'sent', true],
  ['sent', '2026-03-01', 'expired', false],
  ['draft', '2026-03-01', 'expired', false],
  ['accepted', '2026-03-01', 'accepted', false],
  ['viewed', '2026-03-01', 'viewed', false],
])('stored as %s and valid until %s it is %s on the 2nd', (status, valid_until, shown, pending) => {
  expect(shownStatus({ status, valid_until }, '2026-03-02')).toBe(shown)
  expect(isPending({ status, valid_until }, '2026-03-02')).toBe(pending)
})

/**
 * The estimate's own amount of 7 shows only where there are no options; an option without an
 * amount counts as 0.
 */
const offers = (...amounts: (number | undefined)[]) => ({ amount: 7, options: amounts.map((amount) => ({ amount })) })

test.each([
  [offers(), '$7.00'],
  [offers(100, 250, 180), '$100.00–$250.00'],
  [offers(50, 50), '$50.00'],
  [offers(undefined, 50), '$0.00–$50.00'],
])('%o comes to %s', (estimate, range) => {
  vi.stubGlobal('window', {})
  expect(priceRange(estimate)).toBe(range)
})

test('the chosen option goes by its name or its place, and is none once it was taken out', () => {
  const options = [{ label: 'Good' }, { label: '' }]
  const chosen = (chosen_option: number | null, status = 'accepted', response: string | null = 'accepted') =>
    chosenIn({ options, chosen_option, status, response })
  // Place 2 lies beyond both options, so it gives null just as no choice does.
  expect([0, 1, 2, null].map((at) => chosen(at))).toEqual(['Good', 'Option B', null, null])
  // The customer's choice, and what the office has billed by itself.
  expect([chosen(1, 'invoiced'), chosen(1, 'invoiced', null), chosen(1, 'invoiced', 'declined')]).toEqual([
    'Option B',
    null,
    null,
  ])
})

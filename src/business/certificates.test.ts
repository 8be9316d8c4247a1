/*
 * Holds `certGap` to the reason it gives, or to giving none, for small sets of certificates on one
 * fixed day.
 */
import { expect, test } from 'vitest'
import { certGap } from './certificates'

test('a certificate counts through its last day', () => {
  // Months count from 0: this is 5 March, half an hour before midnight.
  const today = new Date(2026, 2, 5, 23, 30)
  const gas = (expiry_date: string | null, is_verified?: boolean) => ({ type: 'gas_a', expiry_date, is_verified })
  for (const [held, reason] of [
    [[gas('2026-03-05')], undefined],
    [[gas('2025-01-01'), gas('2026-03-04')], 'expired'],
    [[gas('2026-03-04'), gas(null)], undefined],
    [[gas(null, false)], 'missing'],
    [[], 'missing'],
  ] as const) {
    expect([held, certGap(['gas_a', null], [...held], today)[0]?.reason]).toEqual([held, reason])
  }
  // Of two expired certificates the gap tells the later date.
  const [gap] = certGap(['gas_a'], [gas('2025-01-01'), gas('2026-03-04')], today)
  expect(gap!.expiry).toEqual(new Date(2026, 2, 4))
})

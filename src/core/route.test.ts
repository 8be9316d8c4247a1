/*
 * Runs the day's ordering, the nearest-stop route and the certificate check on short literal
 * lists, without a page or a backend.
 */
import { expect, test } from 'vitest'
import { agendaSort, certGap, nnRoute } from './route'

test('a day’s items by time, the untimed last, equal ones as they came', () => {
  const items = ['09:00:00 a', ' b', '08:00:00 c', '09:00:00 d'].map((text) => {
    const [start, name] = text.split(' ')
    return { start, name }
  })
  expect(agendaSort(items).map(({ name }) => name)).toEqual(['c', 'a', 'd', 'b'])
})

test('a route goes on to the nearest stop left and ends with those that have no position', () => {
  const stops = [
    { name: 'nowhere', lat: null, lng: 0 },
    { name: 'far', lat: 3, lng: 0 },
    { name: 'near', lat: '1', lng: '0' },
    { name: 'twin', lat: -1, lng: 0 },
  ]
  const names = (origin?: object) => nnRoute(stops, origin).map(({ name }) => name)
  // Both choices are ties: near and twin lie 1 degree from the origin, then far and twin 2 degrees
  // from near. The earlier in the list wins.
  expect(names({ lat: 0, lng: 0 })).toEqual(['near', 'far', 'twin', 'nowhere'])
  expect(names()).toEqual(['far', 'near', 'twin', 'nowhere'])
})

test('a certificate counts through its last day', () => {
  // Months count from 0, so this is late on 5 March.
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
  const [gap] = certGap(['gas_a'], [gas('2025-01-01'), gas('2026-03-04')], today)
  // Of several expired ones the latest date is told, whatever their order.
  expect(gap!.expiry).toEqual(new Date(2026, 2, 4))
})

/*
 * Pins down the wording of hours and distances, and the edge at which somebody counts as off site.
 */
import { expect, test } from 'vitest'
import { distanceText } from '../../core/point'
import * as figures from './figures'
import { checkSite } from './geofence'

test('today’s hours as they are told', () => {
  const told = (hours: number, ot_enabled = true) =>
    figures
      .todayText(hours, { ot_enabled })
      .map(({ text }) => text)
      .join('')
  // No hours give no pieces, hence the empty text. Thirteen hours split into 8 regular, 4 at 1.5×
  // and 1 at 2×.
  expect([0, 3.7, 9, 13].map((hours) => told(hours))).toEqual([
    '',
    'Today: 3.70 h · Reg 3.70 (no OT yet)',
    'Today: 9.00 h · Reg 8.00 · OT 1.5× 1.00',
    'Today: 13.00 h · Reg 8.00 · OT 1.5× 4.00 · 2× 1.00',
  ])
  expect(told(9, false)).toBe('Today: 9.00 h')
  expect([3.7, 10, 0.999].map(figures.elapsedText)).toEqual(['3h 42m', '10h 00m', '0h 59m'])
})

test('how far from the site', () => {
  // The two places differ by 0.0044966 degrees of latitude, about 500 m.
  const [here, pin] = [
    { lat: 51.05, lng: -114.09 },
    { lat: 51.0544966, lng: -114.09 },
  ]
  const check = (radius: number | null, place: object = pin) => checkSite({ ...pin, ...place, radius }, here, 200)
  // Exactly on the radius is still on site; one metre less of radius is not. A radius of null
  // falls back to 200, while 0 is kept.
  expect(check(500)).toEqual({ distance: 500, radius: 500, offSite: false })
  expect(check(499).offSite).toBe(true)
  expect(check(null)).toMatchObject({ radius: 200, offSite: true })
  expect(check(0, { lng: null })).toEqual({ distance: null, radius: 0, offSite: false })
  expect(checkSite({ ...pin, radius: 5 }, null, 200).offSite).toBe(false)
  expect([999, 1000, 2540].map(distanceText)).toEqual(['999 m', '1.0 km', '2.5 km'])
})

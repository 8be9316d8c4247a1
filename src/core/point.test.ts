/*
 * Checks that a missing or unreadable number gives no point, and that half the equator measures
 * 6371 times pi.
 */
import { expect, test } from 'vitest'
import { haversine, pointOf } from './point'

test('distances are those of the globe, between places that have both numbers', () => {
  expect(haversine({ lat: 0, lng: 0 }, pointOf({ lat: '0', lng: 180 })!)).toBeCloseTo(6371 * Math.PI)
  expect([null, { lat: 51 }, { lat: '', lng: 0 }, { lat: 51, lng: 'west' }].map(pointOf)).toEqual([
    null,
    null,
    null,
    null,
  ])
})

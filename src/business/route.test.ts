/*
 * Pins the order of a day's items and of a route's stops: ties keep their input order, and entries
 * without a time or position go last.
 */
import { expect, test } from 'vitest'
import { agendaSort, nnRoute } from './route'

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
  // From latitude 0, near and twin tie at one degree; from near, far and twin tie at two. The
  // earlier entry wins both times.
  expect(names({ lat: 0, lng: 0 })).toEqual(['near', 'far', 'twin', 'nowhere'])
  expect(names()).toEqual(['far', 'near', 'twin', 'nowhere'])
})

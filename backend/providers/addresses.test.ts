import { expect, test } from 'vitest'
import { backendForTest } from '../../tests/backend'
import { findAddresses } from './addresses'

test.each([
  ['24 alder', '24 Alder Row SW'],
  ['117 Elbow Drive SW, Calgary, AB', '117 Elbow Drive SW'],
  ['117 elbow dr', '117 Elbow Drive SW'],
  ['5 rue saint-denis montreal', '5 Rue Saint-Denis'],
  ['17 avenue sw calgary', '12 17 Avenue SW'],
  ['12 Nowhere Street', null],
  [',', null],
])('the stand-in for addresses answers %j with %j', (text, line) => {
  const found = findAddresses(text, 20).map(({ number, name }) => `${number} ${name}`)
  if (line) expect(found).toContain(line)
  else expect(found).toEqual([])
})

test('the stand-in answers routes, and bad questions with an error', async () => {
  const { url } = await backendForTest()
  const ask = async (path: string) => {
    const answer = await fetch(`${url}/addresses${path}`)
    return [answer.status, await answer.json()]
  }
  const [status, route] = await ask('/v1/routing?waypoints=51,-114|51.1,-114&mode=drive')
  expect([status, route.features[0].properties]).toEqual([200, { mode: 'drive', distance: 14455, time: 1205 }])
  expect((await ask('/v1/routing?waypoints=51,-114|here'))[0]).toBe(400)
  expect((await ask('/v1/routing'))[0]).toBe(400)
  expect((await ask('/v2/anything'))[0]).toBe(404)
})

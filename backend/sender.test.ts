import { hostname } from 'node:os'
import { expect, test } from 'vitest'
import { backendForTest } from '../tests/backend'
import { networkAddresses, networkOf, originFor, placeOf } from './sender'
import { readSettings } from './settings'
import { withKey } from './stand-ins'

test('what asks for no password opens by the printed address alone, however a request looks', async () => {
  const { url, context } = await backendForTest({ WRENFOLD_STAND_INS: '' })
  const paths = ['/outbox', '/homeowner/', '/auth/v1/authorize?provider=google', '/checkout/acct_1']
  const opens = async (cookie = '') => {
    const answers = await Promise.all(paths.map((path) => fetch(url + path, { headers: { cookie } })))
    return (await Promise.all(answers.map((answer) => answer.text()))).map(
      (text) => !text.includes('Is this your own server?'),
    )
  }
  expect(await opens()).toEqual([false, false, false, false])
  const printed = withKey(`${url}/app/?lang=fr`, context.secret)
  const answer = await fetch(printed, { redirect: 'manual' })
  expect(answer.headers.get('location')).toBe('/app/?lang=fr')
  const cookie = answer.headers.get('set-cookie')!.split(';')[0]!
  expect(await opens(`theme=dark; ${cookie}`)).toEqual([true, true, true, true])
  expect(await opens(`${cookie.slice(0, -1)}~`)).toEqual([false, false, false, false])
  expect((await fetch(`${url}/app/?stand-ins=guessed`, { redirect: 'manual' })).headers.get('set-cookie')).toBeNull()
})

test.each([
  ['a proxy on this machine', '127.0.0.1', '', '203.0.113.9'],
  ['a proxy in the same network', '::ffff:172.18.0.5', 'https://firm.test', '203.0.113.9'],
  ['somebody in the same network who pretends', '192.168.1.9', '', '192.168.1.9'],
  ['somebody elsewhere who pretends', '198.51.100.4', 'https://firm.test', '198.51.100.4'],
])('%s is told from those it sends', (_who, remoteAddress, origin, expected) => {
  const headers = { host: 'firm.test', 'x-forwarded-for': '10.0.0.1, 203.0.113.9' }
  const settings = readSettings({ WRENFOLD_ORIGIN: origin })
  const message = { headers, socket: { remoteAddress } }
  expect(placeOf(message as any, settings)).toEqual({ address: expected, isCrowd: false })
})

test.each([
  ['::ffff:203.0.113.9', '203.0.113.9'],
  ['2001:db8:1:2:3:4:5:6', '2001:db8:1:2::/64'],
  ['2001:db8::6', '2001:db8:0:0::/64'],
  ['::1', '0:0:0:0::/64'],
])('%s counts as %s', (address, network) => {
  expect(networkOf(address)).toBe(network)
})

test('mails lead to the name that the server was called by, and never to a foreign one', () => {
  const own = 'http://localhost:8080'
  const near = networkAddresses()[0] ?? '127.0.0.2'
  for (const host of ['127.0.0.1:8080', `${near}:8080`, `${hostname().toLowerCase()}:8080`]) {
    expect(originFor(host, own)).toBe(`http://${host}`)
  }
  for (const host of ['evil.test:8080', `${near}:9999`, 'localhost:8080@evil.test', 'localhost:8080/evil', '', null]) {
    expect(originFor(host, own)).toBe(own)
  }
})

test('sign-in answers are for our own pages, the stand-in for Google among them', async () => {
  const { url } = await backendForTest({ WRENFOLD_RETURN_ADDRESSES: 'https://books.firm.test/portal' })
  const readers = async (path: string) => {
    const readable = []
    for (const origin of ['https://evil.test', 'http://localhost:1', 'null', 'https://books.firm.test', url]) {
      for (const method of ['GET', 'OPTIONS']) {
        const { headers } = await fetch(url + path, { method, headers: { origin } })
        if (['*', origin].includes(headers.get('access-control-allow-origin') ?? '')) readable.push(origin)
      }
    }
    return [...new Set(readable)]
  }
  expect(await readers('/auth/v1/authorize?provider=google')).toEqual(['https://books.firm.test', url])
  expect(await readers('/auth/v1/user')).toEqual(['https://books.firm.test', url])
  expect(await readers('/rest/v1/nothing')).toHaveLength(5)
})

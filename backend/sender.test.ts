import { hostname } from 'node:os'
import { expect, test } from 'vitest'
import { backendForTest } from '../tests/backend'
import { networkAddresses, networkOf, originFor, senderOf } from './sender'
import { readSettings } from './settings'

test.each<[string, boolean, { host?: string; from?: string; http?: string; origin?: string; headers?: object }]>([
  ['a browser on the machine', true, {}],
  ['by its number', true, { host: '127.0.0.1:8080', from: '::ffff:127.0.0.1' }],
  ['by IPv6', true, { host: '[::1]:8080', from: '::1' }],
  ['a page of ours', true, { headers: { 'x-client-info': 'supabase-js-web/2' } }],
  ['somebody in the network', false, { host: '192.168.1.5:8080', from: '192.168.1.9' }],
  ['who calls it localhost', false, { from: '192.168.1.9' }],
  ['a foreign site whose name points here', false, { host: 'evil.test:8080' }],
  ['a name that only begins alike', false, { host: 'localhost.evil.test' }],
  ['no name', false, { host: '' }],
  ['a proxy that names the sender', false, { headers: { 'x-forwarded-for': '127.0.0.1' } }],
  ['a proxy that names its host', false, { headers: { 'x-forwarded-host': 'firm.test' } }],
  ['a proxy of the standard kind', false, { headers: { forwarded: 'for=203.0.113.9' } }],
  ['a proxy that adds nothing', false, { http: '1.0' }],
  ['a server that people reach by another address', false, { origin: 'https://firm.test' }],
])('%s sees the outbox: %s', (_who, expected, { host = 'localhost:8080', from = '127.0.0.1', ...more }) => {
  const message = {
    headers: { host, ...more.headers },
    httpVersion: more.http ?? '1.1',
    socket: { remoteAddress: from },
  }
  const sees = (setting: object) =>
    senderOf(message as any, readSettings({ WRENFOLD_ORIGIN: more.origin, ...setting })).standIns
  expect(sees({})).toBe(expected)
  expect(sees({ WRENFOLD_STAND_INS: '1' })).toBe(true)
})

test.each([
  ['a proxy on this machine', '127.0.0.1', '', '203.0.113.9'],
  ['a proxy in the same network', '::ffff:172.18.0.5', 'https://firm.test', '203.0.113.9'],
  ['somebody in the same network who pretends', '192.168.1.9', '', '192.168.1.9'],
  ['somebody elsewhere who pretends', '198.51.100.4', 'https://firm.test', '198.51.100.4'],
])('%s is told from those it sends', (_who, remoteAddress, origin, expected) => {
  const headers = { host: 'firm.test', 'x-forwarded-for': '10.0.0.1, 203.0.113.9' }
  const message = { headers, httpVersion: '1.1', socket: { remoteAddress } }
  expect(senderOf(message as any, readSettings({ WRENFOLD_ORIGIN: origin })).address).toBe(expected)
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

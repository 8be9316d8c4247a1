import { expect, test } from 'vitest'
import type { Context } from '../context'
import { returnAddress } from './return-address'

test('a session is handed only to our own pages and what the deployment allows', () => {
  const environment = {
    PHONE_APP_SCHEME: 'test.firm.app',
    WRENFOLD_RETURN_ADDRESSES: 'https://books.firm.test/portal, https://firm.test',
  }
  const context = { origin: 'http://localhost:8080', settings: { environment } }
  for (const [asked, allowed] of [
    ['http://localhost:8080/app/reset.html?role=worker', true],
    ['https://books.firm.test/portal/', true],
    ['test.firm.app://login-callback', true],
    ['https://books.firm.test/portal-of-others', false],
    ['https://firm.test/any?page=1', true],
    ['https://books.firm.test/', false],
    ['test.firm.app://elsewhere', false],
    ['http://localhost:8080@evil.test/', false],
    ['http://localhost:80800/', false],
    ['http://localhost.evil.test:8080/', false],
    ['//evil.test/', false],
    ['javascript:alert(1)', false],
    [null, false],
  ] as const) {
    const expected = allowed ? asked : 'http://localhost:8080/app/'
    expect(returnAddress(context as unknown as Context, asked)).toBe(expected)
  }
})

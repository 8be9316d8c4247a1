import { afterAll, beforeAll, expect, test } from 'vitest'
import { startBackend, type TestBackend } from '../../tests/backend'
import { workbench } from '../../tests/workbench'
import { invMoney } from './format'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

test('a bare date is that very day wherever it is read', async () => {
  for (const timezoneId of ['Pacific/Honolulu', 'Pacific/Auckland']) {
    const page = await workbench(backend, { timezoneId })
    const [date, none, amount, euros, missing] = await page.evaluate(async () => {
      const { fmtDate, money, paperMoney } = await load('/src/core/format.ts')
      const dollars = [-1234.5, -0.001].flatMap((owed) => [money(owed), paperMoney(owed)]).join(' ')
      Object.assign(window, { __ccy: '€' })
      return [fmtDate('2026-03-05'), fmtDate(''), dollars, money(1234.5), money(null)]
    })
    expect(date).toMatch(/Mar\D* 5, 2026/)
    expect([none, amount, euros, missing]).toEqual(['—', '-$1,234.50 $-1,234.50 $0.00 $0.00', '€1,234.50', '€0.00'])
  }
})

test('amounts on documents', () => {
  expect([1234.5, -2.5, 'x', null].map(invMoney)).toEqual(['$1234.50', '$-2.50', '$0.00', '$0.00'])
})

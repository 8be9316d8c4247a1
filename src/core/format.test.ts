import { afterAll, beforeAll, expect, test } from 'vitest'
import { startBackend, type TestBackend } from '../../tests/backend'
import { workbench } from '../../tests/workbench'
import { effStatus, invMoney, stockLabel } from './format'
import type {} from './index'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

test('a bare date is that very day wherever it is read', async () => {
  for (const timezoneId of ['Pacific/Honolulu', 'Pacific/Auckland']) {
    const page = await workbench(backend, { timezoneId })
    const [date, none, amount, euros, missing] = await page.evaluate(async () => {
      const { fmtDate, money } = await load('/src/core/format.ts')
      const dollars = money(-1234.5)
      Object.assign(window, { __ccy: '€' })
      return [fmtDate('2026-03-05'), fmtDate(''), dollars, money(1234.5), money(null)]
    })
    expect(date).toMatch(/Mar\D* 5, 2026/)
    expect([none, amount, euros, missing]).toEqual(['—', '$-1,234.50', '€1,234.50', '€0.00'])
  }
})

test('overdue begins the day after an unpaid invoice was due', () => {
  const today = '2026-03-05'
  for (const [status, due_on, shown] of [
    ['unpaid', '2026-03-05', 'unpaid'],
    ['unpaid', '2026-03-04', 'overdue'],
    ['unpaid', null, 'unpaid'],
    ['paid', '2025-03-04', 'paid'],
    ['draft', '2025-03-04', 'draft'],
  ] as const) {
    expect([status, due_on, effStatus({ status, due_on }, today)]).toEqual([status, due_on, shown])
  }
})

test('amounts on documents and what is in stock', () => {
  expect([1234.5, -2.5, 'x', null].map(invMoney)).toEqual(['$1234.50', '$-2.50', '$0.00', '$0.00'])
  const stock = [
    [null, 5],
    [5, 5],
    [6, 5],
    [3, 0],
  ].map(([quantity, level]) => stockLabel(quantity, level))
  expect(stock).toEqual(['', '5 in stock ⚠ low', '6 in stock', '3 in stock'])
})

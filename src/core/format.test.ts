/*
 * Checks how amounts, dates and times come out for different readers. Plain calls cover documents
 * and letters; where the time zone, the device's language or the stored language matters, a page
 * in the workbench loads the module itself, because those belong to the browser that it runs in.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startBackend, type TestBackend } from '../../tests/backend'
import { workbench } from '../../tests/workbench'
import { fixed, fmtDate, fmtTime, invMoney, money, shortMoney, writeFor } from './format'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

test('a bare date is that very day wherever it is read', async () => {
  // One lies behind UTC and one ahead. Read as midnight in UTC, the date would show as March 4 in
  // Honolulu.
  for (const timezoneId of ['Pacific/Honolulu', 'Pacific/Auckland']) {
    const page = await workbench(backend, { timezoneId })
    const [date, none, amount, euros, missing] = await page.evaluate(async () => {
      const { fmtDate, money, paperMoney } = await load('/src/core/format.ts')
      // -0.001 rounds to nothing, so it must lose its minus.
      const dollars = [-1234.5, -0.001].flatMap((owed) => [money(owed), paperMoney(owed)]).join(' ')
      // Set after the dollars are written, so only the last two amounts carry the euro.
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

test.each([
  ['en', '$3,260.40', '$3260.40', '$1,500', '37.83', 'Mar 5, 2026', '1:05 PM'],
  ['fr', '$3 260,40', '$3260,40', '$1 500', '37,83', '5 mars 2026', '13:05'],
  ['de', '$3.260,40', '$3260,40', '$1.500', '37,83', '5. März 2026', '13:05'],
  ['es', '$3,260.40', '$3260.40', '$1,500', '37.83', '5 mar 2026', '1:05 p.m.'],
])('what a letter in %s says of amounts, hours and days', (language, ...meant) => {
  const written = writeFor(language, () => [
    money(3260.4),
    invMoney(3260.4),
    shortMoney(1500),
    fixed(37.83, 2),
    fmtDate('2026-03-05'),
    fmtTime('2026-03-05T13:05'),
  ])
  // `Intl` and `dateFormat` put no-break spaces into some of the texts, and `\s` matches those,
  // too.
  expect(written.map((text) => text.replace(/\s/g, ' '))).toEqual(meant)
  // What the page itself says stays its reader's.
  expect(fixed(0.5, 1)).toBe('0.5')
})

test('whoever reads English on a German phone reads English figures, too, and the trail keeps them in English', async () => {
  const page = await workbench(backend, { as: 'owner', locale: 'de-DE' })
  const written = () =>
    page.evaluate(async () => {
      const { fixed, fmtDate, money } = await load('/src/core/format.ts')
      return [money(1218.1), fixed(37.83, 2), fmtDate('2026-03-05')].join(' ').replace(/\s/g, ' ')
    })
  expect(await written()).toBe('$1.218,10 37,83 5. März 2026')
  await page.evaluate(async () => {
    const { money } = await load('/src/core/format.ts')
    const { logAudit } = await load('/src/business/audit.ts')
    // The amount is handed over as a function, so that it can be written in English although the
    // page writes German.
    await logAudit('payroll', 'paid', 'p-7', () => money(1218.1))
  })
  const [line] = await backend.sql(`select target_label from admin_audit where target_id = 'p-7'`)
  expect(line!.target_label).toBe('$1,218.10')
  await page.evaluate(() => localStorage.setItem('wrenfold_lang', 'en'))
  await page.reload()
  // The device is still German, so `locale` must name English rather than leave the choice to the
  // device.
  expect(await written()).toBe('$1,218.10 37.83 Mar 5, 2026')
})

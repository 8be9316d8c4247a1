/*
 * Checks the trade lists and pickers in a page, with one backend shared by both tests. Modules
 * load inside `evaluate`, and only plain values come back to be compared.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startBackend, type TestBackend } from '../../tests/backend'
import { workbench } from '../../tests/workbench'
import type {} from './trades'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

test('every trade has its certificates, and the lists of the core become the long ones', async () => {
  const page = await workbench(backend)
  // The core's lists are fetched before the safety module loads, so these references show the long
  // lists only if they were changed in place.
  const found = await page.evaluate(async () => {
    const { TRADES, SPECIALTY_LABELS } = await load('/src/business/constants.ts')
    await load('/src/safety/index.ts')
    const certificates = (trade?: string) => {
      const list = window.WF.certsForTrade!(trade)
      return [list.length, list[0]!.key, list.find(({ key }) => key === 'fall_protection')!.label]
    }
    return {
      plumber: certificates('Plumber'),
      electrician: certificates('electrician'),
      framer: certificates('Framer'),
      trades: [TRADES.length, TRADES[0], TRADES.at(-1)],
      refrigerant: SPECIALTY_LABELS.refrigeration_f_gas,
    }
  })
  // Plumber has 7 certificates of its own plus 15 common ones, which makes 22. Framer has no entry
  // and gets every group, where the solar installer's shorter "Fall Protection" comes before the
  // common label and wins.
  expect(found).toEqual({
    plumber: [22, 'plumb_journeyman', 'Fall Protection / Working at Heights'],
    electrician: [21, 'elec_apprentice', 'Fall Protection / Working at Heights'],
    framer: [100, 'elec_apprentice', 'Fall Protection'],
    trades: [44, 'General Contractor (all trades)', 'Other'],
    refrigerant: 'Refrigerant handling',
  })
})

test('a business with a single trade is not asked for it, for the next person neither', async () => {
  const markup = `<form><div class="field"><select id="worker-trade"></select></div></form>
    <div class="field"><select id="aw-trade"><option>Caregiver</option></select></div>`
  const page = await workbench(backend, { markup })
  const picked = await page.evaluate(async () => {
    Object.assign(window, { __tradeMode: 'single', __primaryTrade: 'Chimney sweep' })
    await load('/src/safety/index.ts')
    document.querySelector('form')!.reset()
    return [...document.querySelectorAll('select')].map(({ value, options }) => [value, options.length])
  })
  // The empty picker gets 44 trades plus the added one; the other keeps Caregiver and gains one.
  // The first choice has to survive the form's reset.
  expect(picked).toEqual([
    ['Chimney sweep', 45],
    ['Chimney sweep', 2],
  ])
  expect(await page.locator('.field:visible').count()).toBe(0)
})

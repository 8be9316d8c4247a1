/*
 * Saves one field through saveSettings and checks both places it must reach: the row in the test
 * database and the entry the page remembers.
 */
import { expect, test } from 'vitest'
import { firm } from '../../backend/seed/world'
import { backendForTest } from '../../tests/backend'
import { workbench } from '../../tests/workbench'
import type {} from './settings-row'

test('saving some settings keeps the others, in the database and on the page', async () => {
  const backend = await backendForTest()
  const stored = async () =>
    (
      await backend.sql('select invoice_prefix, industry_pack, gst_rate from client_settings where client_id = $1', [
        firm,
      ])
    )[0]
  const before = await stored()
  const page = await workbench(backend, { as: 'owner' })
  const known = await page.evaluate(async (business) => {
    const { readSettings, saveSettings } = await load('/src/console/settings-row.ts')
    await readSettings(business)
    // Taken before the save on purpose. The last expectation can only hold if the save writes into
    // this same object; a fresh entry put in its place would leave this one with the old prefix.
    const held = window.__clientSettings![business]!
    await saveSettings(business, { invoice_prefix: '' })
    // Whoever holds the entry sees what was saved.
    return held
  }, firm)
  expect(await stored()).toEqual({ ...before, invoice_prefix: '' })
  expect(known).toMatchObject({ invoice_prefix: '', industry_pack: before!.industry_pack })
})

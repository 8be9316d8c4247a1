/*
 * Checks the tools that the other tests stand on: the backend answers, an opened page is
 * configured with that backend's address, the workbench can load a source module, and the seeded
 * owner is in the database.
 */
import { expect, test } from 'vitest'
import { backendForTest, idOf } from './backend'
import { openPage } from './browser'
import { workbench } from './workbench'

test('the harness opens a page and a module', async () => {
  const backend = await backendForTest()
  expect((await fetch(`${backend.url}/health`)).status).toBe(200)
  const page = await openPage(backend, 'index.html')
  expect(await page.evaluate(() => (window as any).WRENFOLD_CONFIG.SUPABASE_URL)).toBe(backend.url)
  const bench = await workbench(backend)
  expect(await bench.evaluate(async () => (await load('/src/core/html.ts')).esc('<'))).toBe('&lt;')
  expect(await backend.sql('select full_name from profiles where id = $1', [idOf('owner')])).toEqual([
    { full_name: 'Maren Holt' },
  ])
})

import type { Page } from 'playwright-core'
import type { TestBackend } from './backend'
import { type OpenOptions, openPage } from './browser'
import { BENCH, serveModules } from './modules'

/**
 * An empty page on which modules of src/ can be tried one at a time, before any page uses them:
 *
 *   const page = await workbench(backend, { as: 'owner' })
 *   await page.evaluate(async () => (await load('/src/core/dialog.ts')).toast('Hello'))
 */
export async function workbench(
  backend: TestBackend,
  { markup, ...options }: OpenOptions & { markup?: string } = {},
): Promise<Page> {
  await serveModules(backend.server, { markup, configured: true })
  return openPage(backend, BENCH, options)
}

import type { Page } from 'playwright-core'
import { onTestFinished } from 'vitest'
import type { TestBackend } from './backend'
import { type OpenOptions, openPage } from './browser'
import { serveModules } from './modules'

/**
 * An empty page on which modules of src/ can be tried one at a time, before any page uses them:
 *
 *   const page = await workbench(backend, { as: 'owner' })
 *   await page.evaluate(async () => (await load('/src/core/dialog.ts')).toast('Hello'))
 */
export async function workbench(backend: TestBackend, options: OpenOptions & { markup?: string } = {}): Promise<Page> {
  const { markup, ...rest } = options
  const { vite, address } = await serveModules({ markup, backend: backend.url })
  onTestFinished(() => vite.close())
  return openPage(backend, address, rest)
}

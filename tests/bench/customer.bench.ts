import { cp, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { tokenOf } from '../../backend/seed/settings'
import { startServer } from '../../backend/server'
import { readSettings } from '../../backend/settings'
import { findChromium } from '../../scripts/tools.mjs'
import { preparedDatabase } from '../setup'
import type { Compare } from './main'

/** Needs the built pages: `npm run build`. */
export default async function customer(compare: Compare): Promise<void> {
  const data = await mkdtemp(join(tmpdir(), 'wrenfold-bench-'))
  await cp(await preparedDatabase('bench'), join(data, 'database'), { recursive: true })
  const server = await startServer(readSettings({ PORT: '0', WRENFOLD_DATA: data }), { pages: 'dist/app' })
  const browser = await chromium.launch({ executablePath: findChromium() ?? undefined })

  // A link without a token needs the page and no answer of the backend.
  await compare('an invoice opened from its link for the first time, against a link that stands for nothing', 2, {
    floor: () => open('', '.notice'),
    measured: () => open(tokenOf('invoice 459'), '#pay'),
  })

  await browser.close()
  await server.close()
  await rm(data, { recursive: true })

  async function open(token: string, shown: string): Promise<void> {
    const context = await browser.newContext({ viewport: { width: 390, height: 844 } })
    const page = await context.newPage()
    await page.goto(`${server.url}/app/share.html?t=${token}`)
    await page.locator(shown).waitFor()
    await context.close()
  }
}

/*
 * Sets up what a bench runs against: a private copy of the prepared database, a server on top of
 * it and a browser. Pages come from contexts of their own, so they share neither storage nor
 * cache. Whoever opens a stage has to close it, which also deletes the copied data.
 */
import { cpSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import type { Server } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type BrowserContextOptions, chromium, type Page } from 'playwright-core'
import type { Context } from '../../backend/context'
import type { Demo } from '../../backend/seed/world'
import { startServer } from '../../backend/server'
import { readSettings } from '../../backend/settings'
import { findChromium } from '../../scripts/tools.mjs'
import { sessionFor } from '../session'
import { preparedDatabase } from '../setup'

export interface Stage {
  server: Server
  url: string
  context: Context
  /** An empty page in a browser that has never been there, signed in as a demo person or as nobody. */
  page(who?: Demo, options?: BrowserContextOptions): Promise<Page>
  close(): Promise<void>
}

/** The demo behind a server of its own, and a browser to open its pages. */
export async function openStage({ pages = 'dist/app' } = {}): Promise<Stage> {
  const data = await mkdtemp(join(tmpdir(), 'wrenfold-bench-'))
  // A bench may write thousands of rows; they go into this copy and leave the prepared database as
  // it was.
  cpSync(await preparedDatabase(), join(data, 'database'), { recursive: true })
  const server = await startServer(readSettings({ PORT: '0', WRENFOLD_DATA: data }), { pages })
  const context = server.context as Context
  const browser = await chromium.launch({ executablePath: findChromium() ?? undefined })
  return {
    server: server.server,
    url: server.url,
    context,
    async page(who, options) {
      const visit = await browser.newContext({
        viewport: { width: 1280, height: 800 },
        serviceWorkers: 'block',
        ...options,
      })
      if (who) {
        const session = sessionFor({ url: server.url, context }, who)
        // Runs before the page's own scripts on each navigation, so the session is there at the
        // first load and after a reload.
        await visit.addInitScript(([name, value]) => localStorage.setItem(name!, value!), session)
      }
      return visit.newPage()
    },
    // The order matters: the browser lets go of the server first, and the server of its files,
    // before the directory is removed.
    async close() {
      await browser.close()
      await server.close()
      await rm(data, { recursive: true })
    },
  }
}

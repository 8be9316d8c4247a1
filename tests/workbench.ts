import { resolve } from 'node:path'
import type { Page } from 'playwright-core'
import { createServer } from 'vite'
import { onTestFinished } from 'vitest'
import type { TestBackend } from './backend'
import { type OpenOptions, openPage } from './browser'

declare global {
  /** In the workbench page: a module of src/ by its path. */
  var load: (path: string) => Promise<any>
}

/**
 * An empty page on which modules of src/ can be tried one at a time, before any page uses them:
 *
 *   const page = await workbench(backend, { as: 'owner' })
 *   await page.evaluate(async () => (await load('/src/core/dialog.ts')).toast('Hello'))
 */
export async function workbench(backend: TestBackend, options: OpenOptions & { markup?: string } = {}): Promise<Page> {
  const { markup = '', ...rest } = options
  const vite = await createServer({
    configFile: false,
    root: resolve('.'),
    appType: 'custom',
    logLevel: 'error',
    cacheDir: resolve(`node_modules/.cache/vite-workbench`),
    server: {
      port: 0,
      hmr: false,
      watch: null,
      ws: false,
      proxy: { '^/(app|rest|auth|storage|functions|realtime)/': { target: backend.url, ws: true } },
    },
    plugins: [
      {
        name: 'workbench',
        configureServer: (server) =>
          void server.middlewares.use('/bench', (_request, response) => {
            response.setHeader('content-type', 'text/html')
            response.end(`<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>Workbench</title><link rel="icon" href="data:,">
              <link rel="stylesheet" href="/src/styles/index.css"><script src="/app/config.js"></script>
              <script type="module">window.load = (path) => import(path)</script><body>${markup}</body></html>`)
          }),
      },
    ],
  })
  await vite.listen()
  onTestFinished(() => vite.close())
  return openPage(backend, new URL('/bench', vite.resolvedUrls!.local[0]).href, rest)
}

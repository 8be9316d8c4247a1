import { resolve } from 'node:path'
import { createServer, type ViteDevServer } from 'vite'

declare global {
  /** In the page of `serveModules`: a module of src/ by its path. */
  var load: (path: string) => Promise<any>
}

/** Serves an empty page at /bench that can load the modules of src/ one at a time. */
export async function serveModules({ markup = '', backend }: { markup?: string; backend?: string } = {}): Promise<{
  vite: ViteDevServer
  address: string
}> {
  const vite = await createServer({
    configFile: false,
    root: resolve('.'),
    appType: 'custom',
    logLevel: 'error',
    // Not within node_modules, which several working copies may share.
    cacheDir: resolve('dist/workbench'),
    server: {
      port: 0,
      hmr: false,
      watch: null,
      ws: false,
      proxy: backend
        ? { '^/(app|rest|auth|storage|functions|realtime|addresses)/': { target: backend, ws: true } }
        : undefined,
    },
    plugins: [
      {
        name: 'workbench',
        configureServer: (server) =>
          void server.middlewares.use('/bench', (_request, response) => {
            response.setHeader('content-type', 'text/html')
            response.end(`<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>Workbench</title><link rel="icon" href="data:,">
              <link rel="stylesheet" href="/src/styles/index.css">${backend ? '<script src="/app/config.js"></script>' : ''}
              <script type="module">window.load = (path) => import(path)</script><body>${markup}</body></html>`)
          }),
      },
    ],
  })
  await vite.listen()
  return { vite, address: new URL('/bench', vite.resolvedUrls!.local[0]).href }
}

import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { resolve } from 'node:path'
import { build } from 'vite'

declare global {
  /** On the page of `serveModules`: a module of src/ by its path. */
  var load: (path: string) => Promise<any>
}

/** The page's own path, whichever server shows it. */
export const BENCH = '/bench'

/** Lets a server show an empty page at BENCH that can load the modules of src/ one at a time. */
export async function serveModules(
  server: Server,
  { markup = '', configured = false }: { markup?: string; configured?: boolean } = {},
): Promise<void> {
  files ??= bundle()
  const { script, styles } = await files
  const page = `<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>Workbench</title><link rel="icon" href="data:,">
    <link rel="stylesheet" href="${BENCH}/styles.css">${configured ? '<script src="/app/config.js"></script>' : ''}
    <script type="module" src="${BENCH}/modules.js"></script><body>${markup}</body></html>`
  const own = new Map([
    [BENCH, ['text/html', page]],
    [`${BENCH}/`, ['text/html', page]],
    [`${BENCH}/styles.css`, ['text/css', styles]],
    [`${BENCH}/modules.js`, ['text/javascript', script]],
  ])
  const others = before.get(server) ?? server.listeners('request')
  before.set(server, others)
  server.removeAllListeners('request')
  server.on('request', (request, response) => {
    const [type, text] = own.get(request.url!) ?? []
    if (type) response.writeHead(200, { 'content-type': type }).end(text)
    else for (const answer of others) answer(request, response)
  })
}

/** A server with that page alone. */
export async function moduleServer(): Promise<{ address: string; close: () => void }> {
  const server = createServer().listen(0)
  await serveModules(server)
  return { address: `http://localhost:${(server.address() as AddressInfo).port}${BENCH}`, close: () => server.close() }
}

/** What a server answered by itself before it got the page. */
const before = new WeakMap<Server, ReturnType<Server['listeners']>>()

let files: ReturnType<typeof bundle> | undefined

/** All of src/ in one file, in which each module runs when it is first asked for. */
async function bundle(): Promise<{ script: string; styles: string }> {
  const entry = resolve('workbench.js')
  const source = `import '/src/styles/index.css'
    const modules = import.meta.glob(['/src/**/*.ts', '!/src/**/*.test.ts', '!/src/pages/**'])
    window.load = (path) => modules[path]()`
  const built = await build({
    configFile: false,
    base: '/app/',
    logLevel: 'error',
    publicDir: false,
    plugins: [
      {
        name: 'workbench',
        resolveId: (id) => (id === entry ? entry : undefined),
        load: (id) => (id === entry ? source : undefined),
      },
    ],
    build: {
      write: false,
      minify: false,
      target: 'esnext',
      assetsInlineLimit: Number.POSITIVE_INFINITY,
      rolldownOptions: { input: entry, output: { codeSplitting: false, strictExecutionOrder: true } },
    },
  })
  const { output } = Array.isArray(built) ? built[0]! : (built as Exclude<typeof built, unknown[] | { close: unknown }>)
  const [script] = output.flatMap((file) => (file.type === 'chunk' ? [file.code] : []))
  const [styles] = output.flatMap((file) =>
    file.type === 'asset' && file.fileName.endsWith('.css') ? [file.source] : [],
  )
  return { script: script!, styles: String(styles) }
}

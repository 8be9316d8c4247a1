// Runs one of the project's TypeScript programs: node scripts/run.mjs backend/types.ts [arguments]
import { resolve } from 'node:path'
import { createServer, createServerModuleRunner } from 'vite'

const [file, ...rest] = process.argv.slice(2)
// The program finds its path and arguments where node would put them: [node, run.mjs, a.ts, x]
// becomes [node, /full/a.ts, x].
process.argv.splice(1, process.argv.length, resolve(file), ...rest)
const server = await createServer({
  configFile: false,
  appType: 'custom',
  logLevel: 'error',
  server: { middlewareMode: true, hmr: false, watch: null, ws: false },
  optimizeDeps: { noDiscovery: true },
})
try {
  // Awaited, so the server closes only after the program's top level has finished.
  await createServerModuleRunner(server.environments.ssr).import(resolve(file))
} finally {
  await server.close()
}

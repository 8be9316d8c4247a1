import { resolve } from 'node:path'
import { plantDemo } from './seed/demo'
import { startServer } from './server'
import { readSettings } from './settings'

const settings = readSettings()
let signIns: string[] = []
const server = await startServer(settings, {
  pages: resolve(import.meta.dirname, '../app'),
  prepare: async (database) => {
    if (settings.demo) signIns = await plantDemo(database, settings)
  },
})
console.log([`Wrenfold is ready: ${server.url}/app/`, ...signIns].join('\n'))

let closing = false
for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.on(signal, async () => {
    if (closing) return
    closing = true
    await server.close()
    process.exit(0)
  })
}

// Builds pages and server whenever a file of theirs changes, with readable code and source maps, and starts the server anew.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { resolve } from 'node:path'
import { install } from './ready.mjs'
import './with-parent.mjs'

install()
const { build } = await import('vite')

// `npm start` and the tests have their own. So has the data: its tables keep what a half-written schema did to them.
const folder = resolve('dist/dev')
const env = { ...process.env, WRENFOLD_DATA: process.env.WRENFOLD_DATA || `${folder}/data` }
const program = ['--enable-source-maps', '--import', './scripts/with-parent.mjs', `${folder}/server/main.js`]

let server
let ended
let last = Promise.resolve()
/** One database can't serve two: the next step waits until the server has ended. */
const afterServer = (step) => (last = last.then(() => server?.kill() && ended).then(step))

function start() {
  server = spawn(process.execPath, program, { env, stdio: 'inherit' })
  ended = once(server, 'exit')
}
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => afterServer(() => process.exit()))

const configs = { app: 'vite.config.ts', server: 'vite.server.config.ts' }
// While one of them can't be built, the server of before goes on.
const unbuilt = new Set(Object.keys(configs))
for (const [part, configFile] of Object.entries(configs)) {
  const outDir = `${folder}/${part}`
  const watcher = await build({ configFile, build: { outDir, watch: {}, minify: false, sourcemap: true } })
  watcher.on('event', ({ code }) => {
    if (code === 'START') unbuilt.add(part)
    if (code === 'BUNDLE_END' && unbuilt.delete(part) && !unbuilt.size) afterServer(start)
  })
}

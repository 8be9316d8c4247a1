import { build, install } from './ready.mjs'

// Ended by its id, npm ends its shell alone, and the server would stay on its port.
if (process.env.npm_lifecycle_event) {
  const shell = process.ppid
  setInterval(() => process.ppid === shell || process.kill(process.pid, 'SIGTERM'), 500).unref()
}
install()
await build()
await import('../dist/server/main.js')

/*
 * Brings dependencies and build up to date, then runs the server in this process.
 */
import { build, install } from './ready.mjs'

if (process.env.npm_lifecycle_event) await import('./with-parent.mjs')
install()
await build()
await import('../dist/server/main.js')

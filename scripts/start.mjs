import { build, install } from './ready.mjs'

install()
build()
await import('../dist/server/main.js')

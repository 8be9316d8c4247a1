/*
 * Builds pages and server if their sources have changed, then ends.
 */
import { build } from './ready.mjs'

await build()

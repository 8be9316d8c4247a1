import { availableParallelism } from 'node:os'
import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    include: ['{src,backend,tests,build}/**/*.test.ts'],
    globalSetup: 'tests/global.ts',
    // One browser and one compiled database serve all files of a worker.
    isolate: false,
    // Each test asks the embedded database little: compiling it as little as possible costs least.
    execArgv: ['--wasm-lazy-compilation', '--liftoff-only'],
    setupFiles: 'tests/restore.ts',
    // Only what hangs comes to an end by them: a busy machine is slow and no fault.
    testTimeout: 300_000,
    hookTimeout: 300_000,
    expect: { poll: { timeout: 60_000 } },
    // A page in Chromium and a database each: more at once only makes all of them slow.
    maxWorkers: Math.min(6, availableParallelism()),
  },
})

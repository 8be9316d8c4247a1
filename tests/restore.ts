import { afterAll, vi } from 'vitest'

// The test files of a worker share its process: clocks and globals that one has replaced are put back for the next.
afterAll(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()
})

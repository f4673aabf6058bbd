import { afterAll, vi } from 'vitest'

// Files that share a world leave it as they found it.
afterAll(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

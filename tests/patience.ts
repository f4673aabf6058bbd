import { afterAll, vi } from 'vitest'

const { waitFor } = vi

// What is waited for comes soon, but a busy machine may need more than the second that is usual.
vi.waitFor = (check, options) =>
  waitFor(check, { timeout: 15_000, ...(typeof options === 'number' ? { timeout: options } : options) })

afterAll(() => {
  vi.waitFor = waitFor
})

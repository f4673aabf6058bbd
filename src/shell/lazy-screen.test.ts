import { mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { h } from 'vue'
import { defineLazyHelper } from './lazy-screen'

afterEach(() => {
  vi.useRealTimers()
})

test('what works unseen begins also when the network failed at first', async () => {
  vi.useFakeTimers()
  const load = vi
    .fn()
    .mockRejectedValueOnce(new Error('offline'))
    .mockResolvedValue({ default: () => h('p', '自动采集'), [Symbol.toStringTag]: 'Module' })
  const Helper = defineLazyHelper(load)
  const application = mount(() => h(Helper))
  await vi.advanceTimersByTimeAsync(0)
  expect(load).toHaveBeenCalledOnce()
  await vi.advanceTimersByTimeAsync(5_000)
  expect(application.text()).toBe('自动采集')
})

import { mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { h } from 'vue'
import { until } from '@/link/test-household'
import { defineLazyHelper, defineLazyTab } from './lazy-screen'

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

test("a screen is asked for under a fresh address also in Safari, whose failure doesn't name its file", async () => {
  const file = `data:text/javascript,export%20default{render:()=>'图表'}//ChartView.js`
  const load = Object.assign(() => Promise.reject(new TypeError('Importing a module script failed.')), {
    toString: () => `()=>import(\`${file}\`)`,
  })
  const Chart = defineLazyTab(load)
  const application = mount(() => h(Chart))
  await until(() => application.text() === '图表')
})

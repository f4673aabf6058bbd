import { mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import AutoTrackingPill from './AutoTrackingPill.vue'

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('what was booked while another app was open can be taken back for six seconds after the return', async () => {
  vi.useFakeTimers()
  const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden')
  const pill = mount(AutoTrackingPill)
  pill.vm.show({ merchant: '星巴克', amount: '25.00', kind: 'EXPENSE' })
  await vi.advanceTimersByTimeAsync(60_000)
  visibility.mockReturnValue('visible')
  document.dispatchEvent(new Event('visibilitychange'))
  await vi.advanceTimersByTimeAsync(5_900)
  expect(pill.text()).toContain('撤销入账')
  await vi.advanceTimersByTimeAsync(200)
  expect(pill.emitted('timeout')).toHaveLength(1)
})

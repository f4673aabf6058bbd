import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import AppToast from './AppToast.vue'
import { showToast } from './toast'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

test('the newest message shows for its whole time, unless user or book change', async () => {
  const region = mount(AppToast, { props: { inline: true } })
  const text = async () => {
    await nextTick()
    return region.find('p').exists() ? region.get('p').text() : ''
  }
  showToast('已保存')
  vi.advanceTimersByTime(1000)
  showToast('已复制')
  vi.advanceTimersByTime(2599)
  expect(await text()).toBe('已复制')
  vi.advanceTimersByTime(1)
  expect(await text()).toBe('')

  showToast('已保存')
  window.dispatchEvent(new Event('sync:book_changed'))
  expect(await text()).toBe('')
  region.unmount()
})

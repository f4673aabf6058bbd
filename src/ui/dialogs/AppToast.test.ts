/*
 * Checks how the one shared toast is shown in the page, floated above a covering sheet, and spoken
 * to a screen reader. The tests call showToast directly and look at what the mounted components
 * make of the state. Elements are attached to the document, because the floating copy and the live
 * region are looked up there.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import SheetFrame from '../frames/SheetFrame.vue'
import AppToast from './AppToast.vue'
import SpokenToast from './SpokenToast.vue'
import { clearToast, showToast } from './toast'

beforeEach(() => vi.useFakeTimers())
// The toast state belongs to the module and outlives a mounted component. It is cleared while the
// fake clock still runs, so the pending timer is cancelled on the clock that made it.
afterEach(() => {
  clearToast()
  vi.useRealTimers()
})

test('the newest message shows for its whole time, unless user or book change', async () => {
  const region = mount(AppToast, { props: { inline: true } })
  const text = async () => {
    await nextTick()
    return region.find('p').exists() ? region.get('p').text() : ''
  }
  showToast('已保存')
  vi.advanceTimersByTime(1000)
  showToast('已复制')
  // This is 3599 ms after the first message, whose own timer would have fired at 2600 and hidden
  // the second one too early.
  vi.advanceTimersByTime(2599)
  expect(await text()).toBe('已复制')
  vi.advanceTimersByTime(1)
  expect(await text()).toBe('')

  showToast('已保存')
  window.dispatchEvent(new Event('sync:book_changed'))
  expect(await text()).toBe('')
  region.unmount()
})

const openSheet = () =>
  mount(SheetFrame, { props: { modelValue: true, label: '设置预算' }, attachTo: document.body })
const floating = () => document.querySelector('body > .floating')?.textContent

test('a message for a covered page floats above what covers it; one that was read there stays below', async () => {
  const region = mount(AppToast, { props: { inline: true }, attachTo: document.body })
  showToast('已复制')
  const sheet = openSheet()
  await nextTick()
  // The sheet opened after this message had been shown on the page, so the message is not lifted
  // above it.
  expect(floating()).toBeUndefined()
  showToast('已保存')
  await nextTick()
  expect(floating()).toContain('已保存')
  sheet.unmount()
  await nextTick()
  expect(floating()).toBeUndefined()
  region.unmount()
})

const heardIn = (place: string) => document.querySelector(`${place} > [aria-live]`)?.textContent?.trim()

test('a screen reader hears the message in the dialog that is open, or else on the page', async () => {
  const voice = mount(SpokenToast, { attachTo: document.body })
  const sheet = openSheet()
  await nextTick()
  // An empty string, not undefined: the live region is already in the dialog before the message
  // arrives. Screen readers announce changes to a region they know, and may miss one inserted
  // together with its text.
  expect(heardIn('[role=dialog]')).toBe('')
  showToast('已保存')
  await nextTick()
  expect(heardIn('[role=dialog]')).toBe('已保存')
  sheet.unmount()
  await nextTick()
  expect(heardIn('div')).toBe('已保存')
  voice.unmount()
})

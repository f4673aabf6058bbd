import { mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { pressEscape } from '@/ui/dialogs/use-dialog-focus'
import AppWelcomeIntroModal from './AppWelcomeIntroModal.vue'

let intro: VueWrapper<InstanceType<typeof AppWelcomeIntroModal>>

beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
  intro = mount(AppWelcomeIntroModal, {
    attachTo: document.body,
    props: { modelValue: true, 'onUpdate:modelValue': (modelValue) => intro.setProps({ modelValue }) },
  })
})

afterEach(() => {
  intro.unmount()
  vi.useRealTimers()
})

const seen = () => [
  localStorage.getItem('cq_welcome_intro_seen_v2'),
  localStorage.getItem('cq_welcome_intro_seen_code'),
]

test('closes by itself after six seconds, and counts afresh the next time', async () => {
  for (const left of ['6', '5', '4', '3', '2', '1']) {
    expect(intro.get('[title^=跳过]').text()).toContain(left)
    await vi.advanceTimersByTimeAsync(1000)
  }
  expect(intro.props('modelValue')).toBe(false)
  expect([intro.emitted('enter'), seen()]).toEqual([[[]], ['1', '351']])

  await intro.setProps({ modelValue: true })
  expect(intro.get('[title^=跳过]').text()).toContain('6')
})

test('a back closes it, and it is not entered later', async () => {
  pressEscape()
  await nextTick()
  expect(intro.props('modelValue')).toBe(false)
  await vi.advanceTimersByTimeAsync(10_000)
  expect([intro.emitted('enter'), seen()]).toEqual([undefined, ['1', null]])
})

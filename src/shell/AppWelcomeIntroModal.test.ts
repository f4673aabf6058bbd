/*
 * Mounts the intro under fake timers and checks its two ways to close, the countdown and a press
 * of Escape. The test plays the parent by unmounting it when it asks to close, then reads the two
 * marks left in localStorage.
 */
import { mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { pressEscape } from '@/ui/dialogs/use-dialog-focus'
import AppWelcomeIntroModal from './AppWelcomeIntroModal.vue'

let intro: VueWrapper
let isOpen: boolean

beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
  isOpen = true
  intro = mount(AppWelcomeIntroModal, {
    attachTo: document.body,
    props: { modelValue: true, 'onUpdate:modelValue': close },
  })
})
afterEach(() => {
  // A test that has seen it close must not unmount it again.
  if (isOpen) close()
  vi.useRealTimers()
})

function close() {
  isOpen = false
  intro.unmount()
}

const seen = () => [
  localStorage.getItem('cq_welcome_intro_seen_v2'),
  localStorage.getItem('cq_welcome_intro_seen_code'),
]

test('closes by itself after six seconds', async () => {
  // The text is read before each second passes, so the sixth step is the one that closes it.
  for (const left of ['6', '5', '4', '3', '2', '1']) {
    expect(intro.get('[title^=跳过]').text()).toContain(left)
    await vi.advanceTimersByTimeAsync(1000)
  }
  expect([isOpen, seen()]).toEqual([false, ['1', '351']])
})

test('a back closes it, and it is not entered later', async () => {
  pressEscape()
  expect(isOpen).toBe(false)
  await vi.advanceTimersByTimeAsync(10_000)
  // Ten seconds outlast the countdown, yet the second mark is still missing.
  expect(seen()).toEqual(['1', null])
})

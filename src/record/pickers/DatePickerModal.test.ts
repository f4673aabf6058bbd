/*
 * Drives the date picker by the names on its buttons and checks what it emits. A day in the
 * calendar waits for confirmation, whereas the shortcut for yesterday selects and closes at once.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import DatePickerModal from './DatePickerModal.vue'

beforeEach(() => {
  // The first of March, so that yesterday lies in another month, which has 28 days in 2026.
  vi.useFakeTimers({ now: new Date(2026, 2, 1, 9) })
})
afterEach(() => vi.useRealTimers())

function open(initialDate: string) {
  const picker = mount(DatePickerModal, {
    props: { modelValue: true, initialDate },
  })
  // A button is found by its text or its aria-label, and a missing one makes the test fail.
  const press = (name: string) =>
    picker
      .findAll('button')
      .find((button) => [button.text(), button.attributes('aria-label')].includes(name))!
      .trigger('click')
  return { picker, press }
}

test('a day of the next month turns the page and is handed over once confirmed', async () => {
  const { picker, press } = open('2026-05-20')
  await press('6月2日')
  expect(picker.text()).toContain('2026年06月')
  expect(picker.text()).toContain('2026-06-02 (周二)')
  expect(picker.emitted('select')).toBeUndefined()
  await press('确认日期')
  expect(picker.emitted('select')).toEqual([['2026-06-02']])
  expect(picker.emitted('update:modelValue')).toEqual([[false]])
})

test('yesterday is one press away, also on the first day of a month', async () => {
  // A date that can't be read falls back to today.
  const { picker, press } = open('no date')
  expect(picker.text()).toContain('2026-03-01 (周日)')
  await press('昨天2月28日')
  expect(picker.emitted('select')).toEqual([['2026-02-28']])
  expect(picker.emitted('update:modelValue')).toEqual([[false]])
})

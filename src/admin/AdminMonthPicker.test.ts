import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import AdminMonthPicker from './AdminMonthPicker.vue'

test('months go on over the turn of the year, and can be picked in another one', async () => {
  const picker = mount(AdminMonthPicker, {
    props: {
      modelValue: '2025-01',
      'onUpdate:modelValue': (month) => picker.setProps({ modelValue: month }),
    },
    attachTo: document.body,
  })
  const press = (label: string) =>
    picker
      .findAll('button')
      .find((one) => [one.text(), one.attributes('aria-label')].includes(label))!
      .trigger('click')

  await press('上一月')
  expect(picker.text()).toBe('2024年12月')
  await press('下一月')
  await press('2025年01月')
  await press('下一年')
  await press('03月')
  expect(picker.text()).toBe('2026年03月')

  await press('2026年03月')
  await press('上一年')
  await picker.trigger('keydown', { key: 'Escape' })
  await press('2026年03月')
  expect(picker.text()).toContain('2026 年')
  picker.unmount()
})

import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import CategoryRing from './CategoryRing.vue'

test('a click keeps what the mouse has selected on its way, and the next one lets go of it', async () => {
  const shares = [{ name: '餐饮', amount: 5, percent: 100 }]
  const format = { roundPrice: String, figure: String }
  const ring = mount(CategoryRing, { props: { shares, totalExpense: 5, format } as never })
  const row = ring.get('li button')
  await row.trigger('pointerenter', { pointerType: 'mouse' })
  await row.trigger('click')
  expect(row.attributes('aria-pressed')).toBe('true')
  await row.trigger('click')
  expect(row.attributes('aria-pressed')).toBe('false')
})

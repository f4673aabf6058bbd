/*
 * Checks which category the grid marks as pressed, what a click hands over, and that disabling it
 * reaches all buttons.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import CategorySelectionGrid from './CategorySelectionGrid.vue'

const categories = [
  { id: 'c1', name: '餐饮', type: 'EXPENSE' as const, icon_key: 'food' },
  { id: '', name: '未分类', type: 'EXPENSE' as const, icon_key: 'tag' },
]

// An empty id is a choice of its own and marks 未分类, while undefined marks nothing; a plain test
// for truth would confuse the two.
test.each([
  [undefined, []],
  ['c1', ['餐饮']],
  ['', ['未分类']],
])('with the selected id %o the grid marks %o', async (selectedId, marked) => {
  const grid = mount(CategorySelectionGrid, { props: { categories, selectedId } })
  expect(grid.findAll('[aria-pressed="true"]').map((button) => button.text())).toEqual(marked)
  await grid.findAll('button')[1]!.trigger('click')
  expect(grid.emitted('select')).toEqual([[categories[1]]])
  await grid.setProps({ disabled: true })
  expect(grid.findAll('button:not([disabled])')).toHaveLength(0)
})

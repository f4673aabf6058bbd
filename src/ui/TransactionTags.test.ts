/*
 * Mounts the tag chips and compares the texts of their buttons, for items with no tag, a single
 * one or a list. Of three tags two are shown and the third is counted.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import TransactionTags from './TransactionTags.vue'

const texts = (item: object) =>
  mount(TransactionTags, { props: { item } })
    .findAll('button')
    .map((chip) => chip.text())

test.each([
  [{}, []],
  [{ tag: '聚餐' }, ['#聚餐']],
  [{ tags: ['聚餐', '报销', '家人'] }, ['#聚餐', '#报销', '+1']],
])('%o shows %o', (item, chips) => {
  expect(texts(item)).toEqual(chips)
})

test('a tap opens all tags and never the record', async () => {
  const openRecord = vi.fn()
  const row = mount({
    components: { TransactionTags },
    setup: () => ({ openRecord, item: { tags: ['聚餐', '报销', '家人'] } }),
    template: '<div @click="openRecord"><TransactionTags :item="item" /></div>',
  })
  // The chip lies inside a clickable parent, so a click that bubbled up would call openRecord.
  await row.get('[title=聚餐]').trigger('click')
  expect(row.findAll('button').map((chip) => chip.text())).toEqual(['#聚餐', '#报销', '#家人', '收起'])
  expect(openRecord).not.toHaveBeenCalled()
})

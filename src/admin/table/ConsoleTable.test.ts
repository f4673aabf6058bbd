/*
 * Mounts the table with rows that are missing, present, empty or failed, and checks that exactly
 * one of the four pictures is drawn.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import ConsoleTable from './ConsoleTable.vue'

const PEOPLE = [{ id: 1, name: '奶奶' }]

test.each([
  ['on their way', {}, '正在读取…'],
  ['there', { rows: PEOPLE }, '奶奶'],
  ['none', { rows: [] }, '没有这样的人'],
  ['not to be had', { rows: [], failure: '检索用户失败' }, '检索用户失败'],
  ['not to be had any more', { rows: PEOPLE, failure: '检索用户失败' }, '检索用户失败'],
])('rows that are %s have a picture of their own', (_, given, shown) => {
  const table = mount(ConsoleTable, {
    props: { label: '用户', columns: { name: { title: '姓名' } }, empty: '没有这样的人', ...given },
    slots: { name: ({ row }: any) => row.name },
  })
  // Looks for all four texts, not just the expected one: a failure must also hide rows that were
  // there.
  const pictures = ['正在读取…', '奶奶', '没有这样的人', '检索用户失败']
  expect(pictures.filter((picture) => table.text().includes(picture))).toEqual([shown])
})

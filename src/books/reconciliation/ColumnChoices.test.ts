import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import ColumnChoices from './ColumnChoices.vue'

test('every column can be chosen, also under a title that fills only the first one', () => {
  const columns = { date: -1, amount: -1, direction: -1, merchant: -1, reference: -1 }
  const table = { above: '', rows: [['五月账单'], ['日期', '金额', ''], ['2026-05-01', '-8', '面馆']] }
  const [dates] = mount(ColumnChoices, { props: { table, columns } }).findAll('select')
  expect(dates!.findAll('option').map((option) => option.text())).toEqual([
    '未选择',
    '五月账单',
    '第2列',
    '第3列',
  ])
})

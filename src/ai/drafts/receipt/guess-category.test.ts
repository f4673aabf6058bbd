import { expect, test } from 'vitest'
import type { CategoryRow } from '@/ledger/types'
import { guessReceiptCategory } from './guess-category'

const expenses = ['住房', '购物', '餐饮', '医疗健康', '宠物'].map((name) => ({
  id: name,
  name,
  type: 'EXPENSE',
}))

/** The first word names the shop. */
function receiptOf(words: string) {
  const [merchant_name = '', ...goods] = words.split(' ')
  const items = goods.map((raw_name) => ({
    receipt_item_id: raw_name,
    raw_name,
    final_amount: '1.00',
    category_id: null,
    included: true,
  }))
  return { merchant_name, items }
}

test.each([
  ['市一医院 门诊 挂号费', '医疗健康', '门诊缴费'],
  ['一点点奶茶(超市店) 纸巾', '餐饮', '下午茶'],
  ['永旺超市 纯牛奶 全麦面包', '购物', '超市'],
  ['中国石化 加油', '住房', '加油'],
  ['宠物洗澡', '宠物', '宠物'],
  ['永和五金', '住房', undefined],
])('%s is for %s, tagged %s', (words, category, tag) => {
  const guess = guessReceiptCategory(receiptOf(words), expenses as CategoryRow[])
  expect([guess.category?.name, guess.tag]).toEqual([category, tag])
})

test('without categories there is none to choose', () => {
  expect(guessReceiptCategory(receiptOf('永旺超市'), [])).toEqual({ category: undefined, tag: '超市' })
})

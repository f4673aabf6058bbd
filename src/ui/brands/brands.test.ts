/*
 * Fixes which brand an account's name and type lead to, and how many banks the lists hold.
 */
import { expect, test } from 'vitest'
import { bankBrands, bankCategoryTabs, popularBanks } from './brands'
import { resolveAccountBrand } from './resolve-account-brand'

// Many rows settle which rule wins: 微信零钱 contains words of both 微信支付 and 现金, and the brand listed
// first is taken.
test.each([
  ['', '', '银联卡'],
  ['我的银行卡', 'DEBIT_CARD', '银联卡'],
  ['汇丰银行', '', '银联卡'],
  ['微信零钱', '', '微信支付'],
  ['零钱通', '', '现金'],
  ['余额宝', '', '支付宝'],
  ['京东白条', '', '京东支付'],
  ['Bali 旅行', '', '支付宝'],
  ['USD 账户', '', '美元'],
  ['支付宝', 'WECHAT', '微信支付'],
  ['企业年金', '', '养老金'],
  ['房租押金', '', '房租押金'],
  ['存折', '', '预存款项'],
  ['工资卡', ' CMB ', '招商银行'],
  [' icbc ', '', '中国工商银行'],
  ['ICBC储蓄卡', '', '银联卡'],
  ['北京农商银行', '', '北京农商银行'],
  ['北京银行', '', '北京银行'],
  ['重庆三峡银行', '', '重庆银行'],
  ['鞍山银行工资卡', '', '鞍山银行'],
  ['民泰银行卡', '', '民泰商业银行'],
  ['其他', 'bankno', '其他银行'],
])('「%s」 of type 「%s」 is %s', (name, type, brand) => {
  expect(resolveAccountBrand(name, type).name).toBe(brand)
})

test('every bank is there once, and the tabs count them all', () => {
  expect(new Set(bankBrands.map(({ id }) => id)).size).toBe(128)
  expect(new Set(bankBrands.map(({ name }) => name)).size).toBe(128)
  // The first tab counts all banks, so it must equal the sum of the others: 6 + 12 + 77 + 28 + 5 =
  // 128.
  expect(bankCategoryTabs.map(({ count }) => count)).toEqual([128, 6, 12, 77, 28, 5])
  expect(popularBanks).toHaveLength(20)
})

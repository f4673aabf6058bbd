import { expect, test } from 'vitest'
import { PRESET_EXPENSE_CATEGORIES } from '../presets'
import type { AccountRow, CategoryRow } from '../types'
import { matchAccountLoose, matchAccountStrict, matchDebitCardByTail } from './match-account'
import { findCategory } from './find-category'
import { pickCaptureCategory } from './pick-category'

const categoriesNamed = (...names: string[]): CategoryRow[] =>
  names.map((name) => ({ id: name, name, type: name === '红包' ? 'INCOME' : 'EXPENSE' }))

test.each([
  ['星巴克 (金融街店)', ['购物', '餐饮'], '餐饮'],
  ['steam 夏促', ['购物', '休闲娱乐'], '休闲娱乐'],
  // No category for meals: a later word of the name decides.
  ['美团外卖 - 微信支付', ['交通', '购物'], '购物'],
  ['微信红包', ['红包'], undefined],
  ['某某公司', ['购物', '餐饮'], undefined],
])('%s belongs to one of %j: %s', (merchant, names, found) => {
  expect(findCategory(merchant, 'EXPENSE', categoriesNamed(...names))?.name).toBe(found)
})

// As people say it, and as payment apps and banks write it.
test.each([
  ['餐饮', '瑞幸咖啡(万达影城店)，财付通-美团，老王面馆，兰州拉面 牛肉面，撸串'],
  ['住房', '王女士 房租，国家电网北京市电力公司，物业费，水电'],
  ['通讯', '中国移动，支付宝-手机充值，宽带'],
  ['娱乐', '万达国际影城，淘票票，腾讯视频会员'],
  ['交通', '滴滴出行，停车费，中国石化，12306，美团单车'],
  ['日用', '便利蜂，纸巾'],
  ['办公', '顺丰速运，菜鸟裹裹'],
  [undefined, '转账-给李四，微信转账，短信服务费，手机银行汇款'],
])('%s: %s', (category, texts) => {
  const found = texts
    .split('，')
    .map((text) => findCategory(text, 'EXPENSE', PRESET_EXPENSE_CATEGORIES)?.name)
  expect(found).toEqual(found.map(() => category))
})

test('a book may have another name for a category', () => {
  const own = categoriesNamed('住房缴费', '餐饮美食')
  expect(['面条', '水费'].map((word) => findCategory(word, 'EXPENSE', own)?.name)).toEqual([
    '餐饮美食',
    '住房缴费',
  ])
})

const account = (name: string, type: string, card_number = ''): AccountRow => ({
  id: name,
  name,
  type,
  card_number,
})

const ACCOUNTS = [
  account('微信', 'WECHAT'),
  account('零钱通', 'VIRTUAL'),
  account('支付宝', 'ALIPAY'),
  account('我的花呗', 'ALIPAY'),
  account('招行工资卡', 'DEBIT_CARD', '6225 0000 1234'),
  account('招行信用卡', 'CREDIT_CARD', '5678'),
  account('建设银行 1234', 'DEBIT_CARD'),
  account('杭州银行', 'DEBIT_CARD'),
]

test.each([
  ['招商银行储蓄卡(1234)', '招行工资卡'],
  ['尾号5678', '招行信用卡'],
  ['尾号1234', undefined],
  ['建行卡1234', '建设银行 1234'],
  ['建行1234 转 工行', undefined],
  ['招商银行', undefined],
  ['1234 与 5678', undefined],
  ['杭州银行储蓄卡', '杭州银行'],
  ['零钱', '微信'],
  ['零钱通', '零钱通'],
  ['花呗', '我的花呗'],
  ['支付宝余额', '支付宝'],
  ['  ', undefined],
])('the account hint "%s" means %s', (hint, found) => {
  expect(matchAccountStrict(hint, ACCOUNTS)?.name).toBe(found)
})

test.each([
  ['招商银行储蓄卡(1234)', '招行工资卡'],
  ['招商银行(5678)', undefined],
  ['尾号1234', undefined],
  ['建行卡 1234', '建设银行 1234'],
  ['建行卡 12345', undefined],
  ['建行卡 1234 可用余额 5', undefined],
])('the bank writes of "%s" and means the debit card %s', (hint, found) => {
  expect(matchDebitCardByTail(hint, ACCOUNTS)?.name).toBe(found)
})

const USUAL = { ...account('现金', 'CASH'), is_default: true }

test.each([
  ['6225 **** **** 5678', 'BANK', '招行信用卡'],
  ['622500005678', 'BANK', '招行信用卡'],
  ['招商银行(9999)', 'BANK', '招行工资卡'],
  ['我的花呗分期', 'ALIPAY', '我的花呗'],
  ['', 'ALIPAY', '支付宝'],
  ['零钱', '', '微信'],
  ['', 'UNIONPAY', '现金'],
])('"%s" through %s was most likely paid from %s', (hint, channel, found) => {
  expect(matchAccountLoose(hint, channel, [...ACCOUNTS, USUAL])?.name).toBe(found)
})

test.each([
  ['星巴克', 'EXPENSE', false, '餐饮'],
  ['某某公司', 'EXPENSE', false, '日用'],
  ['星巴克', 'EXPENSE', true, '餐饮'],
  ['某某公司', 'EXPENSE', true, '其他支出'],
  ['代发工资', 'INCOME', false, '工资'],
  ['代发工资', 'INCOME', true, '其他'],
  ['朋友转账', 'INCOME', false, '其他'],
  ['商家退款', 'REFUND', false, '其他'],
])('%s, %s, told by the bank: %s, is put under %s', (merchant, kind, isBank, found) => {
  const spending = categoriesNamed('交通', '餐饮', '日用', '其他支出')
  const income: CategoryRow[] = ['工资', '其他'].map((name) => ({ id: name, name, type: 'INCOME' }))
  expect(pickCaptureCategory(merchant, kind, [...spending, ...income], isBank)?.name).toBe(found)
})

import { expect, test } from 'vitest'
import { validateMetadataData } from './category-and-account-fields'
import type { MetadataKind } from './types'

test.each<[MetadataKind, object, object]>([
  ['category', { name: ' 一二三四五六 ', type: 'EXPENSE' }, { name: '一二三四五六' }],
  [
    'account',
    { name: '现金', initial_balance: '-0.00' },
    { initial_balance: '0.00', initial_balance_minor: 0, type: 'OTHER', group_type: 'CUSTOM' },
  ],
  ['account', { name: '日元', initial_balance: 1500, currency: 'JPY' }, { initial_balance: '1500' }],
])('a new %s %o is stored as %o', (kind, data, stored) => {
  expect(validateMetadataData(kind, 'CREATE', data)).toMatchObject(stored)
})

test.each<[MetadataKind, 'CREATE' | 'UPDATE' | 'DELETE', unknown, string]>([
  ['category', 'DELETE', { name: '餐饮' }, '资料操作无效'],
  ['category', 'UPDATE', ['餐饮'], '资料操作无效'],
  ['category', 'UPDATE', {}, '资料包含不支持的字段'],
  ['category', 'UPDATE', { type: 'INCOME' }, '资料包含不支持的字段'],
  ['category', 'UPDATE', { name: '一二三四五六七' }, '资料名称、文本长度或排序值无效'],
  ['category', 'UPDATE', { name: '  ' }, '资料名称、文本长度或排序值无效'],
  ['category', 'UPDATE', { sort_order: 2 ** 31 }, '资料名称、文本长度或排序值无效'],
  ['category', 'CREATE', { type: 'EXPENSE' }, '名称不能为空'],
  ['category', 'CREATE', { name: '餐饮' }, '分类类型无效'],
  ['account', 'CREATE', { name: '卡', initial_balance: '1e3' }, '初始余额必须是有效十进制数'],
  ['account', 'CREATE', { name: '卡', initial_balance: '12.345' }, '金额最多支持 2 位小数'],
  [
    'account',
    'CREATE',
    { name: '卡', initial_balance: '1', initial_balance_minor: 1 },
    '初始余额与最小单位不一致',
  ],
  ['account', 'CREATE', { name: '卡', type: 'T'.repeat(31) }, '账户类型无效'],
])('%s %s %o is refused: %s', (kind, action, data, message) => {
  expect(() => validateMetadataData(kind, action, data)).toThrow(message)
})

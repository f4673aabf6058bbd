import { expect, test } from 'vitest'
import { compareSides, localSide, serverSide } from './conflict-sides'
import { summariseConflict } from './conflict-summary'
import { dinner, groupOf, refused, snapshotOf } from './test-conflict'

test('all changes of this device lie over what the server has; what both agree in is left out', () => {
  const group = groupOf([
    refused({ intent: { amount: '98.00', category_name: '聚餐' } }),
    refused({ intent: { amount: '1288', notes: '火锅和奶茶' } }),
  ])
  const server = serverSide(group, 'dinner', snapshotOf([dinner({ category_name: '餐饮', amount: 88 })]))
  const fields = compareSides('transaction', localSide(group, 'dinner', server), server)
  expect(fields.map(({ label, local, server: there, differs }) => [label, local, there, differs])).toEqual([
    ['金额', '¥1,288.00', '¥88.00', true],
    ['日期', '2027年1月1日', '2027年1月1日', false],
    ['分类', '聚餐', '餐饮', true],
    ['备注', '火锅和奶茶', '火锅', true],
  ])
})

test('a change of one leg of a transfer shows on both, but each keeps its account', () => {
  const payload = dinner({ id: 'out', type: 'TRANSFER' })
  const intent = { amount: '500.00', account_name: '微信' }
  const group = groupOf([refused({ payload: { ...payload, related_ids: ['out', 'in'] }, intent })])
  expect(localSide(group, 'in', dinner({ id: 'in', account_name: '招商银行' }))).toMatchObject({
    amount: '500.00',
    account_name: '招商银行',
  })
})

test.each([
  ['an expense', groupOf([refused({})]), '火锅', '-¥68.00', '驳回'],
  ['a deletion', groupOf([refused({ action: 'DELETE' })]), '火锅', '-¥68.00', '待删除'],
  [
    'a category',
    groupOf([refused({ entity_type: 'category', payload: { id: 'dinner', data: { name: '下馆子' } } })], {
      entity_type: 'category',
    }),
    '分类：下馆子',
    '资料',
    '资料',
  ],
  [
    'a counted balance',
    groupOf(
      [refused({ entity_type: 'account_adjust', payload: { account_id: 'dinner', new_balance: '20' } })],
      {
        entity_type: 'account_adjust',
      },
    ),
    '账户余额校正',
    '目标 ¥20.00',
    '调账',
  ],
])('%s in one line', (_, group, title, amount, badge) => {
  expect(summariseConflict(group)).toMatchObject({ title, amount, badge })
})

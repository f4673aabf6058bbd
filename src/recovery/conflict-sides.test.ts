import { expect, test } from 'vitest'
import { compareVersions, localSide } from './conflict-sides'
import { summariseConflict } from './conflict-summary'
import { dinner, groupOf, refused, snapshotOf } from './test-conflict'

test('all changes of this device lie over what the server has; what both agree in is left out', () => {
  const group = groupOf([
    refused({ intent: { amount: '98.00', category_name: '聚餐' } }),
    refused({ intent: { amount: '1288', notes: '火锅和奶茶' } }),
  ])
  const former = snapshotOf([dinner({ category_name: '餐饮', amount: 68 })])
  const snapshot = snapshotOf([dinner({ category_name: '餐饮', amount: 88 })])
  const textsOf = (corrections?: object) =>
    compareVersions(group, { snapshot, former, corrections }).map(({ label, local, server, formerServer }) =>
      [label, local, server, formerServer].join(' '),
    )
  expect(textsOf()).toEqual(['金额 ¥1,288.00 ¥88.00 ¥68.00', '分类 聚餐 餐饮 ', '备注 火锅和奶茶 火锅 '])
  expect(textsOf({ amount: '90', notes: '火锅' })).toEqual(['金额 ¥90.00 ¥88.00 ¥68.00', '分类 聚餐 餐饮 '])
})

test('a photo that was added here stands against another one from there', () => {
  const group = groupOf([refused({ intent: { images: '["here"]' } })])
  const compare = (images?: string) => compareVersions(group, { snapshot: snapshotOf([dinner({ images })]) })
  expect(compare()).toMatchObject([{ label: '凭证', local: '1 张', server: '—' }])
  expect(compare('["there"]')).toMatchObject([{ label: '凭证', local: '1 张', server: '1 张（不同）' }])
})

test('without a difference there is still what it is about', () => {
  const deletion = groupOf([refused({ action: 'DELETE' })])
  expect(compareVersions(deletion, { snapshot: snapshotOf([dinner()]) })).toMatchObject([
    { label: '金额', local: '¥68.00', server: '¥68.00' },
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
  const legs = ['out', 'in'].map((id) => dinner({ id, type: 'TRANSFER' }))
  const transfer = { ...group, entity_ids: ['out', 'in'], batch_id: 'transfer' }
  const fields = compareVersions(transfer, { snapshot: snapshotOf(legs) })
  expect(fields.map(({ label, local }) => [label, local])).toEqual([
    ['金额', '¥500.00'],
    ['账户', '微信'],
  ])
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

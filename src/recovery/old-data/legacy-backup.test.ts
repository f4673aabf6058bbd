import { expect, test } from 'vitest'
import { parseLegacyBackup } from './legacy-backup'

const fileOf = (transactions: object[]) => JSON.stringify({ app: 'Coin-Quill', scoped: { transactions } })
const rows = (length: number) => Array.from({ length }, (_, index) => ({ id: `row-${index}` }))

test.each([
  ['恢复文件不是有效 JSON', '{'],
  ['请选择禾禾记账导出的恢复备份', '{"app":"别的应用"}'],
  [
    '新版恢复包请使用「离线恢复包」入口，不能按旧流水重新入账',
    '{"app":"Coin-Quill","format":"coin-quill-offline-recovery"}',
  ],
  ['备份账号标识无效', '{"app":"Coin-Quill","user_key":7}'],
  ['备份中缺少流水与离线队列', '{"app":"Coin-Quill","data":{}}'],
  ['队列 必须是流水对象数组', '{"app":"Coin-Quill","data":{"outbox_events":[7]}}'],
  ['旧库恢复材料无效', '{"app":"Coin-Quill","data":{"outbox":[]},"unknown_owner":7}'],
  ['单次恢复最多 2000 条，请分批核对', fileOf(rows(2001))],
  ['恢复文件超过 5MB，请分批导出', fileOf([{ notes: '米'.repeat(2 ** 21) }])],
])('a file is refused: %s', (reason, text) => {
  expect(() => parseLegacyBackup(text)).toThrow(reason)
})

test('2000 records are taken, wherever a file keeps them', () => {
  const some = rows(500)
  const data = { transactions: some, outbox_events: some }
  const unknown_owner = { transactions: some, outbox: some }
  const text = JSON.stringify({ app: 'Coin-Quill 2', data, unknown_owner })
  expect(parseLegacyBackup(text).transactions).toHaveLength(1000)
})

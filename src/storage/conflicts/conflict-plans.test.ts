/*
 * Checks how a plan for sending refused changes again is built, from local events and a server
 * snapshot to the final preview. Small helpers build a snapshot that passes the checks, a refused
 * event and the plan itself, so a case names just what differs. The cases cover unfit snapshots,
 * the merging of several edits, a deletion already made on the server, transfers with two legs,
 * and changes that are refused. The last table calls validateResubmitPatch directly, without a
 * plan.
 */
import { expect, test } from 'vitest'
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'
import { BOOK, change, record, transfer } from '../store/test-ledger'
import { buildConflictGroups } from './conflict-groups'
import { buildConflictPlan } from './conflict-plans'
import { validateResubmitPatch } from './resubmission'

const serverRow = (fields = {}) => record({ id: 'a', amount_minor: 1250, version: 2, ...fields })

/**
 * The defaults suit a group about record a. The given fields are spread last, so a case can
 * replace one part, even the book.
 */
const snapshotOf = (transactions: object[], fields: Partial<RecoverySnapshot> = {}): RecoverySnapshot => ({
  book: { id: BOOK, currency: 'CNY' },
  capabilities: { view: true, edit: true, delete: true },
  transactions: transactions as RecoverySnapshot['transactions'],
  missing_ids: [],
  accounts: [],
  categories: [],
  latest_seq: 1,
  ...fields,
})

/**
 * The intent goes both into the payload and into the event's own intent, so the merge adds no
 * warning about changes without one. An id inside the intent replaces a in the payload, which the
 * transfer cases use.
 */
const refused = (action: OutboxEvent['action'], intent: object, local_seq = 1) =>
  change(action, { id: 'a', ...intent }, 'transaction', { state: 'REJECTED', intent, local_seq })

const resubmit = (events: OutboxEvent[], snapshot: RecoverySnapshot, patch?: object) =>
  buildConflictPlan(buildConflictGroups(BOOK, events, [])[0]!, snapshot, 'RESUBMIT_LOCAL', 'user', patch)

test.each<[string, Partial<RecoverySnapshot>, string]>([
  ['of another book', { book: { id: 'other' } }, '云端恢复快照无效或无账本查看权限，请重新读取'],
  ['without the record', { transactions: [] }, '云端快照未覆盖全部关联流水，不能裁决'],
  ['that contradicts itself', { missing_ids: ['a'] }, '云端快照同时标记存在与缺失，请重新读取'],
  [
    'with a foreign record',
    { transactions: [serverRow(), serverRow({ id: 'b' })] },
    '云端快照包含当前冲突组之外的流水',
  ],
  [
    'with a record twice',
    { transactions: [serverRow(), serverRow()] },
    '云端流水快照格式或账本不一致，不能恢复',
  ],
])('an answer %s is refused', (_, fields, message) => {
  const snapshot = snapshotOf([serverRow()], fields)
  expect(() => resubmit([refused('UPDATE', { amount: '20' })], snapshot)).toThrow(message)
})

test('the last value of each field is what the person wanted', () => {
  const events = [
    refused('UPDATE', { amount: '20.00', notes: '早' }, 1),
    refused('UPDATE', { notes: '晚', trans_time: '19:30' }, 2),
  ]
  // The amount comes from event 1, the notes from event 2 and the date from the correction.
  // '20.00' gives 2000 minor units in CNY, '19:30' gains its seconds, and version 2 is the
  // server's.
  const { preview, warnings } = resubmit(events, snapshotOf([serverRow()]), { trans_date: '2024-05-02' })
  expect(preview).toEqual({
    action: 'UPDATE',
    affected_ids: ['a'],
    payload: {
      id: 'a',
      book_id: BOOK,
      version: 2,
      amount: '20.00',
      amount_minor: 2000,
      notes: '晚',
      trans_date: '2024-05-02',
      trans_time: '19:30:00',
    },
  })
  // One is the archive notice that a plan starts with, the other the merge notice. A third would
  // appear if an event lacked its intent.
  expect(warnings).toHaveLength(2)
})

test('a deletion that the server has made, too, leaves nothing to send', () => {
  const plan = resubmit([refused('DELETE', {})], snapshotOf([serverRow({ is_deleted: true })]))
  expect(plan).toMatchObject({ decision: 'ADOPT_SERVER', new_events: [] })
  expect(plan.warnings).toContain('本地最后意图为删除，云端当前状态亦为已删除，双端已自动吻合。')
})

test('a transfer goes out with both its records, or not at all', () => {
  const legs = [
    { ...transfer(), amount_minor: 1250, version: 2 },
    {
      ...transfer(),
      id: 'in',
      account_id: 'cash',
      business_kind: 'TRANSFER_IN',
      amount_minor: 1250,
      version: 2,
    },
  ]
  const shared = { type: 'TRANSFER', batch_id: 'batch', related_ids: ['out', 'in'] }
  const event = refused('DELETE', { id: 'out', ...shared })
  expect(resubmit([event], snapshotOf(legs)).preview).toEqual({
    action: 'DELETE',
    affected_ids: ['out', 'in'],
    payload: { id: 'out', book_id: BOOK, version: 2, ...shared },
  })
  const photo = refused('UPDATE', { id: 'out', ...shared, images: '["photo"]' }, 1)
  const notes = refused('UPDATE', { id: 'in', ...shared, notes: '工资卡' }, 2)
  expect(resubmit([photo], snapshotOf(legs)).preview.payload).toMatchObject({
    id: 'out',
    images: '["photo"]',
  })
  // The last event makes in the target, so images on out is no longer a field that may be sent,
  // and it differs from the server's row. With photo alone, out is the target and images passes.
  expect(() => resubmit([photo, notes], snapshotOf(legs))).toThrow('不支持自动重提的字段 images')
  // Listing in as missing satisfies the coverage check, so it is the pair check that refuses the
  // single leg.
  const oneLeg = snapshotOf(legs.slice(0, 1), { missing_ids: ['in'] })
  expect(() => resubmit([event], oneLeg)).toThrow(
    '转账双腿的批次、方向、金额或版本不一致，需先服务端对账修复',
  )
})

test.each<[string, OutboxEvent[], object | undefined, string]>([
  [
    'a change of the category',
    [refused('UPDATE', { category_id: 'food' })],
    undefined,
    '本地草稿修改了不支持自动重提的字段 category_id；请先采用云端，再明确编辑该字段',
  ],
  [
    'a record that comes back after its deletion',
    [refused('DELETE', {}, 1), refused('UPDATE', { amount: '1' }, 2)],
    undefined,
    '本组包含删除后的更新或创建，不能推断恢复，请采用云端后重新明确记账',
  ],
  [
    'a correction of another field',
    [refused('UPDATE', { amount: '1' })],
    { category_id: 'food' },
    '重新提交仅支持金额、日期、时间与备注，其他字段需要在记账编辑页面处理',
  ],
  [
    'a balance',
    [change('CREATE', { account_id: 'cash' }, 'account_adjust', { state: 'REJECTED' })],
    undefined,
    '余额调账暂不支持自动重新提交，请采用云端后在账户页面重新明确调账',
  ],
])('%s is not sent again', (_, events, patch, message) => {
  // A server row for a would lie outside the group of the balance change and be refused with
  // another message before the check under test.
  const rows = events[0]!.entity_type === 'transaction' ? [serverRow()] : []
  expect(() => resubmit(events, snapshotOf(rows), patch)).toThrow(message)
})

test.each([
  [{ amount: '12.345' }, '金额最多支持 2 位小数'],
  [{ trans_date: '2024-02-30' }, '流水日期无效，请使用真实的 YYYY-MM-DD 日期'],
  [{ trans_time: '9:05' }, '流水时间无效，请使用 HH:mm 或 HH:mm:ss；暂不支持清空时间'],
  [{ trans_time: '' }, '流水时间无效，请使用 HH:mm 或 HH:mm:ss；暂不支持清空时间'],
  [{ notes: 5 as never }, '备注必须为文本或空值'],
])('a correction to %j is refused', (patch, message) => {
  expect(() => validateResubmitPatch(patch, 'CNY')).toThrow(message)
})

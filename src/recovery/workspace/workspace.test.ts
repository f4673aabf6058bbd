/*
 * Takes the workspace from opening a package to saving, searching and reading receipts, on an
 * in-memory IndexedDB. The first tests check which records may be changed and the reason given for
 * the others. The later ones send commands against one shared package and then read the store
 * back, to see that a change is written once or not at all.
 */
import { IDBFactory } from 'fake-indexeddb'
import { beforeEach, expect, test, vi } from 'vitest'
import { finishNow } from '@/base/slices'
import { receiptAddress } from '@/ledger/receipt-address'
import type { TransactionRow } from '@/ledger/types'
import { change as event } from '@/storage/store/test-ledger'
import type { PackageData } from '../package/recovery-package'
import type { WorkspaceCommand, WorkspaceFields } from './command'
import { readWorkspaceAttachment } from './read-attachment'
import { pageWorkspaceRows } from './rows'
import { saveWorkspaceCommand } from './save-command'
import { readWorkspaceState } from './store'
import { legs, opened, synced } from './test-opened-package'
import { openRecoveryWorkspace, type WorkspaceHandle } from './workspace'

// The packages here share one digest and so one workspace id. A new factory keeps the changes of
// one test out of the next.
beforeEach(() => void vi.stubGlobal('indexedDB', new IDBFactory()))

const pending = (row: Partial<TransactionRow>) => synced({ sync_status: 'pending', ...row })
/**
 * The packed change gives the amount as text, '12.50', where the row has the number 12.5: the two
 * must still count as the same.
 */
const created = (row: TransactionRow, fields = {}) =>
  event('CREATE', { ...row, amount: '12.50', version: 1 }, 'transaction', { local_seq: 1, ...fields })

// Each case has a title, the expected reason, the rows and further package data. An empty reason
// means that the record can be changed. Only the record with the id of the first row is looked at.
test.each<[string, string, TransactionRow[], Partial<PackageData>?]>([
  ['a record that the server has', '', [synced({ id: 'a' })]],
  ['one without note and time', '', [synced({ id: 'a', notes: undefined, trans_time: undefined })]],
  [
    'one whose making is packed',
    '',
    [pending({ id: 'a' })],
    { outbox_events: [created(pending({ id: 'a' }))] },
  ],
  ['one that nothing proves', '缺少原操作链或明确的已同步镜像', [pending({ id: 'a' })]],
  [
    'one that is not what its changes made',
    '原操作链与最后流水不一致',
    [pending({ id: 'a', notes: '别的' })],
    { outbox_events: [created(pending({ id: 'a' }))] },
  ],
  ['one without a version', '资料、版本或冲突状态尚需核对', [synced({ id: 'a', version: undefined })]],
  [
    'one in two currencies',
    '资料、版本或冲突状态尚需核对',
    [synced({ id: 'a' }), synced({ currency: 'USD' })],
  ],
  [
    'one that stands in two books',
    '资料、版本或冲突状态尚需核对',
    [synced({ id: 'a' }), synced({ id: 'a', book_id: 'other' })],
  ],
  ['a transfer', '', legs],
  ['half a transfer', '转账必须是同批次、同金额和版本、不同账户的完整转出／转入双腿', [legs[0]!]],
  [
    'a transfer changed before the export',
    '缺少原转账操作之前的完整双腿镜像，原材料保留核对',
    legs.map((row) => ({ ...row, version: 2, sync_status: 'pending' })),
    {
      outbox_events: [
        event('UPDATE', { ...legs[0], related_ids: ['out', 'in'] }, 'transaction', { local_seq: 1 }),
      ],
    },
  ],
])('%s can be changed, or says why not: %s', async (_, reason, rows, data) => {
  const { originals } = await openRecoveryWorkspace(opened(rows, data))
  expect(originals.find(({ row }) => row.id === rows[0]!.id)).toMatchObject({ reason })
})

test('only what somebody had to decide holds up a record, and no other with it', async () => {
  // The server's side of the conflict stands at version 1, like the packed update, and the row
  // itself is one step on at version 2.
  const known = {
    seq: 5,
    entity_type: 'transaction',
    entity_id: 'a',
    action: 'UPDATE',
    payload: { version: 1 },
  }
  const rows = [pending({ id: 'a', version: 2 }), pending({ id: 'b' }), synced({ id: 'c' })]
  const { originals } = await openRecoveryWorkspace(
    opened(rows, {
      outbox_events: [
        event('UPDATE', { ...rows[0], version: 1 }, 'transaction', { local_seq: 1 }),
        created(rows[1]!, { state: 'REJECTED', local_seq: 2 }),
      ],
      conflicts: [
        { id: 'remote:a', book_id: 'book', state: 'REVIEW_REQUIRED', entity_id: 'a', remote: known },
      ] as never,
    }),
  )
  // The open conflict does not hold up a, the REJECTED change holds up b, and c has neither. Rows
  // with equal date and time come in the order of their ids.
  expect(originals.map(({ row, reason }) => [row.id, reason])).toEqual([
    ['a', ''],
    ['b', '资料、版本或冲突状态尚需核对'],
    ['c', ''],
  ])
})

const fields: WorkspaceFields = {
  type: 'EXPENSE',
  amount: '36.5',
  trans_date: '2027-01-16',
  trans_time: '07:48:00',
  notes: '水彩笔',
  account_id: 'cash',
  category_id: 'food',
}
/**
 * The account is the one that the money leaves, bank, as in the out leg of the package.
 */
const moved: WorkspaceFields = {
  ...fields,
  type: 'TRANSFER',
  account_id: 'bank',
  category_id: null,
  notes: '多存',
}
/**
 * The packed change in kept bears this operation id, so a new command must not use it.
 */
const ID = '00000000-0000-4000-8000-000000000000'

/**
 * Each call draws a new operation id, so the same change built twice counts as two operations. A
 * CREATE gets no expected version and a DELETE no fields, as spreading false adds nothing.
 */
const command = (change: Partial<WorkspaceCommand>): WorkspaceCommand => ({
  action: 'UPDATE',
  book_id: 'book',
  row_id: 'lunch',
  operation_id: crypto.randomUUID(),
  ...(change.action !== 'CREATE' && { expected_version: 1 }),
  ...(change.action !== 'DELETE' && { fields }),
  ...change,
})

/**
 * The record unclear is pending with no change to prove it, so it can only be read. The packed
 * change at sequence 7 makes 8 the number of the first one saved.
 */
const kept = opened([synced({ id: 'lunch' }), ...legs, pending({ id: 'unclear', notes: '不明' })], {
  outbox_events: [event('UPDATE', { id: 'gone' }, 'transaction', { sync_id: ID, local_seq: 7 })],
})

async function notesIn(workspace: WorkspaceHandle, query?: string) {
  const state = await readWorkspaceState(workspace)
  // Reads through the same paging as the screen, so the notes show package and workspace laid over
  // each other.
  return finishNow(pageWorkspaceRows(workspace, state, 'book', query)).rows.map(({ row }) => row.notes)
}

// The last column lists the notes left afterwards. A transfer is named by its out leg in one case
// and by its in leg in the other, and both legs change or go each time.
test.each<[string, Partial<WorkspaceCommand>, string[]]>([
  [
    'a new record',
    { action: 'CREATE', row_id: crypto.randomUUID() },
    ['水彩笔', '存钱', '午饭', '存钱', '不明'],
  ],
  ['a correction', {}, ['水彩笔', '存钱', '存钱', '不明']],
  ['a deletion', { action: 'DELETE' }, ['存钱', '存钱', '不明']],
  ['a corrected transfer', { row_id: 'out', fields: moved }, ['多存', '多存', '午饭', '不明']],
  ['a deleted transfer', { action: 'DELETE', row_id: 'in' }, ['午饭', '不明']],
])('%s is saved once, and no window changes what it has not seen', async (_, change, notes) => {
  // Two handles on one package share the workspace id and stand for two windows.
  const [here, there] = [await openRecoveryWorkspace(kept), await openRecoveryWorkspace(kept)]
  const made = command(change)
  // IndexedDB runs readwrite transactions on the same stores one after another, so the second save
  // finds the event of the first and is answered as a repeat.
  const [first, second] = await Promise.all([
    saveWorkspaceCommand(here, made),
    saveWorkspaceCommand(there, made),
  ])
  expect([first, second]).toEqual([first, { ...first, revision: 1, replayed: true }])
  // A new operation id gets past the look-up for repeats and meets the version check: the record
  // is now at version 2, deleted, or, for a CREATE, already there.
  await expect(saveWorkspaceCommand(there, command(change))).rejects.toThrow('账目已在其他窗口改变')
  // The operation id is known but the command's text differs, which is refused before any version
  // is compared.
  await expect(saveWorkspaceCommand(there, { ...made, expected_version: 2 })).rejects.toThrow(
    '同一操作编号对应不同内容',
  )

  // Sorted on both sides, since only the set of notes matters here. The copy leaves the table's
  // own array as it was.
  expect((await notesIn(there)).sort()).toEqual([...notes].sort())
  const { events, revision } = await readWorkspaceState(there)
  expect(revision).toBe(1)
  // Sequence 8 is the packed 7 plus revision 1, and the single event shows that the repeat added
  // none.
  expect(events).toMatchObject([{ sync_id: made.operation_id, local_seq: 8, state: 'PENDING' }])
})

test('a record in the workspace bears the names that the lists of its book have', async () => {
  const workspace = await openRecoveryWorkspace(kept)
  const { row } = await saveWorkspaceCommand(workspace, command({}))
  expect(row).toMatchObject({
    category_name: '餐饮',
    category_icon: 'utensils',
    account_name: '现金',
    version: 2,
  })
  // The search finds the record by part of its category's name, and by its amount with two
  // decimals although 36.5 was entered.
  expect(await notesIn(workspace, '餐')).toEqual(['水彩笔'])
  expect(await notesIn(workspace, '36.50')).toEqual(['水彩笔'])
})

// Each case spoils one point of a command that otherwise corrects lunch, so the refusal can be put
// down to that point.
test.each<[string, Partial<WorkspaceCommand>, string]>([
  ['a book without a currency', { book_id: 'other' }, '请选择币种明确的原账本'],
  ['an id that the package has used', { action: 'CREATE', row_id: 'out' }, '不能覆盖原行或复用原编号'],
  ['a change that the package holds', { operation_id: ID }, '不能覆盖原行或复用原编号'],
  ['a record that can only be read', { row_id: 'unclear' }, '缺少原操作链或明确的已同步镜像'],
  ['a transfer made of an expense', { fields: moved }, '请填写普通收支'],
  ['endless notes', { fields: { ...fields, notes: '长'.repeat(2001) } }, '不超过 2000 字'],
  ['no time', { fields: { ...fields, trans_time: '' } }, '请填写有效时间'],
  ['no amount', { fields: { ...fields, amount: '0' } }, '金额必须大于零'],
  [
    'a category of expenses for an income',
    { fields: { ...fields, type: 'INCOME' } },
    '账户或分类不属于此账本',
  ],
  ['an account taken away', { fields: { ...fields, account_id: null } }, '暂不支持清空'],
  ['a transfer from elsewhere', { row_id: 'out', fields: { ...moved, account_id: 'cash' } }, '须保持原账户'],
])('%s is refused, and nothing is written', async (_, change, refusal) => {
  const workspace = await openRecoveryWorkspace(kept)
  await expect(saveWorkspaceCommand(workspace, command(change))).rejects.toThrow(refusal)
  // The revision reads as 0 when no head has been stored, so this also shows that no number was
  // used up.
  expect(await readWorkspaceState(workspace)).toEqual({ revision: 0, entries: [], events: [] })
})

test('a receipt comes from the package, or not at all', async () => {
  // The spy lets calls through and only records them, so the last line can show that no request
  // was made.
  const asked = vi.spyOn(globalThis, 'fetch')
  const workspace = await openRecoveryWorkspace(kept)
  const digest = 'a'.repeat(64)
  const read = (address: string) => readWorkspaceAttachment(workspace, 'book', address)
  // Another book's address and a picture that the package lacks are refused in different words.
  await expect(read(receiptAddress('other', digest))).rejects.toThrow(
    '该凭证没有可核对的本地副本，未访问网络',
  )
  await expect(read(receiptAddress('book', digest))).rejects.toThrow('恢复包未包含此凭证，未访问网络')
  expect(asked).not.toHaveBeenCalled()
})

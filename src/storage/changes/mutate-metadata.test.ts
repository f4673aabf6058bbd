/*
 * Runs changes to categories and accounts through `mutate` and looks at what they leave behind: a
 * draft over the server's list, a raised list revision, an intent for accounts, and the queued
 * event. The server's rows themselves stay untouched. An update or deletion carries the values the
 * person saw as its `base`, and it is turned down when these no longer match the list with its
 * drafts. The later tests cover deletions and refusals, which depend on what else is queued.
 */
import { beforeEach, expect, test } from 'vitest'
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { AccountRow, CategoryRow, MetadataKind } from '@/ledger/types'
import { entryCacheKey, entryDraftKey, intentKey } from '../store/meta-keys'
import type { EntryCache } from '../store/meta-values'
import type { LocalStore } from '../store/store'
import { BOOK, change, contents, openLedger, record } from '../store/test-ledger'
import { mutate } from './mutate'

let store: LocalStore

const CATEGORIES: CategoryRow[] = [
  { id: 'food', name: '餐饮', type: 'EXPENSE', icon_key: 'food', sort_order: 1 },
  { id: 'bus', name: '交通', type: 'EXPENSE', icon_key: 'transport', sort_order: 2 },
  { id: 'wage', name: '工资', type: 'INCOME', icon_key: 'salary', sort_order: 3 },
]
/**
 * Each account stands for one answer to a deletion: `cash` is idle, `system` is built in, `rich`
 * has a balance, and `used` is named by a record stored below.
 */
const ACCOUNTS: AccountRow[] = [
  { id: 'cash', name: '现金' },
  { id: 'system', name: '内置', is_system: 1 },
  { id: 'rich', name: '存款', current_balance: 5 },
  { id: 'used', name: '微信' },
]
/**
 * What the person saw in the other fields of an account whose row carries none of them: empty text
 * and a zero.
 */
const unnamed = { sub_title: '', card_number: '', icon: '', sort_order: 0 }

// The lists are written straight into the store, as if they had been downloaded. Only the category
// list has an `observed_seq`, and its revision of 4 is what the rename test counts from.
beforeEach(async () => {
  store = openLedger()
  await store.transaction(['meta', 'transactions'], 'readwrite', (transaction) => {
    transaction.meta.set(entryCacheKey(BOOK, 'category'), { rows: CATEGORIES, revision: 4, observed_seq: 9 })
    transaction.meta.set(entryCacheKey(BOOK, 'account'), { rows: ACCOUNTS, revision: 1 })
    transaction.put('transactions', record({ account_id: 'used' }))
  })
})

const changeEntry = (
  kind: MetadataKind,
  action: OutboxEvent['action'],
  payload: object,
  fields?: Partial<OutboxEvent>,
) => change(action, payload, kind, fields)

/**
 * `from` is the name on which the change is based, so a second rename must start from the result
 * of the first.
 */
const rename = (id: string, from: string, to: string) =>
  changeEntry('category', 'UPDATE', { id, data: { name: to }, base: { name: from } })

test('a renamed category is a draft over the server’s list, which becomes out of date', async () => {
  await mutate(store, rename('food', '餐饮', ' 吃饭 '))
  // This base matches only because the spaces around the first new name were trimmed.
  await mutate(store, rename('food', '吃饭', '美食'))
  const { meta, outbox } = await contents(store)
  expect(meta[entryDraftKey(BOOK, 'category', 'food')]).toEqual({
    row: { ...CATEGORIES[0], name: '美食', book_id: BOOK, sync_status: 'pending' },
    sync_id: outbox[1]!.sync_id,
  })
  // Two changes raise the revision from 4 to 6, while the rows and `observed_seq` stay as the
  // server gave them.
  expect(meta[entryCacheKey(BOOK, 'category')]).toEqual({ rows: CATEGORIES, revision: 6, observed_seq: 9 })
  expect(meta[intentKey(BOOK, 'category', 'food')]).toBeUndefined()
})

test('a new account opens with its balance and can be recorded on at once', async () => {
  const data = { name: '零钱', initial_balance: '-12.3', currency: 'CNY' }
  await mutate(store, changeEntry('account', 'CREATE', { id: 'new', data }))
  const { meta } = await contents(store)
  // The text -12.3 is brought to two decimals, and the minor units and the number follow from it.
  const opened = { initial_balance: '-12.30', initial_balance_minor: -1230, balance: -12.3, is_system: 0 }
  expect(meta[entryDraftKey(BOOK, 'account', 'new')].row).toMatchObject(opened)
  expect(meta[intentKey(BOOK, 'account', 'new')]).toMatchObject({ row: opened, acked: false })
  // The account exists only as a draft so far, and that is enough for a record to use it.
  await mutate(store, change('CREATE', record({ account_id: 'new' })))
})

test('the first category of a book begins its list', async () => {
  const data = { name: '猫粮', type: 'EXPENSE' }
  await mutate(store, change('CREATE', { id: 'cat', book_id: 'b2', data }, 'category', { book_id: 'b2' }))
  const cache: EntryCache = (await contents(store)).meta[entryCacheKey('b2', 'category')]
  // There is no `observed_seq`, so this does not pass for the server's whole list. The new
  // category itself is in its draft.
  expect(cache).toEqual({ rows: [], revision: 1 })
})

test('several categories change places in one event', async () => {
  // `bus` goes from 2 to 1 and `food` from 1 to 2. In two events, one could be accepted without
  // the other.
  const orders = [
    { id: 'bus', sort_order: 1, base_sort_order: 2 },
    { id: 'food', sort_order: 2, base_sort_order: 1 },
  ]
  await mutate(store, changeEntry('category', 'UPDATE', { id: 'bus', orders }))
  const { meta, outbox } = await contents(store)
  expect(outbox).toHaveLength(1)
  // The order names only the place, so the name in the draft has to come from the listed row.
  expect(meta[entryDraftKey(BOOK, 'category', 'food')].row).toMatchObject({ name: '餐饮', sort_order: 2 })
})

/**
 * The last number is the place the person saw, which is checked against the current one.
 */
const order = (id: string, sort_order: number, base_sort_order: number) => ({
  id,
  sort_order,
  base_sort_order,
})
/**
 * The event takes the id of its first entry, though it changes all that are listed.
 */
const reorder = (...orders: object[]) =>
  changeEntry('category', 'UPDATE', { id: (orders[0] as { id: string }).id, orders })
const remove = (id: string, name: string, fields = unnamed) =>
  changeEntry('account', 'DELETE', { id, base: { name, ...fields } })

// Among the orders, two categories on place 5 are invalid, and so are 501 entries in one event.
// `food` stands on 1, so a base of 2 is out of date. `food` and `wage` differ in type and cannot
// be sorted together.
test.each<[string, OutboxEvent]>([
  ['资料账本或编号无效', changeEntry('category', 'UPDATE', { data: {} })],
  ['资料已被另一页面修改，请核对后保存', rename('food', '早餐', '美食')],
  ['资料已变化，请重新读取后保存', rename('gone', '早餐', '美食')],
  [
    '资料已变化，请重新读取后保存',
    changeEntry('category', 'CREATE', { id: 'food', data: { name: '吃', type: 'EXPENSE' } }),
  ],
  ['资料已被另一页面修改，请核对后删除', changeEntry('category', 'DELETE', { id: 'food', base: {} })],
  ['排序指令无效', reorder(order('food', 5, 1), order('bus', 5, 2))],
  ['排序指令无效', reorder(...Array.from({ length: 501 }, (_, index) => order(`${index}`, index, 0)))],
  ['排序已被另一页面修改，请重新读取', reorder(order('food', 5, 2))],
  ['不能混合收入和支出分类排序', reorder(order('food', 5, 1), order('wage', 6, 3))],
  ['系统内置账户不可删除', remove('system', '内置')],
  ['账户有财务历史或待同步账目', remove('used', '微信')],
  ['仅能删除余额为零且没有财务历史的闲置账户', remove('rich', '存款')],
])('%s', async (message, event) => {
  const before = await contents(store)
  // A refused change must leave no trace, neither a draft nor a raised revision nor a queued
  // event.
  await expect(mutate(store, event)).rejects.toThrow(message)
  expect(await contents(store)).toEqual(before)
})

test('an idle account can go; one that a waiting record names stays', async () => {
  const bill = record({ id: 'bill', account_id: 'cash' })
  // The two events cancel each other out, but both still name the account and have yet to be sent.
  const waiting = [change('CREATE', bill), change('DELETE', bill)]
  for (const event of waiting) await mutate(store, event)
  await expect(mutate(store, remove('cash', '现金'))).rejects.toThrow('账户有财务历史或待同步账目')

  // Taking the events out of the outbox directly leaves the account with nothing that refers to
  // it.
  await store.transaction(['outbox'], 'readwrite', (transaction) => {
    for (const event of waiting) transaction.delete('outbox', event.sync_id)
  })
  await mutate(store, remove('cash', '现金'))
  const { meta } = await contents(store)
  // The deletion is itself a draft until the server has it, and from then on no new record may
  // choose the account.
  expect(meta[entryDraftKey(BOOK, 'account', 'cash')].row).toMatchObject({ is_deleted: 1 })
  await expect(mutate(store, change('CREATE', bill))).rejects.toThrow('所选资料正在删除')
})

test('a category in review waits for the decision', async () => {
  const refused = rename('food', '餐饮', '美食')
  await mutate(store, refused)
  // The refusal is written straight into the outbox, so the draft of the first rename is still
  // there. The next rename has the right base and fails only because of the open decision.
  await store.transaction(['outbox'], 'readwrite', (transaction) =>
    transaction.put('outbox', { ...refused, state: 'REJECTED' }),
  )
  await expect(mutate(store, rename('food', '美食', '吃饭'))).rejects.toThrow('请先在同步中心核对')
  // Only the category under review is held back; another one can still be renamed.
  await mutate(store, rename('bus', '交通', '地铁'))
})

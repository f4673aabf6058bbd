/*
 * Runs searches over a small ledger in memory and checks what they find, refuse, reuse and give
 * up. `openLedger` puts a `RecordIndexMap` behind the search, with its revision as the cursor, so
 * a test can change rows or the user between searches or in the middle of one. Results are
 * compared as ids in display order, as totals, or through the count of full reads, which shows
 * whether the index was made anew.
 */
import { expect, test } from 'vitest'
import { RecordIndexMap } from '../record-index'
import type { TransactionRow } from '../types'
import { createLocalSearch } from './local-search'
import type { LocalSearchFilters } from './search-query'

const lists = {
  categories: [{ id: 'food', name: '吃饭' }],
  accounts: [{ id: 'card', name: '工资卡' }],
}

const record = (id: string, fields: Partial<TransactionRow> = {}): TransactionRow => ({
  id,
  book_id: 'b1',
  type: 'EXPENSE',
  currency: 'CNY',
  amount: 1,
  amount_minor: 100,
  trans_date: '2024-05-06',
  ...fields,
})

/** A ledger that changes while it is searched. */
function openLedger(records: TransactionRow[] = []) {
  const rows = new RecordIndexMap(records.map((row) => [row.id, row]))
  const ledger = { rows, user: 'u1', fullReads: 0 }
  const search = createLocalSearch<number>({
    scope: () => ledger.user,
    readRowChanges(cursor) {
      const changed = cursor === undefined ? null : rows.changesSince(cursor)
      const revision = rows.revision
      // Without a cursor, or when the map can't tell the changes since it, everything is handed
      // over and counted as a full read.
      if (!changed) {
        ledger.fullReads += 1
        return { cursor: revision, reset: true, rows: rows.values(), deleted: [] }
      }
      // An id that is gone yields an empty list here and vanishes; it is told in `deleted`
      // instead.
      const live = changed.flatMap((id) => rows.get(id) ?? [])
      return { cursor: revision, reset: false, rows: live, deleted: changed.filter((id) => !rows.has(id)) }
    },
    isRowCursorCurrent: (cursor) => cursor === rows.revision,
  })
  const find = (filters: LocalSearchFilters = {}, names = lists, signal?: AbortSignal) =>
    search.searchLocalLedger(filters, 'CNY', names, signal)
  const ids = async (filters: LocalSearchFilters = {}, names = lists) =>
    (await find(filters, names)).days.flatMap(({ items }) => items.map(({ id }) => id)).join(' ')
  return { ...search, ledger, rows, find, ids }
}

/**
 * Newest first, these are trip, lunch, salary, move: lunch and salary share a day, where 12:00
 * comes before 09:00. `move` has an account name but no id, so its stored name is what can be
 * found.
 */
const household = [
  record('lunch', { category_id: 'food', category_name: '餐饮', notes: 'Milk 和面', trans_time: '12:00' }),
  record('trip', { tags: ['旅行', '亲子'], trans_date: '2024-06-01', account_id: 'card' }),
  record('salary', { type: 'INCOME', amount_minor: 500_000, trans_time: '09:00' }),
  record('move', { type: 'TRANSFER', account_name: '旧卡', trans_date: '2024-04-30' }),
]

test.each<[LocalSearchFilters, string]>([
  [{}, 'trip lunch salary move'],
  [{ keyword: ' MILK ' }, 'lunch'],
  [{ keyword: '吃饭' }, 'lunch'],
  [{ keyword: '餐饮' }, ''],
  [{ keyword: '工资卡' }, 'trip'],
  [{ keyword: '旧卡' }, 'move'],
  [{ keyword: '旅' }, 'trip'],
  [{ tag: '#旅行' }, 'trip'],
  [{ tag: '旅' }, ''],
  [{ type: 'INCOME' }, 'salary'],
  [{ category_id: 'food', account_id: '' }, 'lunch'],
  [{ type: 'EXPENSE', uncategorized: true }, 'trip'],
  [{ start_date: '2024-05-06', end_date: '2024-05-31' }, 'lunch salary'],
])('%j finds "%s"', async (filters, found) => {
  expect(await openLedger(household).ids(filters)).toBe(found)
})

// With two to a page, the second holds salary and move. The outer totals cover all four records,
// with the transfer in neither sum, but 2024-05-06 counts 1, since lunch stands on the first page.
test('a page tells totals of all matches and of its days', async () => {
  const { find } = openLedger(household)
  expect(await find({ page_size: 2, page: 2 })).toMatchObject({
    total_count: 4,
    expense_count: 2,
    total_expense: '2.00',
    total_income: '5000.00',
    page: 2,
    page_size: 2,
    has_more: false,
    source: 'local',
    coverage_count: 4,
    days: [
      { date_str: '2024-05-06', display_date: '2024-05-06', total_count: 1, total_income: '5000.00' },
      { date_str: '2024-04-30', total_count: 1, total_income: '0.00' },
    ],
  })
  // A missing size and 0 both fall back to 20, 500 is cut to 100, and -3 is raised to 1.
  const sizes = [undefined, 0, 500, -3].map(
    async (page_size) => (await find({ page_size, page: 0 })).page_size,
  )
  expect(await Promise.all(sizes)).toEqual([20, 20, 100, 1])
})

test.each<[LocalSearchFilters, string]>([
  [{ start_date: '2024-05-07', end_date: '2024-05-06' }, '开始日期不能晚于结束日期'],
  [{ start_date: '2024-02-30' }, '请选择真实的日历日期'],
  [{ type: 'LOAN' as 'ALL' }, '收支类型无效'],
  [{ tag: '##' }, '标签需为 1–50 个字符，不能包含控制字符'],
])('%j is refused: %s', async (filters, message) => {
  await expect(openLedger().find(filters)).rejects.toThrow(message)
})

test('the index follows each change without being made again', async () => {
  const { rows, ids, find, ledger } = openLedger(household)
  const first = await find()
  // Lunch moves to a later day, so its old entry must leave 2024-05-06 while salary stays there.
  rows.set('lunch', record('lunch', { notes: '晚饭', trans_date: '2024-06-02' }))
  rows.set('new', record('new', { trans_date: '2024-06-01', trans_time: '23:00' }))
  rows.delete('move')
  expect(await ids()).toBe('lunch new trip salary')
  expect([await ids({ keyword: '晚' }), await ids({ keyword: 'milk' })]).toEqual(['lunch', ''])
  expect(ledger.fullReads).toBe(1)
  expect((await find()).revision).not.toBe(first.revision)
})

test('a longer keyword, and then a shorter one, find what they should', async () => {
  const { ids } = openLedger(household)
  // `mi` can be sought among the matches of `m`, but the empty keyword must go back to the whole
  // index.
  expect([await ids({ keyword: 'm' }), await ids({ keyword: 'mi' }), await ids()]).toEqual([
    'lunch',
    'lunch',
    'trip lunch salary move',
  ])
})

test('the caller may change what it was given', async () => {
  const { find, rows } = openLedger(household)
  const { days } = await find({ tag: '旅行' })
  days[0]!.items[0]!.tags!.push('改')
  expect([rows.get('trip')?.tags, (await find({ tag: '旅行' })).days[0]?.items[0]?.tags]).toEqual([
    ['旅行', '亲子'],
    ['旅行', '亲子'],
  ])
})

test('another name or another user means another index', async () => {
  const { ids, ledger, rows, forgetLedger } = openLedger(household)
  await ids()
  expect(await ids({ keyword: '美食' }, { ...lists, categories: [{ id: 'food', name: '美食' }] })).toBe(
    'lunch',
  )
  ledger.user = 'u2'
  rows.clear()
  expect(await ids()).toBe('')
  forgetLedger()
  await ids()
  // One read each for the first search, the renamed category, the other user, and the search after
  // `forgetLedger`.
  expect(ledger.fullReads).toBe(4)
})

/**
 * The dates repeat after 25 × 28 = 700 records, which gives 700 days of 85 or 86 records each.
 */
const many = Array.from({ length: 60_000 }, (_, index) =>
  record(`r${index}`, { trans_date: `${2000 + (index % 25)}-01-${(index % 28) + 1}`, notes: `第${index}笔` }),
)

test('searches that begin together share one index, also when the first is given up', async () => {
  const { find, ledger } = openLedger(many)
  const typing = new AbortController()
  const first = find({ keyword: '第' }, lists, typing.signal)
  const second = find({ keyword: '第5' })
  // The second search already waits for the same index, so giving up the first must not stop its
  // making.
  typing.abort()
  await expect(first).rejects.toMatchObject({ name: 'AbortError' })
  // Of the numbers below 60,000, those beginning with 5 are 1 + 10 + 100 + 1,000 + 10,000.
  expect((await second).total_count).toBe(11_111)
  expect(ledger.fullReads).toBe(1)
})

test('a record saved while the index is made is found', async () => {
  const { find, rows } = openLedger(many)
  // `find` runs at once as far as its first wait, so the cursor is taken before the two changes
  // below, and reading on from it brings them in.
  const search = find({ keyword: '新的' })
  rows.set('r7', record('r7', { notes: '新的' }))
  rows.delete('r8')
  expect(await search).toMatchObject({ total_count: 1, coverage_count: 59_999 })
})

test('a search of a ledger that was left is given up', async () => {
  const { find, ledger } = openLedger(many)
  const search = find()
  ledger.user = 'u2'
  await expect(search).rejects.toThrow('搜索范围或账目已改变，请重新搜索')
})

import { Failure } from '@/ledger/failure'
import { beforeEach, expect, test, vi } from 'vitest'
import type { AccountRow, CategoryRow } from '@/ledger/types'
import { createTransaction } from '@/link/records/entries'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import type { AmountKey } from './amount-keys'
import { useRecordDraft, type DraftParams } from './use-record-draft'

const ledger = vi.hoisted(() => ({
  book: 'home',
  login: 1,
  categories: [] as CategoryRow[],
  accounts: [] as AccountRow[],
}))

vi.mock('@/link/records/entries', () => ({ createTransaction: vi.fn() }))
vi.mock('@/link/books/books', () => ({ getCurrentBookCurrency: () => 'CNY' }))
vi.mock('@/link/preferences/preferences', () => ({ getCachedPreferences: () => ({}) }))
vi.mock('@/link/metadata/entry-metadata', () => ({
  getCachedCategories: (type: string) => ledger.categories.filter((row) => row.type === type),
  fetchCategories: async (type: string) => ledger.categories.filter((row) => row.type === type),
  getCachedAccounts: () => ledger.accounts,
  fetchAccounts: async () => ledger.accounts,
}))
vi.mock('@/storage/active-book', () => ({ getActiveBookId: () => ledger.book }))
vi.mock('@/storage/identity', () => ({
  captureIdentity: () => ({ bookId: ledger.book, generation: ledger.login }),
  isIdentityCurrent: (identity: { bookId: string; generation: number }, checkBook = true) =>
    identity.generation === ledger.login && (!checkBook || identity.bookId === ledger.book),
}))
vi.mock('@/storage/views', () => ({ listBookRows: () => [] }))
vi.mock('@/ui/dialogs/dialogs', () => ({ showAppAlert: vi.fn() }))

const category = (id: string, type: CategoryRow['type'] = 'EXPENSE'): CategoryRow => ({
  id,
  name: id,
  type,
  icon_key: 'food',
})

beforeEach(() => {
  vi.clearAllMocks()
  vi.mocked(createTransaction).mockImplementation(async (input) => ({ id: 'new', book_id: 'home', ...input }))
  Object.assign(ledger, {
    book: 'home',
    login: 1,
    categories: [category('餐饮'), category('交通'), category('工资', 'INCOME')],
    accounts: [
      { id: 'cash', name: '现金' },
      { id: 'wechat', name: '微信' },
    ],
  })
})

function begin(params?: DraftParams, keys = '') {
  const entry = useRecordDraft()
  entry.begin(params)
  for (const key of keys) entry.press(key as AmountKey)
  return entry
}

const alertTitle = () => vi.mocked(showAppAlert).mock.lastCall?.[1]

test('a sum is worked out first and booked with the next press', async () => {
  const entry = begin({ date: '2026-05-01', category: '交通' }, '5+3')
  Object.assign(entry.draft.value, { notes: ' 打车 ', tags: ['加班'], receipts: ['/a', '/b'] })
  expect(await entry.save()).toBeUndefined()
  expect(entry.draft.value.amount).toBe('8.00')
  expect(await entry.save()).toMatchObject({ id: 'new' })
  expect(createTransaction).toHaveBeenCalledExactlyOnceWith({
    expected_book_id: 'home',
    type: 'EXPENSE',
    amount: '8.00',
    trans_date: '2026-05-01',
    trans_time: expect.stringMatching(/^\d\d:\d\d:\d\d$/),
    category_id: '交通',
    category_name: '交通',
    category_icon: 'food',
    account_id: 'wechat',
    account_name: '微信',
    tags: ['加班'],
    notes: '打车',
    images: '["/a","/b"]',
  })
})

test.each([
  ['9', '9'],
  ['.', '0.'],
  ['+', '8.00+'],
  ['Backspace', '8.0'],
] as const)('after the result 8.00 the key %s gives %s', async (key, text) => {
  const entry = begin({}, '5+3')
  await entry.save()
  entry.press(key)
  expect(entry.draft.value.amount).toBe(text)
  entry.press('1')
  expect(entry.draft.value.amount).toBe(`${text}1`)
})

test('two presses book one record', async () => {
  const entry = begin({}, '68')
  const results = await Promise.all([entry.save(), entry.save()])
  expect(results.map(Boolean)).toEqual([true, false])
  expect(createTransaction).toHaveBeenCalledTimes(1)
})

test.each([
  ['', undefined],
  ['0', undefined],
  ['0.004', undefined],
  ['5+', '请核对金额'],
])('the amount "%s" is not booked', async (keys, title) => {
  expect(await begin({}, keys).save()).toBeUndefined()
  expect(createTransaction).not.toHaveBeenCalled()
  expect(alertTitle()).toBe(title)
})

test('a draft is saved in its own book only, by whoever began it', async () => {
  const entry = begin({}, '68')
  ledger.book = 'travel'
  await entry.save()
  expect(alertTitle()).toBe('提示')
  ledger.book = 'home'
  ledger.login = 2
  await entry.save()
  expect(createTransaction).not.toHaveBeenCalled()
  ledger.login = 1
  expect(await entry.save()).toMatchObject({ amount: '68.00' })
})

test('a category that was deleted meanwhile must be chosen anew', async () => {
  const entry = begin({}, '68')
  ledger.categories = ledger.categories.slice(1)
  entry.refreshMetadata()
  await entry.save()
  expect(alertTitle()).toBe('请核对记账资料')
  entry.chooseCategory(entry.categories.value.at(-1)!)
  expect(await entry.save()).toMatchObject({ category_name: '未分类', category_icon: 'tag' })
  expect(vi.mocked(createTransaction).mock.lastCall![0].category_id).toBeUndefined()
})

test('a failed save keeps the draft and can be tried again', async () => {
  const entry = begin({}, '68')
  vi.mocked(createTransaction).mockRejectedValueOnce(new Failure('磁盘已满'))
  expect(await entry.save()).toBeUndefined()
  expect(showAppAlert).toHaveBeenCalledWith('磁盘已满', '错误', '❌')
  expect(await entry.save()).toMatchObject({ amount: '68.00' })
})

test('another type brings its own categories and keeps the account', () => {
  const entry = begin()
  entry.chooseAccount(null)
  entry.chooseType('INCOME')
  expect(entry.category.value.name).toBe('工资')
  ledger.categories = []
  entry.chooseType('EXPENSE')
  expect(entry.categories.value.map(({ name }) => name)).toEqual(['未分类'])
  expect(entry.category.value.name).toBe('未分类')
  entry.refreshMetadata()
  expect(entry.draft.value.account).toBeNull()
})

test('parameters change an open draft, and nothing of it lasts into the next one', async () => {
  const entry = begin({ category: '交通' }, '68')
  await entry.applyParams({ type: 'EXPENSE', category: '餐饮', notes: '面', account_name: '现' })
  expect(entry.draft.value).toMatchObject({ amount: '68', notes: '面', account: { id: 'cash' } })
  expect(entry.category.value.name).toBe('餐饮')
  entry.begin({ amount: 12.5 })
  expect(entry.draft.value).toMatchObject({ amount: '12.5', notes: '', account: { id: 'wechat' } })
})

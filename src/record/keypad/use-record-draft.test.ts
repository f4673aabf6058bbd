/*
 * Drives the draft of the keypad without a component: each test signs in on an emptied device,
 * caches a few categories and accounts, runs the composable in an effect scope, and then types,
 * chooses or switches books. The outcome is read from the draft, the answer of isReady, the global
 * dialog and the row that bookDraft gives. After a change of type the tests await nextTick, since
 * the watcher that fills in defaults runs only then.
 */
import { effectScope, nextTick, type EffectScope } from 'vue'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { answerRequests, emptyDevice, signInHere } from '@/link/test-household'
import { setActiveBook } from '@/storage/active-book'
import { cacheEntryMetadata } from '@/storage/intake'
import { ensureRepositoryReady } from '@/storage/session'
import { cancelDialog, globalDialog } from '@/ui/dialogs/dialogs'
import type { AmountKey } from '../amount/amount-keys'
import { bookDraft } from './record-draft'
import { useRecordDraft, type DraftParams } from './use-record-draft'

const category = (id: string, type = 'EXPENSE') => ({ id, name: id, type, icon_key: 'food' })

/**
 * Owns the watchers and computed values, which here have no component to end them. Stopping it
 * keeps an old draft from reacting to the data of the next test.
 */
let screen: EffectScope

beforeEach(async () => {
  emptyDevice()
  cancelDialog()
  answerRequests({})
  await signInHere()
  // The order matters: 交通 is the first expense category, and so the default when no name is asked
  // for.
  await cacheEntryMetadata('category', [category('交通'), category('餐饮'), category('工资', 'INCOME')])
  await cacheEntryMetadata('account', [
    { id: 'cash', name: '现金' },
    { id: 'wechat', name: '微信' },
  ])
  screen = effectScope()
})
afterEach(() => screen.stop())

/**
 * Keys are pressed character by character, so a named key such as Backspace can't be given here
 * and goes through press.
 */
function begin(params?: DraftParams, keys = '') {
  const entry = screen.run(() => useRecordDraft(params))!
  for (const key of keys) entry.press(key as AmountKey)
  return entry
}

const alertTitle = () => (globalDialog.visible ? globalDialog.title : undefined)

test('a sum is worked out first and booked with the next press', async () => {
  const entry = begin({ date: '2026-05-01', category: '餐饮' }, '5+3')
  Object.assign(entry.draft, { notes: ' 打车 ', tags: ['加班'], receipts: ['/a', '/b'] })
  // The first call only turns 5+3 into 8.00 and answers false; the second finds a finished amount
  // and passes the other checks.
  expect(entry.isReady()).toBe(false)
  expect(entry.draft.amount).toBe('8.00')
  expect(entry.isReady()).toBe(true)
  expect(await bookDraft(entry.draft)).toMatchObject({
    book_id: 'book-1',
    type: 'EXPENSE',
    amount: 8,
    trans_date: '2026-05-01',
    trans_time: expect.stringMatching(/^\d\d:\d\d:\d\d$/),
    category_id: '餐饮',
    category_name: '餐饮',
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
] as const)('after the result 8.00 the key %s gives %s', (key, text) => {
  const entry = begin({}, '5+3')
  entry.isReady()
  entry.press(key)
  expect(entry.draft.amount).toBe(text)
  // The next digit is appended, not begun anew: the mark of a result is gone after one key, so 8.0
  // becomes 8.01.
  entry.press('1')
  expect(entry.draft.amount).toBe(`${text}1`)
})

// Nothing and zero are refused silently; only an unfinished sum raises an alert.
test.each([
  ['', undefined],
  ['0', undefined],
  ['0.004', undefined],
  ['5+', '请核对金额'],
])('the amount "%s" is not booked', (keys, title) => {
  expect(begin({}, keys).isReady()).toBe(false)
  expect(alertTitle()).toBe(title)
})

test('a draft is saved in its own book only, by whoever began it', async () => {
  const entry = begin({}, '68')
  const offered = entry.categories.value
  // The user is in both books here, so the message asks to switch back. Once book-1 leaves the
  // list, there is nothing to switch back to and the other message appears.
  localStorage.setItem('cq_cached_books:u:user-1', '[{"id":"book-1"}, {"id":"book-2"}]')
  setActiveBook('book-2')
  await nextTick()
  expect(entry.isReady()).toBe(false)
  expect(globalDialog.message).toContain('请切回原账本再保存')
  localStorage.setItem('cq_cached_books:u:user-1', '[{"id":"book-2"}]')
  expect(entry.isReady()).toBe(false)
  expect(globalDialog.message).toContain('您已不在原来的账本中')
  expect(entry.categories.value).toEqual(offered)
  setActiveBook('book-1')
  expect(entry.isReady()).toBe(true)
  await ensureRepositoryReady()
  // A new token for the same user leaves the owner equal; another user does not.
  await signInHere({ token: 'signed in again' })
  expect(entry.isReady()).toBe(true)
  await signInHere({ userId: 'user-2', token: 'token-2' })
  expect(entry.isReady()).toBe(false)
})

test('a category that was deleted meanwhile must be chosen anew', async () => {
  const entry = begin({}, '68')
  expect(entry.category.value.name).toBe('交通')
  await cacheEntryMetadata('category', [category('餐饮')])
  await nextTick()
  expect(entry.isReady()).toBe(false)
  expect(alertTitle()).toBe('请核对记账资料')
  // The last entry is the uncategorised one, which is offered even though the ledger has no such
  // row.
  entry.chooseCategory(entry.categories.value.at(-1)!)
  expect(entry.isReady()).toBe(true)
  expect(await bookDraft(entry.draft)).toMatchObject({ category_name: '未分类', category_icon: 'tag' })
})

test('another type brings its own categories and keeps the account', async () => {
  const entry = begin()
  // Null chosen by hand must not be replaced by a default when the type changes.
  entry.chooseAccount(null)
  entry.chooseType('INCOME')
  await nextTick()
  expect(entry.category.value.name).toBe('工资')
  await cacheEntryMetadata('category', [])
  entry.chooseType('EXPENSE')
  await nextTick()
  expect(entry.categories.value.map(({ name }) => name)).toEqual(['未分类'])
  expect(entry.category.value.name).toBe('未分类')
  expect(entry.draft.account).toBeNull()
})

test('parameters change an open draft', () => {
  const entry = begin({ category: '餐饮', amount: 12.5 })
  expect(entry.draft).toMatchObject({ amount: '12.5', notes: '', account: { id: 'wechat' } })
  // No amount is named, so 12.5 stays, and 现 is enough to find 现金.
  entry.applyParams({ type: 'EXPENSE', category: '交通', notes: '面', account_name: '现' })
  expect(entry.draft).toMatchObject({ amount: '12.5', notes: '面', account: { id: 'cash' } })
  expect(entry.category.value.name).toBe('交通')
})

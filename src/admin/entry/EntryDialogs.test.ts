import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { formatLocalDate } from '@/ledger/calendar'
import { refreshBooks } from '@/link/books/books'
import { syncNow } from '@/link/sync/sync-engine'
import { answerRequests, emptyDevice, signInHere } from '@/link/test-household'
import { cacheEntryMetadata } from '@/storage/intake'
import { listBookRows } from '@/storage/views'
import { cancelDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { useBookChoice } from '../books/use-book-choice'
import { mountInConsole } from '../test-console'
import EntryDialogs from './EntryDialogs.vue'
import { useEntry } from './use-entry'

vi.mock('@/link/sync/sync-engine', () => ({ syncNow: vi.fn() }))

let dialogs: VueWrapper
let entry: ReturnType<typeof useEntry>

beforeEach(async () => {
  emptyDevice()
  cancelDialog()
  answerRequests({ 'GET /api/books': [{ id: 'book-1', name: '管家的账本', currency: 'CNY' }] })
  await signInHere()
  await refreshBooks()
  const category = { icon_key: 'food', type: 'EXPENSE' as const }
  const categories = [
    { ...category, id: 'food', name: '餐饮' },
    { ...category, id: 'salary', name: '工资', type: 'INCOME' as const },
  ]
  await cacheEntryMetadata('category', categories, 0, 0)
  await cacheEntryMetadata('account', [{ id: 'cash', name: '现金' }], 0, 0)
  dialogs = mountInConsole(
    defineComponent(() => {
      entry = useEntry()
      // The operator looks at a family's book.
      useBookChoice().selectedBook.value = { id: 'ours', name: '家庭账本' }
      return () => h(EntryDialogs)
    }),
  )
  entry.showCreateTxModal.value = true
  await vi.waitFor(() => expect(save()).not.toHaveProperty('disabled', true))
})
afterEach(() => dialogs.unmount())

const field = (label: string) =>
  dialogs
    .findAll('label')
    .find((one) => one.text().includes(label))!
    .find('input')
const save = () => dialogs.find('[type=submit]').element

async function record(amount: string) {
  await field('发生金额').setValue(amount)
  await field('备注摘要').setValue('noodles')
  await dialogs.find('form').trigger('submit')
  await vi.waitFor(() => expect(globalDialog.visible).toBe(true))
}

test.each([
  [true, '记账成功'],
  [false, '尚未同步'],
])(
  'a record lands in the own book of the operator, whichever is looked at; sent %s it is told as %s',
  async (isSent, title) => {
    vi.mocked(syncNow).mockResolvedValue(isSent)
    expect(dialogs.text()).toContain('您在前台打开的账本「管家的账本」')
    await record('12.5')
    expect(globalDialog).toMatchObject({ title, message: expect.stringContaining('管家的账本') })
    expect(listBookRows('book-1')).toMatchObject([
      {
        amount: 12.5,
        trans_date: formatLocalDate(),
        category_name: '餐饮',
        account_name: '现金',
        notes: 'noodles',
      },
    ])
    expect(entry.showCreateTxModal.value).toBe(false)
  },
)

test('what was typed wrong stays, and the next record begins with the same choices', async () => {
  vi.mocked(syncNow).mockResolvedValue(true)
  for (const [amount, reason] of [
    ['0', '请输入正确的记账金额'],
    ['12.345', '金额最多支持 2 位小数'],
  ] as const) {
    await record(amount)
    expect(globalDialog.message).toBe(reason)
    expect(field('发生金额').element.value).toBe(amount)
    cancelDialog()
  }
  expect(listBookRows('book-1')).toEqual([])

  await dialogs
    .findAll('button')
    .find((one) => one.text() === '收入')!
    .trigger('click')
  await field('消费日期').setValue('2026-05-01')
  await record('100')
  expect(listBookRows('book-1')).toMatchObject([{ type: 'INCOME', category_name: '工资' }])

  entry.showCreateTxModal.value = true
  await vi.waitFor(() => expect(field('消费日期').element.value).toBe('2026-05-01'))
  expect(field('发生金额').element.value).toBe('')
  expect(entry.newTxType.value).toBe('INCOME')
})

import { Failure } from '@/base/failure'
import { flushPromises, mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { nextTurn } from '@/base/slices'
import type { TransactionRow } from '@/ledger/types'
import { loadBookList } from '@/link/books/books'
import { createTransaction, deleteTransaction, updateTransaction } from '@/link/records/entries'
import { installLink } from '@/link/install'
import { loadMonthBill } from '@/link/records/month-views'
import { answerRequests, downloadBook, emptyDevice, later, signInHere, until } from '@/link/test-household'
import { setActiveBook } from '@/storage/active-book'
import { resetRepositorySession } from '@/storage/session'
import { listAllRows } from '@/storage/views'
import { confirmDialog, globalDialog } from '@/ui/dialogs/dialogs'
import DetailView from './DetailView.vue'

vi.mock('@/link/records/entries', async (original) => {
  const entries = await original<typeof import('@/link/records/entries')>()
  return { ...entries, deleteTransaction: vi.fn(entries.deleteTransaction) }
})

const books = [
  { id: 'book-1', name: '家', currency: 'CNY', is_default: 1 },
  { id: 'book-2', name: '店', currency: 'JPY' },
  { id: 'book-3', name: '海湾之行', currency: 'KWD' },
]

let view: VueWrapper<InstanceType<typeof DetailView>>

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-01-15T12:00:00+08:00') })
  emptyDevice()
  await signInHere()
  for (const { id } of [...books].reverse()) {
    setActiveBook(id)
    await downloadBook()
  }
  serve()
})

afterEach(() => {
  view?.unmount()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

/** A server that knows the months given, or answers when it likes. */
function serve(months: Record<string, TransactionRow[] | Promise<TransactionRow[]>> = {}) {
  return answerRequests({
    'GET /api/books': books,
    'GET /api/transactions/month': async ({ query }: { query: Record<string, string> }) => ({
      days: [{ items: (await months[query.year_month!]) ?? [] }],
    }),
  })
}

const spend = (notes: string, amount: number, trans_date = '2027-01-15') =>
  createTransaction({ type: 'EXPENSE', amount, trans_date, notes })

const onServer = (notes: string, amount: number, trans_date: string): TransactionRow => ({
  id: `server-${notes}`,
  book_id: 'book-1',
  type: 'EXPENSE',
  currency: 'CNY',
  amount,
  amount_minor: amount * 100,
  trans_date,
  trans_time: '08:00:00',
  notes,
  version: 1,
})

async function open() {
  view = mount(DetailView, { attachTo: document.body })
  // Before the ledger has been read, the list is drawn in the second turn.
  await nextTurn()
  await nextTurn()
}

const shown = () => view.findAll('[role=listitem] .font-bold .truncate').map((title) => title.text())
const spent = () => view.findAll('dd')[1]!.text()

/** Lets the server tell its records of January, and waits until the ledger has taken them in. */
async function settle(reply: ReturnType<typeof later<TransactionRow[]>>, records: TransactionRow[]) {
  const taken = loadMonthBill('2027-01')
  reply.settle(records)
  await taken
  await nextTick()
}

const isOffered = (month: string) => until(() => view.text().includes(`上滑或点击加载 ${month} 账单`))

async function loadOlderMonth() {
  const more = view.findAll('button').find((button) => button.text().startsWith('上滑'))
  await more!.trigger('click')
  await until(() => !view.text().includes('正在加载'))
}

test('the records of the device show at once, and those of the server follow', async () => {
  await spend('火锅', 68)
  const reply = later<TransactionRow[]>()
  serve({ '2027-01': reply.promise })
  await open()
  expect([shown(), spent()]).toEqual([['火锅'], '68.00'])

  reply.settle([onServer('地铁', 18, '2027-01-14')])
  await until(() => shown().length === 2)
  expect([shown(), spent()]).toEqual([['火锅', '地铁'], '86.00'])
})

test('a record saved while the server is thinking stays in the list', async () => {
  const reply = later<TransactionRow[]>()
  serve({ '2027-01': reply.promise })
  await open()
  const row = await spend('奶茶', 15)
  void view.vm.handleTransactionSaved(row, true)
  await settle(reply, [])
  expect([shown(), spent()]).toEqual([['奶茶'], '15.00'])
})

test('saving a record of another month leads there; the late answer for the former month is dropped', async () => {
  const january = later<TransactionRow[]>()
  serve({ '2027-01': january.promise })
  await open()
  const row = await spend('年货', 300, '2026-12-30')
  void view.vm.handleTransactionSaved(row, true)
  await settle(january, [onServer('地铁', 18, '2027-01-14')])
  expect([shown(), spent()]).toEqual([['年货'], '300.00'])
  expect(view.text()).toContain('2026年')
})

test('another book starts another list, in its own currency, without a network too', async () => {
  await spend('火锅', 68)
  await loadBookList()
  await open()
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  setActiveBook('book-2')
  await until(() => view.text().includes('本月还没有记账哦'))
  expect(spent()).toBe('0')
})

test('older months follow below, and the list ends where the records begin', async () => {
  await spend('火锅', 68)
  serve({ '2026-11': [onServer('旅行', 900, '2026-11-02')] })
  await spend('旧账', 1, '2026-11-20')
  await open()
  await isOffered('2026年12月')
  await loadOlderMonth()
  await loadOlderMonth()
  await until(() => shown().length === 3)
  expect(shown()).toEqual(['火锅', '旧账', '旅行'])
  await loadOlderMonth()
  expect(view.text()).toContain('已到达最早记账月份')
  expect(spent()).toBe('68.00')
})

test('a book without records has no older months', async () => {
  await open()
  await until(() => view.text().includes('本月还没有记账哦'))
  expect(view.text()).not.toContain('及更早账单')
})

describe('older months', () => {
  beforeEach(async () => {
    await spend('火锅', 68)
    await spend('机票', 900, '2026-12-02')
  })

  test('that the device holds show without waiting for the server', async () => {
    serve({ '2026-12': later<TransactionRow[]>().promise })
    await open()
    await isOffered('2026年12月')
    await loadOlderMonth()
    expect([shown(), spent()]).toEqual([['火锅', '机票'], '68.00'])
  })

  test('without records show those that they are given later', async () => {
    await spend('旧账', 5, '2026-10-02')
    await open()
    await isOffered('2026年12月')
    for (const _ of ['十二月', '十一月', '十月']) await loadOlderMonth()
    await spend('月饼', 30, '2026-11-24')
    await until(() => shown().length === 4)
    expect([shown(), spent()]).toEqual([['火锅', '机票', '月饼', '旧账'], '68.00'])
  })

  test('that arrive after the end was reached can be reached, too', async () => {
    await open()
    await isOffered('2026年12月')
    await loadOlderMonth()
    await loadOlderMonth()
    expect(view.text()).toContain('已到达最早记账月份')
    await spend('旧账', 5, '2025-03-01')
    await isOffered('2026年10月')
  })

  test('of one list hold up no other', async () => {
    serve({ '2026-11': later<TransactionRow[]>().promise })
    await open()
    await isOffered('2026年12月')
    await view.vm.setTargetYearMonth('2026-12')
    void loadOlderMonth()
    await until(() => view.text().includes('正在加载 11月'))
    await view.vm.setTargetYearMonth('2027-01')
    await isOffered('2026年12月')
  })

  test('are those of the book that is shown', async () => {
    await open()
    await isOffered('2026年12月')
    vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
    view.vm.showMonthPicker = true
    await until(() => view.findAll('[title=有账单]').length === 1)
    setActiveBook('book-2')
    await until(() => view.findAll('[title=有账单]').length === 0)
  })
})

const remove = async (notes: string) => {
  const row = view.findAll('[role=listitem]').find((item) => item.text().includes(notes))!
  await row.get('[title=删除该笔记账]').trigger('click')
}

describe('deleting a record', () => {
  beforeEach(async () => {
    await spend('火锅', 68.1)
    await spend('地铁', 18.2)
    await spend('旧账', 500, '2026-12-20')
    await open()
    await loadOlderMonth()
    await until(() => shown().length === 3)
  })

  test('leaves the totals of the chosen month, whatever stands below', async () => {
    const reply = later()
    vi.mocked(deleteTransaction).mockImplementationOnce(() => reply.promise as never)
    await remove('火锅')
    expect(globalDialog.message).toBe(
      '确定删除该笔 「火锅」 ¥68.10 的记账流水吗？30 天内可在「数据恢复」中找回。',
    )
    confirmDialog()
    await until(() => shown().length === 2)
    expect([shown(), spent()]).toEqual([['地铁', '旧账'], '18.20'])
  })

  test('that fails brings it back at once and says why', async () => {
    vi.mocked(deleteTransaction).mockRejectedValueOnce(new Failure('磁盘已满'))
    await remove('火锅')
    confirmDialog()
    await until(() => globalDialog.title === '删除失败')
    expect(globalDialog.message).toBe('磁盘已满')
    expect([[...shown()].sort(), spent()]).toEqual([['地铁', '旧账', '火锅'].sort(), '86.30'])
    confirmDialog()
  })

  test('asks for it by the name that the list shows, in the money of its book', async () => {
    setActiveBook('book-3')
    await spend('', 1.234)
    await until(() => spent() === '1.234')
    await remove('日常消费')
    expect(globalDialog.message).toContain('「日常消费」 KWD 1.234 的')
    confirmDialog()
    await until(() => spent() === '0.000')
    confirmDialog()
  })

  test('is dropped when the book has changed before the answer', async () => {
    vi.mocked(deleteTransaction).mockClear()
    await remove('火锅')
    setActiveBook('book-2')
    confirmDialog()
    await flushPromises()
    expect(deleteTransaction).not.toHaveBeenCalled()
  })
})

const showAs = (state: DocumentVisibilityState) => {
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(state)
  document.dispatchEvent(new Event('visibilitychange'))
}

/** The page is left, and opened again later. */
function leave() {
  const uninstall = installLink()
  showAs('hidden')
  uninstall()
  showAs('visible')
}

test('nobody reads that the month is empty, or what it comes to, before the whole book has come', async () => {
  await signInHere({ userId: 'user-2', token: 'token-2' })
  await open()
  await until(() => view.text().includes('正在取回您的账本…'))
  await spend('新手机贴膜', 25)
  await until(() => shown().length === 1)
  expect(spent()).toBe('—')
  expect(view.text()).not.toContain('本月还没有记账哦')

  await downloadBook()
  await until(() => spent() === '25.00')
  expect(view.text()).not.toContain('正在取回')
})

describe('until the ledger has been read', () => {
  beforeEach(async () => {
    await spend('火锅', 68)
    await spend('地铁', 18, '2027-01-14')
    leave()
  })

  test('the month stands as it was last seen, and what came later follows', async () => {
    await spend('奶茶', 15)
    resetRepositorySession()
    await open()
    expect([shown(), spent()]).toEqual([['火锅', '地铁'], '86.00'])
    await until(() => shown().length === 3)
    expect(spent()).toBe('101.00')
  })

  test.each([
    ['another person', () => signInHere({ userId: 'user-2' })],
    ['another book', () => setActiveBook('book-2')],
    ['another month', () => vi.setSystemTime(new Date('2027-02-01T12:00:00+08:00'))],
  ])('%s does not see it', async (_, change) => {
    await change()
    resetRepositorySession()
    await open()
    expect([shown(), spent()]).toEqual([[], '—'])
    await until(() => !view.text().includes('加载账单流水中'))
    expect(shown()).toEqual([])
  })

  test('a record that is tapped opens as it stands, unless it is gone', async () => {
    const [newest, older] = ['火锅', '地铁'].map((notes) => listAllRows().find((row) => row.notes === notes)!)
    await updateTransaction(newest!.id, { amount: 70 })
    await deleteTransaction(older!.id)
    resetRepositorySession()
    await open()
    for (const row of view.findAll('[role=listitem] > div').reverse()) await row.trigger('click')
    expect(view.vm.showEditTransactionModal).toBe(false)
    await until(() => view.vm.showEditTransactionModal)
    expect(view.vm.editingTransaction).toMatchObject({ id: newest!.id, amount_minor: 7000 })
  })

  test('and when it can not be read, that is told', async () => {
    resetRepositorySession()
    vi.stubGlobal('indexedDB', {
      open: () => {
        throw new Failure('打不开')
      },
    })
    await open()
    await until(() => view.text().includes('本机账目暂时无法读取'))
    expect(shown()).toEqual([])
  })
})

test('whoever returns in a new month finds that month', async () => {
  await spend('火锅', 68)
  await open()
  vi.setSystemTime(new Date('2027-02-01T00:00:01+08:00'))
  window.dispatchEvent(new Event('focus'))
  await nextTick()
  expect(view.get('[title=点击切换月份]').text()).toContain('02')
  expect(shown()).toEqual([])
})

test('hidden amounts hide the totals here and wherever they are asked for', async () => {
  await spend('火锅', 68)
  await open()
  await view.get('[title=隐藏金额]').trigger('click')
  expect([spent(), localStorage.getItem('cq_hide_amount')]).toEqual(['***', '1'])
  expect(view.get('[role=listitem]').text()).toContain('-68.00')
  localStorage.setItem('cq_hide_amount', '0')
  window.dispatchEvent(new Event('hide-amount-changed'))
  await nextTick()
  expect(spent()).toBe('68.00')
})

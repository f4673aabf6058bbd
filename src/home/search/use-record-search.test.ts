import { Failure } from '@/base/failure'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, type EffectScope } from 'vue'
import type { TransactionRow } from '@/ledger/types'
import { searchTransactions, type SearchFilters, type SearchPage } from '@/link/records/search'
import { tellChange } from '@/storage/live'
import { forget } from '@/ui/outlast'
import { useRecordSearch } from './use-record-search'

const ledger = vi.hoisted(() => ({ bookId: 'home', revision: 1 }))
vi.mock('@/storage/identity', () => ({
  captureIdentity: () => ({ bookId: ledger.bookId }),
  captureOwner: () => ({ bookId: ledger.bookId }),
  isIdentityCurrent: ({ bookId }: { bookId: string }) => bookId === ledger.bookId,
}))
vi.mock('@/storage/session', () => ({ getRepositoryRevision: () => ledger.revision }))
vi.mock('@/link/records/search', () => ({ searchTransactions: vi.fn() }))

interface Question {
  filters: SearchFilters
  signal: AbortSignal
  answer(page: Partial<SearchPage>): Promise<unknown>
  fail(error: Error): Promise<unknown>
}

const questions: Question[] = []
let scope: EffectScope
let search: ReturnType<typeof useRecordSearch>

beforeEach(async () => {
  vi.useFakeTimers()
  questions.length = 0
  Object.assign(ledger, { bookId: 'home', revision: 1 })
  vi.mocked(searchTransactions).mockImplementation(
    (filters, signal) =>
      new Promise((resolve, reject) => {
        questions.push({
          filters,
          signal: signal!,
          answer: (page) => (resolve(pageOf(page)), settled()),
          fail: (error) => (reject(error), settled()),
        })
      }),
  )
  open()
})

afterEach(() => {
  scope.stop()
  forget('search')
  vi.useRealTimers()
})

function open() {
  scope = effectScope()
  search = scope.run(useRecordSearch)!
}

const settled = () => vi.advanceTimersByTimeAsync(0)

function changeLedger(change: Partial<typeof ledger> = { revision: ledger.revision + 1 }) {
  Object.assign(ledger, change)
  tellChange()
  return settled()
}

const record = (id: string, trans_date = '2027-01-05'): TransactionRow => ({
  id,
  book_id: 'home',
  type: 'EXPENSE',
  amount: 1,
  amount_minor: 100,
  trans_date,
})

const daysOf = (...items: TransactionRow[]) => [{ items }] as SearchPage['days']

const pageOf = (page: Partial<SearchPage>): SearchPage => ({
  days: [],
  total_count: 3,
  expense_count: 3,
  income_count: 0,
  total_expense: '3.00',
  total_income: '0.00',
  has_more: false,
  currency: 'CNY',
  source: 'local',
  revision: '1',
  ...page,
})

const last = () => questions.at(-1)!
const shown = () => search.found.value.days.map(({ items }) => items.map(({ id }) => id).join(' '))

test('only the newest question is answered', async () => {
  search.change({ type: 'INCOME' })
  await settled()
  const [all, income] = questions
  expect([all!.signal.aborted, income!.filters.type]).toEqual([true, 'INCOME'])
  await income!.answer({ days: daysOf(record('salary')) })
  await all!.answer({ days: daysOf(record('lunch')) })
  expect(shown()).toEqual(['salary'])
  expect(search.busy.value).toBe(false)
})

test('while someone types nothing is asked, and nothing of the former answer is shown', async () => {
  await last().answer({ days: daysOf(record('lunch')) })
  for (const text of ['火', '火锅']) {
    search.text.value = text
    await changeLedger()
    await vi.advanceTimersByTimeAsync(200)
  }
  expect([questions.length, shown(), search.busy.value]).toEqual([1, [], true])
  await vi.advanceTimersByTimeAsync(50)
  expect(last().filters.keyword).toBe('火锅')
})

test('a day that goes on stays one day, and a record that comes again is listed once', async () => {
  await last().answer({ days: daysOf(record('a'), record('b')), has_more: true, next_cursor: 'after b' })
  search.loadMore()
  search.loadMore()
  expect(questions).toHaveLength(2)
  expect(last().filters).toMatchObject({ page: 2, cursor: 'after b' })
  await last().answer({ days: daysOf(record('b'), record('c'), record('old', '2026-12-31')) })
  expect(shown()).toEqual(['c b a', 'old'])
  expect(search.found.value.days[0]!.total_expense).toBe(3)
  search.loadMore()
  expect(questions).toHaveLength(2)
})

test('pages of two states of the ledger are never mixed', async () => {
  await last().answer({ days: daysOf(record('a')), has_more: true })
  search.loadMore()
  await last().answer({ days: daysOf(record('b')), revision: '2' })
  expect(shown()).toEqual(['a'])
  expect(last().filters.page).toBe(1)
  await last().answer({ days: daysOf(record('new'), record('a')), revision: '2' })
  expect(shown()).toEqual(['new a'])
})

test('a change of the ledger asks again; the list moves only when its records did', async () => {
  await last().answer({ days: daysOf(record('a')), has_more: true })
  search.loadMore()
  await last().answer({ days: daysOf(record('b')) })
  await changeLedger()
  await last().answer({ days: daysOf(record('a')), has_more: true })
  expect(shown()).toEqual(['b a'])
  await changeLedger()
  await last().answer({ days: daysOf(record('c')), revision: '2' })
  expect(shown()).toEqual(['c'])
})

test('records that change under a running search start it again', async () => {
  const early = last()
  await changeLedger()
  await early.fail(new DOMException('搜索范围或账目已改变，请重新搜索', 'AbortError'))
  expect([questions.length, search.error.value]).toEqual([2, ''])
})

test('another book empties the list at once', async () => {
  await last().answer({ days: daysOf(record('a')), has_more: true })
  search.loadMore()
  const late = last()
  await changeLedger({ bookId: 'shop' })
  await late.answer({ days: daysOf(record('b')) })
  expect([shown(), questions.length]).toEqual([[], 3])
})

test('a range of one’s own begins with its first day, and further pages keep to the question', async () => {
  await last().answer({ days: daysOf(record('a')), has_more: true })
  search.chooseRange('CUSTOM')
  expect(shown()).toEqual(['a'])
  search.loadMore()
  expect(last().filters.start_date).toBe('')
  search.change({ start: '2027-01-01' })
  await settled()
  expect(last().filters).toMatchObject({ start_date: '2027-01-01', page: 1 })
})

test('a failure is told, keeps what is listed, and ends the paging', async () => {
  await last().answer({ days: daysOf(record('a')), has_more: true })
  search.loadMore()
  await last().fail(new Failure('无法查询云端历史，本机搜索仍可用'))
  search.loadMore()
  expect([search.error.value, shown(), questions.length]).toEqual([
    '无法查询云端历史，本机搜索仍可用',
    ['a'],
    2,
  ])
})

test('every opening searches the device again, with the former words', async () => {
  search.change({ source: 'cloud', text: '旅行' })
  await settled()
  const cloud = last()
  scope.stop()
  expect(cloud.signal.aborted).toBe(true)
  open()
  expect(last().filters).toMatchObject({ source: 'local', keyword: '旅行' })
})

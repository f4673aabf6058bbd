import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setActiveBook } from '@/storage/active-book'
import { createTransaction, deleteTransaction } from './entries'
import { searchTransactions } from './search'
import { answerRequests, emptyDevice, refusal, signInHere } from '../test-household'

beforeEach(async () => {
  emptyDevice()
  await signInHere()
  answerRequests({})
})
afterEach(() => vi.restoreAllMocks())

const spend = (notes: string, amount = 1) =>
  createTransaction({ type: 'EXPENSE', amount, trans_date: '2027-01-05', notes })

const find = async (keyword: string) => {
  const { days } = await searchTransactions({ keyword })
  return days.flatMap(({ items }) => items.map(({ notes }) => notes))
}

test('the device finds its records at once, also those that wait, and those of one book only', async () => {
  await spend('火锅', 68)
  const gone = await spend('火锅底料')
  expect(await find('火锅')).toHaveLength(2)
  await deleteTransaction(gone.id)
  await spend('小火锅')
  expect(new Set(await find('火锅'))).toEqual(new Set(['小火锅', '火锅']))
  setActiveBook('book-2')
  expect(await find('火锅')).toEqual([])
})

test('the server is asked for what was chosen, and its exact totals count', async () => {
  const sent = answerRequests({
    'GET /api/transactions/search': {
      data: { days: [], total_expense: 0.3, total_expense_decimal: '0.30', total_income: 0 },
    },
  })
  const filters = {
    keyword: '火锅 & 面',
    tag: '',
    type: 'ALL',
    page: 2,
    cursor: 'c',
    source: 'cloud',
  } as const
  expect(await searchTransactions(filters)).toMatchObject({
    total_expense: '0.30',
    total_income: 0,
    source: 'cloud',
  })
  expect(sent[0]!.query).toEqual({
    cursor_mode: 'true',
    keyword: '火锅 & 面',
    type: 'ALL',
    cursor: 'c',
    book_id: 'book-1',
  })
})

test.each([
  [
    'the server refuses',
    () => refusal(400, { detail: '开始日期不能晚于结束日期' }),
    '开始日期不能晚于结束日期',
  ],
  ['the server gives no reason', () => refusal(400), '无法查询云端历史，本机搜索仍可用'],
  [
    'there is no network',
    () => {
      throw new TypeError('Failed to fetch')
    },
    '无法查询云端历史，本机搜索仍可用',
  ],
  [
    'another page answers in place of the server',
    () => new Response('<html>请登录无线网络</html>'),
    '无法查询云端历史，本机搜索仍可用',
  ],
])('when %s, that is said in Chinese', async (_, answer, message) => {
  answerRequests({ 'GET /api/transactions/search': answer })
  await expect(searchTransactions({ source: 'cloud' })).rejects.toThrow(message)
})

test('a question that was withdrawn is withdrawn from the server too', async () => {
  const typing = new AbortController()
  const sent = answerRequests({
    'GET /api/transactions/search': ({ signal }: { signal: AbortSignal }) =>
      new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason))),
  })
  const search = searchTransactions({ source: 'cloud' }, typing.signal)
  await vi.waitFor(() => expect(sent).toHaveLength(1))
  typing.abort()
  await expect(search).rejects.toMatchObject({ name: 'AbortError' })
})

import { afterEach, expect, test, vi } from 'vitest'
import { DAY_MS } from '@/ledger/dates'
import { NewBook } from '@/protocol/books'
import { BudgetAdjustRequest } from '@/protocol/budgets'
import { MonthQuestion } from '@/protocol/records'
import { openDatabase } from '../database/database'
import { startHousehold } from '../testing/household'
import { serve, type App } from './serve'

const household = await startHousehold()
const mother = await household.register()
const child = await household.register()

afterEach(() => void vi.useRealTimers())

const period = { period_type: 'YEAR', year: 2026 }
const bill = { book_id: mother.bookId, merchant_name: '宽带', amount: 99, cadence: 'MONTHLY' }
const invitation = { default_role: 'editor', is_settlement_participant: 1, max_uses: 1, expire_days: 7 }
const inBook = (address: string) => `${address}${address.includes('?') ? '&' : '?'}book_id=${mother.bookId}`
const budgets = `/api/budgets/summary?period_type=YEAR&year=2026`

test.each<[string, object, seen: string, (answer: any) => unknown]>([
  ['/api/books', { name: '旅行' }, '/api/books', (books) => books.length],
  ['/api/v1/subscriptions', bill, '/api/v1/subscriptions', ({ total }) => total],
  ['/api/budgets/adjust', { ...period, delta: '100' }, budgets, (sums) => sums.overall_total_budget],
  ['/api/v1/quick-record', { text: '打车 23.5' }, '/api/transactions/search', ({ data }) => data.total_count],
  [`/api/books/${mother.bookId}/invitations`, invitation, '', String],
])('%s is done once, however often its answer is lost', async (path, body, seen, measure) => {
  const look = async () => seen && measure((await mother.get(inBook(seen))).body)
  const press = (key?: string) =>
    mother.post(inBook(path), body, key === undefined ? {} : { 'idempotency-key': key })

  const before = await look()
  const first = await press(path)
  const after = await look()
  const again = await press(path)
  expect([first.status, again.status, again.body]).toEqual([200, 200, first.body])
  expect(await look()).toEqual(after)
  if (seen) expect(after).not.toEqual(before)

  // Other programs send no key, and mean each of their requests.
  await press()
  if (seen) expect(await look()).not.toEqual(after)
})

test('a key is for one deed of one person', async () => {
  const create = (person: typeof mother, name: string) =>
    person.post('/api/books', { name }, { 'idempotency-key': 'one' })
  const { body } = await create(mother, '东京')
  expect((await create(child, '东京')).body.id).not.toBe(body.id)
  expect(await create(mother, '京都')).toMatchObject({
    status: 409,
    body: { detail: '内容已经变化，请重新提交' },
  })

  const refused = await create(mother, '')
  expect(refused.status).toBe(422)
})

test('a refusal is not kept, and an answer for some days only', async () => {
  const adjust = (delta: string) =>
    mother.post(
      `/api/budgets/adjust?book_id=${mother.bookId}`,
      { ...period, delta },
      { 'idempotency-key': 'later' },
    )
  expect((await adjust('much')).status).toBe(422)
  expect((await adjust('5')).status).toBe(200)

  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 8 * DAY_MS })
  await mother.post('/api/books', { name: '冬天' }, { 'idempotency-key': 'winter' })
  const database = openDatabase(household.dataFolder)
  expect(database.all('SELECT key FROM answered_requests')).toEqual([{ key: 'winter' }])
  database.close()
})

/** The type check fails if the compiler takes one of these. */
export function wrongRoutes(app: App) {
  // @ts-expect-error There is no such request.
  serve(app, 'GET /api/nothing', {}, () => ({}))
  // @ts-expect-error It takes a right in the book.
  serve(app, 'GET /api/transactions/deleted', {}, () => ({ data: [] }))
  // @ts-expect-error It is about no book.
  serve(app, 'GET /api/books', { needs: 'view' }, () => [])
  // @ts-expect-error The month is not described.
  serve(app, 'GET /api/transactions/month', { needs: 'view' }, () => ({ year_month: '', days: [] }))
  // @ts-expect-error A title is not described like a book.
  serve(app, 'POST /api/invoices', { takes: NewBook }, () => ({ message: '' }))
  // @ts-expect-error It must not be done twice.
  serve(app, 'POST /api/budgets/adjust', { needs: 'edit', takes: BudgetAdjustRequest }, () => CHANGED)
  // @ts-expect-error That is no answer.
  serve(app, 'GET /api/transactions/month', { needs: 'view', asks: MonthQuestion }, () => [])
}
const CHANGED = { status: 'ok', observed_seq: 1 } as const

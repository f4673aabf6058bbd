import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { answerRequests, emptyDevice, refusal, signInHere, type SentRequest } from '@/link/test-household'
import AdminBookSwitcher from '../books/AdminBookSwitcher.vue'
import { provideBooks } from '../books/use-books'
import { mountInConsole } from '../test-console'
import CockpitPage from './CockpitPage.vue'

const BOOKS = [
  { id: 'home', name: 'Home', owner_username: '138****0001', tx_count: 2, is_collab: true, member_count: 3 },
  { id: 'tokyo', name: 'Tokyo', owner_username: 'aunt', tx_count: 0, is_collab: false, member_count: 1 },
]

const GUARDED =
  'net_pool coverage_ratio total_turnover total_income total_expense atv daily_expense_avg high_value_tx_count'

const report = ({ query: { currency, book_id } }: SentRequest) => ({
  data: {
    report_currency: currency ?? (book_id === 'tokyo' ? 'JPY' : 'CNY'),
    available_currencies: ['CNY', 'JPY'],
    metrics: {
      ...Object.fromEntries(GUARDED.split(' ').map((name) => [name, '¥ ····'])),
      is_masked: true,
      total_transactions: 87,
    },
  },
})

const Console = defineComponent(() => {
  provideBooks()
  return () => [h(AdminBookSwitcher), h(CockpitPage)]
})

let page: VueWrapper
let sent: SentRequest[]

beforeEach(async () => {
  emptyDevice()
  await signInHere({ userId: 'lin' })
  sent = answerRequests({ 'GET /api/admin/books': { data: BOOKS }, 'GET /api/admin/cockpit': report })
  page = mountInConsole(Console)
  await vi.waitFor(() => expect(page.text()).toContain('共 87 笔'))
})

afterEach(() => page.unmount())

const button = (name: string) => page.findAll('button').find((one) => one.text().includes(name))!
const reportsAskedFor = () => sent.filter(({ path }) => path.endsWith('/cockpit')).map(({ query }) => query)

test('a chosen book is asked for once, in its own currency, and found again among the latest', async () => {
  await page.find('select').setValue('JPY')
  await button('全平台中控').trigger('click')
  await button('Tokyo').trigger('click')
  await vi.waitFor(() => expect(page.text()).toContain('金额仅汇总 JPY 原币'))
  expect(page.text()).toContain('Tokyo 财务监控')
  expect(reportsAskedFor()).toEqual([
    { time_range: 'month' },
    { time_range: 'month', currency: 'JPY' },
    { time_range: 'month', book_id: 'tokyo' },
  ])
  expect(localStorage.getItem('cq_admin_recent_books:u:lin')).toBe('["tokyo"]')
})

test('when the chosen book is gone, all books are shown again', async () => {
  await button('全平台中控').trigger('click')
  await button('Tokyo').trigger('click')
  answerRequests({ 'GET /api/admin/books': { data: BOOKS.slice(0, 1) }, 'GET /api/admin/cockpit': report })
  await button('Tokyo').trigger('click')
  await vi.waitFor(() => expect(page.text()).toContain('全平台财务与运营中控大屏'))
})

test('a report on its way, or none at all, is no finding', async () => {
  answerRequests({ 'GET /api/admin/cockpit': refusal(500, { detail: '服务器出错了，请稍后重试' }) })
  await button('本年').trigger('click')
  expect(page.text()).toContain('正在加载报表…')
  expect(page.text()).not.toMatch(/赤字预警|已锁定/)
  await flushPromises()
  await vi.waitFor(() => expect(page.text()).toContain('服务器出错了'))
  expect(page.text()).not.toMatch(/赤字预警|已锁定/)

  answerRequests({ 'GET /api/admin/cockpit': report })
  await button('重新读取').trigger('click')
  await vi.waitFor(() => expect(page.text()).toContain('财务分析已锁定'))
})

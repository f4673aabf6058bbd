import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setAdminPrivilegeToken } from '@/link/login/privileges'
import {
  answerRequests,
  emptyDevice,
  later,
  refusal,
  signInHere,
  type SentRequest,
} from '@/link/test-household'
import { mountInConsole } from '../test-console'
import AuditPage from './AuditPage.vue'

const row = (id: string, isMasked: boolean) => ({
  id,
  trans_date: '2027-01-10',
  type: 'EXPENSE',
  category_name: '餐饮',
  category_icon: 'food',
  account_name: '微信',
  amount: isMasked ? '¥ ····' : 1234.5,
  currency: 'CNY',
  notes: isMasked ? '····' : `card **** 8888, note of ${id}`,
  book_id: 'home',
  book_name: 'Home',
})

/** Three pages of one record each. */
function answer({ query, headers }: SentRequest) {
  const is_masked = !headers.has('X-Admin-Privilege-Token')
  const page = Number(query.page)
  const isCounted = query.pagination === 'page'
  const found = {
    is_masked,
    items: [row(`record ${isCounted ? page : (query.cursor ?? 'after 0')}`, is_masked)],
    page,
    has_more: page < 3,
    next_cursor: page < 3 ? `after ${page}` : undefined,
  }
  return { data: isCounted ? { ...found, total: 3, total_is_exact: true, total_pages: 3 } : found }
}

let page: VueWrapper
let sent: SentRequest[]

beforeEach(async () => {
  emptyDevice()
  await signInHere({ userId: 'lin' })
  setAdminPrivilegeToken('clear')
  sent = answerRequests({ 'GET /api/admin/transactions': answer })
  page = mountInConsole(AuditPage)
  await shows('note of record after 0')
})

afterEach(() => {
  page.unmount()
  setAdminPrivilegeToken()
})

const shows = (text: string) => vi.waitFor(() => expect(page.text()).toContain(text))
const press = (name: string) =>
  page
    .findAll('button')
    .find((one) => one.text().includes(name))!
    .trigger('click')
const lastQuery = () => sent.at(-1)!.query

test('one pages on from the last record, back again, and to the end once all are counted', async () => {
  await press('下一页')
  await shows('note of record after 1')
  await press('下一页')
  await shows('note of record after 2')
  await press('下一页')
  await press('上一页')
  await shows('note of record after 1')
  expect(page.text()).not.toContain('末页')

  await press('计算全部数量')
  await shows('共检索到')
  await press('末页')
  await shows('note of record 3')
  expect(page.text()).toContain('第 3 页 · 共 3 条')
})

test('a word counts once it is searched for, and whoever types meanwhile loses no page', async () => {
  const late = later<unknown>()
  sent = answerRequests({ 'GET /api/admin/transactions': () => late.promise })
  await press('刷新')
  expect(page.text()).toContain('加载中...')
  await page.find('input').setValue('noodles')
  late.settle(
    answer({
      query: { page: '3', cursor: 'late' },
      headers: new Headers({ 'X-Admin-Privilege-Token': '1' }),
    } as never),
  )
  await shows('note of record late')
  expect(page.text()).not.toContain('加载中...')
  expect(sent).toHaveLength(1)

  sent = answerRequests({ 'GET /api/admin/transactions': answer })
  await page.find('form').trigger('submit')
  await vi.waitFor(() => expect(lastQuery()).toMatchObject({ keyword: 'noodles', page: '1' }))
})

test('a lock takes the notes and the word that was looked for', async () => {
  await page.find('input').setValue('noodles')
  await page.find('form').trigger('submit')
  await vi.waitFor(() => expect(lastQuery().keyword).toBe('noodles'))
  await shows('note of')

  setAdminPrivilegeToken()
  await page.vm.$nextTick()
  expect(page.text()).not.toMatch(/note of|1,234/)
  await shows('财务金额与备注已锁定')
  await vi.waitFor(() => expect(lastQuery().keyword).toBeUndefined())
  expect(page.find('input').element).toMatchObject({ value: '', disabled: true })
})

test('records that could not be read are not counted as none', async () => {
  answerRequests({ 'GET /api/admin/transactions': refusal(500, { detail: '服务器出错了' }) })
  setAdminPrivilegeToken()
  await shows('服务器出错了')
  expect(page.text()).not.toContain('已浏览')
})

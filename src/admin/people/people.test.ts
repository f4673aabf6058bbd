/*
 * Follows an operator from the list of users to the month of one person and back. `Console` stands
 * in for the frame and swaps the two pages by `place`, so the way between them runs through the
 * real navigation. The faked list names each person after the page asked for, which lets the shown
 * text tell which page is open.
 */
import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { formatLocalMonth } from '@/ledger/calendar'
import { monthAfter } from '@/ledger/dates'
import {
  answerRequests,
  emptyDevice,
  later,
  refusal,
  signInHere,
  type SentRequest,
} from '@/link/test-household'
import { provideBooks } from '../books/use-books'
import { mountInConsole } from '../test-console'
import { useNavigation } from '../use-navigation'
import UserPage from './UserPage.vue'
import UsersPage from './UsersPage.vue'

const person = (id: string) => ({
  id,
  username: `name of ${id}`,
  nickname: '',
  role: 'user',
  status: 1,
  book_count: 1,
  tx_count: 3,
  total_spent: '¥ ····',
  ai_points: 0,
  points: 0,
  book_id: 'home',
})

const people = ({ query }: SentRequest) => ({
  data: { items: [person(`number ${query.page}`)], total: 3, page: Number(query.page), total_pages: 3 },
})

const record = (index: number) => ({
  id: String(index),
  type: 'EXPENSE',
  category_name: '餐饮',
  notes: `meal ${index}`,
  trans_date: '2027-01-10',
  account_name: '微信',
  amount: index,
  currency: 'CNY',
})

/**
 * 25 records fill pages of ten, ten and five, so the third page has to show five rows and end with
 * `meal 25`.
 */
const dashboard = {
  data: {
    user: person('number 2'),
    overview: {
      currency: 'CNY',
      month_balance: 4321,
      month_income: 0,
      month_expense: 0,
      recent_transactions: Array.from({ length: 25 }, (_, index) => record(index + 1)),
      categories_breakdown: [],
    },
  },
}

const Console = defineComponent(() => {
  provideBooks()
  const { place, openings } = useNavigation()
  place.value = { page: 'users' }
  provideBooks()
  // A new value of `openings` is a new key, so the list is built afresh and has to find its page
  // again from what was kept.
  return () =>
    place.value.page === 'detail'
      ? h(UserPage, { userId: place.value.userId! })
      : h(UsersPage, { key: openings.value })
})

let page: VueWrapper
let sent: SentRequest[]
/**
 * The id `number 2` holds a space, which the path carries as `%20`.
 */
const DASHBOARD = 'GET /api/admin/users/number%202/dashboard'

beforeEach(async () => {
  emptyDevice()
  await signInHere({ userId: 'lin' })
  sent = answerRequests({ 'GET /api/admin/users/search': people, [DASHBOARD]: dashboard })
  page = mountInConsole(Console)
  await shows('name of number 1')
})

afterEach(() => page.unmount())

const shows = (text: string) => vi.waitFor(() => expect(page.text()).toContain(text))
const button = (name: string) =>
  page.findAll('button').find((one) => (one.attributes('title') ?? one.text()).includes(name))!
const press = (name: string) => button(name).trigger('click')

test('what is typed is asked for once, when the typing has ended', async () => {
  for (const typed of ['n', 'na', 'nan']) await page.find('input').setValue(typed)
  await vi.waitFor(() => expect(sent.at(-1)!.query).toMatchObject({ keyword: 'nan', page: '1' }))
  // One search from opening the page and one for 'nan'. The steps 'n' and 'na' are never asked
  // for.
  expect(sent.filter(({ path }) => path.endsWith('/search'))).toHaveLength(2)
})

test('the month of a person opens from the list, and leads back to the page that one left', async () => {
  await press('下一页')
  await shows('name of number 2')
  await press('查看用户账本详情')
  await shows('共 25 笔 · 第 1 / 3 页')
  await press('下一页')
  await press('下一页')
  expect(page.findAll('li')).toHaveLength(5)
  expect(page.text()).toContain('meal 25')

  // Holds the month back, so that the state in between can be looked at.
  const late = later<unknown>()
  sent = answerRequests({ 'GET /api/admin/users/search': people, [DASHBOARD]: () => late.promise })
  await press('上一月')
  await shows('正在读取…')
  // Figures of the month before must not stand under the new one while it loads.
  expect(page.text()).not.toMatch(/4,321|meal/)
  // The record is new, so its first entry is the question for the month before the current one.
  expect(sent[0]!.query.month).toBe(monthAfter(formatLocalMonth(), -1))
  // The held answer arrives as a failure, which has to end the waiting with an alert.
  late.settle(refusal(500))
  await vi.waitFor(() => expect(page.find('[role=alert]').exists()).toBe(true))

  await press('返回用户一览')
  // The list opens on page 2, where it was left, and not on page 1.
  await shows('name of number 2')
})

import { mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createTransaction } from '@/link/records/entries'
import { answerRequests, emptyDevice, refusal, signInHere } from '@/link/test-household'
import SearchModal from './SearchModal.vue'

let screen: VueWrapper

beforeEach(async () => {
  emptyDevice()
  await signInHere()
  answerRequests({ 'GET /api/transactions/search': refusal(400, { detail: '云端正在维护' }) })
  await createTransaction({ type: 'EXPENSE', amount: 68, trans_date: '2027-01-05', notes: '火锅' })
  screen = mount(SearchModal, { attachTo: document.body })
  await vi.waitFor(() => expect(screen.text()).toContain('1笔支出: 68.00'))
})

afterEach(() => {
  screen.unmount()
  vi.restoreAllMocks()
})

const press = (name: string) =>
  screen
    .findAll('button')
    .find((button) => button.text() === name)!
    .trigger('click')

const pressEscape = () => document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))

test('Escape leaves the choice of a type first, and the search only then', async () => {
  await press('全部')
  await vi.waitFor(() => expect(document.activeElement?.getAttribute('aria-pressed')).toBe('true'))
  pressEscape()
  await vi.waitFor(() => expect(screen.text()).not.toContain('仅收入'))
  expect(screen.emitted('back')).toBeUndefined()
  pressEscape()
  expect(screen.emitted('back')).toHaveLength(1)
})

test('a failed search is no search without results, and can be tried again', async () => {
  await press('查询云端历史')
  await vi.waitFor(() => expect(screen.get('[role=alert]').text()).toContain('云端正在维护'))
  expect(screen.text()).not.toMatch(/0笔支出|未找到/)
  const empty = { days: [], expense_count: 0, income_count: 0, total_expense: '0', total_income: '0' }
  answerRequests({ 'GET /api/transactions/search': { data: empty } })
  await press('重新搜索')
  await vi.waitFor(() => expect(screen.text()).toContain('未找到符合条件的账单'))
})

test('other words begin at the top of the list', async () => {
  const list = screen.get('[aria-label=找到的账单]').element
  list.scrollTop = 900
  await press('本月')
  await vi.waitFor(() => expect(list.scrollTop).toBe(0))
})

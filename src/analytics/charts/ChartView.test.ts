import { mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AnalyticsReport } from '@/ledger/analytics-report'
import { createTransaction } from '@/link/records/entries'
import {
  answerRequests,
  emptyDevice,
  later,
  refusal,
  signInHere,
  type SentRequest,
} from '@/link/test-household'
import { announce } from '@/platform/events'
import { tellChange } from '@/storage/live'
import { fullTime } from '@/ui/time-ago'
import ChartView from './ChartView.vue'

const reportOf = (total: number): AnalyticsReport => ({
  total_amount: total,
  avg_amount: total / 2,
  ranking: [
    { category_id: 'food', category_name: '餐饮', icon_key: 'food', total_amount: total, percentage: 90 },
    { category_id: '', category_name: '未分类', icon_key: 'other', total_amount: 1, percentage: 10 },
  ],
  trend: [],
})

/** What the server says of the period that begins on a day. It may take its time. */
const answers = new Map<string, AnalyticsReport | Promise<AnalyticsReport>>()
let sent: SentRequest[]
let page: VueWrapper

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-11-03T23:30:00Z') })
  emptyDevice()
  await signInHere()
  answers.clear()
  answers.set('2026-11-01', reportOf(100))
  sent = answerRequests({
    'GET /api/analytics': ({ query }: SentRequest) =>
      answers.get(query.target_date ?? query.start_date ?? ''),
  })
  page = mount(ChartView, { attachTo: document.body })
  await shows('100.00')
})

afterEach(() => {
  page.unmount()
  vi.useRealTimers()
})

const shows = (text: string) => vi.waitFor(() => expect(page.text()).toContain(text))
const press = (name: string) =>
  page
    .findAll('button')
    .find((button) => button.text() === name)!
    .trigger('click')
const chosenTab = () => page.get('[aria-label=周期] [aria-pressed=true]').text()
const lastQuestion = () => {
  const { type, period, target_date, start_date, end_date } = sent.at(-1)!.query
  return [type, period, target_date ?? `${start_date} ${end_date}`].join(' ')
}

test('a period seen before shows at once, a new one never under the figures of another', async () => {
  const october = later<AnalyticsReport>()
  answers.set('2026-10-01', october.promise)
  await press('10月')
  expect(page.text()).not.toContain('100.00')
  await press('11月')
  expect(page.text()).toContain('100.00')
  october.settle(reportOf(777))
  await vi.waitFor(() => expect(Object.keys(localStorage).join()).toContain('2026-10-01'))
  expect(page.text()).toContain('100.00')
  await press('10月')
  expect(page.text()).toContain('777.00')
})

test('figures that the server could not renew say as of when they are', async () => {
  expect(page.text()).not.toContain('截至')
  vi.setSystemTime(new Date('2026-11-04T09:00:00Z'))
  answerRequests({ 'GET /api/analytics': refusal(500) })
  announce('sync:completed')
  await shows(`截至 ${fullTime('2026-11-03T23:30:00Z')}`)
  expect(page.text()).toContain('100.00')

  answerRequests({ 'GET /api/analytics': reportOf(180) })
  announce('sync:completed')
  await shows('180.00')
  await vi.waitFor(() => expect(page.text()).not.toContain('截至'))
})

test.each([
  ['周', 'EXPENSE week 2026-11-02'],
  ['日', 'EXPENSE day 2026-11-04'],
  ['年', 'EXPENSE year 2026-01-01'],
  ['收入', 'INCOME month 2026-11-01'],
])('%s asks for the %s', async (button, question) => {
  await press(button)
  await vi.waitFor(() => expect(lastQuestion()).toBe(question))
})

test('a week that was chosen yesterday is still the chosen one', async () => {
  await press('周')
  expect(chosenTab()).toBe('45周')
  for (const [day, last] of [
    ['2026-11-05', '45周'],
    ['2026-11-09', '46周'],
  ]) {
    vi.setSystemTime(new Date(`${day}T09:00+08:00`))
    tellChange()
    await vi.waitFor(() => expect(page.findAll('[aria-label=周期] button').at(-1)!.text()).toBe(last))
    expect(chosenTab()).toBe('45周')
  }
})

test('a range of one’s own counts once it is applied, whichever day was typed first', async () => {
  await page.get('[title=日期范围检索与快捷筛选]').trigger('click')
  await press('自定义 📅')
  const asked = sent.length
  await page.get('[aria-label=开始日期]').setValue('2026-03-10')
  await page.get('[aria-label=结束日期]').setValue('2026-02-01')
  expect([sent.length, page.text().includes('100.00')]).toEqual([asked, true])
  await page.get('form').trigger('submit')
  await vi.waitFor(() => expect(lastQuestion()).toBe('EXPENSE custom 2026-02-01 2026-03-10'))
  expect(page.text()).toContain('2026-02-01 至 2026-03-10')
  await press('恢复默认周期')
  expect(page.text()).toContain('100.00')
})

test.each([
  [6, true],
  [7, false],
])('a click that ends a drag of %i pixels chooses a tab: %s', async (distance, isChosen) => {
  const strip = page.get('[aria-label=周期]')
  await strip.trigger('mousedown', { pageX: 100 })
  await strip.trigger('mousemove', { pageX: 100 - distance })
  await strip.trigger('mouseup')
  await press('10月')
  expect(chosenTab()).toBe(isChosen ? '10月' : '11月')
})

test('records without a category are listed by themselves', async () => {
  const expense = { type: 'EXPENSE', trans_date: '2026-11-03' } as const
  await createTransaction({ ...expense, amount: 68, category_id: 'food', notes: '火锅' })
  await createTransaction({ ...expense, amount: 1, notes: '零钱' })
  await createTransaction({ ...expense, amount: 5, trans_date: '2026-10-31', notes: '上个月' })
  for (const [category, listed] of [
    ['未分类', '零钱'],
    ['餐饮', '火锅'],
  ]) {
    await page
      .findAll('ol button')
      .find((row) => row.text().includes(category!))!
      .trigger('click')
    const detail = page.get('[role=dialog]')
    await vi.waitFor(() => expect(detail.findAll('[role=listitem]').map((row) => row.text())).toHaveLength(1))
    expect(detail.get('[role=listitem]').text()).toContain(listed)
    await detail.get('[aria-label=返回]').trigger('click')
  }
})

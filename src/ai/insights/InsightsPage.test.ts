/*
 * Drives the insights mode of the `aiReview` layer through its visible text and buttons, against
 * canned server answers. Each test starts from an emptied, signed-in device. `open` must run
 * before `sees` or `press`, since it sets the answers, mounts the layer and fills the shared
 * `screen`. The list of sent requests it returns lets tests check what reached the server and in
 * which order.
 */
import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createTransaction } from '@/link/records/entries'
import { answerRequests, emptyDevice, refusal, signInHere, until } from '@/link/test-household'
import type { RecurringBill } from '@/protocol/recurring-bills'
import { setActiveBook } from '@/storage/active-book'
import { closeAllLayers, show } from '@/shell/navigation'
import { mountLayer } from '@/shell/test-layer'

const BILLS = '/api/v1/subscriptions'

const video: RecurringBill = {
  id: 'video',
  version: 1,
  merchant_name: '视频会员',
  amount_median: 25,
  cadence: 'MONTHLY',
  next_window: null,
  state: 'ACTIVE',
  created_by_ai: true,
}

let screen: VueWrapper

/**
 * The given answers are spread last, so a test replaces just the routes it names. By default the
 * quota is used up, 5 of 5.
 */
async function open(answers: Parameters<typeof answerRequests>[0] = {}) {
  const sent = answerRequests({
    'GET /api/books': [{ id: 'book-1' }, { id: 'book-2' }],
    'GET /api/v1/insights': { items: [] },
    [`GET ${BILLS}`]: { items: [video], total: 1 },
    [`GET ${BILLS}/quota`]: { monthly_limit: 5, used_this_month: 5, remaining: 0 },
    ...answers,
  })
  show('aiReview', { initialMode: 'insights' })
  screen = await mountLayer('aiReview')
  return sent
}

const sees = (text: string) => until(() => screen.text().includes(text))
/**
 * Takes the first button whose text starts with the name; if there is none, the test breaks here.
 */
const press = (name: string) =>
  screen
    .findAll('button')
    .find((one) => one.text().startsWith(name))!
    .trigger('click')

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})
afterEach(() => {
  closeAllLayers()
  screen.unmount()
})

test('a read that failed is no empty list, and another book has other bills', async () => {
  // The answer is a function over this variable, so a new value counts from the next request on.
  let bills: unknown = refusal(500)
  await open({ [`GET ${BILLS}`]: () => bills })
  await sees('还没有读到')
  bills = { items: [video], total: 1 }
  await press('重新读取')
  await sees('视频会员')
  bills = { items: [], total: 0 }
  setActiveBook('book-2')
  await sees('暂未配置周期账单与固定支出')
})

test('the server hears of what was recorded a moment ago before it is asked', async () => {
  await createTransaction({ type: 'EXPENSE', amount: '25', trans_date: '2027-01-01' })
  const sent = await open()
  await sees('视频会员')
  const paths = sent.map(({ path }) => path)
  const synced = paths.findIndex((path) => path.startsWith('/api/sync/'))
  expect(paths.slice(synced + 1)).toContain('/api/v1/insights')
  // Without any sync `findIndex` gives -1, and the slice above would hold every path and pass;
  // this line rules that out.
  expect(synced).toBeGreaterThan(-1)
})

test('a bill is changed as it stands now, and what the server refuses is taken back', async () => {
  // Handed out in order: the first PATCH succeeds with 30 and version 2, the second is refused.
  const answers = [
    { data: { ...video, amount_median: 30, version: 2 } },
    refusal(409, { detail: '账单已改变' }),
  ]
  const sent = await open({ [`PATCH ${BILLS}/video`]: () => answers.shift() })
  await sees('视频会员')
  await press('视频会员')
  await screen.get('[aria-label=编辑]').trigger('click')
  await screen.get('[placeholder="0.00"]').setValue('30')
  await screen.get('form').trigger('submit')
  await sees('¥30.00')
  await press('暂停')
  await sees('账单已改变')
  expect(screen.text()).toContain('● 监控中')
  // The pause must carry version 2 from the first answer, not the 1 the bill was loaded with.
  expect(sent.filter(({ method }) => method === 'PATCH').at(-1)!.body).toEqual({
    action: 'pause',
    version: 2,
  })
})

test('nothing is looked for any more when the month has no attempts left', async () => {
  const sent = await open()
  await sees('视频会员')
  await press('AI 智能挖掘')
  await sees('本月 AI 智能挖掘额度已用完（每月限 5 次）')
  expect(sent.some(({ method }) => method === 'POST')).toBe(false)
})

test('what was looked for among the bills is still looked for at the next opening', async () => {
  await open()
  await sees('视频会员')
  await screen.get('[aria-label=搜索]').trigger('click')
  await screen.get('[aria-label=搜索商户]').setValue('宽带')
  expect(screen.text()).toContain('未找到与“宽带”匹配的周期账单')
  closeAllLayers()
  // Waits until the old text is gone, or the last check could be met by the page that is closing.
  await until(() => !screen.text())
  show('aiReview', { initialMode: 'insights' })
  await sees('未找到与“宽带”匹配的周期账单')
})

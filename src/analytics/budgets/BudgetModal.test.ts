import { mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { computeBudgetSummary } from '@/ledger/budgets/budget-engine'
import { chinaToday } from '@/ledger/calendar'
import { getLocalBudgetSummary } from '@/link/budgets/budgets'
import {
  answerRequests,
  emptyDevice,
  later,
  refusal,
  signInHere,
  until,
  type SentRequest,
} from '@/link/test-household'
import { announce } from '@/platform/events'
import { defineLazyPage } from '@/shell/lazy-screen'
import { setActiveBook } from '@/storage/active-book'
import { cancelDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { forget } from '@/ui/outlast'

const CHECKPOINT = 'GET /api/sync/financial-checkpoint'
const SUMMARY = 'GET /api/budgets/summary'
const SET = 'POST /api/budgets/set'
const ADJUST = 'POST /api/budgets/adjust'

const BudgetPage = defineLazyPage(() => import('./BudgetModal.vue'))
beforeAll(BudgetPage.prepare)

const { year, month } = chinaToday()

/** The server's sum of a book with one budget. */
const checkpointOf = (yuan: number, seq: number) => ({
  book_id: 'book-1',
  snapshot_id: `sum-${seq}`,
  seq,
  currency: 'CNY',
  total: 0,
  has_more: false,
  saved_at: 0,
  accounts: [],
  rows: [],
  budget_schema: 1,
  budget_config: {
    version: 1,
    categories: [],
    budgets: [
      {
        id: 'b',
        book_id: 'book-1',
        period_type: 'MONTH' as const,
        year,
        month,
        category_id: null,
        amount_minor: yuan * 100,
        adjusted_minor: 0,
      },
    ],
    adjustments: [],
  },
})

/** The same budget as the server sums it up for whatever period it is asked. */
const summaryOf =
  (yuan: number, seq: number) =>
  ({ query }: SentRequest) => ({
    ...computeBudgetSummary(
      checkpointOf(yuan, seq),
      { intents: [], events: [], requiredSeq: 0 },
      'MONTH',
      year,
      month,
    ),
    period_type: query.period_type,
    year: Number(query.year),
  })

let page: VueWrapper

const button = (text: string) => page.findAll('button').find((each) => each.text() === text)!
const shownTotal = () => /本[月年]预算\s*([\d,.]+)/.exec(page.text())?.[1]
const shows = (total: string) => until(() => shownTotal() === total)

async function open(answers: Parameters<typeof answerRequests>[0]) {
  const sent = answerRequests(answers)
  page = mount(BudgetPage, { props: { modelValue: true }, attachTo: document.body })
  await until(() => page.find('h1').exists())
  return sent
}

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})
afterEach(() => {
  cancelDialog()
  page.unmount()
  forget('budget type')
  forget('unfolded budgets')
})

test('a summary that comes after another period was chosen is not shown', async () => {
  const late = later()
  const answer = summaryOf(100, 1)
  const sent = await open({
    [SUMMARY]: async (request: SentRequest) => {
      if (request.query.period_type === 'YEAR') return summaryOf(900, 1)(request)
      await late.promise
      return answer(request)
    },
  })
  await until(() => sent.some(({ path }) => path === '/api/budgets/summary'))
  await page.get('[aria-expanded]').trigger('click')
  await button('年预算').trigger('click')
  await shows('900.00')
  late.settle()
  await until(() => getLocalBudgetSummary('MONTH', year, month) !== undefined)
  expect(shownTotal()).toBe('900.00')
})

test('a changed budget never shows an older figure in between', async () => {
  await open({ [SUMMARY]: summaryOf(5, 0) })
  await shows('5.00')
  answerRequests({ [CHECKPOINT]: { data: checkpointOf(800, 1) } })
  announce('sync:completed')
  await shows('800.00')

  const sent = answerRequests({ [SET]: { observed_seq: 2 }, [SUMMARY]: summaryOf(900, 2) })
  await page.get('[title="设置总预算"]').trigger('click')
  await page.get('input').setValue('900')
  await page.get('form').trigger('submit')
  const totals = new Set<string | undefined>()
  await until(() => totals.add(shownTotal()).has('900.00'))
  expect([...totals]).toEqual(['800.00', '900.00'])
  expect(sent[0]!.body).toMatchObject({ month, amount: '900.00' })
})

test('two presses add once, and a refusal leaves what was typed', async () => {
  const reply = later<Response>()
  const sent = await open({ [CHECKPOINT]: { data: checkpointOf(800, 1) }, [ADJUST]: () => reply.promise })
  await shows('800.00')
  await page.get('[title="消费速率与月末预测"]').trigger('click')
  await button('+ 追加').trigger('click')
  await page.get('input').setValue('66')
  await page.get('form').trigger('submit')
  await page.get('form').trigger('submit')
  reply.settle(refusal(422, { detail: '预算合计超出安全范围' }))
  await until(() => globalDialog.visible)
  expect(sent.filter(({ path }) => path === '/api/budgets/adjust')).toHaveLength(1)
  expect(globalDialog.message).toBe('预算合计超出安全范围')
  expect(page.get('input').element.value).toBe('66')
})

test('a change that was slow to be made leaves the form that was opened since', async () => {
  const reply = later<object>()
  const sent = await open({ [CHECKPOINT]: { data: checkpointOf(800, 1) }, [SET]: () => reply.promise })
  await shows('800.00')
  await page.get('[title="设置总预算"]').trigger('click')
  await page.get('form').trigger('submit')
  await button('取消').trigger('click')
  await page.get('[title="消费速率与月末预测"]').trigger('click')
  await button('+ 追加').trigger('click')
  await page.get('input').setValue('66')
  const asked = sent.length
  reply.settle({ observed_seq: 2 })
  await until(() => sent.length > asked)
  expect(page.get('input').element.value).toBe('66')
})

test('another book shows nothing of the one before, and why there is nothing yet', async () => {
  await open({ [CHECKPOINT]: { data: checkpointOf(800, 1) } })
  await shows('800.00')
  answerRequests({ [SUMMARY]: refusal(500, { detail: '预算服务维护中' }) })
  setActiveBook('book-2')
  await until(() => page.find('[role=alert]').exists())
  expect(page.get('[role=alert]').text()).toContain('预算服务维护中')
  expect(shownTotal()).toBeUndefined()
  setActiveBook('book-1')
  await shows('800.00')
})

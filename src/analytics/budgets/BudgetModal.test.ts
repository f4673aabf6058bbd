import { Failure } from '@/ledger/failure'
import { flushPromises, mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { computeBudgetSummary } from '@/ledger/budgets/budget-engine'
import type { BudgetSummary } from '@/ledger/budgets/budget-summary'
import { chinaToday } from '@/ledger/calendar'
import { adjustBudget, fetchBudgetSummary, getLocalBudgetSummary, setBudget } from '@/link/budgets/budgets'
import { announce } from '@/platform/events'
import { cancelDialog, globalDialog } from '@/ui/dialogs/dialogs'
import BudgetModal from './BudgetModal.vue'

vi.mock('@/link/budgets/budgets')

const { year, month } = chinaToday()

/** The summary of a book with one budget, as the device works it out. */
function summaryOf(yuan: number, seq = 1, source = 'local'): BudgetSummary {
  const budget = { id: 'b', book_id: 'a', period_type: 'MONTH' as const, year, month, category_id: null }
  const checkpoint = {
    book_id: 'a',
    snapshot_id: 's',
    seq,
    currency: 'CNY',
    total: 0,
    saved_at: 0,
    accounts: [],
    rows: [],
    budget_schema: 1,
    budget_config: {
      version: 1,
      categories: [{ id: 'food', book_id: 'a', name: '餐饮', type: 'EXPENSE' as const }],
      budgets: [{ ...budget, amount_minor: yuan * 100, adjusted_minor: 0 }],
      adjustments: [],
    },
  }
  const summary = computeBudgetSummary(
    checkpoint,
    { intents: [], events: [], requiredSeq: 0 },
    'MONTH',
    year,
    month,
  )
  return { ...summary, coverage: { ...summary.coverage, source } }
}

let page: VueWrapper

const button = (text: string) => page.findAll('button').find((each) => each.text() === text)!
const shownTotal = () => /本月预算:\s*([\d,.]+)/.exec(page.text())?.[1]

function know(local?: BudgetSummary, fetched = local) {
  vi.mocked(getLocalBudgetSummary).mockReturnValue(local)
  vi.mocked(fetchBudgetSummary).mockResolvedValue(fetched!)
}

beforeEach(async () => {
  vi.clearAllMocks()
  know(summaryOf(800))
  page = mount(BudgetModal, { props: { modelValue: true }, attachTo: document.body })
  await flushPromises()
})
afterEach(() => {
  cancelDialog()
  page.unmount()
})

test('a summary that comes after another period was chosen is not shown', async () => {
  let answer!: (summary: BudgetSummary) => void
  know(undefined)
  vi.mocked(fetchBudgetSummary).mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  await page.get('[aria-expanded]').trigger('click')
  await button(`${year - 1}`).trigger('click')
  know(summaryOf(900))
  await button('年预算').trigger('click')
  await flushPromises()
  answer(summaryOf(100))
  await flushPromises()
  expect(vi.mocked(fetchBudgetSummary).mock.lastCall).toEqual(['YEAR', year - 1, month])
  expect(shownTotal()).toBe('900.00')
})

test('a changed budget never shows an older figure in between', async () => {
  const totals = new Set([shownTotal()])
  vi.mocked(setBudget).mockImplementation(async () => {
    // The former figures are no longer good, and the copy of the server's is from long ago.
    know(summaryOf(5, 0, 'snapshot'), summaryOf(900, 2, 'snapshot'))
    announce('budget:updated')
    await flushPromises()
    totals.add(shownTotal())
  })
  await page.get('[title="设置总预算"]').trigger('click')
  await page.get('input').setValue('900')
  await page.get('form').trigger('submit')
  await flushPromises()
  totals.add(shownTotal())
  expect([...totals]).toEqual(['800.00', '900.00'])
  expect(setBudget).toHaveBeenCalledWith(expect.objectContaining({ month, amount: '900.00' }))
  expect(page.emitted('budget-updated')).toHaveLength(1)
})

test('two presses add once, and a refusal leaves what was typed', async () => {
  let refuse!: (reason: Error) => void
  vi.mocked(adjustBudget).mockReturnValue(new Promise((_, reject) => (refuse = reject)))
  await button('+ 追加').trigger('click')
  await page.get('input').setValue('66')
  await page.get('form').trigger('submit')
  await page.get('form').trigger('submit')
  refuse(new Failure('预算合计超出安全范围'))
  await flushPromises()
  expect(adjustBudget).toHaveBeenCalledTimes(1)
  expect(globalDialog).toMatchObject({ visible: true, message: '预算合计超出安全范围' })
  expect(page.get('input').element.value).toBe('66')
})

test('a change that was slow to be made leaves the form that was opened since', async () => {
  let finish!: () => void
  vi.mocked(setBudget).mockReturnValue(new Promise((resolve) => (finish = () => resolve({}))))
  await page.get('[title="设置总预算"]').trigger('click')
  await page.get('form').trigger('submit')
  await button('取消').trigger('click')
  await button('+ 追加').trigger('click')
  await page.get('input').setValue('66')
  finish()
  await flushPromises()
  expect(page.get('input').element.value).toBe('66')
})

test('without figures the page says why, and follows as soon as there are some', async () => {
  know(undefined)
  vi.mocked(fetchBudgetSummary).mockRejectedValue(new Failure('本机尚无完整预算基线'))
  announce('sync:book_changed')
  await flushPromises()
  expect(page.get('[role=alert]').text()).toContain('本机尚无完整预算基线')
  know(summaryOf(700))
  announce('projection:updated')
  await flushPromises()
  expect(shownTotal()).toBe('700.00')
})

import type { BudgetSummary } from '@/ledger/budgets/budget-summary'
import type { BudgetPeriodType } from '@/ledger/budgets/period'
import { chinaToday } from '@/ledger/calendar'
import { codeOf, Failure } from '@/base/failure'
import { announce } from '@/platform/events'
import type {
  AiBudgetApplyRequest,
  AiBudgetProposal,
  AiBudgetRequest,
  BudgetAdjustRequest,
  BudgetQuestion,
  BudgetsChanged,
  BudgetSetRequest,
} from '@/protocol/budgets'
import { raiseRequiredFinancialSeq } from '@/storage/checkpoint-download'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { getSyncCursor } from '@/storage/intake'
import { getProjectionInputs } from '@/storage/projection-inputs'
import { ensureRepositoryReady } from '@/storage/session'
import { assertSameBook } from '../books/same-book'
import { getProjectedBudgets, loadFinancialProjection } from '../figures/financial-projection'
import { hasStoredUser } from '../login/credentials'
import { serverPath, withQuery } from '../requests/addresses'
import { NO_ANSWER, responseErrorMessage } from '../requests/api-errors'
import { askServer, get, messageOr, post, remove, within, type ServerRequest } from '../requests/ask-server'
import { bookFetch } from '../requests/book-fetch'
import { requestKey, shareInFlight } from '../requests/share-in-flight'
import { readViewCache, writeViewCache } from '../copies/view-cache'

// How the budgets stand is worked out on the device, with each record at once. Budgets themselves are changed on the
// server alone.

const EXPIRED = '预算请求已过期'

/** Counts the changes that were begun or made from here: a summary asked for before one of them is out of date. */
let changes = 0

/** The budgets as far as the device knows them: worked out here, else as the server showed them last. */
export function getLocalBudgetSummary(
  type: BudgetPeriodType = 'MONTH',
  year = chinaToday().year,
  month = chinaToday().month,
): BudgetSummary | undefined {
  if (!hasStoredUser()) return undefined
  return getProjectedBudgets(type, year, month) ?? readViewCache(viewOf(type, year, month), isBudgetSummary)
}

/**
 * The same after asking the server, if the device can't work them out. That is one small request: the checkpoint, which
 * grows with the ledger, is left to those who show more than a hint.
 */
export async function fetchBudgetSummary(
  type: BudgetPeriodType = 'MONTH',
  year = chinaToday().year,
  month = chinaToday().month,
): Promise<BudgetSummary> {
  if (!hasStoredUser()) throw new Failure('请登录后下载预算基线')
  const identity = captureIdentity()
  await loadFinancialProjection()
  assertSameBook(identity)

  const known = getLocalBudgetSummary(type, year, month)
  if (known?.coverage.source === 'local') return known
  if (!navigator.onLine) {
    if (known) return known
    throw new Failure('本机尚无完整预算基线，请联网打开一次预算页；离线记账仍可正常使用。')
  }
  const request = shareInFlight(requestKey('budget', identity, changes, viewOf(type, year, month)), () =>
    receiveSummary(type, year, month),
  )
  if (!known) return request
  // Whoever shows the known one hears of the new one when it is stored.
  request.catch(() => {})
  return known
}

export const setBudget = (budget: BudgetSetRequest) => change(post('/api/budgets/set', budget))

/** Adds to what may be spent, each time anew. */
export const adjustBudget = (addition: BudgetAdjustRequest) => change(post('/api/budgets/adjust', addition))

export const deleteBudgetAdjustment = (id: string) =>
  change(remove(serverPath`/api/budgets/adjustments/${id}`))

export const deleteBudget = (id: string) => change(remove(serverPath`/api/budgets/${id}`))

export const applyAiBudget = (proposal: AiBudgetApplyRequest) =>
  change(post('/api/budgets/ai-apply', proposal))

/** A proposal only: nothing changes until it is applied. */
export async function generateBudgetWithAi(wishes: AiBudgetRequest): Promise<AiBudgetProposal> {
  const reply = await bookFetch('/api/budgets/ai-generate', { method: 'POST', body: JSON.stringify(wishes) })
  if (!reply.ok) throw new Failure(await responseErrorMessage(reply, 'AI 智能生成预算失败'))
  const text = await reply.text()
  try {
    return JSON.parse(text)
  } catch {
    const isPage = /^\s*<(!DOCTYPE|html)/i.test(text)
    throw new Failure(
      isPage
        ? '服务器接口响应异常 (返回了页面内容而非JSON数据)，请检查网络与服务状态'
        : 'AI 预算生成返回格式异常',
    )
  }
}

async function receiveSummary(type: BudgetPeriodType, year: number, month: number): Promise<BudgetSummary> {
  const identity = captureIdentity()
  const seen = changes
  const check = () => {
    if (seen !== changes || !isIdentityCurrent(identity)) throw new Failure(EXPIRED)
  }

  const period = { period_type: type, year, month: type === 'MONTH' ? month : undefined }
  const request = within(8_000, get(withQuery<BudgetQuestion>('/api/budgets/summary', period)))
  const refusal = messageOr('获取预算汇总失败')
  const received = await askServer<BudgetSummary>(bookFetch, request, refusal, EXPIRED)
  check()
  const isAsked = received?.period_type === type && received.year === year
  if (!isBudgetSummary(received) || !isAsked || (type === 'MONTH' && received.month !== month)) {
    throw new Failure('预算响应范围无效')
  }

  const seq = received.observed_seq
  if (Number.isSafeInteger(seq)) {
    if (seq < Math.max(getProjectionInputs().requiredSeq, getSyncCursor()))
      throw new Failure('预算快照已过期')
    await raiseRequiredFinancialSeq(seq)
    check()
  }
  const summary = { ...received, coverage: { source: 'snapshot', seq, saved_at: Date.now() } }
  writeViewCache(viewOf(type, year, month), summary)
  announce('budget:updated')
  return getLocalBudgetSummary(type, year, month) ?? summary
}

async function change(request: ServerRequest) {
  if (!hasStoredUser()) throw new Failure('请登录后设置预算')
  if (!navigator.onLine) throw new Failure('设置和追加预算需要联网；离线账目仍会即时更新已有预算支出。')
  const identity = captureIdentity()
  await ensureRepositoryReady()
  assertSameBook(identity)

  changes++
  const refusal = messageOr('预算设置失败')
  const switched = '账号或账本已切换，请在原账本核对预算结果'
  const sent = askServer<BudgetsChanged>(bookFetch, within(10_000, request), refusal, switched)
  const answer = await sent.catch((error) => {
    if (codeOf(error) !== NO_ANSWER) throw error
    // No answer came, or not all of it. The server may have made the change all the same.
    throw new Failure('预算请求超时，请联网刷新核对是否已生效后再操作，避免重复追加。')
  })
  changes++
  await raiseRequiredFinancialSeq(answer.observed_seq)
  announce('budget:updated')
  return answer
}

const viewOf = (type: BudgetPeriodType, year: number, month: number) =>
  `budget:${type}:${year}:${type === 'MONTH' ? month : 0}`

const isBudgetSummary = (data: any) =>
  Array.isArray(data?.categories) &&
  [data.overall_spent, data.overall_total_budget, data.overall_remaining].every(Number.isFinite)

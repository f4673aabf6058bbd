import type { BudgetSummary } from '@/ledger/budgets/budget-summary'
import type { BudgetPeriodType } from '@/ledger/budgets/period'
import { chinaToday } from '@/ledger/calendar'
import { codeOf, Failure } from '@/base/failure'
import { announce } from '@/platform/events'
import type {
  AiBudgetApplyRequest,
  AiBudgetRequest,
  BudgetAdjustRequest,
  BudgetsChanged,
  BudgetSetRequest,
} from '@/protocol/budgets'
import { raiseRequiredFinancialSeq } from '@/storage/checkpoint-download'
import { getActiveBookId } from '@/storage/active-book'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { getSyncCursor } from '@/storage/intake'
import { getProjectionInputs } from '@/storage/projection-inputs'
import { ensureRepositoryReady } from '@/storage/session'
import { assertSameBook } from '../books/same-book'
import { getProjectedBudgets, loadFinancialProjection } from '../figures/financial-projection'
import { hasStoredUser } from '../login/credentials'
import { NO_ANSWER } from '../requests/api-errors'
import { ask } from '../requests/ask'
import { LONGEST_WAIT } from '../requests/request'
import { requestKey, shareInFlight } from '../requests/share-in-flight'
import { readViewCache, writeViewCache } from '../copies/view-cache'

// How the budgets stand is worked out on the device, with each record at once. Budgets themselves are changed on the
// server alone.

const EXPIRED = '预算请求已过期'
const UNCHANGED = '预算设置失败'
const way = { patience: 10_000, switched: '账号或账本已切换，请在原账本核对预算结果' }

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

export const setBudget = (body: BudgetSetRequest) =>
  change((book_id) => ask('POST /api/budgets/set', { book_id, body }, UNCHANGED, way))

/** Adds to what may be spent, each time anew. */
export const adjustBudget = (body: BudgetAdjustRequest) =>
  change((book_id) => ask('POST /api/budgets/adjust', { once: true, book_id, body }, UNCHANGED, way))

export const deleteBudgetAdjustment = (id: string) =>
  change((book_id) => ask('DELETE /api/budgets/adjustments/:id', { book_id, id }, UNCHANGED, way))

export const deleteBudget = (id: string) =>
  change((book_id) => ask('DELETE /api/budgets/:id', { book_id, id }, UNCHANGED, way))

export const applyAiBudget = (body: AiBudgetApplyRequest) =>
  change((book_id) => ask('POST /api/budgets/ai-apply', { book_id, body }, UNCHANGED, way))

/** A proposal only: nothing changes until it is applied. */
export const generateBudgetWithAi = (body: AiBudgetRequest) =>
  ask('POST /api/budgets/ai-generate', { book_id: getActiveBookId(), body }, 'AI 智能生成预算失败', {
    switched: '账号或账本已切换，已取消旧响应',
    patience: LONGEST_WAIT,
  })

async function receiveSummary(type: BudgetPeriodType, year: number, month: number): Promise<BudgetSummary> {
  const identity = captureIdentity()
  const seen = changes
  const check = () => {
    if (seen !== changes || !isIdentityCurrent(identity)) throw new Failure(EXPIRED)
  }

  const query = { period_type: type, year, month: type === 'MONTH' ? month : undefined }
  const received = await ask(
    'GET /api/budgets/summary',
    { book_id: identity.bookId, query },
    '获取预算汇总失败',
    { patience: 8_000, switched: EXPIRED },
  )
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

async function change(send: (bookId: string) => Promise<BudgetsChanged>) {
  if (!hasStoredUser()) throw new Failure('请登录后设置预算')
  if (!navigator.onLine) throw new Failure('设置和追加预算需要联网；离线账目仍会即时更新已有预算支出。')
  const identity = captureIdentity()
  await ensureRepositoryReady()
  assertSameBook(identity)

  changes++
  const answer = await send(identity.bookId).catch((error) => {
    if (codeOf(error) !== NO_ANSWER) throw error
    // No answer came, or not all of it. The server may have made the change all the same.
    throw new Failure('预算请求超时，请联网刷新核对是否已生效后再操作，避免重复追加。')
  })
  changes++
  // The change is made. Whoever read now that something failed would make it a second time.
  await raiseRequiredFinancialSeq(answer.observed_seq).catch((error) =>
    console.warn('[Budgets] 预算已更新，本机稍后显示:', error),
  )
  announce('budget:updated')
  return answer
}

const viewOf = (type: BudgetPeriodType, year: number, month: number) =>
  `budget:${type}:${year}:${type === 'MONTH' ? month : 0}`

const isBudgetSummary = (data: any) =>
  Array.isArray(data?.categories) &&
  [data.overall_spent, data.overall_total_budget, data.overall_remaining].every(Number.isFinite)

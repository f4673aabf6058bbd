import { Failure } from '@/base/failure'
import {
  assertHistoricalSourcesState,
  provenReceipts,
  restoreHistoricalSources,
  verifyHistoricalSources,
  type HistoricalSourcesPlan,
  type RestoredSources,
} from '@/storage/claims/historical-sources'
import type { SourceReceipt } from '@/storage/claims/sources'
import { runInSessionQueue } from '@/storage/session'
import { reportedPlans } from '../reported-plans'
import { collectBlockers } from './collect-blockers'
import { confirmPlan, type OwnPlan } from '../confirm-plan'
import { openForRestore } from './open-for-restore'

/** How many receipts of automatic records can come back from a package. It is shown before anything is written. */
export interface HistoricalSourcesReport {
  package_id: string
  book_id: string
  book_name: string
  count: number
  /** Receipts that stay in the package: the server can't prove their records, or something about those is still open. */
  held: number
  blockers: string[]
  canRestore: boolean
}

const SWITCHED = '账号或账本已切换，请重新核验自动来源'

const plans = reportedPlans<HistoricalSourcesReport, HistoricalSourcesPlan & OwnPlan>(
  '自动来源核验已失效，请重新核验',
)

/** Looks for receipts in a kept package whose records the server has. */
export async function prepareHistoricalSources(packageId: string): Promise<HistoricalSourcesReport> {
  const { book_id, data, lookUp } = await openForRestore(packageId, {
    signedOut: '请登录原账号并选择原账本',
    foreign: '恢复材料属于其他账号',
    switched: SWITCHED,
    tooMany: '本次最多核验 1000 条来源凭据和 500 条原操作',
  })
  const packed = data.meta.filter(({ key }) => key.startsWith(`source:${book_id}:`)) as SourceReceipt[]
  const ids = packed.map(({ value }) => value?.id)
  if (!ids.every((id) => id && typeof id === 'string')) throw new Failure('原来源凭据缺少流水标识')
  const { plan: looked, state, waiting, disputed } = await lookUp(ids)

  const settled = packed.filter(({ value }) => !waiting.has(value.id) && !disputed.has(value.id))
  const receipts = provenReceipts(settled, looked.evidence)
  const plan = { ...looked, receipts }
  const { blockers, judge } = collectBlockers('自动来源尚需核对')
  await judge(async () => {
    await verifyHistoricalSources(plan)
    assertHistoricalSourcesState(state, plan)
  })
  const report = {
    package_id: packageId,
    book_id,
    book_name: looked.evidence.snapshot.book.name || book_id,
    count: receipts.length,
    held: packed.length - receipts.length,
    blockers,
    canRestore: receipts.length > 0 && !blockers.length,
  }
  return plans.keep(report, plan)
}

/** Keeps the receipts here, so that no plan and no payment notice books its record a second time. */
export async function applyHistoricalSources(report: HistoricalSourcesReport): Promise<RestoredSources> {
  const plan = plans.find(report)
  const guard = await confirmPlan(plan, {
    switched: SWITCHED,
    changed: '云端来源、权限或原操作状态已变化，请重新核验',
  })
  const restored = await runInSessionQueue((store) => restoreHistoricalSources(store, plan, guard))
  plans.forget(report)
  return restored
}

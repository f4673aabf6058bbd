import { sentenceOf } from '@/base/failure'
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { TransactionPayload } from '@/ledger/types'
import type { MutationResult } from '@/protocol/push'
import type { ResumeChain } from '@/storage/claims/chains/resume-chain'
import { assertQuietBook } from '@/storage/claims/chains/resume-state'
import type { OfflineRecoveryEvidence } from '@/storage/claims/evidence'
import { draftsIn } from '@/storage/claims/open-matters'
import type { LocalBookState } from '@/storage/conflicts/book-state'
import { buildConflictGroups } from '@/storage/conflicts/conflict-groups'
import { isHeld, type OfflineClaimItem } from './claim-report'
import type { JudgedRecord } from './judge-records'
import type { PackagedBook } from './packaged-book'

interface Findings {
  packed: PackagedBook
  records: JudgedRecord[]
  evidence: OfflineRecoveryEvidence
  state: LocalBookState
  /** What is held up does not hold up the others. */
  leavesOthers: boolean
}

type Verdict = Pick<OfflineClaimItem, 'state' | 'reason'>

/** Sums up what was found out about the records of a package, and gathers what a claim takes from it. */
export function reportClaim({ packed, records, evidence, state, leavesOthers }: Findings) {
  const openHere = findOpenHere(state, chainsOf(records), evidence)
  const steps = listSteps(records, evidence, openHere)
  const held = steps.filter(isHeld)
  const items = leavesOthers ? steps.filter((step) => !isHeld(step)) : steps
  const count = (wanted: Verdict['state']) => items.filter((item) => item.state === wanted).length
  const ready = count('READY')

  const heldIds = new Set(held.map(({ sync_id }) => sync_id))
  const claimed = records.filter(({ events }) => !events.some(({ sync_id }) => heldIds.has(sync_id)))
  const { chains, ...claim } = gatherClaim(packed, claimed)
  const kept = chains.filter(({ row }) => row).length

  const inPackage = [...findOpenInPackage(packed, held), ...held.map(({ reason }) => reason)]
  const blockers = [...new Set([...(openHere ? [openHere] : []), ...(leavesOthers ? [] : inPackage)])]
  // New categories and accounts are ready, but the server has to have them before.
  const canResume = ready > 0 && ready === claim.events.length && !blockers.length
  const report = {
    items,
    blockers,
    ready,
    completed: count('COMPLETED'),
    cancelled: count('CANCELLED'),
    canResume,
    canLeaveOthers: ready > 0 && !openHere && !canResume,
    held,
    attachments: claim.attachments.length,
    automatic_sources: claim.source_receipts.length,
    rows_kept: kept,
    rows_deleted: chains.length - kept,
  }
  return { report, claim }
}

const listSteps = (records: JudgedRecord[], { results }: OfflineRecoveryEvidence, openHere?: string) =>
  records
    .flatMap((record) =>
      record.events.map((event) => {
        const result = results.find(({ sync_id }) => sync_id === event.sync_id)!
        return itemOf(event, record, judgeStep(result, record, openHere))
      }),
    )
    .sort((a, b) => (a.order ?? 0) - (b.order ?? 0))

function gatherClaim({ events: packed }: PackagedBook, records: JudgedRecord[]) {
  const inOrder = (events: OutboxEvent[]) => packed.filter((event) => events.includes(event))
  const chains = [...chainsOf(records).values()]
  const images = new Map(records.flatMap((record) => record.images).map((image) => [image.digest, image]))
  return {
    chains,
    events: inOrder(chains.flatMap(({ events }) => events)),
    original_events: inOrder(records.flatMap(({ events }) => events)),
    attachments: [...images.values()],
    source_receipts: records.flatMap(({ receipts }) => receipts),
  }
}

const chainsOf = (records: JudgedRecord[]) => new Map(records.flatMap(({ chains }) => [...chains]))

/** What has to be settled on this device before anything can go on. */
function findOpenHere(
  state: LocalBookState,
  chains: Map<string, ResumeChain>,
  { snapshot }: OfflineRecoveryEvidence,
): string | undefined {
  const { id } = snapshot.book
  if (buildConflictGroups(id, state.events, state.reviews).length) return '当前账本有未解决冲突'
  if (draftsIn(state.meta, id).length) return '当前账本有资料草稿，不能覆盖引用关系'
  try {
    assertQuietBook(state, chains, snapshot)
    return undefined
  } catch (obstacle) {
    return sentenceOf(obstacle, '连续操作无法核对')
  }
}

/** What the lost device had left open, as far as it neither is settled by now nor will be. */
function* findOpenInPackage({ questions, drafts }: PackagedBook, held: OfflineClaimItem[]) {
  if (questions.length) yield '恢复材料中仍有待审核冲突'
  if (drafts.some((draft) => held.some(({ sync_id }) => sync_id === draft.sync_id))) {
    yield '恢复材料中仍有资料草稿，需先核对资料依赖'
  }
}

function judgeStep(
  { state, matched_request }: MutationResult,
  record: JudgedRecord,
  openHere?: string,
): Verdict {
  if (!matched_request || state === 'KEY_MISMATCH') {
    return { state: 'REVIEW', reason: '原编号对应不同内容，禁止重新发送' }
  }
  if (state === 'COMPLETED') {
    return { state, reason: '云端已完成，保持原材料，不重复入队；最新账目由正常同步获取' }
  }
  if (state === 'CANCELLED') return { state, reason: '原操作已取消，不重新入队' }
  if (state !== 'NOT_RECEIVED') return { state, reason: '执行结果尚不能安全接续，保留原请求核对' }
  const obstacle = openHere ?? record.obstacle?.message
  return obstacle ? { state: 'REVIEW', reason: obstacle } : { state: 'READY', reason: wayOn(record) }
}

function wayOn({ chains, events }: JudgedRecord): string {
  const [chain] = chains.values()
  if (!chain) return '先新增到云端，再接续用到它的流水'
  const { type, batch_id } = events[0]!.payload as TransactionPayload
  const transfer = batch_id ? '完整双腿，' : '明确方向的单边结清，'
  const base = chain.base ? `已核对云端版本 ${chain.base.version}，` : ''
  const end = chain.row ? '未接收步骤按原编号和顺序接续，保留最终流水' : '接续原删除意图，流水保持删除'
  return (type === 'TRANSFER' ? transfer : '') + base + end
}

function itemOf(
  { sync_id, action, local_seq, payload }: OutboxEvent,
  { transfer }: JudgedRecord,
  verdict: Verdict,
): OfflineClaimItem {
  const { id, account_id, amount, currency, trans_date, version } = payload as Partial<TransactionPayload>
  return {
    sync_id,
    entity_id: id ?? account_id ?? '',
    ...verdict,
    amount: String(amount ?? ''),
    currency: currency ?? '',
    date: trans_date ?? '',
    action,
    version,
    order: local_seq,
    ...(transfer && { transfer }),
  }
}

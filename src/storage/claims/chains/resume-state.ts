/*
 * Checks whether the device that is to take over the chains has anything of its own that would
 * clash with them. One check looks at the whole book: open matters, the waiting queue, its
 * numbering and how far the feed was read. The other goes through the chains and compares each
 * with the local row, intent, claim and observation of its record. assertResumeState runs both and
 * throws the first obstacle, while findLocalObstacles alone tells them by record. Nothing is
 * changed here.
 */
import { Failure } from '@/base/failure'
import type { OutboxEvent } from '@/ledger/outbox-event'
import { isDeletedRow } from '@/ledger/records'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'
import type { LocalBookState } from '../../conflicts/book-state'
import type { ObservedRecord } from '../../mirror/mirror-row'
import { claimedEventKey, cursorKey, intentKey, observedKey, OUTBOX_SEQ } from '../../store/meta-keys'
import { hasOpenMatters, keptNumber } from '../open-matters'
import { isCount, isPlainRecord } from './resumable-create'
import type { ResumeChain } from './resume-chain'
import { isAsLeft } from './server-copy'

/** Refuses chains that would meet other changes on this device. */
export function assertResumeState(
  state: LocalBookState,
  chains: Map<string, ResumeChain>,
  snapshot: RecoverySnapshot,
) {
  assertQuietBook(state, chains, snapshot)
  const [obstacle] = findLocalObstacles(state, chains, snapshot).values()
  if (obstacle) throw obstacle
}

/** Refuses them all as long as something is open in the book that has to be settled first. */
export function assertQuietBook(
  state: LocalBookState,
  chains: Map<string, ResumeChain>,
  { book, latest_seq }: RecoverySnapshot,
) {
  if (hasOpenMatters(state, book.id)) throw new Failure('本机仍有资料草稿或待审核冲突')
  const { events } = state
  if (!events.every((event) => isApart(event, chains))) {
    throw new Failure('本机队列涉及相同流水、拒绝记录或资料、转账、调账，不能合并两台设备的操作顺序')
  }
  const last = keptNumber(state, OUTBOX_SEQ)
  // With 7 as the last number given out, waiting events have to lie between 1 and 7. An 8 would
  // mean that the counter is behind, and appended events could take a number already in use.
  if (!isCount(last, 0) || !events.every(({ local_seq }) => isCount(local_seq, 1) && local_seq <= last)) {
    throw new Failure('本机已有队列顺序不完整，不能猜测追加位置')
  }
  if (keptNumber(state, cursorKey(book.id)) > latest_seq) throw new Failure('云端核验快照早于本机已知变更')
}

/** Whether a change that waits here may go before or after the chains, whichever comes first. */
const isApart = ({ entity_type, state, payload }: OutboxEvent, chains: Map<string, ResumeChain>) =>
  entity_type === 'transaction' &&
  state !== 'REJECTED' &&
  isPlainRecord(payload) &&
  !payload.batch_id &&
  !chains.has(payload.id)

/** What this device holds against single records, by their ids. */
export function findLocalObstacles(
  { rows, meta }: LocalBookState,
  chains: Map<string, ResumeChain>,
  { book, latest_seq }: RecoverySnapshot,
): Map<string, Failure> {
  const records = new Map(meta.map((record) => [record.key, record]))
  const local = new Map(rows.map((row) => [row.id, row]))
  // Missing batch ids may get into this set, but the check below asks only for a batch id that is
  // present.
  const otherBatches = new Set(rows.flatMap(({ id, batch_id }) => (chains.has(id) ? [] : batch_id)))

  function obstacleOf(id: string, { events, base }: ResumeChain): string | undefined {
    const { type, batch_id } = events[0]!.payload
    if (type === 'TRANSFER' && batch_id && otherBatches.has(batch_id)) {
      return '本机同批次存在其他流水，不能合并转账'
    }
    const intent = records.get(intentKey(book.id, 'transaction', id))?.value
    const isWaiting = intent && !intent.acked && !intent.rejected
    if (isWaiting || events.some(({ sync_id }) => records.has(claimedEventKey(sync_id)))) {
      return '本机已有此流水的财务意图或接续回执'
    }
    const row = local.get(id)
    const observed = records.get(observedKey(book.id, id)) as ObservedRecord | undefined
    // Without a base the events create the record, so any trace of it here speaks against that.
    if (!base) return row || observed ? '本机已有此流水或观察记录，不能重新新增' : undefined

    // A missing row is fine, but one that is there has to be synced, not deleted, and equal to the
    // server's copy.
    const isBase = !row || (row.sync_status === 'synced' && !isDeletedRow(row) && isAsLeft(base, row))
    // With the snapshot at 40 and the base at version 3, an observation at 38 of version 3 is no
    // news, while one at 41 or of version 4 is. A missing version counts as 0.
    const isNews = observed && !(observed.value <= latest_seq && (observed.row_version ?? 0) <= base.version!)
    return isBase && !isNews ? undefined : '本机流水与核验基线不一致，不能覆盖本机更新'
  }

  const found = [...chains].map(([id, chain]) => [id, obstacleOf(id, chain)] as const)
  return new Map(found.flatMap(([id, words]) => (words ? [[id, new Failure(words)]] : [])))
}

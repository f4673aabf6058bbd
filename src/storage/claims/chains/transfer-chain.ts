/*
 * Finds the state from which the changes of a transfer that the server lacks can go on, and plays
 * them over it. The events are sorted and split into booked and missing ones. The legs before the
 * first missing change come from the server's rows or from replaying the booked changes, which
 * must lead to just those rows. All leg ids of the result share one list of missing events.
 */
import { Failure } from '@/base/failure'
import { isDeletedRow } from '@/ledger/records'
import type { TransactionRow } from '@/ledger/types'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'
import { compareOutboxEvents, eventEntityIds, type RecordEvent } from '../../changes/outbox-order'
import type { OfflineRecoveryEvidence } from '../evidence'
import { GONE_FROM_SERVER, splitHistory } from './event-history'
import type { ResumeChain } from './resume-chain'
import { areAsLeft, asDeviceHasIt } from './server-copy'
import { legsBeforeChange } from './transfer-history'
import { assertTransferLegs, assertWholeTransfer, replayTransferLegs } from './transfer-legs'

/** Where the changes of one transfer or settlement go on; nowhere when the server has them all. */
export function replayTransferChain(
  events: RecordEvent[],
  { results, snapshot }: OfflineRecoveryEvidence,
  bookId: string,
  currency: string,
): Map<string, ResumeChain> {
  const ordered = [...events].sort(compareOutboxEvents)
  const refusal = '转账只能接续已完成前缀后的完整未接收后缀'
  const { booked, missing } = splitHistory(ordered, results, refusal)
  const [first] = missing
  if (!first) return new Map()
  // Booked changes are checked too, since they may be replayed below.
  for (const event of ordered) assertWholeTransfer(event, bookId, currency)

  const { id, batch_id } = first.payload
  const stored = snapshot.transactions.filter((row) => (batch_id ? row.batch_id === batch_id : row.id === id))
  const isDetailed = [...ordered.map(({ payload }) => payload), ...stored].some(
    (row) => row.tag || row.images,
  )
  if (isDetailed && snapshot.transfer_metadata_version !== 1) {
    throw new Failure('服务端尚未支持转账标签与凭证一致性核验，请更新后重试')
  }
  const legs = replayTransferLegs(missing, legsBefore())
  return new Map(
    eventEntityIds(first).map((legId) => {
      // A deletion leaves no legs, so the row is null. A new transfer has no base, because its
      // creation is refused when the server has stored legs.
      const row = legs.find((leg) => leg.id === legId) ?? null
      const base = stored.find((leg) => leg.id === legId)
      return [legId, { events: missing, row, ...(base && { base }) }]
    }),
  )

  function legsBefore(): TransactionRow[] {
    if (!booked.length && first!.action === 'CREATE') {
      assertNewTransfer(first!, stored, snapshot)
      return []
    }
    if (!stored.length || stored.some(isDeletedRow)) throw new Failure(GONE_FROM_SERVER)
    assertTransferLegs(stored, bookId, currency)
    const [earliest] = booked
    // With nothing booked in the package, the server's legs are the start; the replay then refuses
    // a first change that names another version.
    if (!earliest) return stored.map((leg) => asDeviceHasIt(leg, first!.payload))

    const result = results.find(({ sync_id }) => sync_id === earliest.sync_id)
    const before =
      earliest.action === 'CREATE'
        ? []
        : legsBeforeChange(earliest, result, snapshot.latest_seq, bookId, currency)
    // Replaying the booked changes must end at the stored legs; otherwise something else changed
    // them in between, and the missing changes would be laid over a state the device never saw.
    const left = replayTransferLegs(booked, before)
    if (!areAsLeft(stored, left)) throw new Failure('转账已完成步骤与云端双腿不一致，可能有外部修改')
    return left
  }
}

function assertNewTransfer(event: RecordEvent, stored: TransactionRow[], snapshot: RecoverySnapshot) {
  const { missing_ids, batch_checks = [] } = snapshot
  // A server that sends no batch checks leaves the list empty, so the creation is refused rather
  // than taken for new.
  const isFree = batch_checks.some(({ id, available }) => id === event.payload.batch_id && available)
  if (stored.length || !isFree || !eventEntityIds(event).every((id) => missing_ids.includes(id))) {
    throw new Failure('转账双腿或批次已有历史记录，或服务端尚未提供批次核验')
  }
}

/*
 * Replays the queued changes of incomes and expenses step by step, to find the record they lead to
 * and to refuse a history with gaps. resumeRecord parts the history into booked and missing
 * events, fixes the state to start from, and plays the missing ones over it. Booked events are
 * replayed as well, and their result has to agree with the server's copy before anything is added.
 * Both replays go through replayTransactionChain, where each event is checked by itself and then
 * against the row before it. Nothing is sent or stored here.
 */
import { Failure } from '@/base/failure'
import { isAutomatic } from '@/ledger/record-sources'
import { isDeletedRow } from '@/ledger/records'
import { mergeTagPatch } from '@/ledger/tags'
import type { TransactionPayload, TransactionRow } from '@/ledger/types'
import type { EventChain } from '../../changes/fingerprints'
import { pendingRow } from '../../changes/mutate-record'
import { compareOutboxEvents, type RecordEvent } from '../../changes/outbox-order'
import type { OfflineRecoveryEvidence } from '../evidence'
import { findRepeats, GONE_FROM_SERVER, splitHistory } from './event-history'
import { asCreate, assertResumableCreate, hasPlainMeaning } from './resumable-create'
import type { ResumeChain } from './resume-chain'
import { asDeviceHasIt, isAsLeft, isSameState } from './server-copy'

/** Where the changes of one income or expense, given in order, go on; nowhere when the server has them all. */
export function resumeRecord(
  events: RecordEvent[],
  { results, snapshot }: OfflineRecoveryEvidence,
  bookId: string,
  currency: string,
): Map<string, ResumeChain> {
  const refusal = '同一流水仅允许已完成前缀和未接收后缀，不能跳过取消或未知步骤'
  const { booked, missing } = splitHistory(events, results, refusal)
  const [first] = missing
  if (!first) return new Map()

  const { id } = first.payload
  const stored = snapshot.transactions.find((row) => row.id === id)
  const isNew = !booked.length && first.action === 'CREATE'
  if (isNew && !(stored && isAutomatic(first.payload))) {
    // Absence from the transactions is not enough; the server has to list the id as missing.
    // Otherwise a record it knows in some other form could be made again.
    if (stored || !snapshot.missing_ids.includes(id)) {
      throw new Failure('云端已有此流水或删除标记，不能按备份重新新增')
    }
    return replayTransactionChain(missing, bookId, currency)
  }

  if (!stored || isDeletedRow(stored)) throw new Failure(GONE_FROM_SERVER)
  // Looks at the server's copy, not the payload, to make sure that the record is still a plain
  // income or expense.
  assertResumableCreate(asCreate(first, stored), bookId, currency, true)
  const isLinked = events.some(({ payload }) => payload.receipt_item_id || payload.batch_id)
  if (isLinked && snapshot.receipt_metadata_version !== 1) {
    throw new Failure('服务端尚未提供收据关联核验，请更新后重试')
  }
  // The new phone runs the same plans: what both have made counts as booked, and the server takes it twice for one.
  const done = isNew ? [first] : booked
  // With nothing booked, the server's copy is the starting point, and the version check in
  // rowAfter finds out whether the first change was based on it.
  const before = done.length
    ? replayBooked(done, stored, bookId, currency)
    : asDeviceHasIt(stored, first.payload)
  const open = events.slice(done.length)
  const row = open.length ? replayTransactionChain(open, bookId, currency, [before]).get(id)!.row : before
  // Holds `missing`, not `open`: for a plan that both phones ran, [CREATE, UPDATE] replays only
  // the UPDATE but still sends both.
  return new Map([[id, { events: missing, row, base: stored }]])
}

/** The record after the booked changes, which has to be what the server holds. */
function replayBooked(booked: RecordEvent[], stored: TransactionRow, bookId: string, currency: string) {
  const { action, payload } = booked[0]!
  // When the queue starts with a booked UPDATE, the record before it is unknown, so its own
  // payload stands in. At version 3 it gives a row of version 4, which is then compared with the
  // server's.
  const before = action === 'UPDATE' ? [payload] : []
  const { row } = replayTransactionChain(booked, bookId, currency, before).get(stored.id)!
  if (!row) throw new Failure('已完成删除后不能接续旧修改')
  if (!isAsLeft(stored, row)) throw new Failure('已完成步骤的结果与云端当前流水不一致，请核对外部修改')
  return row
}

/** Plays changes of incomes and expenses over the records as they were before. */
export function replayTransactionChain(
  events: RecordEvent[],
  bookId: string,
  currency: string,
  before: TransactionRow[] = [],
): Map<string, EventChain> {
  if (findRepeats(events).length) throw new Failure('原操作顺序或请求编号重复')
  // Deleted rows and those of other books count as unknown, so an update or deletion of them is
  // refused.
  const known = before.filter((row) => row.book_id === bookId && !isDeletedRow(row))
  const chains = new Map<string, EventChain>()
  for (const event of [...events].sort(compareOutboxEvents)) {
    assertWholeRecord(event, bookId, currency)
    const { id } = event.payload
    const chain = chains.get(id)
    // A null row in the chain means deleted and must not fall back to the known row, or a later
    // change would revive it.
    const former = chain ? chain.row : known.find((row) => row.id === id)
    chains.set(id, { events: [...(chain?.events ?? []), event], row: rowAfter(event, former) })
  }
  return chains
}

function assertWholeRecord(event: RecordEvent, bookId: string, currency: string) {
  if (!hasPlainMeaning(event.payload)) throw new Failure('原操作版本或更新语义不支持接续')
  assertResumableCreate(asCreate(event, event.payload), bookId, currency, event.action !== 'CREATE')
}

/** `former` is null once the record has been deleted, and missing when nothing is known of it. */
function rowAfter({ action, payload }: RecordEvent, former?: TransactionRow | null): TransactionRow | null {
  const version = payload.version!
  if (action === 'CREATE') {
    // Null is refused along with an existing row, so a deleted record can't be created again.
    if (former !== undefined || version !== 1) throw new Failure('同一流水重复新增或新增版本无效')
    return pendingRow(payload, version)
  }
  if (!former) throw new Failure('缺少可核对的流水基线，或删除后仍有后续操作')
  // A change names the version it was based on and leads to the next: CREATE 1 gives row 1, UPDATE
  // 1 gives row 2, and a following UPDATE has to say 2. If it says 3, a step is missing.
  if (version !== former.version) throw new Failure('连续操作版本不连续，不能猜测缺失步骤')
  if (ORIGIN.some((field) => (payload[field] ?? null) !== (former[field] ?? null))) {
    throw new Failure('连续操作更改了不可重建的原始来源或备注')
  }
  if (action === 'DELETE') {
    if (!isSameState(payload, former)) throw new Failure('删除载荷与前一步流水状态不一致')
    return null
  }
  assertWholeChange(payload, former)
  return pendingRow({ ...payload, ...mergeTagPatch(payload, former) }, version + 1)
}

const ORIGIN = ['source_type', 'source_ref', 'raw_notes', 'receipt_item_id', 'batch_id'] as const

/** A change carries the whole new record. What it lacks was perhaps never meant to go. */
function assertWholeChange(payload: TransactionPayload, former: TransactionRow) {
  const tag = payload.tags ? [] : (['tag'] as const)
  // Undefined means left out, while null is a stated clearing: after notes `晚饭`, a payload without
  // notes is refused, but one with null passes.
  const isLeftOut = (field: keyof TransactionRow) =>
    (former[field] ?? null) !== null && payload[field] === undefined
  if ((['notes', 'images', 'trans_time', ...tag] as const).some(isLeftOut)) {
    throw new Failure('修改载荷缺少前一步字段，不能把部分补丁猜测为完整状态')
  }
  // Null, an empty text and a missing value all count as cleared here, so unlike notes these
  // fields can't be emptied by a resumed change.
  const isCleared = (field: keyof TransactionRow) => former[field] && !payload[field]
  if ((['trans_time', 'account_id', 'category_id', ...tag] as const).some(isCleared)) {
    throw new Failure('时间、标签或关联资料清空语义不明确，保留原操作核对')
  }
}

/*
 * Decides whether a server snapshot may be used to settle a conflict group, and throws a Failure
 * at the first mismatch. The checks go from the outside in: readability and book, then each
 * transaction row, then coverage of the group's ids, age, and last the shape of transfers. Later
 * checks rely on the earlier ones, for instance on transactions being an array. isPair can also be
 * used alone to test two transfer legs.
 */
import { Failure } from '@/base/failure'
import { isDeletedRow } from '@/ledger/records'
import type { AccountRow, CategoryRow, TransactionRow } from '@/ledger/types'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'
import { TRANSFER_PAIRS } from '../changes/mutate-transfer'
import type { ConflictGroup } from './conflict-groups'

const ENTRY_TYPES: unknown[] = ['EXPENSE', 'INCOME', 'TRANSFER']
export const LONE_SETTLEMENTS: unknown[] = ['SETTLEMENT', 'SETTLEMENT_OUT', 'SETTLEMENT_IN']

/** Refuses a snapshot that does not answer for the whole group. */
export function assertRecoverySnapshot(group: ConflictGroup, snapshot: RecoverySnapshot) {
  if (!isReadable(group, snapshot)) throw new Failure('云端恢复快照无效或无账本查看权限，请重新读取')
  const { transactions, missing_ids, accounts, categories, latest_seq } = snapshot
  if (group.entity_type !== 'transaction' && ![accounts, categories].every(belongTo(group.book_id))) {
    throw new Failure('云端资料快照归属无效')
  }

  const ids = new Set<string>()
  for (const row of transactions) {
    if (ids.has(row.id) || !isWholeRow(row, group.book_id)) {
      throw new Failure('云端流水快照格式或账本不一致，不能恢复')
    }
    ids.add(row.id)
    // A row whose id the group does not know is accepted when it shares the group's batch, because
    // the local change may have named one leg of a transfer.
    if (!group.entity_ids.includes(row.id) && !(group.batch_id && row.batch_id === group.batch_id)) {
      throw new Failure('云端快照包含当前冲突组之外的流水')
    }
  }
  if (missing_ids.some((id) => ids.has(id))) throw new Failure('云端快照同时标记存在与缺失，请重新读取')
  // An id counts as answered when the server returned its row or reported it missing. Silence
  // about one id refuses the snapshot of a transaction group.
  const isCovered = group.entity_ids.every((id) => ids.has(id) || missing_ids.includes(id))
  if (group.entity_type === 'transaction' && !isCovered) {
    throw new Failure('云端快照未覆盖全部关联流水，不能裁决')
  }
  // With a known change at seq 12, a snapshot at 11 is refused and one at 12 passes.
  if (group.latest_remote.some((change) => change.seq > latest_seq)) {
    throw new Failure('云端快照早于本地已知变更，请重新读取')
  }
  checkTransfers(group, transactions)
}

function isReadable({ book_id }: ConflictGroup, snapshot: RecoverySnapshot): boolean {
  return Boolean(
    snapshot?.book?.id === book_id &&
    snapshot.capabilities?.view === true &&
    Number.isSafeInteger(snapshot.latest_seq) &&
    snapshot.latest_seq >= 0 &&
    Array.isArray(snapshot.transactions) &&
    Array.isArray(snapshot.missing_ids),
  )
}

const belongTo = (bookId: string) => (entries: (AccountRow | CategoryRow)[]) =>
  Array.isArray(entries) &&
  entries.every(({ id, book_id }) => id && book_id === bookId) &&
  new Set(entries.map(({ id }) => id)).size === entries.length

/**
 * A live row needs a positive whole amount in minor units and a known type. A deleted one passes
 * without them, but still needs its id, the right book and a version of at least 1.
 */
function isWholeRow(row: TransactionRow, bookId: string): boolean {
  const { id, book_id, version, amount_minor, type } = row
  const isPriced = Number.isSafeInteger(amount_minor) && amount_minor! > 0 && ENTRY_TYPES.includes(type)
  return Boolean(
    id &&
    book_id === bookId &&
    Number.isSafeInteger(version) &&
    version! >= 1 &&
    (isDeletedRow(row) || isPriced),
  )
}

function checkTransfers({ batch_id }: ConflictGroup, transactions: TransactionRow[]) {
  const legs = transactions.filter(({ type }) => type === 'TRANSFER')
  if (!legs.length) return
  if (batch_id) {
    if (!isPair(legs, batch_id)) {
      throw new Failure('转账双腿的批次、方向、金额或版本不一致，需先服务端对账修复')
    }
  } else if (legs.some((leg) => leg.batch_id || !LONE_SETTLEMENTS.includes(leg.business_kind))) {
    throw new Failure('普通转账缺少有效双腿批次，不能猜测恢复')
  }
}

/** Whether the rows are both legs of one transfer, in the same state. */
export function isPair(legs: TransactionRow[], batchId: string): boolean {
  const [a, b] = legs
  if (legs.length !== 2 || !a?.account_id || !b?.account_id) return false
  // Sorted so that the joined kinds read the same whichever leg comes first.
  const kinds = legs.map((leg) => leg.business_kind).sort()
  return (
    legs.every((leg) => leg.batch_id === batchId) &&
    a.account_id !== b.account_id &&
    a.currency === b.currency &&
    a.version === b.version &&
    a.amount_minor === b.amount_minor &&
    a.trans_date === b.trans_date &&
    isDeletedRow(a) === isDeletedRow(b) &&
    TRANSFER_PAIRS.includes(kinds.join())
  )
}

/*
 * Keeps the rules for the legs of transfers and lone settlements, and replays changes over them.
 * Stored legs and the changes themselves are checked by separate assertions, which callers run
 * before a replay. The replay takes each change in the given order and hands its legs to the next,
 * so a gap in the versions stops it.
 */
import { Failure } from '@/base/failure'
import { isDeletedRow, normalizeTransaction } from '@/ledger/records'
import type { TransactionPayload, TransactionRow } from '@/ledger/types'
import { changedLeg, isCompleteTransfer, newLegs } from '../../changes/mutate-transfer'
import { eventEntityIds, type RecordEvent } from '../../changes/outbox-order'
import { isPair, LONE_SETTLEMENTS } from '../../conflicts/recovery-snapshot'
import { parseVoucherDigests } from '../vouchers'
import { asCreate, assertResumableCreate, hasPlainMeaning, isCount } from './resumable-create'
import { isSameState } from './server-copy'

/** Accepts both legs of a transfer, or the one record of a settlement that touches one account of the book at most. */
export function assertTransferLegs(legs: TransactionRow[], bookId: string, currency: string) {
  // The first leg decides which rule holds. An empty list has no batch and is no lone settlement,
  // so it is refused.
  const batchId = legs[0]?.batch_id
  const areSound = legs.every((leg) => isSoundLeg(leg, bookId, currency))
  if (!batchId && !(areSound && isLoneSettlement(legs))) {
    throw new Failure('单边结清必须有明确方向和账户；无现金结清不得猜测资产方向')
  }
  if (batchId && !(areSound && isPair(legs, batchId) && legs[0]!.trans_time === legs[1]!.trans_time)) {
    throw new Failure('转账必须是同批次、同金额和版本、不同账户的完整转出／转入双腿')
  }
  for (const leg of legs) parseVoucherDigests(leg)
}

/**
 * The amount in minor units is left out and worked out again, so a leg whose two amounts disagree
 * is refused.
 */
const isSoundLeg = (leg: TransactionRow, bookId: string, currency: string) =>
  leg.book_id === bookId &&
  leg.type === 'TRANSFER' &&
  leg.currency === currency &&
  !isDeletedRow(leg) &&
  isCount(leg.version, 1) &&
  !leg.category_id &&
  !leg.receipt_item_id &&
  leg.amount_minor === normalizeTransaction({ ...leg, amount_minor: undefined }).amount_minor

/**
 * A plain SETTLEMENT must have no account, while the other lone kinds must name one.
 */
const isLoneSettlement = (legs: TransactionRow[]) =>
  legs.length === 1 &&
  LONE_SETTLEMENTS.includes(legs[0]!.business_kind) &&
  Boolean(legs[0]!.account_id) === (legs[0]!.business_kind !== 'SETTLEMENT')

/** Refuses a change that does not say all of both legs. */
export function assertWholeTransfer(event: RecordEvent, bookId: string, currency: string) {
  const { batch_id, related_ids, transfer, business_kind: _, ...rest } = event.payload
  // The check for ordinary records is reused: what belongs to transfers is taken off and the type
  // passed as EXPENSE. The real type is still in the rest and is checked below.
  assertResumableCreate(asCreate(event, { ...rest, type: 'EXPENSE' }), bookId, currency, true)
  // Creations alone carry the transfer part. Repeated ids count once, so a batch that names the
  // same leg twice gives 1 instead of 2 and is refused.
  const isWhole =
    hasPlainMeaning(rest) &&
    rest.type === 'TRANSFER' &&
    rest.trans_time &&
    !rest.category_id &&
    !rest.receipt_item_id &&
    Boolean(transfer) === (event.action === 'CREATE') &&
    new Set(related_ids ?? [rest.id]).size === (batch_id ? 2 : 1)
  if (!isWhole) throw new Failure('转账原请求的配对、版本或字段语义不完整，保留核对')
}

/** Plays the changes of one transfer over its legs as they were before. None are left when it was deleted. */
export const replayTransferLegs = (events: RecordEvent[], before: TransactionRow[]) =>
  events.reduce(legsAfter, before)

function legsAfter(legs: TransactionRow[], event: RecordEvent): TransactionRow[] {
  const { action, payload } = event
  if (action === 'CREATE') {
    const isNew = !legs.length && payload.version === 1 && !payload.source_type && !payload.source_ref
    if (!isNew || !isCompleteTransfer(payload)) throw new Failure('转账新增必须携带唯一的原始双腿与批次')
    return newLegs(payload)
  }
  const leg = legs.find(({ id }) => id === payload.id)
  const isAboutLegs = eventEntityIds(event).every((id) => legs.some((other) => other.id === id))
  // Null and undefined count as equal here. The version must match as well: legs at version 3 take
  // only a change made on version 3.
  if (!leg || !isAboutLegs || FIXED.some((field) => (payload[field] ?? null) !== (leg[field] ?? null))) {
    throw new Failure('转账修改的双腿、原始来源或版本不连续')
  }
  // A deletion must carry the very state it removes. The empty list it leaves makes a later edit
  // fail, as its leg is not found.
  if (action === 'DELETE') {
    if (!isSameState(payload, leg)) throw new Failure('转账删除载荷与前一步状态不一致')
    return []
  }
  // An omitted field is not the same as a cleared one: if the leg has a tag, null passes but
  // undefined is refused.
  if (DETAILS.some((field) => (leg[field] ?? null) !== null && payload[field] === undefined)) {
    throw new Failure('转账修改缺少完整备注、标签或凭证字段')
  }
  return legs.map((other) => changedLeg(other, payload))
}

const FIXED = ['account_id', 'business_kind', 'source_type', 'source_ref', 'raw_notes', 'version'] as const
const DETAILS = ['notes', 'trans_time', 'tag', 'images'] as const satisfies (keyof TransactionPayload)[]

/*
 * Decides whether a counted balance may be booked, and logs it if so. The balances are projected
 * anew from the checkpoint, the intents and the queued events, all read in the caller's
 * transaction, so nothing can change between the check and the write. The event is then compared
 * with that projection and its arithmetic redone. All checks come before the first write here. The
 * result maps the account to the payload for the caller to carry on with.
 */
import type { FinancialCheckpoint } from '@/ledger/checkpoint'
import { Failure } from '@/base/failure'
import { parseBalanceMinor } from '@/ledger/money'
import type { BalanceAdjustment, OutboxEvent } from '@/ledger/outbox-event'
import { computeFinancialProjection } from '@/ledger/projection/financial-projection'
import { readCheckpointRows } from '../mirror/checkpoint'
import { neededCheckpointSeq } from '../mirror/required-seq'
import {
  checkpointKey,
  cursorKey,
  entryCacheKey,
  intentKey,
  requiredSeqKey,
  wholeSeqKey,
} from '../store/meta-keys'
import type { StoreTransaction } from '../store/store-transaction'
import { addAdjustmentLog } from './adjustment-log'
import type { LeftRows } from './projection-intents'

const LONGEST_REMARK = 255

/** Books a corrected balance, if the balance still is what the person saw. */
export async function mutateAdjustment(
  transaction: StoreTransaction,
  event: OutboxEvent<'account_adjust'>,
): Promise<LeftRows> {
  const { action, book_id, payload } = event
  const { currency, accounts } = await projectNow(transaction, book_id)

  const account = accounts.find(({ id }) => id === payload.account_id)
  const isMeant = action === 'CREATE' && payload.adjustment_schema === 1 && payload.book_id === book_id
  if (!isMeant || !account || payload.currency !== currency) throw new Failure('调账账户或币种无效')
  // The projection gives the current balance as a string, so the expected number is turned into
  // one. The safe integer check comes first because a larger number may already have been rounded.
  // Comparing the opening balance too catches a change that happens to leave the current balance
  // equal.
  if (
    !Number.isSafeInteger(payload.expected_balance_minor) ||
    String(payload.expected_balance_minor) !== account.current_balance_minor ||
    payload.expected_initial_minor !== account.initial_balance_minor
  ) {
    throw new Failure('余额已被其他页面或流水修改，请重新核对后调整')
  }
  if (!isExact(payload)) throw new Failure('调账金额计算无效或超出安全范围')
  // Spreading counts code points, so an emoji stored as two UTF-16 units counts once.
  if (typeof payload.remark !== 'string' || [...payload.remark].length > LONGEST_REMARK) {
    throw new Failure('调账备注最多 255 字')
  }
  addAdjustmentLog(transaction, event)
  return new Map([[payload.account_id, payload]])
}

/**
 * The correction moves the opening balance by the same difference as the current one: 8000 - 8750
 * = -750, so 10000 becomes 9250. The text and the minor units must name the same amount.
 */
function isExact(payload: BalanceAdjustment): boolean {
  const { new_balance, currency, new_balance_minor, expected_balance_minor } = payload
  const difference = new_balance_minor - expected_balance_minor
  const initial = payload.expected_initial_minor + difference
  return (
    parseBalanceMinor(new_balance, currency) === new_balance_minor &&
    initial === payload.result_initial_minor &&
    Number.isSafeInteger(difference) &&
    Number.isSafeInteger(initial)
  )
}

/** The balances as they stand at this moment, inside the transaction that changes one of them. */
async function projectNow(transaction: StoreTransaction, bookId: string) {
  const { meta } = transaction
  const [checkpoint, cursor, wholeSeq, requiredSeq, accounts, intents, events] = await Promise.all([
    meta.value(checkpointKey(bookId)),
    meta.value(cursorKey(bookId)),
    meta.value(wholeSeqKey(bookId)),
    meta.value(requiredSeqKey(bookId)),
    meta.value(entryCacheKey(bookId, 'account')),
    meta.family(intentKey(bookId)),
    transaction.allBy('outbox', 'book_id', bookId),
  ])
  // Without a checkpoint there is no base to count from, so a correction cannot be made.
  if (!checkpoint) throw new Failure('请先联网下载完整财务基线，再核对余额；普通记账仍可离线使用')

  // The stored checkpoint is completed with its rows, which are read separately.
  const whole: FinancialCheckpoint = {
    ...checkpoint,
    rows: await readCheckpointRows(transaction, checkpoint),
  }
  // The projection is also told how far the checkpoint must reach, judged by the feed, the account
  // list and the other marks.
  return computeFinancialProjection(whole, {
    intents,
    events,
    requiredSeq: neededCheckpointSeq({
      checkpoint,
      cursor,
      wholeSeq,
      requiredSeq,
      listedSeq: accounts?.observed_seq,
    }),
  })
}

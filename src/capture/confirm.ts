/*
 * Turns a waiting capture into a record, for a person or without one. It reads the stored capture
 * first, settles the states that can't be booked, checks the payment and the chosen category and
 * account, and then creates the record under the guard from commit-guard. Only after that does it
 * look at related notices and announce the new record, so a failure in those later steps can't
 * undo the booking.
 */
import { formatChinaTime, formatLocalDate } from '@/ledger/calendar'
import { entryTypeOf, hasKnownKind } from '@/ledger/capture/capture'
import { AutomaticCaptureReviewRequired } from '@/ledger/capture/decision'
import { isSummaryAmountText } from '@/ledger/capture/payment-texts'
import { Failure } from '@/base/failure'
import { matchDebitCardByTail } from '@/ledger/matching/match-account'
import { getCachedAccounts, getCachedCategories } from '@/link/metadata/entry-metadata'
import { createTransaction, type EntryInput } from '@/link/records/entries'
import { announce } from '@/platform/events'
import { isIdentityCurrent } from '@/storage/identity'
import type { MetaTable } from '@/storage/store/meta-table'
import { getActiveRow } from '@/storage/views'
import { requireLedger, withCaptures } from './capture-store'
import { setAutomationState } from './captures'
import { createCaptureMutationGuard, needsNobody } from './commit-guard'
import { keyOf, putListed } from './kept-captures'
import { doubtOtherNotices } from './possible-duplicate'
import { reconcileAutomationRelations } from './relations'
import type { AutomationCapture, CapturedRecord } from './types'

/** Makes a record of a payment. One that was booked before gives the record that it became. */
export async function confirmAutomationEvent(
  listed: AutomationCapture,
  categoryId: string,
  accountId: string,
  { automatic = false } = {},
): Promise<CapturedRecord> {
  const identity = requireLedger(listed)
  // An automatic booking only reads here. A person's choice is written down at once, before any
  // check that may fail.
  const capture = await withCaptures(identity, automatic ? 'readonly' : 'readwrite', (meta) =>
    automatic ? meta.value(keyOf(listed)) : takeInHand(meta, listed),
  )
  // The account or book can change while the transaction is awaited, so the identity is checked
  // again.
  if (!capture || !isIdentityCurrent(identity)) throw new Failure('原始待办不存在或账号账本已切换')
  const { state, transaction_id: bookedAs } = capture
  // Confirming twice makes no second record. The id is set after the spread, so the caller gets it
  // whatever the row holds, and `replayed` tells this case from a new booking.
  if (state === 'COMMITTED' && bookedAs) return { ...getActiveRow(bookedAs), id: bookedAs, replayed: true }
  if (state === 'LINKED') throw new Failure('这条通知已归并到已有账目，无需再次入账')
  if (state !== 'PENDING') throw new Failure('请先将已忽略记录恢复为待确认')
  if (automatic) await assertCertain(capture, accountId)
  assertPayment(capture)

  // Other work may touch the capture between the reading above and this write. The guard therefore
  // checks it again, and the expected book goes along with the entry.
  const record = await createTransaction(
    { ...entryOf(capture, categoryId, accountId), expected_book_id: identity.bookId },
    { captureGuard: createCaptureMutationGuard(capture, identity, automatic) },
  )
  if (automatic) {
    // The copy in hand still says PENDING, although the guard has marked the stored one. The
    // reconciliation gets a copy with the booked state and the id of the record.
    const booked = {
      ...capture,
      state: 'COMMITTED',
      transaction_id: record.id,
      committed_automatically: true,
    }
    // The record exists by now. An error passed on from here would make a finished booking look
    // like a failed one, so it is swallowed, as it is for the doubts below.
    await reconcileAutomationRelations(booked as AutomationCapture).catch(() => {})
  }
  await doubtOtherNotices(capture).catch(() => {})
  announce('transaction-created')
  return record
}

/** From now on a person decides, also when they don't get to the end. */
async function takeInHand(meta: MetaTable, listed: AutomationCapture) {
  const capture = await meta.value(keyOf(listed))
  // A missing capture, or one in another state, is handed back unchanged; the caller has a message
  // for each case.
  if (capture?.state !== 'PENDING') return capture
  const taken = { ...capture, user_review_required: true }
  putListed(meta, taken)
  return taken
}

function assertPayment({ merchant, kind, occurred_at_epoch_ms: time }: AutomationCapture) {
  if (isSummaryAmountText(merchant)) throw new Failure('汇总金额不能作为单笔交易入账，请核对真实支付记录')
  if (!hasKnownKind(kind)) throw new Failure('来源收支方向不明确，请先核对原始记录')
  // A time that is missing, fractional, zero or negative stops here, before a date is made from
  // it.
  if (!Number.isSafeInteger(time) || time <= 0) throw new Failure('来源日期无效，待办已保留')
}

/** Without a person a payment is booked only when nothing about it is in doubt, and a bank's card is the right one. */
async function assertCertain(capture: AutomationCapture, accountId: string) {
  if (!needsNobody(capture)) throw new AutomaticCaptureReviewRequired(capture)
  const { payment_channel, account_hint } = capture
  if (payment_channel !== 'BANK') return
  // The account has to be the very card that the tail in the notice points to. If not, the capture
  // is first stored as waiting for its missing details, and the error carries it in that form.
  if (matchDebitCardByTail(account_hint, getCachedAccounts())?.id === accountId) return
  throw new AutomaticCaptureReviewRequired(
    await setAutomationState(capture, 'PENDING', { reason: 'metadata_missing', automatic: true }),
  )
}

function entryOf(capture: AutomationCapture, categoryId: string, accountId: string): EntryInput {
  if (!categoryId || !accountId) throw new Failure('请明确选择分类和账户')
  const { kind, merchant, amount, currency, occurred_at_epoch_ms: time, source } = capture
  const type = entryTypeOf(kind)
  // Ids alone aren't enough: the category must be among those of the payment's type and the
  // account must still be known. Their present names go into the entry, not those shown when the
  // choice was made.
  const category = getCachedCategories(type).find(({ id }) => id === categoryId)
  const account = getCachedAccounts().find(({ id }) => id === accountId)
  if (!category || !account) throw new Failure('分类或账户已变化，请重新选择')
  return {
    type,
    amount,
    currency,
    trans_date: formatLocalDate(time),
    trans_time: formatChinaTime(time),
    category_id: category.id,
    category_name: category.name,
    category_icon: category.icon_key,
    account_id: account.id,
    account_name: account.name,
    notes: kind === 'REFUND' ? `[退款] ${merchant}` : merchant,
    source,
  }
}

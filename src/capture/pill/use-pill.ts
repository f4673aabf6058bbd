import { onScopeDispose, ref, type Ref } from 'vue'
import { sentenceOf } from '@/base/failure'
import type { TransactionRow } from '@/ledger/types'
import { deleteTransaction } from '@/link/records/entries'
import { announce, listen } from '@/platform/events'
import { captureIdentity, isIdentityCurrent, type SessionIdentity } from '@/storage/identity'
import { getActiveRow } from '@/storage/views'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { confirmAutomationEvent } from '../automation-inbox'
import { moneyOf } from '../describe-payment'
import { incrementAutoRecordCount } from '../settings/auto-record-count'
import { loadAutoTrackingSettings } from '../settings/automation-settings'
import type { CaptureIngestResult } from '../types'
import type { CapturePillData } from './pill-payment'

interface Pill {
  show(payment: CapturePillData): void
  dismiss(): void
}

interface Heard {
  /** The ledger has another record, or one less. */
  changed(): void
  edit(record: TransactionRow): void
}

/** Decides which payments the pill shows, and does what the person answers. */
export function usePill(pill: Readonly<Ref<Pill | null>>, heard: Heard) {
  const mode = ref(loadAutoTrackingSettings().mode)
  /** What the pill has shown last, and to whom. */
  let shown: { outcome: CaptureIngestResult; identity: SessionIdentity } | undefined
  /** The shell may hand a payment over again: nobody is asked twice. */
  const offered = new Set<string>()

  function tell(outcome: CaptureIngestResult, isNew: boolean) {
    const { state, event, row, replayed } = outcome
    if (!event || replayed) return
    if (state === 'committed' && row) {
      if (!row.replayed) incrementAutoRecordCount()
      show(outcome)
      heard.changed()
    } else if (isNew && canBeConfirmed(outcome) && !offered.has(event.key)) {
      offered.add(event.key)
      show(outcome)
    }
  }

  function show(outcome: CaptureIngestResult) {
    const { event, category, account, row } = outcome
    mode.value = row ? 'silent' : 'pill'
    shown = { outcome, identity: captureIdentity() }
    pill.value?.show({
      ...event,
      category_name: category?.name,
      account_name: account?.name,
      transaction_id: row?.id,
    })
  }

  function forget() {
    shown = undefined
  }

  /** What the pill has shown, unless it was to another person or in another book. */
  function takeShown() {
    const taken = shown && isIdentityCurrent(shown.identity) ? shown : undefined
    forget()
    return taken
  }

  async function undoAutoRecord({ merchant, transaction_id }: CapturePillData) {
    const taken = takeShown()
    if (!taken || !transaction_id) return
    try {
      await deleteTransaction(transaction_id)
      if (!isIdentityCurrent(taken.identity)) return
      heard.changed()
      void showAppAlert(`已撤销【${merchant}】这一笔自动记账`, '撤销成功', '↩️')
    } catch (error) {
      if (isIdentityCurrent(taken.identity))
        void showAppAlert(sentenceOf(error, '撤销失败，请重试'), '提示', '⚠️')
    }
  }

  async function confirmPillCapture(payment: CapturePillData) {
    const taken = takeShown()
    if (!taken) return
    const { event, category, account } = taken.outcome
    try {
      const record = await confirmAutomationEvent(event!, category!.id, account!.id)
      if (!isIdentityCurrent(taken.identity)) return
      if (!record.replayed) incrementAutoRecordCount()
      heard.changed()
      void showAppAlert(`已确认记账 ${moneyOf(payment)}`, '入账成功', '✅')
    } catch (error) {
      if (!isIdentityCurrent(taken.identity)) return
      announce('automation:open-inbox')
      void showAppAlert(sentenceOf(error, '尚未入账，记录仍保存在本机待办中'), '请核对', '⚠️')
    }
  }

  function editAutoRecord({ transaction_id }: CapturePillData) {
    if (!takeShown()) return
    if (!transaction_id) return announce('automation:open-inbox')
    const record = getActiveRow(transaction_id)
    if (record) heard.edit(record)
  }

  for (const event of ['auth:login', 'auth:login-success', 'sync:book_changed']) {
    onScopeDispose(
      listen(event, () => {
        forget()
        pill.value?.dismiss()
      }),
    )
  }

  return { mode, tell, undoAutoRecord, confirmPillCapture, editAutoRecord, forget }
}

/** Nothing about it is unclear: it waits only because the user wants to be asked. */
const canBeConfirmed = ({ event, category, account }: CaptureIngestResult) =>
  loadAutoTrackingSettings().mode === 'pill' &&
  Boolean(category?.id && account?.id) &&
  (!event!.requires_review || event!.review_reason === 'user_confirmation')

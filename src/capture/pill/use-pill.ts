import { onScopeDispose, ref, type Ref } from 'vue'
import { deleteTransaction } from '@/link/records/entries'
import { announce, listen } from '@/platform/events'
import { editRecord } from '@/shell/record-entry'
import { captureIdentity, isIdentityCurrent, type SessionIdentity } from '@/storage/identity'
import { getActiveRow } from '@/storage/views'
import { showToast } from '@/ui/dialogs/toast'
import { useDeed } from '@/ui/use-deed'
import { confirmAutomationEvent } from '../automation-inbox'
import { moneyOf } from '../describe-payment'
import { incrementAutoRecordCount } from '../settings/auto-record-count'
import { loadAutoTrackingSettings } from '../settings/capture-settings'
import type { CaptureIngestResult } from '../types'
import type { CapturePillData } from './pill-payment'

interface Pill {
  show(payment: CapturePillData): void
  dismiss(): void
}

/** Decides which payments the pill shows, and does what the person answers. */
export function usePill(pill: Readonly<Ref<Pill | null>>) {
  const { attempt } = useDeed({ icon: '⚠️' })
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
    if (!takeShown() || !transaction_id) return
    const deed = async () => {
      await deleteTransaction(transaction_id)
      showToast(`已撤销【${merchant}】这一笔自动记账`)
    }
    await attempt('提示', deed, '撤销失败，请重试', transaction_id)
  }

  async function confirmPillCapture(payment: CapturePillData) {
    const taken = takeShown()
    if (!taken) return
    const { event, category, account } = taken.outcome
    const deed = async () => {
      const record = await confirmAutomationEvent(event!, category!.id, account!.id)
      if (!record.replayed && isIdentityCurrent(taken.identity)) incrementAutoRecordCount()
      showToast(`已确认记账 ${moneyOf(payment)}`)
    }
    const isDone = await attempt('请核对', deed, '尚未入账，记录仍保存在本机待办中', event!.key)
    if (!isDone && isIdentityCurrent(taken.identity)) announce('automation:open-inbox')
  }

  function editAutoRecord({ transaction_id }: CapturePillData) {
    if (!takeShown()) return
    if (!transaction_id) return announce('automation:open-inbox')
    const record = getActiveRow(transaction_id)
    if (record) void editRecord(record)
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

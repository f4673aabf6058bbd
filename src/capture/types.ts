import type { AutomationCapture } from '@/ledger/capture/capture'
import type { AccountRow, CategoryRow, TransactionRow } from '@/ledger/types'

export type { AutomationCapture, CaptureEvent, CaptureState, CheckedEvent } from '@/ledger/capture/capture'

/** What became of a payment that was taken in. */
export interface CaptureIngestResult {
  /** `unassigned`: it belongs to another user or book. */
  state: 'ignored' | 'unassigned' | 'pending' | 'committed'
  /** As it is kept now; nothing when it was refused. */
  event?: AutomationCapture
  category?: CategoryRow
  account?: AccountRow
  /** The record that it became just now. */
  row?: CapturedRecord
  /** It had been dealt with before. */
  replayed?: boolean
}

/** A record made of a payment. When it had been made before and deleted since, nothing is left but its id. */
export type CapturedRecord = Partial<TransactionRow> & { id: string; replayed?: boolean }

/** What the user wants to have recorded, on this device and for all books. */
export interface AutomationSettings {
  master_enabled: boolean
  engine_accessibility: boolean
  engine_notification: boolean
  /** `silent` books by itself, `pill` asks first. */
  mode: 'silent' | 'pill'
  channel_wechat: boolean
  channel_alipay: boolean
  channel_bank: boolean
  /** In whole units of the currency. Empty while nobody has typed one. */
  min_amount: number | ''
  auto_direction: boolean
  auto_account: boolean
  blacklist_keywords: string[]
}

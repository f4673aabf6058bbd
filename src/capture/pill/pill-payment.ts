import type { CaptureEvent } from '../types'

/** What the pill tells of a payment. */
export interface CapturePillData extends Pick<
  CaptureEvent,
  'source_package' | 'source_event_id' | 'amount' | 'currency' | 'merchant' | 'payment_channel' | 'kind'
> {
  category_name?: string
  account_name?: string
  /** The record that it has become. */
  transaction_id?: string
}

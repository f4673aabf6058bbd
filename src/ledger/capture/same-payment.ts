import { formatLocalDate } from '../calendar'
import { toTenThousandths } from '../money'
import type { TransactionRow } from '../types'
import { entryTypeOf, type AutomationCapture } from './capture'

/** Notices of one payment, and its record, lie no further apart. */
export const CAPTURE_MATCH_WINDOW_MS = 90_000

type Payment = Pick<AutomationCapture, 'occurred_at_epoch_ms'>

/** The days on which something can lie that happened so shortly before or after. */
export const daysAround = (
  { occurred_at_epoch_ms: time }: Payment,
  ms = CAPTURE_MATCH_WINDOW_MS,
): string[] => [...new Set([time - ms, time + ms].map(formatLocalDate))]

export const isSameCaptureAmount = (one: AutomationCapture, other: AutomationCapture) =>
  one.currency === other.currency && one.kind === other.kind && isSameMoney(one, other)

export const isTimeNear = (one: Payment, other: Payment, ms = CAPTURE_MATCH_WINDOW_MS) =>
  Math.abs(one.occurred_at_epoch_ms - other.occurred_at_epoch_ms) <= ms

/** Whether a record may be of this payment, as far as its amount and time tell. */
export const isRecordNear = (row: TransactionRow, capture: AutomationCapture, ms = CAPTURE_MATCH_WINDOW_MS) =>
  row.type === entryTypeOf(capture.kind) &&
  Math.abs(timeOfRecord(row) - capture.occurred_at_epoch_ms) <= ms &&
  isSameMoney(row, capture)

type Money = Pick<TransactionRow, 'amount' | 'amount_minor' | 'currency'>
export const isSameMoney = (one: Money, other: Money) => toTenThousandths(one) === toTenThousandths(other)

/** Records without a time of day are taken for as old as their entry. */
function timeOfRecord({ trans_date, trans_time, created_at }: TransactionRow): number {
  const created = momentOf(created_at ?? '')
  if (!trans_time) return created
  // The keypad notes what the clock of the device shows, also abroad.
  const typed = Date.parse(`${trans_date}T${trans_time}`)
  return Math.abs(typed - created) < 60_000 ? created : Date.parse(`${trans_date}T${trans_time}+08:00`)
}

function momentOf(text: string): number {
  const moment = text.replace(' ', 'T')
  return Date.parse(/(?:z|[+-]\d{2}:?\d{2})$/i.test(moment) ? moment : `${moment}Z`)
}

import { Failure } from '@/base/failure'
import { sha256 } from '@/base/sha256'
import type { TransactionRow } from './types'

// A scheduled plan or an automatic capture may book the same thing twice, on one device or on two. The id of such a
// record follows from its origin, so that the second attempt finds the first.

export interface RecordSource {
  type: 'SCHEDULED' | 'AUTOMATION_NOTIFICATION'
  ref: string
}

/** Follows the title of a plan in the notes of what it has booked. Whoever looks for people's own words leaves it out. */
export const PLANNED = ' (定时计划执行)'

export const isAutomatic = ({ source_type }: Pick<TransactionRow, 'source_type'>) =>
  source_type === 'SCHEDULED' || source_type === 'AUTOMATION_NOTIFICATION'

export async function sourceTransactionId(bookId: string, source: RecordSource): Promise<string> {
  const hash = await digest([bookId, source.type, source.ref])
  return hash.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12}).*$/, '$1-$2-$3-$4-$5')
}

export async function scheduledSource(planId: string, periodKey: string): Promise<RecordSource> {
  return { type: 'SCHEDULED', ref: `schedule:${await digest([planId, periodKey])}` }
}

export async function notificationSource(paymentApp: string, sourceEventId: string): Promise<RecordSource> {
  if (!paymentApp || !sourceEventId) throw new Failure('缺少来源事件标识')
  return { type: 'AUTOMATION_NOTIFICATION', ref: `notification:${await digest([paymentApp, sourceEventId])}` }
}

const digest = (values: string[]) => sha256(new TextEncoder().encode(JSON.stringify(values)))

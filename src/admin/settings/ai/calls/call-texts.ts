import type { AIAuditLogRow } from '@/protocol/console/ai'
import { deviceDate, deviceTime } from '@/ledger/calendar'

/** On the clock of this device. What is no time stays as it came. */
export function formatLogTime(text: string): string {
  if (!text) return '-'
  const moment = new Date(text)
  return Number.isNaN(moment.getTime()) ? text : `${deviceDate(moment)} ${deviceTime(moment)}`
}

/** How an answer feels that took so long. */
export function patienceTone(latency: number): string {
  if (latency < 1500) return 'text-emerald'
  return latency < 5000 ? '' : 'font-bold text-warning'
}

export const isSuccess = ({ status }: Pick<AIAuditLogRow, 'status'>) => status.toUpperCase() === 'SUCCESS'

export const roleMark = ({ username, user_role }: AIAuditLogRow) =>
  user_role === 'admin' ? '管理员' : username ? '用户' : ''

import type { AIAuditLogRow } from '@/protocol/console/ai'
import { exactTime } from '@/ui/time-ago'

/** On the clock of this device. What is no time stays as it came. */
export const formatLogTime = (text: string) => exactTime(text) || text || '-'

/** How an answer feels that took so long. */
export function patienceTone(latency: number): string {
  if (latency < 1500) return 'text-emerald'
  return latency < 5000 ? '' : 'font-bold text-warning'
}

export const isSuccess = ({ status }: Pick<AIAuditLogRow, 'status'>) => status.toUpperCase() === 'SUCCESS'

export const roleMark = ({ username, user_role }: AIAuditLogRow) =>
  user_role === 'admin' ? '管理员' : username ? '用户' : ''

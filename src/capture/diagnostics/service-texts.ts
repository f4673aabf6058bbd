/*
 * Turns the state of the capture services into short texts, going from what can't be known to what
 * is certain: outside the shell nothing can be checked, and missing diagnostics are never taken
 * for a refusal.
 */
import { deviceDate, deviceTime } from '@/ledger/calendar'
import { REJECTION_REASONS, type RejectionReason } from './rejection-reasons'
import type { Services } from './services'

export type Engine = 'accessibility' | 'notification'

export const PHONE_ONLY = '仅手机可检测'

/**
 * Permission alone isn't a connection; both values must be exactly true.
 */
export const isConnected = (services: Services, engine: Engine) =>
  services[engine] === true && services.diagnostics?.[`${engine}_connected`] === true

export function connectionText(services: Services, engine: Engine) {
  const { inShell, diagnostics } = services
  if (!inShell) return PHONE_ONLY
  if (services[engine] === false) return '未授权'
  if (services[engine] === undefined || diagnostics?.[`${engine}_connected`] === undefined)
    return '连接状态待确认'
  if (isConnected(services, engine)) return '已连接'
  // With an end at 500 and a start at 300 the notification engine counts as cut off. Accessibility
  // reads as waiting in the same case.
  const { last_disconnected_at_ms: ended, last_connected_at_ms: began } = diagnostics
  return engine === 'notification' && ended > 0 && ended >= began ? '已断连' : '等待连接'
}

/** When something happened last, by the clock of the device. */
export function timeText({ inShell, diagnostics }: Services, time?: number) {
  if (!inShell) return PHONE_ONLY
  if (!diagnostics) return '暂不可读取'
  // Zero or a missing time becomes an invalid date and so gives the text for no record.
  const date = new Date(time || NaN)
  if (Number.isNaN(date.getTime())) return '暂无记录'
  return `${deviceDate(date).slice(5).replace('-', '/')} ${deviceTime(date)}`
}

export const reasonText = (code?: RejectionReason) => (code ? REJECTION_REASONS[code] : '暂无记录')

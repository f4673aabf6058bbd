import { androidBridge, askShell } from '@/platform/bridges'
import { readNativeOutbox } from '../native-outbox'
import { REJECTION_REASONS, type RejectionReason } from './rejection-reasons'

/** What the shell tells of its watching: times, counts and codes, and never what it read. */
export interface AutomationDiagnostics {
  schema: 1
  notification_authorized: boolean
  notification_connected: boolean
  accessibility_authorized?: boolean
  accessibility_connected?: boolean
  // Milliseconds since the epoch, or 0.
  last_notification_at_ms: number
  last_capture_at_ms: number
  last_connected_at_ms: number
  last_disconnected_at_ms: number
  last_screen_event_at_ms: number
  last_screen_capture_at_ms: number
  last_screen_rejection_at_ms: number
  /** Only shells that watch screens count them. */
  screen_event_count?: number
  screen_captured_count?: number
  last_screen_rejection_reason?: RejectionReason
  last_rejection_reason?: RejectionReason
}

/** The services that capture payments, as far as they are known. Without a shell nothing is. */
export interface Services {
  inShell: boolean
  accessibility?: boolean
  notification?: boolean
  /** The system may not put the shell to sleep. */
  battery?: boolean
  diagnostics?: AutomationDiagnostics
  canRetry: boolean
  /** How many payments wait in the shell. */
  queued: number
  /** The shell could not tell. */
  failed: boolean
}

export function readServices(): Services {
  const bridge = androidBridge()
  const services: Services = {
    inShell: Boolean(bridge),
    accessibility: flag(askShell(() => bridge?.isAccessibilityServiceEnabled?.())),
    notification: flag(askShell(() => bridge?.isNotificationListenerEnabled?.())),
    battery: flag(askShell(() => bridge?.isBatteryOptimizationIgnored?.())),
    canRetry: Boolean(bridge?.retryNotificationListener),
    queued: readNativeOutbox().length,
    failed: false,
  }
  try {
    const diagnostics = readDiagnostics(bridge?.getAutomationDiagnostics?.())
    if (!diagnostics) return services
    const { notification_authorized: notification, accessibility_authorized } = diagnostics
    return {
      ...services,
      diagnostics,
      notification,
      accessibility: accessibility_authorized ?? services.accessibility,
    }
  } catch {
    return { ...services, failed: true }
  }
}

/** Nothing for a text of a kind that we don't know. */
function readDiagnostics(text: unknown): AutomationDiagnostics | undefined {
  const told = typeof text === 'string' ? JSON.parse(text) : undefined
  const { schema, notification_authorized, notification_connected } = told ?? {}
  const isKnown = schema === 1 && [notification_authorized, notification_connected].every(isFlag)
  if (!isKnown) return undefined
  return {
    schema,
    notification_authorized,
    notification_connected,
    accessibility_authorized: flag(told.accessibility_authorized),
    accessibility_connected: flag(told.accessibility_connected),
    last_notification_at_ms: time(told.last_notification_at_ms),
    last_capture_at_ms: time(told.last_capture_at_ms),
    last_connected_at_ms: time(told.last_connected_at_ms),
    last_disconnected_at_ms: time(told.last_disconnected_at_ms),
    last_screen_event_at_ms: time(told.last_screen_event_at_ms),
    last_screen_capture_at_ms: time(told.last_screen_capture_at_ms),
    last_screen_rejection_at_ms: time(told.last_screen_rejection_at_ms),
    screen_event_count: count(told.screen_event_count),
    screen_captured_count: count(told.screen_captured_count),
    last_screen_rejection_reason: reason(told.last_screen_rejection_reason),
    last_rejection_reason: reason(told.last_rejection_reason),
  }
}

const isFlag = (value: unknown) => typeof value === 'boolean'
const flag = (value: unknown) => (typeof value === 'boolean' ? value : undefined)
const time = (value: unknown) => (Number.isFinite(value) ? Math.max(0, value as number) : 0)
const count = (value: unknown) =>
  Number.isSafeInteger(value) && (value as number) >= 0 ? (value as number) : undefined

function reason(code: unknown): RejectionReason | undefined {
  if (!code) return undefined
  return Object.hasOwn(REJECTION_REASONS, String(code)) ? (code as RejectionReason) : 'unknown'
}

import { androidBridge } from '@/platform/bridges'
import type { CaptureEvent } from './types'

/** The payments that wait in the Android shell. It drops those that this device has kept. */
export function readNativeOutbox(): CaptureEvent[] {
  try {
    const queue: unknown = JSON.parse(androidBridge()?.getPendingOutbox?.() || '[]')
    return Array.isArray(queue) ? queue : []
  } catch (error) {
    console.warn('Failed to parse outbox queue from native', error)
    return []
  }
}

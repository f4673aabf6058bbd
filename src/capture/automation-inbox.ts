import { Failure } from '@/ledger/failure'
import type { AutomationCapture, CapturedRecord, CaptureEvent, CaptureState } from './types'

// What this device keeps of captured payments. Each change is announced by `automation:inbox-changed`.

export interface StateChange {
  /** Why a person has to look at it. */
  reason?: string
  /** No person asked for the change. */
  automatic?: boolean
}

const soon = () => Promise.reject(new Failure('自动采集尚未就绪'))

/** Keeps a payment, once. Gives what is kept, or nothing when it isn't ours. */
export const captureAutomationEvent: (
  event: CaptureEvent & { capture_mode?: string },
) => Promise<AutomationCapture | undefined> = soon

/** What waits for the user, and what they ignored, in the current book. */
export const localAutomationEvents: () => Promise<AutomationCapture[]> = soon

export const setAutomationState: (
  capture: AutomationCapture,
  state: CaptureState,
  change?: StateChange,
) => Promise<void> = soon

/** Takes it out of the inbox for good. */
export const dismissAutomationEvent: (capture: AutomationCapture) => Promise<void> = soon

/** Empties the inbox, or only what was ignored. Gives the number. */
export const clearAllAutomationInbox: (scope?: 'all' | 'ignored') => Promise<number> = soon

/** Makes a record of it. */
export const confirmAutomationEvent: (
  capture: AutomationCapture,
  categoryId: string,
  accountId: string,
  options?: { automatic?: boolean },
) => Promise<CapturedRecord> = soon

import { Failure } from '@/ledger/failure'
import type { AutomationSettings, CaptureEvent, CaptureIngestResult } from './types'

/** The one way for a payment into the ledger: it becomes a record, waits in the inbox, or is none of ours. */
export async function ingestAutomationEvent(
  _event: CaptureEvent,
  _settings: AutomationSettings,
): Promise<CaptureIngestResult> {
  throw new Failure('自动采集尚未就绪')
}

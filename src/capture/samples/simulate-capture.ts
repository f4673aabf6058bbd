import { announce } from '@/platform/events'
import { captureIdentity } from '@/storage/identity'
import type { CaptureEvent } from '../types'
import { SAMPLES, type SampleId } from './samples'

/** Hands a sample over as the Android shell would hand over a payment. Without a book to put it in, it gives false. */
export function simulateCapture(id: SampleId): boolean {
  const { userId, bookId } = captureIdentity()
  if (userId === 'guest' || !bookId) return false
  const { name: _name, tag: _tag, event, ...payment } = SAMPLES[id]
  const now = Date.now()
  announce('automation:candidate', {
    ...payment,
    source_event_id: `mock_${event}_${now}`,
    occurred_at_epoch_ms: now,
    capture_user_id: userId,
    capture_book_id: bookId,
    capture_method: payment.source_package.startsWith('A11Y_') ? 'SCREEN' : 'NOTIFICATION',
    requires_review: true,
    review_reason: 'simulation',
    currency: 'CNY',
  } satisfies CaptureEvent)
  return true
}

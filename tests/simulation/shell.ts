import type { CaptureEvent } from '@/ledger/capture/capture'
import type { AndroidBridge } from '@/platform/bridges'

const nameOf = (app: string, event: string) => `${app} ${event}`

export type Shell = ReturnType<typeof createShell>

/** The Android application around the pages of a phone. It sees payments, and keeps each until a page has taken it over. */
export function createShell() {
  const waiting = new Map<string, CaptureEvent>()
  let owner = { capture_user_id: '', capture_book_id: '' }

  const bridge: AndroidBridge = {
    syncLedgerIdentity: (capture_user_id, capture_book_id) => (owner = { capture_user_id, capture_book_id }),
    getPendingOutbox: () => JSON.stringify([...waiting.values()]),
    ackCapturedEvent: (app, event) => void waiting.delete(nameOf(app, event)),
  }

  /** A payment belongs to whoever is signed in, and to the book that they have open. */
  function see(payment: CaptureEvent): CaptureEvent {
    const seen = { ...payment, ...owner }
    waiting.set(nameOf(seen.source_package!, seen.source_event_id!), seen)
    return seen
  }

  return { bridge, see, bookId: () => owner.capture_book_id }
}

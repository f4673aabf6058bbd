import { createAlarm } from '@/link/sync/sync-timing'
import { countSendableEvents } from '@/storage/outbox'
import { syncBadgesWithCloud } from './errands'
import { syncSkinWithCloud } from './skin/use-skin'

/** A device that comes online, and the syncs after it, ask several times in a row. */
const QUIET = 3_000

const askServer = createAlarm(() => {
  // What still waits to be sent brings a sync, and that asks again.
  if (countSendableEvents()) return
  void syncSkinWithCloud()
  void syncBadgesWithCloud()
  void import('./notices').then(({ checkActiveNotifications }) => checkActiveNotifications())
})

/** Asks for what only the server knows. The ledger itself is read live by whoever shows it. */
export function refreshAllViews() {
  askServer.set(QUIET)
}

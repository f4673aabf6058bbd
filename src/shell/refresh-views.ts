import { createAlarm } from '@/link/sync/sync-timing'
import { countSendableEvents } from '@/storage/outbox'
import { syncSkinWithCloud } from './skin/use-skin'

/** A record and its sync ask for a refresh several times in a row. */
const QUIET = 3_000

// What still waits to be sent brings a sync, and that asks again.
const askForSkin = createAlarm(() => countSendableEvents() || syncSkinWithCloud())

/** Asks for what only the server knows. The ledger itself is read live by whoever shows it. */
export function refreshAllViews() {
  askForSkin.set(QUIET)
}

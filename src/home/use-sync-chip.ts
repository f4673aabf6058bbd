import { computed } from 'vue'
import { syncNow } from '@/link/sync/sync-engine'
import { useSyncStatus } from '@/link/sync/sync-status'
import { announce } from '@/platform/events'

/** The chip in the header: how the ledger stands to the server, and the way to what waits for a decision. */
export function useSyncChip(openReview: () => void) {
  const { syncState, syncLabel, reviewCount } = useSyncStatus()

  const syncDotClass = computed(() => {
    if (syncState.value === 'syncing') return 'bg-sky-500 animate-pulse'
    return syncState.value === 'synced' ? 'bg-emerald-500' : 'bg-amber-500'
  })

  function openSync() {
    if (syncState.value === 'auth-required') announce('auth:reauthenticate')
    else if (reviewCount.value) openReview()
    else void syncNow()
  }

  return { syncLabel, syncDotClass, openSync }
}

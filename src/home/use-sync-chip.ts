import { computed } from 'vue'
import { useSyncStatus } from '@/link/sync/sync-status'

/** The chip in the header: how the ledger stands to the server. */
export function useSyncChip() {
  const { syncState, syncLabel } = useSyncStatus()

  const isLoginDue = computed(() => syncState.value === 'auth-required')
  const syncDotClass = computed(() => {
    if (syncState.value === 'syncing') return 'bg-sky-500 animate-pulse'
    return syncState.value === 'synced' ? 'bg-emerald-500' : 'bg-amber-500'
  })

  return { syncLabel, isLoginDue, syncDotClass }
}

import { onMounted, onUnmounted } from 'vue'
import { createDisposables } from '@/platform/disposables'
import { getEntryMetadata } from './entry-metadata'

const CHANGES = ['entry:metadata-updated', 'sync:book_changed', 'auth:login', 'auth:logout']

/** Hands the categories and accounts to a screen whenever they may have changed. */
export function useEntryMetadataRefresh(take: (metadata: ReturnType<typeof getEntryMetadata>) => void) {
  const { on, dispose } = createDisposables()
  onMounted(() => {
    for (const change of CHANGES) on(window, change, () => take(getEntryMetadata()))
  })
  onUnmounted(dispose)
}

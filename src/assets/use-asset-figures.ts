import { onBeforeUnmount, onMounted, shallowRef } from 'vue'
import {
  fetchAssetsChart,
  fetchAssetsSummary,
  getAssetsSummarySnapshot,
  getCachedAssetsChart,
} from '@/link/assets/asset-views'
import { getCurrentBookCurrency } from '@/link/books/books'
import { hasStoredUser } from '@/link/login/credentials'
import { getCachedAccounts } from '@/link/metadata/entry-metadata'
import { ensureFinancialProjection, getLoadedCheckpoint } from '@/link/figures/financial-projection'
import { useEntryMetadataRefresh } from '@/link/metadata/use-entry-metadata-refresh'
import { createDisposables } from '@/platform/disposables'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'

export type AssetFigures = ReturnType<typeof readFigures>

const CHANGES = [
  'auth:login-success',
  'auth:logout',
  'sync:book_changed',
  'sync:completed',
  'sync:delta_applied',
  'sync:outbox_changed',
  'projection:updated',
  'online',
]

/** The figures of the active book. The server is asked only for those that the device can't work out itself. */
export function useAssetFigures() {
  const figures = shallowRef(readFigures())
  const scope = createDisposables()
  let latestLoad = 0

  const showKnown = () => (figures.value = readFigures())

  async function loadData() {
    const load = ++latestLoad
    const identity = captureIdentity()
    const isWanted = () => load === latestLoad && isIdentityCurrent(identity)
    const take = (received: Partial<AssetFigures>) => {
      if (isWanted()) figures.value = { ...figures.value, ...received }
    }

    await ensureFinancialProjection().catch(() => {})
    if (!isWanted()) return
    const { summary } = showKnown()
    if (summary?.local_projection || !hasStoredUser() || !navigator.onLine) return
    await Promise.allSettled([
      fetchAssetsSummary().then((received) => take({ summary: received })),
      fetchAssetsChart().then((received) => take({ serverChart: received })),
    ])
  }

  useEntryMetadataRefresh(showKnown)
  onMounted(() => {
    for (const change of CHANGES) scope.on(window, change, () => void loadData())
    void loadData()
  })
  onBeforeUnmount(() => {
    latestLoad++
    scope.dispose()
  })

  return { figures, loadData }
}

/** What the device holds now. */
const readFigures = () => ({
  currency: getCurrentBookCurrency(),
  summary: getAssetsSummarySnapshot(),
  checkpoint: getLoadedCheckpoint(),
  serverChart: getCachedAssetsChart(),
  pendingAccounts: getCachedAccounts().filter(({ sync_status }) => sync_status === 'pending'),
})

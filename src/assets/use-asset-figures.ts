import {
  fetchAssetsChart,
  fetchAssetsSummary,
  getAssetsSummarySnapshot,
  getCachedAssetsChart,
} from '@/link/assets/asset-views'
import { getCurrentBookCurrency } from '@/link/books/books'
import {
  ensureFinancialProjection,
  getFinancialProjection,
  getLoadedCheckpoint,
  getProjectedAssets,
} from '@/link/figures/financial-projection'
import { getCachedAccounts } from '@/link/metadata/entry-metadata'
import { live } from '@/storage/live'
import { useAnswer } from '@/ui/use-answer'

export type AssetFigures = ReturnType<typeof readFigures>

/** The figures of the active book. The server is asked only for those that the device can't work out itself. */
export function useAssetFigures() {
  const figures = live(readFigures)
  /** What the server sends is kept on the device, and so arrives in the figures above. */
  const { again: loadData } = useAnswer(async () => {
    await ensureFinancialProjection()
    if (!getProjectedAssets()) await Promise.all([fetchAssetsSummary(), fetchAssetsChart()])
  })

  return { figures, loadData }
}

function readFigures() {
  const summary = getAssetsSummarySnapshot()
  const checkpoint = getLoadedCheckpoint()
  return {
    currency: getCurrentBookCurrency(),
    summary,
    checkpoint,
    /** Why the device can't sum up the book, although it holds the whole of it. */
    obstacle: checkpoint && !summary?.local_projection ? getFinancialProjection().reason : undefined,
    serverChart: getCachedAssetsChart(),
    pendingAccounts: getCachedAccounts().filter(({ sync_status }) => sync_status === 'pending'),
  }
}

import type { AssetChart } from '@/ledger/assets/asset-chart'
import { Failure } from '@/base/failure'
import { parseBalanceMinor } from '@/ledger/money'
import { summarizeAssets, type AssetSummary } from '@/ledger/assets/asset-summary'
import type { AccountRow } from '@/ledger/types'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { ensureBookReady, getCurrentBookCurrency } from '../books/books'
import { getCachedAccounts } from '../metadata/entry-metadata'
import {
  ensureFinancialProjection,
  getProjectedAssets,
  type ProjectedAssets,
} from '../figures/financial-projection'
import { ask } from '../requests/ask'
import { requestKey, shareInFlight } from '../requests/share-in-flight'
import { readViewCache, writeViewCache } from '../copies/view-cache'

/** What the family owns and owes. Figures that the device worked out itself bear `local_projection`. */
export type AssetsView = AssetSummary & Partial<Pick<ProjectedAssets, 'local_projection' | 'isBehind'>>

/** The assets as far as the device knows them: without a request, and nothing rather than a guess. */
export function getAssetsSummarySnapshot(): AssetsView | undefined {
  return (
    getProjectedAssets() ??
    readViewCache<AssetsView>('assets-summary', isAssetsView) ??
    summarizeKnownAccounts()
  )
}

export async function fetchAssetsSummary(): Promise<AssetsView> {
  await ensureFinancialProjection()
  return (
    getProjectedAssets() ??
    fetchCachedView<AssetsView>('assets-summary', isAssetsView, (book_id) =>
      ask('GET /api/assets/summary', { book_id }, '资产数据暂时不可用', { patience: 8_000 }),
    )
  )
}

export const fetchAssetsChart = () =>
  fetchCachedView<AssetChart>('assets-chart', isAssetChart, (book_id) =>
    ask('GET /api/assets/chart', { book_id }, '资产数据暂时不可用', { patience: 8_000 }),
  )

export const getCachedAssetsChart = () => readViewCache<AssetChart>('assets-chart', isAssetChart)

/** What the server shows now, or what it showed last when it can't be asked. */
export async function fetchCachedView<View>(
  name: string,
  isValid: (data: any) => boolean,
  question: (bookId: string) => Promise<View>,
): Promise<View> {
  await ensureBookReady()
  const identity = captureIdentity()

  async function receive(): Promise<View> {
    if (!navigator.onLine) throw new Failure('离线模式')
    const view = await question(identity.bookId)
    if (!isValid(view)) throw new Failure('资产响应格式无效')
    writeViewCache(name, view)
    return view
  }

  return shareInFlight(requestKey('view', identity, name), () =>
    receive().catch((error) => {
      const known = isIdentityCurrent(identity) ? readViewCache<View>(name, isValid) : undefined
      if (known) return known
      throw error
    }),
  )
}

/** The balances that came with the list of accounts. */
function summarizeKnownAccounts(): AssetsView | undefined {
  const currency = getCurrentBookCurrency()
  try {
    const accounts = getCachedAccounts().map((account) => withExactBalance(account, currency))
    return accounts.length ? summarizeAssets(accounts, currency) : undefined
  } catch {
    return undefined
  }
}

const withExactBalance = ({ current_balance = 0, group_type, ...account }: AccountRow, currency: string) => ({
  ...account,
  group_type: group_type?.toUpperCase() || undefined,
  current_balance,
  current_balance_minor: String(parseBalanceMinor(current_balance, currency)),
})

const isAssetsView = (data: any) => Array.isArray(data?.groups) && Number.isFinite(data.net_asset)

const isAssetChart = (data: any) =>
  [data?.trend, data?.distribution, data?.ranking].every((list) => Array.isArray(list))

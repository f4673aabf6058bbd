import { ensureFinancialProjection } from '@/link/figures/financial-projection'
import { createAlarm } from '@/link/sync/sync-timing'
import type { Disposables } from '@/platform/disposables'

const CHANGES = [
  'auth:login-success',
  'sync:book_changed',
  'sync:bootstrap_completed',
  'sync:delta_applied',
  'online',
]
/** A long sync brings many changes, and the first moments belong to the page. */
const QUIET = 3_000

/** Fetches the server's sums after every sync: without a network, balances and budgets go on from them. */
export function keepFiguresReady({ on, add }: Disposables) {
  const fetchSums = createAlarm(() => ensureFinancialProjection().catch(() => {}))
  for (const change of CHANGES) on(window, change, () => fetchSums.set(QUIET))
  add(fetchSums.clear)
  fetchSums.set(QUIET)
}

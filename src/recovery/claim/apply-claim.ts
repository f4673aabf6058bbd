import { commitOfflineClaims } from '@/storage/claims/commit-offline-claims'
import type { OfflineClaimReceipt } from '@/storage/store/meta-values'
import { confirmPlan } from '../confirm-plan'
import type { OfflineClaimReport } from './claim-report'
import { preparedClaims, SWITCHED } from './prepare-claim'

/** Does what the report says, provided that here and on the server all is still as it was. */
export async function applyOfflineClaim(report: OfflineClaimReport): Promise<OfflineClaimReceipt> {
  const claim = preparedClaims.find(report)
  await confirmPlan(
    { ...claim, original_events: claim.asked },
    { switched: SWITCHED, changed: '云端权限、流水或原请求状态在确认前已变化，请重新核验' },
  )
  const receipt = await commitOfflineClaims(claim)
  preparedClaims.forget(report)
  return receipt
}

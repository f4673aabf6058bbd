import { Failure } from '@/base/failure'
import type { OfflineClaimReport } from './claim-report'

/** Asks the server which changes of a kept package it never received, and works out how they would go on. */
export async function prepareOfflineClaim(_packageId: string): Promise<OfflineClaimReport> {
  throw new Failure('联网核验尚未写好')
}

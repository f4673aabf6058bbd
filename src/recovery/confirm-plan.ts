import { assertSameBook } from '@/link/books/same-book'
import { confirmEvidence } from '@/link/recovery/read-evidence'
import type { RestorePlan } from '@/storage/claims/restore-plan'
import type { SessionIdentity } from '@/storage/identity'
import { keptPackageFile } from './package/kept-packages'

/** A plan with whoever had it made. */
export interface OwnPlan extends RestorePlan {
  identity: SessionIdentity
}

/** Makes sure that all is still as the person has read it. Gives the guard for the writing. */
export async function confirmPlan(
  { identity, package_digest, original_events, evidence }: OwnPlan,
  { switched, changed }: { switched: string; changed: string },
): Promise<() => void> {
  const guard = () => assertSameBook(identity, switched)
  guard()
  await keptPackageFile(package_digest)
  await confirmEvidence(original_events, evidence, identity, changed)
  guard()
  return guard
}

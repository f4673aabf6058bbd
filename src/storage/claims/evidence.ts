import type { MutationResult } from '@/protocol/push'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'

/** What the server says about the changes and records of a package. Two readings of the same state are equal. */
export interface OfflineRecoveryEvidence {
  /** Whom the server knows by this login. */
  user_id: string
  /** What became of each change that was asked about, in the order of their ids. */
  results: MutationResult[]
  snapshot: RecoverySnapshot
}

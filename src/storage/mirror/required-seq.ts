import type { StoredCheckpoint } from '../store/meta-values'

interface Known {
  checkpoint?: StoredCheckpoint
  /** Where the device stands in the feed. */
  cursor?: number
  /** The last change that could not be laid over the checkpoint. Before the first one was tried, none was. */
  wholeSeq?: number
  /** What a change of budgets asks for. */
  requiredSeq?: number
  /** The sequence of the list of accounts. */
  listedSeq?: number
}

/** The sequence that a checkpoint must have reached, so that it holds all that is not laid over it. */
export function neededCheckpointSeq(known: Known): number {
  const { checkpoint, cursor = 0, wholeSeq = cursor, requiredSeq = 0, listedSeq = 0 } = known
  // What the list has shown up to the cursor, the feed has told as well.
  const aheadOfFeed = listedSeq > cursor ? listedSeq : 0
  return Math.max(checkpoint?.seq ?? 0, wholeSeq, requiredSeq, aheadOfFeed)
}

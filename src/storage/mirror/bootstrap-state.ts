import type { StoreTransaction } from '../store/store-transaction'

/** How far the full download of a book has come. */
export interface BootstrapState {
  snapshot_id: string
  /** The sequence that the download reflects. */
  anchor_seq: number
  /** The count of lists taken in when it began. */
  started_cache_revision: number
  next_cursor?: string | null
  /** Every page is here. */
  ready: boolean
  /** The rows have taken their place in the ledger. */
  completed: boolean
}

export const bootstrapKey = (bookId: string) => `bootstrap:${bookId}`

export async function isDownloading(transaction: StoreTransaction, bookId: string): Promise<boolean> {
  const state = await transaction.meta.value<BootstrapState>(bootstrapKey(bookId))
  return state !== undefined && !state.completed
}

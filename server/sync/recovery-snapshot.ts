/*
 * Answers a device's question about certain records and batches with their present state and the
 * book around them. The ids are first brought into one order without repeats, then looked up one
 * by one in the journal, and each ends up either among the transactions or in `missing_ids`.
 * Nothing is written.
 */
import type { TransactionRow } from '@/ledger/types'
import type { RecoveryQuestion, RecoverySnapshot } from '@/protocol/recovery-snapshot'
import { listAccounts } from '../accounting/accounts'
import type { Membership } from '../requests/membership'
import { withCreators } from '../books/creators'
import { openJournal } from '../journal/journal'
import { capabilitiesOf } from '../books/rights'
import type { Database } from '../database/database'

/** What a device needs to know to settle a quarrel: the records in question as they are here, and their surroundings. */
export function readRecoverySnapshot(
  database: Database,
  book: Membership,
  { transaction_ids, batch_ids = [] }: RecoveryQuestion,
): RecoverySnapshot {
  const ids = inOrder(transaction_ids)
  const journal = openJournal(database, book)
  const found = new Map<string, TransactionRow>()
  for (const id of ids) {
    // Deleted records are found as well and go out marked as deleted; missing are those that the
    // journal has never held.
    const entry = journal.find('transaction', id)
    if (entry) found.set(id, entry.row)
  }
  return {
    book: { id: book.id, currency: book.currency, name: book.name },
    capabilities: capabilitiesOf(book),
    transactions: withCreators(database, book, [...found.values()]),
    missing_ids: ids.filter((id) => !found.has(id)),
    accounts: listAccounts(database, book),
    categories: journal.listLive('category'),
    latest_seq: book.seq,
    batch_checks: inOrder(batch_ids).map((id) => ({ id, available: journal.isNewBatch(id) })),
    transfer_metadata_version: 1,
    receipt_metadata_version: 1,
  }
}

/**
 * Asking for 'b', 'a', 'b' gives 'a', 'b', so the answer does not depend on how the question was
 * put.
 */
const inOrder = (ids: string[]) => [...new Set(ids)].sort()

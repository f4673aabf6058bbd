/*
 * Turns one command into the event for the server and works out the records that it leaves. The
 * payload is the record with the typed fields laid over it, or the whole record for a deletion.
 * Replaying that event over `before` gives the result, by one route for transfers and another for
 * everything else. Nothing is stored here.
 */
import { withEntryNames } from '@/ledger/entry-names'
import { normalizeTransaction } from '@/ledger/records'
import type { TransactionPayload, TransactionRow } from '@/ledger/types'
import type { RecordEvent } from '@/storage/changes/outbox-order'
import { replayTransactionChain } from '@/storage/claims/chains/record-chain'
import { newEvent } from '@/storage/outbox'
import { checkEntries, type BookEntries, type WorkspaceCommand } from './command'
import { replayWorkspaceTransfer } from './replay-transfer'

export interface BookRules extends BookEntries {
  currency: string
}

/**
 * The change as the server will get it, and the records after it. `before` holds the record that the command names, unless
 * it makes one, and the other leg of a transfer.
 */
export function changeRecords(
  command: WorkspaceCommand,
  before: TransactionRow[],
  rules: BookRules,
  local_seq: number,
): { event: RecordEvent; after: TransactionRow[] } {
  const { action, book_id, row_id, operation_id } = command
  const row = before.find(({ id }) => id === row_id)
  // A deletion carries a copy of the record, so adding `related_ids` below does not alter the row
  // in `before`.
  const payload = action === 'DELETE' ? { ...row! } : payloadOf(command, row, rules)
  // `before` holds both legs, so legs a and b give ['a', 'b'], the row itself included.
  if (row?.batch_id && row.type === 'TRANSFER') payload.related_ids = before.map(({ id }) => id)

  // The command's `operation_id` has to come after the spread to replace any id from `newEvent`; a
  // repeated command thus keeps its `sync_id`.
  const event = { ...newEvent(action, payload), sync_id: operation_id, local_seq } as RecordEvent
  if (row?.type === 'TRANSFER') {
    return { event, after: replayWorkspaceTransfer([event], before, book_id, rules.currency) }
  }
  const chains = replayTransactionChain([event], book_id, rules.currency, before)
  // A chain that ends without a row, as after a deletion, adds nothing to `after`.
  return { event, after: [...chains.values()].flatMap((chain) => chain.row ?? []) }
}

/** A changed record keeps where it came from, its tags and its receipts. */
function payloadOf(
  { book_id, row_id, fields }: WorkspaceCommand,
  row: TransactionRow | undefined,
  { currency, accounts, categories }: BookRules,
): TransactionPayload {
  checkEntries(fields!, row, { accounts, categories })
  const origin = {
    source_type: 'MANUAL',
    source_ref: null,
    raw_notes: fields!.notes,
    images: '[]',
    version: 1,
    created_at: new Date().toISOString(),
  }
  // Later spreads win: typed fields replace the record's, and nothing typed can replace the id,
  // book or currency. `amount_minor` is cleared because the record's old figure belongs to the old
  // amount.
  const changed = normalizeTransaction<TransactionPayload>({
    ...(row ?? origin),
    ...fields!,
    id: row_id,
    book_id,
    currency,
    amount_minor: undefined,
    sync_status: 'pending',
  })
  // Either search may find nothing, since `checkEntries` lets a record keep an entry that the book
  // no longer lists.
  return withEntryNames(
    changed,
    categories.find(({ id }) => id === changed.category_id),
    accounts.find(({ id }) => id === changed.account_id),
  )
}

import type { ProjectionIntent } from '@/ledger/checkpoint'
import type { OutboxEntity } from '@/ledger/outbox-event'
import type { MetadataKind, TransactionRow } from '@/ledger/types'
import type {
  AdjustmentLog,
  BootstrapState,
  EntryCache,
  EntryDraft,
  EntryRows,
  StagedCheckpoint,
  StoredCheckpoint,
  StoredReceipt,
} from './meta-values'

declare const kept: unique symbol

/** A key of `meta`, whose type says what is kept there. Without its last part it names all keys that begin with it. */
export type MetaKey<Value> = string & { readonly [kept]: Value }

const key = <Value>(text: string) => text as MetaKey<Value>

/** The last `local_seq` given to an event. */
export const OUTBOX_SEQ = key<number>('outbox_seq')

/** Where the device stands in the server's feed of a book. */
export const cursorKey = (bookId: string) => key<number>(`seq:${bookId}`)

export const OBSERVED = 'observed:'

/** The sequence at which a record was last seen on the server. More stands beside it: see `ObservedRecord`. */
export const observedKey = (bookId: string, id: string) => key<number>(`${OBSERVED}${bookId}:${id}`)

/** Counts the lists that brought something. A full download does not take away what a newer list has shown. */
export const cacheRevisionKey = (bookId: string) => key<number>(`cache_revision:${bookId}`)

export const bootstrapKey = (bookId: string) => key<BootstrapState>(`bootstrap:${bookId}`)

export const entryCacheKey = <Kind extends MetadataKind>(bookId: string, kind: Kind) =>
  key<EntryCache<EntryRows[Kind]>>(`entry:${bookId}:${kind}`)

export const entryDraftKey = <Kind extends MetadataKind>(bookId: string, kind: Kind, id = '') =>
  key<EntryDraft<EntryRows[Kind]>>(`entry-draft:${bookId}:${kind}:${id}`)

export const checkpointKey = (bookId: string) => key<StoredCheckpoint>(`projection:${bookId}`)

export const stagedCheckpointKey = (bookId: string) => key<StagedCheckpoint>(`projection-stage:${bookId}`)

/** The sequence that a checkpoint must have reached to be used. */
export const requiredSeqKey = (bookId: string) => key<number>(`projection-required:${bookId}`)

/** The last change of the feed that could not be laid over a checkpoint. */
export const wholeSeqKey = (bookId: string) => key<number>(`projection-whole:${bookId}`)

export const intentKey = (bookId: string, kind?: OutboxEntity, id = '') =>
  key<ProjectionIntent>(`projection-intent:${bookId}:${kind ? `${kind}:${id}` : ''}`)

export const adjustmentLogKey = (bookId: string, syncId = '') =>
  key<AdjustmentLog>(`adjustment-log:${bookId}:${syncId}`)

/** The row first made for a plan's due day or a payment notice. It stays when the row is deleted. */
export const sourceKey = ({ book_id, source_type, source_ref }: TransactionRow) =>
  key<TransactionRow>(`source:${book_id}:${source_type}:${source_ref}`)

/** Where the ledger of a book is kept, as single keys and as beginnings of keys. What was captured for it is no part of it. */
export const ledgerKeysOf = (bookId: string) => ({
  keys: [
    cursorKey(bookId),
    cacheRevisionKey(bookId),
    bootstrapKey(bookId),
    entryCacheKey(bookId, 'category'),
    entryCacheKey(bookId, 'account'),
    checkpointKey(bookId),
    stagedCheckpointKey(bookId),
    requiredSeqKey(bookId),
    wholeSeqKey(bookId),
  ],
  families: [
    observedKey(bookId, ''),
    entryDraftKey(bookId, 'category'),
    entryDraftKey(bookId, 'account'),
    intentKey(bookId),
    adjustmentLogKey(bookId),
    `source:${bookId}:`,
  ],
})

export const recoveryReceiptKey = (planId: string) => key<StoredReceipt>(`recovery_receipt:${planId}`)

import type { AutomationCapture } from '@/ledger/capture/capture'
import type { ProjectionIntent } from '@/ledger/checkpoint'
import type { OutboxEntity } from '@/ledger/outbox-event'
import type { MetadataKind, TransactionRow } from '@/ledger/types'
import type {
  AdjustmentLog,
  BootstrapState,
  EntryCache,
  EntryDraft,
  EntryRows,
  OfflineClaimReceipt,
  RecoveryReceipt,
  StagedCheckpoint,
  StoredCheckpoint,
  StoredReceipt,
} from './meta-values'

declare const kept: unique symbol

/** A key of `meta`, whose type says what is kept there. Without its last part it names all keys that begin with it. */
export type MetaKey<Value> = string & { readonly [kept]: Value }

const key = <Value>(text: string) => text as MetaKey<Value>

/** One key of a family. */
export const keyWithin = <Value>(family: MetaKey<Value>, name: string) => key<Value>(`${family}${name}`)

/**
 * The families that grow with every record, payment or repair, in the order of their names. They are read only where one of them
 * is needed: no session holds them in memory, or hears of their changes.
 */
export const LEFT_IN_STORE = ['capture', 'observed:', 'offline-claim', 'recovery_receipt:', 'source:']

/** The last `local_seq` given to an event. */
export const OUTBOX_SEQ = key<number>('outbox_seq')

/** Where the device stands in the server's feed of a book. */
export const cursorKey = (bookId: string) => key<number>(`seq:${bookId}`)

/** The sequence at which a record was last seen on the server. More stands beside it: see `ObservedRecord`. */
export const observedKey = (bookId: string, id: string) => key<number>(`observed:${bookId}:${id}`)

/** Counts the lists that brought something. A full download does not take away what a newer list has shown. */
export const cacheRevisionKey = (bookId: string) => key<number>(`cache_revision:${bookId}`)

/**
 * The past of the server under which the two last agreed about a book. It stays when somebody leaves that, like their
 * pictures: should they be in it again because the server went back, it may lack these.
 */
export const pastKey = (bookId: string) => key<string>(`past:${bookId}`)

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

export const recoveryReceiptKey = <Receipt = RecoveryReceipt>(planId: string) =>
  key<StoredReceipt<Receipt>>(`recovery_receipt:${planId}`)

/** What was claimed of a package for a book. `part` names a claim that had to leave something behind. */
export const offlineClaimKey = (packageId: string, bookId: string, part?: string) =>
  key<StoredReceipt<OfflineClaimReceipt>>(`offline-claim:${packageId}:${bookId}${part ? `:${part}` : ''}`)

/** Says that a change came here from the package of a lost device. */
export const claimedEventKey = (syncId: string) =>
  key<{ package_digest: string; book_id: string }>(`offline-claim-event:${syncId}`)

/** A captured payment, by the reference of its source. It is never deleted, so that it is taken in only once. */
export const captureKey = (bookId: string, ref = '') => key<AutomationCapture>(`capture:${bookId}:${ref}`)

/** A copy of each capture that the inbox lists. */
export const listedCaptureKey = (bookId: string, ref = '') =>
  key<AutomationCapture>(`capture-pending:${bookId}:${ref}`)

/** Set once the copies for the inbox have been made. */
export const capturesListedKey = (bookId: string) => key<number>(`capture-index:${bookId}`)

export interface CaptureIndexEntry {
  capture_key: MetaKey<AutomationCapture>
}

/** The captures of a day that may be another notice of a payment. Each has to be read again: entries are never deleted. */
export const captureCandidateKeyPrefix = (bookId: string, date: string) =>
  key<CaptureIndexEntry>(`capture-candidate:${bookId}:${date}:`)

/** The captures of a day that were booked by themselves. */
export const captureActiveKeyPrefix = (bookId: string, date: string) =>
  key<CaptureIndexEntry>(`capture-active:${bookId}:${date}:`)

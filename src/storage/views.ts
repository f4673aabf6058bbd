import { compareTexts } from '@/base/compare-texts'
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { RecordIndexMap } from '@/ledger/record-index'
import { compareEntriesDesc } from '@/ledger/records'
import type { AccountRow, MetadataKind, TransactionRow } from '@/ledger/types'
import { storedUserId } from '@/platform/app-storage'
import { getActiveBookId } from './active-book'
import { isWholeList, mergeMetadataDrafts } from './changes/entry-lists'
import { eventEntityIds } from './changes/outbox-order'
import { ensureSession, type LedgerSession } from './session'
import { metadataFamily, perOutbox, rowIndexKey } from './session-memory'
import { adjustmentLogKey, bootstrapKey, entryCacheKey, entryDraftKey } from './store/meta-keys'
import type { EntryRows } from './store/meta-values'

// All of these answer at once, from memory, and hand out copies.

/** Where a reader stands in the changes of a book's records. */
export interface RowChangeCursor {
  source: RecordIndexMap
  revision: number
  bookId: string
}

export interface RowChanges {
  cursor: RowChangeCursor
  /** True when the old cursor could not be answered: `rows` is then the whole book. */
  reset: boolean
  rows: TransactionRow[]
  deleted: string[]
}

export interface BookMonth {
  /** `YYYY-MM` */
  month: string
  /** Another one tells that records of the month have changed. */
  revision: number
  /** As they lie in memory: they must be left as they are. */
  rows: Iterable<TransactionRow>
}

/** The book's records, newest first; with a prefix such as `2024` or `2024-05` those of that time. */
export const listBookRows = (bookId = getActiveBookId(), datePrefix = ''): TransactionRow[] =>
  collectBookRows(bookId, datePrefix).sort(compareEntriesDesc)

/**
 * The active book's records of a month, a year or, without a period, all time, without opening balances: as they lie in
 * memory, so they must be left as they are.
 */
export function readRecordsOf(period = ''): TransactionRow[] {
  const session = signedInSession()
  if (!session) return []
  return [...rowsWithin(session, getActiveBookId(), period)].filter(shownRecords(session))
}

function collectBookRows(bookId: string, datePrefix: string, accountId?: string): TransactionRow[] {
  const session = signedInSession()
  if (!session || !bookId) return []
  const isWanted = (row: TransactionRow) =>
    (row.trans_date ?? '').startsWith(datePrefix) && (!accountId || row.account_id === accountId)
  return copyVisible(session, rowsWithin(session, bookId, datePrefix.slice(0, 7)), isWanted)
}

export function listAllRows(): TransactionRow[] {
  const session = signedInSession()
  return session ? copyVisible(session, session.rows.values()).sort(compareEntriesDesc) : []
}

/** The records of all books, without opening balances: as they lie in memory, so they must be left as they are. */
export function readAllRecords(): TransactionRow[] {
  const session = signedInSession()
  return session ? [...session.rows.values()].filter(shownRecords(session)) : []
}

export function listAccountRows(
  bookId = getActiveBookId(),
  accountId = '',
  datePrefix = '',
): TransactionRow[] {
  if (!accountId) return []
  return collectBookRows(bookId, datePrefix, accountId).sort(compareEntriesDesc)
}

export function getActiveRow(id: string, bookId = getActiveBookId()): TransactionRow | undefined {
  const session = signedInSession()
  const row = session?.rows.get(rowIndexKey(bookId, id))
  return session && row && !hiddenRows(session)(row) ? copyRow(row) : undefined
}

/** What became of the active book's records since the cursor was taken. Opening balances count as deleted here. */
export function readRowChanges(cursor?: RowChangeCursor): RowChanges {
  const session = ensureSession()
  const source = session.rows
  const bookId = getActiveBookId()
  const changedKeys = changedKeysSince(session, cursor)
  const changes: RowChanges = {
    cursor: { source, revision: source.revision, bookId },
    reset: !changedKeys,
    rows: [],
    deleted: [],
  }

  const isShown = shownRecords(session)
  const bookPrefix = rowIndexKey(bookId, '')
  for (const key of changedKeys ?? source.books.get(bookId) ?? []) {
    if (!key.startsWith(bookPrefix)) continue
    const row = source.get(key)
    if (row && isShown(row)) changes.rows.push(copyRow(row))
    else changes.deleted.push(key.slice(bookPrefix.length))
  }
  return changes
}

/**
 * The same for a reader that takes a whole book bit by bit: its records then come one by one, as they lie in memory, and
 * must be left as they are.
 */
export function followRows(
  cursor?: RowChangeCursor,
): Omit<RowChanges, 'rows'> & { rows: Iterable<TransactionRow> } {
  const session = ensureSession()
  if (changedKeysSince(session, cursor)) return readRowChanges(cursor)
  const { rows: source } = session
  const bookId = getActiveBookId()
  return {
    cursor: { source, revision: source.revision, bookId },
    reset: true,
    rows: visibleRecords(session, bookId),
    deleted: [],
  }
}

export function isRowCursorCurrent({ source, revision, bookId }: RowChangeCursor): boolean {
  return bookId === getActiveBookId() && source === signedInSession()?.rows && revision === source.revision
}

/** The months of the active book, newest first, without opening balances. */
export function listBookMonths(): BookMonth[] {
  const session = ensureSession()
  const bookId = getActiveBookId()
  return session.rows.monthsForBook(bookId).map((month) => ({
    month,
    revision: session.rows.months.get(bookId)!.get(month)!.revision,
    rows: visibleRecords(session, bookId, month),
  }))
}

/** The active book's categories or accounts, with the changes that still wait to be sent. */
export function listEntryMetadata<Kind extends MetadataKind>(
  kind: Kind,
  fallback: () => EntryRows[Kind][] | undefined = () => [],
): EntryRows[Kind][] {
  const session = signedInSession()
  if (!session) return []
  const bookId = getActiveBookId()
  const cached = session.metadata.get(entryCacheKey(bookId, kind))?.rows ?? fallback() ?? []
  const drafts = metadataFamily(session, entryDraftKey(bookId, kind))
  return mergeMetadataDrafts(cached, drafts)
    .map((row) => ({ ...row, ...(kind === 'account' && balanceOf(row)) }))
    .sort((a, b) => Number(a.sort_order ?? 0) - Number(b.sort_order ?? 0) || compareTexts(a.id, b.id))
}

/** Names the state of the cached list: a list read from the server before it changed is out of date. */
export function getMetadataRevision(kind: MetadataKind): number {
  return signedInSession()?.metadata.get(entryCacheKey(getActiveBookId(), kind))?.revision ?? 0
}

/** Whether all records of the active book have come to this device. Until then, nobody can say what it does not hold. */
export function isBookDownloaded(): boolean {
  const download = signedInSession()?.metadata.get(bootstrapKey(getActiveBookId()))
  return Boolean(download?.completed || download?.again)
}

/** Whether the device has the server's list of the active book's categories or accounts. */
export const hasEntryList = (kind: MetadataKind): boolean =>
  isWholeList(signedInSession()?.metadata.get(entryCacheKey(getActiveBookId(), kind)))

export function listLocalAdjustmentLogs(accountId: string) {
  return metadataFamily(ensureSession(), adjustmentLogKey(getActiveBookId()))
    .filter((log) => log.account_id === accountId)
    .map((log) => ({ ...log, local_receipt: log.state !== 'SYNCED' }))
}

/** Nothing when the reader must begin anew. */
function changedKeysSince({ rows }: LedgerSession, cursor?: RowChangeCursor): string[] | null {
  const known = cursor?.source === rows && cursor.bookId === getActiveBookId()
  return known ? rows.changesSince(cursor.revision) : null
}

/** A year is found by its months, and the rest of a long ledger stays untouched. */
function* rowsWithin({ rows }: LedgerSession, bookId: string, period: string) {
  if (!period) return yield* rows.forBook(bookId)
  for (const month of rows.monthsForBook(bookId)) {
    if (month.startsWith(period)) yield* rows.months.get(bookId)!.get(month)!.rows
  }
}

function* visibleRecords(session: LedgerSession, bookId: string, month?: string) {
  const isShown = shownRecords(session)
  for (const row of session.rows.forBook(bookId, month)) if (isShown(row)) yield row
}

const signedInSession = () => (storedUserId() ? ensureSession() : undefined)

export const copyRow = (row: TransactionRow): TransactionRow =>
  row.tags ? { ...row, tags: [...row.tags] } : { ...row }

const balanceOf = ({ current_balance, balance, initial_balance }: AccountRow) => ({
  current_balance: Number(current_balance ?? balance ?? initial_balance ?? 0),
})

function copyVisible(
  session: LedgerSession,
  rows: Iterable<TransactionRow>,
  isWanted: (row: TransactionRow) => boolean = () => true,
): TransactionRow[] {
  const isHidden = hiddenRows(session)
  const copies: TransactionRow[] = []
  for (const row of rows) if (isWanted(row) && !isHidden(row)) copies.push(copyRow(row))
  return copies
}

/** Opening balances are no records of anything that happened. */
function shownRecords(session: LedgerSession): (row: TransactionRow) => boolean {
  const isHidden = hiddenRows(session)
  return (row) => !row.is_initial && !isHidden(row)
}

/** A record whose deletion waits to be sent stays out of sight, also when the server still lists it. */
function hiddenRows(session: LedgerSession): (row: TransactionRow) => boolean {
  const deleted = deletedRowKeys(session)
  return (row) => deleted.size > 0 && deleted.has(rowIndexKey(row.book_id, row.id))
}

const deletedRowKeys = perOutbox((outbox: OutboxEvent[]) => {
  const deletions = outbox.filter(
    (event) => event.entity_type === 'transaction' && event.action === 'DELETE' && event.state !== 'REJECTED',
  )
  return new Set(
    deletions.flatMap((event) => eventEntityIds(event).map((id) => rowIndexKey(event.book_id, id))),
  )
})

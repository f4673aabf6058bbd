import { inBatches, type SlicedWork } from '@/base/slices'
import { CURRENCY_EXPONENTS } from '@/ledger/money'
import type { Book, MetadataKind, TransactionRow } from '@/ledger/types'
import { mergeMetadataDrafts } from '@/storage/changes/entry-lists'
import { entryCacheKey, entryDraftKey } from '@/storage/store/meta-keys'
import type { EntryCache, EntryDraft, EntryRows } from '@/storage/store/meta-values'
import type { RecoveryPackage } from '../package/recovery-package'
import { listInSidecars } from '../package/sidecars'

export interface WorkspaceBook {
  id: string
  name: string
  /** Null when the package does not say, or says two things. Then nothing can be recorded in the book. */
  currency: string | null
}

/** The books of which a package holds anything, in the order in which they are met. */
export function* collectWorkspaceBooks(opened: RecoveryPackage): SlicedWork<WorkspaceBook[]> {
  const { user_key, data, sidecars } = opened
  const listed = listInSidecars<Book>(opened, 'cq_cached_books')
  const names = new Map(listed.map((book) => [book?.id, book?.name]))
  const currencies = new Map<string, Set<string>>()

  function note(id?: string, currency?: string) {
    if (!id) return
    const seen = currencies.get(id) ?? new Set()
    if (currency) seen.add(currency)
    currencies.set(id, seen)
  }
  for (const book of listed) note(book?.id, book?.currency)
  yield* inBatches(data.transactions, (row) => note(row.book_id, row.currency))
  yield* inBatches(data.outbox_events, ({ book_id, payload }) =>
    note(book_id, (payload as Partial<TransactionRow>)?.currency),
  )
  const family = `cq_book_currency:u:${user_key}:b:`
  for (const { key, value } of sidecars) if (key.startsWith(family)) note(key.slice(family.length), value)

  return [...currencies].map(([id, seen]) => {
    const [currency, another] = seen
    const isClear = currency && !another && Object.hasOwn(CURRENCY_EXPONENTS, currency)
    return { id, name: names.get(id) || id, currency: isClear ? currency : null }
  })
}

const SIDECARS = { account: 'cq_cached_accounts', category: 'cq_cached_categories_ALL' }

/** The categories or accounts of a book, as the device had them: with its own changes that were still to be sent. */
export function listWorkspaceMetadata<Kind extends MetadataKind>(
  opened: RecoveryPackage,
  bookId: string,
  kind: Kind,
): EntryRows[Kind][] {
  const { meta } = opened.data
  const cache = meta.find(({ key }) => key === entryCacheKey(bookId, kind))?.value as
    EntryCache<EntryRows[Kind]> | undefined
  const rows = cache?.rows ?? listInSidecars<EntryRows[Kind]>(opened, SIDECARS[kind], bookId)
  const drafts = meta.filter(({ key }) => key.startsWith(entryDraftKey(bookId, kind)))
  return mergeMetadataDrafts(
    rows.filter((row) => row?.id && (row.book_id ?? bookId) === bookId),
    drafts.map(({ value }) => value as EntryDraft<EntryRows[Kind]>),
  ).map((row) => ({ ...row, name: row.name || row.id }))
}

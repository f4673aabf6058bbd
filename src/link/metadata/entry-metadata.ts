import { PRESET_IDS } from '@/ledger/presets'
import type { AccountRow, CategoryRow, MetadataKind } from '@/ledger/types'
import { announce } from '@/platform/events'
import { getActiveBookId } from '@/storage/active-book'
import { captureIdentity, isIdentityCurrent, type SessionIdentity } from '@/storage/identity'
import { cacheEntryMetadata, getSyncCursor } from '@/storage/intake'
import { ensureRepositoryReady } from '@/storage/session'
import { getMetadataRevision, hasEntryList, listEntryMetadata } from '@/storage/views'
import { isRemoteAuthRequired } from '../login/credentials'
import { readCopiedList, writeCopy } from '../copies/local-copies'
import { readJsonResponse } from '../requests/api-errors'
import { send } from '../requests/ask'
import { scopedStorageKey } from '../copies/scoped-keys'
import { requestKey, shareInFlight } from '../requests/share-in-flight'

type EntryRow = CategoryRow | AccountRow
type MetadataList = 'categories' | 'accounts'

const KINDS: Record<MetadataList, MetadataKind> = { categories: 'category', accounts: 'account' }

/** The active book's categories, those that wait to be sent included. */
export const getCachedCategories = (type?: CategoryRow['type']): CategoryRow[] =>
  listEntryMetadata('category', storedCategories).filter((category) => !type || category.type === type)

export const getCachedAccounts = (): AccountRow[] =>
  listEntryMetadata('account', () => storedList<AccountRow>('accounts'))

export const getEntryMetadata = () => ({ categories: getCachedCategories(), accounts: getCachedAccounts() })

export const fetchCategories = async (type?: CategoryRow['type']): Promise<CategoryRow[]> =>
  (await fetchList('categories')) ? getCachedCategories(type) : []

export const fetchAccounts = async (): Promise<AccountRow[]> =>
  (await fetchList('accounts')) ? getCachedAccounts() : []

/**
 * Refreshes a list that the device has, and waits for one that it lacks: what was made here is not all that the book has.
 * Tells whether the list is still wanted.
 */
async function fetchList(list: MetadataList): Promise<boolean> {
  await ensureRepositoryReady()
  const identity = captureIdentity()
  const refresh = refreshEntryMetadata(list)
  if (!hasEntryList(KINDS[list])) await refresh
  return isIdentityCurrent(identity)
}

/** Brings the server's list. When that can't be done now, the known one stays; this never fails. */
export async function refreshEntryMetadata(list: MetadataList) {
  const identity = captureIdentity()
  if (!identity.bookId || !navigator.onLine || isRemoteAuthRequired()) return
  const revision = getMetadataRevision(KINDS[list])
  const writes = writesSeen(identity, list)
  const load = async () => {
    const received = await receiveList(list, identity.bookId)
    const isOutdated = !isIdentityCurrent(identity) || writes !== writesSeen(identity, list)
    if (!received || isOutdated) return
    await cacheEntryMetadata(KINDS[list], received.rows, revision, received.seq)
    if (!isIdentityCurrent(identity)) return
    storeList(list, received.rows)
    announce('entry:metadata-updated', { user_id: identity.userId, book_id: identity.bookId, kind: list })
  }
  await shareInFlight(requestKey('metadata', identity, list, writes, revision), load).catch(() => {})
}

/** Sees to it that the device has the whole list, and tells whether it has: neither an old copy nor what was made here is that. */
export async function completeEntryList(kind: MetadataKind): Promise<boolean> {
  if (!hasEntryList(kind)) await refreshEntryMetadata(kind === 'category' ? 'categories' : 'accounts')
  return hasEntryList(kind)
}

/** Whoever hears that the server has changed a list by itself finds the new one on the device. */
export async function changeServerList<T>(list: MetadataList, change: () => Promise<T>): Promise<T> {
  const identity = captureIdentity()
  countWrite(identity, list)
  const outcome = await change()
  countWrite(identity, list)
  await refreshEntryMetadata(list)
  return outcome
}

/** Counts this page's writes to the server's lists: a list that was asked for before one of them is out of date. */
const metadataMutationCounters = new Map<string, number>()

const countWrite = (identity: SessionIdentity, list: MetadataList) =>
  metadataMutationCounters.set(counterOf(identity, list), writesSeen(identity, list) + 1)

const writesSeen = (identity: SessionIdentity, list: MetadataList) =>
  metadataMutationCounters.get(counterOf(identity, list)) ?? 0

const counterOf = ({ userId, bookId }: SessionIdentity, list: MetadataList) => `${userId}:${bookId}:${list}`

/**
 * The server's list with the sequence that it reflects: at least what the device had seen when it asked. Nothing when the
 * reply is not one of this book.
 */
async function receiveList(list: MetadataList, bookId: string) {
  const cursor = getSyncCursor(bookId)
  const reply = await send(`GET /api/${list}`, { book_id: bookId }, { patience: 5_000 })
  const header = reply.headers.get('X-CoinQuill-Metadata-Seq')
  const seq = header === null ? cursor : Number(header || NaN)
  const rows: EntryRow[] = await readJsonResponse(reply, '')
  const isValid =
    Number.isSafeInteger(seq) &&
    seq >= 0 &&
    Array.isArray(rows) &&
    rows.every((row) => row?.id && isOfBook(row, bookId))
  return isValid ? { rows, seq } : undefined
}

function storeList(list: MetadataList, rows: EntryRow[]) {
  writeCopy(listKey(list === 'accounts' ? list : 'categories_ALL'), rows)
  if (list === 'accounts') return
  for (const side of ['EXPENSE', 'INCOME']) {
    writeCopy(
      listKey(`categories_${side}`),
      rows.filter(({ type }) => type === side),
    )
  }
}

/** The copy from before the local ledger held the list. */
const storedCategories = () =>
  storedList<CategoryRow>('categories_ALL') ??
  ['EXPENSE', 'INCOME'].flatMap((side) => storedList<CategoryRow>(`categories_${side}`) ?? [])

function storedList<Row extends EntryRow>(name: string): Row[] | undefined {
  const bookId = getActiveBookId()
  if (!bookId) return undefined
  return readCopiedList<Row>(listKey(name))?.filter((row) => !PRESET_IDS.has(row.id) && isOfBook(row, bookId))
}

const listKey = (name: string) => scopedStorageKey(`cq_cached_${name}`)
const isOfBook = (row: EntryRow, bookId: string) => !row.book_id || row.book_id === bookId

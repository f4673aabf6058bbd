import { PRESET_IDS } from '@/ledger/presets'
import type { AccountRow, CategoryRow, MetadataKind } from '@/ledger/types'
import { announce } from '@/platform/events'
import { getActiveBookId } from '@/storage/active-book'
import { isIdentityCurrent, type SessionIdentity } from '@/storage/identity'
import { cacheEntryMetadata, getSyncCursor } from '@/storage/intake'
import { readCopiedList, writeCopy } from '../copies/local-copies'
import { scopedStorageKey } from '../copies/scoped-keys'
import { readJsonResponse } from '../requests/api-errors'
import { send } from '../requests/ask'

type EntryRow = CategoryRow | AccountRow
export type MetadataList = 'categories' | 'accounts'

export const KINDS: Record<MetadataList, MetadataKind> = { categories: 'category', accounts: 'account' }

interface ReceivedList {
  rows: EntryRow[]
  /** The sequence that it reflects: at least what the device had seen when it asked. */
  seq: number
  /** The server's past from which it comes. */
  past?: string
}

/** Asks for the server's list. Gives nothing when the reply is not one of this book. */
export async function receiveList(list: MetadataList, bookId: string): Promise<ReceivedList | undefined> {
  const cursor = getSyncCursor(bookId)
  const reply = await send(`GET /api/${list}`, { book_id: bookId })
  const header = reply.headers.get('X-CoinQuill-Metadata-Seq')
  const seq = header === null ? cursor : Number(header || NaN)
  const rows: EntryRow[] = await readJsonResponse(reply, '')
  const isValid =
    Number.isSafeInteger(seq) &&
    seq >= 0 &&
    Array.isArray(rows) &&
    rows.every((row) => row?.id && isOfBook(row, bookId))
  const past = reply.headers.get('X-CoinQuill-Past') ?? undefined
  return isValid ? { rows, seq, past } : undefined
}

/** Keeps the list, unless the one held here has changed since `revision`, and tells whether it did. */
export async function takeList(
  list: MetadataList,
  { rows, seq }: ReceivedList,
  identity: SessionIdentity,
  revision: number,
): Promise<boolean> {
  const isTaken = await cacheEntryMetadata(KINDS[list], rows, revision, seq)
  if (!isIdentityCurrent(identity)) return false
  storeList(list, rows)
  announce('entry:metadata-updated', { user_id: identity.userId, book_id: identity.bookId, kind: list })
  return isTaken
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
export const storedCategories = () =>
  storedList<CategoryRow>('categories_ALL') ??
  ['EXPENSE', 'INCOME'].flatMap((side) => storedList<CategoryRow>(`categories_${side}`) ?? [])

export function storedList<Row extends EntryRow>(name: string): Row[] | undefined {
  const bookId = getActiveBookId()
  if (!bookId) return undefined
  return readCopiedList<Row>(listKey(name))?.filter((row) => !PRESET_IDS.has(row.id) && isOfBook(row, bookId))
}

const listKey = (name: string) => scopedStorageKey(`cq_cached_${name}`)
const isOfBook = (row: EntryRow, bookId: string) => !row.book_id || row.book_id === bookId

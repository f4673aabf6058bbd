/*
 * Applies one change of categories or accounts to the device's own view of them. The cached server
 * list, the drafts and the outbox are read first, the change is then checked against that merged
 * picture and turned into finished rows, and only then is anything written. A reorder, a deletion
 * and a save each have their own checks, and a failed one throws before the first draft is set.
 * Saving also replaces `event.payload` with the validated data, so whoever keeps the event after
 * this call keeps that form.
 */
import {
  metadataBaseFields,
  normalizeMetadataValue,
  sawPresentValues,
  validateMetadataData,
} from '@/ledger/category-and-account-fields'
import { Failure } from '@/base/failure'
import type { EntryFields, OutboxEvent } from '@/ledger/outbox-event'
import type { AccountRow, MetadataKind, TransactionRow } from '@/ledger/types'
import { entryCacheKey, entryDraftKey } from '../store/meta-keys'
import type { EntryCache, EntryDraft, EntryRow } from '../store/meta-values'
import { bookRange } from '../store/snapshot'
import type { StoreTransaction } from '../store/store-transaction'
import { mergeMetadataDrafts } from './entry-lists'
import { eventEntityIds, isFinancialEvent, namedEntries, type EntryEvent } from './outbox-order'
import type { LeftRows } from './projection-intents'

/** What the device holds of a book's categories or accounts when one of them is to change. */
interface Entries {
  kind: MetadataKind
  cache: EntryCache | undefined
  /**
   * Kept beside `rows` because saveEntry also counts an id as taken when only a draft carries it.
   */
  drafts: EntryDraft[]
  /** The list as the person sees it. */
  rows: Map<string, EntryRow>
  /** The book's queued changes. */
  queued: OutboxEvent[]
}

/**
 * A list of 500 orders passes, 501 is refused.
 */
const MOST_ORDERED = 500

/** Books a change of categories or accounts as drafts, which lie over the server's list until that holds them. */
export async function mutateMetadata(transaction: StoreTransaction, event: EntryEvent): Promise<LeftRows> {
  const { book_id, sync_id, payload } = event
  if (!payload.id || payload.book_id !== book_id) throw new Failure('资料账本或编号无效')

  const entries = await readEntries(transaction, event)
  refuseWhileInReview(event, entries)
  const rows = await changedRows(transaction, event, entries)

  const { kind, cache } = entries
  // The `sync_id` ties the draft to the event it came from. The key holds the entry's id, so a
  // later change of the same entry lands on the same draft.
  for (const row of rows) transaction.meta.set(entryDraftKey(book_id, kind, row.id), { row, sync_id })
  const { revision = 0 } = cache ?? {}
  // The cached rows stay as they are; only the revision moves, say from 4 to 5. Without a cache
  // the empty list stands in and the revision becomes 1. `revision` must come after the spread, or
  // the old number would win.
  transaction.meta.set(entryCacheKey(book_id, kind), { rows: [], ...cache, revision: revision + 1 })
  return new Map(rows.map((row) => [row.id, row]))
}

async function readEntries(transaction: StoreTransaction, event: EntryEvent): Promise<Entries> {
  const { entity_type: kind, book_id } = event
  // A draft key without an entry id reads the drafts of the whole kind in this book.
  const [cache, drafts, queued] = await Promise.all([
    transaction.meta.value(entryCacheKey(book_id, kind)),
    transaction.meta.family(entryDraftKey(book_id, kind)),
    transaction.allBy('outbox', 'book_id', book_id),
  ])
  const rows = mergeMetadataDrafts(cache?.rows ?? [], drafts)
  return { kind, cache, drafts, rows: new Map(rows.map((row) => [row.id, row])), queued }
}

/**
 * One shared id with a rejected event of the same kind is enough to refuse the change, even if the
 * other ids are free.
 */
function refuseWhileInReview(event: EntryEvent, { kind, queued }: Entries) {
  const ids = eventEntityIds(event)
  const inReview = queued.some(
    (other) =>
      other.entity_type === kind &&
      other.state === 'REJECTED' &&
      eventEntityIds(other).some((id) => ids.includes(id)),
  )
  if (inReview) throw new Failure('此资料尚有被拒绝的操作，请先在同步中心核对')
}

async function changedRows(
  transaction: StoreTransaction,
  event: EntryEvent,
  entries: Entries,
): Promise<EntryRow[]> {
  // Orders are looked at before the action, so a CREATE or DELETE that carries orders ends in
  // reorder, which refuses it.
  if (event.payload.orders) return reorder(event, entries)
  if (event.action === 'DELETE') return [await deleteEntry(transaction, event, entries)]
  return [saveEntry(event, entries)]
}

function reorder(event: EntryEvent, { kind, rows }: Entries): EntryRow[] {
  const { id, orders } = event.payload
  // The list must begin with the event's own id. A set smaller than the list betrays a duplicate:
  // sort orders 1, 2, 2 give a set of 2 for 3 orders.
  if (
    event.action !== 'UPDATE' ||
    !Array.isArray(orders) ||
    orders.length < 1 ||
    orders.length > MOST_ORDERED ||
    orders[0]!.id !== id ||
    new Set(orders.map((order) => order.id)).size < orders.length ||
    new Set(orders.map((order) => order.sort_order)).size < orders.length
  ) {
    throw new Failure('排序指令无效')
  }
  // Each order states the position its sender saw. One stale position throws for the whole list,
  // and no row has been written by then.
  const ordered = orders.map((order): EntryRow => {
    const current = rows.get(order.id)
    if (!current || normalizeMetadataValue(current.sort_order, 'sort_order') !== order.base_sort_order) {
      throw new Failure('排序已被另一页面修改，请重新读取')
    }
    const data = validateMetadataData(kind, 'UPDATE', { sort_order: order.sort_order })
    return { ...current, ...data, sync_status: 'pending' }
  })
  if (kind === 'category' && new Set(ordered.map((row) => row.type)).size > 1) {
    throw new Failure('不能混合收入和支出分类排序')
  }
  return ordered
}

function saveEntry(event: EntryEvent, { kind, rows, drafts }: Entries): EntryRow {
  const { action, book_id, payload: change } = event
  const current = rows.get(change.id)
  const isTaken = current !== undefined || drafts.some(({ row }) => row.id === change.id)
  // A creation needs an id that is free in both the list and the drafts; any other action needs a
  // row that is in the list.
  if (action === 'CREATE' ? isTaken : !current) throw new Failure('资料已变化，请重新读取后保存')

  const data = validateMetadataData(kind, action, change.data)
  // Only the fields being changed are compared with what the sender saw, so a change of some other
  // field in the meantime does not block this one.
  if (action === 'UPDATE' && !sawPresentValues(change.base, Object.keys(data), current!)) {
    throw new Failure('资料已被另一页面修改，请核对后保存')
  }
  event.payload = { ...change, data }
  // For anything but a new account this is false, which spreads to nothing below.
  const opening = action === 'CREATE' && kind === 'account' && openingState(data)
  return { ...current, ...data, ...opening, id: change.id, book_id, sync_status: 'pending' } as EntryRow
}

const openingState = ({ initial_balance }: EntryFields) => ({
  is_system: 0,
  current_balance: Number(initial_balance),
  balance: Number(initial_balance),
})

async function deleteEntry(
  transaction: StoreTransaction,
  event: EntryEvent,
  entries: Entries,
): Promise<EntryRow> {
  const { id, base } = event.payload
  const current = entries.rows.get(id)
  if (!current) throw new Failure('资料已变化，请重新读取后保存')
  // Deletion compares the kind's full set of base fields, whereas an edit compares just those it
  // changes.
  if (!sawPresentValues(base, metadataBaseFields(entries.kind), current)) {
    throw new Failure('资料已被另一页面修改，请核对后删除')
  }
  if (entries.kind === 'account') {
    await refuseAccountInUse(transaction, current as AccountRow, entries.queued, event.book_id)
  }
  return { ...current, is_deleted: 1, sync_status: 'pending' }
}

async function refuseAccountInUse(
  transaction: StoreTransaction,
  account: AccountRow,
  queued: OutboxEvent[],
  bookId: string,
) {
  if (account.is_system) throw new Failure('系统内置账户不可删除')

  const isNamed = queued.some(
    (event) =>
      isFinancialEvent(event) &&
      namedEntries(event).some((entry) => entry.kind === 'account' && entry.id === account.id),
  )
  // The queue is already in memory, so it is asked first; the stored transactions are paged
  // through only if it does not name the account.
  if (isNamed || (await hasHistory(transaction, account.id, bookId))) {
    throw new Failure('账户有财务历史或待同步账目，请保留账户；可在账户展示设置中隐藏')
  }
  // The minor and the plain amount can stand in for each other here because both are compared with
  // zero alone. An opening of 100 with a balance of 0 is still refused.
  const opening = account.initial_balance_minor ?? account.initial_balance ?? 0
  const balance = account.current_balance ?? account.balance ?? 0
  if (Number(opening) !== 0 || Number(balance) !== 0) {
    throw new Failure('仅能删除余额为零且没有财务历史的闲置账户')
  }
}

async function hasHistory(
  transaction: StoreTransaction,
  accountId: string,
  bookId: string,
): Promise<boolean> {
  // Looking at `account_id` alone covers transfers too, since each leg is a row with its own
  // account.
  const names = (row: TransactionRow) => row.account_id === accountId
  for await (const rows of transaction.pages('transactions', bookRange(bookId))) {
    if (rows.some(names)) return true
  }
  return false
}

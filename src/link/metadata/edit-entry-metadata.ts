import {
  metadataBaseFields,
  normalizeMetadataValue,
  validateMetadataData,
} from '@/ledger/category-and-account-fields'
import { Failure } from '@/base/failure'
import type { EntryChange, EntryFields, OutboxAction } from '@/ledger/outbox-event'
import type { AccountRow, CategoryRow, MetadataKind } from '@/ledger/types'
import { getActiveBookId } from '@/storage/active-book'
import { captureIdentity, type SessionIdentity } from '@/storage/identity'
import { cacheEntryMetadata } from '@/storage/intake'
import { listOutbox } from '@/storage/outbox'
import { ensureRepositoryReady } from '@/storage/session'
import { getMetadataRevision, listEntryMetadata } from '@/storage/views'
import { getCurrentBookCurrency } from '../books/books'
import { changeBook } from '../books/change-book'
import { assertSameBook } from '../books/same-book'
import { ensureFinancialProjection, getLoadedCheckpoint } from '../figures/financial-projection'
import { ask } from '../requests/ask'
import { changeServerList, getCachedAccounts, getCachedCategories } from './entry-metadata'

// Categories and accounts change on the device first, like records, and the server hears of it later.

type EntryRow = CategoryRow | AccountRow

interface NewOrder {
  id: string
  sort_order: number
}

const MOST_REORDERED = 500

export const createCategory = (data: Partial<CategoryRow>) =>
  save<CategoryRow>('category', 'CREATE', crypto.randomUUID(), data)
export const createAccount = (data: Partial<AccountRow>) =>
  save<AccountRow>('account', 'CREATE', crypto.randomUUID(), data)
export const updateCategory = (id: string, data: Partial<CategoryRow>) =>
  save<CategoryRow>('category', 'UPDATE', id, data)
export const updateAccount = (id: string, data: Partial<AccountRow>) =>
  save<AccountRow>('account', 'UPDATE', id, data)
export const deleteCategory = (id: string) => remove('category', id)
export const deleteAccount = (id: string) => remove('account', id)
export const reorderCategories = (orders: NewOrder[]) => reorder('category', orders)
export const reorderAccounts = (orders: NewOrder[]) => reorder('account', orders)

/** Puts the standard expense categories in the place of the book's own. The server's `message` tells what became of those. */
export async function resetCategoriesToMaster() {
  assertMetadataResetAllowed('category')
  const book_id = getActiveBookId()
  return changeServerList('categories', () =>
    ask('POST /api/categories/reset-to-master', { book_id }, '重置主数据失败'),
  )
}

/** The server may put its own list in place of this one only while nothing waits to be sent that names it. */
export function assertMetadataResetAllowed(kind: MetadataKind) {
  if (!navigator.onLine) throw new Failure('重置预设资料需要联网确认；新建、修改、删除与排序可离线保存')
  const { bookId } = captureIdentity()
  const waits = listOutbox().some(
    (event) => event.book_id === bookId && [kind, 'transaction'].includes(event.entity_type),
  )
  if (waits || listEntryMetadata(kind).some((row) => row.sync_status === 'pending')) {
    throw new Failure('相关资料或账目尚未同步确认，请先同步或在同步中心核对后再执行此操作')
  }
}

async function save<Row extends EntryRow>(
  kind: MetadataKind,
  action: OutboxAction,
  id: string,
  input: Partial<Row>,
): Promise<Row> {
  const switched = '账本已切换，请重新保存'
  const identity = await openList(kind, switched, '请先登录并选择账本', switched)
  const rows: EntryRow[] = listEntryMetadata(kind)
  const existing = rows.find((row) => row.id === id)
  const fields = presentFields(input)
  const data = validateMetadataData(kind, action, action === 'CREATE' ? completeNew(kind, fields) : fields)
  if (kind === 'account' && rows.some((row) => row.id !== id && row.name === data.name)) {
    throw new Failure('同名账户已存在')
  }
  if (action === 'UPDATE' && !existing) throw new Failure('资料已不存在，请重新选择')

  const base = existing && baseOf(existing, Object.keys(data))
  await queue(kind, identity, action, { id, data, base }, '资料已保存到原账本，请返回原账本查看')
  return listEntryMetadata(kind).find((row) => row.id === id) as Row
}

async function remove(kind: MetadataKind, id: string) {
  const identity = await openListToArrange(kind)
  const row = listEntryMetadata(kind).find((entry) => entry.id === id)
  if (!row) throw new Failure('资料已不存在，请重新读取')
  await ensureFinancialProjection()
  assertSameBook(identity, '账本已切换，请重新操作')
  assertUnused(kind, id)
  const base = baseOf(row, metadataBaseFields(kind))
  return queue(kind, identity, 'DELETE', { id, base }, '删除已保存在原账本，请返回原账本查看')
}

/** The device may hold fewer records than the checkpoint knows of. */
function assertUnused(kind: MetadataKind, id: string) {
  const checkpoint = getLoadedCheckpoint()
  if (kind === 'category') {
    if (!checkpoint?.budget_config?.budgets.some((budget) => budget.category_id === id)) return
    throw new Failure('分类仍有预算，请先联网处理相关预算后再删除分类')
  }
  const isPosted = checkpoint?.rows.some((row) => row.account_id === id || id in row.posting_effects)
  if (isPosted) throw new Failure('完整账本基线中此账户仍有财务历史，请保留账户；可在账户展示设置中隐藏')
}

async function reorder(kind: MetadataKind, items: NewOrder[]) {
  const identity = await openListToArrange(kind)
  if (!Array.isArray(items) || !items.length || items.length > MOST_REORDERED) {
    throw new Failure(`请选择需要排序的资料，单次最多 ${MOST_REORDERED} 项`)
  }
  const known = new Map(listEntryMetadata(kind).map((row) => [row.id, row]))
  const orders = items.map((item) => {
    const row = known.get(item.id)
    if (!row) throw new Failure('排序资料已不存在，请重新读取')
    return { ...item, base_sort_order: Number(normalizeMetadataValue(row.sort_order, 'sort_order')) }
  })
  const change = { id: items[0]!.id, orders }
  return queue(kind, identity, 'UPDATE', change, '排序已保存在原账本，请返回原账本查看')
}

const openListToArrange = (kind: MetadataKind) =>
  openList(kind, '账本已切换或尚未登录', '账本已切换或尚未登录', '账本已切换，请重新操作')

/** Waits until the local ledger holds the list, since it checks each change against it. */
async function openList(kind: MetadataKind, switched: string, signedOut: string, switchedLater: string) {
  const identity = captureIdentity()
  await ensureRepositoryReady()
  assertSameBook(identity, switched)
  if (!identity.bookId) throw new Failure(signedOut)
  if (getMetadataRevision(kind) === 0) {
    await cacheEntryMetadata(kind, kind === 'category' ? getCachedCategories() : getCachedAccounts(), 0)
    assertSameBook(identity, switchedLater)
  }
  return identity
}

async function queue(
  kind: MetadataKind,
  identity: SessionIdentity,
  action: OutboxAction,
  change: Omit<EntryChange, 'book_id'>,
  savedElsewhere: string,
) {
  const event = await changeBook(action, { ...change, book_id: identity.bookId }, kind)
  assertSameBook(identity, savedElsewhere)
  return { status: 'local-saved', sync_id: event.sync_id }
}

/** What is new stands at the end. */
function completeNew(kind: MetadataKind, fields: object) {
  const others: EntryRow[] = kind === 'account' ? getCachedAccounts() : getCachedCategories()
  const sort_order = 1 + Math.max(0, ...others.map((entry) => Number(entry.sort_order ?? 0)))
  const currency = kind === 'account' ? { currency: getCurrentBookCurrency() } : {}
  return { sort_order, ...fields, ...currency }
}

const presentFields = (data: object) =>
  Object.fromEntries(Object.entries(data).filter(([, value]) => value !== undefined))

function baseOf(row: EntryRow, fields: string[]): EntryFields {
  const values: Record<string, unknown> = { ...row }
  return Object.fromEntries(fields.map((field) => [field, normalizeMetadataValue(values[field], field)]))
}

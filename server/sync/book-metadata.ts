import {
  metadataBaseFields,
  sawPresentValues,
  validateMetadataData,
} from '@/ledger/category-and-account-fields'
import type { EntryFields } from '@/ledger/outbox-event'
import type { AccountRow, CategoryRow, MetadataKind } from '@/ledger/types'
import { EntryChange, type EntryOrder } from '@/protocol/events'
import type { Journal } from '../journal/journal'
import { isLike } from '../requests/descriptions'
import { Rejection, type Booking } from './booking'

// A change of a category or account names what the person had seen before it (`base`). When that no longer holds, someone
// else was faster, and the person has to look again.

const isEntryChange = isLike(EntryChange)

/** Books a new, changed or deleted category or account, or a new order of several. */
export function bookMetadata({ event, book, journal, database }: Booking, kind: MetadataKind) {
  if (!isEntryChange(event.payload)) throw new Rejection('INVALID', '资料内容无效')
  const { id, data, base, orders } = event.payload
  if (orders) return reorder(journal, kind, orders)

  const former = journal.find(kind, id)
  if (event.action === 'CREATE') {
    if (former) throw new Rejection('EXISTS', '资料已存在')
    return bookNewEntry(journal, book, kind, id, data)
  }

  const isGone = former?.action === 'DELETE'
  if (isGone && event.action === 'DELETE') return journal.repeat(kind, id)
  if (!former || isGone) throw new Rejection('NOT_FOUND', '资料在云端已删除或不存在')

  const { row } = former
  if (event.action === 'DELETE') {
    assertUnchanged(row, base, metadataBaseFields(kind))
    if (kind === 'category') assertUnplanned(journal, id)
    else assertUnused(journal, row as AccountRow)
    return journal.write(kind, 'DELETE', { ...row, is_deleted: 1 })
  }
  const fields = validateMetadataData(kind, 'UPDATE', data)
  assertUnchanged(row, base, Object.keys(fields))
  journal.write(kind, 'UPDATE', { ...row, ...fields })
  if (kind === 'category' && fields.name) {
    database.run(TAKE_TAGS_ALONG, { book: book.id, former: row.name, name: fields.name })
  }
}

/** The quick tags of all members go by the name of their category. */
const TAKE_TAGS_ALONG = `
  INSERT OR IGNORE INTO category_tags SELECT user_id, book_id, @name, tag FROM category_tags
  WHERE book_id = @book AND category_name = @former ORDER BY rowid`

/** It comes last in its list, unless it says where it stands. */
export function bookNewEntry(
  journal: Journal,
  book: Booking['book'],
  kind: MetadataKind,
  id: string,
  data?: EntryFields,
  sort_order = 1 + lastPlace(journal, kind),
) {
  const fields = newFields(kind, data, book.currency)
  journal.write(kind, 'CREATE', { sort_order, ...fields, id, book_id: book.id })
}

export const lastPlace = (journal: Journal, kind: MetadataKind) =>
  Math.max(0, ...journal.listLive(kind).map((entry) => entry.sort_order ?? 0))

/** What a device may say of a new entry. */
function newFields(kind: MetadataKind, data: EntryFields | undefined, currency: string) {
  if (kind === 'category') {
    const category = validateMetadataData(kind, 'CREATE', data)
    return { ...(category as unknown as CategoryRow), is_preset: 0 as const }
  }
  const account = validateMetadataData(kind, 'CREATE', { currency, ...data })
  if (account.currency !== currency) throw new Rejection('INVALID', '账户币种与账本不一致')
  return { ...(account as unknown as AccountRow), is_system: 0 as const }
}

function reorder(journal: Journal, kind: MetadataKind, orders: EntryOrder[]) {
  for (const { id, sort_order, base_sort_order } of orders) {
    const row = journal.findLive(kind, id)
    if (!row) throw new Rejection('NOT_FOUND', '需要排序的资料已不存在')
    assertUnchanged(row, { sort_order: base_sort_order }, ['sort_order'])
    const fields = validateMetadataData(kind, 'UPDATE', { sort_order })
    journal.write(kind, 'UPDATE', { ...row, ...fields })
  }
}

function assertUnchanged(row: CategoryRow | AccountRow, base: unknown, fields: string[]) {
  if (!sawPresentValues(base, fields, row)) throw new Rejection('CHANGED', '资料已在另一设备上修改，请核对')
}

function assertUnplanned(journal: Journal, categoryId: string) {
  const isPlanned = journal.listLive('budget').some(({ category_id }) => category_id === categoryId)
  if (isPlanned) throw new Rejection('IN_USE', '分类仍有预算，请先处理相关预算')
}

function assertUnused(journal: Journal, { id, is_system, initial_balance_minor }: AccountRow) {
  if (is_system) throw new Rejection('IN_USE', '系统内置账户不可删除')
  if (initial_balance_minor || journal.hasRecords(id)) {
    throw new Rejection('IN_USE', '账户有财务历史，请保留；可在账户展示设置中隐藏')
  }
}

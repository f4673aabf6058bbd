import { formatLocalDate } from '@/ledger/calendar'
import { deepEqual } from '@/base/deep-equal'
import { formatMinorUnits } from '@/ledger/money'
import { entryTags } from '@/ledger/tags'
import type { AccountRow, CategoryRow, EntryType, TransactionRow } from '@/ledger/types'
import type { UserPreferences } from '@/protocol/preferences'
import { offeredAccounts } from '@/ledger/offered-accounts'
import type { WithReceipts } from '../receipts/use-receipts'
import type { WithTags } from '../tags/choose-tags'

/** A record as its editor holds it. */
export interface EditedRecord extends WithTags, WithReceipts {
  type: EntryType
  currency: string
  /** Decimal text. */
  amount: string
  category: ChosenCategory | null
  account: AccountRow | null
  date: string
  notes: string
}

export type ChosenCategory = Pick<CategoryRow, 'id' | 'name' | 'icon_key'>

export function readRecord(row: TransactionRow, bookCurrency: string): EditedRecord {
  const { amount, amount_minor, currency = bookCurrency } = row
  return {
    type: row.type ?? 'EXPENSE',
    currency,
    amount: Number.isSafeInteger(amount_minor)
      ? formatMinorUnits(amount_minor!, currency)
      : String(amount ?? ''),
    category: row.category_id
      ? { id: row.category_id, name: row.category_name ?? '', icon_key: row.category_icon ?? undefined }
      : null,
    account: row.account_id ? { id: row.account_id, name: row.account_name ?? '' } : null,
    date: row.trans_date || formatLocalDate(),
    notes: row.notes ?? '',
    tags: [...entryTags(row)],
    receipts: readReceipts(row.images),
  }
}

/**
 * The fields that the person has changed. All others stay away from the change: another device may have changed them
 * meanwhile, and the category or the account of an old record may no longer exist.
 */
export function changesOf(before: EditedRecord, after: EditedRecord): Partial<TransactionRow> {
  const former = fieldsOf(before)
  return Object.assign({}, ...fieldsOf(after).filter((fields, index) => !deepEqual(fields, former[index])))
}

/** Fields that make sense only together change together. */
const fieldsOf = (record: EditedRecord): Partial<TransactionRow>[] => {
  const { type, amount, category, account, date, notes, tags, receipts } = record
  return [
    {
      type,
      category_id: category?.id || null,
      category_name: category?.name ?? '未分类',
      category_icon: category?.icon_key || 'tag',
    },
    { account_id: account?.id ?? null, account_name: account?.name ?? '' },
    { amount },
    { trans_date: date },
    { notes: notes.trim() },
    { tags },
    { images: receipts.length ? JSON.stringify(receipts) : '' },
  ]
}

/** The categories to choose from. The record's own one stays among them, also when it was deleted. */
export function categoriesFor(before: EditedRecord, type: EntryType, known: CategoryRow[]): CategoryRow[] {
  const offered = known.filter((category) => category.type === type)
  const own = type === before.type && before.category
  if (!own || offered.some(({ id }) => id === own.id)) return offered
  return [{ ...own, type } as CategoryRow, ...offered]
}

/** The accounts to choose from. The record's own one stays among them, be it a debt, hidden or deleted. */
export function accountsFor(
  { account: own }: EditedRecord,
  known: AccountRow[],
  preferences: UserPreferences,
) {
  const offered = offeredAccounts(known, preferences)
  if (!own || offered.some(({ id }) => id === own.id)) return offered
  // Before any account is known, nobody can say that one is missing.
  const missing = { ...own, sub_title: known.length ? '账户已不存在' : undefined }
  return [known.find(({ id }) => id === own.id) ?? missing, ...offered]
}

/** Old records hold one address that is no list. */
function readReceipts(images?: string | null): string[] {
  if (!images) return []
  try {
    const list: unknown = JSON.parse(images)
    return Array.isArray(list) ? list : [images]
  } catch {
    return [images]
  }
}

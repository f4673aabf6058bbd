import { deviceDate, deviceTime } from '@/ledger/calendar'
import type { AccountRow, CategoryRow } from '@/ledger/types'
import { createTransaction } from '@/link/entries'
import { getCachedPreferences } from '@/link/preferences'
import { captureIdentity, type SessionIdentity } from '@/storage/identity'

export type RecordType = CategoryRow['type']

export interface RecordDraft {
  /** Who began it, and in which book: it is saved there or nowhere. */
  begunBy: SessionIdentity
  type: RecordType
  /** As typed, such as `5+3`. */
  amount: string
  /** The amount was worked out and not typed: the next digit begins a new one. */
  isResult: boolean
  category: CategoryRow | null
  account: AccountRow | null
  /** Choosing no account is a choice, too. */
  isAccountChosen: boolean
  date: string
  notes: string
}

export const newDraft = (): RecordDraft => ({
  begunBy: captureIdentity(),
  type: defaultType(),
  amount: '',
  isResult: false,
  category: null,
  account: null,
  isAccountChosen: false,
  date: deviceDate(),
  notes: '',
})

export const defaultType = (): RecordType =>
  getCachedPreferences().default_trans_type === 'INCOME' ? 'INCOME' : 'EXPENSE'

/** Stands at the end of every list of categories, and for a record that has none. */
export const uncategorised = (type: RecordType): CategoryRow => ({
  id: '',
  name: '未分类',
  type,
  icon_key: 'tag',
  sort_order: 99999,
})

export function bookDraft({ begunBy, type, amount, category, account, date, notes }: RecordDraft) {
  const { id, name, icon_key } = category ?? uncategorised(type)
  return createTransaction({
    expected_book_id: begunBy.bookId,
    type,
    amount,
    trans_date: date,
    trans_time: deviceTime(),
    category_id: id || undefined,
    category_name: name,
    category_icon: icon_key || 'tag',
    account_id: account?.id,
    account_name: account?.name,
    notes: notes.trim() || undefined,
  })
}

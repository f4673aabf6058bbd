import { deviceDate, deviceTime } from '@/ledger/calendar'
import type { AccountRow, CategoryRow } from '@/ledger/types'
import { getCachedPreferences } from '@/link/preferences/preferences'
import { createTransaction } from '@/link/records/entries'
import { captureOwner } from '@/storage/identity'
import type { TypedAmount } from '../amount/typed-amount'
import type { RecordType } from '../pickers/use-choices'
import type { WithReceipts } from '../receipts/use-receipts'
import type { WithTags } from '../tags/choose-tags'

export interface RecordDraft extends TypedAmount, WithTags, WithReceipts {
  /** Who began it, and in which book: it is saved there or nowhere. */
  begunBy: ReturnType<typeof captureOwner>
  type: RecordType
  category: CategoryRow | null
  account: AccountRow | null
  /** Choosing no account is a choice, too. */
  isAccountChosen: boolean
  /** Empty for today, also when the keypad is left open over midnight. */
  date: string
  notes: string
}

export const newDraft = (): RecordDraft => ({
  begunBy: captureOwner(),
  type: defaultType(),
  amount: '',
  isResult: false,
  category: null,
  account: null,
  isAccountChosen: false,
  date: '',
  notes: '',
  tags: [],
  receipts: [],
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

export function bookDraft(draft: RecordDraft) {
  const { begunBy, type, amount, category, account, date, notes, tags, receipts } = draft
  const { id, name, icon_key } = category ?? uncategorised(type)
  return createTransaction({
    expected_book_id: begunBy.bookId,
    type,
    amount,
    trans_date: date || deviceDate(),
    trans_time: deviceTime(),
    category_id: id || undefined,
    category_name: name,
    category_icon: icon_key || 'tag',
    account_id: account?.id,
    account_name: account?.name,
    tags,
    notes: notes.trim() || undefined,
    images: receipts.length ? JSON.stringify(receipts) : undefined,
  })
}

import { formatMinorUnits } from '@/ledger/money'
import type { AccountRow, CategoryRow } from '@/ledger/types'
import type { SentenceDraft } from '@/protocol/assistant'
import type { Draft } from '../../records/book-records'

type Kept =
  'type' | 'amount_minor' | 'trans_date' | 'trans_time' | 'notes' | 'tags' | 'merchant' | 'ambiguities'

export interface Understanding extends Pick<SentenceDraft, Kept> {
  category?: CategoryRow
  account?: AccountRow
}

/** What was understood, in the form in which it is shown and booked. */
export function composeDraft({ category, account, ...told }: Understanding, currency: string): SentenceDraft {
  return {
    ...told,
    currency,
    amount: Number(formatMinorUnits(told.amount_minor, currency)),
    category_id: category?.id ?? null,
    category_name: category?.name,
    category_icon: category?.icon_key,
    account_id: account?.id ?? null,
    account_name: account?.name,
  }
}

/** What is booked of a draft, once somebody has agreed. */
export function recordOf(draft: SentenceDraft, source_type: string): Draft {
  const { merchant: _, ambiguities: __, ...record } = draft
  return { ...record, source_type }
}

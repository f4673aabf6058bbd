import { formatMinorUnits } from '@/ledger/money'
import type { AccountRow, CategoryRow } from '@/ledger/types'
import type { SentenceDraft } from '@/protocol/assistant'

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

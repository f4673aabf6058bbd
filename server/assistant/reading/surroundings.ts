import type { AccountRow, CategoryRow } from '@/ledger/types'

/** What a sentence is understood by. */
export interface Surroundings {
  today: string
  /** The time of day, for what happens today without a time of its own. */
  now?: string
  currency: string
  categories: CategoryRow[]
  accounts: AccountRow[]
  /** Where the sentence names no account: the id of the one with which the keypad begins. Else it is the first for everyday money. */
  usual?: Partial<Record<CategoryRow['type'], string>>
}

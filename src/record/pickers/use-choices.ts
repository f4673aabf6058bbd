import { computed } from 'vue'
import type { AccountRow, CategoryRow } from '@/ledger/types'
import { fetchAccounts, fetchCategories, getEntryMetadata } from '@/link/metadata/entry-metadata'
import { getActiveBookId } from '@/storage/active-book'
import { live } from '@/storage/live'

/** What is entered by hand. Money that moves between accounts has no category. */
export type RecordType = CategoryRow['type']

interface Choices {
  categories: CategoryRow[]
  accounts: AccountRow[]
}

/** What a record of the book can be filed under. While another book is open, the lists stay as they were. */
export function useChoices(bookId: string) {
  const found = live(() => (bookId === getActiveBookId() ? getEntryMetadata() : undefined))
  // What the server adds arrives in the ledger, and so in the reading above.
  Promise.all([fetchCategories(), fetchAccounts()]).catch((error) =>
    console.warn('加载分类或账户失败', error),
  )
  return computed<Choices>((former) => found.value ?? former ?? { categories: [], accounts: [] })
}

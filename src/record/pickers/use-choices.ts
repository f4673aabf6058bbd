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

/** Asks the server for the lists of the active book. They arrive in the ledger, and so in the readings of it. */
export async function loadChoices() {
  try {
    await Promise.all([fetchCategories(), fetchAccounts()])
  } catch (error) {
    console.warn('加载分类或账户失败', error)
  }
}

/** What a record of the book can be filed under. While another book is open, the lists stay as they were. */
export function useChoices(bookId: string) {
  const found = live(() => (bookId === getActiveBookId() ? getEntryMetadata() : undefined))
  void loadChoices()
  return computed<Choices>((former) => found.value ?? former ?? { categories: [], accounts: [] })
}

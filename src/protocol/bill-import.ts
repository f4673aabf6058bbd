/** What became of a file of old bills. */
export interface ImportResult {
  /** In words, also how many lines were left out. */
  message: string
  /** The expenses and incomes in the file: new ones, and those that the book had already. */
  total_parsed: number
  inserted_count: number
  skipped_count: number
  /** Of all of them, in the book's currency. */
  total_income: string
  total_expense: string
  // Servers of another version may leave out the rest.
  /**
   * The lines that may be payments which the book has in other words: they were left out. The same form with these `lines`
   * books exactly them.
   */
  alike_lines?: number[]
  /** The accounts whose balances the new records have changed. */
  moved_accounts?: { id: string; name: string }[]
}

import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll } from 'vitest'
import { toMinorUnits } from '@/ledger/money'
import type { AccountRow } from '@/ledger/types'
import { findMembership } from '../books/books'
import { openJournal } from '../journal/journal'
import { createBook } from '../books/new-book'
import { openDatabase } from '../database/database'
import { addUser } from '../people/users'
import { bookRecords, type Draft } from '../records/book-records'

/** `[day, category, amount, notes, more]`; income has a plus before its amount. */
export type Line = [day: string, category: string, amount: string, notes?: string, more?: Partial<Draft>]

/** A book in a database of its own, with these records. Its own accounts have their names for ids. */
export function bookWith(currency: string, lines: Line[], accounts: Omit<AccountRow, 'id'>[] = []) {
  const folder = mkdtempSync(join(tmpdir(), 'book-'))
  const database = openDatabase(folder)
  afterAll(() => {
    database.close()
    rmSync(folder, { recursive: true })
  })
  const owner = addUser(database, { phone: '13800000000', password: '' })
  const bookId = createBook(database, owner.id, { name: '日常账本', currency, isDefault: true })
  const book = findMembership(database, owner.id, bookId)!
  const journal = openJournal(database, book)
  const categories = journal.listLive('category')
  const [account] = journal.listLive('account')
  for (const own of accounts) journal.write('account', 'CREATE', { ...own, id: own.name, book_id: bookId })
  const drafts = lines.map(([trans_date, name, written, notes = '', more]): Draft => {
    const type = written.startsWith('+') ? 'INCOME' : 'EXPENSE'
    const amount = written.replace('+', '')
    const category = categories.find((row) => row.name === name && row.type === type)
    return {
      type,
      currency,
      amount,
      amount_minor: toMinorUnits(amount, currency),
      trans_date,
      category_id: category?.id ?? null,
      category_name: category?.name,
      account_id: account!.id,
      account_name: account!.name,
      notes,
      ...more,
    }
  })
  bookRecords(database, book, drafts)
  return { database, book }
}

import { randomUUID } from 'node:crypto'
import { formatMinorUnits } from '@/ledger/money'
import { PRESET_ACCOUNTS, PRESET_EXPENSE_CATEGORIES, PRESET_INCOME_CATEGORIES } from '@/ledger/presets'
import type { AccountRow, Book, CategoryRow, MetadataKind } from '@/ledger/types'
import type { Database } from '../database/database'
import { openJournal, type Journal } from '../journal/journal'

/** Everybody begins with a book of this name. */
export const FIRST_BOOK = '我的账本'
/** Or of this one, if an operator has made their account. */
export const EVERYDAY_BOOK = '日常账本'

interface NewBook {
  name: string
  currency: string
  isDefault?: boolean
  /** Of a book that the server has lost. Its device brings what was in it. */
  id?: string
}

/** Opens a book and gives its id. A new one has its own copies of the preset categories and accounts. */
export function createBook(database: Database, ownerId: string, book: NewBook): string {
  const { name, currency, isDefault = false, id = randomUUID() } = book
  const now = new Date().toISOString()
  database.run(
    'INSERT INTO books (id, name, currency, created_at) VALUES (?, ?, ?, ?)',
    id,
    name,
    currency,
    now,
  )
  database.run(
    `INSERT INTO members (book_id, user_id, role, is_default, joined_at) VALUES (?, ?, 'owner', ?, ?)`,
    id,
    ownerId,
    Number(isDefault),
    now,
  )

  if (!book.id) {
    const journal = openJournal(database, { id, user_id: ownerId })
    addPresets(journal, 'category', { id, currency })
    addPresets(journal, 'account', { id, currency })
  }
  return id
}

export function addPresets(
  journal: Journal,
  kind: MetadataKind,
  { id, currency }: Pick<Book, 'id' | 'currency'>,
) {
  const presets = kind === 'category' ? presetCategories(id) : presetAccounts(id, currency)
  for (const row of presets) journal.write(kind, 'CREATE', row)
}

function presetCategories(bookId: string): CategoryRow[] {
  const presets = [...PRESET_EXPENSE_CATEGORIES, ...PRESET_INCOME_CATEGORIES]
  return presets.map((preset) => ({ ...preset, id: randomUUID(), book_id: bookId }))
}

function presetAccounts(bookId: string, currency: string): AccountRow[] {
  return PRESET_ACCOUNTS.map(({ name, type, group_type }, index) => ({
    id: randomUUID(),
    book_id: bookId,
    name,
    type,
    group_type,
    sort_order: index + 1,
    is_system: 0,
    currency,
    initial_balance: formatMinorUnits(0, currency),
    initial_balance_minor: 0,
  }))
}

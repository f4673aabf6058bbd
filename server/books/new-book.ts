import { randomUUID } from 'node:crypto'
import { formatMinorUnits } from '@/ledger/money'
import { PRESET_ACCOUNTS, PRESET_EXPENSE_CATEGORIES, PRESET_INCOME_CATEGORIES } from '@/ledger/presets'
import type { AccountRow, CategoryRow } from '@/ledger/types'
import type { Database } from '../database/database'
import { openJournal } from '../journal/journal'

/** Everybody begins with a book of this name. */
export const FIRST_BOOK = '我的账本'
/** Or of this one, if an operator has made their account. */
export const EVERYDAY_BOOK = '日常账本'

interface NewBook {
  name: string
  currency: string
  isDefault?: boolean
}

/** Opens a book with its own copies of the preset categories and accounts, and gives its id. */
export function createBook(database: Database, ownerId: string, book: NewBook): string {
  const { name, currency, isDefault = false } = book
  const id = randomUUID()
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

  const journal = openJournal(database, { id, user_id: ownerId })
  for (const row of presetCategories(id)) journal.write('category', 'CREATE', row)
  for (const row of presetAccounts(id, currency)) journal.write('account', 'CREATE', row)
  return id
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

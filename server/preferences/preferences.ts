import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'

type Check = (value: unknown) => boolean

const LONGEST_TEXT = 200

const text: Check = (value) => typeof value === 'string' && value.length <= LONGEST_TEXT
const flag: Check = (value) => typeof value === 'boolean' || value === 0 || value === 1
const figure: Check = (value) => typeof value === 'number' && value >= 0
const ids: Check = (value) => text(value) || (Array.isArray(value) && value.every(text))

const PREFERENCES: Record<string, Check> = {
  theme_color: text,
  skin_theme: text,
  sound_enabled: flag,
  haptic_enabled: flag,
  fast_record_mode: flag,
  hide_amount: flag,
  enable_account_selection: flag,
  default_trans_type: (value) => value === 'EXPENSE' || value === 'INCOME',
  default_expense_account_id: text,
  default_expense_account_name: text,
  default_income_account_id: text,
  default_income_account_name: text,
  hidden_account_ids: ids,
  month_start_day: (value) => Number.isInteger(value) && Number(value) >= 1 && Number(value) <= 31,
  budget_monthly: figure,
  budget_currency: text,
}

/** What a person has chosen for a book; the page knows what holds where nothing was chosen. */
export function readPreferences(database: Database, userId: string, bookId: string): Record<string, unknown> {
  const rows = database.all<{ name: string; value: string }>(
    'SELECT name, value FROM preferences WHERE user_id = ? AND book_id = ? ORDER BY name',
    userId,
    bookId,
  )
  return Object.fromEntries(rows.map(({ name, value }) => [name, JSON.parse(value)]))
}

export function changePreferences(database: Database, userId: string, bookId: string, patch: object) {
  for (const [name, value] of Object.entries(patch)) {
    const isFit = Object.hasOwn(PREFERENCES, name) ? PREFERENCES[name] : undefined
    if (!isFit?.(value) && value !== null) throw new Refusal(422, `设置项 ${name} 无效`)
  }
  database.transaction(() => {
    for (const [name, value] of Object.entries(patch)) {
      database.run(
        'INSERT OR REPLACE INTO preferences VALUES (?, ?, ?, ?)',
        userId,
        bookId,
        name,
        JSON.stringify(value),
      )
    }
  })
}

import { formatLocalDate } from '@/ledger/calendar'
import { monthAfter, monthOf, readMonth } from '@/ledger/dates'
import { entryTags } from '@/ledger/tags'
import type { TransactionRow } from '@/ledger/types'
import type { Membership } from '../../requests/membership'
import type { Database } from '../../database/database'

/** By name, what prompts and suggestions can mention. What a book lacks is missing. */
export type TemplateValues = Record<string, string | undefined>

/** How many records tell what someone mostly writes down. */
const LATEST = 500

export function templateValues(
  database: Database,
  book?: Membership,
  today = formatLocalDate(),
): TemplateValues {
  const month = monthOf(today)
  const former = monthAfter(month, -1)
  const lastYear = monthAfter(month, -12)
  return {
    today,
    current_year: String(readMonth(month).year),
    current_month: String(readMonth(month).month),
    current_period: month,
    previous_year: String(readMonth(former).year),
    previous_month: String(readMonth(former).month),
    previous_period: former,
    last_year: String(readMonth(lastYear).year),
    last_year_period: lastYear,
    ...(book && bookValues(database, book, month)),
  }
}

function bookValues(database: Database, book: Membership, month: string): TemplateValues {
  const latest = latestRecords(database, book, month)
  return {
    book_name: book.name,
    currency: book.currency,
    latest_period: latest[0] ? monthOf(latest[0].trans_date) : month,
    top_category: mostOften(latest.map(({ category_name }) => category_name)),
    top_tag: mostOften(latest.flatMap(entryTags)),
  }
}

/** The latest expenses and incomes up to a month, the newest first. */
function latestRecords(database: Database, book: Membership, month: string): TransactionRow[] {
  const rows = database.all<{ payload: string }>(
    `SELECT payload FROM live
     WHERE book_id = ? AND entity_type = 'transaction'
       AND type IN ('EXPENSE', 'INCOME') AND NOT coalesce(is_initial, 0) AND trans_date <= ?
     ORDER BY trans_date DESC LIMIT ?`,
    book.id,
    `${month}-31`,
    LATEST,
  )
  return rows.map(({ payload }) => JSON.parse(payload))
}

function mostOften(names: (string | null | undefined)[]): string | undefined {
  const counts = new Map<string, number>()
  for (const name of names) if (name) counts.set(name, (counts.get(name) ?? 0) + 1)
  return [...counts].sort(([, a], [, b]) => b - a)[0]?.[0]
}

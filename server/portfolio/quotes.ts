import { parseFigure, rateOf, writeFigure, type Figure } from '@/ledger/figures'
import type { Database } from '../database/database'

/** What one unit of something is worth on a market. */
export interface Quote {
  day: string
  value: Figure
  /** When it was first told, in milliseconds. */
  told_at: number
  /** The value of the last day before that is known. */
  before?: Figure
}

export interface QuoteOfDay {
  symbol: string
  day: string
  value: Figure
}

/** The newest first. */
export function findQuotes(database: Database, symbol: string, count: number): Quote[] {
  const rows = database.all<{ day: string; value: string; told_at: number }>(
    'SELECT day, value, told_at FROM quotes WHERE symbol = ? ORDER BY day DESC LIMIT ?',
    symbol,
    count + 1,
  )
  const quotes = rows.map((row) => ({ ...row, value: parseFigure(row.value) }))
  return quotes.slice(0, count).map((quote, index) => ({ ...quote, before: quotes[index + 1]?.value }))
}

/** The last one of each day stays. The same value once more is no news. */
export function keepQuote(database: Database, { symbol, day, value }: QuoteOfDay) {
  database.run(
    `INSERT INTO quotes VALUES (?, ?, ?, ?)
     ON CONFLICT DO UPDATE SET value = excluded.value, told_at = excluded.told_at WHERE value <> excluded.value`,
    symbol,
    day,
    writeFigure(value),
    Date.now(),
  )
}

/** In percent. */
export const changeOf = ({ value, before }: Quote): Figure | undefined =>
  before === undefined ? undefined : rateOf(value - before, before)

/*
 * Stores each holding as one row of JSON text and reads it back as an object whose figures are
 * bigints. Reading goes from the row through readRow to valued, which adds the quotes known for
 * the symbol. Writing goes through writeHolding, which leaves the quotes out, and then returns the
 * holding valued in the same way. Callers thus get the same shape whether they list, find, add or
 * save.
 */
import { randomUUID } from 'node:crypto'
import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'
import { parseFigure, writeFigure, type Figure } from '@/ledger/figures'
import { DAYS_KEPT, followQuotes, type Holding } from './holding'
import { findQuotes } from './quotes'
import type { NamedHolding } from './valuation'

/** What one member of a book has invested. */
export interface Owner {
  userId: string
  bookId: string
}

/**
 * These fields are turned back into bigints on reading. The type refuses a name that is no figure,
 * but does not notice one left out: a new figure in Holding must be added here too.
 */
const FIGURES = [
  'units',
  'cost_price',
  'total_cost',
  'seven_day_apy',
  'daily_yield_10k',
  'current_nav',
  'daily_pnl_rate',
  'realised',
] as const satisfies {
  [Name in keyof Holding]: Holding[Name] extends Figure | undefined ? Name : never
}[keyof Holding][]

interface Row {
  id: string
  holding: string
}

const OF_OWNER = 'SELECT id, holding FROM holdings WHERE user_id = @userId AND book_id = @bookId'

/** In the order in which they were entered. */
export const listHoldings = (database: Database, owner: Owner): NamedHolding[] =>
  database
    .all<Row>(`${OF_OWNER} ORDER BY created_at, rowid`, { ...owner })
    .map((row) => valued(database, readRow(row)))

/**
 * An id that belongs to someone else or to another book is answered like one that does not exist.
 */
export function findHolding(database: Database, owner: Owner, id: string): NamedHolding {
  const row = database.get<Row>(`${OF_OWNER} AND id = @id`, { ...owner, id })
  if (!row) throw new Refusal(404, '这笔持仓已不存在')
  return valued(database, readRow(row))
}

export function addHolding(database: Database, { userId, bookId }: Owner, holding: Holding): NamedHolding {
  const id = randomUUID()
  const now = new Date().toISOString()
  // The values go in by position, so their order must match the columns of the table.
  database.run('INSERT INTO holdings VALUES (?, ?, ?, ?, ?)', id, userId, bookId, now, writeHolding(holding))
  return valued(database, { ...holding, id })
}

/**
 * The row is chosen by id alone, so take the id from findHolding, which checks the owner.
 */
export function saveHolding(database: Database, id: string, holding: Holding): NamedHolding {
  database.run('UPDATE holdings SET holding = ? WHERE id = ?', writeHolding(holding), id)
  return valued(database, { ...holding, id })
}

/**
 * When nothing matches, nothing happens and no error is raised.
 */
export function removeHolding(database: Database, owner: Owner, id: string) {
  const query = 'DELETE FROM holdings WHERE user_id = @userId AND book_id = @bookId AND id = @id'
  database.run(query, { ...owner, id })
}

/** What somebody has invested is theirs alone: when they leave a book, it goes with them into the one that they began with. */
export function takeHoldingsHome(database: Database, { userId, bookId }: Owner) {
  // Books already left are passed over. The default book comes first, then the one joined
  // earliest.
  database.run(
    `UPDATE holdings SET book_id = (
       SELECT book_id FROM members WHERE user_id = @userId AND left_at IS NULL
       ORDER BY is_default DESC, joined_at LIMIT 1
     ) WHERE user_id = @userId AND book_id = @bookId`,
    { userId, bookId },
  )
}

/** What has a price on a market, whoever holds it. */
export const heldSymbols = (database: Database): string[] =>
  database
    .all<{ symbol: string }>(
      `SELECT DISTINCT holding ->> 'symbol' AS symbol FROM holdings
       WHERE holding ->> 'asset_class' <> 'WEALTH' AND holding ->> 'units' <> '0' ORDER BY symbol`,
    )
    .map(({ symbol }) => symbol)

const valued = (database: Database, holding: NamedHolding) =>
  followQuotes(holding, findQuotes(database, holding.symbol, DAYS_KEPT))

/**
 * JSON.stringify drops undefined fields and throws on a bigint, hence the replacer. Quotes have
 * their own table and are looked up afresh on each read.
 */
const writeHolding = (holding: Holding) =>
  JSON.stringify({ ...holding, quote: undefined, quotes: undefined }, (_, value) =>
    typeof value === 'bigint' ? writeFigure(value) : value,
  )

function readRow({ id, holding }: Row): NamedHolding {
  const kept = JSON.parse(holding)
  // Some figures are optional. One that was not stored must stay absent and not be parsed.
  for (const name of FIGURES) if (name in kept) kept[name] = parseFigure(kept[name])
  return { ...kept, id }
}

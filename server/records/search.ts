import { Type } from 'typebox'
import { compareEntriesDesc } from '@/ledger/records'
import { findMatches, type Matches } from '@/ledger/search/find-matches'
import { createIndexKeeper, type RowSource } from '@/ledger/search/index-keeper'
import { readPage, readSearchQuery } from '@/ledger/search/search-query'
import { searchDays } from '@/ledger/search/search-result'
import { finishNow } from '@/base/slices'
import type { TransactionRow } from '@/ledger/types'
import { RecordRow } from '@/protocol/events'
import type { SearchAnswer, SearchQuestion } from '@/protocol/records'
import type { Membership } from '../requests/membership'
import { withCreators } from '../books/creators'
import { openJournal, type ChangeAction } from '../journal/journal'
import type { Database } from '../database/database'
import { describeCursor } from '../requests/cursors'
import { pause } from '../requests/in-turns'
import { recordsByDay } from './portions'

/**
 * The last record shown, by its place in the order, so that records added or deleted meanwhile neither repeat nor skip
 * others.
 */
const lastShown = describeCursor(
  Type.Pick(RecordRow, ['id', 'trans_date', 'trans_time', 'created_at']),
  '搜索位置无效，请重新搜索',
)

/** So many changes are as much work as to begin anew, and would keep others waiting. */
const MOST_CHANGES = 1000

/** Searches all records of a book by the same rules as a device searches its own. */
export function openRecordSearch(database: Database) {
  // The next search asks for the same book again, if for any.
  let latest: { bookId: string; keeper: ReturnType<typeof createIndexKeeper<number>> } | undefined

  return async (book: Membership, question: SearchQuestion): Promise<SearchAnswer> => {
    const query = readSearchQuery(question)
    if (latest?.bookId !== book.id) {
      latest = { bookId: book.id, keeper: createIndexKeeper(sourceOf(database, book), pause) }
    }
    const { listLive } = openJournal(database, book)
    const names = { categories: listLive('category'), accounts: listLive('account') }
    const { index } = await latest.keeper.currentIndex(names, () => {})
    const matches = finishNow(findMatches(index.days, query, book.currency))
    return showPage(database, book, matches, question)
  }
}

/** A cursor is the number of the last change that was seen. */
function sourceOf(database: Database, book: Membership): RowSource<number> {
  const { latestSeq } = openJournal(database, book)

  function readRowChanges(seq?: number) {
    const cursor = latestSeq()
    const changes = seq === undefined ? undefined : changesSince(seq)
    if (!changes || changes.length > MOST_CHANGES) {
      return { cursor, reset: true, rows: recordsByDay(database, book), deleted: [] }
    }
    const rows = changes
      .filter(({ action }) => action !== 'DELETE')
      .map(({ payload }): TransactionRow => JSON.parse(payload))
      .filter(({ is_initial }) => !is_initial)
    return { cursor, reset: false, rows, deleted: changes.map(({ entity_id }) => entity_id) }
  }

  const changesSince = (seq: number) =>
    database.all<{ entity_id: string; action: ChangeAction; payload: string }>(
      `SELECT entity_id, action, payload FROM changes
       WHERE book_id = ? AND seq > ? AND entity_type = 'transaction' AND replaced_by IS NULL
       LIMIT ${MOST_CHANGES + 1}`,
      book.id,
      seq,
    )

  return { scope: () => book.id, readRowChanges }
}

function showPage(
  database: Database,
  book: Membership,
  matches: Matches,
  question: SearchQuestion,
): SearchAnswer {
  const { currency } = book
  const rest = question.cursor ? rowsAfter(question.cursor, matches.rows) : matches.rows
  const page = rest.slice(0, readPage(question).page_size)
  const has_more = page.length < rest.length
  const { total_expense, total_income, ...counts } = matches.stats
  return {
    days: searchDays(withCreators(database, book, page), currency),
    ...counts,
    total_expense: Number(total_expense),
    total_income: Number(total_income),
    total_expense_decimal: total_expense,
    total_income_decimal: total_income,
    currency,
    has_more,
    next_cursor: has_more ? cursorAt(page.at(-1)!) : null,
  }
}

function rowsAfter(cursor: string, rows: TransactionRow[]): TransactionRow[] {
  const last = lastShown.read(cursor) as TransactionRow
  return rows.filter((row) => compareEntriesDesc(last, row) < 0)
}

const cursorAt = ({ id, trans_date, trans_time, created_at }: TransactionRow) =>
  lastShown.write({ id, trans_date, trans_time, created_at })

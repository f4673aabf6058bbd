import { Type } from 'typebox'
import { compareEntriesDesc } from '@/ledger/records'
import { findMatches, type Matches } from '@/ledger/search/find-matches'
import { buildSearchIndex, type SearchDay } from '@/ledger/search/search-index'
import { readPage, readSearchQuery, type SearchQuery } from '@/ledger/search/search-query'
import { searchDays } from '@/ledger/search/search-result'
import { finishNow } from '@/base/slices'
import type { TransactionRow } from '@/ledger/types'
import { RecordRow } from '@/protocol/events'
import type { SearchAnswer, SearchQuestion } from '@/protocol/records'
import type { Membership } from '../books/books'
import { withCreators } from '../books/creators'
import { openJournal, type Journal } from '../books/journal'
import type { Database } from '../database/database'
import { describeCursor } from '../requests/cursors'

/**
 * The last record shown, by its place in the order, so that records added or deleted meanwhile neither repeat nor skip
 * others.
 */
const lastShown = describeCursor(
  Type.Pick(RecordRow, ['id', 'trans_date', 'trans_time', 'created_at']),
  '搜索位置无效，请重新搜索',
)

/** Searches all records of a book by the same rules as a device searches its own. */
export function openRecordSearch(database: Database) {
  // Further pages and further letters of a search ask for the same days again.
  let latest = { key: '', days: [] as SearchDay[] }

  function readDays(book: Membership, { start_date, end_date }: SearchQuery): SearchDay[] {
    const journal = openJournal(database, book)
    const key = JSON.stringify([book.id, journal.latestSeq(), start_date, end_date])
    if (key !== latest.key) latest = { key, days: indexDays(journal, start_date, end_date) }
    return latest.days
  }

  return (book: Membership, question: SearchQuestion): SearchAnswer => {
    const query = readSearchQuery(question)
    const matches = finishNow(findMatches(readDays(book, query), query, book.currency))
    return showPage(database, book, matches, question)
  }
}

function indexDays(journal: Journal, start_date: string, end_date: string): SearchDay[] {
  const rows = journal.listDays(start_date || '0', end_date || '~').filter(({ is_initial }) => !is_initial)
  const names = {
    categories: new Map(journal.listLive('category').map(({ id, name }) => [id, name])),
    accounts: new Map(journal.listLive('account').map(({ id, name }) => [id, name])),
  }
  return finishNow(buildSearchIndex(rows, names)).days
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

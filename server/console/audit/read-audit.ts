import { Type } from 'typebox'
import type { SlicedWork } from '@/base/slices'
import { readPage, readSearchQuery } from '@/ledger/search/search-query'
import { entryTags } from '@/ledger/tags'
import { isIncomingLeg } from '@/ledger/transfer-legs'
import type { TransactionRow } from '@/ledger/types'
import type { AdminTransactionPage, AuditQuestion } from '@/protocol/console/audit'
import type { KnownBook } from '../../books/books'
import type { Database } from '../../database/database'
import { openJournal } from '../../journal/journal'
import { makeReadable, remember } from '../../records/readable'
import { describeCursor } from '../../requests/cursors'
import { chosenBooks } from '../cockpit/scope'
import { showRecord } from '../shown-record'
import { recordsAfter } from '../all-records'

const lastShown = describeCursor(
  Type.Object({ trans_date: Type.String(), id: Type.String() }),
  '检索位置无效，请重新检索',
)

/**
 * A page of the records of all books, or of one. It goes on after the last record shown; or it counts all that there are,
 * and then any page can be asked for.
 */
export function* readAudit(
  database: Database,
  question: AuditQuestion,
  isUnlocked: boolean,
): SlicedWork<AdminTransactionPage> {
  const { book_id, tx_type, cursor } = question
  const books = new Map(chosenBooks(database, book_id).map((book) => [book.id, openBook(database, book)]))
  const { keyword, type, start_date, end_date } = readSearchQuery({
    ...question,
    type: tx_type,
    // Whoever may not read the notes must not find out by trying what they say.
    keyword: isUnlocked ? question.keyword : '',
  })
  const { page, page_size } = readPage(question)
  const isCounting = question.pagination === 'page'
  const skipped = isCounting ? (page - 1) * page_size : 0
  const after = cursor && !isCounting ? lastShown.read(cursor) : { trans_date: `${end_date}~`, id: '' }

  const found: TransactionRow[] = []
  let total = 0
  for (const row of recordsAfter(database, { book: book_id, first: start_date, after })) {
    yield
    if (type && row.type !== type) continue
    if (!books.get(row.book_id)?.isListed(row, keyword)) continue
    total += 1
    // One more than the page holds tells that there are others.
    if (total > skipped && found.length <= page_size) found.push(row)
    if (!isCounting && found.length > page_size) break
  }

  const has_more = found.length > page_size
  const shown = found.slice(0, page_size)
  return {
    is_masked: !isUnlocked,
    items: shown.map((row) => books.get(row.book_id)!.show(row, isUnlocked)),
    has_more,
    next_cursor: has_more ? lastShown.write(shown.at(-1)!) : undefined,
    page,
    ...(isCounting && {
      total,
      total_is_exact: true,
      total_pages: Math.max(1, Math.ceil(total / page_size)),
    }),
  }
}

function openBook(database: Database, book: KnownBook) {
  const journal = openJournal(database, book)
  const findCategory = remember((id) => journal.find('category', id)?.row)

  /** Opening balances are no records, and of a transfer the outgoing leg stands for both. */
  function isListed(row: TransactionRow, keyword: string): boolean {
    if (row.is_initial || !isAbout(row, keyword)) return false
    return !isIncomingLeg(row) || journal.legsOf(row).every(isIncomingLeg)
  }

  /** A number can be typed as far as the list shows it. */
  function isAbout(row: TransactionRow, keyword: string): boolean {
    if (!keyword || row.id.startsWith(keyword)) return true
    const category = findCategory(row.category_id)?.name ?? row.category_name
    return [row.notes, category, ...entryTags(row)].some((text) => text?.toLowerCase().includes(keyword))
  }

  function show(row: TransactionRow, isUnlocked: boolean) {
    const readable = makeReadable(journal, journal.legsOf(row)).find(({ id }) => id === row.id) ?? row
    return {
      ...showRecord(readable, book.currency, isUnlocked),
      category_icon: readable.category_icon ?? '',
      book_id: book.id,
      book_name: book.name,
    }
  }

  return { isListed, show }
}

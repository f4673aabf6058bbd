/*
 * Collects the latest incomes and expenses of several books for the cockpit. Each book gives at
 * most 20 records, which get readable names and their creators and become events; then all events
 * are sorted together and cut to 20.
 */
import { compareTexts } from '@/base/compare-texts'
import type { SlicedWork } from '@/base/slices'
import type { TransactionRow } from '@/ledger/types'
import type { CockpitEvent } from '@/protocol/console/cockpit'
import { shownAmount } from '../../accounting/amounts'
import type { KnownBook } from '../../books/books'
import { withCreators } from '../../books/creators'
import type { Database } from '../../database/database'
import { openJournal } from '../../journal/journal'
import { makeReadable } from '../../records/readable'

const EVENTS_TOLD = 20

/** The latest incomes and expenses of these books. */
export function* readEvents(
  database: Database,
  books: KnownBook[],
  large: number,
): SlicedWork<CockpitEvent[]> {
  const latest: CockpitEvent[] = []
  for (const book of books) {
    // One pause for each book lets whoever drives the generator do other work in between.
    yield
    const journal = openJournal(database, book)
    const rows = makeReadable(journal, readLatest(database, book.id))
    for (const row of withCreators(database, book, rows)) {
      // The threshold is compared with amount_minor, so it counts in minor units of the book's
      // currency, and an amount equal to it is already high.
      latest.push({
        id: row.id,
        type: row.type,
        amount: shownAmount(BigInt(row.amount_minor!), book.currency),
        time: [row.trans_date, row.trans_time?.slice(0, 5)].filter(Boolean).join(' '),
        user_masked: row.creator_name ?? '',
        category: row.category_name || '未分类',
        account_name: row.account_name || '未关联账户',
        account_icon: journal.find('account', row.account_id ?? '')?.row.type ?? '',
        notes: row.notes ?? '',
        is_high_value: row.amount_minor! >= large,
      })
    }
  }
  // A record without a time has the day alone as its text, which sorts after the timed ones of
  // that day in this descending order.
  return latest.sort((a, b) => compareTexts(b.time, a.time)).slice(0, EVENTS_TOLD)
}

function readLatest(database: Database, bookId: string): TransactionRow[] {
  // IS NOT 1 also lets a null is_initial through, which <> 1 would drop.
  const query = `SELECT payload FROM changes INDEXED BY sums_of_days
    WHERE book_id = ? AND entity_type = 'transaction' AND replaced_by IS NULL AND action <> 'DELETE'
      AND type <> 'TRANSFER' AND is_initial IS NOT 1
    ORDER BY trans_date DESC, trans_hour DESC LIMIT ${EVENTS_TOLD}`
  return database.all<{ payload: string }>(query, bookId).map(({ payload }) => JSON.parse(payload))
}

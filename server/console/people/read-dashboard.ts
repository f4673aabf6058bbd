import type { SlicedWork } from '@/base/slices'
import { formatLocalMonth } from '@/ledger/calendar'
import { compareEntriesDesc } from '@/ledger/records'
import type { TransactionRow } from '@/ledger/types'
import type { AdminUserDashboard, PersonQuestion } from '@/protocol/console/people'
import { shownAmount } from '../../accounting/amounts'
import { sumRecords } from '../../accounting/record-sums'
import { turnoverOf } from '../../accounting/rules'
import { periodAround } from '../../analytics/period'
import { readReport } from '../../analytics/report'
import { defaultBook, listMemberships } from '../../books/books'
import type { Database } from '../../database/database'
import { openJournal } from '../../journal/journal'
import type { Days } from '../../journal/months'
import { findPerson } from '../../people/users'
import { makeReadable } from '../../records/readable'
import { inTurns } from '../../requests/in-turns'
import { guardFigure } from '../../requests/masks'
import { Refusal } from '../../requests/refusal'
import { recordsAfter } from '../all-records'
import { showRecord } from '../shown-record'
import { describePerson } from './find-people'

/** So many records of a month are listed while they are masked. */
const LISTED_MASKED = 5

/** One month in the default book of a person, as their own charts tell it. */
export async function readDashboard(
  database: Database,
  userId: string,
  { month = formatLocalMonth() }: PersonQuestion,
  isUnlocked: boolean,
): Promise<AdminUserDashboard> {
  const person = findPerson(database, userId)
  const book = defaultBook(listMemberships(database, userId))
  if (!person || !book) throw new Refusal(404, '没有找到这位用户')
  const { currency } = book

  const days = periodAround('month', `${month}-01`)
  const { ranking } = await readReport(database, book, 'EXPENSE', days, days.last)
  const { income, expense } = turnoverOf(
    sumRecords(database, { book: book.id, days, by: ['type', 'is_initial'] }),
  )
  const records = await inTurns(readRecords(database, book.id, days))
  const listed = isUnlocked ? records : records.slice(0, LISTED_MASKED)
  const locked_count = records.length - listed.length

  const guarded = (minor: bigint) => guardFigure(shownAmount(minor, currency), isUnlocked)
  return {
    user: await inTurns(describePerson(database, person, isUnlocked)),
    overview: {
      is_masked: !isUnlocked,
      currency,
      month_balance: guarded(income - expense),
      month_income: guarded(income),
      month_expense: guarded(expense),
      recent_transactions: makeReadable(openJournal(database, book), listed).map((row) =>
        showRecord(row, currency, isUnlocked),
      ),
      recent_locked: locked_count > 0,
      locked_count,
      categories_breakdown: ranking.map(({ category_name: name, percentage }) => ({ name, percentage })),
    },
  }
}

/** What was earned and spent, the newest first. */
function* readRecords(database: Database, book: string, { first, last }: Days): SlicedWork<TransactionRow[]> {
  const records: TransactionRow[] = []
  for (const row of recordsAfter(database, { book, first, after: { trans_date: `${last}~`, id: '' } })) {
    yield
    if (row.type !== 'TRANSFER' && !row.is_initial) records.push(row)
  }
  return records.sort(compareEntriesDesc)
}

import type { SlicedWork } from '@/base/slices'
import type { CategoryRow, TransactionRow } from '@/ledger/types'
import { readMonths, type Days } from '../journal/months'
import type { Database } from '../database/database'
import { inTurns } from '../requests/in-turns'

/** What sums can be told apart by, and where the database finds it. */
const PARTS = {
  month: 'substr(trans_date, 1, 7)',
  day: 'trans_date',
  hour: 'trans_hour',
  type: 'type',
  business_kind: 'business_kind',
  is_initial: 'is_initial',
  account_id: 'account_id',
  category_id: `nullif(category_id, '')`,
  creator_id: 'creator_id',
}

// The database adds whole numbers up to 2^63, which a thousand of the largest amounts exceed. Halves of them never get there.
const EXACT_SUM = `sum(amount_minor >> 32) || ' ' || sum(amount_minor & 0xffffffff)`

export interface Parts extends Pick<TransactionRow, 'type' | 'business_kind' | 'is_initial' | 'account_id'> {
  month: string
  day: string
  /** Two digits; nothing for records without a time. */
  hour: string | null
  category_id: string | null
  creator_id: string
}

/** Records that are alike in some parts, added up. */
export type RecordSum<Part extends keyof Parts> = Pick<Parts, Part> & { count: number; amount_minor: bigint }

export interface Question<Part> {
  /** Its id. */
  book: string
  days?: Days
  /** Only what was spent, or what was earned. Opening balances are neither. */
  type?: CategoryRow['type']
  /** Only records of at least so much. */
  atLeast?: number
  by: readonly Part[]
}

/** All days of a month or a year. */
export const daysOf = (period: string): Days => ({ first: period, last: `${period}~` })

/** What balances and turnover follow from. */
export const COUNTABLE = ['account_id', 'type', 'business_kind', 'is_initial'] as const

/** Adds up the live records of a book, exactly. */
export function sumRecords<Part extends keyof Parts>(
  database: Database,
  { book, days, type, atLeast = 0, by }: Question<Part>,
): RecordSum<Part>[] {
  // Each index holds all that is asked of it, so that no record has to be read. Left to itself, the database would walk
  // through all that ever happened in the book.
  const isOfAccounts = !days && by.every((part) => (COUNTABLE as readonly string[]).includes(part))
  return database
    .all<{ halves: string }>(
      `SELECT ${by.map((part) => `${PARTS[part]} AS ${part},`).join(' ')} count(*) AS count, ${EXACT_SUM} AS halves
       FROM changes INDEXED BY ${isOfAccounts ? 'sums_of_accounts' : 'sums_of_days'}
       WHERE book_id = @book AND entity_type = 'transaction' AND replaced_by IS NULL AND action <> 'DELETE'
         ${days ? 'AND trans_date BETWEEN @first AND @last' : ''}
         ${type ? 'AND type = @type AND is_initial IS NOT 1' : ''}
         ${atLeast ? 'AND amount_minor >= @atLeast' : ''}
       GROUP BY ${by.map((_, index) => index + 1).join(', ') || 'book_id'}`,
      { book, type: type ?? null, atLeast, ...days },
    )
    .map(({ halves, ...sum }) => ({ ...sum, amount_minor: joinHalves(halves) }) as unknown as RecordSum<Part>)
}

/** The same for years of records, month by month: others are heard in between. What is alike comes once for each month. */
export const sumInTurns = <Part extends keyof Parts>(database: Database, question: Question<Part>) =>
  inTurns(sumMonths(database, question))

/** The same as a part of longer work. */
export function* sumMonths<Part extends keyof Parts>(
  database: Database,
  question: Question<Part>,
): SlicedWork<RecordSum<Part>[]> {
  const { book, days = { first: '', last: '~' } } = question
  const sumMonth = (month: Days) => sumRecords(database, { ...question, days: month })
  return (yield* readMonths(database, book, days, sumMonth)).flat()
}

export const countRecords = (sums: { count: number }[]) => sums.reduce((total, { count }) => total + count, 0)

/** A transfer stands in both of its accounts, and counts once. `creator` asks for those of one member. */
export function countSecondLegs(database: Database, book: string, creator?: string): number {
  const query = `
    SELECT count(*) AS legs FROM changes INDEXED BY changes_of_batch
    WHERE book_id = @book AND entity_type = 'transaction' AND batch_id IS NOT NULL
      AND replaced_by IS NULL AND action <> 'DELETE' AND business_kind IN ('TRANSFER_IN', 'SETTLEMENT_IN')
      ${creator ? 'AND creator_id = @creator' : ''}`
  return database.get<{ legs: number }>(query, { book, creator: creator ?? null })!.legs
}

function joinHalves(halves: string): bigint {
  const [upper, lower] = halves.split(' ').map(BigInt)
  return (upper! << 32n) + lower!
}

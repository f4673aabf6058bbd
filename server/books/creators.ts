import type { Creator, TransactionRow } from '@/ledger/types'
import type { Database } from '../database/database'
import { listAwaited } from './awaited'
import { listMembers } from './members'

/** Everybody whom the records of a book name, as the others see them now. No record keeps it: names change. */
export const listCreators = (database: Database, bookId: string): Creator[] =>
  [...listMembers(database, bookId), ...listAwaited(database, bookId)].map(
    ({ user_id, member_alias, avatar_emoji }) => ({
      creator_id: user_id,
      creator_name: member_alias,
      creator_emoji: avatar_emoji,
    }),
  )

/** Asks for them once, for a whole page of records. */
export function readCreators(
  database: Database,
  bookId: string,
): (creatorId?: string) => Creator | undefined {
  const creators = new Map(listCreators(database, bookId).map((creator) => [creator.creator_id, creator]))
  return (creatorId) => creators.get(creatorId)
}

/** Records of the book, deleted ones too, with whoever made each of them. */
export function withCreators(
  database: Database,
  { id: bookId }: { id: string },
  rows: TransactionRow[],
): TransactionRow[] {
  const creatorOf = readCreators(database, bookId)
  const made = database.all<{ entity_id: string; creator_id: string }>(
    `SELECT entity_id, creator_id FROM changes
     WHERE book_id = ? AND entity_type = 'transaction' AND replaced_by IS NULL
       AND entity_id IN (SELECT value FROM json_each(?))`,
    bookId,
    JSON.stringify(rows.map(({ id }) => id)),
  )
  const creatorIds = new Map(made.map(({ entity_id, creator_id }) => [entity_id, creator_id]))
  return rows.map((row) => ({ ...row, ...creatorOf(creatorIds.get(row.id)) }))
}

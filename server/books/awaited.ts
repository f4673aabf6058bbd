import type { Creator } from '@/ledger/types'
import type { Database } from '../database/database'
import type { Member } from './members'

// Whoever joined a book after its last backup is no member of it once that came back, but the records that devices bring
// back still name them. The book awaits them, and remembers what they were called.

/** More than a family is, and few enough that nobody fills a book with names. */
const MOST_AWAITED = 100

/** Gives whether the book knows them from now on. */
export const awaitPerson = (database: Database, bookId: string, person: Creator): boolean =>
  database.get(
    `INSERT INTO awaited_people (book_id, user_id, name, emoji, awaited_since)
     SELECT @book, @id, @name, @emoji, @now
     WHERE @id IN (SELECT user_id FROM awaited_people WHERE book_id = @book)
       OR ${MOST_AWAITED} > (SELECT count(*) FROM awaited_people WHERE book_id = @book)
     ON CONFLICT DO UPDATE SET name = coalesce(excluded.name, name), emoji = coalesce(excluded.emoji, emoji)
     RETURNING user_id`,
    {
      book: bookId,
      id: person.creator_id!,
      name: person.creator_name ?? null,
      emoji: person.creator_emoji ?? null,
      now: new Date().toISOString(),
    },
  ) !== undefined

/** Those who have not joined it again. Until then they are like people who have left. */
export const listAwaited = (database: Database, bookId: string): Member[] =>
  database.all(
    `SELECT user_id, coalesce(name, '家人') AS member_alias, coalesce(emoji, '👤') AS avatar_emoji,
       'editor' AS role, 1 AS is_settlement_participant, awaited_since AS left_at
     FROM awaited_people AS awaited
     WHERE book_id = ? AND NOT EXISTS (
       SELECT 1 FROM members WHERE members.book_id = awaited.book_id AND members.user_id = awaited.user_id)
     ORDER BY user_id`,
    bookId,
  )

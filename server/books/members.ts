import { deepEqual } from '@/base/deep-equal'
import type { BookMember, MemberPatch, MemberRole } from '@/protocol/members'
import type { Database } from '../database/database'
import { takeHoldingsHome } from '../portfolio/portfolio'
import { Refusal } from '../requests/refusal'
import type { Membership } from '../requests/membership'
import { openJournal, type BookOf } from '../journal/journal'
import { createBook, FIRST_BOOK } from './new-book'
import { assertMay } from './rights'

export interface Member extends Omit<BookMember, 'is_me'> {
  /** Null for those who are in the book now. */
  left_at: string | null
}

/** Nobody learns another's phone number: its last digits stand in for a name. Some sign in with a name. */
export const SHOWN_NAME = `coalesce(member_alias, nullif(nickname, ''),
  iif(length(phone) = 11 AND phone NOT GLOB '*[^0-9]*', '尾号' || substr(phone, -4), phone))`

const MEMBERS = `
  SELECT user_id, ${SHOWN_NAME} AS member_alias,
    coalesce(avatar_emoji, '👤') AS avatar_emoji, members.role, is_settlement_participant, left_at
  FROM members JOIN users ON id = user_id
  WHERE book_id = ?`

/** Everybody who is or ever was in a book, as the others see them. */
export function listMembers(database: Database, bookId: string): Member[] {
  return database.all(`${MEMBERS} ORDER BY joined_at, user_id`, bookId)
}

export function describeMember(member: Member, userId: string): BookMember {
  const { left_at: _, ...shown } = member
  return { ...shown, is_me: member.user_id === userId }
}

/** Someone who is or was in the book. */
function findMember(database: Database, bookId: string, userId: string): Member {
  const member = database.get<Member>(`${MEMBERS} AND user_id = ?`, bookId, userId)
  if (!member) throw new Refusal(404, '账本中没有这位成员')
  return member
}

/** Changes what is named. Everybody may change their own entry. */
export function changeMember(
  database: Database,
  book: Membership,
  userId: string,
  patch: MemberPatch,
): Member {
  if (userId !== book.user_id) assertMay(book, 'manage')
  const former = findMember(database, book.id, userId)
  database.run(
    `UPDATE members SET
       member_alias = coalesce(nullif(@alias, ''), member_alias),
       avatar_emoji = coalesce(nullif(@emoji, ''), avatar_emoji),
       is_settlement_participant = coalesce(@participates, is_settlement_participant)
     WHERE book_id = @book AND user_id = @user`,
    {
      book: book.id,
      user: userId,
      alias: patch.member_alias?.trim() ?? null,
      emoji: patch.avatar_emoji?.trim() ?? null,
      participates: patch.is_settlement_participant ?? null,
    },
  )
  const member = findMember(database, book.id, userId)
  if (!deepEqual(member, former)) tellOthers(database, book, userId)
  return member
}

/** Ends a membership. All that the member recorded stays in the book, under their name. */
export function endMembership(database: Database, book: Membership, userId: string): string {
  const isLeaving = userId === book.user_id
  if (!isLeaving) assertMay(book, 'manage')
  const member = findMember(database, book.id, userId)
  if (member.role === 'owner') throw new Refusal(403, '账本的主人不能离开账本')
  if (!isLeaving && !mayRemove(book.role, member.role)) throw new Refusal(403, '只有账本的主人可以移出管理员')

  if (!member.left_at) {
    end(database, book, userId)
    tellOthers(database, book, userId)
  }
  return isLeaving ? `您已退出「${book.name}」` : `「${member.member_alias}」已移出账本`
}

function end(database: Database, { id: bookId, currency }: Membership, userId: string) {
  const now = new Date().toISOString()
  database.run(
    'UPDATE members SET left_at = ?, is_default = 0 WHERE book_id = ? AND user_id = ?',
    now,
    bookId,
    userId,
  )
  // Nobody comes back with an invitation of their own.
  database.run('DELETE FROM invitations WHERE book_id = ? AND invited_by = ?', bookId, userId)
  // Whose login belongs to another account may never have had a book of their own.
  if (!database.get('SELECT 1 FROM members WHERE user_id = ? AND left_at IS NULL', userId)) {
    createBook(database, userId, { name: FIRST_BOOK, currency, isDefault: true })
  }
  takeHoldingsHome(database, { userId, bookId })
}

/** Brings somebody into a book, or back: then they may do everything again. */
export function addMember(
  database: Database,
  member: Pick<Member, 'user_id' | 'role' | 'is_settlement_participant'> & {
    book_id: string
    is_default?: 0 | 1
  },
) {
  // Whoever comes back shares the costs as before: months that were settled stay so.
  database.run(
    `INSERT INTO members (book_id, user_id, role, is_settlement_participant, is_default, joined_at)
     VALUES (@book_id, @user_id, @role, @is_settlement_participant, @is_default, @now)
     ON CONFLICT DO UPDATE SET role = excluded.role, joined_at = excluded.joined_at, left_at = NULL,
       can_add = 1, can_edit = 1, can_delete = 1, can_export = 1`,
    { is_default: 0, ...member, now: new Date().toISOString() },
  )
}

const mayRemove = (role: string, other: MemberRole) => role === 'owner' || other !== 'admin'

/** One word in the feed, however many records bear the member's name. */
export const tellOthers = (database: Database, book: BookOf, userId: string) =>
  openJournal(database, book).write('member', 'UPDATE', { id: userId, book_id: book.id })

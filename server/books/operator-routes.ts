import { AdminBooksQuestion, type AdminBookSummary } from '@/protocol/console/books'
import { MemberAssignment, type AdminBookMember } from '@/protocol/console/members'
import { countSecondLegs } from '../accounting/record-sums'
import type { Database } from '../database/database'
import type { Household } from '../household'
import { requirePerson } from '../people/users'
import { guardPhone } from '../requests/masks'
import type { Membership } from '../requests/membership'
import { Refusal } from '../requests/refusal'
import { serve, type App } from '../requests/serve'
import { findMembership, listBooks } from './books'
import { addMember, endMembership, tellOthers } from './members'
import { capabilitiesOf } from './rights'

const RIGHTS = [
  ['add', '新增'],
  ['edit', '编辑'],
  ['delete', '删除'],
  ['export', '导出'],
] as const

/** The books, and their people as operators see and change them. Their owners are none of their business. */
export function bookOperatorRoutes(app: App, { database, log }: Household) {
  serve(
    app,
    'GET /api/admin/books',
    { needs: 'operator', asks: AdminBooksQuestion },
    ({ query: { keyword = '', limit }, isUnlocked }) => {
      const wanted = keyword.trim().toLowerCase()
      // Whoever sees only a part of a phone number must not find the rest by trying.
      const isWanted = ({ name, owner_username, owner_nickname = '' }: AdminBookSummary) =>
        [name, owner_username, owner_nickname].some((text) => text.toLowerCase().includes(wanted))
      return { data: summarizeBooks(database, isUnlocked).filter(isWanted).slice(0, limit) }
    },
  )

  serve(app, 'GET /api/admin/books/:book/members', { needs: 'operator' }, ({ params, isUnlocked }) => ({
    data: listCollaborators(database, bookOfOwner(database, params.book), isUnlocked),
  }))

  // Whoever is in a book reads all of it: that would lead round the mask.
  serve(
    app,
    'POST /api/admin/books/:book/members',
    { needs: 'unlocked', takes: MemberAssignment },
    (request) => {
      const { params, body } = request
      database.transaction(() => {
        const book = bookOfOwner(database, params.book)
        const { phone } = requirePerson(database, body.user_id)
        assign(database, book, body)
        const may = capabilitiesOf(body)
        const allowed = RIGHTS.flatMap(([right, name]) => (may[right] ? name : [])).join('、') || '无'
        log(request, `设置了 ${nameOf(database, book)}的协作者 ${phone}：${body.role}，允许${allowed}`)
      })
      return { status: 'ok' }
    },
  )

  serve(app, 'DELETE /api/admin/books/:book/members/:user', { needs: 'operator' }, (request) =>
    database.transaction(() => {
      const book = bookOfOwner(database, request.params.book)
      const { id, phone } = requirePerson(database, request.params.user)
      const message = endMembership(database, book, id)
      log(request, `从 ${nameOf(database, book)}移除了协作者 ${phone}`)
      return { message }
    }),
  )
}

function summarizeBooks(database: Database, isUnlocked: boolean): AdminBookSummary[] {
  const counts = new Map(
    database
      .all<{ book_id: string; count: number }>(
        `SELECT book_id, count(*) AS count FROM changes INDEXED BY sums_of_days
         WHERE entity_type = 'transaction' AND replaced_by IS NULL AND action <> 'DELETE' GROUP BY book_id`,
      )
      .map(({ book_id, count }) => [book_id, count]),
  )
  return listBooks(database).map(
    ({ id, name, owner_username, owner_nickname, owner_role, member_count }) => ({
      id,
      name,
      owner_username: guardPhone(owner_username, isUnlocked),
      owner_nickname: owner_nickname ?? undefined,
      owner_role,
      tx_count: (counts.get(id) ?? 0) - countSecondLegs(database, id),
      is_collab: member_count > 1,
      member_count,
    }),
  )
}

/** Operators act in the owner's place. */
function bookOfOwner(database: Database, bookId: string): Membership {
  const book = listBooks(database).find(({ id }) => id === bookId)
  if (!book) throw new Refusal(404, '没有找到这个账本')
  return findMembership(database, book.user_id, bookId)!
}

/** Nearly every first book is called the same. */
const nameOf = (database: Database, { user_id, name }: Membership) =>
  `${requirePerson(database, user_id).phone} 的账本「${name}」`

function listCollaborators(database: Database, { id }: Membership, isUnlocked: boolean): AdminBookMember[] {
  const members = database.all<AdminBookMember>(
    `SELECT user_id AS id, phone AS username, coalesce(nickname, '') AS nickname, members.role,
       can_add, can_edit, can_delete, can_export
     FROM members JOIN people ON people.id = user_id
     WHERE book_id = ? AND left_at IS NULL AND members.role <> 'owner' ORDER BY joined_at, user_id`,
    id,
  )
  return members.map((member) => {
    const may = capabilitiesOf(member)
    return {
      ...member,
      username: guardPhone(member.username, isUnlocked),
      can_add: may.add ? 1 : 0,
      can_edit: may.edit ? 1 : 0,
      can_delete: may.delete ? 1 : 0,
      can_export: may.export ? 1 : 0,
    }
  })
}

function assign(database: Database, book: Membership, assignment: MemberAssignment) {
  const { user_id, role, can_add, can_edit, can_delete, can_export } = assignment
  if (user_id === book.user_id) throw new Refusal(409, '账本的主人始终拥有全部权限')
  if (!findMembership(database, user_id, book.id)) {
    // Whether somebody new shares the costs is for the family to say.
    addMember(database, { book_id: book.id, user_id, role, is_settlement_participant: 0 })
  }
  database.run(
    `UPDATE members SET role = @role, can_add = @can_add, can_edit = @can_edit, can_delete = @can_delete,
       can_export = @can_export
     WHERE book_id = @book_id AND user_id = @user_id`,
    { role, can_add, can_edit, can_delete, can_export, book_id: book.id, user_id },
  )
  tellOthers(database, book, user_id)
}

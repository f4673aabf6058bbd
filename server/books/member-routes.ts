import { InvitationRequest, MemberPatch, type BookInvitation, type BookMember } from '@/protocol/members'
import type { Database } from '../database/database'
import { names, takes, type App } from '../requests/routes'
import { invite } from './invitations'
import { changeMember, describeMember, endMembership, listMembers } from './members'
import { assertMay } from './rights'

/** The people of a book. */
export function memberRoutes(app: App, database: Database) {
  app.get('/api/books/:book_id/members', ({ book, user }): BookMember[] => {
    assertMay(book, 'view')
    const members = listMembers(database, book.id).filter(({ left_at }) => !left_at)
    return members.map((member) => describeMember(member, user.id))
  })

  app.put(
    '/api/books/:book_id/members/:member',
    takes(MemberPatch, 'member'),
    ({ book, user, params, body }): BookMember =>
      database.transaction(() => describeMember(changeMember(database, book, params.member, body), user.id)),
  )

  app.delete('/api/books/:book_id/members/:member', names('member'), ({ book, params }) => ({
    message: database.transaction(() => endMembership(database, book, params.member)),
  }))

  app.post('/api/books/:book_id/invitations', takes(InvitationRequest), ({ book, body }): BookInvitation => {
    assertMay(book, 'manage')
    return invite(database, book, body)
  })
}

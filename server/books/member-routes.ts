import { InvitationRequest, MemberPatch } from '@/protocol/members'
import type { Household } from '../household'
import { isByWebEntry } from '../people/logins'
import { Refusal } from '../requests/refusal'
import type { App } from '../requests/serve'
import { serve } from '../requests/serve'
import { invite } from './invitations'
import { changeMember, describeMember, endMembership, listMembers } from './members'

/** The people of a book. */
export function memberRoutes(app: App, { database }: Household) {
  serve(app, 'GET /api/books/:book_id/members', { needs: 'view' }, ({ book, user }) => {
    const members = listMembers(database, book.id).filter(({ left_at }) => !left_at)
    return members.map((member) => describeMember(member, user.id))
  })

  serve(
    app,
    'PUT /api/books/:book_id/members/:member',
    { needs: 'membership', takes: MemberPatch },
    ({ book, user, params, body }) =>
      database.transaction(() => describeMember(changeMember(database, book, params.member, body), user.id)),
  )

  serve(app, 'DELETE /api/books/:book_id/members/:member', { needs: 'membership' }, ({ book, params }) => ({
    message: database.transaction(() => endMembership(database, book, params.member)),
  }))

  serve(
    app,
    'POST /api/books/:book_id/invitations',
    { needs: 'manage', once: true, takes: InvitationRequest },
    ({ book, body, login }) => {
      // A code outlives the private address, and a new password too.
      if (isByWebEntry(database, login))
        throw new Refusal(403, '请在自己的设备上邀请家人，不要在借用的浏览器里')
      return invite(database, book, body)
    },
  )
}

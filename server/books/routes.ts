import { NewBook } from '@/protocol/books'
import { JoinRequest, type BookJoined } from '@/protocol/members'
import type { Household } from '../household'
import { networkOf } from '../requests/networks'
import { Refusal } from '../requests/refusal'
import { serve, type App } from '../requests/serve'
import { describeBook, findMembership, listMemberships } from './books'
import { join } from './invitations'
import { createBook } from './new-book'

export function bookRoutes(app: App, { database, trials }: Household) {
  serve(app, 'GET /api/books', {}, ({ user }) =>
    listMemberships(database, user.id).map((book) => describeBook(database, book, user.phone)),
  )

  serve(app, 'POST /api/books', { once: true, takes: NewBook }, ({ body, user }) => {
    const { name, currency = 'CNY' } = body
    const id = createBook(database, user.id, { name: name.trim(), currency })
    return describeBook(database, findMembership(database, user.id, id)!, user.phone)
  })

  serve(app, 'POST /api/books/join', { takes: JoinRequest }, async ({ body, user, ip }) => {
    let joined: BookJoined | undefined
    const tryCode = async () => {
      joined = database.transaction(() => join(database, user.id, body))
      return Boolean(joined)
    }
    await trials.attempt({ guest: user.id, network: networkOf(ip) }, tryCode, '口令尝试')
    if (!joined) throw new Refusal(400, '邀请口令不存在或已失效，请核对后重试')
    return joined
  })
}

import type { Book } from '@/ledger/types'
import { NewBook } from '@/protocol/books'
import { JoinRequest, type BookJoined } from '@/protocol/members'
import type { Database } from '../database/database'
import type { PasswordTrials } from '../people/password-trials'
import { Refusal } from '../requests/refusal'
import { takes, type App } from '../requests/routes'
import { describeBook, findMembership, listMemberships } from './books'
import { join } from './invitations'
import { createBook } from './new-book'

export function bookRoutes(app: App, database: Database, trials: PasswordTrials) {
  app.get('/api/books', ({ user }): Book[] =>
    listMemberships(database, user.id).map((book) => describeBook(database, book)),
  )

  app.post('/api/books', takes(NewBook), ({ body, user }): Book => {
    const { name, currency = 'CNY' } = body
    const id = database.transaction(() => createBook(database, user.id, { name: name.trim(), currency }))
    return describeBook(database, findMembership(database, user.id, id)!)
  })

  app.post('/api/books/join', takes(JoinRequest), async ({ body, user, ip }): Promise<BookJoined> => {
    let joined: BookJoined | undefined
    const tryCode = async () => {
      joined = database.transaction(() => join(database, user.id, body))
      return Boolean(joined)
    }
    await trials.attempt({ guest: user.id, address: ip }, tryCode, '口令尝试')
    if (!joined) throw new Refusal(400, '邀请口令不存在或已失效，请核对后重试')
    return joined
  })
}

import type { Book } from '@/ledger/types'
import { NewBook } from '@/protocol/books'
import type { Database } from '../database/database'
import { takes, type App } from '../requests/routes'
import { describeBook, findMembership, listMemberships } from './books'
import { createBook } from './new-book'

export function bookRoutes(app: App, database: Database) {
  app.get('/api/books', ({ user }): Book[] =>
    listMemberships(database, user.id).map((book) => describeBook(database, book)),
  )

  app.post('/api/books', takes(NewBook), ({ body, user }): Book => {
    const { name, currency = 'CNY' } = body
    const id = database.transaction(() => createBook(database, user.id, { name: name.trim(), currency }))
    return describeBook(database, findMembership(database, user.id, id)!)
  })
}

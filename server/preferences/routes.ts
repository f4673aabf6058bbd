import { SkinChoice, UserPreferences } from '@/protocol/preferences'
import type { Database } from '../database/database'
import type { App } from '../requests/app'
import { changePreferences, readPreferences } from './preferences'

export function preferenceRoutes(app: App, database: Database) {
  app.get('/api/preferences', ({ user, book }) => readPreferences(database, user.id, book.id))

  app.put('/api/preferences', { schema: { body: UserPreferences } }, ({ user, book, body }) =>
    changePreferences(database, user.id, book.id, body),
  )

  app.put('/api/preferences/skin', { schema: { querystring: SkinChoice } }, ({ user, book, query }) =>
    changePreferences(database, user.id, book.id, { skin_theme: query.skin_theme }),
  )
}

import { SkinChoice, UserPreferences } from '@/protocol/preferences'
import type { Database } from '../database/database'
import { asks, needs, takes, type App } from '../requests/routes'
import { changePreferences, readPreferences } from './preferences'

export function preferenceRoutes(app: App, database: Database) {
  app.get('/api/preferences', needs('membership'), ({ user, book }) =>
    readPreferences(database, user.id, book.id),
  )

  app.put('/api/preferences', needs('membership', takes(UserPreferences)), ({ user, book, body }) =>
    changePreferences(database, user.id, book.id, body),
  )

  app.put('/api/preferences/skin', needs('membership', asks(SkinChoice)), ({ user, book, query }) =>
    changePreferences(database, user.id, book.id, { skin_theme: query.skin_theme }),
  )
}

import { SkinChoice, UserPreferences } from '@/protocol/preferences'
import type { Household } from '../household'
import { serve, type App } from '../requests/serve'
import { changePreferences, readPreferences } from './preferences'

export function preferenceRoutes(app: App, { database }: Household) {
  serve(app, 'GET /api/preferences', { needs: 'membership' }, ({ user, book }) =>
    readPreferences(database, user.id, book.id),
  )

  serve(
    app,
    'PUT /api/preferences',
    { needs: 'membership', takes: UserPreferences },
    ({ user, book, body }) => changePreferences(database, user.id, book.id, body),
  )

  serve(
    app,
    'PUT /api/preferences/skin',
    { needs: 'membership', asks: SkinChoice },
    ({ user, book, query }) =>
      changePreferences(database, user.id, book.id, { skin_theme: query.skin_theme }),
  )
}

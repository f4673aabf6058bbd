import type { FastifyInstance } from 'fastify'
import type { Database } from '../database/database'
import { textField } from '../requests/fields'
import { Refusal } from '../requests/refusal'
import { changePreferences, readPreferences } from './preferences'

export function preferenceRoutes(app: FastifyInstance, database: Database) {
  app.get('/api/preferences', ({ user, book }) => readPreferences(database, user.id, book.id))

  app.put('/api/preferences', ({ user, book, body }) => {
    if (typeof body !== 'object' || !body || Array.isArray(body)) throw new Refusal(422, '设置内容无效')
    changePreferences(database, user.id, book.id, body)
    return readPreferences(database, user.id, book.id)
  })

  app.put('/api/preferences/skin', ({ user, book, query }) => {
    const skin = textField(query, 'skin_theme')
    if (!skin) throw new Refusal(422, '请选择装扮')
    changePreferences(database, user.id, book.id, { skin_theme: skin })
    return readPreferences(database, user.id, book.id)
  })
}

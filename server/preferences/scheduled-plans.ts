import type { FastifyInstance } from 'fastify'
import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'

/** The plans of a person for a book, as one list. The devices run them. */
export function scheduledPlanRoutes(app: FastifyInstance, database: Database) {
  app.get('/api/preferences/scheduled-plans', ({ user, book }) => {
    const stored = database.get<{ plans: string }>(
      'SELECT plans FROM scheduled_plans WHERE user_id = ? AND book_id = ?',
      user.id,
      book.id,
    )
    return stored ? JSON.parse(stored.plans) : []
  })

  app.put('/api/preferences/scheduled-plans', ({ user, book, body }) => {
    const isList = Array.isArray(body) && body.every((plan) => typeof plan?.id === 'string')
    if (!isList) throw new Refusal(422, '定时计划内容无效')
    database.run(
      'INSERT OR REPLACE INTO scheduled_plans VALUES (?, ?, ?)',
      user.id,
      book.id,
      JSON.stringify(body),
    )
    return body
  })
}

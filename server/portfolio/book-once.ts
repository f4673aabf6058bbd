import type { FastifyRequest } from 'fastify'
import type { Database } from '../database/database'
import { digestOf } from '../people/logins'
import { Refusal } from '../requests/refusal'

/**
 * A device that never got the answer sends its request again, with the same key: it gets the answer of the first time,
 * and nothing is booked twice.
 */
export function bookOnce<Answer>(database: Database, request: FastifyRequest, book: () => Answer): Answer {
  const { user, method, url, body, headers } = request
  const key = headers['idempotency-key']
  return database.transaction(() => {
    if (typeof key !== 'string' || !key) return book()
    const hash = digestOf(JSON.stringify([method, url, body]))
    const known = database.get<{ request_hash: string; answer: string }>(
      'SELECT request_hash, answer FROM holding_requests WHERE user_id = ? AND key = ?',
      user.id,
      key,
    )
    // An answer about something else would pass for a success.
    if (known && known.request_hash !== hash) throw new Refusal(409, '内容已经变化，请重新提交')
    if (known) return JSON.parse(known.answer)
    const answer = book()
    database.run(
      'INSERT INTO holding_requests VALUES (?, ?, ?, ?)',
      user.id,
      key,
      hash,
      JSON.stringify(answer),
    )
    return answer
  })
}

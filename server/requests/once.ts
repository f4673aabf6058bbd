import type { FastifyRequest } from 'fastify'
import { DAY_MS } from '@/ledger/dates'
import type { Database } from '../database/database'
import { digestOf } from './digest'
import { Refusal } from './refusal'
import type { App } from './serve'

declare module 'fastify' {
  interface FastifyContextConfig {
    once?: true
  }
}

/** Nobody waits longer for an answer that was lost. */
const KEPT_MS = 7 * DAY_MS

/**
 * A device that never got the answer sends its request again, with the same key: it gets the answer of the first time,
 * and nothing is done twice. This holds for the routes of `app` that say `once`, and for whoever sends a key.
 */
export function answerOnce(app: App, database: Database) {
  app.addHook('onRoute', (route) => {
    const { handler, config } = route
    if (!config?.once) return
    route.handler = function (request, reply) {
      return doOnce(database, request, () => handler.call(this, request, reply))
    }
  })
}

function doOnce(
  database: Database,
  { user, method, url, body, headers }: FastifyRequest,
  work: () => unknown,
) {
  const key = headers['idempotency-key']
  if (typeof key !== 'string' || !key) return database.transaction(work)
  const hash = digestOf(JSON.stringify([method, url, body]))
  return database.transaction(() => {
    const known = database.get<{ request_hash: string; answer: string }>(
      'SELECT request_hash, answer FROM answered_requests WHERE user_id = ? AND key = ?',
      user.id,
      key,
    )
    // An answer about something else would pass for a success.
    if (known && known.request_hash !== hash) throw new Refusal(409, '内容已经变化，请重新提交')
    if (known) return JSON.parse(known.answer)
    const answer = work()
    const now = Date.now()
    database.run('DELETE FROM answered_requests WHERE answered_at < ?', now - KEPT_MS)
    database.run(
      'INSERT INTO answered_requests (user_id, key, request_hash, answer, answered_at) VALUES (?, ?, ?, ?, ?)',
      user.id,
      key,
      hash,
      JSON.stringify(answer),
      now,
    )
    return answer
  })
}

/** An answer tells what was booked, and must not outlast it. */
export const forgetAnswers = (database: Database, bookId: string) =>
  database.run('DELETE FROM answered_requests WHERE instr(answer, ?)', bookId)

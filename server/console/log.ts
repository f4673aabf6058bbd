import type { FastifyRequest } from 'fastify'
import type { Database } from '../database/database'

export type OperatorLog = ReturnType<typeof openOperatorLog>

/**
 * Writes down what operators do, in the database and on the server's output. Where a deed changes something, write it last
 * within the same transaction:
 *
 *   log(request, `停用了账号 ${name}`)
 */
export function openOperatorLog(database: Database) {
  return ({ user, ip, headers }: Pick<FastifyRequest, 'user' | 'ip' | 'headers'>, deed: string) => {
    const now = new Date().toISOString()
    const browser = (headers['user-agent'] ?? '').slice(0, 300)
    database.run(
      'INSERT INTO operator_log (done_at, operator, deed, address, browser) VALUES (?, ?, ?, ?, ?)',
      now,
      user.phone,
      deed,
      ip,
      browser,
    )
    // A name that somebody has given a thing may hold signs that end the line, or tell the terminal what to do.
    const line = `${now} 管理员 ${user.phone} ${deed} · ${ip} · ${browser}`.replace(/\p{Cc}+/gu, ' ')
    process.stdout.write(`${line}\n`)
  }
}

import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'
import type { App } from '../requests/serve'
import { BOOK_LEFT, findMembership, hasLeft } from './books'
import type { Membership } from '../requests/membership'
import { assertMay } from './rights'
import type { Right } from '@/ledger/rights'

declare module 'fastify' {
  interface FastifyRequest {
    /** The book that the request names, and what its sender is in it. Only where a route says what it `needs` there. */
    book: Membership
  }
}

/**
 * Lets only those through to the routes of `scope` who have what a route needs in the book that the request names, in its
 * path, its query or its body.
 */
export function requireBook(scope: App, database: Database) {
  scope.decorateRequest('book')
  scope.addHook('preValidation', async (request, reply) => {
    const right = request.routeOptions.config.needs as Right | 'membership' | undefined
    if (!right) return
    const bookId = bookIdIn(request.params) || bookIdIn(request.query) || bookIdIn(request.body)
    if (!bookId) throw new Refusal(400, '请先选择账本')
    request.book = requireMembership(database, request.user.id, bookId)
    if (right !== 'membership') assertMay(request.book, right)
    reply.header('x-coinquill-book-id', bookId)
  })
}

export function requireMembership(database: Database, userId: string, bookId: string): Membership {
  const book = findMembership(database, userId, bookId)
  if (book) return book
  if (hasLeft(database, userId, bookId))
    throw new Refusal(403, BOOK_LEFT.message, { ...BOOK_LEFT, book_id: bookId })
  throw new Refusal(403, '您不是这个账本的成员')
}

/** Nothing is known of the request yet but that it was sent. */
function bookIdIn(sent: unknown): string {
  const { book_id } = (sent ?? {}) as { book_id?: unknown }
  return typeof book_id === 'string' ? book_id : ''
}

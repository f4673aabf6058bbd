import type { FastifyInstance } from 'fastify'
import type { Database } from '../database/database'
import { textField } from '../requests/fields'
import { Refusal } from '../requests/refusal'
import { findMembership, type Membership } from './books'

declare module 'fastify' {
  interface FastifyRequest {
    /** The book that the request names, and what its sender is in it. Only behind `requireBook`. */
    book: Membership
  }
}

/** Lets only members of the book that a request names through to the routes of `scope`. */
export function requireBook(scope: FastifyInstance, database: Database) {
  scope.decorateRequest('book')
  scope.addHook('preHandler', async (request, reply) => {
    const bookId = textField(request.query, 'book_id') || textField(request.body, 'book_id')
    if (!bookId) throw new Refusal(400, '请先选择账本')
    const book = findMembership(database, request.user.id, bookId)
    if (!book) throw new Refusal(403, '你不是这个账本的成员')
    request.book = book
    reply.header('x-coinquill-book-id', book.id)
  })
}

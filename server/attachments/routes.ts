import type { FastifyInstance, FastifyReply } from 'fastify'
import { findMembership } from '../books/books'
import { assertMayEdit } from '../books/rights'
import type { Database } from '../database/database'
import { textField } from '../requests/fields'
import { acceptForms } from '../requests/forms'
import { Refusal } from '../requests/refusal'
import { findAttachment, findAttachmentByHash, storeAttachment, type Attachment } from './attachments'

const MEBIBYTE = 2 ** 20
const LARGEST_FILE = 10 * MEBIBYTE
const LARGEST_UPLOAD = 10 * LARGEST_FILE + MEBIBYTE

export function attachmentRoutes(app: FastifyInstance, database: Database) {
  acceptForms(app, LARGEST_UPLOAD)

  app.post<{ Body: unknown }>('/api/v1/attachments', async ({ body, user }) => {
    if (!(body instanceof FormData)) throw new Refusal(422, '上传内容无效')
    const bookId = String(body.get('book_id') ?? '')
    assertMayEdit(memberOf(user.id, bookId))
    const contents = await Promise.all(body.getAll('files').map(readContent))
    return {
      items: database.transaction(() =>
        contents.map((content) => storeAttachment(database, bookId, content)),
      ),
    }
  })

  app.get<{ Params: { id: string } }>('/api/v1/attachments/:id/content', ({ params, user }, reply) => {
    return send(reply, user.id, findAttachment(database, params.id))
  })

  app.get<{ Params: { digest: string } }>(
    '/api/v1/attachments/by-hash/:digest/content',
    ({ params, query, user }, reply) => {
      const bookId = textField(query, 'book_id')
      memberOf(user.id, bookId)
      return send(reply, user.id, findAttachmentByHash(database, bookId, params.digest))
    },
  )

  function send(reply: FastifyReply, userId: string, attachment?: Attachment) {
    if (!attachment) throw new Refusal(404, '凭证不存在')
    memberOf(userId, attachment.book_id)
    return reply.type(attachment.media_type).send(attachment.content)
  }

  function memberOf(userId: string, bookId: string) {
    const book = findMembership(database, userId, bookId)
    if (!book) throw new Refusal(403, '你不是这个账本的成员')
    return book
  }
}

async function readContent(file: unknown): Promise<Buffer> {
  if (!(file instanceof Blob) || !file.size) throw new Refusal(422, '上传内容无效')
  if (file.size > LARGEST_FILE) throw new Refusal(413, '单张凭证请保持在 10MB 以内')
  return Buffer.from(await file.arrayBuffer())
}

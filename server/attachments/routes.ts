import type { FastifyReply } from 'fastify'
import type { UploadedAttachments } from '@/protocol/attachments'
import { InBook } from '@/protocol/books'
import { requireMembership } from '../books/require-book'
import { assertMay } from '../books/rights'
import type { Database } from '../database/database'
import { acceptForms } from '../requests/forms'
import { Refusal } from '../requests/refusal'
import { asks, names, type App } from '../requests/routes'
import { findAttachment, findAttachmentByHash, storeAttachment, type Attachment } from './attachments'

const MEBIBYTE = 2 ** 20
const LARGEST_FILE = 10 * MEBIBYTE
const LARGEST_UPLOAD = 10 * LARGEST_FILE + MEBIBYTE

export function attachmentRoutes(app: App, database: Database) {
  acceptForms(app, LARGEST_UPLOAD)

  app.post('/api/v1/attachments', async ({ body, user }): Promise<UploadedAttachments> => {
    if (!(body instanceof FormData)) throw new Refusal(422, '上传内容无效')
    const bookId = String(body.get('book_id') ?? '')
    assertMay(requireMembership(database, user.id, bookId), 'add')
    const contents = await Promise.all(body.getAll('files').map(readContent))
    return {
      items: database.transaction(() =>
        contents.map((content) => storeAttachment(database, bookId, content)),
      ),
    }
  })

  app.get('/api/v1/attachments/:id/content', names('id'), ({ params, user }, reply) =>
    send(reply, user.id, findAttachment(database, params.id)),
  )

  app.get(
    '/api/v1/attachments/by-hash/:digest/content',
    asks(InBook, 'digest'),
    ({ params, query, user }, reply) => {
      assertMay(requireMembership(database, user.id, query.book_id), 'view')
      return send(reply, user.id, findAttachmentByHash(database, query.book_id, params.digest))
    },
  )

  function send(reply: FastifyReply, userId: string, attachment?: Attachment) {
    if (!attachment) throw new Refusal(404, '凭证不存在')
    assertMay(requireMembership(database, userId, attachment.book_id), 'view')
    return reply.type(attachment.media_type).send(attachment.content)
  }
}

async function readContent(file: unknown): Promise<Buffer> {
  if (!(file instanceof Blob) || !file.size) throw new Refusal(422, '上传内容无效')
  if (file.size > LARGEST_FILE) throw new Refusal(413, '单张凭证请保持在 10MB 以内')
  return Buffer.from(await file.arrayBuffer())
}

import { requireMembership } from '../books/require-book'
import { assertMay } from '../books/rights'
import type { Household } from '../household'
import { acceptForms } from '../requests/forms'
import { Refusal } from '../requests/refusal'
import { serve, type App, type Reply } from '../requests/serve'
import { findAttachment, findAttachmentByHash, storeAttachment, type Attachment } from './attachments'

const MEBIBYTE = 2 ** 20
const LARGEST_FILE = 10 * MEBIBYTE
const LARGEST_UPLOAD = 10 * LARGEST_FILE + MEBIBYTE

export function attachmentRoutes(app: App, { database }: Household) {
  acceptForms(app, LARGEST_UPLOAD)

  serve(app, 'POST /api/v1/attachments', {}, async ({ body, user }) => {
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

  serve(app, 'GET /api/v1/attachments/:id/content', {}, ({ params, user }, reply) => {
    const attachment = findAttachment(database, params.id)
    if (attachment) assertMay(requireMembership(database, user.id, attachment.book_id), 'view')
    return send(reply, attachment)
  })

  serve(
    app,
    'GET /api/v1/attachments/by-hash/:digest/content',
    { needs: 'view' },
    ({ book, params }, reply) => send(reply, findAttachmentByHash(database, book.id, params.digest)),
  )
}

function send(reply: Reply<Uint8Array>, attachment?: Attachment) {
  if (!attachment) throw new Refusal(404, '凭证不存在')
  return reply.type(attachment.media_type).send(attachment.content)
}

async function readContent(file: unknown): Promise<Buffer> {
  if (!(file instanceof Blob) || !file.size) throw new Refusal(422, '上传内容无效')
  if (file.size > LARGEST_FILE) throw new Refusal(413, '单张凭证请保持在 10MB 以内')
  return Buffer.from(await file.arrayBuffer())
}

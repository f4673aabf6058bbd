import { Readable } from 'node:stream'
import { requireMembership } from '../books/require-book'
import { assertMay, capabilitiesOf } from '../books/rights'
import type { Household } from '../household'
import { Refusal } from '../requests/refusal'
import { serve, type App, type Reply } from '../requests/serve'
import {
  findAttachment,
  findAttachmentByHash,
  piecesOf,
  storeAttachment,
  type Attachment,
} from './attachments'

const RECEIPTS = {
  largestFile: 10 * 2 ** 20,
  otherwise: '单张凭证请保持在 10MB 以内',
  // Devices wait as long for one.
  patience: 3 * 60_000,
}

export function attachmentRoutes(app: App, { database, pasts }: Household) {
  serve(app, 'POST /api/v1/attachments', { form: RECEIPTS }, ({ body, user }) => {
    const { files: receipts = [] } = body.files
    const book = requireMembership(database, user.id, body.texts.book_id ?? '')
    // It is for a new record, or for one that is changed.
    if (!capabilitiesOf(book).edit) assertMay(book, 'add')
    return {
      items: database.transaction(() =>
        receipts.map((content) => storeAttachment(database, book.id, content)),
      ),
      past: pasts.present(),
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

  function send(reply: Reply<AsyncIterable<Uint8Array>>, attachment?: Attachment) {
    if (!attachment) throw new Refusal(404, '凭证不存在')
    return reply
      .type(attachment.media_type)
      .header('content-length', attachment.size)
      .send(Readable.from(piecesOf(database, attachment), { highWaterMark: 1 }))
  }
}

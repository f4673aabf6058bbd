import { createHash, randomUUID } from 'node:crypto'
import { pictureType } from '@/base/picture-type'
import type { UploadedAttachment } from '@/protocol/attachments'
import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'

/** The picture of a receipt. A book holds each picture once, under the digest of its content. */
export interface Attachment {
  id: string
  book_id: string
  sha256: string
  media_type: string
  size: number
}

/** Without the picture itself, which may be large. */
const ATTACHMENTS = 'SELECT id, book_id, sha256, media_type, length(content) AS size FROM attachments'

export function findAttachment(database: Database, id: string): Attachment | undefined {
  return database.get(`${ATTACHMENTS} WHERE id = ?`, id)
}

export function findAttachmentByHash(
  database: Database,
  bookId: string,
  sha256: string,
): Attachment | undefined {
  return database.get(`${ATTACHMENTS} WHERE book_id = ? AND sha256 = ?`, bookId, sha256)
}

export const readPicture = (database: Database, id: string): Buffer | undefined =>
  database.get<{ content: Buffer }>('SELECT content FROM attachments WHERE id = ?', id)?.content

const PIECE = 2 ** 18

/** Each piece is read when the one before has left: pictures that nobody takes would fill the memory. */
export function* piecesOf(database: Database, { id, size }: Attachment): Iterable<Buffer> {
  for (let at = 0; at < size; at += PIECE) {
    const query = 'SELECT substr(content, ?, ?) AS piece FROM attachments WHERE id = ?'
    yield database.get<{ piece: Buffer }>(query, at + 1, PIECE, id)!.piece
  }
}

export function storeAttachment(database: Database, bookId: string, content: Buffer): UploadedAttachment {
  const sha256 = createHash('sha256').update(content).digest('hex')
  const id = findAttachmentByHash(database, bookId, sha256)?.id ?? add(database, bookId, sha256, content)
  return { attachment_id: id, book_id: bookId, sha256, status: 'READY' }
}

function add(database: Database, bookId: string, sha256: string, content: Buffer): string {
  const id = randomUUID()
  const mediaType = pictureType(content)
  if (!mediaType) throw new Refusal(422, '凭证必须是图片')
  database.run('INSERT INTO attachments VALUES (?, ?, ?, ?, ?)', id, bookId, sha256, mediaType, content)
  return id
}

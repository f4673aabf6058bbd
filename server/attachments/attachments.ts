import { createHash, randomUUID } from 'node:crypto'
import type { UploadedAttachment } from '@/protocol/attachments'
import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'

/** The picture of a receipt. A book holds each picture once, under the digest of its content. */
export interface Attachment {
  id: string
  book_id: string
  sha256: string
  media_type: string
  content: Buffer
}

/** How each kind of picture begins, in hexadecimal. */
const SIGNATURES: [mediaType: string, start: RegExp][] = [
  ['image/jpeg', /^ffd8ff/],
  ['image/png', /^89504e470d0a1a0a/],
  ['image/gif', /^474946383[79]61/],
  ['image/webp', /^52494646.{8}57454250/],
]

export function findAttachment(database: Database, id: string): Attachment | undefined {
  return database.get('SELECT * FROM attachments WHERE id = ?', id)
}

export function findAttachmentByHash(
  database: Database,
  bookId: string,
  sha256: string,
): Attachment | undefined {
  return database.get('SELECT * FROM attachments WHERE book_id = ? AND sha256 = ?', bookId, sha256)
}

export function storeAttachment(database: Database, bookId: string, content: Buffer): UploadedAttachment {
  const sha256 = createHash('sha256').update(content).digest('hex')
  const id = findAttachmentByHash(database, bookId, sha256)?.id ?? add(database, bookId, sha256, content)
  return { attachment_id: id, book_id: bookId, sha256, status: 'READY' }
}

function add(database: Database, bookId: string, sha256: string, content: Buffer): string {
  const id = randomUUID()
  const start = content.toString('hex', 0, 12)
  const mediaType = SIGNATURES.find(([, signature]) => signature.test(start))?.[0]
  if (!mediaType) throw new Refusal(422, '凭证必须是图片')
  database.run('INSERT INTO attachments VALUES (?, ?, ?, ?, ?)', id, bookId, sha256, mediaType, content)
  return id
}

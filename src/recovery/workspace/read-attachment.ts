/*
 * Finds a receipt's picture in the package by the digest in its address, then unpacks and verifies
 * it. Every step that fails throws, and nothing is fetched instead.
 */
import { Failure } from '@/base/failure'
import { receiptAddress } from '@/ledger/receipt-address'
import { verifyAttachmentFiles } from '@/storage/claims/vouchers'
import { unpackAttachment } from '../package/attachment-bytes'
import type { WorkspaceHandle } from './workspace'

/** The picture of a receipt, from the package or not at all: no workspace asks the server. */
export async function readWorkspaceAttachment(
  { opened }: WorkspaceHandle,
  bookId: string,
  address: string,
): Promise<Blob> {
  const digest = /\/by-hash\/([\da-f]{64})\//.exec(address)?.[1]
  // Rebuilding the address and comparing it whole refuses one that belongs to another book or
  // carries anything extra.
  if (!digest || address !== receiptAddress(bookId, digest)) {
    throw new Failure('该凭证没有可核对的本地副本，未访问网络')
  }
  const packed = opened.data.local_attachments.find(
    (picture) => picture.book_id === bookId && picture.digest === digest,
  )
  if (!packed) throw new Failure('恢复包未包含此凭证，未访问网络')
  const file = await unpackAttachment(packed, '凭证文件类型、大小或归属无效')
  const images = JSON.stringify([address])
  // The check expects changes with their files, so a minimal payload naming just this address
  // stands in for one.
  await verifyAttachmentFiles([{ payload: { book_id: bookId, images } }], [file], bookId)
  return file.blob
}

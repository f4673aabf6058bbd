import { decodeBase64 } from '@/base/base64'
import { Failure } from '@/base/failure'
import { finishInSlices } from '@/base/slices'
import type { LocalAttachment } from '@/storage/store/schema'
import type { PackedAttachment } from './recovery-package'

const INVALID = '附件编码无效'
const PICTURE = /^data:(image\/(?:jpeg|png|webp|gif))(?:;charset=[^;,]+)?;base64,/

/** The picture that a package holds. */
export async function attachmentBytes({ data_url }: PackedAttachment): Promise<Uint8Array<ArrayBuffer>> {
  const head = typeof data_url === 'string' && /^data:[^,]*;base64,/.exec(data_url)?.[0]
  if (!head) throw new Failure(INVALID)
  return finishInSlices(decodeBase64(data_url.slice(head.length), INVALID, '附件编码不完整'))
}

/** The picture as this device would keep it, on its way to the server, whatever had become of it on the other one. */
export async function unpackAttachment(packed: PackedAttachment, refusal: string): Promise<LocalAttachment> {
  const type = PICTURE.exec(packed.data_url)?.[1]
  if (!type) throw new Failure(refusal)
  const { book_id, digest, filename, created_at } = packed
  const blob = new Blob([await attachmentBytes(packed)], { type })
  return { book_id, digest, blob, filename, status: 'PENDING', created_at }
}

/** The picture as it lay in the store from which it was packed. */
export async function asStored(packed: PackedAttachment): Promise<LocalAttachment> {
  const { data_url, ...picture } = packed
  const type = data_url.slice('data:'.length, data_url.indexOf(';base64,'))
  return { ...picture, blob: new Blob([await attachmentBytes(packed)], { type }) }
}

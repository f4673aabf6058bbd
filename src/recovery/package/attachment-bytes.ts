import { decodeBase64 } from '@/base/base64'
import { Failure } from '@/base/failure'
import { finishInSlices } from '@/base/slices'
import type { PackedAttachment } from './recovery-package'

const INVALID = '附件编码无效'

/** The picture that a package holds. */
export async function attachmentBytes({ data_url }: PackedAttachment): Promise<Uint8Array<ArrayBuffer>> {
  const head = typeof data_url === 'string' && /^data:[^,]*;base64,/.exec(data_url)?.[0]
  if (!head) throw new Failure(INVALID)
  return finishInSlices(decodeBase64(data_url.slice(head.length), INVALID, '附件编码不完整'))
}

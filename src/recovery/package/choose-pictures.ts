import { Failure } from '@/base/failure'
import type { LocalAttachment } from '@/storage/store/schema'

/** More than a package says about a picture. */
const DESCRIPTION = 2048

/** Those that fit into so many bytes. Only what the server holds may stay out, the oldest first. */
export function choosePictures(pictures: LocalAttachment[], room: number): LocalAttachment[] {
  const chosen = new Set(pictures.filter(({ status }) => status !== 'READY'))
  let left = room - [...chosen].reduce((size, picture) => size + packedSize(picture), 0)
  if (left < 0) throw new Failure('恢复包的最小预计大小已超过 256 MiB，已停止编码；原账目和附件保留')

  const others = pictures.filter((picture) => !chosen.has(picture))
  for (const picture of others.sort((a, b) => b.created_at - a.created_at)) {
    left -= packedSize(picture)
    if (left < 0) break
    chosen.add(picture)
  }
  return pictures.filter((picture) => chosen.has(picture))
}

const packedSize = ({ blob }: LocalAttachment) => Math.ceil(blob.size / 3) * 4 + DESCRIPTION

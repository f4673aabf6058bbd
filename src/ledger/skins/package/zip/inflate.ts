import { Inflate } from 'fflate'
import { Failure } from '@/base/failure'
import type { SlicedWork } from '@/base/slices'
import { insist } from '../insist'

/** So little at a time that a file can't burst: unpacked, it is at most a thousand times as much. */
const BYTES = 256

/** Unpacks a file, and stops as soon as it grows beyond the size that it has claimed. */
export function* inflate(packed: Uint8Array, size: number): SlicedWork<Uint8Array> {
  const content = new Uint8Array(size)
  let length = 0
  const stream = new Inflate((piece) => {
    insist(length + piece.length <= size, 'ZIP 实际解压长度超限')
    content.set(piece, length)
    length += piece.length
  })
  for (let at = 0; at < packed.length; at += BYTES) {
    try {
      stream.push(packed.subarray(at, at + BYTES), at + BYTES >= packed.length)
    } catch (error) {
      throw error instanceof Failure ? error : new Failure('ZIP 数据损坏或校验失败', { cause: error })
    }
    yield
  }
  insist(packed.length > 0 && length === size, 'ZIP 解压长度不一致')
  return content
}

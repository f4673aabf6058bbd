/*
 * Measures a picture by having the browser decode it, so that bytes it can't decode end in a
 * Failure and not in a size.
 */
import { Failure } from '@/base/failure'
import type { DecodePicture } from '@/ledger/skins/package/pictures'

/** The browser unpacks it beside the page. */
export const decodePicture: DecodePicture = async (bytes, mime) => {
  const picture = await createImageBitmap(new Blob([bytes], { type: mime })).catch((cause) => {
    throw new Failure('图片无法读取，文件可能已损坏', { cause })
  })
  const { width, height } = picture
  // Frees the decoded pixels. The size has to be read before, as a closed bitmap reports 0 by 0.
  picture.close()
  return { width, height }
}

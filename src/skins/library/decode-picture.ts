import type { DecodePicture } from '@/ledger/skins/package/pictures'

/** The browser unpacks it beside the page. */
export const decodePicture: DecodePicture = async (bytes, mime) => {
  const picture = await createImageBitmap(new Blob([bytes], { type: mime }))
  const { width, height } = picture
  picture.close()
  return { width, height }
}

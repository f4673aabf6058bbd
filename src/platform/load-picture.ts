/*
 * Loads a blob into an image through an object URL that lives only as long as the caller's use of
 * the picture.
 */
import { Failure } from '@/base/failure'

const LOAD_WITHIN_MS = 10_000

/** Decodes a picture, and lets go of it after its use. */
export async function withPicture<T>(
  file: Blob,
  use: (picture: HTMLImageElement) => T | Promise<T>,
): Promise<T> {
  const url = URL.createObjectURL(file)
  try {
    // Without this inner await, finally would revoke the URL while the picture is still loading or
    // in use.
    return await use(await loadPicture(url))
  } finally {
    URL.revokeObjectURL(url)
  }
}

function loadPicture(url: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const picture = new Image()
    const timer = setTimeout(reject, LOAD_WITHIN_MS)
    picture.onload = () => {
      clearTimeout(timer)
      resolve(picture)
    }
    picture.onerror = () => {
      clearTimeout(timer)
      reject(new Failure('图片无法读取'))
    }
    picture.src = url
  })
}

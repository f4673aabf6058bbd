import { Failure } from '@/base/failure'
import { MOST_POINTS, pictureType } from '@/base/picture-type'
import { saveReceiptAttachments, type PickedImage } from '@/link/sync/receipts'
import { withPicture } from '@/platform/load-picture'
import { captureIdentity } from '@/storage/identity'
import { ensureRepositoryReady } from '@/storage/session'

export const MOST_RECEIPTS = 10

const ACCEPTED = ['image/jpeg', 'image/png', 'image/webp', 'image/gif']
const LARGEST_FILE = 10 * 1024 * 1024
/** On a larger canvas Safari draws nothing. */
const MOST_DRAWN = 16_000_000
const SMALL_ENOUGH = 150 * 1024
/** More would fill the memory of an old phone. */
const AT_ONCE = 3

/**
 * Shrinks the pictures and keeps them on the device, for a record of that book. Gives their addresses in order, or keeps none
 * of them.
 */
export async function prepareReceiptAttachments(files: readonly File[], bookId: string): Promise<string[]> {
  if (!files.length) return []
  if (files.length > MOST_RECEIPTS) throw new Failure(`单笔明细最多支持 ${MOST_RECEIPTS} 张凭证`)
  await ensureRepositoryReady()
  // Another page may have turned to another book, where the record could never show them.
  const identity = { ...captureIdentity(), bookId }
  return saveReceiptAttachments(await prepareAll(files), identity)
}

/**
 * A smaller JPEG of the picture, or the picture itself when that is small already or can't be drawn. What only calls
 * itself a JPEG is drawn in any case, since the server would refuse it.
 */
export async function compressReceiptImage(file: Blob, longestSide = 1280, quality = 0.75): Promise<Blob> {
  try {
    const type = pictureType(new Uint8Array(await file.slice(0, 12).arrayBuffer()))
    if (['image/jpeg', 'image/webp'].includes(type!) && file.size <= SMALL_ENOUGH) return file
    const drawn = await withPicture(file, (picture) => drawAsJpeg(picture, longestSide, quality))
    return drawn && (!type || drawn.size < file.size) ? drawn : file
  } catch {
    return file
  }
}

/** Pictures that the server can read: some phones take more points than that. */
export async function makeReadable(files: readonly File[]): Promise<File[]> {
  const readable: File[] = []
  // One by one, since each of them fills the memory of an old phone.
  for (const file of files) readable.push(await shrink(file).catch(() => file))
  return readable
}

const shrink = (file: File) =>
  withPicture(file, async (picture) => {
    const { naturalWidth: width, naturalHeight: height } = picture
    if (width * height <= MOST_POINTS) return file
    const side = Math.max(width, height) * Math.sqrt(MOST_DRAWN / (width * height))
    const drawn = await drawAsJpeg(picture, side, 0.9)
    return drawn ? new File([drawn], file.name, { type: drawn.type }) : file
  })

async function prepareAll(files: readonly File[]): Promise<PickedImage[]> {
  const images: PickedImage[] = []
  const waiting = files.entries()
  const work = async () => {
    for (const [index, file] of waiting) images[index] = await prepare(file, index)
  }
  await Promise.all(Array.from({ length: AT_ONCE }, work))
  return images
}

async function prepare(file: File, index: number): Promise<PickedImage> {
  if (!ACCEPTED.includes(file.type) || file.size > LARGEST_FILE) throw new Failure('请选择 10MB 以内的图片')
  const pixels = await withPicture(
    file,
    ({ naturalWidth, naturalHeight }) => naturalWidth * naturalHeight,
  ).catch(() => Infinity)
  if (pixels > MOST_POINTS) throw new Failure('图片无法读取或像素过大，请重新选择')
  return { blob: await compressReceiptImage(file), filename: file.name || `receipt_${index}.jpg` }
}

function drawAsJpeg(picture: HTMLImageElement, longestSide: number, quality: number): Promise<Blob | null> {
  const { naturalWidth, naturalHeight } = picture
  const scale = Math.min(1, longestSide / Math.max(naturalWidth, naturalHeight))
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(naturalWidth * scale)
  canvas.height = Math.round(naturalHeight * scale)
  const pen = canvas.getContext('2d')!
  // A JPEG knows no transparency: without paper under it the picture would stand on black.
  pen.fillStyle = '#fff'
  pen.fillRect(0, 0, canvas.width, canvas.height)
  pen.imageSmoothingQuality = 'high'
  pen.drawImage(picture, 0, 0, canvas.width, canvas.height)
  return new Promise((resolve) => canvas.toBlob(resolve, 'image/jpeg', quality))
}

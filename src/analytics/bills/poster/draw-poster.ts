import { domToBlob } from 'modern-screenshot'
import { Failure } from '@/base/failure'
import { makePicture, type Picture } from '@/ui/pictures'

/** A device that can't draw so large a picture gives an empty one. */
const LEAST_BYTES = 150
const SCALES = [2, 1]
const LEFT_OUT = 'no-capture'

/** Draws a part of the page from its top to its end. What bears the class `no-capture` is left out, and leaves no gap. */
export const drawPoster = async (content: HTMLElement, fileName: string): Promise<Picture> =>
  makePicture(await drawPicture(content), fileName)

async function drawPicture(content: HTMLElement): Promise<Blob> {
  let failure: unknown = new Failure('图片太大，这台设备画不下')
  const leftOut = [...content.querySelectorAll<HTMLElement>(`.${LEFT_OUT}`)]
  const height = leftOut.reduce((rest, { offsetHeight }) => rest - offsetHeight, content.offsetHeight)
  for (const scale of SCALES) {
    try {
      const picture = await domToBlob(content, { scale, height, font: false, filter: isWanted })
      if (picture.size > LEAST_BYTES) return picture
    } catch (error) {
      console.warn(`Poster capture at scale ${scale} failed:`, error)
      failure = error
    }
  }
  throw failure
}

const isWanted = (node: Node) => !(node instanceof Element && node.classList.contains(LEFT_OUT))

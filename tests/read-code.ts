/*
 * Turns a PNG file into the text of its QR code: Node reads the file, the page turns it into
 * pixels, and decodeQR works on those.
 */
import { readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import { decodeQR } from 'qr/decode.js'

/** Reads the code in the lowest part of a picture, as a phone would. */
export async function readCode(page: Page, path: string, lowest: number): Promise<string> {
  const { width, height, data } = await page.evaluate(
    async ([address, h]) => {
      const picture = new Image()
      picture.src = address
      await picture.decode()
      const w = picture.width
      const brush = new OffscreenCanvas(w, h).getContext('2d')!
      // The negative offset pushes the upper part off the canvas. A picture 300 high with lowest
      // at 192 is drawn at −108.
      brush.drawImage(picture, 0, h - picture.height)
      return { width: w, height: h, data: [...brush.getImageData(0, 0, w, h).data] }
    },
    [`data:image/png;base64,${readFileSync(path, 'base64')}`, lowest] as const,
  )
  return decodeQR({ width, height, data: new Uint8Array(data) })
}

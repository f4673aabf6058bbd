/** Left, top, width and height. */
export type Box = [x: number, y: number, width: number, height: number]

/** Begins a box with round corners. Older browsers draw square ones. */
export function traceBox(brush: CanvasRenderingContext2D, box: Box, corners: number) {
  brush.beginPath()
  if (brush.roundRect) brush.roundRect(...box, corners)
  else brush.rect(...box)
}

/** Draws a picture into a box with round corners. One that can't be loaded is left out. */
export async function drawPicture(
  brush: CanvasRenderingContext2D,
  address: string,
  box: Box,
  corners: number,
) {
  const picture = Object.assign(new Image(), { src: address })
  try {
    await picture.decode()
  } catch {
    return
  }
  brush.save()
  traceBox(brush, box, corners)
  brush.clip()
  brush.drawImage(picture, ...box)
  brush.restore()
}

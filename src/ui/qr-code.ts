import { encodeQR } from 'qr'
import { drawPicture, traceBox, type Box } from './brush'

const EDGE = 320
const DARK = '#221535'
const LIGHT = '#FFFFFF'
const PLATE = { edge: 80, corners: 12, line: '#EDE9FE' }
const LOGO = { edge: 70, corners: 8 }

/** Draws a text as a code for phones. A logo in its middle covers no more than the code can do without. */
export async function drawQrCode(canvas: HTMLCanvasElement, text: string, logo?: string) {
  canvas.width = canvas.height = EDGE
  const brush = canvas.getContext('2d')!
  brush.fillStyle = LIGHT
  brush.fillRect(0, 0, EDGE, EDGE)
  brush.fillStyle = DARK
  const modules = encodeQR(text, 'raw', { ecc: logo ? 'high' : 'medium', border: 1 })
  // Whole pixels, so that no seam shows between two modules.
  const edgeOf = (module: number) => Math.round((module * EDGE) / modules.length)
  for (const [y, row] of modules.entries()) {
    for (const [x, isDark] of row.entries()) {
      if (!isDark) continue
      brush.fillRect(edgeOf(x), edgeOf(y), edgeOf(x + 1) - edgeOf(x), edgeOf(y + 1) - edgeOf(y))
    }
  }
  if (!logo) return
  brush.fillStyle = LIGHT
  brush.strokeStyle = PLATE.line
  brush.lineWidth = 2.5
  traceBox(brush, inTheMiddle(PLATE.edge), PLATE.corners)
  brush.fill()
  brush.stroke()
  await drawPicture(brush, logo, inTheMiddle(LOGO.edge), LOGO.corners)
}

function inTheMiddle(edge: number): Box {
  const corner = (EDGE - edge) / 2
  return [corner, corner, edge, edge]
}

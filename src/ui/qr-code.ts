import { encodeQR } from 'qr'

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
  if (logo) await drawLogo(brush, logo)
}

async function drawLogo(brush: CanvasRenderingContext2D, address: string) {
  const picture = new Image()
  picture.src = address
  const isLoaded = await picture.decode().then(
    () => true,
    () => false,
  )
  brush.fillStyle = LIGHT
  brush.strokeStyle = PLATE.line
  brush.lineWidth = 2.5
  tracePlate(brush, PLATE)
  brush.fill()
  brush.stroke()
  if (!isLoaded) return
  brush.save()
  tracePlate(brush, LOGO)
  brush.clip()
  const corner = (EDGE - LOGO.edge) / 2
  brush.drawImage(picture, corner, corner, LOGO.edge, LOGO.edge)
  brush.restore()
}

function tracePlate(brush: CanvasRenderingContext2D, { edge, corners }: { edge: number; corners: number }) {
  const corner = (EDGE - edge) / 2
  brush.beginPath()
  // Older browsers draw square corners.
  if (brush.roundRect) brush.roundRect(corner, corner, edge, edge, corners)
  else brush.rect(corner, corner, edge, edge)
}

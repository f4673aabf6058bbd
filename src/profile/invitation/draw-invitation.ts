/*
 * Paints the invitation poster on a canvas of its own and returns it as a picture. Everything is
 * drawn from back to front, so the order of calls decides what covers what, and brush settings
 * such as the alignment carry over to later calls.
 */
import { drawPicture, traceBox, type Box } from '@/ui/brush'
import { POSTER } from './poster-texts'

const [WIDTH, HEIGHT] = [720, 1180]
const MIDDLE = WIDTH / 2
const GOLD = '#FDE047'

const GROUND: [place: number, colour: string][] = [
  [0, '#221535'],
  [0.45, '#3B2556'],
  [1, '#5A3F78'],
]

/**
 * The colour is only red, green and blue, since each glow uses it twice: at its strength and at
 * zero.
 */
const GLOWS: [x: number, y: number, radius: number, colour: string, strength: number][] = [
  [600, 100, 260, '251, 191, 36', 0.22],
  [100, 500, 240, '168, 85, 247', 0.25],
  [620, 1050, 200, '236, 72, 153', 0.18],
]

/** Draws the poster on which a friend finds the code, and the link as a code for phones. */
export async function drawInvitation(code: string, qrCode: HTMLCanvasElement): Promise<Blob> {
  const canvas = Object.assign(document.createElement('canvas'), { width: WIDTH, height: HEIGHT })
  const brush = canvas.getContext('2d')!
  // A canvas font doesn't inherit from the page, so the page's family is read and passed along.
  const family = getComputedStyle(document.body).fontFamily

  const box = (place: Box, corners: number, fill: string, line?: string) => {
    traceBox(brush, place, corners)
    brush.fillStyle = fill
    brush.fill()
    if (!line) return
    brush.strokeStyle = line
    brush.lineWidth = 1.5
    brush.stroke()
  }
  const write = (text: string, x: number, y: number, font: string, colour: string) => {
    brush.font = font
    brush.fillStyle = colour
    brush.fillText(text, x, y)
  }

  // Fills the whole canvas and must come first, or it would cover the rest.
  drawGround(brush)
  box([46, 42, 64, 64], 18, white(0.12), white(0.25))
  await drawPicture(brush, POSTER.logo, [50, 46, 56, 56], 14)
  write(POSTER.brand, 124, 72, `bold 26px ${family}`, '#FFFFFF')
  write(POSTER.tagline, 124, 98, `14px ${family}`, lavender(0.85))
  // From here on x is the middle of a text; the brand and tagline above start at theirs.
  brush.textAlign = 'center'
  drawLine(brush, 126)
  box([210, 148, 300, 36], 18, white(0.12))
  write(POSTER.invitation, MIDDLE, 172, `500 15px ${family}`, GOLD)

  box([46, 300, 628, 140], 24, white(0.1), white(0.2))
  write(POSTER.codeLabel, MIDDLE, 335, `15px ${family}`, lavender(0.85))
  write(code, MIDDLE, 390, '900 42px monospace', GOLD)

  box([46, 464, 628, 590], 28, '#FFFFFF')
  // Centred: 170 on either side of 380 makes 720.
  brush.drawImage(qrCode, 170, 495, 380, 380)
  write(POSTER.scan, MIDDLE, 930, `bold 22px ${family}`, '#1E293B')
  drawLine(brush, 1084)
  write(POSTER.footer, MIDDLE, 1125, `14px ${family}`, lavender(0.7))

  // toBlob reports failure with null, which becomes a rejection here.
  return new Promise((resolve, reject) =>
    canvas.toBlob((picture) =>
      picture ? resolve(picture) : reject(new Error('The canvas gave no picture')),
    ),
  )
}

const white = (strength: number) => `rgba(255, 255, 255, ${strength})`
const lavender = (strength: number) => `rgba(233, 213, 255, ${strength})`

function drawGround(brush: CanvasRenderingContext2D) {
  const ground = brush.createLinearGradient(0, 0, 0, HEIGHT)
  for (const [place, colour] of GROUND) ground.addColorStop(place, colour)
  brush.fillStyle = ground
  brush.fillRect(0, 0, WIDTH, HEIGHT)
  for (const [x, y, radius, colour, strength] of GLOWS) {
    const glow = brush.createRadialGradient(x, y, 10, x, y, radius)
    glow.addColorStop(0, `rgba(${colour}, ${strength})`)
    glow.addColorStop(1, `rgba(${colour}, 0)`)
    brush.fillStyle = glow
    // The square just encloses the glow's circle; its colour has faded to nothing at the radius,
    // so no edge shows.
    brush.fillRect(x - radius, y - radius, 2 * radius, 2 * radius)
  }
}

function drawLine(brush: CanvasRenderingContext2D, y: number) {
  brush.fillStyle = white(0.12)
  // Leaves 46 free on both sides, a line of 628, as wide as the large boxes.
  brush.fillRect(46, y, WIDTH - 2 * 46, 1)
}

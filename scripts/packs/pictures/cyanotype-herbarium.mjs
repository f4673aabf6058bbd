import {
  HEIGHT,
  MIDDLE,
  WIDTH,
  addGrain,
  blend,
  clamp,
  colour,
  ease,
  newCanvas,
  paint,
  roughness,
  seeded,
} from '../canvas.mjs'

/** Where each begins and ends. Under those that did not touch the paper light crept in, and blurred them. */
const FERNS = [
  { foot: [930, 900], tip: [820, 60], width: 250, seed: 53, blur: 9, strength: 0.22 },
  { foot: [1640, 860], tip: [1450, -60], width: 330, seed: 54, blur: 5, strength: 0.3 },
  { foot: [1180, 870], tip: [1262, 28], width: 300, seed: 55, blur: 0.6, strength: 0.93 },
]
/** What lies so far beyond the picture takes part in the blur. */
const MARGIN = 60

/** Ferns that lay on the paper while the sun turned it blue. */
export function draw(context) {
  const washes = roughness(51, 4)
  const fibres = roughness(52, 2)
  paint(context, (x, y) => {
    const paper = washes(x * 0.0022, y * 0.0028) * 0.16 + fibres(x * 0.16, y * 0.13) * 0.05
    return blend(colour('#082048'), colour('#1c56a0'), clamp(ease(-200, 1900, x) * 0.75 + paper))
  })
  for (const fern of FERNS) print(context, fern)
  addGrain(context, 0.022, 56)
}

function print(context, fern) {
  const plate = newCanvas(WIDTH + 2 * MARGIN, HEIGHT + 2 * MARGIN)
  plate.translate(MARGIN, MARGIN)
  plate.save()
  drawFern(plate, fern)
  plate.restore()

  // Towards its tips a plant is thin, and some light gets through.
  const [x, y] = [MIDDLE + 20, HEIGHT * 0.56]
  const light = plate.createRadialGradient(x, y, 90, x, y, 430)
  light.addColorStop(0, 'rgb(122 168 216 / 0%)')
  light.addColorStop(1, 'rgb(122 168 216 / 55%)')
  plate.globalCompositeOperation = 'source-atop'
  plate.fillStyle = light
  plate.fillRect(-MARGIN, -MARGIN, WIDTH + 2 * MARGIN, HEIGHT + 2 * MARGIN)

  context.save()
  context.filter = `blur(${fern.blur}px)`
  context.globalAlpha = fern.strength
  context.drawImage(plate.canvas, -MARGIN, -MARGIN)
  context.restore()
}

function drawFern(context, { foot: [x, y], tip: [tipX, tipY], width, seed }) {
  const random = seeded(seed)
  const length = Math.hypot(tipX - x, tipY - y)
  // From here on the fern lies along the first axis.
  context.translate(x, y)
  context.rotate(Math.atan2(tipY - y, tipX - x))
  context.fillStyle = context.strokeStyle = '#eef5fb'
  context.lineCap = 'round'
  const stemAt = (share) => [share * length, Math.sin(share * 0.95 * Math.PI) * length * 0.05]
  for (let step = 0; step < 80; step++) {
    drawLine(context, stemAt(step / 80), stemAt((step + 1) / 80), 9.5 - step * 0.1)
  }

  const pairs = 23
  for (let pair = 0; pair < pairs; pair++) {
    const rise = pair / pairs
    const reach = width * Math.min(1, 0.62 + rise * 2) * (1 - rise) ** 0.7
    for (const side of [-1, 1]) {
      drawLeaflet(context, {
        from: stemAt(0.12 + 0.88 * rise ** 0.96 + side * 0.006),
        side,
        angle: side * (1.3 - 0.55 * rise + (random() - 0.5) * 0.08),
        length: reach * (0.95 + random() * 0.1) + 8,
        room: (length * 0.88) / pairs,
        random,
      })
    }
  }
}

/** It is set with leaves of its own, which shrink towards its tip. */
function drawLeaflet(context, { from, side, angle, length, room, random }) {
  const count = Math.max(4, Math.round(length / 9.5))
  const step = length / count
  const longest = Math.min(room * 0.56, length * 0.2)
  let [place, heading] = [from, angle]
  for (let index = 0; index < count; index++) {
    const share = index / count
    // It bends up again towards its end.
    heading -= (side * 0.4) / count
    const next = [place[0] + Math.cos(heading) * step, place[1] + Math.sin(heading) * step]
    drawLine(context, place, next, 3.1 - 2.4 * share)
    place = next
    const size = longest * (1 - share ** 1.6) * (0.9 + random() * 0.2) + 1.5
    for (const turn of [-1, 1]) drawLeaf(context, place, heading + turn * (1.15 - share * 0.3), size)
  }
  drawLeaf(context, place, heading, step)
}

function drawLine(context, from, to, width) {
  context.lineWidth = width
  context.beginPath()
  context.moveTo(...from)
  context.lineTo(...to)
  context.stroke()
}

function drawLeaf(context, [x, y], heading, length) {
  const half = Math.min(length * 0.24, 3.8)
  context.save()
  context.translate(x, y)
  context.rotate(heading)
  context.beginPath()
  context.moveTo(0, 0)
  context.bezierCurveTo(length * 0.15, -half * 1.5, length * 0.75, -half * 1.3, length, 0)
  context.bezierCurveTo(length * 0.75, half * 1.2, length * 0.15, half * 1.5, 0, 0)
  context.fill()
  context.restore()
}
